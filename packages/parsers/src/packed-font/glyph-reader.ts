// The outlines of a packed font, written anew as all fonts have them. Packed ones say how far it is
// from point to point in as few bytes as that needs, and leave out the box around them. The programs
// that fit outlines to coarse screens stay behind.

import { joinBytes } from "@orvane/core/join-bytes";

const COMPOSITE = 0xffff;
/** A glyph that begins like this has a box, behind the number of its contours. */
const HAS_BOX = 0x7fff;

const part = { hasWords: 0x1, hasScale: 0x8, goesOn: 0x20, hasTwoScales: 0x40, hasMatrix: 0x80 };
const HAS_PROGRAM = 0x100;

interface StoredGlyphs {
  readonly glyf: Uint8Array;
  /** Where each glyph begins, in four bytes. */
  readonly loca: Uint8Array;
}

export function readGlyphs(packed: Uint8Array, count: number): StoredGlyphs {
  const reader = new GlyphReader(packed);
  // One place more than there are glyphs: the first stays 0, and each later one is the end of a
  // glyph and the start of the next. An empty glyph repeats the place before it.
  const places = new DataView(new ArrayBuffer(4 * (count + 1)));
  const glyphs: Uint8Array[] = [];
  let end = 0;
  for (let index = 0; index < count; index += 1) {
    const glyph = reader.read();
    glyphs.push(glyph);
    end += glyph.length;
    places.setUint32(4 * (index + 1), end);
  }
  return { glyf: joinBytes(glyphs), loca: new Uint8Array(places.buffer) };
}

interface Point {
  readonly x: number;
  readonly y: number;
  readonly isOnCurve: boolean;
}

class GlyphReader {
  readonly #view: DataView;
  #at = 0;

  constructor({ buffer, byteOffset, length }: Uint8Array) {
    this.#view = new DataView(buffer, byteOffset, length);
  }

  /**
   * Glyphs have no index here, so each must be read to its last byte, dropped parts included, or
   * the next one starts in the wrong place.
   */
  read(): Uint8Array {
    const first = this.#word();
    if (first === COMPOSITE) return this.#composite();
    const hasBox = first === HAS_BOX;
    const contours = hasBox ? this.#word() : first;
    const box = hasBox ? this.#take(8) : undefined;
    if (contours === 0) return new Uint8Array();
    const ends: number[] = [];
    let last = 0;
    for (let left = contours; left > 0; left -= 1) {
      // The first count is itself the last point's index, and later ones add to it: counts 2 and 4
      // give ends 2 and 6, hence seven points.
      last += this.#count();
      ends.push(last);
    }
    const points = this.#points(last + 1);
    this.#passProgram();
    return simpleGlyph(ends, points, box);
  }

  #composite(): Uint8Array {
    const pieces = [Uint8Array.of(0xff, 0xff), this.#take(8)];
    let flags: number = part.goesOn;
    let hasProgram = false;
    while (flags & part.goesOn) {
      flags = this.#word();
      hasProgram ||= (flags & HAS_PROGRAM) !== 0;
      // The program bit is cleared because no program is written behind the parts.
      const kept = flags & ~HAS_PROGRAM;
      const scales =
        flags & part.hasScale ? 2 : flags & part.hasTwoScales ? 4 : flags & part.hasMatrix ? 8 : 0;
      const places = flags & part.hasWords ? 4 : 2;
      // The two bytes beside places and scales are the index of the glyph that is used.
      pieces.push(Uint8Array.of(kept >> 8, kept & 0xff), this.#take(2 + places + scales));
    }
    if (hasProgram) this.#passProgram();
    const glyph = joinBytes(pieces);
    return glyph.length % 2 === 0 ? glyph : joinBytes([glyph, new Uint8Array(1)]);
  }

  /** First come the kinds of all steps, then their lengths. */
  #points(count: number): readonly Point[] {
    const kinds = this.#take(count);
    let [x, y] = [0, 0];
    return Array.from(kinds, (kind) => {
      const [dx, dy] = this.#step(kind & 0x7f);
      x += dx;
      y += dy;
      return { x, y, isOnCurve: kind < 0x80 };
    });
  }

  /** The lowest bits of a kind are the signs, and what is above them belongs to the lengths. */
  #step(kind: number): readonly [dx: number, dy: number] {
    // A set bit means plus, a clear one minus.
    const signed = (length: number, sign: number) => (sign & 1 ? length : -length);
    // Kind 3 with byte 16 is a vertical step of 256 + 16 = 272, positive as 3 is odd.
    if (kind < 10) return [0, signed(((kind >> 1) << 8) + this.#byte(), kind)];
    if (kind < 20) return [signed((((kind - 10) >> 1) << 8) + this.#byte(), kind), 0];
    const both = (dx: number, dy: number) => [signed(dx, kind), signed(dy, kind >> 1)] as const;
    if (kind < 84) {
      const [high, low] = [kind - 20, this.#byte()];
      // Kind 45 leaves high = 25. With byte 0x25, dx is 1 + 16 + 2 = 19 and dy is 1 + 32 + 5 = 38.
      // 45 is odd, so dx stays positive; 22 is even, so dy becomes -38.
      return both(1 + (high & 0x30) + (low >> 4), 1 + ((high & 0xc) << 2) + (low & 0xf));
    }
    if (kind < 120) {
      const high = kind - 84;
      const dx = 1 + (Math.floor(high / 12) << 8) + this.#byte();
      // Kind 101 leaves high = 17, which adds 256 to both lengths. The byte for dx must be read
      // before the one for dy.
      return both(dx, 1 + (Math.floor((high % 12) / 4) << 8) + this.#byte());
    }
    if (kind < 124) {
      const [first, middle, last] = [this.#byte(), this.#byte(), this.#byte()];
      // Three bytes hold two lengths of 12 bits: 0x12, 0x34, 0x56 give 0x123 and 0x456.
      return both((first << 4) + (middle >> 4), ((middle & 0xf) << 8) + last);
    }
    return both(this.#word(), this.#word());
  }

  /**
   * Only two counts stand here, and both are read just to move past them.
   */
  #passProgram(): void {
    this.#count();
    this.#count();
  }

  /** Small numbers take one byte. */
  #count(): number {
    const first = this.#byte();
    // 255 then 5 gives 258, 254 then 5 gives 511, and 253 announces a full word.
    if (first === 253) return this.#word();
    if (first === 254) return 506 + this.#byte();
    return first === 255 ? 253 + this.#byte() : first;
  }

  #byte(): number {
    this.#at += 1;
    return this.#view.getUint8(this.#at - 1);
  }

  #word(): number {
    this.#at += 2;
    return this.#view.getUint16(this.#at - 2);
  }

  #take(length: number): Uint8Array {
    const { buffer, byteOffset } = this.#view;
    // The new array is laid over the whole buffer, so without this check it could reach past the
    // packed glyphs into bytes behind them.
    if (this.#at + length > this.#view.byteLength) throw new Error("The font is damaged");
    this.#at += length;
    return new Uint8Array(buffer, byteOffset + this.#at - length, length);
  }
}

function simpleGlyph(
  ends: readonly number[],
  points: readonly Point[],
  box: Uint8Array | undefined,
): Uint8Array {
  // Ten bytes for the contour count and box, two for each end, and two for the program's length,
  // which stay 0.
  const headBytes = 10 + 2 * ends.length + 2;
  // A point takes one flag byte and two bytes for each coordinate. Two contours with seven points
  // need 16 + 35 = 51 bytes, padded to 52.
  const size = headBytes + 5 * points.length;
  const view = new DataView(new ArrayBuffer(size + (size % 2)));
  view.setInt16(0, ends.length);
  if (box) new Uint8Array(view.buffer).set(box, 2);
  else {
    const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
    // The greatest value is found as the negated least of the negated values. The order is left,
    // bottom, right, top.
    const edges = [least(xs), least(ys), -least(xs.map((x) => -x)), -least(ys.map((y) => -y))];
    for (const [index, edge] of edges.entries()) view.setInt16(2 + 2 * index, edge);
  }
  for (const [index, end] of ends.entries()) view.setUint16(10 + 2 * index, end);
  let last = { x: 0, y: 0 };
  for (const [index, point] of points.entries()) {
    // No flag but on-curve is set, which tells readers that both coordinates are full words.
    view.setUint8(headBytes + index, point.isOnCurve ? 1 : 0);
    const at = headBytes + points.length + 2 * index;
    // Stores the difference from the point before. All x values come first, then all y values.
    view.setInt16(at, point.x - last.x);
    view.setInt16(at + 2 * points.length, point.y - last.y);
    last = point;
  }
  return new Uint8Array(view.buffer);
}

function least(values: readonly number[]): number {
  return values.reduce((found, value) => Math.min(found, value), Number.POSITIVE_INFINITY);
}
