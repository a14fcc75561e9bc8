// Looks for words in what the cells of a sheet show. A sheet may have millions: texts that many of
// them share are looked at once, and the page goes on meanwhile.

import { isGeneralCode } from "@orvane/core/excel-number-format/general-section";
import type { SheetCell } from "@orvane/core/models/workbook";
import { pauses } from "@orvane/core/next-task";
import { numberSeparators } from "@orvane/core/number-symbols/separators";
import { textTest } from "@orvane/core/viewer/text-matcher";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import type { CellBook, CellLook } from "./cell-book.ts";
import { MergedBeside } from "./merged-beside.ts";
import { type OpenSheet, shownLook, shownText } from "./open-sheet.ts";

/** Whether the words are in a cell, as its reader sees it. */
export type CellTest = (sheet: OpenSheet, cell: SheetCell) => boolean;

/** One test serves all sheets of a workbook. */
export function cellTest(words: string, cells: CellBook): CellTest {
  const test = textTest(words);
  const shared = new Map<number, boolean>();
  const { group } = numberSeparators(cells.regionalFormat);
  // Who looks for 1529 means 1,529.57 as well.
  const isLongNumber = /\d{4}/.test(words);
  const holds = (text: string) =>
    test(text) || (isLongNumber && text.includes(group) && test(text.replaceAll(group, "")));
  const hasLetters = /\p{L}/u.test(words);
  const isPlainNumber = !/[^\s\d.,e+-]/i.test(words);
  /** Numbers are most of a large sheet, and few of them are written with letters. */
  const mayShow = ({ numberFormat }: CellLook) =>
    !hasLetters ||
    (isGeneralCode(numberFormat) ? isPlainNumber : /\p{L}|[^\0-\x7f]/u.test(numberFormat));
  return (sheet, cell) => {
    const { value, row, col } = cell;
    if (value.type === "empty") return false;
    const look = sheet.conditions.changeNumbers
      ? shownLook(sheet, cells, row, col, cell)
      : cells.lookOf(cell.styleIndex);
    if (value.type === "number" && !mayShow(look)) return false;
    // A format may hide a text, or write more beside it.
    const isShared = value.type === "shared" && isGeneralCode(look.numberFormat);
    const known = isShared ? shared.get(value.si) : undefined;
    const isFound = known ?? holds(shownText(sheet, cells, cell, look)?.text ?? "");
    if (isShared) shared.set(value.si, isFound);
    return isFound;
  };
}

/** In the order in which the sheet is read. Nothing once nobody wants it any more. */
export async function findCells(
  sheet: OpenSheet,
  test: CellTest,
  isWanted: () => boolean,
): Promise<CellAddress[]> {
  const found: CellAddress[] = [];
  const merged = new MergedBeside(sheet.worksheet.mergeCells);
  const pause = pauses();
  for (const { index, cells } of sheet.worksheet.rows) {
    const beside = merged.at(index);
    for (const cell of cells) {
      const { row, col } = cell;
      // Of merged cells only the first one shows what stands in it.
      const isCovered = beside.some(
        ({ startRow, startCol, endCol }) =>
          startCol <= col && col <= endCol && (startRow < row || startCol < col),
      );
      if (!isCovered && test(sheet, cell)) found.push({ row, col });
    }
    const rest = pause();
    if (rest) await rest;
    if (!isWanted()) return [];
  }
  return found;
}
