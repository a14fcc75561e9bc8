// The language of what the browser itself draws: it can only be chosen at the
// start, so the last saved choice serves.

import { join } from "node:path";
import { readSettingsFile } from "@orvane/local-core/settings-file";
import { systemLocale } from "@orvane/protocol/i18n/locales";
import type { App } from "../../platform/host.ts";

const platformLanguageTags: Readonly<
  Record<string, { readonly apple: string; readonly chromium: string }>
> = {
  en: { apple: "en", chromium: "en-US" },
  "zh-CN": { apple: "zh-Hans", chromium: "zh-CN" },
  "zh-HK": { apple: "zh-Hant-HK", chromium: "zh-TW" },
  ja: { apple: "ja", chromium: "ja" },
  ko: { apple: "ko", chromium: "ko" },
  th: { apple: "th", chromium: "th" },
  es: { apple: "es", chromium: "es" },
  pt: { apple: "pt-BR", chromium: "pt-BR" },
};

export function applySavedBrowserLanguage(app: App, businessDataDir: string): void {
  const tags = platformLanguageTags[savedLocale(businessDataDir) ?? ""];
  if (tags) app.setPageLanguage(app.os === "macos" ? tags.apple : tags.chromium);
}

/** What the shell speaks before the core can be asked, which would say the same. */
export function firstLocale(app: Pick<App, "systemLanguages">, businessDataDir: string): string {
  return savedLocale(businessDataDir) ?? systemLocale(app.systemLanguages());
}

/** If no choice was saved, everything follows the system. */
function savedLocale(businessDataDir: string): string | undefined {
  const { locale } = readSettingsFile(join(businessDataDir, "preferences.json"));
  return Object.keys(platformLanguageTags).find((id) => id === locale);
}
