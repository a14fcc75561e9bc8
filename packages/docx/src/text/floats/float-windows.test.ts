/*
 * Checks what room floats leave for a line, where a paragraph begins below bands that take the
 * whole width, and how a float gives way to others. Most cases go through `windowOf`, which
 * prepares the floats and asks for one line, 10 points high, in a band from 100 to 500 on a page
 * 600 wide. The expected numbers can be worked out by hand from the rectangles and outlines.
 */
import { expect, test } from "vitest";
import type { RectPt } from "../rects.ts";
import { avoidFloatBlockers } from "./float-avoidance.ts";
import type { FloatRecord, WrapFrame } from "./float-records.ts";
import {
  compileFloatExclusions,
  floatLineWindow,
  skipTopAndBottomWrapBands,
} from "./float-windows.ts";
import { validateWrapPolygon } from "./wrap-polygons.ts";

const float = (
  [xLeft, yTop, xRight, yBottom]: readonly [number, number, number, number],
  more: Partial<FloatRecord> = {},
): FloatRecord => ({
  mode: "square",
  side: "bothSides",
  xLeft,
  xRight,
  yTop,
  yBottom,
  ...more,
});

/**
 * Returns the line's top, its offset and its width. The offset counts from the band's left edge at
 * 100, so 200 means 300 on the page.
 */
const windowOf = (
  floats: readonly FloatRecord[],
  top: number,
  minimumStartWidthPt = 0,
  frame?: Partial<WrapFrame>,
) => {
  const { topYPt, xOffsetPt, maximumWidthPt } = floatLineWindow(
    compileFloatExclusions(floats),
    {
      topYPt: top,
      probeHeightPt: 10,
      minimumStartWidthPt,
      paragraphXPt: 100,
      maximumWidthPt: 400,
      columnXPt: 100,
      columnWidthPt: 400,
    },
    { xLeftPt: 0, xRightPt: 600, readingDirection: "ltr", ...frame },
  );
  return [topYPt, xOffsetPt, maximumWidthPt];
};

/**
 * Leaves 100 points of the band on its left and 200 on its right, between the heights 50 and 150.
 */
const middle = float([200, 50, 300, 150]);

// A line at 40 ends at 50, just where the float begins; at 40.2 it reaches in by 0.2, which is
// forgiven. A minimum of 150 rules out the left side, and one of 350 rules out both, so the line
// goes down to 150. In the case of the whole band the line also lands at 150, where the second
// float begins and cuts it to 300. The exemption needs both numbers to match: the line's top and
// the column's left edge.
test.each([
  ["a line that ends where a float begins keeps its width", [middle], 40, 0, [40, 0, 400]],
  ["or where it reaches into a float by a hair", [middle], 40.2, 0, [40.2, 0, 400]],
  [
    "or begins a hair above its end",
    [{ ...middle, mode: "topAndBottom" as const }],
    149.8,
    0,
    [149.8, 0, 400],
  ],
  ["beside a float a line takes the side where reading begins", [middle], 45, 0, [45, 0, 100]],
  ["or the first side that is wide enough", [middle], 60, 150, [60, 200, 200]],
  ["below the float there is room for everything", [middle], 60, 350, [150, 0, 400]],
  [
    "text keeps to the side that the float allows",
    [{ ...middle, side: "right" as const }],
    60,
    0,
    [60, 200, 200],
  ],
  [
    "the largest side is measured on the page",
    [{ ...middle, side: "largest" as const }],
    60,
    0,
    [60, 200, 200],
  ],
  [
    "a line never stands beside a float that wants its whole band",
    [{ ...middle, mode: "topAndBottom" as const }, float([400, 150, 500, 200])],
    60,
    0,
    [150, 0, 300],
  ],
  [
    "the line that a float hangs on is not held off by it",
    [{ ...middle, exemptLinePt: { xPt: 100, yPt: 45 } }],
    45,
    0,
    [45, 0, 400],
  ],
  [
    "a line at the same height in another column is held off",
    [{ ...middle, exemptLinePt: { xPt: 600, yPt: 45 } }],
    45,
    0,
    [45, 0, 100],
  ],
] as const)("%s", (_name, floats, top, minimum, expected) => {
  expect(windowOf(floats, top, minimum)).toEqual(expected);
});

// The same float and height give the left side, 100 wide, when reading begins at the left.
test("lines from right to left begin at the right of a float", () => {
  expect(windowOf([middle], 60, 0, { readingDirection: "rtl" })).toEqual([60, 200, 200]);
});

test("text follows the outline of a picture and keeps its distance", () => {
  const hourglass = validateWrapPolygon(
    {
      invalidPointCount: 0,
      coordinateSpace: { width: 21600, height: 21600 },
      points: [
        { x: 0, y: 0 },
        { x: 21600, y: 0 },
        { x: 10800, y: 10800 },
        { x: 21600, y: 21600 },
        { x: 0, y: 21600 },
        { x: 10800, y: 10800 },
      ],
    },
    { xPt: 200, yPt: 50, widthPt: 100, heightPt: 100 },
  );
  // The validator may return something without points, so the result is narrowed before use. Its
  // units are scaled to the rectangle: 10800 of 21600 becomes the middle, 250 across and 100 down.
  const wrapPolygon = "points" in hourglass ? hourglass.points : [];
  const tight = float([195, 50, 305, 150], { authoredWrap: "tight", wrapPolygon });
  // Between 60 and 70 the outline reaches furthest left at its top, to 210. Less the distance of 5
  // that is 205, or 105 from the band's edge.
  expect(windowOf([tight], 60)).toEqual([60, 0, 105]);
  // At its waist the outline leaves more room: 5 to each side of 250, and the distance.
  expect(windowOf([tight], 95)).toEqual([95, 0, 140]);
  // At 60 the right side begins at 290 + 5 and is only 205 wide. The outline draws back by one
  // point for each point down, so 215 is reached at 70.
  expect(windowOf([tight], 60, 215)).toEqual([70, 185, 215]);
});

test("only a wrap that passes through an outline fills its hollows", () => {
  const cup = [
    [200, 50],
    [220, 50],
    [220, 130],
    [280, 130],
    [280, 50],
    [300, 50],
    [300, 150],
    [200, 150],
  ].map(([xPt, yPt]) => ({ xPt: xPt!, yPt: yPt! }));
  const through = float([200, 50, 300, 150], { authoredWrap: "through", wrapPolygon: cup });
  expect(windowOf([{ ...through, xLeft: 200 }], 60, 0)).toEqual([60, 0, 100]);
  const besideIt = float([100, 50, 200, 150]);
  // The other float fills the band's left side up to 200, so the hollow from 220 to 280 is the
  // first room left. A tight wrap does not enter it, and its line begins at 300.
  expect(windowOf([besideIt, through], 60)).toEqual([60, 120, 60]);
  expect(windowOf([besideIt, { ...through, authoredWrap: "tight" }], 60)).toEqual([60, 200, 200]);
});

test.each([
  [true, 90],
  [false, 89.5],
])("a line beside a through outline goes down in steps: %s", (stepsBesideThrough, top) => {
  // Two points to the right for each one down, with room for 279 points on its left.
  const wrapPolygon = [
    { xPt: 300, yPt: 50 },
    { xPt: 500, yPt: 50 },
    { xPt: 500, yPt: 150 },
  ];
  const slope = float([300, 50, 500, 150], { authoredWrap: "through", wrapPolygon });
  // Room for 279 points means that the outline must have drawn back to 379, which it does at 50 +
  // 79 / 2 = 89.5.
  const [found = 0] = windowOf([slope], 60, 279, { stepsBesideThrough });
  // One decimal allows a difference below 0.05, enough to tell 89.5 from 90.
  expect(found).toBeCloseTo(top, 1);
});

test("a paragraph begins below all bands that cover its top, one under the other", () => {
  const band = (top: number, bottom: number) =>
    float([100, top, 200, bottom], { mode: "topAndBottom" });
  // Given out of order on purpose of the check: from 60 the second band leads to 80, where the
  // first one begins and leads on to 120. The third begins at 130 and does not cover that height.
  const bands = compileFloatExclusions([band(80, 120), band(50, 80), band(130, 140)]);
  expect(skipTopAndBottomWrapBands(60, bands, 100, 400)).toBe(120);
  // This paragraph begins at 300, to the right of all the bands, and stays where it is.
  expect(skipTopAndBottomWrapBands(60, bands, 300, 200)).toBe(60);
});

// Beside the blocker the float would begin at 150 and end at 250, which fits within 400 but not
// within 200. Below, it would begin at 120 and end at 170, past a page that ends at 150. Above, it
// would begin at 70 - 50 = 20, a move of -40, which a page that begins at 30 does not allow.
test.each([
  ["moves beside what is in its way", 400, undefined, true, { xPt: 50, yPt: 0 }],
  ["or below where there is no room beside it", 200, undefined, true, { xPt: 0, yPt: 60 }],
  ["a table stays on its page", 200, { topPt: 0, bottomPt: 150 }, true, { xPt: 0, yPt: -40 }],
  ["or where it was if none is free", 200, { topPt: 30, bottomPt: 150 }, true, { xPt: 0, yPt: 0 }],
  ["as pictures do", 200, { topPt: 0, bottomPt: 150 }, false, { xPt: 0, yPt: 0 }],
] as const)(
  "a float that may not overlap %s",
  (_name, rightBoundaryPt, page, mayRise, expected) => {
    const moved = avoidFloatBlockers({
      moving: { xPt: 100, yPt: 60, widthPt: 100, heightPt: 50 },
      blockers: [{ xPt: 50, yPt: 70, widthPt: 100, heightPt: 50 }],
      rightBoundaryPt,
      mayRise,
      ...(page && { pageVerticalBoundsPt: page }),
    });
    expect(moved).toEqual(expected);
  },
);

test("however many floats may not overlap, none covers another", () => {
  const placed: RectPt[] = [];
  const own = { xPt: 0, yPt: 0, widthPt: 10, heightPt: 10 };
  // Goes past the number of blockers up to which every height is searched, so the shorter search
  // for crowded pages is checked too.
  for (let count = 0; count < 700; count += 1) {
    const by = avoidFloatBlockers({ moving: own, blockers: placed, rightBoundaryPt: 100 });
    placed.push({ ...own, ...by });
  }
  expect(new Set(placed.map(({ xPt, yPt }) => `${xPt},${yPt}`)).size).toBe(700);
  // Ten floats fit in a row of 100 points, so 700 of them fill 70 rows without a gap, and the last
  // row begins at 690.
  expect(Math.max(...placed.map(({ yPt }) => yPt))).toBe(690);
});

// The outline fills the whole band, so no height beside it has room. Going down by the line's own
// 10 points would take a hundred million tries; the place has to be found from the outline's end.
test("a line finds its place below an outline of any height", () => {
  const bottom = 1e9;
  const wrapPolygon = [
    { xPt: 100, yPt: 0 },
    { xPt: 500, yPt: 0 },
    { xPt: 500, yPt: bottom },
    { xPt: 100, yPt: bottom },
  ];
  const high = float([100, 0, 500, bottom], { authoredWrap: "tight", wrapPolygon });
  expect(windowOf([high], 0)).toEqual([bottom, 0, 400]);
});
