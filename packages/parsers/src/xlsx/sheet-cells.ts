// The rows of a sheet with the values that were stored for them.

import { dateToSerial } from "@orvane/core/excel-number-format/date-serials";
import { LAST_COLUMN, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import type { CellValue, SheetCell, SheetRow } from "@orvane/core/models/workbook";
import {
  attribute,
  booleanAttribute,
  child,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { ArrayCells } from "./array-cells.ts";
import type { CellColors } from "./cell-colors.ts";
import { readCellPlace, readCellRange } from "./cell-places.ts";
import { cellText, readRichText, unescaped } from "./rich-text.ts";
import { heightWithin } from "./sheet-measures.ts";

/** What a workbook has to say of its cells. */
interface CellsBook {
  readonly colors: CellColors;
  readonly usesDate1904: boolean;
}

/** Rows and cells without a place follow the one before them. */
export function* readRows(rows: Iterable<XmlElement>, book: CellsBook): Generator<SheetRow> {
  const arrays = new ArrayCells();
  let index = 0;
  for (const row of rows) {
    if (row.name !== "x:row") continue;
    // The count moves on even for a row that is then skipped: after one with r="0", a row without
    // a number becomes row 1.
    index = numberAttribute(row, "r") ?? index + 1;
    if (!(index >= 1 && index <= LAST_ROW)) continue;
    const height = numberAttribute(row, "ht");
    // This may come to false, undefined or 0 as well as a number. None of these is passed on as a
    // style, so style 0 counts as no style.
    const styleIndex = booleanAttribute(row, "customFormat") && numberAttribute(row, "s");
    // Rows that open arrays still owe come first, which keeps the indexes rising. This has to
    // happen before `readCells`, which may begin further arrays in this row.
    if (arrays.areOpen) yield* arrays.rowsBefore(index);
    const cells = readCells(row, index, book, arrays);
    yield {
      index,
      height: height === undefined ? null : heightWithin(height),
      cells: arrays.addTo(cells, index, styleIndex || undefined),
      ...(booleanAttribute(row, "hidden") && { hidden: true }),
      ...(styleIndex && { styleIndex }),
    };
  }
  // The bound itself is left out, so one more than the last row lets arrays reach down to that
  // row.
  yield* arrays.rowsBefore(LAST_ROW + 1);
}

/** Cells are many: what most of them lack costs them nothing. */
function readCells(
  row: XmlElement,
  rowIndex: number,
  book: CellsBook,
  arrays: ArrayCells,
): SheetCell[] {
  const cells: SheetCell[] = [];
  let col = 0;
  for (const element of row.children) {
    if (element.name !== "x:c") continue;
    col = readCellPlace(attribute(element, "r"))?.col ?? col + 1;
    // Cells without a place that follow such a cell count on from it, and so are skipped with it.
    if (col > LAST_COLUMN) continue;
    const cell: Writable<SheetCell> = { row: rowIndex, col, value: readValue(element, book) };
    const written = child(element, "x:f");
    if (written) {
      // A cell that merely belongs to a shared formula may have an empty element. It then gets no
      // formula of its own, just the number of its group.
      if (written.text) cell.formula = written.text;
      const group = attribute(written, "t") === "shared" && numberAttribute(written, "si");
      // Group 0 is a real group, so the type is tested and not whether the value is truthy.
      if (typeof group === "number") cell.formulaGroup = group;
      const array =
        attribute(written, "t") === "array" ? readCellRange(attribute(written, "ref")) : undefined;
      if (array) {
        cell.arrayRange = array;
        const isAlone = array.startRow === array.endRow && array.startCol === array.endCol;
        if (isAlone && attribute(element, "cm")) cell.growsWithResult = true;
        arrays.begin(array, cell.value.type === "empty");
      }
    }
    // The number is taken for error cells alone, and 0 counts as none.
    const richValue = cell.value.type === "error" && numberAttribute(element, "vm");
    if (richValue) cell.richValue = richValue;
    const styleIndex = numberAttribute(element, "s");
    if (styleIndex) cell.styleIndex = styleIndex;
    cells.push(cell);
  }
  return cells;
}

type Writable<Item> = { -readonly [Member in keyof Item]: Item[Member] };

function readValue(cell: XmlElement, book: CellsBook): CellValue {
  const type = attribute(cell, "t") ?? "n";
  if (type === "inlineStr") {
    const item = child(cell, "x:is");
    return item ? { type: "text", ...readRichText(item, book.colors) } : { type: "empty" };
  }
  const stored = child(cell, "x:v")?.text;
  // A formula's text may be empty; anything else that says nothing is no value.
  if (stored === undefined || (type !== "str" && stored.trim() === "")) return { type: "empty" };
  // Blank texts are gone by now, except for "str". This matters below, since `Number` would turn
  // them into 0.
  switch (type) {
    case "s": {
      const si = Number(stored);
      return Number.isFinite(si) ? { type: "shared", si } : { type: "empty" };
    }
    case "str":
      return { type: "text", text: cellText(unescaped(stored)) };
    case "b":
      return { type: "boolean", boolean: stored.trim() === "1" };
    case "e":
      return { type: "error", error: cellText(stored) };
    // A time without a zone would be read in that of the machine. With Z at its end it is UTC, so
    // the same file gives the same serial everywhere.
    case "d": {
      // Dates are stored as ISO text there.
      const ms = Date.parse(stored.endsWith("Z") ? stored : `${stored}Z`);
      // What can't be parsed as a date is still shown, as the text that was stored.
      if (Number.isNaN(ms)) return { type: "text", text: cellText(stored) };
      return { type: "number", number: dateToSerial(new Date(ms), book.usesDate1904) };
    }
    // Numbers come here, with or without a stated type, and so do types that have no case above:
    // "12.50" becomes 12.5, while "abc" stays a text.
    default: {
      const number = Number(stored);
      return Number.isFinite(number)
        ? { type: "number", number }
        : { type: "text", text: cellText(stored) };
    }
  }
}
