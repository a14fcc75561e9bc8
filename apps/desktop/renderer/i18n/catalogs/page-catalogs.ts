// The texts that pages have. English is there from the start; another language comes
// when it is first chosen.

import { type Locale, supportedLocales } from "@orvane/protocol/i18n/locales";
import type { MessageCatalog, MessageCatalogs } from "@orvane/protocol/i18n/messages";
import { Signal } from "@orvane/protocol/signal";
import { englishCatalog, type PlainTextKey } from "./en.ts";

const catalogs: Record<string, MessageCatalog | undefined> = { en: englishCatalog };
export const pageCatalogs: MessageCatalogs = catalogs;

/** Exports one catalog, under the name of its language. */
type TranslationModule = Readonly<Record<string, MessageCatalog>>;

/** The texts that pages share with the shell, then their own. In the order of the menus. */
const translations = new Map<string, () => Promise<readonly TranslationModule[]>>([
  ["en", async () => []],
  [
    "zh-CN",
    () => Promise.all([import("@orvane/protocol/i18n/desktop/zh-CN"), import("./zh-CN.ts")]),
  ],
  [
    "zh-HK",
    () => Promise.all([import("@orvane/protocol/i18n/desktop/zh-HK"), import("./zh-HK.ts")]),
  ],
  ["th", () => Promise.all([import("@orvane/protocol/i18n/desktop/th"), import("./th.ts")])],
  ["ko", () => Promise.all([import("@orvane/protocol/i18n/desktop/ko"), import("./ko.ts")])],
  ["ja", () => Promise.all([import("@orvane/protocol/i18n/desktop/ja"), import("./ja.ts")])],
  ["es", () => Promise.all([import("@orvane/protocol/i18n/desktop/es"), import("./es.ts")])],
  ["pt", () => Promise.all([import("@orvane/protocol/i18n/desktop/pt"), import("./pt.ts")])],
]);
const loaded = new Set(["en"]);

export const offeredLocales: readonly Locale[] = [...translations.keys()].flatMap((code) =>
  supportedLocales.filter((locale) => locale.code === code),
);

export function isLoaded(code: string): boolean {
  return loaded.has(code) || !translations.has(code);
}

export async function loadTexts(code: string): Promise<void> {
  const parts = (await translations.get(code)?.()) ?? [];
  catalogs[code] = Object.assign({}, catalogs[code], ...parts.flatMap(Object.values));
  loaded.add(code);
}

/** Some keys are named by data. This tells whether there is a text, whatever the language. */
export function hasText(key: string): key is PlainTextKey {
  return Object.hasOwn(englishCatalog, key);
}

let edition = 0;
const news = new Signal();

/** Counts the times that the texts were written anew while the page was open. */
export const textEdition = { current: () => edition, subscribe: news.on };

// Nearly every module shows texts. In development they change in place, so that a page
// doesn't load all of itself again for a word.
import.meta.hot?.accept(
  ["./en.ts", "./zh-CN.ts", "./zh-HK.ts", "./th.ts", "./ko.ts", "./ja.ts", "./es.ts", "./pt.ts"],
  (changed) => {
    for (const [index, code] of [...translations.keys()].entries())
      Object.assign(catalogs[code] ?? {}, ...Object.values(changed[index] ?? {}));
    edition += 1;
    news.fire();
  },
);
