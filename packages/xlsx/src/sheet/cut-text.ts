// What a cell says in full where it has no room for that: here nobody can widen its column. And
// whose text it is that somebody points at, since texts run on over the empty cells beside theirs.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { createSurface } from "@orvane/core/canvas/surfaces";
import type { SheetCell } from "@orvane/core/models/workbook";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import { areaOfCells, FARTHEST_RUN, isEmpty, roomBeside, wholeCell } from "./cell-areas.ts";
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
import { cellsOfRow, mergeAt, type OpenSheet, shownLook, shownText } from "./open-sheet.ts";

let context: Context2d | undefined;

/** Nothing where the cell shows all of its text. */
export function textOfCutCell(
  sheet: OpenSheet,
  cells: CellBook,
  place: CellAddress,
): string | undefined {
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

/** The place itself, unless a text from beside it runs on over it. */
export function cellSeenAt(sheet: OpenSheet, cells: CellBook, place: CellAddress): CellAddress {
  const { row, col } = place;
  const own = cellsOfRow(sheet, row);
  if (!isEmpty(own.get(col)) || mergeAt(sheet, row, col)) return place;
  for (const step of [-1, 1] as const) {
    let at = col + step;
    for (let tries = 1; at > 0 && tries < FARTHEST_RUN && isEmpty(own.get(at)); tries += 1)
      at += step;
    const cell = own.get(at);
    if (!cell || isEmpty(cell) || mergeAt(sheet, row, at)) continue;
    const room = roomBeside(sheet, row, at, step === 1 ? -1 : 1);
    const { columns } = sheet;
    const way =
      step === 1
        ? columns.start(at) - columns.start(col + 1)
        : columns.start(col) - columns.start(at + 1);
    if (way < Math.min(room, runBeside(sheet, cells, cell, step === 1))) return { row, col: at };
  }
  return place;
}

/** How far the text of a cell reaches past one of its sides. */
function runBeside(sheet: OpenSheet, cells: CellBook, cell: SheetCell, isBefore: boolean): number {
  context ??= createSurface(1, 1)?.context;
  const look = shownLook(sheet, cells, cell.row, cell.col, cell);
  const { format, font } = look;
  const text = look.hidesValue ? undefined : shownText(sheet, cells, cell, look);
  const isKept = isWrapped(format) || format.textRotation || format.shrinkToFit;
  if (!context || !text || text.isNumber || isKept) return 0;
  const past = widthOf(context, unbrokenLine(text, font)) - sheet.columns.size(cell.col);
  if (format.alignH === "center") return past / 2;
  return (format.alignH === "right") === isBefore ? past : 0;
}
