// A text frame of a story. It stands at its place, with the text that follows around it.

import type { Paragraph } from "@orvane/core/models/word-text";
import type { FlowCursor } from "../flow/flow-cursor.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import { buildFloatWrapExclusions } from "../paragraph/paragraph-wrap.ts";
import type { FrameGroup } from "../prepare/frame-groups.ts";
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
): ParagraphNode | undefined {
  const { bounds, scene, options } = flow;
  const { bandTranslationPt: originPt } = options;
  const { section, pageIndex } = scene;
  const { floats, yPt } = state;
  const place = {
    availableBounds: bounds,
    cursorPt: { ...bounds, yPt },
    section,
    pageIndex,
    floats,
  };
  const heights = { startYPt: yPt, neededYPt: yPt };
  const framed = measureFrameMember(
    frame,
    flowingParagraph(flow, state, cursor, paragraph, memory, heights),
    { ...place, ...(originPt && { originPt }) },
    memory.frameContents,
  );
  const added = framed?.flowRegistryDelta?.floats ?? [];
  state.floats = [...floats, ...added];
  const { wrap, vAnchor } = frame.framePr;
  // Text of a footer ignores what its page holds, unless it is asked to flow around it.
  const isIgnored = flow.source.story === "footer" && wrap === "none" && vAnchor !== "text";
  if (!isIgnored) state.exclusions = [...state.exclusions, ...buildFloatWrapExclusions(added)];
  if (!framed) return undefined;
  const { layout, placement } = framed;
  return {
    ...layout,
    ...(placement && { sectionFlowOwnership: placement.sectionFlowOwnership }),
  };
}
