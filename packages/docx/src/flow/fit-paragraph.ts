// As much of a paragraph as has room, wherever it stands: in a column of the body, a cell, a
// note, a header or a box. Each of these says how it measures the paragraph, and where it would
// cut it.

import type { ParagraphContinuation } from "../paragraph/paragraph-line-layout.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import { sliceParagraph } from "../paragraph/slice-paragraph.ts";
import { cutWithObjects, isPushedOut, objectsAlone } from "./cut-with-objects.ts";
import { fits, type LineRules, lineEndPt, markEndPt } from "./fit-lines.ts";
import type { FlowRoom, TextCursor } from "./flow-cursor.ts";

export interface MeasuredText {
  readonly layout: ParagraphNode;
  /** Where the text goes on behind each line. A paragraph without them can't be cut. */
  readonly lineEnds?: readonly ParagraphContinuation[];
}

export interface MeasureChanges {
  /** Objects that stand elsewhere. */
  readonly absentIds: ReadonlySet<string>;
  readonly suppressSpaceBefore?: true;
}

interface LineCut {
  /** 0: all of the paragraph belongs further on. */
  readonly lineCount: number;
}

export interface ParagraphPlace<M extends MeasuredText, C extends LineCut> {
  /** The room ends at this height. */
  readonly endPt: number;
  /** There is no better place. */
  readonly mustTake: boolean;
  /** Text without room leaves the place to the floats that stand there already. */
  readonly isBesideFloats: boolean;
  /** An empty paragraph may hang over the end. */
  readonly mayHang?: boolean;
  /** The space below a paragraph needs room as well. Elsewhere it ends with the room. */
  readonly holdsSpace?: boolean;
  /** This line goes on further with its object, and all behind it, if the first one stays. */
  readonly leavingLine?: number | undefined;
  readonly measure: (changes: MeasureChanges) => M;
  /** The paragraph is cut where its room ends, or earlier. */
  readonly cut: (measured: M, mostLines: number) => C;
}

/** What stands in the place, and where the paragraph goes on behind it. */
export interface FittedParagraph<M, C> {
  readonly node: ParagraphNode;
  readonly measured: M;
  /** Objects that have the place to themselves come without it. */
  readonly cut?: C;
  readonly next?: TextCursor;
}

/** Undefined: all of it, or its rest, belongs further on. */
export function fitParagraph<M extends MeasuredText, C extends LineCut>(
  begun: TextCursor | undefined,
  place: ParagraphPlace<M, C>,
  /** The paragraph as it was measured for this place, without objects that are shown already. */
  first: M,
): FittedParagraph<M, C> | undefined {
  const { endPt, mustTake, isBesideFloats, mayHang, holdsSpace, leavingLine, measure } = place;
  if (!mustTake && leavingLine === 0) return undefined;
  const { shownAnchorIds = [] } = begun ?? {};
  let measured = first;
  if (first.layout.lines.length === 0) {
    const { layout: node } = first;
    const neededPt = holdsSpace ? node.flowBounds.yPt + node.advancePt : markEndPt(node);
    const hasRoom = mustTake || mayHang || fits(neededPt, endPt);
    return hasRoom ? { node, measured } : undefined;
  }
  let changes: Omit<MeasureChanges, "absentIds"> = {};
  const measureWithout = (leavingIds: Iterable<string>) =>
    measure({ ...changes, absentIds: new Set([...shownAnchorIds, ...leavingIds]) });
  if (mustTake && isPushedOut(measured, endPt)) {
    // No page has so much space above its first line.
    changes = { suppressSpaceBefore: true };
    measured = measureWithout([]);
    if (isBesideFloats && isPushedOut(measured, endPt)) return undefined;
    const alone = objectsAlone(measured, endPt, measureWithout);
    if (alone) {
      const { node, ids } = alone;
      return { node, measured, next: { ...begun, shownAnchorIds: [...shownAnchorIds, ...ids] } };
    }
  }
  // A first line that has no better place stays, and others with it.
  const cut = (one: M, mostLines = leavingLine || Number.POSITIVE_INFINITY) =>
    place.cut(one, mostLines);
  const part = cutWithObjects(measured, mustTake, measureWithout, cut);
  if (!part || part.cut.lineCount === 0) return undefined;
  const { layout, lineEnds } = part.measured;
  const { lineCount } = part.cut;
  if (lineCount === layout.lines.length && !layout.continuation.continuesOnNext)
    return { ...part, node: layout };
  const text = lineEnds?.[lineCount - 1];
  const node = sliceParagraph(layout, 0, lineCount);
  return { ...part, node, ...(text && { next: { ...begun, text } }) };
}

/** What lies below the last letters, be it space or the rest of a grid's line, ends with the room. */
export function paragraphEndPt(
  { flowBounds, advancePt, lines }: ParagraphNode,
  roomEndPt: number,
): number {
  const last = lines.at(-1);
  const textEndPt = last ? lineEndPt(last) : flowBounds.yPt;
  return Math.max(textEndPt, Math.min(flowBounds.yPt + advancePt, roomEndPt));
}

/** Whether lines are kept together also depends on what an empty page offers. */
export function wantedHeightPt(
  { heightPt, freshHeightPt }: Pick<FlowRoom, "heightPt" | "freshHeightPt">,
  { keepLines }: Pick<LineRules, "keepLines">,
): number {
  return Math.max(0, heightPt, keepLines ? freshHeightPt : 0);
}
