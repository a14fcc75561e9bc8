// Solid bodies, painted face by face. Corners run around a face against the clock for whoever
// sees it from outside; a face that shows them the other way round is turned away.

import type { Context2d } from "../../canvas/context-2d.ts";
import type { Fill } from "../../drawingml/drawing-records.ts";
import { boundsOf } from "../../drawingml/rect-bounds.ts";
import type { Point } from "../classic/cartesian/plot-space.ts";
import type { ChartSurface } from "../classic/chart-painting.ts";
import { fillArea } from "../classic/styles/area-fill.ts";
import type { BoxView } from "./box-view.ts";

export type FaceSide = "front" | "side" | "top" | "below";

/** The light comes from above. */
const shades: Readonly<Record<FaceSide, string | undefined>> = {
  front: undefined,
  side: "rgba(0, 0, 0, 0.25)",
  top: "rgba(255, 255, 255, 0.25)",
  below: "rgba(0, 0, 0, 0.4)",
};

export function isFacing(corners: readonly Point[]): boolean {
  let area = 0;
  for (const [index, { x, y }] of corners.entries()) {
    const next = corners[(index + 1) % corners.length]!;
    area += x * next.y - next.x * y;
  }
  return area < 0;
}

export function traceFace(context: Context2d, corners: readonly Point[]): void {
  context.beginPath();
  for (const { x, y } of corners) context.lineTo(x, y);
  context.closePath();
}

export function paintFace(
  surface: ChartSurface,
  corners: readonly Point[],
  fill: Fill,
  side: FaceSide,
  /** The corners between which a picture is stretched. */
  pictured = corners,
): void {
  // What has no colour has no shade, either.
  if (fill.fillType === "none") return;
  const { context } = surface;
  const trace = () => traceFace(context, corners);
  fillArea(surface, fill, boundsOf(pictured), trace);
  const shade = shades[side];
  if (!shade) return;
  context.fillStyle = shade;
  trace();
  context.fill();
}

export interface Cuboid {
  readonly x: readonly [number, number];
  readonly y: readonly [number, number];
  readonly z: readonly [number, number];
}

type Corner = readonly [x: 0 | 1, y: 0 | 1, z: 0 | 1];

const cuboidFaces: readonly (readonly [FaceSide, readonly Corner[]])[] = [
  [
    "below",
    [
      [0, 0, 1],
      [1, 0, 1],
      [1, 0, 0],
      [0, 0, 0],
    ],
  ],
  [
    "front",
    [
      [1, 0, 1],
      [0, 0, 1],
      [0, 1, 1],
      [1, 1, 1],
    ],
  ],
  [
    "side",
    [
      [0, 0, 1],
      [0, 0, 0],
      [0, 1, 0],
      [0, 1, 1],
    ],
  ],
  [
    "side",
    [
      [1, 0, 0],
      [1, 0, 1],
      [1, 1, 1],
      [1, 1, 0],
    ],
  ],
  [
    "top",
    [
      [0, 1, 0],
      [1, 1, 0],
      [1, 1, 1],
      [0, 1, 1],
    ],
  ],
  [
    "front",
    [
      [0, 0, 0],
      [1, 0, 0],
      [1, 1, 0],
      [0, 1, 0],
    ],
  ],
];

export function paintCuboid(
  surface: ChartSurface,
  { project }: BoxView,
  cuboid: Cuboid,
  fill: Fill,
  /** The larger one that a picture covers, where only a part of it is seen. */
  pictured = cuboid,
): void {
  for (const [side, corners] of cuboidFaces) {
    const faceOf = ({ x, y, z }: Cuboid) =>
      corners.map(([right, up, back]) => project(x[right], y[up], z[back]));
    const face = faceOf(cuboid);
    if (isFacing(face)) paintFace(surface, face, fill, side, faceOf(pictured));
  }
}
