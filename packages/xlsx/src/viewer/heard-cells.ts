// The cells in sight, for those who hear them: a grid whose rows lie in the canvas, where the
// browser shows nothing of them. The picked cell is told whenever it is another one.

import { columnName } from "@orvane/core/formulas/column-names";
import { covers } from "@orvane/core/models/cell-ranges";
import type { CellRange } from "@orvane/core/models/workbook";
import type { CellBook } from "../sheet/cell-book.ts";
import { cellsOfRow, type OpenSheet, textOfCell } from "../sheet/open-sheet.ts";
import { type CellPlace, panesOf, type SheetWindow } from "../sheet/sheet-window.ts";
import type { SheetSurface } from "./sheet-surface.ts";

export interface HeardSheet {
  readonly sheet: OpenSheet;
  readonly cells: CellBook;
  readonly window: SheetWindow;
  readonly focus: CellPlace;
  readonly picked: CellRange;
}

/** Whoever scrolls or holds an arrow key down is not held up. */
const REST_MS = 80;

export class HeardCells {
  readonly #surface: SheetSurface;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #told: HeardSheet | undefined;
  #places = "";

  constructor(surface: SheetSurface) {
    this.#surface = surface;
  }

  /**
   * Called after every change of what is to be seen. There is nothing to hear while there
   * are no cells.
   */
  update(heard: HeardSheet | undefined): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#tell(heard), REST_MS);
  }

  destroy(): void {
    clearTimeout(this.#timer);
  }

  #tell(heard: HeardSheet | undefined): void {
    const { host, canvas } = this.#surface;
    const rows = heard ? rowsInSight(heard) : [];
    const columns = heard ? columnsInSight(heard) : [];
    const places = JSON.stringify([rows, columns, heard?.focus, heard?.picked]);
    // Many paints change nothing of this.
    if (heard?.sheet === this.#told?.sheet && places === this.#places) return;
    this.#told = heard;
    this.#places = places;
    const cells = heard && new CellTeller(heard, rows);
    canvas.replaceChildren(...(cells ? rows.map((row) => cells.tellRow(row, columns)) : []));
    canvas.role = heard ? "rowgroup" : null;
    const { worksheet, lastRow, lastColumn } = heard?.sheet ?? {};
    Object.assign(host, {
      role: heard ? "grid" : null,
      ariaLabel: worksheet?.name ?? null,
      ariaMultiSelectable: heard ? "true" : null,
      ariaRowCount: lastRow ?? null,
      ariaColCount: lastColumn ?? null,
      ariaActiveDescendantElement: (heard && cells?.elementAt(heard.focus)) ?? null,
    });
  }
}

function rowsInSight({ sheet, window }: HeardSheet): readonly number[] {
  const { rows, lastRow } = sheet;
  const places = panesOf(sheet, window).flatMap(({ cellsY, height }) =>
    rows.shownPlaces(rows.placeAt(cellsY, lastRow), rows.placeAt(cellsY + height, lastRow)),
  );
  return [...new Set(places)];
}

function columnsInSight({ sheet, window }: HeardSheet): readonly number[] {
  const { columns, lastColumn } = sheet;
  const places = panesOf(sheet, window).flatMap(({ cellsX, width }) => {
    const start = columns.onScreen(cellsX, cellsX + width);
    const end = columns.placeAt(start + width, lastColumn);
    return columns.shownPlaces(columns.placeAt(start, lastColumn), end);
  });
  return [...new Set(places)];
}

class CellTeller {
  readonly #heard: HeardSheet;
  readonly #merged: readonly CellRange[];
  /** The element of each cell, by its first place. */
  readonly #elements = new Map<string, HTMLElement>();

  constructor(heard: HeardSheet, rows: readonly number[]) {
    this.#heard = heard;
    const [first = 0, last = 0] = [rows[0], rows.at(-1)];
    this.#merged = heard.sheet.worksheet.mergeCells.filter(
      ({ startRow, endRow }) => startRow <= last && endRow >= first,
    );
  }

  elementAt(place: CellPlace): HTMLElement | null {
    const { row, col } = this.#firstOf(place);
    return this.#elements.get(`${row} ${col}`) ?? null;
  }

  tellRow(row: number, columns: readonly number[]): HTMLElement {
    const element = document.createElement("div");
    element.role = "row";
    element.ariaRowIndex = String(row);
    for (const col of columns) {
      const first = this.#firstOf({ row, col });
      const key = `${first.row} ${first.col}`;
      if (this.#elements.has(key)) continue;
      const cell = this.#tellCell(first);
      cell.ariaColIndex = String(col);
      this.#elements.set(key, cell);
      element.append(cell);
    }
    return element;
  }

  #tellCell({ row, col }: CellPlace): HTMLElement {
    const { sheet, cells, picked } = this.#heard;
    const own = cellsOfRow(sheet, row).get(col);
    const text = own ? textOfCell(sheet, cells, own, { row, col }) : "";
    const cell = document.createElement("div");
    cell.role = "gridcell";
    cell.textContent = `${columnName(col)}${row}${text && `, ${text}`}`;
    cell.ariaSelected = String(covers(picked, row, col));
    return cell;
  }

  /** Merged cells are one. */
  #firstOf({ row, col }: CellPlace): CellPlace {
    const merged = this.#merged.find((one) => covers(one, row, col));
    return merged ? { row: merged.startRow, col: merged.startCol } : { row, col };
  }
}
