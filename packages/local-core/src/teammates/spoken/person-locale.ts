import type { CoreBase } from "../../core-base.ts";

/** At a service, what the person's application tells: older ones tell nothing. */
export const personLocale = ({ config, preferences, store }: CoreBase, personId: string): string =>
  config.isShared
    ? (store.value<string | null>("SELECT locale FROM accounts WHERE id = ?", personId) ?? "en")
    : preferences.locale;
