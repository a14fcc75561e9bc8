// Older formats are told in the elements of newer ones, and a small file can stand for a great
// many. Whoever makes them by the number counts them here.

import { ParserLimitError } from "../package/parser-limits.ts";

const mostElements = 1_000_000;

export class MadeElements {
  private count = 0;

  constructor(
    private readonly limitScale: number,
    private readonly stream: string,
  ) {}

  add(count: number): void {
    this.count += count;
    const limit = mostElements * this.limitScale;
    if (this.count > limit) {
      throw new ParserLimitError("xml-context:bytes", limit, this.count, this.stream);
    }
  }
}
