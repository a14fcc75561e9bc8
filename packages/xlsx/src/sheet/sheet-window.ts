// What of a sheet a viewer shows: headings at two edges, then up to four panes. Frozen
// rows and columns keep their place while the others scroll. Lengths are CSS pixels at
// zoom 1, counted from the corner of the window, or of the cells. A sheet that is read from
// right to left has its headings at the right, and its cells count below 0.

import type { CellRange } from "@orvane/core/models/workbook";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import { areaOfCells, type CellArea } from "./cell-areas.ts";
import type { OpenSheet } from "./open-sheet.ts";

export interface SheetWindow {
  readonly width: number;
  readonly height: number;
  /** How far the cells that are not frozen are scrolled. */
  readonly scrollX: number;
  readonly scrollY: number;
  readonly zoom: number;
}

/** Fills the window at the usual zoom, and grows with a larger one. */
export function chartSheetSize({ width, height, zoom }: SheetWindow) {
  return { width: width * zoom, height: height * zoom };
}

export interface Pane {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  /** What of the cells stands at its corner. */
  readonly cellsX: number;
  readonly cellsY: number;
}

export const HEADING_WIDTH = 44;
export const HEADING_HEIGHT = 22;

/**
 * What is frozen takes at most this share of the window. What lies beyond it scrolls along,
 * or nothing else were seen.
 */
const MOST_FROZEN = 0.8;

interface Strip {
  readonly at: number;
  readonly length: number;
  readonly cellsAt: number;
}

function strips(
  heading: number,
  start: number,
  frozen: number,
  scroll: number,
  end: number,
): Strip[] {
  const rest = heading + frozen;
  return [
    { at: heading, length: frozen, cellsAt: start },
    { at: rest, length: end - rest, cellsAt: start + frozen + scroll },
  ].filter(({ length }) => length > 0);
}

/** Where the cells begin that can be seen at all. */
export function cellsStart({ columns, rows, firstColumn, firstRow }: OpenSheet) {
  return { x: columns.start(firstColumn), y: rows.start(firstRow) };
}

/** What keeps its place in this window. */
export function frozenSize(sheet: OpenSheet, window: Pick<SheetWindow, "width" | "height">) {
  const { worksheet, columns, rows } = sheet;
  const start = cellsStart(sheet);
  const still = (size: number, room: number) => (size > 0 && size <= room * MOST_FROZEN ? size : 0);
  return {
    width: still(columns.start(worksheet.freezeCols + 1) - start.x, window.width - HEADING_WIDTH),
    height: still(rows.start(worksheet.freezeRows + 1) - start.y, window.height - HEADING_HEIGHT),
  };
}

/** The first one is that of the first cells. */
export function panesOf(sheet: OpenSheet, window: SheetWindow): Pane[] {
  const { x, y } = cellsStart(sheet);
  const frozen = frozenSize(sheet, window);
  const across = strips(HEADING_WIDTH, x, frozen.width, window.scrollX, window.width);
  const down = strips(HEADING_HEIGHT, y, frozen.height, window.scrollY, window.height);
  const { isMirrored } = sheet.columns;
  return down.flatMap((row) =>
    across.map(({ at, length, cellsAt }) => ({
      left: isMirrored ? window.width - at - length : at,
      top: row.at,
      width: length,
      height: row.length,
      cellsX: sheet.columns.onScreen(cellsAt, cellsAt + length),
      cellsY: row.cellsAt,
    })),
  );
}

/** Undefined where nothing of the cells is in sight. */
export function areaInWindow(
  sheet: OpenSheet,
  window: SheetWindow,
  range: CellRange,
): CellArea | undefined {
  const area = areaOfCells(sheet, range);
  for (const { left, top, width, height, cellsX, cellsY } of panesOf(sheet, window)) {
    const [x, y] = [area.x - cellsX, area.y - cellsY];
    const isSeen = x < width && x + area.width > 0 && y < height && y + area.height > 0;
    if (isSeen) return { ...area, x: left + x, y: top + y };
  }
  return undefined;
}

/** Where a point of the window lies among the cells, as they are painted; none on headings. */
export function pointOnSheet(
  sheet: OpenSheet,
  window: SheetWindow,
  x: number,
  y: number,
): { readonly x: number; readonly y: number } | undefined {
  const pane = panesOf(sheet, window).find(
    ({ left, top, width, height }) => left <= x && x < left + width && top <= y && y < top + height,
  );
  return pane && { x: x - pane.left + pane.cellsX, y: y - pane.top + pane.cellsY };
}

/** Undefined on the headings. */
export function placeInWindow(
  sheet: OpenSheet,
  window: SheetWindow,
  x: number,
  y: number,
): CellAddress | undefined {
  const point = pointOnSheet(sheet, window, x, y);
  const { columns, rows, lastColumn, lastRow } = sheet;
  return (
    point && {
      row: rows.placeAt(point.y, lastRow),
      col: columns.placeAt(columns.onScreen(point.x), lastColumn),
    }
  );
}
