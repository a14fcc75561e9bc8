// Solids of bare wire: the outline of both their sides, and what joins them.

import type { Point } from "@orvane/core/canvas/affine";
import { type Context2d, pixelsToUnit } from "@orvane/core/canvas/context-2d";
import { noProjection, projectPoint } from "@orvane/core/canvas/projection";
import type { Ring } from "@orvane/core/drawingml/glyph-contours";
import { addSide } from "./extrusion.ts";
import { outlineOf } from "./outline.ts";
import type { Scene } from "./scene.ts";
import type { SolidContent } from "./solid-content.ts";

/** How far to each side of a point a corner is looked for. Points are about a pixel apart. */
const BESIDES = 6;
const sharpestBend = Math.cos(Math.PI / 6);
/** Where there are no corners. */
const WIRES_AROUND = 24;

/** False when the platform refuses a surface. */
export function drawWireframe(
  context: Context2d,
  scene: Scene | undefined,
  content: SolidContent,
): boolean {
  const outline = outlineOf(content, pixelsToUnit(context));
  if (!outline) return false;
  const { near, far } = scene ?? { near: noProjection, far: noProjection };
  context.save();
  context.beginPath();
  addSide(context, near, outline.rings);
  addSide(context, far, outline.rings);
  for (const corner of outline.rings.flatMap(cornersOf)) {
    const from = projectPoint(near, corner);
    const to = projectPoint(far, corner);
    if (!from || !to) continue;
    context.moveTo(from.x, from.y);
    context.lineTo(to.x, to.y);
  }
  context.strokeStyle = colorOf(outline.picture);
  context.lineWidth = 1;
  context.setLineDash([]);
  context.stroke();
  context.restore();
  return true;
}

function cornersOf(ring: Ring): readonly Point[] {
  const bends = ring.map((point, index) =>
    bendAt(around(ring, index - BESIDES), point, around(ring, index + BESIDES)),
  );
  const corners = ring.filter((_, index) => {
    const near = Array.from({ length: 2 * BESIDES + 1 }, (_, step) =>
      around(bends, index + step - BESIDES),
    );
    return bends[index]! < sharpestBend && near.indexOf(Math.min(...near)) === BESIDES;
  });
  if (corners.length > 1) return corners;
  const step = Math.ceil(ring.length / WIRES_AROUND);
  return ring.filter((_, index) => index % step === 0);
}

function around<Item>(items: readonly Item[], index: number): Item {
  return items.at(index % items.length)!;
}

/** The cosine of the turn: 1 where there is none. */
function bendAt(before: Point, { x, y }: Point, after: Point): number {
  const [inX, inY] = [x - before.x, y - before.y];
  const [outX, outY] = [after.x - x, after.y - y];
  return (inX * outX + inY * outY) / (Math.hypot(inX, inY) * Math.hypot(outX, outY) || 1);
}

/** That of the face, on the whole. */
function colorOf({ data }: ImageData): string {
  const sum = [0, 0, 0, 0];
  for (let pixel = 0; pixel < data.length; pixel += 4) {
    const alpha = data[pixel + 3]!;
    for (const channel of [0, 1, 2]) sum[channel]! += data[pixel + channel]! * alpha;
    sum[3]! += alpha;
  }
  const [red, green, blue] = sum.map((value) => Math.round(value / (sum[3] || 1)));
  return `rgb(${red}, ${green}, ${blue})`;
}
