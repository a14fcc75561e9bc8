// The texts that pages have. English is there from the start; another language
// comes when it is chosen, and English stands in until then.

import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import { type Locale, supportedLocales } from "@orvane/protocol/i18n/locales";
import type { MessageCatalogs } from "@orvane/protocol/i18n/messages";
import { englishCatalog, type PlainTextKey } from "./en.ts";

export const pageCatalogs: MessageCatalogs = { ...desktopCatalogs, en: englishCatalog };

/** As menus list them. */
const offeredCodes = ["en", "zh-CN", "zh-HK", "th", "ko", "ja", "es", "pt"];

export const offeredLocales: readonly Locale[] = offeredCodes.flatMap((code) =>
  supportedLocales.filter((locale) => locale.code === code),
);

/** For keys that data names: whether there is a text, whatever the language. */
export function hasText(key: string): key is PlainTextKey {
  return Object.hasOwn(englishCatalog, key);
}
