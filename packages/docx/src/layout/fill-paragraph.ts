// As much of a paragraph as has room below the blocks before it.

import type { Paragraph } from "@orvane/core/models/word-text";
import type { TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import { paragraphAcquisitionInput } from "../blocks/acquire-paragraph-input.ts";
import type { ParagraphBlockInput } from "../blocks/body-layout-input.ts";
import { buildParagraphBlockInput } from "../blocks/body-sequence.ts";
import { spacesOverlapPt } from "../blocks/paragraph-gap.ts";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import { lineEndPt } from "../flow/fit-lines.ts";
import type { FlowCursor, FlowRoom } from "../flow/flow-cursor.ts";
import { fitParagraph } from "./fit-paragraph.ts";
import { paragraphRequest } from "./paragraph-request.ts";
import {
  anchorFramesOf,
  type BlockRoom,
  type Flow,
  type FlowMemory,
  type FlowState,
} from "./story-flow.ts";

interface FilledParagraph {
  readonly kind: "text";
  readonly node?: ParagraphNode;
  readonly next?: FlowCursor;
}

export function fillParagraph(
  flow: Flow,
  state: FlowState,
  cursor: FlowCursor,
  paragraph: Paragraph,
  room: BlockRoom,
  { options, paragraphs, layoutBox }: FlowMemory,
): FilledParagraph {
  const { blocks, bounds, flowDomainId, context: story, scene, early } = flow;
  const { blockIndex, text } = cursor;
  const source = { ...flow.source, path: [...flow.source.path, blockIndex] };
  const input = buildParagraphBlockInput(paragraph, source);
  const { previous } = state;
  const overlapPt = previous
    ? spacesOverlapPt(previous, input, options.compat.additiveParagraphGap)
    : 0;
  const startYPt = state.yPt - overlapPt;
  const { cell, cellPt, noWrap, note, bandTranslationPt: originPt } = flow.options;
  const unplaced = flow.options.unplaced ?? (note && "down");
  const request = paragraphRequest(
    {
      paragraph,
      source,
      blocks,
      story,
      section: scene.section,
      cursor: text,
      flowDomainId,
      placement: {
        startYPt,
        paragraphXPt: bounds.xPt,
        availableWidthPt: bounds.widthPt,
        neededYPt: startYPt + neededHeight(room, input),
        suppressSpaceBefore: text !== undefined,
        ...(noWrap && { noWrap: true }),
      },
      environment: state.environment,
      exclusions: state.exclusions,
      anchorCollisions: state.collisions,
      anchorFrames: anchorFramesOf(flow),
      frozenAnchorFrames: early.places,
      ...(cell && { cell }),
      ...(unplaced && { unplaced }),
      ...(cellPt && { cellPt }),
      acquireCompleteStory: (box: TextBoxStoryRequest) =>
        layoutBox({ ...box, unplaced }, scene, originPt),
    },
    options,
  );
  const acquired = paragraphAcquisitionInput(paragraph, source);
  const endPt = state.yPt + room.heightPt;
  const { node, next } = fitParagraph(
    cursor,
    input,
    { ...room, endPt },
    ({ suppressSpaceBefore, absentIds }) => {
      const placement = {
        ...request.placement,
        ...(suppressSpaceBefore && { suppressSpaceBefore }),
      };
      const changed = { ...request, placement, deferredAnchorIds: absentIds };
      return paragraphs.layout(acquired, changed, text);
    },
  );
  if (!node) return { kind: "text", ...(next && { next }) };
  const last = node.lines.at(-1);
  // The space below the last line ends with the room.
  const blockEndPt = startYPt + node.advancePt;
  state.yPt = Math.max(last ? lineEndPt(last) : startYPt, Math.min(blockEndPt, endPt));
  state.exclusions = node.exclusions;
  state.collisions = [...state.collisions, ...node.anchorCollisions];
  state.previous = input;
  return { kind: "text", node, ...(next && { next }) };
}

/** Whether a paragraph is kept together also depends on what an empty page offers. */
function neededHeight(room: FlowRoom, { keepLines }: ParagraphBlockInput): number {
  return keepLines ? Math.max(room.heightPt, room.freshHeightPt) : room.heightPt;
}
