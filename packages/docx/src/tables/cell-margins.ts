// What keeps the text of a cell away from the grid: its margins and, in tables whose cells
// stand apart, the gap between the cells.

import type { Table } from "@orvane/core/models/word-tables";
import type { GridCell } from "./table-grid.ts";

export interface SideLengths {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

export function cellMargins(table: Table, place: GridCell): SideLengths {
  const { marginTop, marginRight, marginBottom, marginLeft } = place.cell;
  const gap = cellGap(table, place);
  return {
    top: (marginTop ?? table.cellMarginTop) + gap.top,
    right: (marginRight ?? table.cellMarginRight) + gap.right,
    bottom: (marginBottom ?? table.cellMarginBottom) + gap.bottom,
    left: (marginLeft ?? table.cellMarginLeft) + gap.left,
  };
}

const none: SideLengths = { top: 0, right: 0, bottom: 0, left: 0 };

/** Both neighbours give their part of a gap; at the table's edge one cell gives it all. */
export function cellGap(table: Table, place: GridCell): SideLengths {
  const ownPt = cellSpacingPt(table);
  if (ownPt === 0) return none;
  const { rowIndex, rowSpan, cellIndex } = place;
  const lastCell = (table.rows[rowIndex]?.cells.length ?? 0) - 1;
  const at = (isEdge: boolean) => (isEdge ? 2 * ownPt : ownPt);
  return {
    top: at(rowIndex === 0),
    right: at(cellIndex === lastCell),
    bottom: at(rowIndex + rowSpan >= table.rows.length),
    left: at(cellIndex === 0),
  };
}

export function cellSpacingPt({ acquisition }: Table): number {
  const { type, value = 0 } = acquisition?.cellSpacing ?? {};
  return type === "dxa" ? Math.max(0, value) / 20 : 0;
}
