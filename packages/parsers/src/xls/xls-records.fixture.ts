// Workbooks for tests, written record by record.

import { joinBytes } from "@orvane/core/join-bytes";
import { compoundFile } from "../compound/compound-file.fixture.ts";
import { recordType } from "./xls-records.ts";

/** Numbers with their size in bytes, texts of one byte a letter, or bytes. */
export type Content = readonly (
  | readonly [size: 1 | 2 | 4 | 8, value: number]
  | string
  | Uint8Array
)[];

/**
 * Numbers are written with the low byte first. A size of 8 means a floating-point number, the
 * smaller sizes mean whole ones, so [8, 2] is the number 2.0 and not a long integer. A letter
 * keeps its low byte alone: text beyond 0xff has to be given as numbers of two bytes.
 */
export function bytesOf(content: Content): Uint8Array {
  return joinBytes(
    content.map((item) => {
      if (item instanceof Uint8Array) return item;
      if (typeof item === "string") return Uint8Array.from(item, (letter) => letter.charCodeAt(0));
      const [size, value] = item;
      const bytes = new Uint8Array(size);
      const view = new DataView(bytes.buffer);
      if (size === 8) view.setFloat64(0, value, true);
      else if (size === 4) view.setUint32(0, value, true);
      else if (size === 2) view.setUint16(0, value, true);
      else view.setUint8(0, value);
      return bytes;
    }),
  );
}

/**
 * The length goes into two bytes and nothing is split here, so data must stay below 65,536 bytes.
 * Who wants a record that goes on has to write the further ones as well.
 */
export function record(type: number, ...content: Content): Uint8Array {
  const data = bytesOf(content);
  return bytesOf([[2, type], [2, data.length], data]);
}

export const words = (...values: readonly number[]): Content => values.map((value) => [2, value]);

export interface WrittenWorkbook {
  readonly isOlder?: boolean;
  readonly globals?: readonly Uint8Array[];
  /** Each sheet is one chart. */
  readonly isChart?: boolean;
  /** The records of each sheet between its beginning and its end. */
  readonly sheets: readonly (readonly Uint8Array[])[];
}

export function writtenStream(workbook: WrittenWorkbook): Uint8Array {
  const { isOlder = false, isChart = false, globals = [], sheets } = workbook;
  const edition = isOlder ? 0x500 : 0x600;
  const begin = (kind: number) => record(recordType.beginning, ...words(edition, kind, 0, 0));
  const end = record(recordType.end);
  const names = sheets.map((_, index) => `Sheet ${index + 1}`);
  // The newer edition has one more byte before the name, which says how its letters are stored.
  const list = (places: readonly number[]) =>
    names.map((name, index) =>
      record(
        recordType.sheet,
        ...([
          [4, places[index] ?? 0],
          [1, 0],
          [1, isChart ? 2 : 0],
          [1, name.length],
        ] as const),
        ...(isOlder ? [] : ([[1, 0]] as const)),
        name,
      ),
    );
  const before = (places: readonly number[]) =>
    joinBytes([begin(5), ...globals, ...list(places), end]);
  const contents = sheets.map((records) => joinBytes([begin(16), ...records, end]));
  // A place takes four bytes whatever it is, so the part before the sheets is as long with zeros
  // as with the real places.
  let next = before([]).length;
  // Gives where each sheet begins: with 100 bytes before sheets of 30 and 20 bytes, the places are
  // 100 and 130.
  const places = contents.map(({ length }) => {
    next += length;
    return next - length;
  });
  return joinBytes([before(places), ...contents]);
}

export function writtenWorkbook(workbook: WrittenWorkbook): Uint8Array {
  const name = workbook.isOlder ? "Book" : "Workbook";
  return compoundFile({ [name]: writtenStream(workbook) });
}
