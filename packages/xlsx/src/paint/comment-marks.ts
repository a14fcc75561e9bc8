// The red corners of cells that somebody has remarked on.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { areaOfCells, wholeCell } from "../sheet/cell-areas.ts";
import type { OpenSheet } from "../sheet/open-sheet.ts";
import type { Pane } from "../sheet/sheet-window.ts";

const MARK_COLOR = "#d1242f";
const MARK_SIZE = 7;

/** The context counts as the cells do. */
export function paintCommentMarks(context: Context2d, sheet: OpenSheet, pane: Pane): void {
  const { rows, columns, worksheet } = sheet;
  const { cellsY, height } = pane;
  context.fillStyle = MARK_COLOR;
  for (const { row, col } of worksheet.comments ?? []) {
    const top = rows.start(row);
    if (top + MARK_SIZE < cellsY || top > cellsY + height) continue;
    const area = areaOfCells(sheet, wholeCell(sheet, { row, col }));
    if (area.width === 0 || area.height === 0) continue;
    // Where lines of text end, before the line of the grid.
    const corner = columns.isMirrored ? area.x : area.x + area.width - 1;
    const size = Math.min(MARK_SIZE, area.width, area.height);
    context.beginPath();
    context.moveTo(corner, area.y);
    context.lineTo(corner + (columns.isMirrored ? size : -size), area.y);
    context.lineTo(corner, area.y + size);
    context.fill();
  }
}
