/** Nothing can be compressed to less than such a part of it. */
const MOST_GROWTH = 1032;

/**
 * Bytes that arrive in chunks. Room for all is made at once where their number is known ahead: a
 * large part would otherwise take twice its memory.
 */
export class GatheredBytes {
  #bytes: Uint8Array<ArrayBuffer>;
  size = 0;

  /** What is declared may be wrong, or claim far more than there can be. */
  constructor(declaredBytes: number, compressedBytes: number) {
    this.#bytes = new Uint8Array(Math.min(declaredBytes, compressedBytes * MOST_GROWTH));
  }

  add(chunk: Uint8Array): void {
    const end = this.size + chunk.length;
    if (end > this.#bytes.length) {
      const larger = new Uint8Array(2 * end);
      larger.set(this.#bytes.subarray(0, this.size));
      this.#bytes = larger;
    }
    this.#bytes.set(chunk, this.size);
    this.size = end;
  }

  /** The array fills its own buffer. */
  get whole(): Uint8Array<ArrayBuffer> {
    return this.size === this.#bytes.length ? this.#bytes : this.#bytes.slice(0, this.size);
  }
}
