// Cylinders, cones and pyramids: two rings across the value axis and what lies between them.
// Corners run around a ring as they do around the top of a cuboid.

import type { Fill } from "../../drawingml/drawing-records.ts";
import type { Point } from "../classic/cartesian/plot-space.ts";
import type { ChartSurface } from "../classic/chart-painting.ts";
import type { BoxView } from "./box-view.ts";
import { type Cuboid, isFacing, paintFace, traceFace } from "./solids.ts";

export interface TaperedSolid {
  /** The room that it would fill as a cuboid. */
  readonly room: Cuboid;
  readonly isHorizontal: boolean;
  readonly isRound: boolean;
  /**
   * How much of the room's breadth the solid fills, at the lower and at the upper end of
   * its values.
   */
  readonly breadths: readonly [number, number];
}

const ROUND_CORNERS = 36;
const rimShade = "rgba(0, 0, 0, 0.35)";

export function paintTaperedSolid(
  surface: ChartSurface,
  { project }: BoxView,
  { room, isHorizontal, isRound, breadths }: TaperedSolid,
  fill: Fill,
): void {
  const [along, across] = isHorizontal ? [room.x, room.y] : [room.y, room.x];
  const outline = isRound ? circle : square;
  const ring = (end: 0 | 1): Point[] =>
    (isHorizontal ? outline.toReversed() : outline).map(([side, back]) => {
      const breadth = breadths[end];
      const place = between(across, 0.5 + side * breadth);
      const depth = between(room.z, 0.5 + back * breadth);
      return isHorizontal ? project(along[end], place, depth) : project(place, along[end], depth);
    });
  const [low, high] = [ring(0), ring(1)];
  if (isRound) paintMantle(surface, low, high, fill);
  else {
    for (const [at, corner] of low.entries()) {
      const next = (at + 1) % low.length;
      const face = [corner, low[next]!, high[next]!, high[at]!];
      if (isFacing(face)) paintFace(surface, face, fill, at % 2 === 0 ? "front" : "side");
    }
  }
  const ends = isHorizontal ? (["side", "side"] as const) : (["below", "top"] as const);
  const caps = [low.toReversed(), high];
  for (const [end, cap] of caps.entries()) {
    if (breadths[end]! > 0 && isFacing(cap)) paintFace(surface, cap, fill, ends[end]!);
  }
}

type RingPlace = readonly [side: number, back: number];

const square: readonly RingPlace[] = [
  [-0.5, -0.5],
  [0.5, -0.5],
  [0.5, 0.5],
  [-0.5, 0.5],
];

const circle: readonly RingPlace[] = Array.from({ length: ROUND_CORNERS }, (_, at) => {
  const angle = (2 * Math.PI * at) / ROUND_CORNERS;
  return [Math.cos(angle) / 2, Math.sin(angle) / 2];
});

function between([from, to]: readonly [number, number], share: number): number {
  return from + (to - from) * share;
}

/** Fills the mantle in one piece, since strips side by side would show their seams. */
function paintMantle(
  surface: ChartSurface,
  low: readonly Point[],
  high: readonly Point[],
  fill: Fill,
): void {
  const count = low.length;
  const isSeen = low.map((corner, at) => {
    const next = (at + 1) % count;
    return isFacing([corner, low[next]!, high[next]!, high[at]!]);
  });
  const seen = isSeen.filter(Boolean).length;
  if (seen === 0) return;
  const first = Math.max(
    0,
    isSeen.findIndex((here, at) => here && !isSeen[(at + count - 1) % count]),
  );
  const places = Array.from({ length: seen + 1 }, (_, step) => (first + step) % count);
  const lowArc = places.map((at) => low[at]!);
  const highArc = places.map((at) => high[at]!);
  const mantle = [...lowArc, ...highArc.toReversed()];
  paintFace(surface, mantle, fill, "front");
  if (seen === count) return;
  shadeRims(surface, lowArc, highArc);
  traceFace(surface.context, mantle);
  surface.context.fill();
}

/** Darker towards both rims, and alike along the whole body. */
function shadeRims(
  { context }: ChartSurface,
  lowArc: readonly Point[],
  highArc: readonly Point[],
): void {
  const chords = [lowArc, highArc].map((arc) => [arc[0]!, arc.at(-1)!] as const);
  const [lower, upper] = chords.map(([one, other]) => ({
    x: (one.x + other.x) / 2,
    y: (one.y + other.y) / 2,
  }));
  const [axisX, axisY] = [upper!.x - lower!.x, upper!.y - lower!.y];
  // The broader end tells how far the rims lie apart.
  const [from, to] = chords.sort((one, other) => lengthOf(other) - lengthOf(one))[0]!;
  const [x, y] = [to.x - from.x, to.y - from.y];
  const along = (x * axisX + y * axisY) / (axisX ** 2 + axisY ** 2 || 1);
  const [endX, endY] = [to.x - along * axisX, to.y - along * axisY];
  const shade = context.createLinearGradient(from.x, from.y, endX, endY);
  shade.addColorStop(0, rimShade);
  shade.addColorStop(0.4, "rgba(0, 0, 0, 0)");
  shade.addColorStop(1, rimShade);
  context.fillStyle = shade;
}

function lengthOf([one, other]: readonly [Point, Point]): number {
  return Math.hypot(one.x - other.x, one.y - other.y);
}
