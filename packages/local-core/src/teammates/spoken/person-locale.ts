import type { CoreBase } from "../../core-base.ts";

/** A service goes by what the person's application tells. Older ones tell nothing. */
export const personLocale = ({ config, preferences, store }: CoreBase, personId: string): string =>
  config.isShared
    ? (store.value<string | null>("SELECT locale FROM accounts WHERE id = ?", personId) ?? "en")
    : preferences.locale;
