// What a field shows. Page numbers and the date change after a document was saved; of
// every other field the document itself says what it showed last.

import { countFirst } from "@orvane/core/count-first";
import type { ChapterNumbering } from "@orvane/core/models/word-section";
import { dateInPicture } from "@orvane/core/numerals/date-picture";
import { formatNumber } from "@orvane/core/numerals/number-formats";
import { capitalLetters } from "@orvane/core/text/capital-letters";
import { normalizeLanguageTag } from "../shaping/language-tags.ts";
import { pageFormulaValue } from "./page-formula.ts";
import type { ParagraphFieldRun } from "./paragraph-run.ts";
import type { AllPages, StyledText, TextEnvironment } from "./text-environment.ts";

type FieldEnvironment = Pick<
  TextEnvironment,
  | "pageIndex"
  | "allPages"
  | "displayPageNumber"
  | "pageNumberFormat"
  | "pageChapter"
  | "sectionNumber"
  | "currentDateMs"
>;

export function fieldDisplayText(field: ParagraphFieldRun, environment: FieldEnvironment): string {
  const text = currentText(field, environment);
  return text === field.fallbackText ? text : inLetterCase(text, field);
}

/** A running head may show a chapter's name in capitals: `\* Upper`. */
function inLetterCase(text: string, { instruction, lang }: ParagraphFieldRun): string {
  const [, letters = ""] = /\\\*\s*(upper|lower|firstcap|caps)\b/i.exec(instruction) ?? [];
  const capital = (letter: string) => capitalLetters(letter, lang);
  switch (letters.toLowerCase()) {
    case "upper":
      return capital(text);
    case "lower":
      return text.toLowerCase();
    case "firstcap":
      return text.replace(/\p{L}/u, capital);
    case "caps":
      return text.replace(/(?<![\p{L}\p{M}\p{N}'’])\p{L}/gu, capital);
    default:
      return text;
  }
}

function currentText(field: ParagraphFieldRun, environment: FieldEnvironment): string {
  const { fieldType, instruction, fallbackText } = field;
  switch (fieldType) {
    case "page": {
      const { pageIndex, displayPageNumber = pageIndex + 1 } = environment;
      const { pageNumberFormat, pageChapter } = environment;
      const number = numberText(displayPageNumber, field, pageNumberFormat);
      if (!pageChapter) return number;
      return chapterBefore(pageChapter, pageIndex, environment.allPages(field)) + number;
    }
    case "numPages":
      return numberText(environment.allPages(field).totalPages, field);
    case "sectionPages": {
      const { sectionPages } = environment.allPages(field);
      if (sectionPages === undefined) return fallbackText;
      return numberText(sectionPages, field);
    }
    case "section": {
      const { sectionNumber } = environment;
      return sectionNumber === undefined ? fallbackText : numberText(sectionNumber, field);
    }
    case "pageRef": {
      const allPages = environment.allPages(field);
      const page = allPages.bookmarkPages.get(bookmarkOf(instruction));
      if (!page) return fallbackText;
      const { chapter, pageIndex, displayNumber, format } = page;
      if (!chapter && numberOfChapter.test(fallbackText)) return fallbackText;
      const number = numberText(displayNumber, field, format);
      return chapter ? chapterBefore(chapter, pageIndex, allPages) + number : number;
    }
    case "pageFormula": {
      const { pageIndex, displayPageNumber = pageIndex + 1 } = environment;
      const value = pageFormulaValue(instruction, (name) => {
        if (name === "page") return displayPageNumber;
        if (name === "numPages") return environment.allPages(field).totalPages;
        return name === "sectionPages" ? environment.allPages(field).sectionPages : undefined;
      });
      return typeof value === "number" ? numberText(value, field) : (value ?? fallbackText);
    }
    case "date":
    case "time": {
      const date = new Date(environment.currentDateMs);
      return dateText(date, fieldType, instruction, dateLanguage(field));
    }
    default:
      return field.repeatedStyle === undefined ? fallbackText : runningHead(field, environment);
  }
}

/** All letters that a date may show, in the field's own language: a day of each month. */
export function lettersOfDates(field: ParagraphFieldRun): string {
  const { fieldType, instruction } = field;
  if (fieldType !== "date" && fieldType !== "time") return "";
  const language = dateLanguage(field);
  const days = Array.from(
    { length: 12 },
    (_, month) => new Date(2023, month, 10 + month, 2 * month),
  );
  return days.map((day) => dateText(day, fieldType, instruction, language)).join("");
}

function runningHead(field: ParagraphFieldRun, environment: FieldEnvironment): string {
  const { repeatedStyle = "", instruction, fallbackText } = field;
  const { pageIndex } = environment;
  const texts = environment.allPages(field).styledTexts.get(repeatedStyle) ?? [];
  const found = textOfPage(texts, pageIndex, /\\l\b/i.test(instruction)) ?? texts[0];
  if (!found) return fallbackText;
  if (!/\\[nrsw]\b/i.test(instruction)) return found.text;
  const label = found.label.replace(/\.$/, "");
  // "Section 1.01" is then 1.01.
  return /\\t\b/i.test(instruction) ? label.replace(/^(?:\p{L}{2,}\.?\s+)+/u, "") : label;
}

/**
 * The first text in the style on this page, or else the last one. A page without any goes on
 * with what began before it.
 */
function textOfPage(
  texts: readonly StyledText[],
  pageIndex: number,
  wantsLast = false,
): StyledText | undefined {
  const last = texts[countBefore(texts, pageIndex + 1) - 1];
  if (wantsLast || last?.pageIndex !== pageIndex) return last;
  return texts[countBefore(texts, pageIndex)];
}

/** Long tables of contents ask for the chapter of each page that they name. */
function countBefore(texts: readonly StyledText[], pageIndex: number): number {
  return countFirst(texts, (text) => text.pageIndex < pageIndex);
}

/** The number of a page's chapter and what parts it from the page's own: "3-". */
function chapterBefore(
  { styleId, separator }: ChapterNumbering,
  pageIndex: number,
  { styledTexts }: AllPages,
): string {
  const heading = textOfPage(styledTexts.get(styleId) ?? [], pageIndex);
  const number = heading && numberInLabel(heading.label);
  return number ? number + separator : "";
}

/** "Chapter 3:" has a 3, "Appendix A" an A. */
function numberInLabel(label: string): string | undefined {
  const digits = label.match(/\d+(?:[.-]\d+)*/g);
  return (digits ?? label.match(/[\p{L}\p{N}]+/gu))?.at(-1);
}

/** Pages like "3-12" may have a chapter's number that was typed by hand. */
const numberOfChapter = /^\w+[-.:\u2013\u2014]\w+$/;

/** Empty where a switch asks for words like "above". */
function bookmarkOf(instruction: string): string {
  const [, quoted, bare = ""] = /^\s*\w+\s+(?:"([^"]*)"|(\S+))/.exec(instruction) ?? [];
  return /\\p\b/i.test(instruction) ? "" : (quoted ?? bare);
}

/** The case of a word only matters where it decides about that of the letters. */
const numberFormats: ReadonlyMap<string, string> = new Map([
  ["arabic", "decimal"],
  ["arabicdash", "numberInDash"],
  ["roman", "lowerRoman"],
  ["Roman", "upperRoman"],
  ["ROMAN", "upperRoman"],
  ["alphabetic", "lowerLetter"],
  ["Alphabetic", "upperLetter"],
  ["ALPHABETIC", "upperLetter"],
  ["ordinal", "ordinal"],
  ["cardtext", "cardinalText"],
  ["ordtext", "ordinalText"],
]);

function numberText(
  number: number,
  { instruction, lang }: ParagraphFieldRun,
  ownFormat?: string,
): string {
  const pictured = inPicture(number, pictureBehind("#", instruction));
  if (pictured !== undefined) return pictured;
  if (!Number.isInteger(number)) return String(number);
  const wanted = numberSwitch(instruction);
  const text = formatNumber(number, wanted ?? ownFormat, lang);
  // Labels of lists begin with a capital; a field stands in a sentence.
  return wanted?.endsWith("Text") ? text.toLowerCase() : text;
}

function numberSwitch(instruction: string): string | undefined {
  for (const [, word = ""] of instruction.matchAll(/\\\*\s*(\w+)/g)) {
    const format = numberFormats.get(word) ?? numberFormats.get(word.toLowerCase());
    if (format) return format;
  }
  return undefined;
}

/**
 * Pages of court files are numbered as in "ABC000123". A picture may have others behind it, for
 * numbers below zero and for zero: "0;;" shows neither.
 */
function inPicture(number: number, pictures = ""): string | undefined {
  const [usual = "", below, zero] = pictures.split(";");
  const own = number < 0 ? below : number === 0 ? zero : undefined;
  const picture = own ?? usual;
  const [places] = /[#0][#0,.]*/.exec(picture) ?? [];
  if (places === undefined) return own?.replaceAll("'", "");
  const [whole = "", decimals = ""] = places.split(".");
  const shown = own === undefined ? number : Math.abs(number);
  const digits = shown.toLocaleString("en", {
    minimumIntegerDigits: Math.min(21, whole.replace(/[#,]/g, "").length || 1),
    minimumFractionDigits: Math.min(20, decimals.replace(/#/g, "").length),
    maximumFractionDigits: Math.min(20, decimals.length),
    useGrouping: whole.includes(","),
  });
  return picture.replace(places, () => digits).replaceAll("'", "");
}

/** What a switch such as `\@ "d MMMM"` shows dates and numbers in. */
function pictureBehind(sign: "@" | "#", instruction: string): string | undefined {
  const [, quoted, bare] = pictures[sign].exec(instruction) ?? [];
  return quoted ?? bare;
}

const pictures = {
  "@": /\\@\s*(?:"([^"]*)"|(\S+))/,
  "#": /\\#\s*(?:"([^"]*)"|(\S+))/,
} as const;

/** A run names a language for each kind of script. What the field shows tells which one counts. */
function dateLanguage(field: ParagraphFieldRun): string | undefined {
  const { rtl, lang, langBidi, langEastAsia, instruction, fallbackText } = field;
  const isEastAsian = /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/u.test(
    instruction + fallbackText,
  );
  const own = rtl ? langBidi : isEastAsian ? langEastAsia : undefined;
  const language = normalizeLanguageTag(own ?? lang);
  if (!language || language.startsWith("x-")) return undefined;
  return rtl ? `${language}-u-ca-gregory-nu-latn` : language;
}

function dateText(
  date: Date,
  kind: "date" | "time",
  instruction: string,
  language: string | undefined,
): string {
  const picture = pictureBehind("@", instruction);
  const inLanguage = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(language, options).format(date);
  if (picture === undefined) {
    if (kind === "time") return inLanguage({ timeStyle: "short" });
    const year = String(date.getFullYear());
    const whole = (part: string) => (part === year.slice(-2) ? year : part);
    return new Intl.DateTimeFormat(language, { dateStyle: "short" })
      .formatToParts(date)
      .map(({ type, value }) => (type === "year" ? whole(value) : value))
      .join("");
  }
  return dateInPicture(date, picture, language);
}
