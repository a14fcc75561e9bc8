// As much of a paragraph as has room in its story. Text that its own objects leave no room
// for goes on behind them.

import type { ReflowedParagraph } from "../blocks/paragraph-layout-request.ts";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import {
  lineWith,
  objectsBehind,
  objectsInTheWay,
  objectsOf,
  sliceParagraph,
} from "../blocks/slice-paragraph.ts";
import { fitLines, fits, type LineRules, lineEndPt, markEndPt } from "../flow/fit-lines.ts";
import type { FlowCursor, FlowRoom } from "../flow/flow-cursor.ts";

export interface ParagraphRoom extends FlowRoom {
  readonly endPt: number;
  /** They can have the room without this text. */
  readonly isBesideFloats: boolean;
}

interface LayoutChanges {
  readonly suppressSpaceBefore?: true;
  /** Objects that stand elsewhere. */
  readonly absentIds: ReadonlySet<string>;
}

export function fitParagraph(
  cursor: FlowCursor,
  rules: LineRules,
  room: ParagraphRoom,
  layOut: (changes: LayoutChanges) => ReflowedParagraph,
): { readonly node?: ParagraphNode; readonly next?: FlowCursor } {
  const { endPt, mustTake } = room;
  const shownIds = new Set(cursor.shownAnchorIds);
  let changes: LayoutChanges = { absentIds: shownIds };
  const without = (ids: ReadonlySet<string>) =>
    layOut({ ...changes, absentIds: new Set([...shownIds, ...ids]) });
  const isPushedOut = ({ layout }: ReflowedParagraph) =>
    layout.lines.slice(0, 1).some((line) => !fits(lineEndPt(line), endPt));
  const countOf = ({ layout }: ReflowedParagraph) => {
    const beyond = layout.lines.findIndex((line) => !fits(lineEndPt(line), endPt));
    return fitLines(layout, beyond < 0 ? layout.lines.length : beyond, rules, room);
  };

  let laidOut = layOut(changes);
  if (mustTake && isPushedOut(laidOut)) {
    // No page has so much space above its first line.
    changes = { ...changes, suppressSpaceBefore: true };
    laidOut = layOut(changes);
    if (isPushedOut(laidOut)) {
      if (room.isBesideFloats) return { next: cursor };
      const alone = new Set(objectsInTheWay(laidOut.layout));
      if (alone.size > 0 && !isPushedOut(without(alone))) {
        const shownAnchorIds = [...shownIds, ...alone];
        return { node: objectsOf(laidOut.layout, alone), next: { ...cursor, shownAnchorIds } };
      }
    }
  }
  let count = countOf(laidOut);
  const leaving = objectsBehind(laidOut.layout, count);
  if (leaving.size > 0) {
    const again = without(leaving);
    const mostLines = lineWith(again.layout, (id) => leaving.has(id));
    // Their own line has come up to the first one, and cannot stay without them.
    if (mostLines === 0 && !mustTake) return { next: cursor };
    if (mostLines !== 0) {
      laidOut = again;
      count = countOf(laidOut);
      if (mostLines > 0) count = Math.min(count, mostLines);
    }
  }
  const { layout, lineEnds } = laidOut;
  const { lines } = layout;
  const isEmpty = lines.length === 0;
  const hasNoRoom = isEmpty && !fits(markEndPt(layout), endPt);
  if ((count === 0 && !isEmpty) || (hasNoRoom && !mustTake)) return { next: cursor };
  if (count === lines.length && !layout.continuation.continuesOnNext) return { node: layout };
  const text = lineEnds[count - 1];
  return { node: sliceParagraph(layout, 0, count), ...(text && { next: { ...cursor, text } }) };
}
