// How many lines of a paragraph stand in a column, a cell or a note: as many as fit, less
// what the rules about widows and whole paragraphs take back.

import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { lineTopPt } from "../text/placement/text-line.ts";
import type { FlowRoom } from "./flow-cursor.ts";

/** Sums of many lengths miss their limit by a little. */
const TOLERANCE_PT = 0.01;

export function fits(extentPt: number, roomPt: number): boolean {
  return extentPt <= roomPt + TOLERANCE_PT;
}

export interface LineRules {
  readonly widowControl: boolean;
  readonly keepLines: boolean;
}

/** What the last line has below its single height may hang over the foot of a page. */
export function lineEndPt(line: RetainedLine): number {
  const { gridAfterLeadingPt = 0, pageEdgeOverhangPt = 0 } = line;
  return wholeLineEndPt(line) - gridAfterLeadingPt - pageEdgeOverhangPt;
}

export function wholeLineEndPt(line: RetainedLine): number {
  return lineTopPt(line) + line.advancePt;
}

/** A paragraph without text reaches down to the end of its mark. */
export function markEndPt({
  flowBounds: { yPt },
  advancePt,
  spacing,
  paragraphMark,
}: ParagraphNode): number {
  const { gridAfterLeadingPt = 0, multipleLeadingPt = 0 } = paragraphMark ?? {};
  return yPt + advancePt - spacing.afterPt - gridAfterLeadingPt - multipleLeadingPt;
}

/** 0 when the paragraph, or its rest, belongs further on. */
export function fitLines(
  { lines, flowBounds, continuation }: ParagraphNode,
  fitting: number,
  { widowControl, keepLines }: LineRules,
  { freshHeightPt, mustTake }: Pick<FlowRoom, "freshHeightPt" | "mustTake">,
): number {
  const last = lines.at(-1);
  if (!last || fitting >= lines.length) return lines.length;
  const canRelocate = !mustTake;
  const isBegun = continuation.continuesFromPrevious;
  const { continuesOnNext } = continuation;
  const isShort = !continuesOnNext && fits(lineEndPt(last) - flowBounds.yPt, freshHeightPt);
  if (canRelocate && keepLines && isShort && !isBegun) return 0;
  // Lines that stand on earlier pages count as one.
  const start = isBegun ? 1 : 0;
  const total = start + lines.length;
  for (let count = fitting; count > 0; count -= 1) {
    const verdict = widowRule({ widowControl, start, end: start + count, total, canRelocate });
    if (verdict === "accept") return count;
    if (verdict === "relocate") return 0;
  }
  return mustTake ? 1 : 0;
}

interface ParagraphCutFacts {
  readonly widowControl: boolean;
  /** The lines from `start` to before `end` stay, the others go on elsewhere. */
  readonly start: number;
  readonly end: number;
  readonly total: number;
  readonly canRelocate: boolean;
}

/** No paragraph leaves a single first line behind, nor carries a single last one over. */
function widowRule({
  widowControl,
  start,
  end,
  total,
  canRelocate,
}: ParagraphCutFacts): "accept" | "relocate" | "dropLastLine" {
  const [staying, leaving] = [end - start, total - end];
  if (!widowControl || leaving === 0) return "accept";
  const whole = canRelocate ? "relocate" : "accept";
  const isFirstLineAlone = start === 0 && staying === 1;
  if (isFirstLineAlone) return whole;
  if (leaving > 1) return "accept";
  // Two lines go on together; what is left must not be a single first line then.
  const leavesTwo = staying === 1 || (start === 0 && staying === 2);
  return leavesTwo ? whole : "dropLastLine";
}
