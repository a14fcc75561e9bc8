/*
 * Cuts a paragraph of two runs and checks how its spaces are widened, with a measurer whose widths
 * depend on the font size alone, so that every expected number can be worked out by hand.
 */
import { expect, test } from "vitest";
import { defaultCompatSwitches } from "../runs/compat-switches.ts";
import type { TextMeasurer } from "../shaping/shaping-records.ts";
import { measuredBy, textRun, textSegmentsOf } from "./segments-of.fixture.ts";

/** A space is a quarter of an em wide, an ideograph a whole one. */
const measure: TextMeasurer["measure"] = ({ text, fontSizePt }) => ({
  advancePt: text === " " ? fontSizePt / 4 : fontSizePt,
  ascentPt: 0,
  descentPt: 0,
  horizontalInkBoundsAreTight: false,
});

test("two spaces or more are as wide as an ideograph each pair, wherever their run ends", () => {
  const segments = textSegmentsOf(["a b  ", textRun(" c　東", { bold: true })], {
    ...measuredBy({ measure }),
    compat: { ...defaultCompatSwitches, balanceSingleByteDoubleByteWidth: true },
  });
  // The spaces behind "b" and the bold one add up to 3, so both segments get 10 / 2 - 10 / 4 =
  // 2.5; the single space of "a " is below the two needed.
  expect(
    segments.map(({ text, spaceAdjustmentPt, widthBalanceGridDeltaFactor }) => [
      text,
      spaceAdjustmentPt,
      widthBalanceGridDeltaFactor,
    ]),
  ).toEqual([
    ["a ", undefined, 0.5],
    ["b  ", 2.5, 0.5],
    [" ", 2.5, 0.5],
    ["c", undefined, 0.5],
    ["\u3000", undefined, 0.5],
    ["東", undefined, 1],
  ]);
});
