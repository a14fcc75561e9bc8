// What a table style gives the cells of one table. Cells that meet the same parts of the
// style share the look of their text; borders hang on the exact place, since a part's
// outer border runs around all its cells and its inner ones between them.

import { definedOnly } from "@orvane/core/defined-only";
import type { Borders, CellLook, TableConditions } from "../styles/table-look.ts";
import { layCells, layParts, type TableStyle, type TableStylePart } from "../styles/table-style.ts";
import type { TextCascade } from "../styles/text-cascade.ts";

export interface CellInTable {
  readonly row: number;
  readonly rowCount: number;
  /** Cells of the row, not columns of the grid. */
  readonly column: number;
  readonly columnCount: number;
}

/**
 * The settled look of one cell: its `borders` already fit the exact place, and its text is read
 * with `cascade`.
 */
export interface CellStyle extends CellLook {
  readonly cascade: TextCascade;
}

/** The cells that a part of a style covers. */
interface Region {
  readonly part: string;
  /**
   * Both ends count as covered, so a region of one row has `top` equal to `bottom`.
   */
  readonly top: number;
  readonly bottom: number;
  readonly left: number;
  readonly right: number;
}

interface PartsLook {
  readonly cascade: TextCascade;
  readonly cell: CellLook;
}

export class CellStyles {
  /**
   * Keyed by the names of the parts that a cell meets, joined in order; cells with the same key
   * get the same object.
   */
  readonly #looks = new Map<string, PartsLook>();
  readonly #rowBandSize: number;
  readonly #columnBandSize: number;

  readonly #style: TableStyle;
  readonly #conditions: TableConditions;
  readonly #cascade: TextCascade;

  constructor(style: TableStyle, conditions: TableConditions, cascade: TextCascade) {
    this.#style = style;
    this.#conditions = conditions;
    this.#cascade = cascade;
    const { rowBandSize = 1, columnBandSize = 1 } = style.whole.table;
    // A size of 0 would make `bandOf` divide by zero, and a negative one would count backwards.
    this.#rowBandSize = Math.max(1, rowBandSize);
    this.#columnBandSize = Math.max(1, columnBandSize);
  }

  /** `exception`: borders that the row has in place of the table's. */
  at(place: CellInTable, exception: Borders | undefined): CellStyle {
    // Parts that the style lacks go before the key is built, so cells that differ only in such
    // parts still share one look.
    const regions = this.#regionsAt(place).filter(({ part }) => this.#style.parts.has(part));
    const { cascade, cell } = this.#lookOf(regions);
    const borders = { ...cell.borders };
    const { whole, parts } = this.#style;
    const lay = (stated: Borders | undefined, region: Region) => {
      // Object.assign copies undefined values too, so an unstated side would wipe out one laid
      // before; hence the `definedOnly` in `bordersInside`.
      if (stated) Object.assign(borders, bordersInside(stated, region, place));
    };
    // Later calls win, side by side: the whole table first, then the parts from weak to strong,
    // and the row's exception last.
    const table = wholeTable(place);
    lay(whole.cell.borders, table);
    for (const region of regions) {
      const part = parts.get(region.part);
      lay(part?.table.borders, region);
      lay(part?.cell.borders, region);
    }
    lay(exception, table);
    return { ...cell, borders, cascade };
  }

  #lookOf(regions: readonly Region[]): PartsLook {
    const key = regions.map(({ part }) => part).join();
    const known = this.#looks.get(key);
    if (known) return known;
    const parts = regions.flatMap(({ part }): TableStylePart[] => {
      const look = this.#style.parts.get(part);
      return look ? [look] : [];
    });
    const { run, paragraph, cell } = layParts([this.#style.whole, ...parts]);
    // Shading that the parts state for tables is laid first and `cell` last, so a fill stated for
    // cells wins.
    const tables = [this.#style.whole, ...parts].map(({ table }) => ({ shading: table.shading }));
    // Borders are cleared because they depend on the place, while this object is shared by cells
    // in other places.
    const look = {
      cascade: this.#cascade.inTable({ run, paragraph }),
      cell: { ...layCells([...tables, cell]), borders: undefined },
    };
    this.#looks.set(key, look);
    return look;
  }

  /** The weakest first. */
  #regionsAt(place: CellInTable): Region[] {
    const { row, rowCount, column, columnCount } = place;
    const conditions = this.#conditions;
    const [lastRow, lastColumn] = [rowCount - 1, columnCount - 1];
    const isFirstRow = conditions.firstRow && row === 0;
    // Without `row > 0` the only row of a table could count as first and last at once.
    const isLastRow = conditions.lastRow && row === lastRow && row > 0;
    const isFirstColumn = conditions.firstColumn && column === 0;
    const isLastColumn = conditions.lastColumn && column === lastColumn && column > 0;
    const table = wholeTable(place);
    const rowOnly = { ...table, top: row, bottom: row };
    const columnOnly = { ...table, left: column, right: column };
    const corner = { ...rowOnly, left: column, right: column };
    const regions: Region[] = [];
    if (conditions.columnBands && !isFirstColumn && !isLastColumn) {
      const band = bandOf(column, conditions.firstColumn, this.#columnBandSize);
      // With five columns, a look of their own for the first and the last, and bands of two,
      // column 3 lies in the band from 3 to 4. Cutting it at 3 puts the band's outer right border
      // before the last column.
      const right = Math.min(band.end, lastColumn - (conditions.lastColumn ? 1 : 0));
      regions.push({ ...table, part: `band${band.parity}Vert`, left: band.start, right });
    }
    if (conditions.rowBands && !isFirstRow && !isLastRow) {
      const band = bandOf(row, conditions.firstRow, this.#rowBandSize);
      const bottom = Math.min(band.end, lastRow - (conditions.lastRow ? 1 : 0));
      regions.push({ ...table, part: `band${band.parity}Horz`, top: band.start, bottom });
    }
    // The stronger ones follow: columns, then rows over them, then corners over both.
    if (isFirstColumn) regions.push({ ...columnOnly, part: "firstCol" });
    if (isLastColumn) regions.push({ ...columnOnly, part: "lastCol" });
    if (isFirstRow) regions.push({ ...rowOnly, part: "firstRow" });
    if (isLastRow) regions.push({ ...rowOnly, part: "lastRow" });
    if (isFirstRow && isFirstColumn) regions.push({ ...corner, part: "nwCell" });
    if (isFirstRow && isLastColumn) regions.push({ ...corner, part: "neCell" });
    if (isLastRow && isFirstColumn) regions.push({ ...corner, part: "swCell" });
    if (isLastRow && isLastColumn) regions.push({ ...corner, part: "seCell" });
    return regions;
  }
}

function wholeTable({ rowCount, columnCount }: CellInTable): Region {
  return { part: "wholeTable", top: 0, bottom: rowCount - 1, left: 0, right: columnCount - 1 };
}

/** Bands are counted from behind a first row or column that has a look of its own. */
function bandOf(index: number, skipsFirst: boolean, size: number) {
  // Index 4 behind a first row, with bands of two, gives band 1 from 3 to 4 and parity 2. The
  // skipped index 0 must not be passed, as it would fall into band -1.
  const first = skipsFirst ? 1 : 0;
  const band = Math.floor((index - first) / size);
  const start = first + band * size;
  return { parity: band % 2 === 0 ? 1 : 2, start, end: start + size - 1 };
}

/**
 * On the edge of the region a cell takes the outer line, elsewhere the inner one. In a first row
 * of two cells, the left cell gets `insideV` on its right and the right cell gets it on its left.
 */
function bordersInside(stated: Borders, region: Region, { row, column }: CellInTable): Borders {
  return definedOnly({
    top: row === region.top ? stated.top : stated.insideH,
    bottom: row === region.bottom ? stated.bottom : stated.insideH,
    left: column === region.left ? stated.left : stated.insideV,
    right: column === region.right ? stated.right : stated.insideV,
  });
}
