// How the reader picks cells: with the mouse, by dragging over them and past the edges of the
// window, and with keys.

import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import type { OpenSheet } from "../sheet/open-sheet.ts";
import { HEADING_HEIGHT, HEADING_WIDTH, placeInWindow } from "../sheet/sheet-window.ts";
import {
  type CellSelection,
  endOfContent,
  jumpFrom,
  pageFrom,
  stepFrom,
} from "./cell-selection.ts";
import type { SheetSurface, SurfacePoint } from "./sheet-surface.ts";

const arrowSteps: Readonly<Record<string, readonly [across: number, down: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

export interface CellPickerHooks {
  /** The sheet shown, if it has cells to pick. */
  grid(): OpenSheet | undefined;
  onPick(): void;
}

const firstCell: CellAddress = { row: 1, col: 1 };
/** Each frame scrolls by this share of the way past an edge. */
const SCROLL_SHARE = 0.3;

export class CellPicker {
  readonly #surface: SheetSurface;
  readonly #hooks: CellPickerHooks;
  #selection: CellSelection = { anchor: firstCell, focus: firstCell };
  /** Where the last key leads. While a long sheet is read, its end moves away. */
  #goal: ((sheet: OpenSheet) => CellAddress | undefined) | undefined;
  /** Where the pointer is while it drags. */
  #dragged: SurfacePoint | undefined;
  #frame = 0;
  /** The picked cells are on the clipboard, until somebody picks others. */
  hasCopied = false;

  constructor(surface: SheetSurface, hooks: CellPickerHooks) {
    this.#surface = surface;
    this.#hooks = hooks;
    const { host } = surface;
    host.addEventListener("pointerdown", (event) => this.#onDown(event));
    host.addEventListener("pointermove", (event) => {
      if (this.#dragged) this.#dragTo(surface.pointOf(event));
    });
    for (const end of ["pointerup", "pointercancel", "lostpointercapture"] as const) {
      host.addEventListener(end, () => this.stopDragging());
    }
    host.addEventListener("keydown", (event) => this.#onKey(event));
  }

  get selection(): CellSelection {
    return this.#selection;
  }

  set selection(selection: CellSelection) {
    this.hasCopied = false;
    this.#goal = undefined;
    this.#selection = selection;
    this.#hooks.onPick();
  }

  /** What was picked up to the end grows with the sheet. True when it did. */
  reachGoal(): boolean {
    const sheet = this.#hooks.grid();
    const focus = sheet && this.#goal?.(sheet);
    const { anchor, focus: last } = this.#selection;
    if (!focus || (focus.row === last.row && focus.col === last.col)) return false;
    this.#selection = anchor === last ? { anchor: focus, focus } : { ...this.#selection, focus };
    return true;
  }

  stopDragging(): void {
    this.#dragged = undefined;
    cancelAnimationFrame(this.#frame);
  }

  /** Headings pick whole rows and columns, and the corner between them the sheet. */
  #onDown(event: PointerEvent): void {
    const sheet = this.#hooks.grid();
    if (!sheet || event.button !== 0) return;
    const point = this.#surface.pointOf(event);
    const { width, height } = this.#surface.window;
    // Scroll bars stand beside the cells.
    if (point.x < 0 || point.y < 0 || point.x >= width || point.y >= height) return;
    const inside = this.#insideCells(sheet, point);
    const focus = placeInWindow(sheet, this.#surface.window, inside.x, inside.y);
    if (!focus) return;
    this.selection = {
      anchor: event.shiftKey ? this.#selection.anchor : focus,
      focus,
      hasWholeRows: inside.x !== point.x,
      hasWholeColumns: inside.y !== point.y,
    };
    if (event.pointerType !== "mouse") return;
    this.#dragged = point;
    this.#surface.host.setPointerCapture(event.pointerId);
  }

  #dragTo(point: SurfacePoint): void {
    const sheet = this.#hooks.grid();
    if (!sheet) return;
    this.#dragged = point;
    const { window } = this.#surface;
    const inside = this.#insideCells(sheet, point);
    const focus = placeInWindow(sheet, window, inside.x, inside.y);
    const { focus: last } = this.#selection;
    if (focus && (focus.row !== last.row || focus.col !== last.col))
      this.selection = { ...this.#selection, focus };
    cancelAnimationFrame(this.#frame);
    const { hasWholeRows, hasWholeColumns } = this.#selection;
    const across = hasWholeRows ? 0 : (point.x - inside.x) * (sheet.columns.isMirrored ? -1 : 1);
    const down = hasWholeColumns ? 0 : point.y - inside.y;
    if (across === 0 && down === 0) return;
    this.#frame = requestAnimationFrame(() => {
      const { scrollX, scrollY } = this.#surface.window;
      const step = (past: number) => Math.sign(past) * Math.ceil(Math.abs(past) * SCROLL_SHARE);
      this.#surface.scrollTo(
        Math.max(0, scrollX + step(across)),
        Math.max(0, scrollY + step(down)),
      );
      if (this.#dragged) this.#dragTo(this.#dragged);
    });
  }

  /** Who has copied presses Escape, as in other spreadsheets, and means no more than that. */
  #endPicking(): boolean {
    const { anchor, focus, hasWholeRows, hasWholeColumns } = this.#selection;
    const isOne = anchor.row === focus.row && anchor.col === focus.col;
    if (isOne && !hasWholeRows && !hasWholeColumns && !this.hasCopied) return false;
    this.hasCopied = false;
    this.selection = { anchor, focus: anchor };
    return true;
  }

  #goalOf(
    sheet: OpenSheet,
    focus: CellAddress,
    key: string,
    isChord: boolean,
  ): CellAddress | undefined {
    const step = arrowSteps[key];
    if (step) {
      const [across, down] = step;
      const forth = sheet.columns.isMirrored ? -across : across;
      return (isChord ? jumpFrom : stepFrom)(sheet, focus, forth, down);
    }
    const { firstRow, firstColumn } = sheet;
    switch (key) {
      case "Home":
        return { row: isChord ? firstRow : focus.row, col: firstColumn };
      case "End":
        return isChord ? endOfContent(sheet) : { row: focus.row, col: endOfContent(sheet).col };
      case "PageUp":
      case "PageDown": {
        // With Ctrl they lead to other sheets.
        if (isChord) return undefined;
        const room = this.#surface.window.height - 2 * HEADING_HEIGHT;
        return pageFrom(sheet, focus, key === "PageDown" ? room : -room);
      }
      default:
        return undefined;
    }
  }

  /** The cell keeps its height in the window, and another page is seen. */
  #scrollAlong({ rows }: OpenSheet, focus: CellAddress): void {
    const { scrollX, scrollY } = this.#surface.window;
    const way = rows.start(focus.row) - rows.start(this.#selection.focus.row);
    this.#surface.scrollTo(scrollX, Math.max(0, scrollY + way));
  }

  /** The nearest point that lies on a cell. */
  #insideCells(sheet: OpenSheet, { x, y }: SurfacePoint): SurfacePoint {
    const { width, height } = this.#surface.window;
    const { isMirrored } = sheet.columns;
    const left = isMirrored ? 0 : HEADING_WIDTH;
    const right = (isMirrored ? width - HEADING_WIDTH : width) - 1;
    return {
      x: Math.max(left, Math.min(x, right)),
      y: Math.max(HEADING_HEIGHT, Math.min(y, height - 1)),
    };
  }

  #onKey(event: KeyboardEvent): void {
    const sheet = this.#hooks.grid();
    if (event.altKey || !sheet) return;
    const isChord = event.ctrlKey || event.metaKey;
    if (isChord && !event.shiftKey && event.key.toLowerCase() === "a") {
      // The page would mark the names on the tabs.
      event.preventDefault();
      this.selection = { ...this.#selection, hasWholeRows: true, hasWholeColumns: true };
      return;
    }
    if (event.key === "Escape" && this.#endPicking()) {
      event.preventDefault();
      return;
    }
    const { focus: from } = this.#selection;
    const goal = (there: OpenSheet) => this.#goalOf(there, from, event.key, isChord);
    const focus = goal(sheet);
    if (!focus) return;
    event.preventDefault();
    if (event.key.startsWith("Page")) this.#scrollAlong(sheet, focus);
    this.#surface.reveal(focus);
    this.selection = event.shiftKey ? { ...this.#selection, focus } : { anchor: focus, focus };
    if (isChord || event.key === "End") this.#goal = goal;
  }
}
