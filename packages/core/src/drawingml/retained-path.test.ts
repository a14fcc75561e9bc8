/*
 * Checks that recorded paths survive their round trip and that open ends are trimmed at the right
 * place. Drawings are written as functions on a sink, so the same one can be recorded, replayed or
 * drawn elsewhere and the operation lists compared. Malformed lists are written by hand instead,
 * since the recorder would not produce them. The trimming cases compare rounded texts.
 */
import { expect, test, vi } from "vitest";
import {
  checkRetainedPathOps,
  type PathSink,
  type RetainedOp,
  type RetainedPath,
  RetainedPathRecorder,
  replayRetainedPath,
} from "./retained-path.ts";
import { trimPathEnds } from "./trim-path.ts";

function record(draw: (sink: PathSink) => void): RetainedPath {
  const recorder = new RetainedPathRecorder();
  draw(recorder.sink);
  return recorder.commands;
}

test("what is recorded passes the check at the same price, and replays to the same path elsewhere", () => {
  // Uses every method of the sink at least once, and roundRect with both kinds of radii. The
  // offset goes into positions only, not into sizes, radii or angles, just as replaying does it.
  const draw = (sink: PathSink, dx = 0, dy = 0) => {
    sink.moveTo(dx, dy);
    sink.lineTo(dx + 1, dy);
    sink.quadraticCurveTo(dx + 1, dy + 1, dx + 2, dy);
    sink.bezierCurveTo(dx, dy, dx + 1, dy + 1, dx + 2, dy + 2);
    sink.closePath();
    sink.rect(dx, dy, 3, 4);
    sink.roundRect(dx, dy, 3, 4, 1);
    sink.roundRect(dx, dy, 3, 4, [
      { x: 1, y: 2 },
      { x: 2, y: 1 },
    ]);
    sink.arc(dx, dy, 5, 0, 1, true);
    sink.ellipse(dx, dy, 5, 6, 0.5, 0, 1);
  };
  const recording = vi.fn();
  const recorder = new RetainedPathRecorder(recording);
  draw(recorder.sink);
  const checking = vi.fn();
  checkRetainedPathOps(recorder.commands, checking);
  // Compares the whole lists of calls, so the order counts as well as the sum: moveTo costs 3,
  // closePath 1.
  expect(checking.mock.calls).toEqual(recording.mock.calls);
  expect(record((sink) => replayRetainedPath(sink, recorder.commands, 5, 7))).toEqual(
    record((sink) => draw(sink, 5, 7)),
  );
});

test("a path that cannot be drawn is refused after its price is paid", () => {
  const charge = vi.fn();
  const { sink } = new RetainedPathRecorder(charge);
  expect(() => sink.arc(0, 0, -1, 0, 1)).toThrow("Negative resolved DrawingML ellipse radius");
  // One for the operation and six for its arguments: the direction left out above is recorded as 0
  // and paid for as well.
  expect(charge).toHaveBeenCalledWith(7);
  expect(() => sink.lineTo(Number.NaN, 0)).toThrow("Non-finite resolved DrawingML path");
});

// The first roundRect announces pairs but brings a single number; the second announces one radius
// and brings two.
test.each<[string, unknown]>([
  ["Invalid retained geometry path", {}],
  ["Invalid retained geometry arguments", [{ op: "closePath" }]],
  ["Non-finite retained geometry path", [{ op: "lineTo", args: [0, Infinity] }]],
  ["Invalid retained round rectangle", [{ op: "roundRect", args: [0, 0, 9, 9, 1, 4] }]],
  ["Invalid retained round rectangle", [{ op: "roundRect", args: [0, 0, 9, 9, 0, 4, 4] }]],
  ["Invalid retained geometry operation", [{ op: "lineTo", args: [0, 0, 0] }]],
  ["Invalid retained geometry operation", [{ op: "fill", args: [] }]],
  ["Invalid retained ellipse", [{ op: "arc", args: [0, 0, 1, 0, 1, 2] }]],
  ["Invalid retained ellipse", [{ op: "ellipse", args: [0, 0, 1, -1, 0, 0, 1, 0] }]],
])("%s: %j", (message, operations) => {
  expect(() => checkRetainedPathOps(operations)).toThrow(new RangeError(message));
});

/** The operations as texts of rounded numbers. */
function texts(operations: readonly RetainedOp[]): string[] {
  // Six decimals hide rounding errors of the curve arithmetic; half of pi reads 1.570796.
  return operations.map(({ op, args }) =>
    [op, ...args.map((value) => Number(value.toFixed(6)) + 0)].join(" "),
  );
}

// The two numbers are the distances to cut at the start and at the end. Cutting 10 and 20 from a
// line of 100 leaves 10 to 80.
test.each<[string, (sink: PathSink) => void, number, number, string[]]>([
  [
    "a straight line stops at its arrowheads",
    (sink) => {
      sink.moveTo(0, 0);
      sink.lineTo(100, 0);
    },
    10,
    20,
    ["moveTo 10 0", "lineTo 80 0"],
  ],
  [
    "whole segments go when the distance is longer",
    (sink) => {
      sink.moveTo(0, 0);
      sink.lineTo(4, 0);
      sink.lineTo(100, 0);
      // The tail distance is measured straight from the end, not along the path. From (100, 3) to
      // (96, 0) it is 4 across and 3 up, which makes 5.
      sink.lineTo(100, 3);
    },
    10,
    5,
    ["moveTo 10 0", "lineTo 96 0"],
  ],
  [
    "a line shorter than its arrowhead vanishes",
    (sink) => {
      sink.moveTo(0, 0);
      sink.lineTo(5, 0);
    },
    10,
    0,
    [],
  ],
  [
    "an arc is cut where its chord is long enough",
    (sink) => {
      sink.moveTo(10, 0);
      // A quarter of the way round, (0, 10) is 10 times the root of 2 from the start (10, 0), so
      // the arc now begins at half of pi.
      sink.arc(0, 0, 10, 0, Math.PI);
    },
    Math.SQRT2 * 10,
    0,
    ["moveTo 0 10", "arc 0 0 10 1.570796 3.141593 0"],
  ],
  [
    "a curve keeps its course",
    (sink) => {
      sink.moveTo(0, 0);
      // With the control point midway, x runs evenly, so 25 is reached at a quarter. The new
      // control point lies a quarter of the way from 50 to 100, at 62.5.
      sink.quadraticCurveTo(50, 0, 100, 0);
    },
    25,
    0,
    ["moveTo 25 0", "quadraticCurveTo 62.5 0 100 0"],
  ],
  [
    "a closed path has no ends",
    (sink) => {
      sink.moveTo(0, 0);
      sink.lineTo(10, 0);
      sink.lineTo(0, 10);
      sink.closePath();
    },
    3,
    3,
    ["moveTo 0 0", "lineTo 10 0", "lineTo 0 10", "closePath"],
  ],
])("%s", (_name, draw, head, tail, trimmed) => {
  expect(texts(trimPathEnds(record(draw), head, tail))).toEqual(trimmed);
});
