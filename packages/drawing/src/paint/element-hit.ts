// Whether a point of a slide lies on an element, for selecting it with the pointer.
// Boxes count as a whole; of lines, only what is near enough. Lengths are EMU.

import { type Point, rotationAbout, transformPoint } from "@orvane/core/canvas/affine";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { lookupPresetShape } from "@orvane/core/drawingml/preset-geometry";
import { projectedBounds } from "@orvane/core/drawingml/projected-image";
import { centreOf } from "@orvane/core/drawingml/rect-bounds";
import type { ShapeElement, SlideElement } from "@orvane/core/models/slide";
import { radians } from "@orvane/core/radians";
import { sceneContains, sceneOf } from "./depth/scene.ts";
import { shapeOutline } from "./element-outline.ts";
import type { TableExtent } from "./paint-table.ts";

const lines = /^(?:line|(?:straight|bent|curved)connector\d)$/;

export function elementContainsPoint(
  element: SlideElement,
  point: Point,
  tolerance = 0,
  extent?: TableExtent,
): boolean {
  const { x, y, width, height, rotation, flipH, flipV } = element;
  const centre = { x: x + width / 2, y: y + height / 2 };
  const upright = transformPoint(rotationAbout(centre, radians(-rotation)), point);
  const own = {
    x: flipH ? 2 * centre.x - upright.x : upright.x,
    y: flipV ? 2 * centre.y - upright.y : upright.y,
  };
  if (element.type === "shape") {
    const corners = lineCorners(element);
    if (corners) return distanceToLine(own, corners) <= Math.max(0, tolerance);
  }
  const frame = { x, y, w: width, h: height };
  const scene = "scene3d" in element ? sceneOf(element, frame, 1) : undefined;
  if (scene) return sceneContains(scene, frame, upright);
  if (isBetween(own.x, x, x + width) && isBetween(own.y, y, y + height)) return true;
  return (
    element.type === "table" &&
    extent !== undefined &&
    extent.height > height &&
    isBetween(own.x, x, x + extent.width) &&
    isBetween(own.y, y + height, y + extent.height)
  );
}

/** The tables that take more room than their frames, by their places among the elements. */
export type TableExtents = ReadonlyMap<number, TableExtent>;

/** The topmost element that a click on the point reaches. */
export function clickedElement(
  elements: readonly SlideElement[],
  point: Point,
  tolerance: number,
  extents?: TableExtents,
): SlideElement | undefined {
  return elements.findLast(
    (element, index) =>
      (hidesWhatIsBehind(element) || (element.type === "shape" && element.textBody)) &&
      elementContainsPoint(element, point, tolerance, extents?.get(index)),
  );
}

/** Whether something lies over that part of an element, so that nobody sees its text there. */
export function isCoveredAt(
  elements: readonly SlideElement[],
  covered: number,
  point: Point,
  extents?: TableExtents,
): boolean {
  return elements.some(
    (element, index) =>
      index > covered &&
      hidesWhatIsBehind(element) &&
      elementContainsPoint(element, point, 0, extents?.get(index)),
  );
}

/** A click goes through a mere frame. Links are often put over pictures as shapes without a look. */
function hidesWhatIsBehind(element: SlideElement): boolean {
  if (element.type !== "shape" || element.hyperlink) return true;
  return (element.fill?.fillType ?? "none") !== "none";
}

/** The box that an element takes up, turned with it. A camera may show it elsewhere. */
export function seenFrame(element: SlideElement): Rect {
  const { x, y, width: w, height: h, rotation } = element;
  const frame = { x, y, w, h };
  const scene = "scene3d" in element ? sceneOf(element, frame, 1) : undefined;
  if (!scene) return frame;
  const seen = projectedBounds([scene.near, scene.far], frame);
  const turn = rotationAbout(centreOf(frame), radians(rotation));
  const centre = transformPoint(turn, centreOf(seen));
  return { ...seen, x: centre.x - seen.w / 2, y: centre.y - seen.h / 2 };
}

function isBetween(value: number, low: number, high: number): boolean {
  return value >= low && value <= high;
}

/** The corners of a connector. A shape without a width or height is a line, too. */
function lineCorners(shape: ShapeElement): readonly Point[] | undefined {
  const { x, y, width, height } = shape;
  const outline = shapeOutline(shape);
  const isLine = outline.kind === "preset" && lines.test(outline.name);
  if (isLine) {
    const { name, adjustments } = outline;
    return lookupPresetShape(name, x, y, width, height, adjustments)?.vertices;
  }
  if (width !== 0 && height !== 0) return undefined;
  return [
    { x, y },
    { x: x + width, y: y + height },
  ];
}

function distanceToLine(point: Point, corners: readonly Point[]): number {
  const distances = corners
    .slice(1)
    .map((to, index) => distanceToPiece(point, corners[index]!, to));
  return Math.min(...distances);
}

function distanceToPiece(point: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const along = ((point.x - from.x) * dx + (point.y - from.y) * dy) / (dx * dx + dy * dy || 1);
  const nearest = Math.min(1, Math.max(0, along));
  return Math.hypot(point.x - from.x - nearest * dx, point.y - from.y - nearest * dy);
}
