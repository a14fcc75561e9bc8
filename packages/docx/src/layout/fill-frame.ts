// A text frame of a story. It stands at its place, with the text that follows around it.

import type { Paragraph } from "@orvane/core/models/word-text";
import type { FlowCursor } from "../flow/flow-cursor.ts";
import type { FrameGroup } from "../prepare/frame-groups.ts";
import { withFloats } from "../tables/float-registry.ts";
import type { PlacedNode } from "./early-floats.ts";
import { type Flow, type FlowMemory, type FlowState, flowingParagraph } from "./story-flow.ts";
import { measureFrameMember } from "./text-frame.ts";

/** Undefined for a frame that no page can hold: its paragraphs stand in the text. */
export function fillFrame(
  flow: Flow,
  state: FlowState,
  frame: FrameGroup,
  cursor: FlowCursor,
  paragraph: Paragraph,
  memory: FlowMemory,
): PlacedNode | undefined {
  const { bounds, scene, options } = flow;
  const { bandTranslationPt: originPt } = options;
  const { section, pageIndex } = scene;
  const { beside, yPt } = state;
  const place = {
    availableBounds: bounds,
    cursorPt: { ...bounds, yPt },
    section,
    pageIndex,
    floats: beside.floats,
    frozen: beside.frozenAnchorFrames,
  };
  const heights = { startYPt: yPt, neededYPt: yPt };
  const framed = measureFrameMember(
    frame,
    flowingParagraph(flow, state, cursor, paragraph, memory, heights),
    { ...place, ...(originPt && { originPt }) },
    memory.frameContents,
  );
  if (!framed) return undefined;
  const { layout, placement, flowRegistryDelta } = framed;
  if (flowRegistryDelta) state.beside = withFloats(beside, flowRegistryDelta);
  const { floats = [] } = flowRegistryDelta ?? {};
  if (!placement) return { node: layout, floats };
  const { sectionFlowOwnership } = placement;
  return { node: { ...layout, sectionFlowOwnership }, placement, floats };
}
