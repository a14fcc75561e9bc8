// What keeps the text of a cell away from the grid: its margins, the lines beside it and,
// in tables whose cells stand apart, the gap between the cells.

import type { Table } from "@orvane/core/models/word-tables";
import type { GridCell } from "./table-grid.ts";
import { borderOf, bordersAround, borderWidthPt, type Side } from "./table-rules.ts";

export type SideLengths = Readonly<Record<Side, number>>;

export function cellMargins(table: Table, place: GridCell): SideLengths {
  const { marginTop, marginRight, marginBottom, marginLeft } = place.cell;
  const top = marginTop ?? table.cellMarginTop;
  const right = marginRight ?? table.cellMarginRight;
  const bottom = marginBottom ?? table.cellMarginBottom;
  const left = marginLeft ?? table.cellMarginLeft;
  if (!standsApart(table)) {
    // Half of a line between two cells lies in each of them.
    const halfOf = (side: "left" | "right") => sideRulePt(table, place, side) / 2;
    return {
      top,
      right: Math.max(right, halfOf("right")),
      bottom,
      left: Math.max(left, halfOf("left")),
    };
  }
  const gap = cellGap(table, place);
  const around = bordersAround(table, place.rowIndex);
  const outside = (side: Side) =>
    gap[side] + borderWidthPt(borderOf(place.cell.borders, around, side, false));
  return {
    top: top + outside("top"),
    right: right + outside("right"),
    bottom: bottom + outside("bottom"),
    left: left + outside("left"),
  };
}

function sideRulePt(table: Table, { cell, rowIndex, cellIndex }: GridCell, side: "left" | "right") {
  // The first cell of a table that is read from the right stands at its right edge.
  const isBehind = (side === "right") !== (table.bidiVisual ?? false);
  const [own, other] = isBehind ? (["right", "left"] as const) : (["left", "right"] as const);
  const neighbour = table.rows[rowIndex]?.cells[cellIndex + (isBehind ? 1 : -1)];
  const around = bordersAround(table, rowIndex);
  return Math.max(
    borderWidthPt(borderOf(cell.borders, around, own, !neighbour)),
    neighbour ? borderWidthPt(borderOf(neighbour.borders, around, other, false)) : 0,
  );
}

const none: SideLengths = { top: 0, right: 0, bottom: 0, left: 0 };

/** Both neighbours give their part of a gap; at the table's edge one cell gives it all. */
export function cellGap(table: Table, place: GridCell): SideLengths {
  if (!standsApart(table)) return none;
  const { rowIndex, rowSpan, cellIndex } = place;
  const ownPt = rowSpacingPt(table, rowIndex);
  const lastCell = (table.rows[rowIndex]?.cells.length ?? 0) - 1;
  const outerPt = (side: Side) => borderWidthPt(borderOf(undefined, table, side, true));
  const [first, last] = table.bidiVisual ? [lastCell, 0] : [0, lastCell];
  const at = (isEdge: boolean) => (isEdge ? 2 * ownPt : ownPt);
  const isTop = rowIndex === 0;
  const isBottom = rowIndex + rowSpan >= table.rows.length;
  return {
    top: at(isTop) + (isTop ? outerPt("top") : 0),
    right: at(cellIndex === last),
    bottom: at(isBottom) + (isBottom ? outerPt("bottom") : 0),
    left: at(cellIndex === first),
  };
}

/** The first row decides whether cells share their lines or have borders of their own. */
export function standsApart(table: Table): boolean {
  return rowSpacingPt(table, 0) > 0;
}

export function rowSpacingPt({ rows, cellSpacingPt = 0 }: Table, rowIndex: number): number {
  return Math.max(0, rows[rowIndex]?.cellSpacingPt ?? cellSpacingPt);
}
