/*
 * Strokes one outline beyond the limit of 5000 operations on a recording context, and checks that
 * its pieces together cover every segment.
 */
import { expect, test } from "vitest";
import type { Context2d } from "../canvas/context-2d.ts";
import { strokePath } from "./long-strokes.ts";
import type { RetainedOp } from "./retained-path.ts";

test("a closed outline of very many points is drawn whole, in pieces", () => {
  const corners = 12_000;
  const path: RetainedOp[] = Array.from({ length: corners }, (_, x) => ({
    op: x === 0 ? "moveTo" : "lineTo",
    args: [x, 0],
  }));
  const strokes: string[][] = [];
  let traced: string[] = [];
  let at = Number.NaN;
  const lineTo = (x: number) => {
    traced.push(`${at}-${x}`);
    at = x;
  };
  const context = {
    beginPath: () => (traced = []),
    moveTo: (x: number) => (at = x),
    lineTo,
    // Closing a cut piece would lead to its own start; NaN makes such a segment match none that is
    // expected.
    closePath: () => lineTo(Number.NaN),
    stroke: () => strokes.push(traced),
  };
  strokePath(context as unknown as Context2d, [...path, { op: "closePath", args: [] }], 0, 0);
  const segments = path.map((_, x) => `${x}-${(x + 1) % corners}`);
  // Neighbouring pieces share a segment, so duplicates are dropped before comparing.
  expect([...new Set(strokes.flat())].sort()).toEqual(segments.sort());
  expect(strokes.length).toBeGreaterThan(2);
});
