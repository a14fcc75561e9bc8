/*
 * Checks what a grid of 12-point cells does to text: where glyphs and underlines are drawn, and
 * where lines break. Positions come from retained lines, breaks from the texts of broken ones.
 * Both count on characters five points wide, so another width would change the numbers.
 */
import { expect, test } from "vitest";
import { retainedLinesOf } from "../../paragraph/retained/retained-lines.fixture.ts";
import { brokenLines } from "../breaking/break-request.fixture.ts";
import { textRun } from "../segments/segments-of.fixture.ts";

const characterGrid = { type: "snapToChars", characterPitchPt: 12 } as const;

/** Where each character is drawn; one is five points wide. */
function penPositions(text: string): number[] {
  const [line] = retainedLinesOf(text, { breaking: { characterGrid } });
  return line!.placements.flatMap((placement) =>
    placement.kind === "text"
      ? placement.clusters.map(({ offsetPt }) => placement.origin.xPt + offsetPt)
      : [],
  );
}

test("East Asian characters stand in the middle of their cells", () => {
  // Of a cell's 12 points the glyph leaves 7, half of them before it: 3.5, and then 12 more for
  // each cell.
  expect(penPositions("一二三")).toEqual([3.5, 15.5, 27.5]);
});

test("Latin words share their cells and stand in the middle of them", () => {
  // 45 points of text in four cells.
  expect(penPositions("one two一")).toEqual([0.5, 5.5, 10.5, 15.5, 20.5, 25.5, 30.5, 39.5]);
});

test("underlines end with the last glyph, and not with its cell", () => {
  const underline = true;
  const runs = [textRun("一二", { underline }), textRun("三四", { underline, bold: true }), "五"];
  const [line] = retainedLinesOf(runs, { breaking: { characterGrid } });
  const ends = line!.placements.flatMap((placement) =>
    placement.kind === "text" ? placement.decorations.map(({ to }) => to.xPt) : [],
  );
  // The last underlined glyph has the cell from 36 to 48 and ends at 36 + 3.5 + 5.
  expect(ends.at(-1)).toBe(44.5);
});

test("a line holds as many characters as it has cells", () => {
  // By their own width all ten would fit into 50 points; only four whole cells do.
  const { texts } = brokenLines("一二三四五六七八九十", { characterGrid, maxWidth: 50 });
  expect(texts).toEqual(["一二三四", "五六七八", "九十"]);
});

test("a word fills up the cell that the word before it began", () => {
  const { texts } = brokenLines("ab cd", { characterGrid, maxWidth: 36 });
  expect(texts).toEqual(["ab cd"]);
});
