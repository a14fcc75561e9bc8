/*
 * Checks paintCellText on hard texts: cutting a text into coloured runs must hardly change its
 * ink, and a letter with a heap of accents must not be shaped in one huge piece. Both tests use
 * the looks of one small workbook.
 */
import {
  heapOfMarks,
  inkApart,
  letterRuns,
  longestShaped,
} from "@orvane/core/text/letter-runs.fixture";
import { openWorkbook, readModel } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test } from "vitest";
import { CellBook } from "../sheet/cell-book.ts";
import { paintCellText } from "./cell-text.ts";

/**
 * Look 0 keeps a text on one line and look 1 wraps it, so both ways of laying out are tested.
 */
const styles = `<fonts><font><sz val="24"/><name val="Arial"/></font></fonts>
  <cellXfs><xf/><xf><alignment wrapText="1"/></xf></cellXfs>`;
const cells = new CellBook(readModel(openWorkbook({ sheets: [""], styles })), "en-US");
const area = { x: 0, y: 0, width: 700, height: 60, roomLeft: 0, roomRight: 0 };

test.each(letterRuns)("a cell reads the same letter by letter: $script", ({ text, runs }) => {
  for (const look of [cells.lookOf(0), cells.lookOf(1)]) {
    const apart = inkApart((context, isCut) => {
      const own = runs.map((run) => ({ text: run.text, font: { color: run.color } }));
      // When isCut is false, the spread adds no runs, and the text is painted whole.
      const cell = { text, side: "left", ...(isCut && { runs: own }) } as const;
      paintCellText(context, cell, look, area);
    });
    expect(apart).toBeLessThan(0.02);
  }
});

test.each([0, 1])("a cell isn't held up by a letter with thousands of accents: look %i", (look) => {
  const cell = { text: `${heapOfMarks} and more`, side: "left" } as const;
  const longest = longestShaped((context) =>
    paintCellText(context, cell, cells.lookOf(look), area),
  );
  // Without a lower bound the test would also pass if nothing had been shaped.
  expect(longest).toBeGreaterThan(3);
  expect(longest).toBeLessThan(200);
});
