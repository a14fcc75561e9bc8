// Plain Latin text whose line height its author set. Such lines are measured by the one
// font that they are set in, and take whole rows of a grid, like East Asian ones.

import {
  EXACT_BASELINE_SHARE,
  hasLinePitchGrid,
  snapToPitch,
} from "../text/line-heights/line-box-height.ts";
import type { MeasuredLine } from "../text/lines/line-records.ts";
import type { ParagraphTextRun } from "../text/runs/paragraph-run.ts";
import type { LineSpacing, TextEnvironment } from "../text/runs/text-environment.ts";
import type { SegmentFace, TextSegment } from "../text/segments/segment-records.ts";
import { referenceLineMetric } from "../text/shaping/reference-line-metrics.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";

/**
 * A line's full height and the place of its baseline in it; both are in points.
 */
export interface SpecifiedLineBox {
  readonly advancePt: number;
  /** The distance from the line's top. */
  readonly baselineOffsetPt: number;
}

interface SpecifiedLineRequest {
  readonly paragraph: ParagraphAcquisitionInput;
  readonly context: Pick<ParagraphLineContext, "lineSpacing" | "grid" | "hasRuby">;
  readonly environment: Pick<
    TextEnvironment,
    "compat" | "verticalPageFrame" | "nonHorizontalContainerFlow"
  >;
}

/** `labelledSinglePt`: what the paragraph's label asks of the line. */
export function resolveSpecifiedTextLineBox(
  { segments, topY }: Pick<MeasuredLine, "segments" | "topY">,
  { paragraph, context, environment }: SpecifiedLineRequest,
  labelledSinglePt = 0,
): SpecifiedLineBox | undefined {
  // Each check below that fails returns undefined, which leaves the line's height to the caller.
  const { lineSpacing: spacing, grid, hasRuby } = context;
  const { compat, verticalPageFrame } = environment;
  const isOnGrid = hasLinePitchGrid(grid);
  if (!compat.specifiedTextLineBoxMode || verticalPageFrame || hasRuby || topY !== undefined)
    return;
  if (!spacing || !isSpecified(spacing, isOnGrid, environment)) return;
  // On a grid, or outside mode 15, the fonts named for East Asian text and those of the paragraph
  // mark must agree too, and numbered paragraphs are refused.
  const isStrict = isOnGrid || !compat.specifiedTextLineBoxMode15;
  if (!hasUniformPlainRuns(paragraph, isStrict) || !hasPlainMark(paragraph, isStrict)) return;
  const texts = segments.filter((segment) => segment.kind === "text");
  // A segment of another kind, such as a tab, rules the line out. So does a line without segments,
  // as no face is found for it.
  const face = texts.length === segments.length && commonFace(texts);
  const metric = face && lineMetricOf(face);
  // The paragraph's default size serves for the line, because the runs were found to have exactly
  // that size.
  const size = paragraph.defaultFontSize ?? 0;
  if (!metric || size <= 0) return;

  const { rule, value } = spacing;
  if (rule === "exact") return { advancePt: value, baselineOffsetPt: value * EXACT_BASELINE_SHARE };
  // A label can raise the single height, never lower it.
  const singlePt = Math.max(metric.lineHeightRatio * size, labelledSinglePt);
  // With rows of 18 points, a single height of 23 becomes 36.
  const rowsPt = isOnGrid ? snapToPitch(singlePt, grid.linePitchPt!) : singlePt;
  // The author's minimum is compared with whole rows and is not itself snapped: at least 40
  // against 36 gives 40, not 54.
  const advancePt = rule === "atLeast" ? Math.max(value, rowsPt) : rowsPt;
  // Only the spare room of the rows is halved. With 36 points of rows, 23 of text and a descent of
  // 4.9, the baseline lies 6.5 + 4.9 = 11.4 above the bottom. A minimum of 40 leaves that as it
  // is, so its 4 extra points go above the text, as does what a label adds.
  const belowPt = (rowsPt - singlePt) / 2 + metric.designDescentRatio * size;
  return { advancePt, baselineOffsetPt: advancePt - belowPt };
}

/**
 * Spacing that is not explicit never counts. A minimum must be above zero; an exact height counts
 * only in a container that does not flow horizontally, from 12 to 30 inclusive; automatic spacing
 * counts only on a grid and at exactly one line.
 */
function isSpecified(
  { rule, value, explicit }: LineSpacing,
  isOnGrid: boolean,
  { nonHorizontalContainerFlow }: SpecifiedLineRequest["environment"],
): boolean {
  if (!explicit) return false;
  switch (rule) {
    case "atLeast":
      return value > 0;
    case "exact":
      return nonHorizontalContainerFlow === true && value >= 12 && value <= 30;
    case "auto":
      return isOnGrid && value === 1;
  }
}

interface Uniformity {
  readonly isUniform: boolean;
  /** So are the fonts that its runs name for other scripts. */
  readonly inAllSlots: boolean;
}
/**
 * Kept by the identity of the paragraph's input, so its runs are walked once and not for each
 * line. The input must not change after the first question, or the old answer stays. Entries go
 * when the input is no longer held.
 */
const known = new WeakMap<ParagraphAcquisitionInput, Uniformity>();

/** Every line of the paragraph asks. */
function hasUniformPlainRuns(
  paragraph: ParagraphAcquisitionInput,
  checksAllSlots: boolean,
): boolean {
  const uniformity = known.get(paragraph) ?? uniformityOf(paragraph);
  known.set(paragraph, uniformity);
  return checksAllSlots ? uniformity.inAllSlots : uniformity.isUniform;
}

/**
 * The first text run sets the family that the others must match, and a run that names none counts
 * as having the default. Runs in Arial under another default family are uniform, but not in all
 * slots. Fields and mathematics rule the paragraph out; other runs that are not text pass here,
 * and the segments of each line are checked later.
 */
function uniformityOf({
  runs,
  defaultFontFamily,
  defaultFontSize,
}: ParagraphAcquisitionInput): Uniformity {
  const texts = runs.filter((run) => run.type === "text");
  const family = texts[0]?.fontFamily ?? defaultFontFamily;
  const isUniform =
    runs.every(({ type }) => type !== "field" && type !== "math") &&
    texts.every(
      (run) =>
        run.fontSize === defaultFontSize &&
        (run.fontFamily ?? defaultFontFamily) === family &&
        (run.fontFamilyHighAnsi ?? family) === family &&
        (run.fontFamilyCs ?? family) === family &&
        isPlain(run),
    );
  const isCommon = (run: ParagraphTextRun) => (run.fontFamilyEastAsia ?? family) === family;
  const inAllSlots = isUniform && family === defaultFontFamily && texts.every(isCommon);
  return { isUniform, inAllSlots };
}

function isPlain(run: ParagraphTextRun): boolean {
  const isMarked = run.bold || run.italic || run.underline || run.hyperlink || run.hyperlinkAnchor;
  const isStruck = run.strikethrough || run.doubleStrikethrough;
  // A missing scale means 1, so only a scale that was really changed disqualifies the run.
  const isMoved = run.vertAlign || run.position || run.charSpacing || (run.charScale ?? 1) !== 1;
  const isCapital = run.smallCaps || run.allCaps;
  if (isMarked || isStruck || isMoved || isCapital || run.ruby) return false;
  // Only the characters from space to tilde pass: "text" does, "é" or a tab does not. Empty text
  // passes.
  return /^[ -~]*$/.test(run.text);
}

/**
 * The mark has to look like the text, since it too can affect the height of a line. A missing mark
 * is no obstacle, and a font slot left open counts as the default family.
 */
function hasPlainMark(paragraph: ParagraphAcquisitionInput, isStrict: boolean): boolean {
  const { paragraphMarkShapeInput: mark, defaultFontFamily: family } = paragraph;
  if (isStrict && paragraph.numbering) return false;
  if (!mark) return true;
  return (
    mark.weight === 400 &&
    mark.style === "normal" &&
    !mark.complexScript &&
    mark.fontSizePt === paragraph.defaultFontSize &&
    (!isStrict || Object.values(mark.fonts).every((font) => (font ?? family) === family))
  );
}

/** Undefined where a part of the line has another, or stands upright in a vertical one. */
function commonFace(texts: readonly TextSegment[]): SegmentFace | undefined {
  // The face comes from the first segment that has text and is not there for its metrics only, but
  // every segment is then held against it, empty ones included. Without such a segment the result
  // is undefined.
  const face = texts.find(({ text, metricOnly }) => text !== "" && !metricOnly)?.face;
  const isLikeIt = ({ face: { authoredFontFamily }, style }: TextSegment) =>
    authoredFontFamily === face?.authoredFontFamily &&
    !style.bold &&
    !style.italic &&
    !style.verticalRun &&
    !style.tateChuYoko &&
    !style.textBoxLineFloor;
  return texts.every(isLikeIt) ? face : undefined;
}

/** Fonts that a document brought along are known by their own measures alone. */
function lineMetricOf({
  fontSource,
  authoredReferenceMetricAllowed,
  authoredFontFamily: family,
  lineHeightRatio,
  designDescentRatio,
}: SegmentFace) {
  if (fontSource !== "native" && !(fontSource === "local" && authoredReferenceMetricAllowed))
    return;
  // Both ratios have to come from the same source, so one alone is not used.
  if (lineHeightRatio !== undefined && designDescentRatio !== undefined) {
    return { lineHeightRatio, designDescentRatio };
  }
  // Regular weight and upright style are enough here, as bold and italic segments were turned away
  // before.
  return family ? referenceLineMetric({ family, weight: 400, style: "normal" }) : undefined;
}
