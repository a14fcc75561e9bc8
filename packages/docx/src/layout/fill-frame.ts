// A text frame of a story. It stands at its place, with the text that follows around it.

import type { FrameGroup } from "../blocks/frame-groups.ts";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import { buildFloatWrapExclusions } from "../blocks/paragraph-wrap.ts";
import { endless } from "../flow/flow-cursor.ts";
import { fillParagraph } from "./fill-paragraph.ts";
import type { LayoutMember } from "./frame-contents.ts";
import type { Flow, FlowMemory, FlowState } from "./story-flow.ts";
import { noEarlyObjects } from "./story-objects.ts";
import { measureFrameMember } from "./text-frame.ts";

/** Undefined for a frame that no page can hold: its paragraphs stand in the text. */
export function fillFrame(
  flow: Flow,
  state: FlowState,
  frame: FrameGroup,
  index: number,
  memory: FlowMemory,
): ParagraphNode | undefined {
  const { bounds, scene, options } = flow;
  const { bandTranslationPt: originPt } = options;
  const { section, pageIndex } = scene;
  const { environment, floats } = state;
  const cursorPt = { ...bounds, yPt: state.yPt };
  const place = { availableBounds: bounds, cursorPt, section, pageIndex, floats };
  const layoutMember: LayoutMember = ({ index: blockIndex, paragraph }, widthPt) => {
    const alone = {
      ...flow,
      bounds: { xPt: 0, yPt: 0, widthPt, heightPt: 0 },
      early: noEarlyObjects,
    };
    const own: FlowState = { yPt: 0, exclusions: [], collisions: [], floats: [], environment };
    const room = { ...endless, isBesideFloats: false };
    return fillParagraph(alone, own, { blockIndex }, paragraph, room, memory).node!;
  };
  const within = [environment, section, flow.flowDomainId];
  const framed = measureFrameMember(
    frame,
    index,
    { ...place, ...(originPt && { originPt }) },
    (widthPt) => memory.frameContents.of(frame, widthPt, within, layoutMember),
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
