// Labels around a disc. The middle of each lies on the ray through the middle of its
// slice, just far enough out to clear the rim. Where labels of one side would overlap
// they move apart.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import { clamp } from "../chart-units.ts";
import type { Ring } from "../radial/slices.ts";
import type { SliceLabel } from "./pie-labels.ts";

/** Between the rim and a label, in canvas units. */
const gap = 5;
/** Between two labels. */
const spacing = 2;
/** Of its own radius, that labels leave a disc at least. */
const smallestShare = 0.5;

function directionOf({ slice: { start, sweep } }: SliceLabel): [cos: number, sin: number] {
  const angle = start + sweep / 2;
  return [Math.cos(angle), Math.sin(angle)];
}

/** How near the label comes to the centre when its middle is `distance` away from it. */
function clearance(label: SliceLabel, distance: number): number {
  const [cos, sin] = directionOf(label);
  const { width, height } = label.block;
  return Math.hypot(
    Math.max(0, Math.abs(cos) * distance - width / 2),
    Math.max(0, Math.abs(sin) * distance - height / 2),
  );
}

/** The inverse: where the middle is when the label just clears a disc. */
function distanceFor(label: SliceLabel, reach: number): number {
  const [cos, sin] = directionOf(label).map(Math.abs) as [number, number];
  const { width, height } = label.block;
  const sum = cos * width + sin * height;
  const corner = (sum + Math.sqrt(sum ** 2 - width ** 2 - height ** 2 + 4 * reach ** 2)) / 2;
  if (cos * corner < width / 2) return (reach + height / 2) / sin;
  if (sin * corner < height / 2) return (reach + width / 2) / cos;
  return corner;
}

/** The largest radius at which the label stays inside the plot. */
export function radiusForLabel(label: SliceLabel, plot: Rect, radius: number): number {
  const [cos, sin] = directionOf(label);
  const { width, height } = label.block;
  const farthest = Math.min(
    (plot.w - width) / 2 / Math.abs(cos),
    (plot.h - height) / 2 / Math.abs(sin),
  );
  return clamp(clearance(label, farthest) - gap, radius * smallestShare, radius);
}

export interface OutsidePlace {
  readonly box: Rect;
  /** Away from its slice, for another label's sake. */
  readonly isMoved: boolean;
}

export function layoutOutsideEndLabels(
  labels: readonly SliceLabel[],
  { cx, cy, radius }: Ring,
  chart: Rect,
): Map<SliceLabel, OutsidePlace> {
  const places = new Map<SliceLabel, OutsidePlace>();
  const reach = radius + gap;
  for (const side of [-1, 1]) {
    const boxes = labels
      .filter((label) => directionOf(label)[0] >= 0 === side > 0)
      .map((label) => {
        const [cos, sin] = directionOf(label);
        const { width: w, height: h } = label.block;
        const distance = distanceFor(label, reach);
        const y = cy + sin * distance - h / 2;
        return { label, x: cx + cos * distance - w / 2, y, w, h, wantedY: y, sin };
      })
      .sort((one, other) => one.sin - other.sin);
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

/** From top to bottom, then back up for what went over the edge. */
function moveApart(boxes: { y: number; readonly h: number }[], chart: Rect): void {
  let top = chart.y;
  for (const box of boxes) {
    box.y = Math.max(box.y, top);
    top = box.y + box.h + spacing;
  }
  let bottom = chart.y + chart.h;
  for (const box of boxes.toReversed()) {
    box.y = Math.min(box.y, bottom - box.h);
    bottom = box.y - spacing;
  }
}
