// Reads the parameters of one record; all numbers are little-endian. Its view ends with the
// record, so whoever is handed an offset from the file cannot read into the next record.

import type { Affine } from "../canvas/affine.ts";

export type Numbers = Int16Array | Int32Array;

export class RecordCursor {
  readonly view: DataView;
  /** Offsets in the whole file: the first byte of the parameters, and the first behind them. */
  readonly start: number;
  readonly end: number;
  #at: number;

  constructor(bytes: Uint8Array, start: number, end: number) {
    this.view = new DataView(bytes.buffer, bytes.byteOffset, end);
    this.start = start;
    this.end = end;
    this.#at = start;
  }

  /** Another cursor on the same record. */
  from(at: number): RecordCursor {
    if (at < this.start || at > this.end) throw new RangeError("Offset outside its record");
    const { buffer, byteOffset, byteLength } = this.view;
    return new RecordCursor(new Uint8Array(buffer, byteOffset, byteLength), at, this.end);
  }

  get position(): number {
    return this.#at;
  }

  get size(): number {
    return this.end - this.start;
  }

  get remaining(): number {
    return this.end - this.#at;
  }

  /** Returns where the skipped bytes begin. */
  skip(count: number): number {
    if (count < 0 || count > this.remaining) throw new RangeError("Truncated metafile record");
    const start = this.#at;
    this.#at += count;
    return start;
  }

  u16(): number {
    return this.view.getUint16(this.skip(2), true);
  }

  i16(): number {
    return this.view.getInt16(this.skip(2), true);
  }

  u32(): number {
    return this.view.getUint32(this.skip(4), true);
  }

  i32(): number {
    return this.view.getInt32(this.skip(4), true);
  }

  f32(): number {
    return this.view.getFloat32(this.skip(4), true);
  }

  bytes(count: number): Uint8Array {
    const { buffer, byteOffset } = this.view;
    return new Uint8Array(buffer, byteOffset + this.skip(count), count);
  }

  transform(): Affine {
    const [a, b, c, d] = [this.f32(), this.f32(), this.f32(), this.f32()];
    return { a, b, c, d, e: this.f32(), f: this.f32() };
  }

  numbers(count: number, bits: 16 | 32): Numbers {
    const bytes = bits / 8;
    const { buffer, byteOffset } = this.view;
    const start = byteOffset + this.skip(count * bytes);
    // Files are aligned, unless they lie inside of others.
    const isAligned = start % bytes === 0;
    const own = isAligned ? buffer : buffer.slice(start, start + count * bytes);
    const at = isAligned ? start : 0;
    return bits === 16 ? new Int16Array(own, at, count) : new Int32Array(own, at, count);
  }

  /** Each unit has 16 bits. */
  text(units: number): string {
    return String.fromCharCode(...this.numbers(units, 16));
  }

  /** A record may promise more points than it holds. Only those that it holds are read. */
  points(count: number, bits: 16 | 32): Numbers {
    return this.numbers(Math.min(count, Math.floor((this.remaining * 4) / bits)) * 2, bits);
  }
}
