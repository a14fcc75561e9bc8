// The picked cell and its neighbours in the row, for those who hear them: a grid in the canvas,
// where the browser shows nothing of it. Its cells have no size, and screen readers take all such
// cells for one line: of a grid with every row in sight, they would read out all.

import { columnName } from "@orvane/core/formulas/column-names";
import { covers } from "@orvane/core/models/cell-ranges";
import type { CellRange } from "@orvane/core/models/workbook";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import { cornerOf } from "../sheet/cell-areas.ts";
import type { CellBook } from "../sheet/cell-book.ts";
import { cellsOfRow, type OpenSheet, textOfCell } from "../sheet/open-sheet.ts";
import { panesOf, type SheetWindow } from "../sheet/sheet-window.ts";
import type { SheetSurface } from "./sheet-surface.ts";

export interface HeardSheet {
  readonly sheet: OpenSheet;
  readonly cells: CellBook;
  readonly window: SheetWindow;
  readonly focus: CellAddress;
  readonly picked: CellRange;
}

/** Whoever scrolls or holds an arrow key down is not held up. */
const REST_MS = 80;
/**
 * Screen readers hear first of the sheet, and then of the cell. Told both at once, they read out
 * the whole row.
 */
const ENTERED_MS = 400;

export class HeardCells {
  readonly #surface: SheetSurface;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #told: HeardSheet | undefined;
  #places = "";
  #row: HeardRow | undefined;
  #picked: HTMLElement | null = null;
  #entering: ReturnType<typeof setTimeout> | undefined;

  constructor(surface: SheetSurface) {
    this.#surface = surface;
    surface.host.addEventListener("focus", () => {
      clearTimeout(this.#entering);
      this.#entering = setTimeout(() => {
        this.#entering = undefined;
        this.#tellPicked();
      }, ENTERED_MS);
      this.#tellPicked();
    });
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
    clearTimeout(this.#entering);
  }

  #tellPicked(): void {
    this.#surface.host.ariaActiveDescendantElement = this.#entering ? null : this.#picked;
  }

  #tell(heard: HeardSheet | undefined): void {
    const { host, canvas } = this.#surface;
    const columns = heard ? columnsInSight(heard) : [];
    const places = JSON.stringify([columns, heard?.focus, heard?.picked]);
    // Many paints change nothing of this.
    if (heard?.sheet === this.#told?.sheet && places === this.#places) return;
    const isSameSheet = heard?.sheet.worksheet.name === this.#told?.sheet.worksheet.name;
    const left = isSameSheet ? this.#row : undefined;
    this.#row = heard && rowOf(heard, left);
    this.#told = heard;
    this.#places = places;
    this.#picked = (heard && this.#row?.tell(heard, columns)) ?? null;
    if (!this.#row) canvas.replaceChildren();
    else if (this.#row !== left) {
      // Whoever is still at a cell that is gone hears nothing of the next one.
      const rows = left ? [left, this.#row] : [this.#row];
      rows.sort((one, other) => one.row - other.row);
      keepChildren(
        canvas,
        rows.map(({ element }) => element),
      );
    }
    canvas.role = heard ? "rowgroup" : null;
    // Screen readers that browse a page by its text would say nothing on the way into the cells,
    // and keep the arrow keys for themselves.
    if (host.parentElement) host.parentElement.role = heard ? "application" : null;
    const { worksheet, lastRow, lastColumn } = heard?.sheet ?? {};
    Object.assign(host, {
      role: heard ? "grid" : null,
      ariaLabel: worksheet?.name ?? null,
      ariaMultiSelectable: heard ? "true" : null,
      ariaRowCount: lastRow ?? null,
      ariaColCount: lastColumn ?? null,
    });
    this.#tellPicked();
  }
}

function rowOf({ sheet, focus }: HeardSheet, left: HeardRow | undefined): HeardRow {
  const { row } = cornerOf(sheet, focus);
  return left?.row === row ? left : new HeardRow(row);
}

function columnsInSight({ sheet, window }: HeardSheet): readonly number[] {
  const { columns, lastColumn } = sheet;
  const places = panesOf(sheet, window).flatMap(({ cellsX, width }) =>
    columns.shownPlaces(...columns.placesOnScreen(cellsX, width, lastColumn)),
  );
  return [...new Set(places)];
}

/** Children that stay are never moved, as long as their order is the same. */
function keepChildren(parent: Element, wanted: readonly Element[]): void {
  const kept = new Set(wanted);
  for (const child of [...parent.children]) if (!kept.has(child)) child.remove();
  let next = parent.firstElementChild;
  for (const child of wanted) {
    if (child === next) next = next.nextElementSibling;
    else parent.insertBefore(child, next);
  }
}

/** Each row is heard by elements of its own: a screen reader says nothing of those that it knows. */
class HeardRow {
  readonly element = elementOf("row");
  /** By the first place of each cell. */
  readonly #cells = new Map<string, HTMLElement>();

  readonly row: number;

  constructor(row: number) {
    this.row = row;
    this.element.ariaRowIndex = String(row);
  }

  /** The answer is the picked cell, unless it is out of sight. */
  tell(heard: HeardSheet, columns: readonly number[]): HTMLElement | undefined {
    const told = new Set<HTMLElement>();
    let picked: HTMLElement | undefined;
    for (const col of columns) {
      const cell = this.#tellCell(heard, cornerOf(heard.sheet, { row: this.row, col }));
      if (!told.has(cell)) cell.ariaColIndex = String(col);
      told.add(cell);
      if (col === heard.focus.col) picked = cell;
    }
    keepChildren(this.element, [...told]);
    return picked;
  }

  #tellCell({ sheet, cells, picked }: HeardSheet, { row, col }: CellAddress): HTMLElement {
    const own = cellsOfRow(sheet, row).get(col);
    const text = own ? textOfCell(sheet, cells, own, { row, col }) : "";
    const name = `${columnName(col)}${row}`;
    const cell = this.#cells.get(name) ?? elementOf("gridcell");
    this.#cells.set(name, cell);
    const words = `${name}${text && `, ${text}`}`;
    if (cell.textContent !== words) cell.textContent = words;
    const isPicked = String(covers(picked, row, col));
    if (cell.ariaSelected !== isPicked) cell.ariaSelected = isPicked;
    return cell;
  }
}

function elementOf(role: "row" | "gridcell"): HTMLElement {
  const element = document.createElement("div");
  element.role = role;
  return element;
}
