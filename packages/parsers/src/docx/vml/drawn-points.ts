// Lines, curves and polylines of older vector markup state their points, and their frame is
// what holds them.

import type { Point } from "@orvane/core/canvas/affine";
import type { Subpath } from "@orvane/core/drawingml/drawing-records";
import { boundsOf } from "@orvane/core/drawingml/rect-bounds";
import { entryOf } from "@orvane/core/entry-of";
import { amountOf } from "../../vml/style-text.ts";
import { attribute, type XmlElement } from "../../xml/xml-element.ts";

/**
 * The order of the names is the order of the points, and drawnPath relies on it to tell a curve's
 * control points from its end.
 */
const pointAttributes: Readonly<Record<string, readonly string[]>> = {
  "v:line": ["from", "to"],
  "v:curve": ["from", "control1", "control2", "to"],
  "v:polyline": ["points"],
};

/** `read` tells the unit: members of a group count in its own. */
export function drawnBox(shape: XmlElement, read: (coordinate: string) => number) {
  const points = drawnPoints(shape, read);
  // Shapes outside the table have no points, and undefined tells the caller to keep the frame that
  // the style states.
  if (points.length === 0) return undefined;
  const { x, y, w: width, h: height } = boundsOf(points);
  return { x, y, width, height };
}

export function drawnPath(shape: XmlElement): Subpath | undefined {
  const points = drawnPoints(shape, amountOf);
  const { x: left, y: top, w, h } = boundsOf(points);
  // Points become shares of their box: from 10,40 to 30,20 the box starts at 10,20 and is 20 wide
  // and high, which gives 0,1 and 1,0. A level or upright line has a side of 0, and dividing by 1
  // instead keeps NaN out of the path.
  const [first, ...others] = points.map(({ x, y }) => ({
    x: (x - left) / (w || 1),
    y: (y - top) / (h || 1),
  }));
  if (!first) return undefined;
  const [control1, control2, end] = others;
  if (shape.name === "v:curve" && control1 && control2 && end) {
    const bend = { x1: control1.x, y1: control1.y, x2: control2.x, y2: control2.y };
    return [
      { cmd: "moveTo", ...first },
      { cmd: "cubicTo", ...bend, ...end },
    ];
  }
  return [
    { cmd: "moveTo", ...first },
    ...others.map((point) => ({ cmd: "lineTo", ...point }) as const),
  ];
}

function drawnPoints(shape: XmlElement, read: (coordinate: string) => number): Point[] {
  const names = entryOf(pointAttributes, shape.name) ?? [];
  // A missing attribute counts as the point 0,0. Commas and blanks separate values alike, so a
  // polyline may mix them.
  const values = names.flatMap((name) =>
    (attribute(shape, name) ?? "0,0")
      .trim()
      .split(/\s*,\s*|\s+/)
      .map(read),
  );
  // Rounding down drops a last x that has no y.
  return Array.from({ length: Math.floor(values.length / 2) }, (_, index) => ({
    x: values[2 * index] ?? 0,
    y: values[2 * index + 1] ?? 0,
  }));
}
