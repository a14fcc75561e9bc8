// The language in which a service speaks to a person. Their applications tell it, and one
// that only follows its system doesn't change what the person chose in another.

import type { Store } from "../store/store.ts";

export interface ToldLanguage {
  /** What the application speaks. */
  readonly locale: string;
  /** What the person chose there, "system" or a locale code. Absent when they never chose. */
  readonly choice?: string | null;
  /** How long ago that was, without a connection maybe. Clocks of computers differ. */
  readonly choiceAgeMs?: number | null;
}

export function keepLanguage(
  store: Store,
  accountId: string,
  { locale, choice = null, choiceAgeMs }: ToldLanguage,
): void {
  if (choice === null) {
    // Applications tell it with each connection: what is known already costs no write.
    store.run(
      `UPDATE accounts SET locale = @locale
       WHERE id = @accountId AND NOT has_chosen_locale AND locale IS NOT @locale`,
      { locale, accountId },
    );
    return;
  }
  const isChosen = choice === "system" ? 0 : 1;
  const now = Date.now();
  // A clock that is ahead of ours would put a choice of unknown age before all time.
  const chosenAt = now - Math.min(now, Math.max(0, choiceAgeMs ?? 0));
  store.run(
    `UPDATE accounts
     SET locale = @locale, has_chosen_locale = @isChosen, locale_chosen_at = @chosenAt
     WHERE id = @accountId AND locale_chosen_at <= @chosenAt`,
    { locale, isChosen, chosenAt, accountId },
  );
}

/** What an application begins with when nobody has chosen a language there. */
export function chosenLocale(store: Store, accountId: string): string | undefined {
  return store.value<string>(
    "SELECT locale FROM accounts WHERE id = ? AND has_chosen_locale",
    accountId,
  );
}
