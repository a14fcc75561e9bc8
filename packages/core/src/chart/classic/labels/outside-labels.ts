// Labels around a disc. The middle of each lies on the ray that its angle gives, just
// far enough out to clear the rim. Where labels of one side would overlap they move
// apart.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import { clamp } from "../chart-units.ts";
import type { Ring } from "../radial/slices.ts";

/** Labels keep this distance from the rim, in canvas units. */
const GAP = 5;
/** Labels keep this distance from each other. */
const SPACING = 2;
/** Labels leave the disc at least this share of its own radius. */
const SMALLEST_SHARE = 0.5;

export interface RimLabel {
  /** Clockwise from the right, as the canvas counts. */
  readonly angle: number;
  readonly width: number;
  readonly height: number;
}

/** How near the label comes to the centre when its middle is `distance` away from it. */
function clearance({ angle, width, height }: RimLabel, distance: number): number {
  return Math.hypot(
    Math.max(0, Math.abs(Math.cos(angle)) * distance - width / 2),
    Math.max(0, Math.abs(Math.sin(angle)) * distance - height / 2),
  );
}

/** The inverse: where the middle is when the label just clears a disc. */
function distanceFor({ angle, width, height }: RimLabel, reach: number): number {
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const sum = cos * width + sin * height;
  const corner = (sum + Math.sqrt(sum ** 2 - width ** 2 - height ** 2 + 4 * reach ** 2)) / 2;
  if (cos * corner < width / 2) return (reach + height / 2) / sin;
  if (sin * corner < height / 2) return (reach + width / 2) / cos;
  return corner;
}

export function smallestRadius(radius: number): number {
  return radius * SMALLEST_SHARE;
}

/** The largest radius at which the label stays inside the plot. */
export function radiusForLabel(label: RimLabel, plot: Rect, radius: number): number {
  const { angle, width, height } = label;
  if (width >= plot.w || height >= plot.h) return smallestRadius(radius);
  const farthest = Math.min(
    (plot.w - width) / 2 / Math.abs(Math.cos(angle)),
    (plot.h - height) / 2 / Math.abs(Math.sin(angle)),
  );
  return clamp(clearance(label, farthest) - GAP, smallestRadius(radius), radius);
}

/** Where the label stands by itself. */
export function placeAtRim(
  label: RimLabel,
  { cx, cy, radius }: Pick<Ring, "cx" | "cy" | "radius">,
): Rect {
  const { angle, width: w, height: h } = label;
  const distance = distanceFor(label, radius + GAP);
  return {
    x: cx + Math.cos(angle) * distance - w / 2,
    y: cy + Math.sin(angle) * distance - h / 2,
    w,
    h,
  };
}

export interface OutsidePlace {
  readonly box: Rect;
  /** Away from its slice, for another label's sake. */
  readonly isMoved: boolean;
}

export function layoutOutsideEndLabels<Label extends RimLabel>(
  labels: readonly Label[],
  ring: Ring,
  chart: Rect,
): Map<Label, OutsidePlace> {
  const { cx, cy, radius } = ring;
  const places = new Map<Label, OutsidePlace>();
  const reach = radius + GAP;
  for (const side of [-1, 1]) {
    const boxes = labels
      .filter(({ angle }) => Math.cos(angle) >= 0 === side > 0)
      .sort((one, other) => Math.sin(one.angle) - Math.sin(other.angle))
      .map((label) => {
        const box = placeAtRim(label, ring);
        return { ...box, label, wantedY: box.y };
      });
    moveApart(boxes, chart);
    for (const { label, x, y, w, h, wantedY } of boxes) {
      const isMoved = y !== wantedY;
      const nearest = clamp(cy, y, y + h) - cy;
      const rim = Math.sqrt(Math.max(0, reach ** 2 - nearest ** 2));
      const clear = side > 0 ? Math.max(x, cx + rim) : Math.min(x, cx - rim - w);
      const left = Math.max(chart.x, Math.min(isMoved ? clear : x, chart.x + chart.w - w));
      places.set(label, { box: { x: left, y, w, h }, isMoved });
    }
  }
  return places;
}

/** Pushes the boxes down until none overlap, then back up if the last ones went over the edge. */
function moveApart(boxes: { y: number; readonly h: number }[], chart: Rect): void {
  let top = chart.y;
  for (const box of boxes) {
    box.y = Math.max(box.y, top);
    top = box.y + box.h + SPACING;
  }
  let bottom = chart.y + chart.h;
  for (const box of boxes.toReversed()) {
    box.y = Math.min(box.y, bottom - box.h);
    bottom = box.y - SPACING;
  }
}
