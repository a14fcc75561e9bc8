/*
 * Tests two ways of finding out where a path lies. The first part records a path and asks
 * opsEnclosureBox for the box around its stroke under a transform. The second lets a drawing
 * routine run through captureDrawnOutline, which returns the outline as polygons and must leave
 * the real context untouched.
 */
import { expect, test, vi } from "vitest";
import { identity, scaling } from "../canvas/affine.ts";
import type { Context2d } from "../canvas/context-2d.ts";
import { captureDrawnOutline } from "./captured-outline.ts";
import { opsEnclosureBox } from "./enclosure-box.ts";
import { type PathSink, RetainedPathRecorder } from "./retained-path.ts";
import { noLine, type ResolvedStroke } from "./stroke.ts";

function box(
  draw: (sink: PathSink) => void,
  stroke: Partial<ResolvedStroke>,
  transform = identity,
) {
  const recorder = new RetainedPathRecorder();
  draw(recorder.sink);
  const found = opsEnclosureBox(recorder.commands, transform, { ...noLine, ...stroke });
  // Gives left, top, right and bottom, so that the expected margins can be read off each side.
  return found && [found.x, found.y, found.x + found.w, found.y + found.h];
}

const dot = (sink: PathSink) => {
  sink.moveTo(5, 5);
  sink.lineTo(5, 5);
};
const curve = (sink: PathSink) => {
  sink.moveTo(0, 0);
  sink.bezierCurveTo(0, 100, 100, 100, 100, 0);
};
const square = (sink: PathSink) => sink.rect(0, 0, 100, 100);
/**
 * The corner of a square cap lies half the line's width times the root of 2 from the line's end,
 * about 7.07 here.
 */
const corner = 5 * Math.SQRT2;

// The plain curve itself rises only to 75, yet its box goes to 105, because the control points at
// 100 count. Under the stretch, half the width of 5 becomes 10 across but stays 5 down.
test.each<[string, Parameters<typeof box>, number[] | undefined]>([
  ["a round dot", [dot, { lineWidth: 10, lineCap: "round" }], [0, 0, 10, 10]],
  ["a dot without caps", [dot, { lineWidth: 10 }], undefined],
  ["a square with sharp corners", [square, { lineWidth: 10 }], [-5, -5, 105, 105]],
  ["a curve with its control points", [curve, { lineWidth: 10 }], [-5, -5, 105, 105]],
  [
    "a curve in square dashes",
    [curve, { lineWidth: 10, lineCap: "square", dash: [1, 1] }],
    [-corner, -corner, 100 + corner, 100 + corner],
  ],
  [
    "a stretched stroke",
    [square, { lineWidth: 10, lineJoin: "round" }, scaling(2, 1)],
    [-10, -5, 210, 105],
  ],
])("%s", (_name, args, expected) => {
  const found = box(...args);
  if (!expected) expect(found).toBeUndefined();
  else for (const [at, side] of expected.entries()) expect(found?.[at]).toBeCloseTo(side, 9);
});

test("boxes refuse what has no place on the device", () => {
  expect(() => box(square, {}, scaling(0, 1))).toThrow("Invalid path enclosure transform");
  // 100 * 1e307 is more than a double can hold, so the far side becomes infinite.
  expect(() => box(square, {}, scaling(1e307, 1))).toThrow("Non-finite path enclosure");
});

const fill = vi.fn();
/** The stand-in reads through to the context, but never calls it. */
const context = { lineWidth: 3, fill: fill as () => void } as Context2d;
const rect = { x: 0, y: 0, w: 40, h: 40 };

test("a routine's last path comes back as polygons, and the context stays as it was", () => {
  const outline = captureDrawnOutline(
    (standIn, x, y, w, h) => {
      standIn.lineWidth = 9;
      // Dropped by beginPath, so it must not show up among the polygons.
      standIn.rect(0, 0, 1, 1);
      standIn.beginPath();
      standIn.save();
      standIn.translate(x + 10, y);
      // Points are transformed as they are added: x = 5 lands on 10 + 2 * 5 = 20, and restoring
      // before closePath does not move them.
      standIn.scale(2, 1);
      standIn.moveTo(0, 0);
      standIn.lineTo(5, 0);
      standIn.lineTo(10, 0);
      standIn.lineTo(10, h);
      standIn.restore();
      standIn.closePath();
      standIn.fill();
      // Filling does not end a path, so this box joins the triangle as a second polygon.
      standIn.rect(0, 0, w, h);
    },
    context,
    rect,
  );
  // The point at 20, 0 is gone, as it lies straight between its neighbours.
  expect(outline).toEqual([
    [
      [10, 0],
      [30, 0],
      [30, 40],
    ],
    [
      [0, 0],
      [40, 0],
      [40, 40],
      [0, 40],
    ],
  ]);
  expect(context.lineWidth).toBe(3);
  expect(fill).not.toHaveBeenCalled();
});

// Two radii of 50 do not fit a side of 40, so they shrink to 20 and the corners meet in a circle
// around 20, 20.
test("corners too round for their rectangle make a circle, as they are painted", () => {
  const [circle] = captureDrawnOutline(
    (standIn) => standIn.roundRect(0, 0, 40, 40, 50),
    context,
    rect,
  );
  expect(circle?.length).toBeGreaterThanOrEqual(64);
  for (const [x, y] of circle ?? []) expect(Math.hypot(x - 20, y - 20)).toBeCloseTo(20, 9);
});
