import type { TabStop } from "@orvane/core/models/word-text";
import { expect, test } from "vitest";
import { retainedLinesOf } from "../../paragraph/retained/retained-lines.fixture.ts";
import { defaultCompatSwitches } from "../runs/compat-switches.ts";
import { textRun } from "../segments/segments-of.fixture.ts";
import { wrapAround } from "./break-request.fixture.ts";

/** The widths of the tabs on each line; a line is 200 wide, and a character five. */
function tabs(text: string, stop: TabStop): number[][] {
  const lines = retainedLinesOf([textRun(text)], { context: { tabStops: [stop] } });
  // A line without a tab gives an empty list rather than none, so the expected values also fix the
  // number of lines.
  return lines.map(({ placements }) =>
    placements.flatMap(({ kind, bounds }) => (kind === "tab" ? [bounds.widthPt] : [])),
  );
}

// The word takes 25 of the 200 points, so dots that end with the line are 175 wide. In the other
// rows the tab moves to the second line, where 204 is still out of reach. That line is empty and
// cannot be broken again, hence the width 0.
test.each<[string, string, Partial<TabStop>, number[][]]>([
  ["dots behind the last word end with its line", "entry\t", { leader: "dot" }, [[175]]],
  ["a word behind them takes them along", "entry\tend", { leader: "dot" }, [[], [0]]],
  ["a tab without dots leads to the next line", "entry\t", {}, [[], [0]]],
])("%s, where their stop lies behind it", (_name, text, stop, expected) => {
  expect(tabs(text, { pos: 204, alignment: "left", ...stop })).toEqual(expected);
});

test.each([false, true])(
  "a tab that goes on to the next line has the leader of its stop there",
  (baseRtl) => {
    // The 39 letters end at 195. The two behind the tab need 10 more and do not fit before 200, so
    // the tab moves on. On the new line its next stop is the one at 20, which has no leader.
    const tabStops: TabStop[] = [
      { pos: 20, alignment: "left" },
      { pos: 200, alignment: "right", leader: "dot" },
    ];
    const text = baseRtl
      ? textRun(`${"א".repeat(39)}\tאב`, { rtl: true })
      : `${"a".repeat(39)}\tab`;
    const lines = retainedLinesOf([text], { context: { tabStops, baseRtl } });
    const [tab] = lines[1]!.placements.flatMap((item) => (item.kind === "tab" ? item : []));
    expect(tab).toMatchObject({ advancePt: 20, leader: undefined, leaderGlyphs: undefined });
  },
);

test.each([
  ["middle", "center", 85],
  ["end", "right", 170],
] as const)(
  "a tab to the %s of the margins goes on beyond the paragraph's indent",
  (_name, alignment, startPt) => {
    // The text behind the tab is 30 wide and the margins lie 200 apart: centred it starts at 100 -
    // 15 = 85, at the end at 200 - 30 = 170. Both reach past the paragraph's own width of 100.
    const tab = { type: "ptab", alignment, relativeTo: "margin", leader: "none" } as const;
    const [line] = retainedLinesOf(["one", { ...tab, fontSize: 10 }, "page 1"], {
      widthPt: 100,
      breaking: { marginRight: 200 },
    });
    expect(line!.placements[2]!.bounds.xPt).toBe(startPt);
  },
);

test.each([
  ["right", 150],
  ["center", 162.5],
  ["decimal", 157.5],
] as const)("text around a number, at a %s stop, ends where it should", (alignment, endPt) => {
  // The text is 25 wide with the space around its digits. A centred stop has half of it behind
  // 150, and a decimal one only the 7.5 that follow the number.
  const [line] = retainedLinesOf("a\t第12页", { context: { tabStops: [{ pos: 150, alignment }] } });
  const { xPt, widthPt } = line!.placements.at(-1)!.bounds;
  expect(xPt + widthPt).toBe(endPt);
});

test("text before the margin is led to it by a tab", () => {
  const [line] = retainedLinesOf("one\ttwo", { breaking: { tabOrigin: -36 } });
  expect(line!.placements.at(-1)!.bounds.xPt).toBe(36);
});

test.each([
  ["moves along with the line", 100, 150],
  ["at the margin stays there", 200, 200],
])("beside a picture in an old document, a stop %s", (_name, pos, endPt) => {
  // The picture pushes the start of the line to 50. A stop at 100 moves by as much, to 150, while
  // the one at the margin of 200 does not move.
  const place = { xLeft: 0, xRight: 50, yTop: 0, yBottom: 9 };
  const picture = { mode: "square", side: "bothSides", ...place } as const;
  const [line] = retainedLinesOf("Phone\t555", {
    environment: { compat: { ...defaultCompatSwitches, tabDisplacedReadingFrame: true } },
    context: { tabStops: [{ pos, alignment: "right" }] },
    breaking: { wrap: wrapAround([picture], { columnWidthPt: 200 }) },
  });
  const { xPt, widthPt } = line!.placements.at(-1)!.bounds;
  expect(xPt + widthPt).toBe(endPt);
});
