// The outline of a shape that holds text is where the text runs: along a single line, or
// between an upper and a lower one.

import type { Point } from "@orvane/core/canvas/affine";
import { flattenCustomPath } from "@orvane/core/drawingml/custom-geometry";
import { measureLine } from "@orvane/core/drawingml/measured-line";
import type { TextWarp, WarpEdge } from "@orvane/core/drawingml/text-warp";
import type { ShapeRun } from "@orvane/core/models/word-drawings";

/** A line counts as level if it rises by no more than this share of the shape. Nobody sees less. */
const LEVEL_WITHIN = 0.002;

/** Nothing for text that fills the frame as it is. */
export function textPathWarp({
  subpaths = [],
  textPath,
}: Pick<ShapeRun, "subpaths" | "textPath">): TextWarp | undefined {
  const edgeOf = (line: readonly Point[]): WarpEdge => {
    // Letters may be as wide on a slope as anywhere.
    const { length, pointAt } = measureLine(line, textPath?.xScale ? Math.abs : undefined);
    return (along) => pointAt(along * length);
  };
  // Shapes whose formulas are missing have lines without any length.
  const lines = subpaths.flatMap(flattenCustomPath).filter(hasLength);
  const [upper, lower] = lines;
  if (!upper) return undefined;
  if (!lower) {
    return { kind: "paths", paths: [{ edge: edgeOf(upper), standsOnPath: !isClockwise(upper) }] };
  }
  const isPlain = isLevel(upper, 0) && isLevel(lower, 1);
  if (isPlain) return undefined;
  return { kind: "bands", bands: [{ top: edgeOf(upper), bottom: edgeOf(lower) }] };
}

function hasLength([first, ...others]: readonly Point[]): boolean {
  return others.some(({ x, y }) => x !== first?.x || y !== first.y);
}

function isLevel(line: readonly Point[], at: number): boolean {
  const [first, last] = [line[0]!, line.at(-1)!];
  return (
    line.every(({ y }) => Math.abs(y - at) < LEVEL_WITHIN) &&
    Math.abs(first.x) < LEVEL_WITHIN &&
    Math.abs(last.x - 1) < LEVEL_WITHIN
  );
}

/** Text stays inside what its line goes around. */
function isClockwise(line: readonly Point[]): boolean {
  const area = line.reduce((sum, { x, y }, index) => {
    const next = line[(index + 1) % line.length]!;
    return sum + x * next.y - next.x * y;
  }, 0);
  return area > LEVEL_WITHIN;
}
