// Rows of a table or an index, read from its pages. A page that makes no sense is
// skipped, and named; all others give what they hold.

import { type DatabasePages, PAGE_SIZE } from "./database-pages.ts";

export type StoredValue = string | number | null | Buffer;

export interface StoredRow {
  /** Only rows of a table have a number. Rows of an index have 0. */
  readonly rowid: number;
  readonly values: readonly StoredValue[];
}

/** Where a page of a table was lost: rows above `from` and up to `to` may be elsewhere. */
export interface LostRange {
  readonly from: number;
  readonly to: number;
}

const TABLE_LEAF = 0x0d;
const TABLE_BRANCH = 0x05;
const INDEX_LEAF = 0x0a;
const INDEX_BRANCH = 0x02;

export const EVERYTHING: LostRange = {
  from: Number.NEGATIVE_INFINITY,
  to: Number.POSITIVE_INFINITY,
};

export interface Reading {
  /** Pages that have been read, of whichever table. */
  readonly seen: Set<number>;
  readonly lost: LostRange[];
}

export function* storedRows(
  pages: DatabasePages,
  root: number,
  reading: Reading,
  range = EVERYTHING,
): Generator<StoredRow> {
  const page = reading.seen.has(root) ? undefined : openPage(pages, root);
  reading.seen.add(root);
  if (!page) {
    reading.lost.push(range);
    return;
  }
  let { from } = range;
  for (const cell of page.cells) {
    if (page.isBranch) {
      const child = page.bytes.readUInt32BE(cell);
      const to = page.isIndex ? from : keyAt(page, cell);
      yield* storedRows(pages, child, reading, { from, to });
      from = to;
    }
    if (page.isBranch && !page.isIndex) continue;
    const row = rowAt(pages, page, page.isBranch ? cell + 4 : cell);
    if (row) yield row;
    else reading.lost.push(range);
  }
  if (page.isBranch) yield* storedRows(pages, page.lastChild, reading, { from, to: range.to });
}

/** Reads a table's page that nothing leads to any more. Other pages have no rows. */
export function rowsOfLeaf(pages: DatabasePages, number: number): StoredRow[] {
  const page = openPage(pages, number);
  if (!page || page.isBranch || page.isIndex) return [];
  return page.cells.flatMap((cell) => rowAt(pages, page, cell) ?? []);
}

interface TreePage {
  readonly bytes: Buffer;
  readonly isBranch: boolean;
  readonly isIndex: boolean;
  readonly cells: readonly number[];
  readonly lastChild: number;
}

function openPage(pages: DatabasePages, number: number): TreePage | undefined {
  const bytes = pages.read(number);
  const start = number === 1 ? 100 : 0;
  const kind = bytes.readUInt8(start);
  const isBranch = kind === TABLE_BRANCH || kind === INDEX_BRANCH;
  if (!isBranch && kind !== TABLE_LEAF && kind !== INDEX_LEAF) return undefined;
  const first = start + (isBranch ? 12 : 8);
  const count = bytes.readUInt16BE(start + 3);
  if (first + count * 2 > PAGE_SIZE) return undefined;
  const cells = Array.from({ length: count }, (_, cell) => bytes.readUInt16BE(first + cell * 2));
  if (cells.some((cell) => cell < first + count * 2 || cell > PAGE_SIZE - 4)) return undefined;
  return {
    bytes,
    isBranch,
    isIndex: kind === INDEX_BRANCH || kind === INDEX_LEAF,
    cells,
    lastChild: isBranch ? bytes.readUInt32BE(start + 8) : 0,
  };
}

/** The highest row below the branch. */
function keyAt({ bytes }: TreePage, cell: number): number {
  return orNothing(() => readNumber(bytes, cell + 4)[0]) ?? Number.POSITIVE_INFINITY;
}

function rowAt(
  pages: DatabasePages,
  { bytes, isIndex }: TreePage,
  cell: number,
): StoredRow | undefined {
  return orNothing(() => {
    const [size, afterSize] = readNumber(bytes, cell);
    const [rowid, start] = isIndex ? [0, afterSize] : readNumber(bytes, afterSize);
    return { rowid, values: readRecord(contentOf(pages, bytes, start, size, isIndex)) };
  });
}

/** Damaged bytes lead out of their page sooner or later. */
function orNothing<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

/** Long content goes on in a chain of pages of its own. */
function contentOf(
  pages: DatabasePages,
  page: Buffer,
  start: number,
  size: number,
  isIndex: boolean,
): Buffer {
  const most = isIndex ? Math.floor(((PAGE_SIZE - 12) * 64) / 255) - 23 : PAGE_SIZE - 35;
  if (size <= most) return slice(page, start, size);
  const least = Math.floor(((PAGE_SIZE - 12) * 32) / 255) - 23;
  const fitting = least + ((size - least) % (PAGE_SIZE - 4));
  const here = fitting <= most ? fitting : least;
  const parts = [slice(page, start, here)];
  let next = page.readUInt32BE(start + here);
  for (let left = size - here; left > 0; left -= PAGE_SIZE - 4) {
    if (next < 1 || next > pages.count) throw new RangeError("The chain is broken");
    const bytes = pages.read(next);
    parts.push(slice(bytes, 4, Math.min(left, PAGE_SIZE - 4)));
    next = bytes.readUInt32BE(0);
  }
  return Buffer.concat(parts);
}

function readRecord(content: Buffer): StoredValue[] {
  const [headerSize, first] = readNumber(content, 0);
  const values: StoredValue[] = [];
  let at = headerSize;
  for (let header = first; header < headerSize; ) {
    const [type, next] = readNumber(content, header);
    header = next;
    const size = type >= 12 ? Math.floor((type - 12) / 2) : (NUMBER_SIZES[type] ?? 0);
    values.push(readValue(slice(content, at, size), type));
    at += size;
  }
  return values;
}

const NUMBER_SIZES = [0, 1, 2, 3, 4, 6, 8, 8];

function readValue(bytes: Buffer, type: number): StoredValue {
  if (type >= 12) return type % 2 === 0 ? bytes : bytes.toString("utf8");
  if (type === 0) return null;
  if (type === 7) return bytes.readDoubleBE(0);
  if (type === 6) return Number(bytes.readBigInt64BE(0));
  return type >= 8 ? type - 8 : bytes.readIntBE(0, bytes.length);
}

function slice(bytes: Buffer, start: number, size: number): Buffer {
  if (start < 0 || size < 0 || start + size > bytes.length)
    throw new RangeError("The content ends too early");
  return bytes.subarray(start, start + size);
}

/** SQLite's numbers of one to nine bytes, and where the next thing begins. */
function readNumber(bytes: Buffer, start: number): [value: number, next: number] {
  let value = 0;
  for (let at = start; at < start + 8; at += 1) {
    const byte = bytes.readUInt8(at);
    value = value * 128 + (byte & 0x7f);
    if (byte < 0x80) return [value, at + 1];
  }
  // Negative, or larger than anything here.
  throw new RangeError("No number of ours is that long");
}
