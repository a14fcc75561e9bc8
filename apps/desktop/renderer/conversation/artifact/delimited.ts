// Tables written as text, one row a line. Cells stay in the text: reading a table finds
// where they end, and each is taken out when it is drawn. A row has its own cells only.

import { fileExtension } from "../../design/files/names.ts";
import { NumberList } from "./number-list.ts";
import { lastAtMost, type Sliced } from "./text-rows.ts";

export type DelimitedKind = "csv" | "tsv";

export function delimitedKindOf(name: string): DelimitedKind | undefined {
  const extension = fileExtension(name);
  return extension === "csv" || extension === "tsv" ? extension : undefined;
}

const HEADER_LENGTH = 10_000;

/** A first line for spreadsheets, which names what parts the cells. It is no row. */
const announcement = /^\ufeff?sep=([^\r\n])(?:\r\n?|\n)/i;
const ANNOUNCEMENT_LENGTH = 8;

/**
 * Where a comma is the decimal sign, spreadsheets part cells with ";", and many programs write
 * tabs or bars into such files. The header tells.
 */
export function delimiterOf(kind: DelimitedKind, text: Sliced): string {
  const [, announced] = announcement.exec(text.slice(0, ANNOUNCEMENT_LENGTH)) ?? [];
  if (announced) return announced;
  if (kind === "tsv") return "\t";
  const lines = text
    .slice(0, HEADER_LENGTH)
    .replace(/"[^"]*"/g, "")
    .split(/[\r\n]/);
  // A title may stand above it. Where there is no header, the comma in "1,50" parts nothing.
  const header = lines.find((line) => /[,;\t|]/.test(line))?.replace(/(?<=\d),(?=\d)/g, "") ?? "";
  const count = (sign: string) => header.split(sign).length;
  return [";", "\t", "|"].reduce((best, sign) => (count(sign) > count(best) ? sign : best), ",");
}

export interface DelimitedTable {
  /** Where each row begins in the text; the first is the header. */
  readonly rowStarts: Uint32Array<ArrayBuffer>;
  /** How many cells come before each row; one more entry counts them all. */
  readonly rowCells: Uint32Array<ArrayBuffer>;
  /** Where each cell ends in the text, row after row. */
  readonly cellEnds: Uint32Array<ArrayBuffer>;
  /** What the widest cell of each column needs, in digits, up to the widest column. */
  readonly columnWidths: Uint32Array<ArrayBuffer>;
  /** 1 for a column of words, 0 for one of numbers. */
  readonly hasWords: Uint8Array<ArrayBuffer>;
}

const NARROWEST = 3;
export const WIDEST = 44;
/** Their places take 64 MB. */
const MOST_CELLS = 16_000_000;
const MOST_COLUMNS = 100_000;

const QUOTE = 34;
const LINE_FEED = 10;
const RETURN = 13;

/** Quotes count only where a cell begins. Undefined for what is no table, or too large for one. */
export function readDelimitedText(text: string, delimiter: string): DelimitedTable | undefined {
  const rowStarts = new NumberList();
  const rowCells = new NumberList();
  const cellEnds = new NumberList();
  const columns = new ColumnMeasures();
  const separator = delimiter.charCodeAt(0);
  const [announced] = announcement.exec(text.slice(0, ANNOUNCEMENT_LENGTH)) ?? [];
  let cellStart = announced?.length ?? (text.startsWith("\ufeff") ? 1 : 0);
  let rowStart = cellStart;
  let firstCell = 0;
  for (let at = cellStart; at <= text.length; at += 1) {
    let code = at === text.length ? LINE_FEED : text.charCodeAt(at);
    if (code === QUOTE && at === cellStart) {
      at = closingQuote(text, at + 1);
      if (at < text.length) continue;
      code = LINE_FEED;
    }
    if (code !== separator && code !== LINE_FEED && code !== RETURN) continue;
    const column = cellEnds.length - firstCell;
    if (column >= MOST_COLUMNS || cellEnds.length >= MOST_CELLS) return undefined;
    const isBlank = at === cellStart || (at === cellStart + 2 && text.startsWith('""', cellStart));
    if (code === separator || column > 0 || !isBlank) {
      columns.add(text, cellStart, at, column, rowStarts.length === 0);
      cellEnds.push(at);
    }
    if (code !== separator) {
      // Blank lines part what lies between them. Those above the header, or behind the end, don't.
      if (cellEnds.length > firstCell || (rowStarts.length > 0 && at < text.length)) {
        rowStarts.push(rowStart);
        rowCells.push(firstCell);
        firstCell = cellEnds.length;
      }
      if (code === RETURN && text.charCodeAt(at + 1) === LINE_FEED) at += 1;
      rowStart = at + 1;
    }
    cellStart = at + 1;
  }
  if (rowStarts.length === 0) return undefined;
  rowCells.push(cellEnds.length);
  return {
    rowStarts: rowStarts.toArray(),
    rowCells: rowCells.toArray(),
    cellEnds: cellEnds.toArray(),
    ...columns.result(),
  };
}

/** The end of the text where none closes. */
function closingQuote(text: string, from: number): number {
  for (let at = from; ; at += 2) {
    at = text.indexOf('"', at);
    if (at < 0) return text.length;
    if (text.charCodeAt(at + 1) !== QUOTE) return at;
  }
}

const number = /^\s*[-+−(]?[$€£¥]?\d[\d.,'\u00a0\u202f]*(?:e[-+]?\d+)?\s?[%€)]?\s*$/i;
const LONGEST_NUMBER = 32;

class ColumnMeasures {
  readonly #widths: number[] = [];
  readonly #hasWords: boolean[] = [];

  add(text: string, start: number, end: number, column: number, isHeader: boolean): void {
    const known = this.#widths[column] ?? NARROWEST;
    this.#widths[column] = known;
    const length = end - start;
    const isTold = isHeader || length === 0 || this.#hasWords[column];
    // No letter is wider than two digits.
    if (isTold && (known >= WIDEST || length * 2 <= known)) return;
    const cell = cellText(text, start, Math.min(end, start + WIDEST * 2));
    this.#widths[column] = Math.max(known, Math.min(WIDEST, widthOf(cell, isHeader)));
    if (!isTold) this.#hasWords[column] = length > LONGEST_NUMBER || !number.test(cell);
  }

  result(): Pick<DelimitedTable, "columnWidths" | "hasWords"> {
    return {
      columnWidths: Uint32Array.from(this.#widths),
      hasWords: Uint8Array.from(this.#widths, (_, column) => (this.#hasWords[column] ? 1 : 0)),
    };
  }
}

/** The width is counted in digits of the type, rounded up. Headers are bold. */
function widthOf(text: string, isBold: boolean): number {
  let width = 0;
  for (let at = 0; at < text.length && width < WIDEST; at += 1) {
    const code = text.charCodeAt(at);
    if (code >= 0x2e80) width += code >= 0xd800 && code <= 0xdfff ? 1 : 2;
    else width += letterWidth(text.charAt(at));
  }
  return Math.ceil(isBold ? width * 1.05 : width);
}

/** In the widest of the usual types. */
function letterWidth(letter: string): number {
  if (/[mwMW%@]/.test(letter)) return 1.7;
  return /[A-Z]/.test(letter) ? 1.3 : 1;
}

function cellText(text: Sliced, start: number, end: number): string {
  const written = text.slice(start, end);
  if (written.charCodeAt(0) !== QUOTE) return written;
  const close = closingQuote(written, 1);
  return written.slice(1, close).replaceAll('""', '"') + written.slice(close + 1);
}

export function cellCount({ rowCells }: DelimitedTable, row: number): number {
  return (rowCells[row + 1] ?? 0) - (rowCells[row] ?? 0);
}

/** The cell of a row in which a place of the text lies. */
export function columnAt({ rowCells, cellEnds }: DelimitedTable, row: number, place: number) {
  return lastAtMost(cellEnds.subarray(rowCells[row], rowCells[row + 1]), place) + 1;
}

/** Empty beyond the end of a short row. Of a long cell, `most` letters of the text are read. */
export function cellAt(
  text: Sliced,
  table: DelimitedTable,
  row: number,
  column: number,
  most = Number.POSITIVE_INFINITY,
): string {
  if (column >= cellCount(table, row)) return "";
  const cell = (table.rowCells[row] ?? 0) + column;
  const start = column === 0 ? (table.rowStarts[row] ?? 0) : (table.cellEnds[cell - 1] ?? 0) + 1;
  return cellText(text, start, Math.min(table.cellEnds[cell] ?? start, start + most));
}
