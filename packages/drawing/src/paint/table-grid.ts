// The cells of a table where they are seen. Columns count from the left, also in a table
// that runs from right to left; merged cells hold all the places that they cover.

import type { Rect } from "@orvane/core/drawingml/drawing-records";
import type { SlideCell, TableElement } from "@orvane/core/models/slide";

export interface PlacedCell {
  readonly cell: SlideCell;
  readonly top: number;
  readonly bottom: number;
  readonly left: number;
  readonly right: number;
  /** Where the text stands. */
  readonly box: Rect;
  /** The same on whole pixels, so that nothing shines through between cells. */
  readonly ground: Rect;
  /** The index of the column in the table's own order. */
  readonly column: number;
}

export interface TableGrid {
  readonly cells: readonly PlacedCell[];
  at(row: number, column: number): PlacedCell | undefined;
  /** Where a column begins, and where the last one ends, on whole pixels. */
  readonly columnEdges: readonly number[];
  readonly rowEdges: readonly number[];
}

/** Lengths are pixels; `heights` are those that the rows have grown to. */
export function placeCells(
  { cols, rows, rtl = false }: TableElement,
  heights: readonly number[],
  x: number,
  y: number,
  scale: number,
  dpr: number,
): TableGrid {
  const widths = cols.map((width) => width * scale);
  const [xs, ys] = [edgesOf(rtl ? widths.toReversed() : widths, x), edgesOf(heights, y)];
  const snap = (edge: number) => Math.round(edge * dpr) / dpr;
  const [columnEdges, rowEdges] = [xs.map(snap), ys.map(snap)];
  const cells: PlacedCell[] = [];
  const places = rows.map(() => new Array<PlacedCell | undefined>(cols.length));
  for (const [top, row] of rows.entries()) {
    for (const [column, cell] of row.cells.entries()) {
      if (isCovered(cell)) continue;
      const span = Math.min(cell.gridSpan ?? 1, cols.length - column);
      const bottom = lastRowOf(cell, top, rows.length);
      const left = rtl ? cols.length - column - span : column;
      const right = left + span - 1;
      const between = (across: readonly number[], down: readonly number[]) => {
        const [boxX, boxY] = [across[left]!, down[top]!];
        return { x: boxX, y: boxY, w: across[right + 1]! - boxX, h: down[bottom + 1]! - boxY };
      };
      const placed = {
        cell,
        top,
        bottom,
        left,
        right,
        box: between(xs, ys),
        ground: between(columnEdges, rowEdges),
        column,
      };
      cells.push(placed);
      for (let at = top; at <= bottom; at++) places[at]?.fill(placed, left, right + 1);
    }
  }
  return { cells, at: (row, column) => places[row]?.[column], columnEdges, rowEdges };
}

export function isCovered({ hMerge, vMerge }: SlideCell): boolean {
  return Boolean(hMerge || vMerge);
}

export function lastRowOf({ rowSpan = 1 }: SlideCell, row: number, rowCount: number): number {
  return Math.min(row + rowSpan, rowCount) - 1;
}

function edgesOf(lengths: readonly number[], start: number): number[] {
  const edges = [start];
  for (const length of lengths) edges.push(edges.at(-1)! + length);
  return edges;
}
