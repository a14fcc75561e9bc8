// The cells in sight, for those who hear them: a grid whose rows lie in the canvas, where the
// browser shows nothing of them. The picked cell is told whenever it is another one. What stays
// in sight keeps its element: a screen reader whose cell is gone reads out the whole sheet.

import { columnName } from "@orvane/core/formulas/column-names";
import { covers } from "@orvane/core/models/cell-ranges";
import type { CellRange } from "@orvane/core/models/workbook";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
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
  #cells = new CellElements();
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
    const rows = heard ? rowsInSight(heard) : [];
    const columns = heard ? columnsInSight(heard) : [];
    const places = JSON.stringify([rows, columns, heard?.focus, heard?.picked]);
    // Many paints change nothing of this.
    if (heard?.sheet === this.#told?.sheet && places === this.#places) return;
    if (heard?.sheet.worksheet.name !== this.#told?.sheet.worksheet.name)
      this.#cells = new CellElements();
    this.#told = heard;
    this.#places = places;
    const cells = heard && new CellTeller(heard, rows, this.#cells);
    keepChildren(canvas, cells ? rows.map((row) => cells.tellRow(row, columns)) : []);
    this.#cells.forgetOthers(canvas);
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
    this.#picked = (heard && cells?.elementAt(heard.focus)) ?? null;
    this.#tellPicked();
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

/** The elements of one sheet, by their places. */
class CellElements {
  readonly #elements = new Map<string, HTMLElement>();

  at(place: string, role: "row" | "gridcell"): HTMLElement {
    const known = this.#elements.get(place);
    if (known) return known;
    const element = document.createElement("div");
    element.role = role;
    this.#elements.set(place, element);
    return element;
  }

  forgetOthers(parent: Element): void {
    for (const [place, element] of this.#elements)
      if (!parent.contains(element)) this.#elements.delete(place);
  }
}

class CellTeller {
  readonly #heard: HeardSheet;
  readonly #merged: readonly CellRange[];
  readonly #elements: CellElements;
  /** The element of each cell in sight, by its first place. */
  readonly #told = new Map<string, HTMLElement>();

  constructor(heard: HeardSheet, rows: readonly number[], elements: CellElements) {
    this.#heard = heard;
    this.#elements = elements;
    const [first = 0, last = 0] = [rows[0], rows.at(-1)];
    this.#merged = heard.sheet.worksheet.mergeCells.filter(
      ({ startRow, endRow }) => startRow <= last && endRow >= first,
    );
  }

  elementAt(place: CellAddress): HTMLElement | null {
    return this.#told.get(placeName(this.#firstOf(place))) ?? null;
  }

  tellRow(row: number, columns: readonly number[]): HTMLElement {
    const element = this.#elements.at(String(row), "row");
    element.ariaRowIndex = String(row);
    const cells: HTMLElement[] = [];
    for (const col of columns) {
      const first = this.#firstOf({ row, col });
      const name = placeName(first);
      if (this.#told.has(name)) continue;
      const cell = this.#tellCell(first, name);
      cell.ariaColIndex = String(col);
      this.#told.set(name, cell);
      cells.push(cell);
    }
    keepChildren(element, cells);
    return element;
  }

  #tellCell({ row, col }: CellAddress, name: string): HTMLElement {
    const { sheet, cells, picked } = this.#heard;
    const own = cellsOfRow(sheet, row).get(col);
    const text = own ? textOfCell(sheet, cells, own, { row, col }) : "";
    const cell = this.#elements.at(name, "gridcell");
    const words = `${name}${text && `, ${text}`}`;
    if (cell.textContent !== words) cell.textContent = words;
    const isPicked = String(covers(picked, row, col));
    if (cell.ariaSelected !== isPicked) cell.ariaSelected = isPicked;
    return cell;
  }

  /** Merged cells are one. */
  #firstOf({ row, col }: CellAddress): CellAddress {
    const merged = this.#merged.find((one) => covers(one, row, col));
    return merged ? { row: merged.startRow, col: merged.startCol } : { row, col };
  }
}

const placeName = ({ row, col }: CellAddress) => `${columnName(col)}${row}`;
