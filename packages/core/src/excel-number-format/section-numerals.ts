// Sections may ask for other signs than the digits 0 to 9: "[DBNum1]" for those of East Asia,
// and the first digits of a long language number, "[$-D07041E]", for those of other scripts.

import {
  type CountingLanguage,
  countingDigits,
  countingNumeral,
} from "../numerals/counting-numerals.ts";
import { languageMarks } from "./language-marks.ts";

export interface SectionNumerals {
  /** Each digit by itself. The text stays as long as it is. */
  spell(text: string): string;
  /** As the number is spoken. */
  count(text: string): string;
}

/** The zeros of scripts whose digits follow each other, from the second script on. */
const zeros = [
  0x660, 0x6f0, 0x966, 0x9e6, 0xa66, 0xae6, 0xb66, 0xbe6, 0xc66, 0xce6, 0xd66, 0xe50, 0xed0, 0xf20,
  0x1040,
];
const FULL_WIDTH_ZERO = 0xff10;

/** What the first kinds of section ask for. */
const simplified = ["chineseInCells", "chineseLegalInCells"] as const;
const traditional = ["taiwaneseInCells", "taiwaneseLegalInCells"] as const;
const japanese = ["japaneseInCells", "japaneseLegalInCells"] as const;

export function sectionNumerals(section: string): SectionNumerals | undefined {
  const [language] = languageMarks(section);
  const kind = Number(/\[DBNum([1-4])\]/i.exec(section)?.[1] ?? 0);
  if (kind === 0) {
    const zero = zeros[(language?.digits ?? 0) - 2];
    return zero === undefined ? undefined : digitByDigit(zero);
  }
  if (kind === 3) return digitByDigit(FULL_WIDTH_ZERO);
  const counting = countingOf(kind, language?.tag);
  if (!counting) return undefined;
  const digits = countingDigits(counting);
  const spell = (text: string) => text.replace(/\d/g, (digit) => digits[Number(digit)]!);
  return {
    spell,
    count: (text) => {
      const [whole = ""] = /^\d+/.exec(text) ?? [];
      const number = Number(whole);
      // Padded numbers, and those that nobody counts, are spelt.
      const isCounted = !/^0|^\d{16}/.test(whole) && whole !== "" && !text.includes("E");
      const start = isCounted ? countingNumeral(number, counting) : spell(whole);
      return start + spell(text.slice(whole.length));
    },
  };
}

function digitByDigit(zero: number): SectionNumerals {
  const spell = (text: string) =>
    text.replace(/\d/g, (digit) => String.fromCharCode(zero + Number(digit)));
  return { spell, count: spell };
}

function countingOf(kind: number, language = ""): CountingLanguage | undefined {
  if (language.startsWith("ko")) return kind === 4 ? "koreanCounting" : undefined;
  const countings = language.startsWith("ja")
    ? japanese
    : /^zh-(?:TW|HK|MO)/.test(language)
      ? traditional
      : language.startsWith("zh")
        ? simplified
        : [];
  return countings[kind - 1];
}

/** Every sign that numbers can have in such a section. */
export function numeralPaintTexts(section: string): string[] {
  const numerals = sectionNumerals(section);
  return numerals ? [numerals.spell("0123456789"), numerals.count("1111111111")] : [];
}
