// What is around the cells of a sheet: widths, merged cells and frozen panes.

import { TWIPS_PER_POINT } from "@orvane/core/drawingml/emu";
import { LAST_ROW } from "@orvane/core/formulas/formula-tree";
import { getOrMake } from "@orvane/core/get-or-make";
import type { Worksheet } from "@orvane/core/models/workbook";
import {
  emptyWorksheet,
  frozenPart,
  heightWithin,
  usualColumnWidth,
  widthWithin,
} from "../xlsx/sheet-measures.ts";
import { readRanges } from "./cell-ranges.ts";
import { readWrittenText } from "./drawn-text.ts";
import { LAST_XLS_COLUMN } from "./xls-cells.ts";
import {
  placesOfSheet,
  RecordReader,
  recordAt,
  recordType,
  type XlsRecord,
} from "./xls-records.ts";

/** An object that goes on has filled its record up to here. */
const FULL_RECORD_BYTES = 8224;
/** Widths are stored in 256ths of a digit. */
const WIDTH_UNIT = 256;

/** What stands between and behind the cells, by its type. */
export type SheetRecords = ReadonlyMap<number, readonly XlsRecord[]>;

/**
 * A type that is missing here is not kept under its own number, and whoever asks the collected
 * records for it finds nothing.
 */
const framing: ReadonlySet<number> = new Set([
  ...[recordType.column, recordType.defaultColumnWidth, recordType.standardWidth],
  ...[recordType.defaultRowHeight, recordType.mergedCells, recordType.view, recordType.pane],
  ...[recordType.drawing, recordType.object, recordType.drawnText],
  ...[recordType.header, recordType.footer],
  ...[recordType.note, recordType.link, recordType.linkTip, recordType.hidingFilter],
]);

/**
 * Goes over the places first and builds records just for those that are kept, so cells cost
 * little. Records of one type stay in the order of the stream.
 */
export function collectRecords(stream: Uint8Array, start: number): SheetRecords {
  const records = new Map<number, XlsRecord[]>();
  const keep = (type: number, record: XlsRecord) => getOrMake(records, type, () => []).push(record);
  let lastEnd = start;
  for (const { type, at, end } of placesOfSheet(stream, start)) {
    // Behind the stream of a chart, the drawing goes on.
    const isDrawing = type === recordType.continued && at !== lastEnd;
    // This has to be set before records are passed over. Otherwise a continuation of one that
    // isn't kept would look as if it stood behind a chart.
    lastEnd = end;
    const record = framing.has(type) || isDrawing ? recordAt(stream, at) : undefined;
    if (!record) continue;
    keep(isDrawing ? recordType.drawing : type, record);
    // What belongs to the drawing is kept again as a piece of its own, right behind the pieces
    // before it. Without a drawing before it, there is nothing that it could continue.
    const [data, ...rest] = drawnBehind(record);
    if (data && records.has(recordType.drawing))
      keep(recordType.drawing, { ...record, data, rest });
  }
  return records;
}

/** What seems to continue an object or its text is the rest of a long drawing. */
function drawnBehind(record: XlsRecord): readonly Uint8Array[] {
  switch (record.type) {
    case recordType.object: {
      const { data, rest } = record;
      // The first piece that isn't full ends the object. With pieces of 8,224, 100 and 50 bytes
      // the index is 1, and since rest lacks the first piece, its slice from 1 holds the 50 bytes.
      const last = [data, ...rest].findIndex(({ length }) => length < FULL_RECORD_BYTES);
      return last < 0 ? [] : rest.slice(last);
    }
    case recordType.drawnText:
      return readWrittenText(record).others;
    default:
      return [];
  }
}

/** Where a filter hides rows, no others are known to be hidden. */
const allCells = { startRow: 1, endRow: LAST_ROW, startCol: 1, endCol: LAST_XLS_COLUMN };

export type SheetFrame = Omit<Worksheet, "name" | "rows" | "conditionalFormats" | "objects">;

/**
 * Each call of all makes new readers that stand at the start of their records, so the order of the
 * properties doesn't matter.
 */
export function readXlsFrame(records: SheetRecords): SheetFrame {
  const all = (type: number) => (records.get(type) ?? []).map((record) => new RecordReader(record));
  const rowHeight = all(recordType.defaultRowHeight)[0];
  rowHeight?.skip(2);
  return {
    ...readColumns(all(recordType.column)),
    defaultColWidth: widthWithin(
      usualWidth(all(recordType.standardWidth)[0], all(recordType.defaultColumnWidth)[0]),
    ),
    defaultRowHeight:
      heightWithin((rowHeight?.u16() ?? 0) / TWIPS_PER_POINT) || emptyWorksheet.defaultRowHeight,
    mergeCells: all(recordType.mergedCells).flatMap(readRanges),
    filteredRanges: records.has(recordType.hidingFilter) ? [allCells] : [],
    ...readView(all(recordType.view)[0], all(recordType.pane)[0]),
  };
}

/**
 * The exact width wins, for instance 2,560 for 10 digits. A count of 0 digits is treated like a
 * missing one.
 */
function usualWidth(exact: RecordReader | undefined, digits: RecordReader | undefined): number {
  if (exact) return exact.u16() / WIDTH_UNIT;
  return usualColumnWidth(digits?.u16() || undefined);
}

/**
 * Columns are stored from 0 with the last one included: 0 and 2 become 1 to 3. What is left
 * shrinks with each record, so overlapping ones can't make the loop run longer than the sheet is
 * wide. Once nothing is left, last is first - 1 and the loop does nothing.
 */
function readColumns(columns: readonly RecordReader[]): Pick<Worksheet, "colWidths" | "colStyles"> {
  const colWidths: Record<number, number> = {};
  const colStyles: Record<number, number> = {};
  /** Each column is described once at most. */
  let left = LAST_XLS_COLUMN;
  for (const column of columns) {
    const first = column.u16() + 1;
    const last = Math.min(LAST_XLS_COLUMN, first + left - 1, column.u16() + 1);
    left -= Math.max(0, last - first + 1);
    const width = widthWithin(column.u16() / WIDTH_UNIT);
    const style = column.u16();
    const isHidden = (column.u16() & 1) !== 0;
    for (let index = first; index <= last; index += 1) {
      colWidths[index] = isHidden ? 0 : width;
      if (style) colStyles[index] = style;
    }
  }
  return { colWidths, ...(Object.keys(colStyles).length > 0 && { colStyles }) };
}

function readView(view: RecordReader | undefined, pane: RecordReader | undefined) {
  // Without a view, 0x12 stands for a sheet that shows its grid lines and zeros, isn't frozen and
  // runs from left to right.
  const flags = view?.u16() ?? 0x12;
  const [top, left] = [view?.u16() ?? 0, view?.u16() ?? 0];
  // The columns come before the rows here, while the view has its top row first. A pane that isn't
  // frozen counts as 0 rows and 0 columns below.
  const [columns, rows] = [pane?.u16() ?? 0, pane?.u16() ?? 0];
  const isFrozen = (flags & 0x8) !== 0;
  return {
    ...frozenPart({ row: top + 1, col: left + 1 }, isFrozen ? rows : 0, isFrozen ? columns : 0),
    ...((flags & 0x40) !== 0 && { isRightToLeft: true }),
    ...((flags & 0x2) === 0 && { hidesGridLines: true }),
    ...((flags & 0x10) === 0 && { hidesZeros: true }),
  };
}
