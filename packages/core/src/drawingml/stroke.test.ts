/*
 * Checks how a line and a scale resolve to a stroke, and which inputs are refused. Two tables feed
 * one assertion each: the first compares resolved fields, the second expects a RangeError with a
 * given message.
 */
import { expect, test } from "vitest";
import { noLine, resolveStroke } from "./stroke.ts";

test.each<[string, Parameters<typeof resolveStroke>, object]>([
  ["no line", [undefined, 2], noLine],
  ["a line without width is a hairline", [{ width: 0 }, 1], { lineWidth: 0.5 }],
  ["a line at no scale is a hairline", [{ width: 3 }, 0], { lineWidth: 0.5, miterLimit: 10 }],
  [
    "dashes grow with the line",
    [{ width: 3, dashStyle: "dashDot" }, 2],
    { lineWidth: 6, dash: [24, 18, 6, 18], lineCap: "butt" },
  ],
  [
    "an empty dash of its own is solid",
    [{ width: 1, dashStyle: "dot", customDash: [] }, 1],
    { dash: [] },
  ],
  [
    "dots without length show as squares",
    [{ width: 2, customDash: [0, 2] }, 1],
    { lineCap: "square" },
  ],
  [
    "gaps without length change no caps",
    [{ width: 2, customDash: [4, 0] }, 1],
    { lineCap: "butt" },
  ],
  [
    "round dots stay round",
    [{ width: 2, customDash: [0, 2], lineCap: "round" }, 1],
    { lineCap: "round", dash: [0, 4] },
  ],
  [
    "round ends are part of their dashes",
    [{ width: 2, dashStyle: "sysDashDot", lineCap: "round" }, 1],
    { dash: [4, 4, 0, 4] },
  ],
])("%s", (_name, [line, scale], expected) => {
  // Only the fields that a row names are compared. In the dashDot row, width 3 at scale 2 gives 6,
  // and the dashes are 4, 3, 1 and 3 times that.
  expect(resolveStroke(line, scale)).toMatchObject(expected);
});

// The scale is checked even when there is no line. In the last row both inputs are finite, but
// their product overflows to Infinity, so the check of the resolved values refuses it.
test.each<[string, Parameters<typeof resolveStroke>]>([
  ["Invalid DrawingML stroke scale", [undefined, -1]],
  ["Invalid DrawingML stroke width", [{ width: Number.NaN }, 1]],
  ["Invalid resolved DrawingML stroke", [{ width: 1, miterLimit: 0 }, 1]],
  ["Invalid resolved DrawingML stroke", [{ width: 1, customDash: [1, -1] }, 1]],
  ["Invalid resolved DrawingML stroke", [{ width: 1e300 }, 1e300]],
])("%s", (message, [line, scale]) => {
  expect(() => resolveStroke(line, scale)).toThrow(new RangeError(message));
});
