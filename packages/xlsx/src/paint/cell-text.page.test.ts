import { openWorkbook, readModel } from "@orvane/parsers/xlsx/workbook.fixture";
import { expect, test, vi } from "vitest";
import { CellBook } from "../sheet/cell-book.ts";
import { paintCellText } from "./cell-text.ts";

/** What is written of a cell whose corner is the origin. */
function written(number: number, width: number) {
  const styles = '<fonts><font><sz val="11"/><name val="Arial"/></font></fonts>';
  const cells = new CellBook(readModel(openWorkbook({ sheets: [""], styles })), "en-US");
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  const text = vi.spyOn(context, "fillText");
  const squeeze = vi.spyOn(context, "scale");
  const look = cells.lookOf();
  const cell = cells.textOf({ type: "number", number }, look)!;
  const area = { x: 0, y: 0, width, height: 20, roomLeft: 0, roomRight: 0 };
  paintCellText(context, cell, look, area);
  return { text: text.mock.calls[0]![0], isPressed: squeeze.mock.calls.length > 0 };
}

test.each([
  ["loses decimals before it is pressed together", 8.333333333, "8.33333", false],
  ["is pressed together before it becomes a power of ten", 12345678, "12345678", true],
  ["becomes a power of ten before it is hidden", 1234567890123, "1.2E+12", false],
])("a number that is too wide %s", (_name, number, text, isPressed) => {
  expect(written(number, 64)).toEqual({ text, isPressed });
});
