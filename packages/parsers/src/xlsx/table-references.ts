// Formulas may name cells by a table and the titles of its columns: "Trees[Price]". They read
// as those with places once these stand there instead.

import { columnName } from "@orvane/core/formulas/column-names";
import { isSameSheet, quotedSheet } from "@orvane/core/formulas/sheet-names";
import type { CellRange, NamedFormula } from "@orvane/core/models/workbook";
import { attribute, child, childrenOf, numberAttribute } from "../xml/xml-element.ts";
import { type CellAddress, readCellRange } from "./cell-places.ts";
import type { WorkbookFile } from "./workbook-file.ts";

/**
 * `range` includes the rows of titles and totals. `columns` holds titles as `titleKey` leaves
 * them, from left to right, so the index of a title is its distance from `range.startCol`. Whoever
 * looks one up has to pass it through `titleKey` too.
 */
export interface NamedTable {
  readonly name: string;
  readonly sheet: string;
  readonly range: CellRange;
  readonly headerRows: number;
  readonly totalRows: number;
  readonly columns: readonly string[];
}

/**
 * Tables without a readable range are left out, as nothing could stand in their place. One that
 * doesn't give its counts has one row of titles and none of totals.
 */
export function readNamedTables(workbook: WorkbookFile): NamedTable[] {
  const { file } = workbook;
  return workbook.sheets.flatMap((sheet) => {
    const parts = file.relationshipsOf(workbook.partOfSheet(sheet) ?? "").partsOfKind("table");
    return parts.flatMap((part) => {
      const table = file.readXml(part);
      const range = readCellRange(attribute(table, "ref"));
      const columns = childrenOf(child(table, "x:tableColumns"), "x:tableColumn");
      if (!range) return [];
      return [
        {
          name: attribute(table, "displayName") ?? attribute(table, "name") ?? "",
          sheet: sheet.name,
          range,
          headerRows: numberAttribute(table, "headerRowCount") ?? 1,
          totalRows: numberAttribute(table, "totalsRowCount") ?? 0,
          columns: columns.map((column) => titleKey(attribute(column, "name") ?? "")),
        },
      ];
    });
  });
}

/** Line feeds are written as "_x000a_" in a table, and as they are in formulas. */
const titleKey = (title: string): string =>
  title
    .replace(/_x000a_/gi, "\n")
    .replace(/\s+/g, " ")
    .toLowerCase();

/** Texts and names of sheets come first, as they may hold brackets. */
const reference =
  /"(?:[^"]|"")*"|'(?:[^']|'')*'!|((?<![\p{L}\p{N}_.])[\p{L}_][\p{L}\p{N}_.]*)?\[((?:[^[\]']|'.|\[(?:[^[\]']|'.)*\])*)\]/gsu;
/** Some programs leave out the brackets around a title: "[#This Row],Price". */
const item = /\[((?:[^[\]']|'.)*)\]|((?:[^[\],:']|'.)+)/gs;

/** A table's name alone means its rows without titles and totals. */
export const tableNames = (tables: readonly NamedTable[]): NamedFormula[] =>
  tables.flatMap((table) => {
    // Empty content asks for no part and no column, which `rangeIn` takes as all columns of the
    // data rows. The place is only looked at for "#This Row", so any will do here.
    const range = rangeIn(table, "", { row: 0, col: 0 });
    return range ? [{ name: table.name, formula: placesOf(table, range) }] : [];
  });

/**
 * Places are written with "$" on both column and row. A range of one cell is written once, as
 * "$B$2" and not "$B$2:$B$2".
 */
function placesOf(
  { sheet }: NamedTable,
  { startRow, startCol, endRow, endCol }: CellRange,
): string {
  const first = `$${columnName(startCol)}$${startRow}`;
  const last = `$${columnName(endCol)}$${endRow}`;
  return `${quotedSheet(sheet)}!${first === last ? first : `${first}:${last}`}`;
}

/** What isn't understood stays as it is. */
export function withPlaces(
  formula: string,
  sheet: string,
  place: CellAddress,
  tables: readonly NamedTable[],
): string {
  return formula.replace(reference, (found: string, name?: string, content?: string) => {
    // Quoted texts and sheet names match without the group for content. Matching them whole keeps
    // brackets inside them from being taken for a reference. Empty brackets give "" instead of
    // undefined, and go on.
    if (content === undefined) return found;
    // Without a name, as in "[Price]", the table is the one around the formula's own cell. Names
    // are compared without regard to case.
    const table = tables.find((one) =>
      name === undefined
        ? isSameSheet(one.sheet, sheet) && isWithin(one.range, place)
        : one.name.toLowerCase() === name.toLowerCase(),
    );
    const range = table && rangeIn(table, content, place);
    return range ? placesOf(table, range) : found;
  });
}

const isWithin = ({ startRow, startCol, endRow, endCol }: CellRange, { row, col }: CellAddress) =>
  row >= startRow && row <= endRow && col >= startCol && col <= endCol;

/**
 * Undefined means that some item could not be resolved, and `withPlaces` then leaves the reference
 * as written.
 */
function rangeIn(table: NamedTable, content: string, { row }: CellAddress): CellRange | undefined {
  // Only an inner bracket makes a list of items. Otherwise the whole content is one item, so the
  // title "Price, net" keeps its comma. "[#This Row],Price" gives "#This Row" and "Price". Blanks
  // between items come out as "" and are filtered out below.
  const items = /^(?:[^[']|'.)*\[/s.test(content)
    ? Array.from(content.matchAll(item), ([, text, bare = ""]) => text ?? bare.trim())
    : [content];
  // A title that itself begins with "#" is written "'#", so it doesn't pass for a part. The
  // apostrophe goes away only when columns are looked up.
  const isPart = (text: string) => text.startsWith("#");
  const { range, headerRows, totalRows } = table;
  // A table in rows 1 to 10 with one row of titles and one of totals has its data in rows 2 to 9.
  const firstRow = range.startRow + headerRows;
  const lastRow = range.endRow - totalRows;
  const rows = items.filter(isPart).map((text): readonly [number, number] | undefined => {
    switch (text.toLowerCase()) {
      case "#all":
        return [range.startRow, range.endRow];
      case "#data":
        return [firstRow, lastRow];
      case "#headers":
        return headerRows > 0 ? [range.startRow, firstRow - 1] : undefined;
      case "#totals":
        return totalRows > 0 ? [lastRow + 1, range.endRow] : undefined;
      case "#this row":
        // Holds only beside the data. Formulas of defined names come with row 0 and so get no row.
        return row >= firstRow && row <= lastRow ? [row, row] : undefined;
      default:
        return undefined;
    }
  });
  const columns = items
    .filter((text) => text !== "" && !isPart(text))
    .map((text) => table.columns.indexOf(titleKey(text.replace(/'(.)/gs, "$1"))));
  // One unknown part or title gives up the whole reference, rather than giving a range that leaves
  // it out.
  if (rows.includes(undefined) || columns.includes(-1)) return undefined;
  // Several parts are joined from their lowest row to their highest. In the table above,
  // "#Headers" with "#Data" gives 1, 1, 2 and 9, so rows 1 to 9. Columns work alike: "[A]:[C]" at
  // 0 and 2 takes in the one between.
  const ends = rows.length > 0 ? rows.flatMap((one) => one ?? []) : [firstRow, lastRow];
  const places = columns.length > 0 ? columns : [0, range.endCol - range.startCol];
  return {
    startRow: Math.min(...ends),
    endRow: Math.max(...ends),
    startCol: range.startCol + Math.min(...places),
    endCol: range.startCol + Math.max(...places),
  };
}
