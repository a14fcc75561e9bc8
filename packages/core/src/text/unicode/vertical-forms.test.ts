/*
 * Feeds made-up glyph measurements to the vertical shift of a comma, so no real font or canvas is
 * needed.
 */
import { expect, test } from "vitest";
import type { Context2d } from "../../canvas/context-2d.ts";
import { verticalShiftOf } from "./vertical-forms.ts";

// The limit is -0.06 of the width: a descent of -1 lies beyond -0.84 at width 14, but not beyond
// -1.2 at width 20.
test.each([
  ["Japanese", 10, 1.2, 0.6],
  ["narrow Japanese", 4, 1, 0.6],
  ["Taiwanese", 10, -1.8, 0],
  ["bold Taiwanese", 14, -1, 0],
  ["bold Japanese", 20, -1, 0.6],
])(
  "the comma of a %s font stands in its own cell where text runs down",
  (_name, width, actualBoundingBoxDescent, shift) => {
    const ink = { width, actualBoundingBoxDescent };
    const context: Partial<Context2d> = { measureText: () => ink as TextMetrics };
    expect(verticalShiftOf(context as Context2d, "，")).toBe(shift);
  },
);
