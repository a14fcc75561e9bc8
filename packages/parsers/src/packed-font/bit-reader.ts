/** Reads bits from the highest of each byte on. */
export class BitReader {
  readonly #bytes: Uint8Array;
  #at = 0;

  constructor(bytes: Uint8Array) {
    this.#bytes = bytes;
  }

  bit(): number {
    const byte = this.#bytes[this.#at >> 3];
    if (byte === undefined) throw new Error("The font ends too early");
    // At position 10, byte 1 is shifted right by 5, which leaves its third bit from the top.
    const bit = (byte >> (7 - (this.#at & 7))) & 1;
    this.#at += 1;
    return bit;
  }

  number(bitCount: number): number {
    let value = 0;
    // Multiplying keeps values positive where shifts would reach the sign bit.
    for (let left = bitCount; left > 0; left -= 1) value = value * 2 + this.bit();
    return value;
  }
}
