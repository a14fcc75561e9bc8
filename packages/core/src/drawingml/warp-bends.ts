// How a shape bends the text that was laid out flat: where each part of it goes.

import type { Affine, Point } from "../canvas/affine.ts";
import { alignLineStart, type TextAlignment } from "../text/body/body-geometry.ts";
import type { Bend } from "./bent-plane.ts";
import type { Rect } from "./drawing-records.ts";
import { type MeasuredLine, measureLine } from "./measured-line.ts";
import type { WarpBand, WarpEdge, WarpPath } from "./text-warp.ts";

function pointIn(box: Rect, { x, y }: Point): Point {
  return { x: box.x + x * box.w, y: box.y + y * box.h };
}

/** Where `origin` goes to `target`, and the axes in the directions given. */
function frameAt(origin: Point, target: Point, right: Point, down: Point): Affine {
  return {
    a: right.x,
    b: right.y,
    c: down.x,
    d: down.y,
    e: target.x - right.x * origin.x - down.x * origin.y,
    f: target.y - right.y * origin.x - down.y * origin.y,
  };
}

/** A share of the text's width. Directions are read off over twice as much. */
const SMALL_STEP = 1e-3;
/** The canvas moves text that is quite level to whole pixels, which would tear slices apart. */
const LEAST_SLANT = 2e-3;

export function bendIntoBand({ top, bottom }: WarpBand, ink: Rect, box: Rect): Bend {
  const middleAt = (along: number): Point => {
    const [upper, lower] = [pointIn(box, top(along)), pointIn(box, bottom(along))];
    return { x: (upper.x + lower.x) / 2, y: (upper.y + lower.y) / 2 };
  };
  return (x) => {
    const along = (x - ink.x) / ink.w;
    const [upper, lower] = [pointIn(box, top(along)), pointIn(box, bottom(along))];
    const [before, after] = [middleAt(along - SMALL_STEP), middleAt(along + SMALL_STEP)];
    const length = 2 * SMALL_STEP * ink.w;
    const slant = (after.y - before.y) / length;
    return frameAt(
      { x, y: ink.y + ink.h / 2 },
      middleAt(along),
      { x: (after.x - before.x) / length, y: Math.abs(slant) < LEAST_SLANT ? LEAST_SLANT : slant },
      { x: (lower.x - upper.x) / ink.h, y: (lower.y - upper.y) / ink.h },
    );
  };
}

/**
 * A flat shape takes text on this share of its width. Nearer to its sides, the path is so
 * steep that letters fall off it.
 */
const LEVEL_SHARE = 0.8;

/** A few letters would fill the whole shape, and in a flat one all would be tiny. */
function largestOnPath(ink: Rect, box: Rect): number {
  const ownSize = Math.min(1, (LEVEL_SHARE * box.w) / ink.w);
  return Math.max(ownSize, box.h / 3 / ink.h);
}

/**
 * The lines of a text run beside each other: the first, or the last, upon the path itself.
 * Letters that don't grow with their shape are at most as large as they are stated.
 */
export function bendAlongPath(
  { edge, standsOnPath }: WarpPath,
  ink: Rect,
  all: Rect,
  box: Rect,
  alignment: TextAlignment | undefined,
  growsWithShape = false,
): Bend {
  const largestScale = growsWithShape ? largestOnPath(all, box) : 1;
  // Text lies inside what its path goes around. There letters are narrowest, and must not collide.
  const y = standsOnPath ? ink.y : ink.y + ink.h;
  const distance = y - (standsOnPath ? all.y + all.h : all.y);
  const roughScale = Math.min(largestScale, measurePath(edge, box, 0).length / ink.w);
  const { pointAt, length } = measurePath(edge, box, distance * roughScale);
  const scale = Math.min(largestScale, length / ink.w);
  const start = alignLineStart(alignment, 0, length, scale * ink.w);
  // Over less than a step of the path, its direction would change by jumps.
  const reach = length / PATH_STEPS;
  return (x) => {
    const at = start + scale * (x - ink.x);
    const [before, after] = [pointAt(at - reach), pointAt(at + reach)];
    const angle = Math.atan2(after.y - before.y, after.x - before.x);
    const [cos, sin] = [scale * Math.cos(angle), scale * Math.sin(angle)];
    return frameAt({ x, y }, pointAt(at), { x: cos, y: sin }, { x: -sin, y: cos });
  };
}

const PATH_STEPS = 256;

/**
 * The line that runs below the path at a distance, as text has it below. Where the path is bent
 * more than that leaves room for, the line would turn back, and letters on it upside down.
 */
function measurePath(edge: WarpEdge, box: Rect, distance: number): MeasuredLine {
  const steps = Array.from({ length: PATH_STEPS + 1 }, (_, index) => {
    const along = index / PATH_STEPS;
    const [before, point, after] = [along - SMALL_STEP, along, along + SMALL_STEP].map((at) =>
      pointIn(box, edge(at)),
    );
    const [dx, dy] = [after!.x - before!.x, after!.y - before!.y];
    const share = distance / (Math.hypot(dx, dy) || 1);
    return { x: point!.x - dy * share, y: point!.y + dx * share, dx, dy };
  });
  const onward = steps.filter(({ dx, dy }, index) => {
    const [from, to] = [steps[Math.max(0, index - 1)]!, steps[Math.min(PATH_STEPS, index + 1)]!];
    return (to.x - from.x) * dx + (to.y - from.y) * dy > 0;
  });
  return measureLine(onward.length > 1 ? onward : steps);
}
