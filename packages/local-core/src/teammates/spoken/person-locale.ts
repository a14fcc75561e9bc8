import type { CoreBase } from "../../core-base.ts";

/** The language that the person at this computer has. A service has people of many. */
export const personLocale = ({ config, preferences }: CoreBase): string =>
  config.isShared ? "en" : preferences.locale;
