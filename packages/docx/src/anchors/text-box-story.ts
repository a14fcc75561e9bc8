// The text inside a shape: a story of its own, between the shape's insets.

import { type Affine, identity, rotationAbout } from "@orvane/core/canvas/affine";
import { parseColor } from "@orvane/core/drawingml/colours";
import { POINTS_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { liesOnSide } from "@orvane/core/drawingml/lies-on-side";
import { presetTextRect } from "@orvane/core/drawingml/preset-geometry";
import type { Block } from "@orvane/core/models/word-document";
import type { TextRect } from "@orvane/core/models/word-drawings";
import { radians } from "@orvane/core/radians";
import type { ParagraphLayoutRequest } from "../paragraph/paragraph-layout-request.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import { sliceParagraph } from "../paragraph/slice-paragraph.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import { translateBlock, translateObjects } from "../paragraph/translate-nodes.ts";
import { turnedLines } from "../prepare/line-direction.ts";
import { greatest } from "../text/extremes.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { type RectPt, rectOf, unionBounds } from "../text/rects.ts";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";
import { hangingPunctuation } from "../text/segments/punctuation-sets.ts";
import { type ShapePlace, turnOfShape } from "./shape-place.ts";
import type { LaidOutStory, TextBoxNode } from "./text-box-node.ts";
import { bentTextOf } from "./text-path.ts";

/**
 * Undefined for a shape without text. A shape that fits its text takes the text's height, and
 * the width of lines that are never broken.
 */
export function layoutTextBoxStory(
  shape: ParagraphShapeRun,
  place: ShapePlace,
  id: string,
  host: StorySource,
  request: ParagraphLayoutRequest,
): TextBoxNode | undefined {
  const { textBoxContent: blocks = [], textAnchor = "t", textVert, textWrap } = shape;
  if (blocks.length === 0) return undefined;
  const { textAutofit, textUpright, defaultTextColor, vmlTextRects } = shape;
  const { earlierRooms, linkedText } = shape;
  const ground = groundOf(shape);
  // Vertical text is laid out lying, then turned about the middle of its box.
  const isVertical = textVert !== undefined && textVert !== "horz";
  const linesTurn = isVertical ? (textVert === "vert270" ? -90 : 90) : 0;
  const { rotationDeg, flipV } = turnOfShape(shape, place);
  // Text that doesn't turn with its shape has the room of the shape as it lies there.
  const isAcross = textUpright === true && !shape.textRect && liesOnSide(rotationDeg);
  const frameOf = (box: RectPt) =>
    turnedBack(textRectOf(shape, turnedBack(box, box, isAcross ? 90 : 0)), box, linesTurn);
  const insets = insetsOf(shape);
  const offered = frameOf(place.rect);
  const bounds = insideInsets(offered, insets);
  const source: StorySource = { story: "textbox", storyInstance: sourceKey(host), path: [] };
  const story = request.acquireCompleteStory({
    source,
    blocks,
    containerId: id,
    bounds,
    ...(isVertical && { lines: turnedLines("box", textVert) }),
    ...(textWrap === "none" && { noWrap: true }),
    earlierRooms,
    linkedText,
  });
  const stackSide = isVertical !== isAcross ? "widthPt" : "heightPt";
  // A place that names its turn has its width already: that of a member in its group, or the one
  // found here.
  if (textAutofit === "sp" && textWrap === "none" && !place.turn) {
    const lineSide = stackSide === "widthPt" ? "heightPt" : "widthPt";
    const linePt = unbrokenPt(story, blocks) + insets.left + insets.right;
    const textShare = offered.widthPt / place.rect[lineSide] || 1;
    const rect = { ...place.rect, [lineSide]: linePt / textShare };
    return layoutTextBoxStory(shape, { rect, turn: turnOfShape(shape, place) }, id, host, request);
  }
  const neededPt = story.advancePt + insets.top + insets.bottom;
  // In a round shape, the text has only a part of the height. One as flat as a line doesn't tell
  // which.
  const wholePt = Math.max(1, place.rect[stackSide]);
  const grownPt = (neededPt * wholePt) / Math.max(1, offered.heightPt);
  const box = textAutofit === "sp" ? { ...place.rect, [stackSide]: grownPt } : place.rect;
  const frame = frameOf(box);
  const restPt = Math.max(0, frame.heightPt - neededPt);
  const shiftPt = textAnchor === "b" ? restPt : textAnchor === "ctr" ? restPt / 2 : 0;
  const [dx, dy] = [frame.xPt - offered.xPt, frame.yPt - offered.yPt];
  const beginsLeft = textVert !== undefined && fromLeftToRight.has(textVert);
  const { yPt: topPt, heightPt: roomPt } = insideInsets(frame, insets);
  const isWordArt = textVert?.startsWith("wordArt") === true;
  const isOverhead = flipV && isWordArt;
  const ownTurn = textUpright ? 0 : rotationDeg + (isOverhead ? 180 : 0);
  const widened = withOverhang(story.blocks, offered, textWrap === "none");
  return {
    kind: "textbox",
    id,
    source,
    flowDomainId: request.flowDomainId,
    flowBounds: box,
    inkBounds: box,
    advancePt: 0,
    story: {
      ...story,
      blocks: beginsLeft
        ? fromBelow(story.blocks, { dx, dy, middlePt: topPt + (roomPt - shiftPt) / 2 })
        : story.blocks.map((block) => translateBlock(block, dx, dy + shiftPt)),
    },
    transform: turnAbout(box, ownTurn + linesTurn),
    ...(defaultTextColor && { defaultTextColor }),
    ...(ground && { ground }),
    ...(bentTextOf(shape) && { isBent: true }),
    ...(vmlTextRects
      ? {
          clipRects: vmlTextRects.map((rect) =>
            widened(turnedBack(partOf(box, rect), box, linesTurn)),
          ),
        }
      : textAutofit === "none" &&
        !isWordArt && {
          // Text runs over at its end alone. A border over the first line reaches into the inset.
          clipRects: [
            widened(
              beginsLeft
                ? { ...frame, yPt: topPt, heightPt: frame.yPt + frame.heightPt - topPt }
                : { ...frame, heightPt: topPt + roomPt - frame.yPt },
            ),
          ],
        }),
  };
}

/** How long lines are, with their indents. Without any text, it is the width of the room. */
function unbrokenPt({ blocks: nodes, flowBounds }: LaidOutStory, blocks: readonly Block[]): number {
  const widestPt = greatest(
    nodes.flatMap((node) => {
      const block = blocks[node.source.path.at(-1)!];
      if (node.kind === "table" || block?.type !== "paragraph") return node.flowBounds.widthPt;
      const { indentLeft = 0, indentRight = 0, indentFirst = 0 } = block;
      const indentPt = indentLeft + indentRight + Math.max(0, indentFirst);
      return node.lines.map(({ bounds }) => bounds.widthPt + indentPt);
    }),
  );
  return widestPt > 0 ? widestPt : flowBounds.widthPt;
}

/**
 * A full stop may hang over the end of its line, and out of the frame: it alone isn't cut off.
 * Lines that are never broken may go on beside the shape.
 */
function withOverhang(
  blocks: readonly BlockNode[],
  frame: RectPt,
  isUnwrapped: boolean,
): (rect: RectPt) => RectPt {
  const lines = blocks.flatMap((block) => (block.kind === "paragraph" ? block.lines : []));
  const mostPt = (beyondPt: (bounds: RectPt) => number) =>
    greatest([
      0,
      ...lines.map((line) => {
        const ownPt = beyondPt(line.bounds);
        return ownPt > 0 && !isUnwrapped ? Math.min(ownPt, lastMarkPt(line)) : ownPt;
      }),
    ]);
  const leftPt = mostPt(({ xPt }) => frame.xPt - xPt);
  const rightPt = mostPt(({ xPt, widthPt }) => xPt + widthPt - frame.xPt - frame.widthPt);
  // The lines around a table that fills its frame stand on the edge of both. On the screen, none
  // is thinner than a pixel.
  const rules = blocks.flatMap((block) => (block.kind === "table" ? block.borders : []));
  const rulePt = greatest([0, ...rules.map(({ widthPt }) => Math.max(widthPt, POINTS_PER_PIXEL))]);
  return (rect) => ({
    xPt: rect.xPt - leftPt - rulePt,
    yPt: rect.yPt - rulePt,
    widthPt: rect.widthPt + leftPt + rightPt + 2 * rulePt,
    heightPt: rect.heightPt + 2 * rulePt,
  });
}

/** The width of the mark that ends the line's text, if it is one that may hang. */
function lastMarkPt({ placements }: RetainedLine): number {
  const texts = placements.flatMap((one) =>
    one.kind === "text" && one.text.trim() !== "" ? one : [],
  );
  const end = greatest(texts.map(({ range }) => range.end));
  const { text = "", clusters = [] } = texts.find(({ range }) => range.end === end) ?? {};
  const letters = text.trimEnd();
  if (!hangingPunctuation.eastAsian.has(letters.slice(-1))) return 0;
  return clusters.find(({ range }) => range.end === letters.length)?.advancePt ?? 0;
}

const fromLeftToRight: ReadonlySet<string> = new Set([
  "mongolianVert",
  "wordArtVert",
  "wordArtVertRtl",
]);

/**
 * The lines in turned order: once they stand upright, the first one is on the left. What floats
 * beside them has its place in the box already.
 */
function fromBelow(
  blocks: readonly BlockNode[],
  { dx, dy, middlePt }: { readonly dx: number; readonly dy: number; readonly middlePt: number },
): readonly BlockNode[] {
  const parts = blocks.flatMap((block): readonly BlockNode[] =>
    block.kind === "paragraph" && block.lines.length > 1
      ? block.lines.map((_line, at) => sliceParagraph(block, at, at + 1))
      : [block],
  );
  return parts.map((part) => {
    const { yPt, heightPt } = part.flowBounds;
    const byPt = 2 * (middlePt - yPt) - heightPt - dy;
    const moved = translateBlock(part, dx, byPt);
    if (moved.kind === "table") return moved;
    return translateObjects(moved, ({ verticalOwnership }) =>
      verticalOwnership === "host" ? dy - byPt : 0,
    );
  });
}

function partOf({ xPt, yPt, widthPt, heightPt }: RectPt, { l, t, r, b }: TextRect): RectPt {
  return {
    xPt: xPt + l * widthPt,
    yPt: yPt + t * heightPt,
    widthPt: (r - l) * widthPt,
    heightPt: (b - t) * heightPt,
  };
}

/** Round and pointed shapes hold their text where it does not leave them. */
function textRectOf(
  { presetGeometry, adjValues = [], subpaths, textRect, vmlTextRects }: ParagraphShapeRun,
  rect: RectPt,
): RectPt {
  if (vmlTextRects) return unionBounds(vmlTextRects.map((one) => partOf(rect, one)));
  if (textRect) return partOf(rect, textRect);
  if (!presetGeometry || subpaths?.length) return rect;
  const adjustments = adjValues.map((value) => value ?? undefined);
  const inner = presetTextRect(presetGeometry, rectOf(rect), adjustments);
  if (!inner || !(inner.w > 0 && inner.h > 0)) return rect;
  return { xPt: inner.x, yPt: inner.y, widthPt: inner.w, heightPt: inner.h };
}

/** A ground of several colours counts as the one that most of the shape is likely to have. */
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

/** The insets as the lines see them. In text boxes, they count from the outline's inner edge. */
function insetsOf(shape: ParagraphShapeRun): Insets {
  const { textInsetT = 0, textInsetR = 0, textInsetB = 0, textInsetL = 0, textVert } = shape;
  const { stroke, strokeWidth = 0, textAutofit, vmlTextBox } = shape;
  const outline = stroke && textAutofit && !vmlTextBox ? strokeWidth / 2 : 0;
  const [top, right, bottom, left] = [textInsetT, textInsetR, textInsetB, textInsetL].map(
    (inset) => inset + outline,
  ) as [number, number, number, number];
  switch (textVert) {
    case "vert":
    case "eaVert":
    case "wordArtVert":
    case "wordArtVertRtl":
      return { top: right, right: bottom, bottom: left, left: top };
    case "mongolianVert":
      return { top, right, bottom: left, left };
    case "vert270":
      return { top: left, right: top, bottom: right, left: bottom };
    default:
      return { top, right, bottom, left };
  }
}

function insideInsets(frame: RectPt, { top, right, bottom, left }: Insets): RectPt {
  return {
    xPt: frame.xPt + left,
    yPt: frame.yPt + top,
    widthPt: Math.max(1, frame.widthPt - left - right),
    heightPt: Math.max(0, frame.heightPt - top - bottom),
  };
}

/** What a quarter turn about the middle of the box brings to the rectangle. */
function turnedBack({ xPt, yPt, widthPt, heightPt }: RectPt, box: RectPt, degrees: number): RectPt {
  if (degrees === 0) return { xPt, yPt, widthPt, heightPt };
  const [middleX, middleY] = [box.xPt + box.widthPt / 2, box.yPt + box.heightPt / 2];
  const [across, down] = [xPt + widthPt / 2 - middleX, yPt + heightPt / 2 - middleY];
  const side = Math.sign(degrees);
  return {
    xPt: middleX + side * down - heightPt / 2,
    yPt: middleY - side * across - widthPt / 2,
    widthPt: heightPt,
    heightPt: widthPt,
  };
}

function turnAbout({ xPt, yPt, widthPt, heightPt }: RectPt, degrees: number): Affine {
  if (degrees % 360 === 0) return identity;
  return rotationAbout({ x: xPt + widthPt / 2, y: yPt + heightPt / 2 }, radians(degrees));
}
