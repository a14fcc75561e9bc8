/*
 * Pins the height of a line from two sides. A table feeds plain facts to the height rule and
 * checks the sums, on a grid of 18 points where there is one. The other tests take their facts
 * from layout itself: from a paragraph mark without text, or from segments that the line breaker
 * has put on a line, which then goes into the height rule as it is.
 */
import { expect, test } from "vitest";
import { breakParagraphLines } from "../breaking/break-paragraph-lines.ts";
import { breakRequest } from "../breaking/break-request.fixture.ts";
import { deriveCompatSwitches } from "../runs/compat-switches.ts";
import type { MathSegment } from "../segments/segment-records.ts";
import { measuredBy, segmentsOf, textRun } from "../segments/segments-of.fixture.ts";
import { createLayoutServices } from "../shaping/create-layout-services.ts";
import { inFamily } from "../shaping/shape-request.ts";
import { lineBoxHeight } from "./line-box-height.ts";
import { paragraphMarkLineMetrics } from "./paragraph-mark-metrics.ts";

type HeightRequest = Parameters<typeof lineBoxHeight>;

/**
 * The single line of 14 is above 9 + 3 = 12, so a result shows which of the two counted.
 */
const text = { ascent: 9, descent: 3, intendedSingle: 14 };
const eastAsian = { ...text, eastAsian: true, gridCountSingle: 14 };
const grid = { type: "lines", linePitchPt: 18 } as const;
const multiple = (value: number, explicit = false) => ({ rule: "auto", value, explicit }) as const;

// Latin text stays at 18 under 1.5, because a multiple that is not explicit leaves its row alone;
// East Asian text gets 18 * 1.5 = 27. An ascent of 19 makes 22, too high for a row, and stays 22,
// while an East Asian count of 19 goes up to 36. The picture gives 100 + 14 * (2 - 1) = 114.
test.each<[string, ...HeightRequest, number]>([
  ["the font's single line", text, undefined, undefined, 14],
  ["a multiple of it", text, multiple(1.5), undefined, 21],
  ["an exact height whatever the font", text, { rule: "exact", value: 12 }, grid, 12],
  ["at least what the text needs", text, { rule: "atLeast", value: 10 }, undefined, 14],
  ["one row of a grid for Latin text, however it is spaced", text, multiple(1.5), grid, 18],
  ["rows and a half for East Asian text", eastAsian, multiple(1.5), grid, 27],
  ["its own height for Latin text above one row", { ...text, ascent: 19 }, undefined, grid, 22],
  ["whole rows for East Asian text", { ...eastAsian, gridCountSingle: 19 }, undefined, grid, 36],
  [
    "a row at least where the height is set by hand",
    text,
    { rule: "atLeast", value: 0, explicit: true },
    grid,
    18,
  ],
  [
    "leading of the text beside a picture, not of the picture",
    { ascent: 100, descent: 0, inlinePictureTextSingle: 14 },
    multiple(2),
    undefined,
    114,
  ],
])("lines take %s", (_name, facts, spacing, lineGrid, height) => {
  expect(lineBoxHeight(facts, spacing, lineGrid)).toBeCloseTo(height, 6);
});

test("an empty paragraph is as high as its mark", () => {
  const { text: service } = createLayoutServices({});
  const paragraph = { runs: [], defaultFontSize: 12, defaultFontFamily: "Arial" };
  const heightOf = (more = {}) =>
    paragraphMarkLineMetrics({ paragraph, ...more }, service).advancePt;
  expect(heightOf()).toBeCloseTo(12);
  expect(heightOf({ spacing: multiple(2) })).toBeCloseTo(24);
  // Even without a measured single line the mark counts 12 * 1.3 = 15.6 points, which fit one row.
  expect(heightOf({ eastAsian: true, grid })).toBe(18);
  const mark = { fontSizePt: 20, ...inFamily(), weight: 400, style: "normal" };
  expect(heightOf({ shapeInput: mark })).toBeCloseTo(20);
});

test.each([
  ["Latin text", "text", 18],
  ["ideographs", "字", 36],
])(
  "on the grid of a document laid out for East Asian text, %s of 14 points",
  (_name, text, height) => {
    const environment = {
      ...measuredBy({ lineHeightRatio: () => 1.15 }),
      compat: deriveCompatSwitches({ useFeLayout: true }),
      lineGridActive: true,
    };
    // By the ratio, Latin text needs 14 * 1.15 = 16.1 points, one row. Two rows mean that more
    // than 18 points count for ideographs.
    const segments = segmentsOf([textRun(text, { fontSize: 14 })], environment);
    const [line] = breakParagraphLines(breakRequest(segments));
    expect(lineBoxHeight(line!, undefined, grid)).toBe(height);
  },
);

test("a multiple adds to a high formula what it adds to the text beside it", () => {
  const size = { fontSize: 10, mathAscent: 30, mathDescent: 20, clearPt: 0 };
  const formula = { kind: "math", ...size } as MathSegment;
  const lineOf = (...formulas: readonly MathSegment[]) => {
    const segments = [...segmentsOf("text"), ...formulas.map((one) => ({ ...one }))];
    return breakParagraphLines(breakRequest(segments))[0]!;
  };
  const textPt = lineBoxHeight(lineOf(), undefined, undefined);
  const formulaPt = lineBoxHeight(
    lineOf({ ...formula, measuredWidth: 20 }),
    multiple(2),
    undefined,
  );
  // The formula's 30 + 20 = 50 count once and the multiple adds one more line of text; doubling
  // the whole would give at least 100.
  expect(formulaPt).toBeCloseTo(50 + textPt, 6);
});
