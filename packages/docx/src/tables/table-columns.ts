// Where a table begins in its column, and how wide its columns are. Files store the grid
// that the table had when it was saved, so that is the answer unless it has none.

import type { Table, TableCell } from "@orvane/core/models/word-tables";
import type { CompatSwitches } from "../text/compat-switches.ts";
import type { SideLengths } from "./table-format-input.ts";

export interface TableFrame {
  /** From the left edge of the column. */
  readonly offsetPt: number;
  readonly columnWidthsPt: readonly number[];
}

export function tableFrame(table: Table, availablePt: number, compat: CompatSwitches): TableFrame {
  const columnWidthsPt = columnWidths(table, availablePt);
  const widthPt = columnWidthsPt.reduce((sum, width) => sum + width, 0);
  const { jc = "left", tblInd, bidiVisual = false, cellMarginLeft } = table;
  const freePt = availablePt - widthPt;
  if (jc === "center") return { offsetPt: freePt / 2, columnWidthsPt };
  const isTrailing = jc === "right" || jc === "end";
  if (isTrailing !== bidiVisual)
    return { offsetPt: freePt - (bidiVisual ? tblInd : 0), columnWidthsPt };
  // Older documents align the text of the first column with that above the table.
  const hangPt = compat.tableMode15Geometry ? 0 : cellMarginLeft;
  return { offsetPt: tblInd - hangPt, columnWidthsPt };
}

function columnWidths({ colWidths, rows, widthPt, widthPct }: Table, availablePt: number) {
  const columns = Math.max(1, colWidths.length, ...rows.map(({ cells }) => cells.length));
  const wantedPt = widthPt ?? (widthPct === undefined ? availablePt : widthPct * availablePt);
  const known = colWidths.filter((width) => width > 0);
  const knownPt = known.reduce((sum, width) => sum + width, 0);
  const missing = columns - known.length;
  if (missing === 0) return colWidths;
  const sharePt = Math.max(12, (wantedPt - knownPt) / missing);
  return Array.from({ length: columns }, (_, at) => colWidths[at] || sharePt);
}

export function cellMarginsOf(table: Table, cell: TableCell): SideLengths {
  return {
    top: cell.marginTop ?? table.cellMarginTop,
    right: cell.marginRight ?? table.cellMarginRight,
    bottom: cell.marginBottom ?? table.cellMarginBottom,
    left: cell.marginLeft ?? table.cellMarginLeft,
  };
}
