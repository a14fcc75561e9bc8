/*
 * Checks which stretch of the paragraph's text each placement and line claims, using lines laid
 * out by a fixture. One test covers runs that are merged, hidden or divided by a tab, the other a
 * line moved to a later start.
 */
import { expect, test } from "vitest";
import { textRun } from "../../text/segments/segments-of.fixture.ts";
import { retainedLinesOf } from "./retained-lines.fixture.ts";
import { shiftContinuationRanges } from "./retained-lines.ts";

const deletion = { kind: "deletion", author: "A" } as const;

test("every text knows the runs that it came from, and where they stand in the paragraph", () => {
  // The deleted run takes no room, so "ds" starts at 3, right behind "Wor", and the tab counts as
  // one.
  const lines = retainedLinesOf([
    "Wor",
    textRun("gone", { revision: deletion }),
    "ds\tand ",
    textRun("bold", { bold: true }),
  ]);
  const sources = lines[0]!.placements.map((placement) => {
    const { range, sourceRunIndex } = placement;
    if (placement.kind !== "text") return [sourceRunIndex, range];
    return (
      placement.sourceRuns?.map((run) => [run.sourceRunIndex, run.range]) ?? [
        [sourceRunIndex, range],
      ]
    );
  });
  expect(sources).toEqual([
    [
      [0, { start: 0, end: 3 }],
      [2, { start: 3, end: 5 }],
    ],
    [2, { start: 5, end: 6 }],
    [[2, { start: 6, end: 10 }]],
    [[3, { start: 10, end: 14 }]],
  ]);
});

test("the rest of a paragraph counts on from where its first part ended", () => {
  // Seven units moved by 40 end at 47, and "two" starts behind the four units of "one ".
  const lines = retainedLinesOf("one two");
  const [line] = shiftContinuationRanges(lines, 40);
  expect(line!.range).toEqual({ start: 40, end: 47 });
  expect(line!.placements.map(({ range }) => range.start)).toEqual([40, 44]);
});
