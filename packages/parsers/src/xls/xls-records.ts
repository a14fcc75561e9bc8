// A workbook's stream is a row of records: a number for the kind, a length, and the data.
// None holds more than some 8,000 bytes; what is longer goes on in further records. A text
// that is cut there says anew how its letters are stored.

import { joinBytes } from "@orvane/core/join-bytes";
import { viewOf } from "../compound/byte-view.ts";

export const recordType = {
  formula: 0x0006,
  end: 0x000a,
  header: 0x0014,
  footer: 0x0015,
  externalSheets: 0x0017,
  note: 0x001c,
  definedName: 0x0018,
  date1904: 0x0022,
  externalName: 0x0023,
  filePassword: 0x002f,
  font: 0x0031,
  continued: 0x003c,
  window: 0x003d,
  pane: 0x0041,
  codePage: 0x0042,
  defaultColumnWidth: 0x0055,
  object: 0x005d,
  column: 0x007d,
  picture: 0x007f,
  sheet: 0x0085,
  palette: 0x0092,
  standardWidth: 0x0099,
  hidingFilter: 0x009b,
  manyNumbers: 0x00bd,
  manyBlanks: 0x00be,
  richLabel: 0x00d6,
  cellFormat: 0x00e0,
  mergedCells: 0x00e5,
  drawingGroup: 0x00eb,
  drawing: 0x00ec,
  sharedStrings: 0x00fc,
  sharedLabel: 0x00fd,
  supportingBook: 0x01ae,
  condition: 0x01b0,
  conditionRule: 0x01b1,
  drawnText: 0x01b6,
  link: 0x01b8,
  calculation: 0x01c1,
  blank: 0x0201,
  number: 0x0203,
  label: 0x0204,
  booleanOrError: 0x0205,
  /** Formulas had these numbers in old editions, and some programs still write them. */
  formulaOfThird: 0x0206,
  formulaOfFourth: 0x0406,
  formulaText: 0x0207,
  row: 0x0208,
  arrayFormula: 0x0221,
  defaultRowHeight: 0x0225,
  view: 0x023e,
  shortNumber: 0x027e,
  numberFormat: 0x041e,
  sharedFormula: 0x04bc,
  beginning: 0x0809,
  linkTip: 0x0800,
  newerCondition: 0x0879,
  newerRule: 0x087a,
  ruleAddition: 0x087b,
  formatChecksum: 0x087c,
  formatAddition: 0x087d,
  newerContinued: 0x087f,
  theme: 0x0896,
} as const;

export interface XlsRecord {
  readonly type: number;
  readonly data: Uint8Array;
  /** Where the records that continue it have the rest. */
  readonly rest: readonly Uint8Array[];
  /** Where the next one begins. */
  readonly end: number;
}

export const HEADER_BYTES = 4;
/** Records of newer programs begin with a second one. */
export const NEWER_HEADER_BYTES = 12;

/** Records are read from a place in the stream to its end, or to the first that is cut off. */
export function* xlsRecords(stream: Uint8Array, start = 0): Generator<XlsRecord, void> {
  for (let record = recordAt(stream, start); record; record = recordAt(stream, record.end)) {
    yield record;
  }
}

export function recordAt(stream: Uint8Array, at: number): XlsRecord | undefined {
  const first = pieceAt(stream, at);
  if (!first) return undefined;
  const rest: Uint8Array[] = [];
  let { end } = first;
  for (let next = pieceAt(stream, end); next && isContinuing(next.type); ) {
    const isNewer = next.type === recordType.newerContinued;
    rest.push(isNewer ? next.data.subarray(NEWER_HEADER_BYTES) : next.data);
    end = next.end;
    next = pieceAt(stream, end);
  }
  return { type: first.type, data: first.data, rest, end };
}

const isContinuing = (type: number) =>
  type === recordType.continued || type === recordType.newerContinued;

export interface RecordPlace {
  readonly type: number;
  readonly at: number;
  readonly end: number;
}

/** Records come without their data, which suits those who pass over millions. */
export function* recordPlaces(stream: Uint8Array, start = 0): Generator<RecordPlace, void> {
  for (let at = start; at + HEADER_BYTES <= stream.length; ) {
    const type = stream[at]! | (stream[at + 1]! << 8);
    const end = at + HEADER_BYTES + (stream[at + 2]! | (stream[at + 3]! << 8));
    yield { type, at, end };
    at = end;
  }
}

/** Those of one sheet. Charts lie between them as streams of their own, and are left out. */
export function* placesOfSheet(stream: Uint8Array, start: number): Generator<RecordPlace, void> {
  let depth = 0;
  for (const place of recordPlaces(stream, start)) {
    if (place.type === recordType.beginning) depth += 1;
    else if (place.type === recordType.end) {
      if (depth === 0) return;
      depth -= 1;
    } else if (depth === 0) yield place;
  }
}

function pieceAt(stream: Uint8Array, at: number) {
  const start = at + HEADER_BYTES;
  if (start > stream.length) return undefined;
  const type = stream[at]! | (stream[at + 1]! << 8);
  const end = start + (stream[at + 2]! | (stream[at + 3]! << 8));
  return end > stream.length ? undefined : { type, data: stream.subarray(start, end), end };
}

/** Some records hold nothing but one long piece of something else. */
export function wholeData({ data, rest }: XlsRecord): Uint8Array {
  return rest.length === 0 ? data : joinBytes([data, ...rest]);
}

/** Reads the values of a record in their order. Behind its end, all are 0. */
export class RecordReader {
  readonly #pieces: readonly Uint8Array[];
  #piece = 0;
  #view: DataView;
  #at = 0;

  constructor({ data, rest }: Pick<XlsRecord, "data" | "rest">) {
    this.#pieces = [data, ...rest];
    this.#view = viewOf(data);
  }

  get isAtEnd(): boolean {
    return this.#at >= this.#view.byteLength && !this.#pieces[this.#piece + 1];
  }

  u8(): number {
    return this.#take(1) ? this.#view.getUint8(this.#at - 1) : 0;
  }

  u16(): number {
    return this.#take(2) ? this.#view.getUint16(this.#at - 2, true) : 0;
  }

  u32(): number {
    return this.#take(4) ? this.#view.getUint32(this.#at - 4, true) : 0;
  }

  float(): number {
    return this.#take(8) ? this.#view.getFloat64(this.#at - 8, true) : 0;
  }

  skip(count: number): void {
    for (let left = count; left > 0 && !this.isAtEnd; ) {
      this.#turnPage();
      const step = Math.min(left, this.#view.byteLength - this.#at);
      this.#at += step;
      left -= step;
    }
  }

  /** The pieces behind the one that is being read. */
  get furtherPieces(): readonly Uint8Array[] {
    return this.#pieces.slice(this.#piece + 1);
  }

  /** Gives as many bytes as there are. In damaged files, the count may be below 0. */
  bytes(count: number): Uint8Array {
    const first = this.#bytesHere(count);
    if (first.length >= count || this.isAtEnd) return first;
    const parts = [first];
    for (let left = count - first.length; left > 0 && !this.isAtEnd; ) {
      const part = this.#bytesHere(left);
      parts.push(part);
      left -= part.length;
    }
    return joinBytes(parts);
  }

  /** Letters take one byte or two; after a cut, the first byte says which. */
  letters(count: number, areWide: boolean): string {
    let text = "";
    let isWide = areWide;
    for (let left = count; left > 0; ) {
      if (this.#at >= this.#view.byteLength) {
        if (!this.#turnPage()) break;
        isWide = (this.u8() & 1) !== 0;
      }
      const size = isWide ? 2 : 1;
      const part = Math.min(left, Math.floor((this.#view.byteLength - this.#at) / size));
      // A letter that is cut in half is damage.
      if (part === 0) break;
      text += lettersOf(this.#bytesHere(part * size), isWide);
      left -= part;
    }
    return text;
  }

  /** None of them lies behind the end of this piece. */
  #bytesHere(count: number): Uint8Array {
    this.#turnPage();
    const { buffer, byteOffset, byteLength } = this.#view;
    const start = this.#at;
    this.#at = Math.min(start + Math.max(0, count), byteLength);
    return new Uint8Array(buffer, byteOffset + start, this.#at - start);
  }

  #take(size: number): boolean {
    this.#turnPage();
    const fits = this.#at + size <= this.#view.byteLength;
    this.#at = fits ? this.#at + size : this.#view.byteLength;
    return fits;
  }

  #turnPage(): boolean {
    const next = this.#pieces[this.#piece + 1];
    if (this.#at < this.#view.byteLength || !next) return false;
    this.#piece += 1;
    this.#view = viewOf(next);
    this.#at = 0;
    return true;
  }
}

function lettersOf(bytes: Uint8Array, areWide: boolean): string {
  // A copy begins where numbers of two bytes may.
  return String.fromCharCode(...(areWide ? new Uint16Array(bytes.slice().buffer) : bytes));
}
