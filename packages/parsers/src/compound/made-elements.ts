// Older formats are told in the elements of newer ones, and a small file can stand for a great
// many. Whoever makes them by the number counts them here.

import { ParserLimitError } from "../package/parser-limits.ts";

const MOST_ELEMENTS = 1_000_000;

export class MadeElements {
  #count = 0;

  readonly #limitScale: number;
  readonly #stream: string;

  constructor(limitScale: number, stream: string) {
    this.#limitScale = limitScale;
    this.#stream = stream;
  }

  add(count: number): void {
    this.#count += count;
    const limit = MOST_ELEMENTS * this.#limitScale;
    if (this.#count > limit) {
      throw new ParserLimitError("xml-context:bytes", limit, this.#count, this.#stream);
    }
  }
}
