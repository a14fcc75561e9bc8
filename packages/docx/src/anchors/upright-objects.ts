// Objects on pages whose lines run down or up. The text is laid out lying, but its objects
// stand upright: they are placed and painted as on any page, and then laid into the text.

import { type Affine, invert, multiply, transformPoint } from "@orvane/core/canvas/affine";
import type { ParagraphLayoutRequest } from "../paragraph/paragraph-layout-request.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import { type PointPt, type RectPt, transformedBounds } from "../text/rects.ts";
import type { AnchorFrames, AnchorOwnership } from "./anchor-records.ts";
import type { AnchorOccurrenceLayout } from "./drawing-node.ts";

/** The place of an object on the page, from its corner in the lying text. */
export function standingAt(frame: RectPt, corner: PointPt, standUp: Affine): RectPt {
  const { widthPt, heightPt } = frame;
  return transformedBounds({ ...corner, widthPt: heightPt, heightPt: widthPt }, standUp);
}

/** Their text is laid out as if the lines around them ran across the page. */
export function withUprightText(request: ParagraphLayoutRequest): ParagraphLayoutRequest {
  const { acquireCompleteStory: acquire } = request;
  return {
    ...request,
    acquireCompleteStory: (story) => acquire({ ...story, isUpright: true }),
  };
}

/**
 * On a page, a column begins at the paragraph; in a cell or a box it is all of the room. Its lines
 * are measured from the object's far edge.
 */
export function uprightFrames(
  { page, margin, column, paragraph, line, character, ...others }: AnchorFrames,
  objectWidthPt: number,
  standUp: Affine,
): AnchorFrames {
  const onPage = (rect: RectPt) => transformedBounds(rect, standUp);
  const wholeColumn = onPage(column);
  const endPt = wholeColumn.xPt + wholeColumn.widthPt;
  const startPt = others.isTurnedRoom
    ? wholeColumn.xPt
    : transformPoint(standUp, { x: line.xPt, y: paragraph.yPt }).x;
  const ownLine = onPage(line);
  const anchor = onPage(character);
  const xPt = standUp.c < 0 ? ownLine.xPt - objectWidthPt : ownLine.xPt;
  return {
    ...others,
    page: onPage(page),
    margin: onPage(margin),
    column: { ...wholeColumn, xPt: startPt, widthPt: Math.max(0, endPt - startPt) },
    paragraph: wholeColumn,
    line: { ...ownLine, yPt: anchor.yPt, heightPt: 0 },
    character: { ...ownLine, xPt, widthPt: objectWidthPt },
  };
}

/** Leads from the page back into the lying text. */
export function lieDown(layout: AnchorOccurrenceLayout, standUp: Affine): AnchorOccurrenceLayout {
  const transform = invert(standUp);
  if (!transform) return layout;
  const { result, drawing, textBoxes, exclusion, collision } = layout;
  const inText = (rect: RectPt) => transformedBounds(rect, transform);
  const point = ({ xPt, yPt }: PointPt): PointPt => {
    const { x, y } = transformPoint(transform, { x: xPt, y: yPt });
    return { xPt: x, yPt: y };
  };
  return {
    ...layout,
    ...(result.status === "resolved" && {
      result: {
        ...result,
        objectFrame: inText(result.objectFrame),
        inkBounds: inText(result.inkBounds),
        ...(result.wrapBounds && { wrapBounds: inText(result.wrapBounds) }),
      },
    }),
    drawing: drawing && {
      ...drawing,
      flowBounds: inText(drawing.flowBounds),
      inkBounds: inText(drawing.inkBounds),
      upright: { transform, bounds: drawing.flowBounds },
      ...(drawing.anchorLayer && { anchorLayer: turnedOwnership(drawing.anchorLayer) }),
    },
    textBoxes: textBoxes.map((box) => ({
      ...box,
      flowBounds: inText(box.flowBounds),
      inkBounds: inText(box.inkBounds),
      transform: multiply(transform, box.transform),
    })),
    exclusion: exclusion && {
      ...exclusion,
      bounds: inText(exclusion.bounds),
      polygon: exclusion.polygon.map(point),
      ...(collision && { verticalOwnership: collision.horizontalOwnership }),
    },
    collision: collision && { ...turnedOwnership(collision), bounds: inText(collision.bounds) },
  };
}

/**
 * Some text is stood up otherwise than its objects. The change leads from their way up to
 * its own.
 */
export function withObjectsThrough(node: ParagraphNode, change: Affine): ParagraphNode {
  const anchored = node.drawings.filter(({ anchorLayer }) => anchorLayer);
  if (anchored.length === 0) return node;
  const boxIds = new Set(anchored.flatMap(({ textBoxIds }) => textBoxIds));
  const through = (transform: Affine) => multiply(change, transform);
  return {
    ...node,
    drawings: node.drawings.map((drawing) => {
      const { anchorLayer, upright } = drawing;
      if (!anchorLayer || !upright) return drawing;
      return { ...drawing, upright: { ...upright, transform: through(upright.transform) } };
    }),
    textBoxes: node.textBoxes.map((box) =>
      boxIds.has(box.id) ? { ...box, transform: through(box.transform) } : box,
    ),
  };
}

function turnedOwnership<T extends AnchorOwnership>(one: T): T {
  const { horizontalOwnership, verticalOwnership } = one;
  return {
    ...one,
    horizontalOwnership: verticalOwnership,
    verticalOwnership: horizontalOwnership,
  };
}
