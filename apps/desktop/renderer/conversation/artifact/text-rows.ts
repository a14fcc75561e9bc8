// A text as rows of one height: its lines, and the pieces of those that are too long for
// one row. Letters are counted in columns of a monospaced type.

import { NumberList } from "./number-list.ts";

const TAB_COLUMNS = 4;
const LINE_FEED = 10;
const RETURN = 13;

export interface TextRows {
  /** Where each row begins in the text. */
  readonly starts: Uint32Array<ArrayBuffer>;
  /** The line, from 0, that each row belongs to. */
  readonly lines: Uint32Array<ArrayBuffer>;
  /** Columns of the widest row. */
  readonly widest: number;
}

export function cutIntoRows(text: string, mostColumns: number): TextRows {
  const starts = new NumberList();
  const lines = new NumberList();
  let line = 0;
  let column = 0;
  let widest = 0;
  const startRow = (at: number) => {
    starts.push(at);
    lines.push(line);
    column = 0;
  };
  startRow(0);
  for (let at = 0; at < text.length; at += 1) {
    const code = text.charCodeAt(at);
    // Old files, and programs that tell their progress, end lines by a return alone.
    if (code === LINE_FEED || (code === RETURN && text.charCodeAt(at + 1) !== LINE_FEED)) {
      line += 1;
      if (at + 1 < text.length) startRow(at + 1);
      continue;
    }
    const columns = columnsOf(code, column);
    if (column > 0 && column + columns > mostColumns && !isSecondHalf(code)) startRow(at);
    column += columns;
    if (column > widest) widest = column;
  }
  return { starts: starts.toArray(), lines: lines.toArray(), widest };
}

/** East Asian letters take two; so do the two halves of an emoji together. */
function columnsOf(code: number, column: number): number {
  if (code === 9) return TAB_COLUMNS - (column % TAB_COLUMNS);
  return code >= 0x2e80 && (code < 0xd800 || code > 0xdfff) ? 2 : 1;
}

function isSecondHalf(code: number): boolean {
  return code >= 0xdc00 && code <= 0xdfff;
}

/** A text, or what gives out parts of one. */
export interface Sliced {
  readonly length: number;
  slice(start: number, end: number): string;
}

/** The text of a row without its line break. */
export function rowText(text: Sliced, { starts }: TextRows, row: number): string {
  return text.slice(starts[row] ?? 0, starts[row + 1] ?? text.length).replace(/\r?\n$|\r$/, "");
}

/** The last entry of a rising list that isn't beyond the place; -1 if all are. */
export function lastAtMost(starts: Uint32Array | Float64Array, place: number): number {
  let low = -1;
  let high = starts.length - 1;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((starts[middle] ?? 0) <= place) low = middle;
    else high = middle - 1;
  }
  return low;
}
