// How the text of a run is set: the request that shapes it, and the record of its looks
// that all its segments share. A run may have two of each, since its complex scripts
// have a size, a weight and a slant of their own.

import { isSymbolFont } from "@orvane/core/fonts/symbol-font";
import type { Border, FontFacts, Slots } from "@orvane/core/models/word-text";
import type { ParagraphTextRun } from "../runs/paragraph-run.ts";
import { hasUprightLines, type SegmentEnvironment } from "../runs/text-environment.ts";
import { fontSlots as fontSlotNames } from "../shaping/shape-request.ts";
import type { ShapeRequest } from "../shaping/shaping-records.ts";
import type { SegmentStyle } from "./segment-records.ts";

/**
 * Both halves come from one call of runFormat and hold the same size, weight and slant, so a
 * change to how one of these is chosen has to reach the style and the request alike.
 */
export interface RunFormat {
  readonly style: SegmentStyle;
  /** The request has no text yet. */
  readonly request: ShapeRequest;
}

/**
 * Only null and undefined fall back to this; a size of 0 is kept as it is.
 */
export const DEFAULT_FONT_SIZE_PT = 10;

/**
 * Only an explicit true counts, so null and undefined mean no. While runs are merged, such a run
 * has its Latin language left out of the comparison.
 */
export function isComplexScriptRun({ rtl, cs }: FontFacts): boolean {
  return rtl === true || cs === true;
}

/**
 * The caller decides which of the two looks it wants; nothing here checks that the run has complex
 * script text. The kerning of a run is the least size at which pairs are kerned, compared with the
 * size chosen here: with kerning 14, fontSize 12 and fontSizeCs 16, only the complex script
 * request is kerned.
 */
export function runFormat(
  run: ParagraphTextRun,
  complexScript: boolean,
  environment: SegmentEnvironment,
): RunFormat {
  const fontSize = run.fontSize ?? DEFAULT_FONT_SIZE_PT;
  // A missing complex script size falls back to the ordinary one, then to the default: fontSize 12
  // alone gives 12 for both, and no size at all gives 10.
  const size = complexScript ? (run.fontSizeCs ?? fontSize) : fontSize;
  // Unlike the size, weight and slant do not fall back across scripts: a run with bold set and
  // boldCs absent is shaped at 400 when complexScript is true.
  const bold = (complexScript ? run.boldCs : run.bold) ?? false;
  const italic = (complexScript ? run.italicCs : run.italic) ?? false;
  const { verticalFrameLines } = environment;
  const isVertical = hasUprightLines(environment);
  // On a vertical line exactly one of tateChuYoko and verticalRun is true, and on a horizontal
  // line neither is. Only verticalRun asks the shaper for vertical forms.
  const tateChuYoko = isVertical && run.eastAsianVert === true;
  const verticalRun = isVertical && !tateChuYoko;
  const { fonts, themeFonts, themeFontPresence } = runFonts(run);

  const change = trackChangesMarkup(run, environment);
  // The run is spread first so that the settled values after it replace its own. Position, spacing
  // and scale become plain numbers here, which lets segmentAdvance multiply by charScale and add
  // charSpacing without checking for absent ones.
  const style: SegmentStyle = {
    ...run,
    fontSize: size,
    bold,
    italic,
    border: run.border ?? (change?.kind === "formatting" ? changedLook(change) : undefined),
    position: run.position ?? 0,
    positionExtendsLineBox: environment.positionExtendsLineBox !== false,
    charSpacing: run.charSpacing ?? 0,
    charScale: run.charScale ?? 1,
    trackChangesMarkup: change,
    hyperlink: hyperlinkOf(run),
    tateChuYoko,
    combined: tateChuYoko || run.rtl ? undefined : run.eastAsianCombine,
    tateChuYokoCompress: tateChuYoko && run.eastAsianVertCompress === true,
    verticalRun,
    verticalFrameRun: verticalFrameLines,
  };
  // Every word has a copy. One literal with all its members copies several times faster.
  const request: ShapeRequest = {
    text: "",
    fontSizePt: size,
    weight: bold ? 700 : 400,
    style: italic ? "italic" : "normal",
    kerning: run.kerning !== undefined && run.kerning > 0 && size >= run.kerning,
    verticalForms: verticalRun || undefined,
    fonts,
    themeFonts,
    themeFontPresence,
    complexScript,
    fontHint: run.fontHint,
    eastAsiaLanguage: run.langEastAsia,
    language: run.lang || undefined,
    complexScriptLanguage: run.langBidi,
    canvasEastAsiaLanguage: undefined,
    canvasLanguagePin: undefined,
    faceText: undefined,
    joinsPrevious: undefined,
    joinsNext: undefined,
  };
  return { style, request };
}

/**
 * Direct slots win as a whole: a slot missing among them is not filled from the font families of
 * the run. Only without direct slots does each absent family take the ascii one.
 */
export function runFonts(
  facts: FontFacts,
): Pick<ShapeRequest, "fonts" | "themeFonts" | "themeFontPresence"> {
  const { fontSlots, fontFamily: ascii } = facts;
  return {
    fonts: fontSlots?.direct ?? {
      ascii,
      highAnsi: facts.fontFamilyHighAnsi ?? ascii,
      eastAsia: facts.fontFamilyEastAsia ?? ascii,
      complexScript: facts.fontFamilyCs ?? ascii,
    },
    themeFonts: fontSlots?.theme,
    themeFontPresence: fontSlots?.themePresent,
  };
}

/**
 * Merging compares these results by value. Runs with different kinds of change or author colours
 * therefore stay apart while changes are shown, but may join once showTrackedChanges is off, since
 * both then give undefined.
 */
export function trackChangesMarkup(
  { revision }: Pick<ParagraphTextRun, "revision">,
  { showTrackedChanges, revisionAuthorColor }: SegmentEnvironment,
): SegmentStyle["trackChangesMarkup"] {
  if (!showTrackedChanges || !revision) return undefined;
  return { kind: revision.kind, authorColor: revisionAuthorColor(revision.author) };
}

/** Lines below and through the text are signs of other changes. */
function changedLook({ authorColor }: { readonly authorColor: string }): Border {
  // The border takes its colour without the hash: "#c00000" becomes "c00000".
  return { style: "dotted", width: 0.5, color: authorColor.replace("#", "") };
}

/**
 * An external address wins when a run has both, and an empty string counts as absent.
 */
export function hyperlinkOf(
  run: Pick<ParagraphTextRun, "hyperlink" | "hyperlinkAnchor">,
): SegmentStyle["hyperlink"] {
  if (run.hyperlink) return { kind: "external", url: run.hyperlink };
  if (run.hyperlinkAnchor) return { kind: "internal", ref: run.hyperlinkAnchor };
  return undefined;
}

/**
 * One symbol font in any slot is enough, even in a family that direct slots would override. Runs
 * that answer true are never merged with their neighbours.
 */
export function hasSymbolFont(run: FontFacts): boolean {
  const { fontFamily: ascii, fontFamilyHighAnsi: highAnsi, fontSlots } = run;
  const { fontFamilyEastAsia: eastAsia, fontFamilyCs: complexScript } = run;
  return (
    namesSymbolFont({ ascii, highAnsi, eastAsia, complexScript }) ||
    (fontSlots?.direct !== undefined && namesSymbolFont(fontSlots.direct)) ||
    (fontSlots?.theme !== undefined && namesSymbolFont(fontSlots.theme))
  );
}

/** Most runs name one font for all their text. */
function namesSymbolFont(slots: Partial<Slots<string | null | undefined>>): boolean {
  let last: string | null | undefined;
  for (const slot of fontSlotNames) {
    const family = slots[slot];
    // A name equal to the one just before it is not looked up again: slots A, A, B cost two
    // lookups. An empty slot resets the memory, which costs at most a repeated lookup and never
    // changes the answer.
    if (family && family !== last && isSymbolFont(family)) return true;
    last = family;
  }
  return false;
}
