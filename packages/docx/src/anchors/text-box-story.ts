// The text inside a shape: a story of its own, between the shape's insets.

import { type Affine, identity, rotationAbout } from "@orvane/core/canvas/affine";
import { parseColor } from "@orvane/core/drawingml/colours";
import { presetTextRect } from "@orvane/core/drawingml/preset-geometry";
import type { ParagraphLayoutRequest } from "../blocks/paragraph-layout-request.ts";
import { sourceKey } from "../blocks/resource-keys.ts";
import type { StorySource } from "../blocks/story-source.ts";
import { translateBlock } from "../blocks/translate-nodes.ts";
import type { Rect } from "../text/rects.ts";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";
import { type ShapePlace, turnOfShape } from "./shape-place.ts";
import type { TextBoxNode } from "./text-box-node.ts";

/** Undefined for a shape without text. A shape that fits its text takes the text's height. */
export function layoutTextBoxStory(
  shape: ParagraphShapeRun,
  place: ShapePlace,
  id: string,
  host: StorySource,
  { flowDomainId, acquireCompleteStory }: ParagraphLayoutRequest,
): TextBoxNode | undefined {
  const { textBoxContent: blocks = [], textAnchor = "t", textVert, textWrap } = shape;
  if (blocks.length === 0) return undefined;
  const { textAutofit, textUpright, defaultTextColor } = shape;
  const ground = groundOf(shape);
  const isVertical = textVert !== undefined && textVert !== "horz";
  // Vertical text is laid out lying, then turned about the middle of its box.
  const frameOf = (box: Rect) => {
    const inner = textRectOf(shape, box);
    return isVertical ? turnedFrame(inner) : inner;
  };
  const insets = insetsOf(shape);
  const offered = frameOf(place.rect);
  const bounds = insideInsets(offered, insets);
  const source: StorySource = { story: "textbox", storyInstance: sourceKey(host), path: [] };
  const story = acquireCompleteStory({
    source,
    blocks,
    containerId: id,
    bounds,
    ...(isVertical && {
      verticalFrameLines: textVert === "vert" || textVert === "vert270" ? "rotated" : "upright",
    }),
    ...(textWrap === "none" && { noWrap: true }),
  });
  const neededPt = story.advancePt + insets.top + insets.bottom;
  const stackSide = isVertical ? "widthPt" : "heightPt";
  // Of a round shape, the text has only a part of the height.
  const grownPt = (neededPt * place.rect[stackSide]) / Math.max(1, offered.heightPt);
  const box = textAutofit === "sp" ? { ...place.rect, [stackSide]: grownPt } : place.rect;
  const frame = frameOf(box);
  const restPt = Math.max(0, frame.heightPt - neededPt);
  const shiftPt = textAnchor === "b" ? restPt : textAnchor === "ctr" ? restPt / 2 : 0;
  const ownTurn = textUpright ? 0 : turnOfShape(shape, place).rotationDeg;
  const linesTurn = isVertical ? (textVert === "vert270" ? -90 : 90) : 0;
  return {
    kind: "textbox",
    id,
    source,
    flowDomainId,
    flowBounds: box,
    inkBounds: box,
    advancePt: 0,
    story: {
      ...story,
      blocks: story.blocks.map((block) =>
        translateBlock(block, frame.xPt - offered.xPt, frame.yPt - offered.yPt + shiftPt),
      ),
    },
    transform: turnAbout(box, ownTurn + linesTurn),
    ...(defaultTextColor && { defaultTextColor }),
    ...(ground && { ground }),
    ...(textAutofit === "none" && {
      clipRects: [{ ...frame, yPt: bounds.yPt, heightPt: bounds.heightPt }],
    }),
  };
}

/** Round and pointed shapes hold their text where it does not leave them. */
function textRectOf(
  { presetGeometry, adjValues = [], subpaths }: ParagraphShapeRun,
  rect: Rect,
): Rect {
  if (!presetGeometry || subpaths?.length) return rect;
  const { xPt: x, yPt: y, widthPt: w, heightPt: h } = rect;
  const adjustments = adjValues.map((value) => value ?? undefined);
  const inner = presetTextRect(presetGeometry, { x, y, w, h }, adjustments);
  if (!inner || !(inner.w > 0 && inner.h > 0)) return rect;
  return { xPt: inner.x, yPt: inner.y, widthPt: inner.w, heightPt: inner.h };
}

/** Of several colours, the one that most of the shape is likely to have. */
function groundOf({ fill, fillOpacity = 1 }: ParagraphShapeRun): string | undefined {
  switch (fill?.fillType) {
    case "solid":
      return fillOpacity * parseColor(fill.color).alpha < 0.5 ? undefined : fill.color;
    case "pattern":
      return fill.bg;
    case "gradient":
      return fill.stops[Math.floor(fill.stops.length / 2)]?.color;
    default:
      return undefined;
  }
}

interface Insets {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

/** As the lines see them: from the inner edge of the outline. */
function insetsOf(shape: ParagraphShapeRun): Insets {
  const { textInsetT = 0, textInsetR = 0, textInsetB = 0, textInsetL = 0, textVert } = shape;
  const { stroke, strokeWidth = 0, vmlTextBox } = shape;
  const outline = stroke && !vmlTextBox ? strokeWidth / 2 : 0;
  const [top, right, bottom, left] = [textInsetT, textInsetR, textInsetB, textInsetL].map(
    (inset) => inset + outline,
  ) as [number, number, number, number];
  switch (textVert) {
    case "vert":
    case "eaVert":
    case "wordArtVert":
    case "wordArtVertRtl":
      return { top: right, right: bottom, bottom: left, left: top };
    case "vert270":
      return { top: left, right: top, bottom: right, left: bottom };
    default:
      return { top, right, bottom, left };
  }
}

function insideInsets(frame: Rect, { top, right, bottom, left }: Insets): Rect {
  return {
    xPt: frame.xPt + left,
    yPt: frame.yPt + top,
    widthPt: Math.max(1, frame.widthPt - left - right),
    heightPt: Math.max(0, frame.heightPt - top - bottom),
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

function turnAbout({ xPt, yPt, widthPt, heightPt }: Rect, degrees: number): Affine {
  if (degrees % 360 === 0) return identity;
  return rotationAbout({ x: xPt + widthPt / 2, y: yPt + heightPt / 2 }, (degrees * Math.PI) / 180);
}
