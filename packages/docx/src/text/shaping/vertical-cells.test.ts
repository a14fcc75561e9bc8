/*
 * Checks how a run of text is planned as cells along a vertical line. The shared estimate has no
 * canvas, so every code point is half an em wide and there is no ink, which makes positions plain
 * arithmetic. Cases that turn on ink or kerning build their own measurement over a stub context
 * instead. Both go through the same planning code, so one helper serves them.
 */
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { expect, test } from "vitest";
import { createVerticalGlyphMeasurement } from "./vertical-cells.ts";

const estimate = createVerticalGlyphMeasurement();
type Format = Partial<Parameters<typeof estimate.planRun>[0]>;
/**
 * The format is spread last, so a test names just what it changes. With a 10px font each estimated
 * code point is 5 long.
 */
const plan = (text: string, format: Format = {}, { planRun } = estimate) =>
  planRun({
    text,
    font: "10px serif",
    fontKerning: "none",
    fontSizePt: 10,
    letterSpacingPt: 0,
    charScale: 1,
    ...format,
  });

test("ideographs stand, Latin text lies as one piece, and marks take their vertical forms", () => {
  const cells = plan("東ab「ー");
  expect(cells.map(({ text, orientation }) => [text, orientation])).toEqual([
    ["東", "upright"],
    ["ab", "sideways"],
    ["﹁", "upright"],
    ["ー", "rotate"],
  ]);
  // Estimated letters are half an em wide; upright ones are drawn about their middle.
  expect(cells.map(({ originPt }) => originPt)).toEqual([2.5, 5, 17.5, 22.5]);
});

test("small kana and long vowels are the font's own in vertical text", () => {
  const cells = plan("ちょー。！");
  expect(cells.map(({ text, verticalFeature = false }) => [text, verticalFeature])).toEqual([
    ["ち", false],
    ["ょ", true],
    ["ー", true],
    ["︒", false],
    ["！", true],
  ]);
});

test("marks without room of their own are spaced by the grid alone", () => {
  // Two code points in one grapheme estimate to 10. The kana takes the letter spacing of 2 and the
  // mark the grid delta of 1, giving 13.
  const [cell] = plan("か\u3099", { letterSpacingPt: 2, characterGridDeltaPt: 1 });
  expect(cell?.advancePt).toBe(13);
});

test("text condensed to nothing takes no room, and none from its neighbours", () => {
  // Each cell would be 5 - 8 = -3 long. It is held at zero, so the pen never moves back over the
  // cell before.
  const cells = plan("東京", { letterSpacingPt: -8 });
  expect(cells.map(({ advancePt, floored }) => [advancePt, floored])).toEqual([
    [0, true],
    [0, true],
  ]);
});

function measurementOn(context: object) {
  const canvas = { getContext: () => context };
  const owner = { canvas: { ownerDocument: { createElement: () => canvas } } };
  return createVerticalGlyphMeasurement(owner as unknown as Context2d);
}

test.each([
  ["in the middle stay there", -0.3, "，、。"],
  ["at the baseline move to the corner", 0.1, "︐︑︒"],
])("commas that a font has %s", (_name, descent, drawn) => {
  // The descent is compared with -0.06 of the width, both scaled alike: -3 is below -0.6 and keeps
  // the comma, 1 is not and takes the vertical form.
  const measureText = () => ({ width: 10, actualBoundingBoxDescent: 10 * descent });
  const cells = plan("，、。", {}, measurementOn({ measureText }));
  expect(cells.map(({ text }) => text).join("")).toBe(drawn);
});

test("text is as long as a canvas draws its characters apart", () => {
  // Browsers set 」「 in the room of one and a half characters, and fonts may kern kana.
  const context = {
    fontKerning: "auto",
    measureText: (text: string) => {
      const isKerned = context.fontKerning !== "none" && text.includes("かな");
      // Word joiners don't count towards the width but do part a pair, so 」「 is narrowed just when
      // nothing stands between them.
      const narrowed = isKerned || text.includes("」「") ? 5 : 0;
      return { width: 10 * Array.from(text.replaceAll("\u2060", "")).length - narrowed };
    },
  };
  const { measureRunInkExtra } = measurementOn(context);
  const format = { font: "10px serif", fontKerning: "none" } as const;
  expect(measureRunInkExtra({ text: "字」「字", ...format })).toBe(0);
  // The context starts with kerning on. Unless the format is set before measuring, the whole run
  // would come out shorter than its two kana measured singly.
  expect(measureRunInkExtra({ text: "かな", ...format })).toBe(0);
});
