// What a cell says in full where it has no room for that: here nobody can widen its column.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { createSurface } from "@orvane/core/canvas/surfaces";
import { areaOfCells, roomBeside, wholeCell } from "./cell-areas.ts";
import type { CellBook } from "./cell-book.ts";
import {
  INDENT_WIDTH,
  isWrapped,
  LEAST_SQUEEZE,
  lineHeightOf,
  TAKEN_WIDTH,
  unbrokenLine,
  widthOf,
  wrappedLines,
} from "./cell-lines.ts";
import { cellsOfRow, type OpenSheet, shownLook, shownText } from "./open-sheet.ts";
import type { CellPlace } from "./sheet-window.ts";

let context: Context2d | undefined;

/** Nothing where the cell shows all of its text. */
export function cutText(sheet: OpenSheet, cells: CellBook, place: CellPlace): string | undefined {
  context ??= createSurface(1, 1)?.context;
  const cell = cellsOfRow(sheet, place.row).get(place.col);
  if (!context || !cell) return undefined;
  const look = shownLook(sheet, cells, place.row, place.col, cell);
  const text = look.hidesValue ? undefined : shownText(sheet, cells, cell, look);
  const { format, font } = look;
  if (!text || text.text === "#" || format.textRotation || format.shrinkToFit) return undefined;
  const range = wholeCell(sheet, place);
  const { width, height } = areaOfCells(sheet, range);
  const inner = width - TAKEN_WIDTH - (format.indent ?? 0) * INDENT_WIDTH;
  const needed = () => widthOf(context!, unbrokenLine(text, font));
  if (text.isNumber) {
    // Without a format, the number of an article may be shown as a power of ten.
    const number = cell.value.type === "number" && text.shorter ? cell.value.number : undefined;
    const whole = Number.isSafeInteger(number) ? String(number) : text.text;
    return whole !== text.text || needed() * LEAST_SQUEEZE > inner ? whole : undefined;
  }
  if (isWrapped(format)) {
    const lines = wrappedLines(context, text, font, inner);
    const lineHeight = lineHeightOf(context, lines.flat(), font);
    return (lines.length - 0.5) * lineHeight > height ? text.text : undefined;
  }
  const isMerged = range.endCol > range.startCol || range.endRow > range.startRow;
  const side = format.alignH === "right" ? -1 : 1;
  const beside = isMerged ? 0 : roomBeside(sheet, place.row, place.col, side);
  return needed() > inner + beside ? text.text : undefined;
}
