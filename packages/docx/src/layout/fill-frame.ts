// A text frame of a story. It stands at its place, with the text that follows around it.

import type { Paragraph } from "@orvane/core/models/word-text";
import { withFloats } from "../anchors/float-registry.ts";
import type { FlowCursor } from "../flow/flow-cursor.ts";
import type { FrameGroup } from "../prepare/frame-groups.ts";
import type { PlacedNode } from "./early-floats.ts";
import {
  type Flow,
  type FlowMemory,
  type FlowState,
  flowingParagraph,
  framedParagraph,
  sourceAt,
} from "./story-flow.ts";

/** Undefined for a frame that no page can hold: its paragraphs stand in the text. */
export function fillFrame(
  flow: Flow,
  state: FlowState,
  frame: FrameGroup,
  { blockIndex, text: cursor }: FlowCursor,
  paragraph: Paragraph,
  { layoutBox, frameContents }: FlowMemory,
): PlacedNode | undefined {
  const { yPt, beside } = state;
  const placement = { startYPt: yPt, neededYPt: yPt, suppressSpaceBefore: false };
  const source = sourceAt(flow, blockIndex);
  const asked = flowingParagraph(flow, state, { paragraph, source, cursor, placement }, layoutBox);
  const framed = framedParagraph(flow, state, frame, asked, frameContents);
  if (!framed) return undefined;
  const { layout, placement: place, flowRegistryDelta } = framed;
  if (flowRegistryDelta) state.beside = withFloats(beside, flowRegistryDelta);
  const { floats = [] } = flowRegistryDelta ?? {};
  if (!place) return { node: layout, floats };
  const { sectionFlowOwnership } = place;
  return { node: { ...layout, sectionFlowOwnership }, placement: place, floats };
}
