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
  /** How far its slice is pulled out, as a share of the radius. */
  readonly pulled?: number;
}

/** The distance from the middle of the disc at which the label may begin. */
function reachOf({ pulled = 0 }: RimLabel, radius: number): number {
  return radius * (1 + pulled) + GAP;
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
  // No corner touches the disc where the label is longer than that.
  const square = Math.max(0, sum ** 2 - width ** 2 - height ** 2 + 4 * reach ** 2);
  const corner = (sum + Math.sqrt(square)) / 2;
  if (cos * corner < width / 2) return (reach + height / 2) / sin;
  if (sin * corner < height / 2) return (reach + width / 2) / cos;
  return corner;
}

export function smallestRadius(radius: number): number {
  return radius * SMALLEST_SHARE;
}

/** The largest radius at which the label stays inside the plot. */
export function radiusForLabel(label: RimLabel, plot: Rect, radius: number): number {
  const { angle, width, height, pulled = 0 } = label;
  if (width >= plot.w || height >= plot.h) return smallestRadius(radius);
  const farthest = Math.min(
    (plot.w - width) / 2 / Math.abs(Math.cos(angle)),
    (plot.h - height) / 2 / Math.abs(Math.sin(angle)),
  );
  const wanted = (clearance(label, farthest) - GAP) / (1 + pulled);
  return clamp(wanted, smallestRadius(radius), radius);
}

/** Where the label stands by itself. */
export function placeAtRim(
  label: RimLabel,
  { cx, cy, radius }: Pick<Ring, "cx" | "cy" | "radius">,
): Rect {
  const { angle, width: w, height: h } = label;
  const distance = distanceFor(label, reachOf(label, radius));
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
  /** How much of the label lies on the disc, because the room beside that is too narrow. */
  readonly covering: number;
}

export function layoutOutsideEndLabels<Label extends RimLabel>(
  labels: readonly Label[],
  ring: Ring,
  room: Rect,
): Map<Label, OutsidePlace> {
  const { cx, cy, radius } = ring;
  const places = new Map<Label, OutsidePlace>();
  for (const side of [-1, 1]) {
    const boxes = labels
      .filter(({ angle }) => Math.cos(angle) >= 0 === side > 0)
      .sort((one, other) => Math.sin(one.angle) - Math.sin(other.angle))
      .map((label) => {
        const box = placeAtRim(label, ring);
        return { ...box, label, wantedY: box.y };
      });
    moveApart(boxes, room);
    for (const { label, x, y, w, h, wantedY } of boxes) {
      const isMoved = y !== wantedY;
      const nearest = clamp(cy, y, y + h) - cy;
      const rim = Math.sqrt(Math.max(0, reachOf(label, radius) ** 2 - nearest ** 2));
      const clear = side > 0 ? Math.max(x, cx + rim) : Math.min(x, cx - rim - w);
      const left = Math.max(room.x, Math.min(isMoved ? clear : x, room.x + room.w - w));
      const covering = isMoved ? Math.abs(clear - left) : 0;
      places.set(label, { box: { x: left, y, w, h }, isMoved, covering });
    }
  }
  return places;
}

interface SideBox {
  y: number;
  readonly h: number;
}

/** Boxes that touch and move as one. */
interface Pile {
  readonly boxes: SideBox[];
  y: number;
  h: number;
}

/**
 * Moves the boxes apart, each as little as it can: those of a pile stand around the middle of
 * where they wanted to be. Where they have no room below each other they overlap, all alike.
 */
function moveApart(boxes: readonly SideBox[], room: Rect): void {
  const needed = boxes.reduce((sum, { h }) => sum + h + SPACING, -SPACING);
  if (needed > room.h) {
    for (const [index, box] of boxes.entries()) {
      box.y = room.y + (index / Math.max(1, boxes.length - 1)) * (room.h - box.h);
    }
    return;
  }
  const piles: Pile[] = [];
  for (const box of boxes) {
    let pile: Pile = { boxes: [box], y: box.y, h: box.h + SPACING };
    for (let above = piles.at(-1); above && above.y + above.h > pile.y; above = piles.at(-1)) {
      const [count, added] = [above.boxes.length, pile.boxes.length];
      const y = (above.y * count + (pile.y - above.h) * added) / (count + added);
      above.boxes.push(...pile.boxes);
      pile = { boxes: above.boxes, y, h: above.h + pile.h };
      piles.pop();
    }
    piles.push(pile);
  }
  for (const pile of piles) stack(pile.boxes, pile.y);
  let bottom = room.y + room.h;
  for (const box of boxes.toReversed()) {
    box.y = Math.min(box.y, bottom - box.h);
    bottom = box.y - SPACING;
  }
  let top = room.y;
  for (const box of boxes) {
    box.y = Math.max(box.y, top);
    top = box.y + box.h + SPACING;
  }
}

function stack(boxes: readonly SideBox[], start: number): void {
  let top = start;
  for (const box of boxes) {
    box.y = top;
    top += box.h + SPACING;
  }
}
