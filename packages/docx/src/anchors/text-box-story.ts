// The text inside a shape: a story of its own, between the shape's insets.

import { type Affine, identity, rotationAbout } from "@orvane/core/canvas/affine";
import type { ParagraphLayoutRequest } from "../blocks/paragraph-layout-request.ts";
import { sourceKey } from "../blocks/resource-keys.ts";
import type { StorySource } from "../blocks/story-source.ts";
import { translateBlock } from "../blocks/translate-nodes.ts";
import type { Rect } from "../text/float-records.ts";
import type { ParagraphShapeRun } from "../text/paragraph-run.ts";
import type { TextBoxNode } from "./text-box-node.ts";

/** Undefined for a shape without text. */
export function layoutTextBoxStory(
  shape: ParagraphShapeRun,
  box: Rect,
  id: string,
  host: StorySource,
  { flowDomainId, acquireCompleteStory }: ParagraphLayoutRequest,
): TextBoxNode | undefined {
  const { textBoxContent: blocks = [], textInsetL = 0, textInsetR = 0, textInsetT = 0 } = shape;
  if (blocks.length === 0) return undefined;
  const { textInsetB = 0, textAnchor = "t", textVert, textWrap, defaultTextColor } = shape;
  const isTurned = textVert !== undefined && textVert !== "horz";
  // Vertical text is laid out lying, then turned about the middle of its box.
  const frame = isTurned ? turnedFrame(box) : box;
  const bounds = {
    xPt: frame.xPt + textInsetL,
    yPt: frame.yPt + textInsetT,
    widthPt: Math.max(1, frame.widthPt - textInsetL - textInsetR),
    heightPt: Math.max(0, frame.heightPt - textInsetT - textInsetB),
  };
  const source: StorySource = { story: "textbox", storyInstance: sourceKey(host), path: [] };
  const story = acquireCompleteStory({
    source,
    blocks,
    containerId: id,
    bounds,
    ...(textWrap === "none" && { noWrap: true }),
  });
  const restPt = Math.max(0, bounds.heightPt - story.advancePt);
  const shiftPt = textAnchor === "b" ? restPt : textAnchor === "ctr" ? restPt / 2 : 0;
  const transform = isTurned ? turnOf(box, textVert === "vert270" ? -1 : 1) : identity;
  return {
    kind: "textbox",
    id,
    source,
    flowDomainId,
    flowBounds: box,
    inkBounds: box,
    advancePt: 0,
    story: { ...story, blocks: story.blocks.map((block) => translateBlock(block, 0, shiftPt)) },
    transform,
    writingMode: "horizontal-tb",
    ...(defaultTextColor && { defaultTextColor }),
  };
}

function turnedFrame({ xPt, yPt, widthPt, heightPt }: Rect): Rect {
  const [middleX, middleY] = [xPt + widthPt / 2, yPt + heightPt / 2];
  return {
    xPt: middleX - heightPt / 2,
    yPt: middleY - widthPt / 2,
    widthPt: heightPt,
    heightPt: widthPt,
  };
}

function turnOf({ xPt, yPt, widthPt, heightPt }: Rect, quarterTurns: 1 | -1): Affine {
  const middle = { x: xPt + widthPt / 2, y: yPt + heightPt / 2 };
  return rotationAbout(middle, (quarterTurns * Math.PI) / 2);
}
