/*
 * Holds the sizes of line ends to worked numbers. The built path, the bounds and the inset are
 * worked out by separate functions from the same measures, so the tests compare them for one end
 * at a time. The last tests turn to lineEndTrims, which tells whether a line's shape is stroked
 * anew to make room for its ends.
 */
import { expect, test } from "vitest";
import { lineEndTrims } from "./connector-restroke.ts";
import type { LineEnd } from "./drawing-records.ts";
import { lineEndBounds, lineEndExtent, lineEndGeometry, lineEndInset } from "./line-ends.ts";

/** The farthest points of what is painted, sharp corners of a stroke included. */
function inkOf(end: LineEnd, width: number, scale: number) {
  const geometry = lineEndGeometry(end, { width }, scale, 1);
  if (!geometry) return undefined;
  // Only straight segments are read back, so this suits triangles, stealth heads and open arrows,
  // but not ovals.
  const points = geometry.path.flatMap(({ op, args }) =>
    op === "moveTo" || op === "lineTo" ? [{ x: args[0], y: args[1] }] : [],
  );
  return {
    left: Math.min(...points.map(({ x }) => x)),
    right: Math.max(...points.map(({ x }) => x)),
    top: Math.min(...points.map(({ y }) => y)),
    stroke: geometry.stroke,
  };
}

// Sizes are multiples of the width, which counts as 2 at least. The first row has 5 * 4 = 20 for
// the length, 3 * 4 / 2 = 6 for half the width, and an inset of 20 - 4 / 2 = 18, so the line runs
// 2 units into the head. In the third, width 1 counts as 2 and is scaled to 6, hence 30, 9 and 27.
test.each<
  [
    string,
    LineEnd,
    width: number,
    scale: number,
    [length: number, halfWidth: number, inset: number],
  ]
>([
  ["grows with its line", { type: "triangle", len: "lg" }, 4, 1, [20, 6, 18]],
  ["is sized for 2 points on a thinner line", { type: "triangle", len: "lg" }, 1, 1, [10, 3, 9]],
  ["is as large as the device makes it", { type: "triangle", len: "lg" }, 1, 3, [30, 9, 27]],
  ["lets the line run into its notch", { type: "stealth", w: "sm" }, 2, 1, [6, 2, 4]],
])("an arrowhead %s", (_name, end, width, scale, [length, halfWidth, inset]) => {
  expect(inkOf(end, width, scale)).toMatchObject({ left: -length, right: 0, top: -halfWidth });
  expect(lineEndInset(end, { width }, scale, 1)).toBe(inset);
  expect(lineEndBounds(end, { width }, scale, 1)).toEqual({ x0: -length, x1: 0, halfY: halfWidth });
});

test("an open arrow's sharp corner ends at the tip", () => {
  const end: LineEnd = { type: "arrow" };
  const ink = inkOf(end, 2, 1);
  // The outer edges of two lines that meet under half the angle a lie 1 / sin a apart.
  const setback = Math.hypot(6, 3.5) / 3.5;
  // The path holds the middle of the stroke, so its corner stays about 1.98 behind the tip.
  expect(ink?.right).toBeCloseTo(-setback);
  expect(ink?.left).toBeCloseTo(-setback - 6);
  expect(ink?.stroke).toMatchObject({ lineWidth: 2, lineCap: "round", lineJoin: "miter" });
  expect(lineEndInset(end, { width: 2 }, 1, 1)).toBeCloseTo(setback);
});

test("ends that stand on their tip reach to all sides, and none reaches nowhere", () => {
  // Half the length is 5 * 2 / 2 = 5 and half the width 3 * 2 / 2 = 3; the extent is the corner of
  // that box.
  expect(lineEndExtent({ type: "oval", len: "lg" }, { width: 2 }, 1, 1)).toBe(Math.hypot(5, 3));
  expect(lineEndExtent({ type: "none" }, { width: 2 }, 1, 1)).toBe(0);
  expect(lineEndGeometry({ type: "none" }, { width: 2 }, 1, 1)).toBeUndefined();
});

test.each<[name: string, tail: LineEnd, restroke: string | undefined]>([
  ["bentConnector3", { type: "none" }, undefined],
  ["accentBorderCallout2", { type: "oval" }, "vertices"],
  ["curvedConnector3", { type: "stealth" }, "curve"],
  ["curvedConnector3", { type: "oval" }, undefined],
  ["arc", { type: "triangle" }, "curve"],
  ["rightBrace", { type: "triangle" }, "curve"],
])("%s with the tail %j is stroked anew: %s", (name, tailEnd, restroke) => {
  // Undefined here means either no trims or trims without a restroke; the next test asks for no
  // trims at all.
  expect(lineEndTrims(name, { width: 1, tailEnd }, 1, 1)?.restroke).toBe(restroke);
});

test("a shape that is no line keeps its outline", () => {
  expect(lineEndTrims("rect", { width: 1, tailEnd: { type: "arrow" } }, 1, 1)).toBeUndefined();
});
