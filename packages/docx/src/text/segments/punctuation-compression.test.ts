/*
 * Checks how much of its cell each mark offers to give up, and how much of that a line then takes.
 * A made-up measurer supplies the ink, so the results do not hang on a real font.
 */
import { expect, test } from "vitest";
import { breakParagraphLines } from "../breaking/break-paragraph-lines.ts";
import { breakRequest, lineText } from "../breaking/break-request.fixture.ts";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import type { TextMeasurer } from "../shaping/shaping-records.ts";
import { measuredBy, textRun, textSegmentsOf } from "./segments-of.fixture.ts";

/** Where marks have ink; ideographs fill their cell. */
const inkOf: Readonly<Record<string, readonly [start: number, end: number]>> = {
  "、": [0.1, 0.3],
  "」": [0.05, 0.45],
  "「": [0.55, 0.95],
  // As in traditional Chinese.
  "，": [0.4, 0.6],
};

/**
 * Every character advances by the font size. The ink runs from that of the first character to that
 * of the last, and has to be called tight, or no mark would offer anything.
 */
const measure: TextMeasurer["measure"] = ({ text, fontSizePt }) => {
  const [start] = inkOf[text.at(0)!] ?? [0, 1];
  const [, end] = inkOf[text.at(-1)!] ?? [0, 1];
  const inkBounds = {
    xMinPt: start * fontSizePt,
    xMaxPt: (text.length - 1 + end) * fontSizePt,
    ascentPt: 0,
    descentPt: 0,
  };
  const advancePt = text.length * fontSizePt;
  return { advancePt, ascentPt: 0, descentPt: 0, inkBounds, horizontalInkBoundsAreTight: true };
};

const compress: Partial<SegmentEnvironment> = {
  ...measuredBy({ measure }),
  characterSpacingControl: "compressPunctuation",
};

function compressionsOf(text: string, settings = compress, format = {}) {
  const [segment] = textSegmentsOf([textRun(text, format)], settings);
  return segment!.punctuationCompressions;
}

// Cells are 10 points wide. The comma's ink ends at 3, but at most half a cell is given up, hence
// 5; the opening bracket's ends at 9.5 and leaves 0.5.
test("closing marks can give up the blank half of their cell", () => {
  expect(compressionsOf("東、京「都」の")).toEqual([
    { end: 2, adjustmentPt: -5 },
    { end: 4, adjustmentPt: -0.5 },
    { end: 6, adjustmentPt: -5 },
  ]);
});

test("marks in the middle of their cell can give up what is behind them", () => {
  expect(compressionsOf("首，清")).toEqual([{ end: 2, adjustmentPt: -4 }]);
});

// Ten characters need 100 points. At 96 the line takes back 4; at 94 it would need 6 and stops at
// nine characters, though two commas offer 5 each.
test.each([
  ["takes one character more for it", "東、京都、東京都東京都", 96, "東、京都、東京都東京"],
  ["takes no second one", "東、京都、東京都東京都", 94, "東、京都、東京都東"],
  ["keeps it otherwise", "東、京都、東京都東京都", 100, "東、京都、東京都東京"],
])("a line %s", (_name, text, maxWidth, expected) => {
  const segments = textSegmentsOf([textRun(text)], compress);
  const [first] = breakParagraphLines(
    breakRequest(segments, { maxWidth, layoutServices: compress.layoutServices! }),
  );
  const widthPt = first!.segments.reduce((sum, { measuredWidth }) => sum + measuredWidth, 0);
  expect(lineText(first!)).toBe(expected);
  expect(widthPt).toBeCloseTo(Math.min(maxWidth, expected.length * 10));
});

// The property stays undefined, as it is set only when a mark has something to give.
test.each<[string, Partial<SegmentEnvironment>, object]>([
  ["the document wants none", { ...compress, characterSpacingControl: "doNotCompress" }, {}],
  ["its lines keep all cells", { ...compress, characterSpacingKeepsPunctuationCells: true }, {}],
  ["its author spaced the text", compress, { charSpacing: 1 }],
])("nothing is compressed where %s", (_name, settings, format) => {
  expect(compressionsOf("東、京", settings, format)).toBeUndefined();
});
