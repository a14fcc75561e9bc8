// As much of a paragraph as has room below the blocks before it.

import type { Paragraph } from "@orvane/core/models/word-text";
import type { TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import { paragraphAcquisitionInput } from "../blocks/acquire-paragraph-input.ts";
import { buildParagraphBlockInput } from "../blocks/body-sequence.ts";
import { spacesOverlapPt } from "../blocks/paragraph-gap.ts";
import type { ReflowedParagraph } from "../blocks/paragraph-layout-request.ts";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import { fitLines, fits, lineEndPt } from "../flow/fit-lines.ts";
import {
  fitParagraph,
  type MeasureChanges,
  paragraphEndPt,
  wantedHeightPt,
} from "../flow/fit-paragraph.ts";
import type { FlowCursor } from "../flow/flow-cursor.ts";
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
        neededYPt: startYPt + wantedHeightPt(room, input),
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
  const measure = ({ absentIds, ...changes }: MeasureChanges): ReflowedParagraph => {
    const placement = { ...request.placement, ...changes };
    return paragraphs.layout(
      acquired,
      { ...request, placement, deferredAnchorIds: absentIds },
      text,
    );
  };
  const endPt = state.yPt + room.heightPt;
  const { mustTake, isBesideFloats } = room;
  const fitted = fitParagraph(
    cursor,
    {
      endPt,
      mustTake,
      isBesideFloats,
      measure,
      cut: ({ layout }, mostLines = Number.POSITIVE_INFINITY) => {
        const { lines } = layout;
        const beyond = lines.findIndex((line) => !fits(lineEndPt(line), endPt));
        const fitting = fitLines(layout, beyond < 0 ? lines.length : beyond, input, room);
        return { lineCount: Math.min(fitting, mostLines) };
      },
    },
    measure({ absentIds: new Set(cursor.shownAnchorIds) }),
  );
  if (!fitted) return { kind: "text", next: cursor };
  const { node, next } = fitted;
  state.yPt = paragraphEndPt(node, endPt);
  state.exclusions = node.exclusions;
  state.collisions = [...state.collisions, ...node.anchorCollisions];
  state.previous = input;
  return { kind: "text", node, ...(next && { next: { ...next, blockIndex } }) };
}
