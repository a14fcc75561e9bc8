// Text frames and drop caps: a few paragraphs that stand together outside the flow, with
// the text that follows around them. Each paragraph of a frame is measured by itself and
// finds its own place in it.

import type { FramePr } from "@orvane/core/models/word-text";
import type { FloatRegistry, FrameFloat } from "../anchors/float-registry.ts";
import { withBoxTo } from "../paragraph/joined-boxes.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import { translateBlock } from "../paragraph/translate-nodes.ts";
import type { FrameGroup, FrameMember } from "../prepare/frame-groups.ts";
import { mostOf } from "../tables/column-limits.ts";
import type { BodyAcquisitionLocation } from "../tables/table-measurement.ts";
import { alignedSide } from "../text/floats/anchor-axis.ts";
import { avoidFloatBlockers } from "../text/floats/float-avoidance.ts";
import { type PointPt, type RectPt, unionBounds } from "../text/rects.ts";
import type { FrameContents } from "./frame-contents.ts";
import type { PageScene, ParagraphMeasurement } from "./layout-session.ts";
import { anchorFramesFrom, pageAnchorFrames } from "./page-anchor-frames.ts";
import type { FlowingParagraph } from "./paragraph-request.ts";

export interface FramePlace
  extends Pick<BodyAcquisitionLocation, "availableBounds" | "cursorPt">,
    Pick<PageScene, "section" | "pageIndex" | "textSpan"> {
  /** Where the story around the frame begins on the page. */
  readonly originPt?: PointPt;
  /** Where an earlier try of the page left its floats. */
  readonly frozen?: ReadonlyMap<string, PointPt>;
  /** What stands on the page already. */
  readonly floats?: FloatRegistry;
}

/** Undefined for a frame that no page can hold: its paragraphs stand in the text and are cut. */
export function measureFrameMember(
  group: FrameGroup,
  asked: FlowingParagraph,
  location: FramePlace,
  contents: FrameContents,
): ParagraphMeasurement | undefined {
  const { framePr, members } = group;
  const contentAt = (widthPt: number) => contents.of(group, widthPt, asked);
  const columnPt = location.availableBounds.widthPt;
  const widthPt =
    framePr.w ??
    Math.max(
      1,
      mostOf(contentAt(columnPt).nodes, (node, at) => textWidthPt(node, members[at])),
    );
  const { nodes, topsPt, heightPt: linesPt } = contentAt(widthPt);
  const trailingPt = members.at(-1)?.paragraph.spaceAfter ?? 0;
  const textPt = linesPt - trailingPt;
  // The space below a drop cap would keep one more line away from the margin.
  const contentPt = framePr.dropCap === "none" ? linesPt : textPt;
  const { pageHeight, marginTop, marginBottom } = location.section.geometry;
  const roomPt = pageHeight - Math.abs(marginTop) - Math.abs(marginBottom);
  if (nodes.length < members.length || contentPt > roomPt) return undefined;
  const leastPt = framePr.hRule === "auto" ? 0 : (framePr.h ?? 0);
  const heightPt = Math.max(leastPt, contentPt);
  // Others may stand in the space below its text.
  const coveredPt = Math.max(leastPt, textPt);
  const wanted = frameBox(group, widthPt, heightPt, location);
  const frame = {
    ...wanted,
    ...(location.frozen?.get(frameKey(group)) ??
      clearOfOthers(group, { ...wanted, heightPt: coveredPt }, location)),
  };

  const own = members.findIndex(({ paragraph }) => paragraph === asked.paragraph);
  const placed = translateBlock(nodes[own]!, frame.xPt, frame.yPt + (topsPt[own] ?? 0));
  // The borders of its text surround the whole frame.
  const endsBox = own === members.length - 1 && placed.borders.length > 0;
  const layout = endsBox && leastPt > contentPt ? withBoxTo(placed, frame.yPt + leastPt) : placed;
  const { xPt, yPt } = layout.flowBounds;
  const sectionFlowOwnership = framePr.vAnchor === "text" ? "host-flow" : "page";
  return {
    layout,
    blockExtentPt: 0,
    placement: { xPt, yPt, sectionFlowOwnership },
    ...(sectionFlowOwnership === "host-flow" && {
      framePt: frame.yPt + frame.heightPt - location.cursorPt.yPt,
    }),
    ...(own === 0 && {
      flowRegistryDelta: {
        floats: [frameFloat(group, frame, coveredPt, asked.source)],
        drawingCollisions: [],
      },
    }),
  };
}

/** What the longest line needs, whichever side it is aligned to. */
function textWidthPt({ lines }: ParagraphNode, member: FrameMember | undefined): number {
  const { indentLeft = 0, indentRight = 0, indentFirst = 0 } = member?.paragraph ?? {};
  const longestPt = mostOf(lines, ({ placements }, at) => {
    if (placements.length === 0) return 0;
    const { widthPt } = unionBounds(placements.map(({ bounds }) => bounds));
    return widthPt + (at === 0 ? indentFirst : 0);
  });
  return longestPt + indentLeft + indentRight;
}

function frameBox(
  { framePr: frame, members }: FrameGroup,
  widthPt: number,
  heightPt: number,
  place: FramePlace,
): RectPt {
  const { availableBounds, cursorPt, originPt } = place;
  const page = pageAnchorFrames(place);
  const frames = originPt ? anchorFramesFrom(page, originPt) : page;
  const text = { ...availableBounds, yPt: cursorPt.yPt, heightPt };
  // Wherever it is anchored, a drop cap without a place of its own stands where its text begins.
  const opensText = frame.dropCap !== "none" && frame.x === undefined;
  const across = opensText || frame.hAnchor === "text" ? text : frames[frame.hAnchor];
  const xAlign = opensText && members[0]?.paragraph.bidi ? "right" : frame.xAlign;
  const down = frame.vAnchor === "text" ? text : frames[frame.vAnchor];
  const aligned = (align: FramePr["xAlign"] | FramePr["yAlign"], offsetPt = 0, restPt: number) => {
    if (align === undefined || align === "inline") return offsetPt;
    const shares = { leading: 0, center: 0.5, trailing: 1 };
    return shares[alignedSide(align, page.pageParity)] * restPt;
  };
  const marginPt = opensText && frame.dropCap === "margin" ? widthPt + (frame.hSpace ?? 0) : 0;
  const hangPt = xAlign === "right" ? marginPt : -marginPt;
  // An offset may lead off the page, where nobody could read the frame.
  const endPt =
    down === text ? text.yPt + frames.margin.heightPt : frames.page.yPt + frames.page.heightPt;
  const lowestPt = Math.max(down.yPt, endPt - heightPt);
  return {
    xPt: across.xPt + hangPt + aligned(xAlign, frame.x, across.widthPt - widthPt),
    yPt: Math.min(lowestPt, down.yPt + aligned(frame.yAlign, frame.y, down.heightPt - heightPt)),
    widthPt,
    heightPt,
  };
}

/** Neither frames nor floating tables may cover each other's text. */
function clearOfOthers(
  group: FrameGroup,
  moving: RectPt,
  { floats = [], availableBounds, section }: FramePlace,
): PointPt {
  const blockers = floats.flatMap(({ kind, occurrenceId, bounds }) =>
    kind === "shape" || occurrenceId === frameKey(group) ? [] : [bounds],
  );
  const by = avoidFloatBlockers({
    moving,
    blockers,
    rightBoundaryPt: availableBounds.xPt + availableBounds.widthPt,
    pageVerticalBoundsPt: { topPt: 0, bottomPt: section.geometry.pageHeight },
    mayRise: true,
  });
  return { xPt: moving.xPt + by.xPt, yPt: moving.yPt + by.yPt };
}

function frameKey({ id }: FrameGroup): string {
  return `frame:${id}`;
}

function frameFloat(
  group: FrameGroup,
  bounds: RectPt,
  coveredPt: number,
  { story }: StorySource,
): FrameFloat {
  const { hSpace = 0, vSpace = 0, wrap, dropCap, vAnchor, lines = 1 } = group.framePr;
  // Text of a footer ignores what its page holds, unless it is asked to flow around it.
  const isIgnored = story === "footer" && wrap === "none" && vAnchor !== "text";
  const standsAlone = wrap === "none" || wrap === "notBeside";
  // A drop cap is as high as its lines were in the author's fonts. Here they may be lower, and
  // the line after them still begins below it.
  const sparePt = dropCap === "none" ? 0 : bounds.heightPt / Math.max(1, lines) / 2;
  return {
    kind: "frame",
    occurrenceId: frameKey(group),
    exclusionMode: isIgnored ? "none" : standsAlone ? "topAndBottom" : "square",
    bounds: { ...bounds, heightPt: coveredPt },
    exclusionBounds: {
      xPt: bounds.xPt - hSpace,
      yPt: bounds.yPt - vSpace,
      widthPt: bounds.widthPt + 2 * hSpace,
      heightPt: bounds.heightPt - sparePt + 2 * vSpace,
    },
  };
}
