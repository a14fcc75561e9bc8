// The line that a paragraph mark makes by itself: an empty paragraph is as high as its
// mark's font. A letter of the language that the paragraph is written in stands for it.

import type { Paragraph, Run } from "@orvane/core/models/word-text";
import type { ParagraphRun } from "../runs/paragraph-run.ts";
import type { LineGrid, LineSpacing } from "../runs/text-environment.ts";
import { DEFAULT_FONT_SIZE_PT } from "../segments/run-format.ts";
import type { FontShapeInput } from "../shaping/layout-services.ts";
import { segmentLineMetric } from "../shaping/route-line-metrics.ts";
import type { TextLayoutService } from "../shaping/shaping-records.ts";
import { EAST_ASIAN_SINGLE_LINE_FACTOR } from "./line-box-defaults.ts";
import {
  hasLinePitchGrid,
  isMultiple,
  type LineBoxMetrics,
  lineBoxHeight,
  roundVerticalLength,
} from "./line-box-height.ts";

export interface ParagraphMarkRequest {
  readonly paragraph: Pick<
    Paragraph,
    "defaultFontSize" | "defaultFontFamily" | "defaultFontFamilyEastAsia"
  > & { readonly runs: readonly (Run | ParagraphRun)[] };
  /** The mark's own fonts; else those of the paragraph. */
  readonly shapeInput?: FontShapeInput;
  readonly spacing?: LineSpacing;
  readonly grid?: LineGrid;
  /**
   * Keeps an explicit "at least" line on the grid, and lets ascent plus descent count towards the
   * rows of an East Asian line.
   */
  readonly hasRuby?: boolean;
  readonly eastAsian?: boolean;
  /** Even East Asian paragraphs have Latin marks. */
  readonly probesLatin?: boolean;
  readonly isVertical?: boolean;
  /**
   * Above zero it also turns off the East Asian letter, unless the font hint asks for it, and
   * makes ascent plus descent the least that is counted in rows.
   */
  readonly minimumAscentPt?: number;
  /** The line takes whole rows of the grid, like one with text. */
  readonly allocatesGrid?: boolean;
}

export function paragraphMarkLineMetrics(
  request: ParagraphMarkRequest,
  service: TextLayoutService,
): LineBoxMetrics {
  const { spacing, grid, hasRuby, eastAsian = false, minimumAscentPt = 0 } = request;
  const input = request.shapeInput ?? paragraphShapeInput(request.paragraph);
  const isEastAsian = (eastAsian && minimumAscentPt <= 0) || input.fontHint === "eastAsia";
  const probesEastAsian = isEastAsian && !request.probesLatin;
  const font = markFont({ ...input, text: probesEastAsian ? "あ" : "x" }, spacing, service);
  const { fontSizePt: size } = input;

  const isFarEast = font.farEastCodePage ?? (probesEastAsian && !font.lineHeightRatio);
  // Zero stays zero, because it means "no measure" below and must not become a length made of air.
  // 12 points of Latin text at size 12 become 12 + 0.4 = 12.4.
  const round = (length: number) =>
    request.isVertical && length > 0 ? roundVerticalLength(length, size, isFarEast) : length;
  const ownSingle = round(
    size * ((probesEastAsian && font.eastAsianLineHeightRatio) || (font.lineHeightRatio ?? 0)),
  );
  // A probed ratio comes only from a font without metrics, so it stands in where the own single
  // line is zero.
  const intendedSinglePt = Math.max(ownSingle, round(size * (font.probedLineHeightRatio ?? 0)));
  let ascentPt = Math.max(font.ascentPt, minimumAscentPt);
  let { descentPt } = font;
  // Vertical text is centred on its line: the sum is rounded first and then halved, so that both
  // halves add up to a rounded length.
  if (request.isVertical) {
    ascentPt = round(ascentPt + descentPt) / 2;
    descentPt = ascentPt;
  }

  const eastAsianSingle = ownSingle || size * EAST_ASIAN_SINGLE_LINE_FACTOR;
  // A Latin letter of known height counts no more than that height: at size 12, a probed ratio of
  // 1.15 gives 13.8 instead of 12 * 1.3 = 15.6.
  const isLower = input.fontHint !== "eastAsia" && !probesEastAsian && intendedSinglePt > 0;
  const box = {
    ascent: ascentPt,
    descent: descentPt,
    intendedSingle: intendedSinglePt,
    hasRuby,
    eastAsian,
    gridCountSingle: Math.max(
      isLower ? Math.min(eastAsianSingle, intendedSinglePt) : eastAsianSingle,
      minimumAscentPt > 0 ? ascentPt + descentPt : 0,
    ),
  };
  const countsOwnRows = request.probesLatin && !eastAsian && minimumAscentPt <= 0;
  // With an own single line of 20 on a pitch of 18, the mark takes two rows, 36; with zero here it
  // would stay at 20. The box itself goes without this count, so the leading below is measured
  // from the plain single line.
  const latinGridCountSingle = countsOwnRows && isSingle(spacing) ? ownSingle : 0;
  const ordinaryPt = lineBoxHeight({ ...box, latinGridCountSingle }, spacing, grid);
  const hasGrid = hasLinePitchGrid(grid);
  const advancePt =
    request.allocatesGrid && eastAsian && hasGrid
      ? allocatedHeight(ordinaryPt, spacing, (rule) => lineBoxHeight(box, rule, grid))
      : ordinaryPt;
  const leadingPt = Math.max(0, advancePt - lineBoxHeight(box, undefined, undefined));
  // The room under the baseline when ascent and descent stand in the middle of the line. With
  // advance 18, ascent 9, descent 3 and a single line of 14 it is 6, which leaves 3 below the
  // descent; half the leading, 2, is less and wins.
  const belowPt = (advancePt - ascentPt + descentPt) / 2;
  const gridAfterLeadingPt = Math.min(leadingPt / 2, Math.max(0, belowPt) - descentPt);
  // Leading is reported once at most: under the grid's name where there is a grid, else under the
  // multiple's.
  return {
    advancePt,
    gridAfterLeadingPt: hasGrid ? Math.max(0, gridAfterLeadingPt) : 0,
    multipleLeadingPt: !hasGrid && isMultiple(spacing) ? leadingPt : 0,
    ascentPt,
    descentPt,
    intendedSinglePt,
  };
}

/**
 * Agrees with the height rule, which treats an exact or automatic value of zero or less as no
 * spacing. An "at least" line does not count as single, whatever its value.
 */
function isSingle(spacing: LineSpacing | undefined): boolean {
  if (!spacing) return true;
  const { rule, value } = spacing;
  return rule !== "atLeast" && (value <= 0 || (rule === "auto" && value === 1));
}

/**
 * Whole rows are the least here, save for exact lines and "at least" values of zero or less. An
 * explicit 1.5 on a pitch of 18 gives 27, but a count of 20 needs two rows, so the line gets 36.
 */
function allocatedHeight(
  ordinaryPt: number,
  spacing: LineSpacing | undefined,
  heightUnder: (spacing: LineSpacing | undefined) => number,
): number {
  if (spacing?.rule === "exact") return ordinaryPt;
  if (spacing?.rule === "atLeast" && spacing.value <= 0) {
    // A negative value is a height by its amount. Zero is passed on as explicit, so that without
    // ruby the line takes the larger of its single line and one pitch, not whole rows.
    return spacing.value < 0
      ? -spacing.value
      : heightUnder({ rule: "atLeast", value: 0, explicit: true });
  }
  return Math.max(ordinaryPt, heightUnder(undefined));
}

/**
 * The two fallbacks run in opposite order: the size of the first text or field run goes before the
 * paragraph's default, but the paragraph's default family goes before the run's.
 */
function paragraphShapeInput({
  runs,
  defaultFontSize,
  defaultFontFamily,
  defaultFontFamilyEastAsia,
}: ParagraphMarkRequest["paragraph"]): FontShapeInput {
  const first = runs.find((run) => run.type === "text" || run.type === "field");
  const family = defaultFontFamily ?? first?.fontFamily;
  return {
    fontSizePt: first?.fontSize ?? defaultFontSize ?? DEFAULT_FONT_SIZE_PT,
    fonts: {
      ascii: family,
      highAnsi: family,
      eastAsia: defaultFontFamilyEastAsia ?? family,
      complexScript: family,
    },
    weight: 400,
    style: "normal",
  };
}

interface MarkFont {
  readonly ascentPt: number;
  readonly descentPt: number;
  readonly lineHeightRatio?: number;
  readonly eastAsianLineHeightRatio?: number;
  readonly probedLineHeightRatio?: number;
  readonly farEastCodePage?: boolean;
}

function markFont(
  request: Parameters<TextLayoutService["shape"]>[0],
  spacing: LineSpacing | undefined,
  service: TextLayoutService,
): MarkFont {
  const { ascentPt, descentPt, spans } = service.shape(request);
  const [span] = spans;
  // An exact height does not depend on the font's single line, so no ratio is looked up and the
  // single line becomes zero.
  if (!span || spacing?.rule === "exact") return { ascentPt, descentPt };
  const { text, font, fontRoute } = span;
  const metric = segmentLineMetric(service.fontMetrics, font, text);
  if (!metric) {
    const { weight, style } = font;
    const probedLineHeightRatio = service.lineHeightRatio({ text, fontRoute, weight, style });
    return { ascentPt, descentPt, probedLineHeightRatio };
  }
  // The ratios of the font's design replace the ascent and descent that shaping gave; the spread
  // hands on the line height ratios too.
  return {
    ...metric,
    ascentPt: metric.designAscentRatio * request.fontSizePt,
    descentPt: metric.designDescentRatio * request.fontSizePt,
  };
}
