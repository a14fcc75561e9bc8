/*
 * Checks the baseline for exact spacing in a turned container, where the ordinary exact axis does
 * not apply and the compatibility mode decides between 8 and 16 points.
 */
import { expect, test } from "vitest";
import { deriveCompatSwitches } from "../../text/runs/compat-switches.ts";
import { retainedLinesOf } from "./retained-lines.fixture.ts";

test.each([
  [12, 8],
  [14, 16],
  [15, 16],
])("in mode %i text on its side of exactly 20 points has its baseline at %i", (mode, pt) => {
  const [line] = retainedLinesOf("word", {
    context: { lineSpacing: { rule: "exact", value: 20, explicit: true } },
    environment: {
      nonHorizontalContainerFlow: true,
      compat: deriveCompatSwitches({ compatibilityMode: mode }),
    },
  });
  expect(line?.baselinePt).toBe(pt);
});
