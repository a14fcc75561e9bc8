// Builds small enhanced metafiles, record by record.

import { gridSide } from "../pixel-grid.fixture.ts";

/** Its type, then 32-bit numbers; bytes stand as they are, a multiple of 4. */
export type EmfRecordSource = readonly [type: number, ...(number | Uint8Array)[]];

const signature = 0x464d4520;
const bounds = [0, 0, gridSide, gridSide];

/**
 * Puts the header before the records and an end record after them. The header's 20 numbers and its
 * type and size make 88 bytes, just enough for readHeader to look at the frame; as the frame is
 * all zeros, the bounds remain in use.
 */
export function emfFile(records: readonly EmfRecordSource[]): Uint8Array<ArrayBuffer> {
  const header = [...bounds, 0, 0, 0, 0, signature, ...Array<number>(11).fill(0)];
  const numbers = [[1, ...header], ...records, [14, 0, 0, 0]].flatMap(([type, ...content]) => {
    const payload = content.flatMap(toNumbers);
    // The size counts itself and the type: the end record has three numbers, so 3 * 4 + 8 = 20.
    return [type, payload.length * 4 + 8, ...payload];
  });
  return toBytes(numbers.flatMap((part) => toNumbers(part ?? 0)));
}

function toNumbers(part: number | Uint8Array): number | number[] {
  // The slice gives the bytes a buffer of their own, so a view into a larger buffer adds nothing
  // else. Int32Array throws if the length is not a multiple of 4.
  return typeof part === "number" ? part : Array.from(new Int32Array(part.slice().buffer));
}

/**
 * Numbers from 0x80000000 upwards wrap to negative ones but keep their 32 bits.
 */
export function toBytes(numbers: readonly number[]): Uint8Array<ArrayBuffer> {
  return new Uint8Array(Int32Array.from(numbers).buffer);
}

export function floats(...numbers: readonly number[]): Uint8Array {
  return new Uint8Array(Float32Array.from(numbers).buffer);
}

export type PlusRecordSource = readonly [type: number, flags: number, data?: Uint8Array];

/** A comment with EMF+ records. */
export function plusComment(...records: readonly PlusRecordSource[]): EmfRecordSource {
  // Each EMF+ record has 12 bytes ahead of its data, and the type shares its first number with the
  // flags.
  const numbers = records.flatMap(([type, flags, data = new Uint8Array()]) => [
    type | (flags << 16),
    data.length + 12,
    data.length,
    ...new Int32Array(data.slice().buffer),
  ]);
  // The length covers the identifier's 4 bytes and the records, but not itself.
  return [70, numbers.length * 4 + 4, 0x2b464d45, ...numbers];
}
