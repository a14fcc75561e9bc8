// The part of a viewer that scrolls. One canvas always covers it, and an element as large as
// the sheet gives the browser something to scroll. Scrolled lengths are CSS pixels at zoom 1,
// from the first cells on in the direction in which the sheet is read.

import { defaultDevicePixelRatio } from "@orvane/core/viewer/layout-metrics";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import type { OpenSheet } from "../sheet/open-sheet.ts";
import {
  cellsStart,
  chartSheetSize,
  frozenSize,
  HEADING_HEIGHT,
  HEADING_WIDTH,
  type SheetWindow,
} from "../sheet/sheet-window.ts";

export interface SurfacePoint {
  readonly x: number;
  readonly y: number;
}

export class SheetSurface {
  /** This element has the focus while somebody reads. */
  readonly host: HTMLElement;
  readonly canvas: HTMLCanvasElement;
  readonly #spacer: HTMLElement;
  #sheet: OpenSheet | undefined;
  #zoom = 1;

  constructor(parent: HTMLElement) {
    const { ownerDocument } = parent;
    this.host = ownerDocument.createElement("div");
    this.host.style.cssText = "position:relative;flex:1;min-height:0;overflow:auto;outline:none";
    this.host.tabIndex = 0;
    this.canvas = ownerDocument.createElement("canvas");
    this.canvas.style.cssText = "position:sticky;top:0;left:0;display:block;direction:ltr";
    this.#spacer = ownerDocument.createElement("div");
    this.#spacer.style.cssText = "position:absolute;top:0;left:0;pointer-events:none";
    this.host.append(this.canvas, this.#spacer);
    parent.append(this.host);
  }

  get zoom(): number {
    return this.#zoom;
  }

  get window(): SheetWindow {
    const { clientWidth, clientHeight, scrollLeft, scrollTop } = this.host;
    const zoom = this.#zoom;
    return {
      width: clientWidth / zoom,
      height: clientHeight / zoom,
      // The browser counts below 0 where reading begins at the right.
      scrollX: Math.abs(scrollLeft) / zoom,
      scrollY: scrollTop / zoom,
      zoom,
    };
  }

  show(sheet: OpenSheet): void {
    this.#sheet = sheet;
    const { isMirrored } = sheet.columns;
    this.host.style.direction = isMirrored ? "rtl" : "ltr";
    for (const { style } of [this.canvas, this.#spacer]) {
      style.left = isMirrored ? "auto" : "0";
      style.right = isMirrored ? "0" : "auto";
    }
    this.resize();
  }

  resize(): void {
    const sheet = this.#sheet;
    if (!sheet) return;
    const start = cellsStart(sheet);
    const { width, height } = sheet.worksheet.isChart
      ? chartSheetSize(this.window)
      : {
          width: HEADING_WIDTH + sheet.columns.start(sheet.lastColumn + 1) - start.x,
          height: HEADING_HEIGHT + sheet.rows.start(sheet.lastRow + 1) - start.y,
        };
    this.#spacer.style.width = `${width * this.#zoom}px`;
    this.#spacer.style.height = `${height * this.#zoom}px`;
  }

  /** The cell at the corner stays there. */
  setZoom(zoom: number): void {
    const { scrollX, scrollY } = this.window;
    this.#zoom = zoom;
    this.resize();
    this.scrollTo(scrollX, scrollY);
  }

  scrollTo(x: number, y: number): void {
    const across = x * this.#zoom;
    this.host.scrollTo(this.#sheet?.columns.isMirrored ? -across : across, y * this.#zoom);
  }

  /** A point of the window, at zoom 1. */
  pointOf({ clientX, clientY }: MouseEvent): SurfacePoint {
    const { left, top } = this.host.getBoundingClientRect();
    // A scroll bar may stand before the canvas.
    const { clientLeft, clientTop } = this.host;
    return {
      x: (clientX - left - clientLeft) / this.#zoom,
      y: (clientY - top - clientTop) / this.#zoom,
    };
  }

  /** Scrolls no farther than it has to. */
  reveal({ row, col }: CellAddress): void {
    const sheet = this.#sheet;
    if (!sheet) return;
    const { columns, rows, worksheet } = sheet;
    const { window } = this;
    const start = cellsStart(sheet);
    const frozen = frozenSize(sheet, window);
    const near = (start: number, size: number, scroll: number, room: number) =>
      Math.max(Math.min(scroll, start), start + Math.min(size, room) - room);
    const x = near(
      columns.start(col) - start.x - frozen.width,
      columns.size(col),
      window.scrollX,
      window.width - HEADING_WIDTH - frozen.width,
    );
    const y = near(
      rows.start(row) - start.y - frozen.height,
      rows.size(row),
      window.scrollY,
      window.height - HEADING_HEIGHT - frozen.height,
    );
    const isStill = {
      across: frozen.width > 0 && col <= worksheet.freezeCols,
      down: frozen.height > 0 && row <= worksheet.freezeRows,
    };
    this.scrollTo(isStill.across ? window.scrollX : x, isStill.down ? window.scrollY : y);
  }

  /** The canvas is as sharp as the screen. */
  fitCanvas(): { readonly dpr: number; readonly width: number; readonly height: number } {
    const { clientWidth, clientHeight } = this.host;
    const dpr = defaultDevicePixelRatio();
    const { canvas } = this;
    const [width, height] = [Math.round(clientWidth * dpr), Math.round(clientHeight * dpr)];
    if (canvas.width !== width || canvas.height !== height) {
      Object.assign(canvas, { width, height });
      canvas.style.width = `${clientWidth}px`;
      canvas.style.height = `${clientHeight}px`;
    }
    return { dpr, width: clientWidth, height: clientHeight };
  }
}
