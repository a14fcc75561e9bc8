import { expect, test } from "vitest";
import type { Context2d } from "../../canvas/context-2d.ts";
import { verticalShiftOf } from "./vertical-forms.ts";

test.each([
  ["Japanese", 1, 3, 0.6],
  ["Taiwanese", 4, 6, 0],
])(
  "the comma of a %s font stands in its own cell where text runs down",
  (_name, from, to, shift) => {
    const ink = { width: 10, actualBoundingBoxLeft: -from, actualBoundingBoxRight: to };
    const context: Partial<Context2d> = { measureText: () => ink as TextMetrics };
    expect(verticalShiftOf(context as Context2d, "，")).toBe(shift);
  },
);
