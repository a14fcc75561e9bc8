// A run names four fonts, and each character decides which of them it is set in. Here
// are those decisions, and the requests for shaping that are made from one another.

import { isWithin } from "@orvane/core/fonts/tables/sfnt-metrics";
import { normalizeLanguageTag } from "./language-tags.ts";
import type { FontSelection, FontSlot, ShapeRequest } from "./shaping-records.ts";

export const fontSlots: readonly FontSlot[] = ["ascii", "highAnsi", "eastAsia", "complexScript"];

/** One font for all scripts, whatever a theme says. Without a family, nothing names one. */
export function inFamily(
  family?: string | null,
): Pick<FontSelection, "fonts" | "themeFonts" | "themeFontPresence"> {
  return {
    fonts: { ascii: family, highAnsi: family, eastAsia: family, complexScript: family },
    themeFonts: undefined,
    themeFontPresence: undefined,
  };
}

type SlotFacts = Pick<FontSelection, "complexScript" | "fontHint" | "eastAsiaLanguage">;

/** The charset is that of the run's East Asian font, as the font table has it. */
export function classifyFontSlot(
  codePoint: number,
  { complexScript, fontHint, eastAsiaLanguage }: SlotFacts,
  eastAsiaCharset?: string,
): FontSlot {
  const prefersEastAsia = fontHint === "eastAsia";
  const slot =
    codePoint < 0x80
      ? "ascii"
      : slotOfBlock(codePoint, prefersEastAsia, eastAsiaLanguage, eastAsiaCharset);
  if (complexScript && !(slot === "eastAsia" && prefersEastAsia)) return "complexScript";
  return slot;
}

type Block = readonly [first: number, last: number];

/** These characters take the ASCII font, where the run is not marked as complex script. */
const rightToLeftBlocks: readonly Block[] = [
  [0x0590, 0x07bf],
  [0xfb1d, 0xfdff],
  [0xfe70, 0xfefe],
];
const eastAsianBlocks: readonly Block[] = [
  [0x1100, 0x11ff],
  [0x2e80, 0x2fdf],
  [0x2ff0, 0x319f],
  [0x3200, 0x4dbf],
  [0x4e00, 0x9faf],
  [0xa000, 0xa4cf],
  [0xac00, 0xd7af],
  [0xf900, 0xfaff],
  [0xfe30, 0xfe6f],
  [0xff00, 0xffef],
  [0x10000, 0x10ffff],
];
/** Both kinds of font have these; the run's hint decides. */
const sharedBlocks: readonly Block[] = [
  [0x02b0, 0x03cf],
  [0x0400, 0x04ff],
  [0x2000, 0x27bf],
  [0xe000, 0xf8ff],
  [0xfb00, 0xfb1c],
];
const sharedLatin1 = new Set("¡¤§¨ª\u00ad¯°±²³´¶·¸¹º¼½¾¿×÷");
/** Chinese texts use these letters for Pinyin. */
const chineseLatin1 = new Set("àáèéêìíòóùúü");

function slotOfBlock(
  codePoint: number,
  prefersEastAsia: boolean,
  language: string | undefined,
  charset: string | undefined,
): FontSlot {
  if (isWithin(eastAsianBlocks, codePoint)) return "eastAsia";
  if (isWithin(rightToLeftBlocks, codePoint)) return "ascii";
  if (!prefersEastAsia) return "highAnsi";

  const isEastAsian =
    isWithin(sharedBlocks, codePoint) ||
    (codePoint <= 0xff && sharedLatin1.has(String.fromCodePoint(codePoint))) ||
    (codePoint >= 0x100 && codePoint <= 0x2af && isChineseCharset(charset)) ||
    (isChinese(language) &&
      ((codePoint >= 0x100 && codePoint <= 0x2af) ||
        (codePoint >= 0x1e00 && codePoint <= 0x1eff) ||
        chineseLatin1.has(String.fromCodePoint(codePoint))));
  return isEastAsian ? "eastAsia" : "highAnsi";
}

function isChinese(language: string | undefined): boolean {
  return /^zh(?![^-_])/i.test(language ?? "");
}

function isChineseCharset(charset: string | undefined): boolean {
  const code = charset?.trim();
  return code === "86" || code === "88";
}

/** A theme's font goes before the run's own; a slot without any font takes the ASCII one. */
export function slotFontFamily(selection: FontSelection, slot: FontSlot): string | undefined {
  if (usesTheme(selection, slot)) return selection.themeFonts?.[slot] ?? undefined;
  const family = selection.fonts[slot];
  if (family !== null && family !== undefined) return family;
  return slot === "ascii" ? undefined : slotFontFamily(selection, "ascii");
}

function usesTheme({ themeFonts, themeFontPresence }: FontSelection, slot: FontSlot): boolean {
  return themeFontPresence?.[slot] ?? Boolean(themeFonts?.[slot]);
}

export type ScriptGroup = "latin" | "eastAsia" | "complexScript";

export function scriptGroup(slot: FontSlot): ScriptGroup {
  return slot === "ascii" || slot === "highAnsi" ? "latin" : slot;
}

/** The language that the slot's text is drawn in. */
export function slotLanguage(request: ShapeRequest, slot: FontSlot): string | undefined {
  const { canvasEastAsiaLanguage, eastAsiaLanguage } = request;
  switch (scriptGroup(slot)) {
    case "eastAsia":
      return normalizeLanguageTag(
        canvasEastAsiaLanguage === undefined ? eastAsiaLanguage : canvasEastAsiaLanguage,
      );
    case "complexScript":
      return normalizeLanguageTag(request.complexScriptLanguage);
    case "latin":
      return normalizeLanguageTag(request.language);
  }
}

export function sliceShapeRequest(request: ShapeRequest, start: number, end: number): ShapeRequest {
  const text = request.text.slice(start, end);
  if (!request.joinsPrevious && !request.joinsNext) return { ...request, text };
  return {
    ...request,
    text,
    joinsPrevious: request.joinsPrevious && start === 0,
    joinsNext: request.joinsNext && end === request.text.length,
  };
}

/** A text that only looks like its run. */
export function standaloneShapeRequest(request: ShapeRequest, text: string): ShapeRequest {
  return { ...request, text, faceText: undefined, joinsPrevious: undefined, joinsNext: undefined };
}

/** Guide texts choose their font by language, but are drawn in none. */
export function rubyGuideShapeRequest(base: ShapeRequest, guide: string): ShapeRequest {
  const { canvasLanguagePin, language, complexScriptLanguage, ...plain } = standaloneShapeRequest(
    base,
    guide,
  );
  return { ...plain, canvasEastAsiaLanguage: null };
}
