// The texts that pages have. English is there from the start; another language
// comes when it is chosen, and English stands in until then.

import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import type { MessageCatalog, MessageCatalogs } from "@orvane/protocol/i18n/messages";
import { englishCatalog } from "./en.ts";

export const pageCatalogs: MessageCatalogs = { ...desktopCatalogs, en: englishCatalog };

/** Whether there is a text for the key at all, whatever the language. */
export function hasText(key: string): boolean {
  return Object.hasOwn(englishCatalog as MessageCatalog, key);
}
