// Lines and marks about a text are drawn as its own font would draw them: they take
// their places from the ink of a few glyphs.

import type {
  RetainedTypography,
  TextColor,
  TypographyProbe,
} from "../../text/placement/placement-records.ts";
import { ownColorOf, textColorOf, underlineColorOf } from "../../text/placement/text-colors.ts";
import { effectiveFontSize } from "../../text/segments/segment-advance.ts";
import type { SegmentStyle, TabSegment, TextSegment } from "../../text/segments/segment-records.ts";
import { sliceShapeRequest, standaloneShapeRequest } from "../../text/shaping/shape-request.ts";
import type {
  InkBounds,
  ShapedText,
  ShapeRequest,
  TextLayoutService,
} from "../../text/shaping/shaping-records.ts";

/** Undefined for text without anything about it. */
export function probeRunDecorations(
  segment: TextSegment,
  color: TextColor,
  service: TextLayoutService,
): RetainedTypography | undefined {
  const { style, face } = segment;
  const underline = underlineOf(style, color);
  const strike = strikeOf(style);
  const { emphasisMark, highlight } = style;
  // Unlike a tab, text that has only a background gets no record here.
  if (!underline && !strike && !emphasisMark && !highlight) return undefined;

  // The probes, the fallback font box and the font rule all take this one size, so that lines and
  // marks keep in proportion to the text that they are drawn about.
  const request = { ...segment.textShapeRequest, fontSizePt: effectiveFontSize(segment) };
  const probe = (glyph: string): TypographyProbe =>
    service.shape(standaloneShapeRequest(request, glyph));
  // The whole text is shaped only where the segment brings no font box of its own.
  const { ascentPt, descentPt } = segment.selectedFaceFontBox ?? service.shape(request);
  // The font's own rule for lines is passed on only where a line is drawn; a highlight or an
  // emphasis mark alone leaves it out.
  const geometry = face.referenceFontDecoration;
  return {
    base: { ascentPt, descentPt, inkBounds: segment.selectedFaceInkBounds },
    fontRule:
      geometry && (underline || strike) ? { geometry, sizePt: request.fontSizePt } : undefined,
    underline: underline && {
      ...underline,
      probe: probe("_"),
      ...(style.vertAlign && { yields: true }),
    },
    strike: strike && {
      color: strike.color,
      probe: probe("-"),
      doubleProbe: strike.isDouble ? probe("=") : undefined,
    },
    emphasis: emphasisMark && {
      authored: emphasisMark,
      mark: emphasisGlyph(emphasisMark, color, request, service),
      clusterInk: (segment.shapedClusters ?? []).map(({ range }) =>
        inkOf(service.shape(sliceShapeRequest(request, range.start, range.end))),
      ),
      lineInk: inkOf(service.shape(standaloneShapeRequest(request, highLetters(segment)))),
    },
  };
}

/** Undefined for a tab without anything along it. */
export function probeTabDecorations(
  { style, fontSize, textShapeRequest, metricProbe }: TabSegment,
  service: TextLayoutService,
): RetainedTypography | undefined {
  if (!style || !textShapeRequest) return undefined;
  // A run is handed its colour by the caller, while a tab works out its own from its style.
  const color = textColorOf(style);
  const underline = underlineOf(style, color);
  const strike = strikeOf(style);
  // A background counts here, as it does not for text, and an emphasis mark does not, as a tab has
  // no letters to carry one.
  if (!underline && !strike && !style.highlight && !style.background) return undefined;
  const probe = (glyph: string): TypographyProbe =>
    service.shape(standaloneShapeRequest(textShapeRequest, glyph));
  // Without a metric probe there is no font rule, and the lines rest on the probe glyphs alone.
  const geometry = metricProbe?.face.referenceFontDecoration;
  return {
    base: probe("M"),
    fontRule: geometry && (underline || strike) ? { geometry, sizePt: fontSize } : undefined,
    underline: underline && { ...underline, probe: probe("_") },
    strike: strike && {
      color: strike.color ?? ownColorOf(color),
      probe: probe("-"),
      doubleProbe: strike.isDouble ? probe("=") : undefined,
    },
  };
}

/**
 * The author's own underline goes before that of a tracked change. Inserted text that is already
 * underlined keeps its own style and colour; other text that was inserted or moved here gets a
 * line in the reviewer's colour, without an authored style.
 */
function underlineOf(
  style: SegmentStyle,
  textColor: TextColor,
): Omit<NonNullable<RetainedTypography["underline"]>, "probe"> | undefined {
  const { underline, underlineStyle, trackChangesMarkup } = style;
  if (underline) {
    return { authoredStyle: underlineStyle, color: underlineColorOf(style, textColor) };
  }
  const isAdded = trackChangesMarkup?.kind === "insertion" || trackChangesMarkup?.kind === "moveTo";
  return isAdded ? { color: trackChangesMarkup.authorColor } : undefined;
}

/**
 * Works as the underline does, for text that was deleted or moved away. An authored strike has no
 * colour of its own: the tab fills in that of its text, the run leaves it undefined. Where both
 * strikes are set, the double one wins.
 */
function strikeOf({ strikethrough, doubleStrikethrough, trackChangesMarkup }: SegmentStyle) {
  if (strikethrough || doubleStrikethrough) {
    return { isDouble: doubleStrikethrough === true, color: undefined };
  }
  const isRemoved =
    trackChangesMarkup?.kind === "deletion" || trackChangesMarkup?.kind === "moveFrom";
  return isRemoved ? { isDouble: false, color: trackChangesMarkup.authorColor } : undefined;
}

/**
 * One letter that rises high and one that hangs below the baseline give the ink of a full line.
 * The text's own letters would not do: marks over "ace" would stand lower than those over "bdf".
 */
function highLetters({ script }: TextSegment): string {
  return script === "eastAsia" ? "国" : "dg";
}

type EmphasisMark = NonNullable<SegmentStyle["emphasisMark"]>;

/** All others are dots. */
const emphasisMarkGlyphs: Partial<Record<EmphasisMark, string>> = { circle: "○", comma: "﹅" };

/**
 * A mark is at most so many times as high as its text. Some fonts draw commas for emphasis
 * as large as letters.
 */
const MOST_MARK_HEIGHT = 0.35;

/**
 * Shapes the mark twice: at the size of the text to learn how high its ink is, then at the size
 * that keeps it within the limit. Text of 12 points allows 4.2; a mark with 6 points of ink is set
 * at 12 × 4.2 / 6 = 8.4 points.
 */
function emphasisGlyph(
  mark: EmphasisMark,
  color: TextColor,
  request: ShapeRequest,
  service: TextLayoutService,
): NonNullable<RetainedTypography["emphasis"]>["mark"] {
  const text = emphasisMarkGlyphs[mark] ?? "•";
  // The overrides stand behind the spread, or the request's own size would win and both calls
  // would shape the same mark.
  const shapeIn = (fontSizePt: number) =>
    service.shape({
      ...standaloneShapeRequest(request, text),
      canvasLanguagePin: undefined,
      fontSizePt,
    });
  const { ascentPt, descentPt } = inkOf(shapeIn(request.fontSizePt));
  const mostPt = MOST_MARK_HEIGHT * request.fontSizePt;
  // The factor never exceeds 1, so a small mark is not enlarged. Ink without height divides by
  // zero, which gives infinity, and the mark keeps the full size.
  const fontSizePt = request.fontSizePt * Math.min(1, mostPt / (ascentPt + descentPt));
  const shaped = shapeIn(fontSizePt);
  // The text is a single character, so its first span names the font that draws it. Shaping must
  // return at least one span.
  const { fontRoute, font } = shaped.spans[0]!;
  return {
    text,
    color,
    fontRoute,
    fontSizePt,
    fontWeight: font.weight,
    fontStyle: font.style,
    inkBounds: inkOf(shaped),
  };
}

/**
 * Where the shaper reports no ink, the box from the pen to the advance, with the ascent and
 * descent of the shaped text, stands in for it.
 */
function inkOf({ inkBounds, advancePt, ascentPt, descentPt }: ShapedText): InkBounds {
  return inkBounds ?? { xMinPt: 0, xMaxPt: advancePt, ascentPt, descentPt };
}
