// This lays out as much of a paragraph as has room in its story: a cell, a note, a header or a
// text box.

import type { ReflowedParagraph } from "../blocks/paragraph-layout-request.ts";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import { sliceParagraph } from "../blocks/slice-paragraph.ts";
import { cutWithObjects, isPushedOut, objectsAlone } from "../flow/cut-with-objects.ts";
import { fitLines, fits, type LineRules, lineEndPt, markEndPt } from "../flow/fit-lines.ts";
import type { FlowCursor } from "../flow/flow-cursor.ts";
import type { BlockRoom } from "./story-flow.ts";

interface ParagraphRoom extends BlockRoom {
  readonly endPt: number;
}

interface LayoutChanges {
  readonly suppressSpaceBefore: boolean;
  /** Objects that stand elsewhere. */
  readonly absentIds: ReadonlySet<string>;
}

/**
 * Gives a node alone when the paragraph is finished, a node with `next` when it goes on, and
 * `next` alone, equal to the cursor, when nothing was placed.
 */
export function fitParagraph(
  cursor: FlowCursor,
  rules: LineRules,
  room: ParagraphRoom,
  layOut: (changes: LayoutChanges) => ReflowedParagraph,
): { readonly node?: ParagraphNode; readonly next?: FlowCursor } {
  const { endPt, mustTake } = room;
  const shownIds = new Set(cursor.shownAnchorIds);
  // `measure` reads this at each call, so once the space is dropped, the later measurings in
  // `cutWithObjects` drop it too.
  let suppressSpaceBefore = false;
  const measure = (leavingIds: Iterable<string> = []) =>
    layOut({ suppressSpaceBefore, absentIds: new Set([...shownIds, ...leavingIds]) });
  const cut = (laidOut: ReflowedParagraph, mostLines = Number.POSITIVE_INFINITY) => {
    const { lines } = laidOut.layout;
    const beyond = lines.findIndex((line) => !fits(lineEndPt(line), endPt));
    const fitting = fitLines(laidOut.layout, beyond < 0 ? lines.length : beyond, rules, room);
    return { ...laidOut, lineCount: Math.min(fitting, mostLines) };
  };

  let laidOut = measure();
  if (mustTake && isPushedOut(laidOut, endPt)) {
    // No page has so much space above its first line.
    suppressSpaceBefore = true;
    laidOut = measure();
    // Beside floats the paragraph is handed back whole, even where something must be taken.
    if (room.isBesideFloats && isPushedOut(laidOut, endPt)) return { next: cursor };
    const alone = objectsAlone(laidOut, endPt, measure);
    if (alone) {
      // The text has not moved on, but these objects now count as shown, so the next part leaves
      // them out.
      const shownAnchorIds = [...shownIds, ...alone.ids];
      return { node: alone.node, next: { ...cursor, shownAnchorIds } };
    }
  }
  const part = cutWithObjects(laidOut, mustTake, measure, cut);
  if (!part) return { next: cursor };
  const { layout, lineEnds, lineCount } = part;
  const { lines } = layout;
  const isEmpty = lines.length === 0;
  const hasNoRoom = isEmpty && !fits(markEndPt(layout), endPt);
  // An empty paragraph has no lines to count, so its mark decides. It is placed without room if
  // something must be taken.
  if ((lineCount === 0 && !isEmpty) || (hasNoRoom && !mustTake)) return { next: cursor };
  // All measured lines may fit while the layout itself stopped early. Then the paragraph is not
  // finished and needs a `next`.
  if (lineCount === lines.length && !layout.continuation.continuesOnNext) return { node: layout };
  // With three lines kept, the text goes on from `lineEnds[2]`. With none kept there is no entry,
  // and so no `next`.
  const text = lineEnds[lineCount - 1];
  return {
    node: sliceParagraph(layout, 0, lineCount),
    ...(text && { next: { ...cursor, text } }),
  };
}
