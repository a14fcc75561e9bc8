// Reads the payload of one record of an enhanced metafile; all numbers are
// little-endian. Its view ends with the record, so whoever is handed an offset from
// the file cannot read into the next record.

import type { Affine } from "../../canvas/affine.ts";

export const recordHeaderBytes = 8;

export class EmfRecordCursor {
  readonly view: DataView;
  /** Offsets in the whole file: the payload's first byte, and the first behind it. */
  readonly start: number;
  readonly end: number;
  #at: number;

  constructor(bytes: Uint8Array, recordStart: number, recordEnd: number) {
    this.view = new DataView(bytes.buffer, bytes.byteOffset, recordEnd);
    this.start = recordStart + recordHeaderBytes;
    this.end = recordEnd;
    this.#at = this.start;
  }

  get pos(): number {
    return this.#at;
  }

  set pos(at: number) {
    if (!Number.isInteger(at) || at < this.start || at > this.end) {
      throw new RangeError("Invalid EMF cursor position");
    }
    this.#at = at;
  }

  /** Offsets in records count from their header. */
  get recordStart(): number {
    return this.start - recordHeaderBytes;
  }

  get remaining(): number {
    return this.end - this.#at;
  }

  require(count: number): void {
    if (!Number.isInteger(count) || count < 0 || count > this.remaining) {
      throw new RangeError("Truncated EMF record");
    }
  }

  skip(count: number): void {
    this.require(count);
    this.#at += count;
  }

  u16(): number {
    this.skip(2);
    return this.view.getUint16(this.#at - 2, true);
  }

  i16(): number {
    this.skip(2);
    return this.view.getInt16(this.#at - 2, true);
  }

  u32(): number {
    this.skip(4);
    return this.view.getUint32(this.#at - 4, true);
  }

  i32(): number {
    this.skip(4);
    return this.view.getInt32(this.#at - 4, true);
  }

  f32(): number {
    this.skip(4);
    return this.view.getFloat32(this.#at - 4, true);
  }

  xform(): Affine {
    const [a, b, c, d] = [this.f32(), this.f32(), this.f32(), this.f32()];
    return { a, b, c, d, e: this.f32(), f: this.f32() };
  }
}
