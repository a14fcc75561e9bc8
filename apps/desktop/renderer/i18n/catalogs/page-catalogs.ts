// The texts that pages have. English is there from the start; another language comes
// when it is first chosen.

import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import { type Locale, supportedLocales } from "@orvane/protocol/i18n/locales";
import type { MessageCatalog, MessageCatalogs } from "@orvane/protocol/i18n/messages";
import { englishCatalog, type PlainTextKey } from "./en.ts";

const catalogs: Record<string, MessageCatalog | undefined> = {
  ...desktopCatalogs,
  en: englishCatalog,
};
export const pageCatalogs: MessageCatalogs = catalogs;

/** In the order of the menus. */
const translations = new Map<string, () => Promise<MessageCatalog>>([
  ["en", async () => englishCatalog],
  ["zh-CN", async () => (await import("./zh-CN.ts")).simplifiedChinese],
  ["zh-HK", async () => (await import("./zh-HK.ts")).traditionalChinese],
  ["th", async () => (await import("./th.ts")).thai],
  ["ko", async () => (await import("./ko.ts")).korean],
  ["ja", async () => (await import("./ja.ts")).japanese],
  ["es", async () => (await import("./es.ts")).spanish],
  ["pt", async () => (await import("./pt.ts")).portuguese],
]);
const loaded = new Set(["en"]);

export const offeredLocales: readonly Locale[] = [...translations.keys()].flatMap((code) =>
  supportedLocales.filter((locale) => locale.code === code),
);

export function isLoaded(code: string): boolean {
  return loaded.has(code) || !translations.has(code);
}

export async function loadTexts(code: string): Promise<void> {
  catalogs[code] = { ...catalogs[code], ...(await translations.get(code)?.()) };
  loaded.add(code);
}

/** For keys that data names: whether there is a text, whatever the language. */
export function hasText(key: string): key is PlainTextKey {
  return Object.hasOwn(englishCatalog, key);
}
