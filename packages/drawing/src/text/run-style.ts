// The look of a run, and of the marks that end lines and paragraphs. Marks are never
// seen, but give lines their height.

import { colorToCss } from "@orvane/core/drawingml/colours";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type { SlideBreak, SlideParagraph, SlideTextRun } from "@orvane/core/models/slide";
import { lineMetricFor } from "../fonts/face-routing.ts";
import { resolveFontFamily } from "../fonts/font-family.ts";
import { runFontString } from "../fonts/font-string.ts";
import type { PieceFace } from "./run-faces.ts";
import { type ParagraphLook, type TextSetting, textPixels } from "./text-setting.ts";
import type { TextStyle } from "./text-style.ts";

/** Text above or below the line is drawn smaller. */
const SHIFTED_TEXT_SCALE = 0.65;

/**
 * `sizePx` is the size that the text has by its properties, `drawSizePx` the one at which its
 * glyphs are painted. They differ where the text is raised or lowered.
 */
export interface RunLook {
  readonly bold: boolean;
  readonly italic: boolean;
  readonly sizePx: number;
  readonly drawSizePx: number;
}

type LookMembers = Pick<SlideTextRun, "fontSize" | "bold" | "italic" | "baseline">;

export function runLook(
  { fontSize, bold, italic, baseline }: LookMembers,
  { defBold = false, defItalic = false }: SlideParagraph,
  look: ParagraphLook,
  setting: TextSetting,
): RunLook {
  const sizePx = fontSize === undefined ? look.sizePx : textPixels(fontSize, setting);
  // By `??` a run that says false overrules a paragraph that is bold or italic by default. A
  // baseline of 0 counts as unshifted; with any other, text of 20 px is drawn at 13 px and keeps
  // 20 as its `sizePx`.
  return {
    bold: bold ?? defBold,
    italic: italic ?? defItalic,
    sizePx,
    drawSizePx: baseline ? SHIFTED_TEXT_SCALE * sizePx : sizePx,
  };
}

/** Everything but the face, which depends on the characters. */
export function runStyle(
  run: SlideTextRun,
  sourceRunId: number,
  { sizePx, drawSizePx }: RunLook,
  color: string,
  { scale, paint }: TextSetting,
): Omit<TextStyle, keyof PieceFace | "faceFamilyLatin" | "lineMetricLatin"> {
  const { hyperlink, glyphFill, patternFill, noFill } = run;
  // A link takes the theme's colour unless it asks for the fill of its text.
  const isLinkColoured = hyperlink !== undefined && !run.hyperlinkUsesTextFill;
  const gradient = glyphFill?.fillType === "gradient" ? glyphFill : undefined;
  const spreadFill = glyphFill?.fillType === "image" ? glyphFill : gradient;
  // The first that exists wins: the run's own colour, the first stop of its gradient, the theme's
  // colour for links. Without any of them, the paragraph's colour is used below.
  const authored =
    run.color ?? gradient?.stops[0]?.color ?? (isLinkColoured ? paint.themeHlinkColor : undefined);
  // Link colouring drops pattern, gradient and picture fills, which would otherwise compete with
  // the plain colour. Letter spacing is in points: 2 becomes 2 px where `scale` is 1 /
  // `EMU_PER_POINT`, and a missing one stays undefined.
  return {
    sizePx,
    drawSizePx,
    color: authored ? colorToCss(authored) : color,
    highlight: run.highlight && colorToCss(run.highlight),
    patternFill: isLinkColoured ? undefined : patternFill,
    spreadFill: isLinkColoured || noFill ? undefined : spreadFill,
    noFill,
    underline: run.underline || hyperlink !== undefined,
    underlineStyle: run.underlineStyle,
    underlineColor: run.underlineColor,
    underlineFill: run.underlineFill,
    underlineLine: run.underlineLine,
    underlineLineNoFill: run.underlineLineNoFill,
    strikethrough: run.strikethrough,
    strikeDouble: run.strikeDouble,
    letterSpacingPx: run.letterSpacing && run.letterSpacing * EMU_PER_POINT * scale,
    sourceRunId,
    lang: run.lang,
    baseline: run.baseline,
    glow: run.glow,
    shadow: run.shadow,
    reflection: run.reflection,
    outline: run.outline,
    hyperlink,
  };
}

type MarkMembers = Omit<SlideBreak, "type">;

/** Whether a mark says anything about the height of an empty line. */
export function hasOwnLook({ fontSize, fontFamily, bold, italic }: MarkMembers): boolean {
  // A false for bold or italic is a statement too, so members are compared with undefined and not
  // tested for truth.
  return [fontSize, fontFamily, bold, italic].some((member) => member !== undefined);
}

/**
 * Serves for breaks and for the ends of paragraphs. An empty mark gives the paragraph's defaults.
 */
export function markStyle(
  mark: MarkMembers,
  paragraph: SlideParagraph,
  look: ParagraphLook,
  setting: TextSetting,
): TextStyle {
  // `drawSizePx` is left aside: a raised or lowered mark still counts with its full size, so that
  // the line doesn't get lower.
  const { bold, italic, sizePx } = runLook(mark, paragraph, look, setting);
  const family = resolveFontFamily(mark.fontFamily ?? paragraph.defFontFamily, setting.paint);
  const lineMetric = lineMetricFor(family, bold, italic, setting.paint);
  // A mark has no characters to choose a face by, so one family and one metric serve as its own
  // and as the Latin ones.
  return {
    font: runFontString(bold, italic, sizePx, family, setting.paint),
    sizePx,
    drawSizePx: sizePx,
    color: look.color,
    faceFamily: family,
    lineMetric,
    faceFamilyLatin: family,
    lineMetricLatin: lineMetric,
  };
}
