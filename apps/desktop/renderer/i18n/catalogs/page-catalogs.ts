// The texts that pages have. English is there from the start; another language
// comes when it is chosen, and English stands in until then.

import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import type { MessageCatalogs } from "@orvane/protocol/i18n/messages";
import { englishCatalog, type PlainTextKey } from "./en.ts";

export const pageCatalogs: MessageCatalogs = { ...desktopCatalogs, en: englishCatalog };

/** For keys that data names: whether there is a text, whatever the language. */
export function hasText(key: string): key is PlainTextKey {
  return Object.hasOwn(englishCatalog, key);
}
