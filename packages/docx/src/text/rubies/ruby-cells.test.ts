/*
 * Checks where a ruby guide stands over its base, and what it does to the line that holds both.
 * Places are read from retained lines, through `edges` for the horizontal cases and directly for
 * the vertical one. Line breaks and ascents come from `brokenLines`, which needs no places. Most
 * cases share `look`, a guide of size 4 raised by 9.
 */
import { expect, test } from "vitest";
import { retainedLinesOf } from "../../paragraph/retained/retained-lines.fixture.ts";
import { brokenLines } from "../breaking/break-request.fixture.ts";
import { textRun } from "../segments/segments-of.fixture.ts";

const look = { fontSizePt: 4, hpsRaisePt: 9 };

/** Left edges, from the line's start: of the base, of each unit of the guide, and of what follows. */
function edges(base: string, text: string, align?: string) {
  const ruby = { ...look, text, align };
  const [line] = retainedLinesOf([textRun(base, { ruby }), textRun("後", { bold: true })]);
  // The bold run supplies the second placement, whose origin shows how much room base and guide
  // take together.
  const [first, next] = line!.placements;
  if (first?.kind !== "text" || next?.kind !== "text") throw new Error("No text was placed");
  return {
    base: first.origin.xPt + first.clusters[0]!.offsetPt,
    guide: first.ruby!.paintOps.map(({ origin }) => origin.xPt),
    next: next.origin.xPt,
  };
}

// Characters of the base are five points wide, those of the guide two.
test.each([
  ["center", "漢字", "かん", { base: 0, guide: [3, 5], next: 10 }],
  ["left", "漢字", "かん", { base: 0, guide: [0, 2], next: 10 }],
  ["right", "漢字", "かん", { base: 0, guide: [6, 8], next: 10 }],
  ["distributeLetter", "漢字", "かん", { base: 0, guide: [0, 8], next: 10 }],
  ["distributeSpace", "漢字", "かん", { base: 0, guide: [1.5, 6.5], next: 10 }],
  ["center", "国", "こくこく", { base: 1.5, guide: [0, 2, 4, 6], next: 8 }],
  [undefined, "国", "こくこく", { base: 0, guide: [-1.5, 0.5, 2.5, 4.5], next: 5 }],
])("a guide aligned to %s stands over %s", (align, base, text, expected) => {
  // Two base characters take 10 points and two guide characters 4, so 6 are spare: centred, the
  // guide starts at 3; `distributeSpace` puts 1.5 at each end and 3 between, giving 1.5 and 6.5.
  // Over 国 the guide is 8 wide and the base 5. Centring moves the base in by 1.5 and what follows
  // to 8, while without an alignment the guide hangs out by 1.5 on both sides.
  expect(edges(base, text, align)).toEqual(expected);
});

test("a base of several runs stays on one line, and its line is as high as the guide reaches", () => {
  const ruby = { ...look, text: "かんじ", align: "center" };
  const runs = [
    "一二三四五六七八九",
    textRun("漢", { ruby }),
    textRun("字", { rubyBaseContinuation: true, bold: true }),
  ];
  // Nine characters take 45 of the 50 points, so 漢 alone would still fit. It moves down because 字
  // continues its base.
  const { texts, lines } = brokenLines(runs, { maxWidth: 50 });
  expect(texts).toEqual(["一二三四五六七八九", "漢字"]);
  // The raise of 9 and the guide's size of 4 make 13.
  expect(lines[1]!.ascent).toBe(13);
});

test("a base without ink carries its guide as well", () => {
  const ruby = { text: "かん", fontSizePt: 4, align: "center" };
  // This guide names no raise, so only a lower limit is checked.
  expect(brokenLines([textRun(" ", { ruby })]).lines[0]!.ascent).toBeGreaterThan(10);
});

test("in a vertical line the base stands in the middle of its box, and the guide beside it", () => {
  const vertical = { verticalCJK: true, pageWritingMode: "vertical-rl" } as const;
  const [plain] = retainedLinesOf("漢字", { environment: vertical });
  const [text] = plain!.placements;
  if (text?.kind !== "text") throw new Error("No text was placed");
  const middlePt = plain!.bounds.yPt + plain!.bounds.heightPt / 2;
  expect(text.origin.yPt + text.paintOps[0]!.offset.yPt).toBeCloseTo(middlePt);

  const ruby = { ...look, text: "かん", align: "center" };
  const [line] = retainedLinesOf([textRun("漢字", { ruby })], { environment: vertical });
  const [base] = line!.placements;
  const guide = base?.kind === "text" ? base.ruby!.paintOps[0]!.origin.yPt : 0;
  // Half the guide's size is taken off its middle, so its whole width must lie inside the line's
  // box.
  expect(guide - look.fontSizePt / 2).toBeGreaterThan(line!.bounds.yPt);
  expect(guide).toBe(line!.baselinePt - look.hpsRaisePt);
});
