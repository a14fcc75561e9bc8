// The calls that draw two small lines over one another, and the brackets around both.

import { moveClusters } from "../../text/placement/move-clusters.ts";
import type { RetainedCluster, TextPaintOp } from "../../text/placement/placement-records.ts";
import { type CombinedLines, SMALL_LETTERS } from "../../text/segments/combined-lines.ts";
import { effectiveFontSize } from "../../text/segments/segment-advance.ts";
import type { TextSegment } from "../../text/segments/segment-records.ts";
import type { VisibleTextContext } from "./retained-clusters.ts";
import { verticalPaintOps, verticalTextOf } from "./vertical-text-ops.ts";

/** Where the lines stand, in font sizes from the baseline of the text, or from its middle. */
const baselines = [-0.47, 0.06] as const;
/**
 * These places lie evenly about the middle, since text in a vertical run is centred on its line
 * and has no baseline below it.
 */
const middles = [-0.26, 0.26] as const;

/**
 * Both lines are copies of the whole op with their own text, place and scale, so colour and font
 * stay those of the segment.
 */
export function combinedPaintOps(
  segment: TextSegment,
  { clusters, secondStart, brackets, widthPt }: CombinedLines,
  whole: TextPaintOp,
  context: VisibleTextContext,
): readonly TextPaintOp[] {
  const { text, style } = segment;
  const places = style.verticalRun ? middles : baselines;
  // The second line starts at a cluster index, not at a text index. A half without clusters draws
  // nothing, which also keeps the lookups of its first and last cluster valid.
  const halves = [clusters.slice(0, secondStart), clusters.slice(secondStart)];
  const small = halves.flatMap((half, line) => {
    if (half.length === 0) return [];
    const range = { start: half[0]!.range.start, end: half.at(-1)!.range.end };
    // At an effective size of 10 points the horizontal lines stand 4.7 above and 0.6 below the
    // baseline, the vertical ones 2.6 to either side.
    const yPt = whole.offset.yPt + places[line]! * effectiveFontSize(segment);
    const op: TextPaintOp = {
      ...whole,
      text: text.slice(range.start, range.end),
      range,
      offset: { xPt: half[0]!.offsetPt, yPt },
      letterSpacingPt: style.charSpacing * SMALL_LETTERS,
      scaleX: whole.scaleX * SMALL_LETTERS,
      scaleY: SMALL_LETTERS,
    };
    if (!style.verticalRun) return [op];
    // The op's text is a slice that starts at 0, so the cluster ranges have to move back by the
    // start of that slice.
    return inVerticalLine(segment, op, moveClusters(half, -range.start), context);
  });
  if (!brackets) return small;
  // In a width of 30 with brackets 5 wide, the closing one starts at 25.
  const around = [
    { text: brackets.opening, xPt: 0 },
    { text: brackets.closing, xPt: widthPt - brackets.widthPt },
  ];
  const large = around.flatMap(({ text, xPt }) => {
    // Brackets are no part of the segment's text, so their range is empty. The vertical path still
    // needs a cluster over the one sign in the op's own text.
    const range = { start: 0, end: 0 };
    const op = { ...whole, text, range, offset: { ...whole.offset, xPt }, letterSpacingPt: 0 };
    if (!style.verticalRun) return [op];
    const own = [{ range: { start: 0, end: 1 }, offsetPt: xPt, advancePt: brackets.widthPt }];
    return inVerticalLine(segment, op, own, context);
  });
  return [...small, ...large];
}

function inVerticalLine(
  segment: TextSegment,
  op: TextPaintOp,
  clusters: readonly RetainedCluster[],
  { verticalGlyphMeasurement, characterGrid }: VisibleTextContext,
): readonly TextPaintOp[] {
  const { text, scaleY = 1, letterSpacingPt } = op;
  const own = verticalTextOf(segment, characterGrid);
  // The vertical calls get the reduced size as a font size. The horizontal scale is divided by the
  // same factor on the way in, so that it does not shrink twice, and the op's own scale is put
  // back on each result.
  const fontSizePt = own.fontSizePt * scaleY;
  const vertical = { ...own, text, fontSizePt, letterSpacingPt, characterGridDeltaPt: 0 };
  const plain = { ...op, scaleX: op.scaleX / scaleY };
  return verticalPaintOps(vertical, clusters, plain, verticalGlyphMeasurement).map((part) => ({
    ...part,
    scaleX: op.scaleX,
  }));
}
