// What the style of a table makes of its cells. Whatever a cell says of its own look counts
// more: the table only fills in what it has as all cells do.

import { covers } from "@orvane/core/models/cell-ranges";
import type {
  CellBorder,
  CellFont,
  CellRange,
  CellSide,
  SheetTable,
  TablePart,
  TablePartKind,
  Worksheet,
} from "@orvane/core/models/workbook";
import type { CellBook, CellLook } from "./cell-book.ts";
import { countBefore } from "./sheet-axis.ts";

/**
 * Finds the table around a cell, lays the parts of its style that reach the cell over each other,
 * and puts the result beneath what the cell says of itself.
 */
export class TableLooks {
  readonly #worksheet: Worksheet;
  readonly #cells: CellBook;
  /**
   * Numbers of the hidden rows in ascending order, gathered when stripes first need them and not
   * renewed afterwards.
   */
  #hiddenRows: readonly number[] | undefined;

  constructor(worksheet: Worksheet, cells: CellBook) {
    this.#worksheet = worksheet;
    this.#cells = cells;
  }

  get isEmpty(): boolean {
    return !this.#worksheet.tables?.length;
  }

  lookAt(row: number, column: number, own: CellLook): CellLook {
    const table = this.#worksheet.tables?.find(({ range }) => covers(range, row, column));
    if (!table) return own;
    let font: Partial<CellFont> = {};
    let { fill } = own;
    const lines: Lines = {};
    // Later parts win over earlier ones, for each property of the font, for the ground and for
    // each line. The order of the parts therefore decides the look.
    for (const part of table.parts) {
      const area = this.#areaOf(table, part, row, column);
      if (!area) continue;
      font = { ...font, ...part.font };
      if (part.fill && own.fill.patternType === "none") fill = part.fill;
      addLines(lines, part, area, row, column);
    }
    // Sides without a line are dropped. They are spread last, so an empty one would wipe out the
    // line of the table.
    const stated = Object.entries(own.borders).filter(([, line]) => line);
    return {
      ...own,
      font: filledIn(own.font, font, this.#cells.lookOf().font),
      fill,
      borders: { ...own.borders, ...lines, ...Object.fromEntries(stated) },
    };
  }

  /** The cells around a place that belong to a part together with it. */
  #areaOf(
    table: SheetTable,
    { kind }: TablePart,
    row: number,
    column: number,
  ): CellRange | undefined {
    const { range, headerRows, totalRows, groupRows = [] } = table;
    // In B1:D5 with one heading and one total, row 1 is a heading as 1 < 1 + 1, and row 5 a total
    // as 5 > 5 - 1. Without totals no row is beyond the end.
    const isHeader = row < range.startRow + headerRows;
    const isTotal = row > range.endRow - totalRows;
    const isFirst = column === range.startCol;
    const isLast = column === range.endCol;
    const itsRow = { ...range, startRow: row, endRow: row };
    const itsColumn = { ...range, startCol: column, endCol: column };
    const itself = { ...itsRow, startCol: column, endCol: column };
    switch (kind) {
      case "wholeTable":
        return range;
      case "firstRowStripe":
      case "secondRowStripe": {
        if (isHeader || isTotal) return undefined;
        const sizes = stripeSizes(table, "firstRowStripe", "secondRowStripe");
        const place = this.#shownPlace(table, row);
        const stripe = stripeAt(place, sizes, kind === "firstRowStripe");
        if (!stripe) return undefined;
        return { ...range, startRow: row - stripe.before, endRow: row + stripe.behind };
      }
      case "firstColumnStripe":
      case "secondColumnStripe": {
        if (isHeader || isTotal) return undefined;
        const sizes = stripeSizes(table, "firstColumnStripe", "secondColumnStripe");
        // Counts from the first column of the table. Hidden columns count here, unlike hidden rows
        // in the stripes above.
        const stripe = stripeAt(column - range.startCol, sizes, kind === "firstColumnStripe");
        if (!stripe) return undefined;
        return { ...range, startCol: column - stripe.before, endCol: column + stripe.behind };
      }
      case "lastColumn":
        return isLast ? itsColumn : undefined;
      case "firstColumn":
        return isFirst ? itsColumn : undefined;
      case "headerRow":
        return isHeader ? itsRow : undefined;
      case "totalRow":
        return isTotal ? itsRow : undefined;
      case "firstHeaderCell":
        return isHeader && isFirst ? itself : undefined;
      case "lastHeaderCell":
        return isHeader && isLast ? itself : undefined;
      case "firstTotalCell":
        return isTotal && isFirst ? itself : undefined;
      case "lastTotalCell":
        return isTotal && isLast ? itself : undefined;
      case "firstRowSubheading":
        // The number of group rows before this one is also its index, if it is one itself: with
        // rows 2 and 5, row 5 has one before it and stands at 1. This needs an ascending list.
        return groupRows[countBefore(groupRows, row)] === row ? itsRow : undefined;
    }
  }

  /** Places count from 0 below the headings. Stripes follow the rows that a filter leaves. */
  #shownPlace(table: SheetTable, row: number): number {
    const { range, headerRows } = table;
    const first = range.startRow + headerRows;
    this.#hiddenRows ??= this.#worksheet.rows
      .filter(({ hidden }) => hidden)
      .map(({ index }) => index)
      .sort((one, other) => one - other);
    // The difference leaves out rows that are hidden above the table. With a heading in row 1 and
    // row 3 hidden, row 4 gets 4 - 2 - 1 = 1.
    const hidden = countBefore(this.#hiddenRows, row) - countBefore(this.#hiddenRows, first);
    return row - first - hidden;
  }
}

function stripeSizes(table: SheetTable, ...kinds: readonly TablePartKind[]): readonly number[] {
  // A stripe whose part is missing or has no size is one row or column wide, so that the other
  // kind still alternates with it.
  return kinds.map((kind) => table.parts.find((part) => part.kind === kind)?.size ?? 1);
}

/** How much of its stripe lies before a place, and how much behind it. */
function stripeAt(place: number, [first = 1, second = 1]: readonly number[], isFirst: boolean) {
  // With stripes of 2 and 1, place 4 gives 4 % 3 = 1: the last of a first stripe, with one before
  // it and none behind. Place 5 gives 2, which is the whole second stripe.
  const within = place % (first + second);
  if (within < first !== isFirst) return undefined;
  return isFirst
    ? { before: within, behind: first - 1 - within }
    : { before: within - first, behind: first + second - 1 - within };
}

/**
 * A side for which no part has a line is absent rather than empty, so the cell's own entry stays
 * when these are spread over it.
 */
type Lines = { [Side in CellSide]?: CellBorder };

/** A part has other lines at its edges than inside. */
function addLines(
  lines: Lines,
  { borders = {}, horizontal, vertical }: TablePart,
  area: CellRange,
  row: number,
  column: number,
): void {
  // An area of a single row has both its top and its bottom at the edge, so the horizontal line
  // isn't used there.
  const at = {
    left: column === area.startCol ? borders.left : vertical,
    right: column === area.endCol ? borders.right : vertical,
    top: row === area.startRow ? borders.top : horizontal,
    bottom: row === area.endRow ? borders.bottom : horizontal,
  };
  for (const side of ["left", "right", "top", "bottom"] as const) {
    const line = at[side];
    // A part without a line on this side leaves the one of an earlier part in place.
    if (line) lines[side] = line;
  }
}

/** What a cell's font has as all cells do is left to the table. */
function filledIn(own: CellFont, table: Partial<CellFont>, usual: CellFont): CellFont {
  // Compares property by property with the usual font. A cell that states the usual value can't be
  // told from one that states nothing, so the table wins there, too.
  const taken = Object.entries(table).filter(
    ([name]) => own[name as keyof CellFont] === usual[name as keyof CellFont],
  );
  return taken.length > 0 ? { ...own, ...Object.fromEntries(taken) } : own;
}
