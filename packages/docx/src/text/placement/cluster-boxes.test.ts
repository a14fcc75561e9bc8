/*
 * Lays out short paragraphs, passes the text placements of their first line through
 * splitTextPaintRuns, and checks the places of the runs and of their grapheme boxes. The later
 * tests go past the layout: one gives bidi levels straight to visualOrderFromLevels, the last
 * stretches a real placement to a size that no fixture lays out.
 */
import { expect, test } from "vitest";
import { retainedLinesOf } from "../../paragraph/retained/retained-lines.fixture.ts";
import { textRun } from "../segments/segments-of.fixture.ts";
import { splitTextPaintRuns } from "./cluster-boxes.ts";
import type { TextPlacement } from "./placement-records.ts";
import { visualOrderFromLevels } from "./visual-positions.ts";

/**
 * Only the first line counts. Placements that are not text are dropped, and the runs of all the
 * others come back in one flat list.
 */
function runsOf(...parameters: Parameters<typeof retainedLinesOf>) {
  return retainedLinesOf(...parameters)[0]!
    .placements.filter((placement): placement is TextPlacement => placement.kind === "text")
    .flatMap(splitTextPaintRuns);
}

test("a word made of two runs gives each its part of the boxes", () => {
  const runs = runsOf(["ab", "cd"]);
  expect(
    runs.map(({ text, sourceRunIndex, bounds }) => [text, sourceRunIndex, bounds.xPt]),
  ).toEqual([
    ["ab", 0, 0],
    ["cd", 1, 10],
  ]);
  // Boxes count from their own run, so they begin at 0 again although the run itself stands at 10.
  expect(runs[1]!.clusterBoxes).toEqual([
    { start: 0, end: 1, xPt: 0, widthPt: 5, rtl: false },
    { start: 1, end: 2, xPt: 5, widthPt: 5, rtl: false },
  ]);
});

test("boxes of right-to-left text start at its right end", () => {
  // Boxes keep logical order: the first letter read is the first box, and its place is the
  // rightmost, 10.
  const [run] = runsOf([textRun("אבג", { rtl: true })], { context: { baseRtl: true } });
  expect(run!.clusterBoxes.map(({ xPt, rtl }) => [xPt, rtl])).toEqual([
    [10, true],
    [5, true],
    [0, true],
  ]);
});

test("digits that stand side by side in a vertical line have their places across it", () => {
  const [run] = runsOf([textRun("12", { eastAsianVert: true })], {
    environment: { verticalCJK: true },
  });
  const [one, two] = run!.clusterBoxes;
  // Along the line both digits fill the whole width of the run; only crossPt tells them apart.
  expect([one!.widthPt, two!.widthPt]).toEqual([run!.bounds.widthPt, run!.bounds.widthPt]);
  // The line goes on to the left.
  expect(one!.crossPt).toBeCloseTo(two!.crossPt! + two!.crossWidthPt!);
});

test("a number inside right-to-left text keeps its digits in order", () => {
  // Level 1 runs right to left, so the first piece goes to 15 and the last to 0. The two pieces of
  // level 2 between them keep their order, at 5 and 10.
  const pieces = [1, 2, 2, 1].map((level, index) => ({ xPt: index * 5, advancePt: 5, level }));
  expect(visualOrderFromLevels(pieces)).toEqual([15, 5, 10, 0]);
});

test.each([
  ["ltr", "a", 149_900],
  ["rtl", "א", 0],
] as const)(
  "an unbroken %s line may hold any number of characters and runs",
  (direction, letter, lastPt) => {
    const [short] = retainedLinesOf([letter])[0]!.placements as [TextPlacement];
    // So many values, spread as arguments of a single call, can overflow the stack.
    const length = 150_000;
    const partsOf = (size: number) =>
      Array.from({ length: length / size }, (_, at) => ({
        start: at * size,
        end: (at + 1) * size,
      }));
    const runs = splitTextPaintRuns({
      ...short,
      direction,
      text: letter.repeat(length),
      range: { start: 0, end: length },
      bounds: { ...short.bounds, widthPt: length },
      clusters: partsOf(1).map((range) => ({ range, offsetPt: range.start, advancePt: 1 })),
      sourceRuns: partsOf(100).map((range, sourceRunIndex) => ({ range, sourceRunIndex })),
    });
    // The last of 1,500 runs holds 100 characters of 1 pt, so it starts at 149,900, or at 0 when
    // the line runs leftwards.
    expect(runs.at(-1)!.bounds.xPt).toBe(lastPt);
  },
  30_000,
);
