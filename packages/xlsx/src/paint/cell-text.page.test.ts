/*
 * Checks where and how cell text is painted by running paintCellText on a real canvas whose
 * fillText is replaced by a recorder. The helper builds a one-style workbook, lets CellBook turn
 * the value into text, paints it, and hands back the recorded calls. Fonts are still measured by
 * the browser, so expectations are ranges or halves of the cell where exact pixels could vary. The
 * test of dashes paints with a look of its own, and the one of row heights paints nothing but asks
 * the opened sheet.
 */
import type { CellValue } from "@orvane/core/models/workbook";
import { openWorkbook, readModel, readSheet } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test, vi } from "vitest";
import { CellBook } from "../sheet/cell-book.ts";
import { openSheet } from "../sheet/open-sheet.ts";
import { paintCellText } from "./cell-text.ts";

/** What is written into a cell of 64 by 100 pixels whose corner is the origin, and where it begins. */
function written(value: CellValue, alignment = "", font = "") {
  const styles = `<fonts><font>${font}<sz val="11"/><name val="Arial"/></font></fonts>
    <cellXfs><xf><alignment ${alignment}/></xf></cellXfs>`;
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""], styles })), "en-US");
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  let start = new DOMPoint();
  let direction = "";
  let end = 0;
  const write = vi.spyOn(context, "fillText").mockImplementation((text, x, y) => {
    // Only the first line sets the end, while start and direction are those of the last call. Word
    // spacing is still set on the context here, so the measured width includes the stretch.
    end ||= x + context.measureText(text).width;
    // Turned and squeezed texts are written near a moved origin, so the point needs the transform
    // to become a place in the cell.
    start = context.getTransform().transformPoint({ x, y });
    direction = context.direction;
  });
  // Upright text is scaled only if it has to be narrowed, so a call means that it was pressed
  // together.
  const squeeze = vi.spyOn(context, "scale");
  // Underlines are filled rectangles, which makes these calls countable as lines.
  const drawLine = vi.spyOn(context, "fillRect");
  const look = cells.lookOf();
  const area = { x: 0, y: 0, width: 64, height: 100, roomLeft: 0, roomRight: 0 };
  paintCellText(context, cells.textOf(value, look)!, look, area);
  return {
    text: write.mock.calls[0]![0],
    texts: write.mock.calls.map(([line]) => line),
    lineCount: drawLine.mock.calls.length,
    isPressed: squeeze.mock.calls.length > 0,
    start,
    end,
    direction,
  };
}

test.each([
  ["loses decimals before it is pressed together", 8.333333333, "8.33333", false],
  ["is pressed together before it becomes a power of ten", 12345678, "12345678", true],
  ["becomes a power of ten before it is hidden", 1234567890123, "1.2E+12", false],
])("a number that is too wide %s", (_name, number, text, isPressed) => {
  expect(written({ type: "number", number }, "")).toMatchObject({ text, isPressed });
});

test.each([
  ["Hebrew", "אב!", "", "right", "rtl"],
  ["Hebrew that is said to run from left to right", "אב!", 'readingOrder="1"', "left", "ltr"],
  ["English in a cell that runs from right to left", "ab!", 'readingOrder="2"', "right", "rtl"],
  ["Hebrew that is aligned left", "אב!", 'horizontal="left"', "left", "rtl"],
])("%s stands where its readers look for it", (_name, text, alignment, side, direction) => {
  const { start, direction: own } = written({ type: "text", text }, alignment);
  // The x is the left end of the text even when it runs from right to left, so a short text on the
  // right begins beyond 32, half the width.
  expect([start.x < 32 ? "left" : "right", own]).toEqual([side, direction]);
});

test("of a long text, only what can be seen is written", () => {
  const text = "word ".repeat(20_000);
  const lengthOf = (alignment: string) =>
    written({ type: "text", text }, alignment).texts.join("").length;
  // The text has 100,000 letters, but one that runs on to the right is cut to 1000 in a cell this
  // narrow.
  expect(lengthOf("")).toBeLessThan(2000);
  // Wrapped lines are skipped once they begin more than a line height below the cell.
  expect(lengthOf('wrapText="1"')).toBeLessThan(200);
  // All of it is pressed into the cell.
  expect(lengthOf('shrinkToFit="1"')).toBe(text.length);
});

test("texts fill their cell where they are told to", () => {
  const text = "a bc a bc a bc";
  const line = written({ type: "text", text }, 'horizontal="distributed"');
  expect(line.text).toBe("a bc a");
  expect(line.end).toBeCloseTo(64 - 2, 0);
  // The copies are joined into one piece, so a single call holds them all.
  expect(written({ type: "text", text: "ab" }, 'horizontal="fill"').text).toMatch(/^(?:ab){3,5}$/);
});

test.each([
  ["", "right", "foot"],
  ['horizontal="left" vertical="top"', "left", "head"],
])("a turned heading with the alignment '%s' stands at the %s and %s", (alignment, side, end) => {
  const { start } = written({ type: "text", text: "Name" }, `textRotation="90" ${alignment}`);
  // Turned by 90, a text reads upwards and starts at its lower end. At the foot that is close to
  // 100; at the head it is the length of the word further down than the top, hence 90 and not 50.
  expect([start.x < 32 ? "left" : "right", start.y > 90 ? "foot" : "head"]).toEqual([side, end]);
});

// At 45 degrees a line has about 1.41 times the padded height less one line height, so "tax" still
// fits. 160 leans as 70 does, but the other way. Without wrapping the line break is dropped.
test.each([
  [90, 'wrapText="1"', ["Value added", "tax", "of May"]],
  [180, 'wrapText="1"', ["Value added", "tax", "of May"]],
  [45, 'wrapText="1"', ["Value added tax", "of May"]],
  [70, 'wrapText="1"', ["Value added", "tax", "of May"]],
  [160, 'wrapText="1"', ["Value added", "tax", "of May"]],
  [90, "", ["Value added taxof May"]],
])("a heading that is turned by %i, %s has its lines", (rotation, alignment, lines) => {
  const text = "Value added tax\nof May";
  const { texts } = written({ type: "text", text }, `textRotation="${rotation}" ${alignment}`);
  expect(texts).toEqual(lines);
});

test("letters below each other go on in a second column", () => {
  const wordsIn = (alignment: string) => {
    const text = "Stack of";
    const { texts, start } = written({ type: "text", text }, `textRotation="255" ${alignment}`);
    // The last letter tells the columns apart: "f" is second in the right column when wrapped, but
    // eighth in the only column otherwise.
    return [texts.join(""), start.x > 32 && start.y < 40];
  };
  expect(wordsIn('wrapText="1" vertical="top"')).toEqual(["Stackof", true]);
  expect(wordsIn('vertical="top"')).toEqual(["Stack of", false]);
});

test("dashes and brackets in a column follow its direction", () => {
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  const lying: string[] = [];
  vi.spyOn(context, "fillText").mockImplementation((text) => {
    // A letter lies if it is turned by a quarter, which makes b the sine of 90 degrees, or if it
    // is written as an upright form of a bracket.
    if (context.getTransform().b === 1 || /[︵︶]/.test(text)) lying.push(text);
  });
  const look = { ...new CellBook(readModel(openWorkbook({ sheets: [""] })), "en-US").lookOf() };
  const format = { ...look.format, textRotation: 255 };
  const area = { x: 0, y: 0, width: 64, height: 300, roomLeft: 0, roomRight: 0 };
  paintCellText(context, { text: "データー（注）", side: "left" }, { ...look, format }, area);
  // Two dashes and two brackets; the other three letters stay upright.
  expect(lying).toHaveLength(4);
});

test.each([
  ["none", 0],
  ["single", 1],
  ["double", 2],
  ["doubleAccounting", 2],
])("a total that is underlined '%s' has %i lines below it", (kind, count) => {
  const value = { type: "number", number: 7 } as const;
  expect(written(value, "", `<u val="${kind}"/>`).lineCount).toBe(count);
});

test.each([90, 255])(
  "rows are as high as headings turned by %i need, up to a limit",
  (rotation) => {
    // The rows state no height, so it has to come from their texts of 5, 40 and 4000 letters.
    const rows = [1, 8, 800].map(
      (count) => `<row><c t="inlineStr" s="1"><is><t>${"Name ".repeat(count)}</t></is></c></row>`,
    );
    const styles = `<fonts><font><sz val="11"/><name val="Arial"/></font></fonts>
    <cellXfs><xf/><xf><alignment textRotation="${rotation}"/></xf></cellXfs>`;
    const archive = openWorkbook({ sheets: [`<sheetData>${rows.join("")}</sheetData>`], styles });
    const sheet = openSheet(readSheet(archive), new CellBook(readModel(archive), "en-US"));
    const [short = 0, long = 0, endless = 0] = [1, 2, 3].map((row) => sheet.rows.size(row));
    expect(short).toBeGreaterThan(40);
    expect(long).toBeGreaterThan(5 * short);
    expect(endless).toBe(546);
  },
);
