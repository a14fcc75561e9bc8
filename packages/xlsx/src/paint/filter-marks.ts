// The signs in headings by whose columns a filter hides rows. They stand where other spreadsheets
// have the button that opens it.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { areaOfCells } from "../sheet/cell-areas.ts";
import type { OpenSheet } from "../sheet/open-sheet.ts";

const SIZE = 15;
const GROUND = "#ffffff";
const INK = "#217346";

/** The context counts as the cells do. */
export function paintFilterMarks(context: Context2d, sheet: OpenSheet): void {
  for (const { startRow, columns = [] } of sheet.worksheet.filteredRanges) {
    for (const col of columns) {
      // Only the heading row, even though the filter's range goes on below it.
      const place = { startRow, endRow: startRow, startCol: col, endCol: col };
      const { x, y, width, height } = areaOfCells(sheet, place);
      // A cell without width or height has no room for a sign.
      if (width === 0 || height === 0) continue;
      const size = Math.min(SIZE, width, height);
      // In a cell 64 wide at x = 0 the sign begins at 64 - 15 - 2 = 47 and ends at 62. In mirrored
      // sheets it stands at the other side.
      const left = sheet.columns.isMirrored ? x + 1 : x + width - size - 2;
      const top = y + height - size - 2;
      context.fillStyle = GROUND;
      context.fillRect(left, top, size, size);
      context.strokeStyle = INK;
      context.lineWidth = 1;
      context.strokeRect(left + 0.5, top + 0.5, size - 1, size - 1);
      context.fillStyle = INK;
      paintFunnel(context, left, top, size);
    }
  }
}

/**
 * Points are shares of the sign's size, so the funnel shrinks with it in small cells. The fill
 * closes the path.
 */
function paintFunnel(context: Context2d, left: number, top: number, size: number): void {
  const at = (across: number, down: number) => [left + across * size, top + down * size] as const;
  context.beginPath();
  context.moveTo(...at(0.22, 0.25));
  context.lineTo(...at(0.78, 0.25));
  context.lineTo(...at(0.57, 0.52));
  context.lineTo(...at(0.57, 0.82));
  context.lineTo(...at(0.43, 0.72));
  context.lineTo(...at(0.43, 0.52));
  context.fill();
}
