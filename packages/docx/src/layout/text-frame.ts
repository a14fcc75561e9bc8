// Text frames and drop caps: a few paragraphs that stand together outside the flow, with
// the text that follows around them. Each paragraph of a frame is measured by itself and
// finds its own place in it.

import type { FramePr } from "@orvane/core/models/word-text";
import type { FrameGroup, FrameMember } from "../blocks/frame-groups.ts";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";
import { translateBlock } from "../blocks/translate-nodes.ts";
import type { FrameFloat } from "../tables/float-registry.ts";
import type { BodyAcquisitionLocation } from "../tables/table-measurement.ts";
import type { Rect } from "../text/float-records.ts";
import type { ParagraphMeasurement } from "./layout-session.ts";

/** Lays a paragraph out at the page's corner. */
export type LayoutMember = (member: FrameMember, widthPt: number) => ParagraphNode;

export function measureFrameMember(
  group: FrameGroup,
  ownIndex: number,
  location: BodyAcquisitionLocation,
  layoutMember: LayoutMember,
): ParagraphMeasurement {
  const { framePr, members } = group;
  const columnPt = location.availableBounds.widthPt;
  const widthPt =
    framePr.w ?? Math.max(1, ...members.map((one) => inkWidthPt(layoutMember(one, columnPt))));
  const nodes = members.map((one) => layoutMember(one, widthPt));
  // The space below a drop cap would keep one more line away from the margin.
  const trailingPt = framePr.dropCap === "none" ? 0 : (members.at(-1)?.paragraph.spaceAfter ?? 0);
  const contentPt = nodes.reduce((sum, { advancePt }) => sum + advancePt, 0) - trailingPt;
  const { h = 0, hRule } = framePr;
  const heightPt = hRule === "exact" ? h : Math.max(h, contentPt);
  const frame = frameBox(framePr, widthPt, heightPt, location);

  const own = members.findIndex(({ index }) => index === ownIndex);
  const abovePt = nodes.slice(0, own).reduce((sum, { advancePt }) => sum + advancePt, 0);
  const layout = translateBlock(nodes[own]!, frame.xPt, frame.yPt + abovePt);
  const { xPt, yPt } = layout.flowBounds;
  const sectionFlowOwnership = framePr.vAnchor === "text" ? "host-flow" : "page";
  return {
    layout,
    blockExtentPt: 0,
    placement: { coordinateSpace: "logical-body", xPt, yPt, sectionFlowOwnership },
    ...(own === 0 && {
      flowRegistryDelta: { floats: [frameFloat(group, frame)], drawingCollisions: [] },
    }),
  };
}

/** How far its lines reach, when nothing makes them wider. */
function inkWidthPt({ lines, flowBounds }: ParagraphNode): number {
  const ends = lines.flatMap(({ placements }) =>
    placements.map(({ bounds }) => bounds.xPt + bounds.widthPt),
  );
  return Math.max(0, ...ends) - flowBounds.xPt;
}

function frameBox(
  frame: FramePr,
  widthPt: number,
  heightPt: number,
  { availableBounds, cursorPt, section }: BodyAcquisitionLocation,
): Rect {
  const { pageWidth, pageHeight, ...margins } = section.geometry;
  const across = {
    text: [availableBounds.xPt, availableBounds.widthPt],
    margin: [margins.marginLeft, pageWidth - margins.marginLeft - margins.marginRight],
    page: [0, pageWidth],
  } as const;
  const down = {
    text: [cursorPt.yPt, heightPt],
    margin: [margins.marginTop, pageHeight - margins.marginTop - margins.marginBottom],
    page: [0, pageHeight],
  } as const;
  const [leftPt, roomPt] = across[frame.hAnchor];
  const [topPt, depthPt] = down[frame.vAnchor];
  const hangs = frame.dropCap === "margin" ? widthPt + (frame.hSpace ?? 0) : 0;
  return {
    xPt: leftPt - hangs + aligned(frame.xAlign, frame.x, roomPt - widthPt),
    yPt: topPt + aligned(frame.yAlign, frame.y, depthPt - heightPt),
    widthPt,
    heightPt,
  };
}

function aligned(align: FramePr["xAlign"] | FramePr["yAlign"], offsetPt = 0, restPt: number) {
  if (align === "center") return restPt / 2;
  if (align === "right" || align === "bottom" || align === "outside") return restPt;
  return align === undefined ? offsetPt : 0;
}

function frameFloat({ id, framePr }: FrameGroup, bounds: Rect): FrameFloat {
  const { hSpace = 0, vSpace = 0, wrap } = framePr;
  return {
    kind: "frame",
    occurrenceId: `frame:${id}`,
    exclusionMode: wrap === "none" || wrap === "notBeside" ? "topAndBottom" : "square",
    bounds,
    exclusionBounds: {
      xPt: bounds.xPt - hSpace,
      yPt: bounds.yPt - vSpace,
      widthPt: bounds.widthPt + 2 * hSpace,
      heightPt: bounds.heightPt + 2 * vSpace,
    },
  };
}
