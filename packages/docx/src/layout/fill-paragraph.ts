// As much of a paragraph as has room below the blocks before it.

import type { Paragraph } from "@orvane/core/models/word-text";
import { withFloats } from "../anchors/float-registry.ts";
import { paragraphFloats } from "../anchors/object-floats.ts";
import { fitLines, fits, lineEndPt } from "../flow/fit-lines.ts";
import {
  fitParagraph,
  type MeasureChanges,
  paragraphEndPt,
  wantedHeightPt,
} from "../flow/fit-paragraph.ts";
import type { FlowCursor } from "../flow/flow-cursor.ts";
import { spacesOverlapPt } from "../flow/paragraph-gap.ts";
import type { ReflowedParagraph } from "../paragraph/paragraph-layout-request.ts";
import { lineWith } from "../paragraph/slice-paragraph.ts";
import { buildParagraphBlockInput } from "../prepare/body-sequence.ts";
import {
  type BlockRoom,
  type FilledBlock,
  type Flow,
  type FlowMemory,
  type FlowState,
  flowingParagraph,
  sourceAt,
} from "./story-flow.ts";

/**
 * Measures the paragraph once, then lets `fitParagraph` decide how much stays; that may measure
 * again through `measure` and count lines through `cut`. The state moves on here after something
 * has fitted.
 */
export function fillParagraph(
  flow: Flow,
  state: FlowState,
  cursor: FlowCursor,
  paragraph: Paragraph,
  room: BlockRoom,
  memory: FlowMemory,
): FilledBlock {
  const { blockIndex, text } = cursor;
  const source = sourceAt(flow, blockIndex);
  const input = buildParagraphBlockInput(paragraph, source);
  const { previous } = state;
  // There is no `previous` at the top of the flow or right behind a table in the text, so nothing
  // overlaps there.
  const overlapPt = previous
    ? spacesOverlapPt(previous, input, memory.compat.additiveParagraphGap)
    : 0;
  // The overlap lifts the start but not the end. At 300 with 100 left and an overlap of 10, the
  // paragraph starts at 290 and still has to end by 400.
  const endPt = state.yPt + room.heightPt;
  const startYPt = state.yPt - overlapPt;
  const placement = {
    startYPt,
    neededYPt: startYPt + wantedHeightPt(room, input),
    suppressSpaceBefore: text !== undefined,
  };
  const own = { paragraph, source, cursor: text, placement };
  const asked = flowingParagraph(flow, state, own, memory.layoutBox);
  // The ids given here replace the deferred ones of the request, so a caller has to name all
  // objects that are to be left out.
  const measure = ({ absentIds, ...changes }: MeasureChanges): ReflowedParagraph =>
    memory.paragraphs.layout({
      ...asked,
      placement: { ...asked.placement, ...changes },
      deferredAnchorIds: absentIds,
    });
  const { mustTake, isBesideFloats } = room;
  const holdsSpace = flow.options.cell !== undefined;
  // Objects that an earlier part has shown are left out from the first measuring on, or they would
  // appear twice.
  const measured = measure({ absentIds: new Set(cursor.shownAnchorIds) });
  const leavingLine = lineWith(measured.layout, (id) => state.deferredAnchorIds.has(id));
  const fitted = fitParagraph(
    cursor,
    {
      endPt,
      mustTake,
      isBesideFloats,
      holdsSpace,
      leavingLine,
      measure,
      cut: ({ layout }, mostLines) => {
        const { lines, flowBounds, advancePt } = layout;
        const beyond = lines.findIndex((line) => !fits(lineEndPt(line), endPt));
        // In a cell the full advance has to fit as well, not just the lines. If all of five lines
        // fit but the advance does not, at most four stay and the last one moves on with the
        // space.
        const isWhole = !holdsSpace || fits(flowBounds.yPt + advancePt, endPt);
        const most = isWhole ? lines.length : lines.length - 1;
        const fitting = fitLines(layout, beyond < 0 ? most : beyond, input, room);
        return { lineCount: Math.min(fitting, mostLines) };
      },
    },
    measured,
  );
  // Nothing was placed, so the same cursor goes back and the paragraph is tried again from there.
  if (!fitted) return { kind: "text", next: cursor };
  const { node, next } = fitted;
  state.yPt = paragraphEndPt(node, endPt);
  const delta = paragraphFloats(node);
  state.beside = withFloats(state.beside, delta);
  state.previous = input;
  const placed = { node, floats: delta.floats };
  return { kind: "text", placed, ...(next && { next: { ...next, blockIndex } }) };
}
