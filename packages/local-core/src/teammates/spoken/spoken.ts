// What teammates say without a model, in each language of the interface.

import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import {
  type MessageCatalogs,
  type MessageValues,
  translate,
} from "@orvane/protocol/i18n/messages";
import { humanizeToolName } from "@orvane/protocol/tool-words";
import type { CoreBase } from "../../core-base.ts";
import { english, type SpokenKey } from "./english.ts";
import { japanese } from "./japanese.ts";
import { korean } from "./korean.ts";
import { portuguese } from "./portuguese.ts";
import { simplifiedChinese } from "./simplified-chinese.ts";
import { spanish } from "./spanish.ts";
import { thai } from "./thai.ts";
import { traditionalChinese } from "./traditional-chinese.ts";

const catalogs: MessageCatalogs = {
  en: english,
  es: spanish,
  pt: portuguese,
  "zh-CN": simplifiedChinese,
  "zh-HK": traditionalChinese,
  ja: japanese,
  ko: korean,
  th: thai,
};

export const spokenLocales = Object.keys(catalogs);

export const say = (locale: string, key: SpokenKey, values?: MessageValues): string =>
  translate(catalogs, locale, key, values);

/** A service goes by what the person's application tells. Older ones tell nothing. */
export const personLocale = ({ config, preferences, store }: CoreBase, personId: string): string =>
  config.isShared
    ? (store.value<string | null>("SELECT locale FROM accounts WHERE id = ?", personId) ?? "en")
    : preferences.locale;

/** Texts that pages say, too. */
export const sharedTexts = (locale: string) => (key: string, values: MessageValues) =>
  translate(desktopCatalogs, locale, key, values);

/** What a tool does, and with what. */
export function stepText(locale: string, tool: string, about: string): string {
  const key = `step.${tool}`;
  const step = Object.hasOwn(english, key) ? say(locale, key as SpokenKey) : humanizeToolName(tool);
  return about === "" ? step : say(locale, "step.about", { step, about });
}

/** Case, accents and signs make no difference. */
const { compare } = new Intl.Collator("en", { sensitivity: "base", ignorePunctuation: true });
const MOST_COMPARED = 100;

/**
 * Which of these was said, word for word, and in which language. A text may hold several that mean
 * the same. The person's own language comes first.
 */
export function saidIn<Said extends string>(
  text: string,
  all: readonly Said[],
  keyOf: (one: Said) => SpokenKey,
  personLocale: string,
): { readonly said: Said; readonly locale: string } | undefined {
  if (text.length > MOST_COMPARED) return undefined;
  const isSame = (words: string) => compare(words, text) === 0;
  for (const locale of [personLocale, ...spokenLocales]) {
    const said = all.find((one) => say(locale, keyOf(one)).split("|").some(isSame));
    if (said) return { said, locale };
  }
  return undefined;
}

/** No space follows a wide full stop. */
export const together = (...sentences: readonly string[]): string =>
  sentences.join(sentences[0]?.endsWith("。") ? "" : " ");
