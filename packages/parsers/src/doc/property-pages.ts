// What letters and paragraphs look like lies in pages of 512 bytes. A page covers a stretch
// of the stream and tells, for each part of it, where in the page its modifiers stand.

import { countFirst } from "@orvane/core/count-first";
import { getOrMake } from "@orvane/core/get-or-make";
import type { StreamBytes } from "../compound/stream-bytes.ts";
import type { EqualBytes } from "./equal-bytes.ts";
import type { PlaceList } from "./file-header.ts";
import type { StoredPiece } from "./text-pieces.ts";

interface PropertyRun {
  /** Places in the stream. */
  readonly start: number;
  readonly end: number;
  readonly stored: Uint8Array;
}

const PAGE_BYTES = 512;
const plain = new Uint8Array();

/** What follows each place in a page, and where the modifiers are found by it. */
interface PageShape {
  readonly entryBytes: number;
  readonly find: (page: StreamBytes, at: number) => readonly [from: number, size: number];
}

export const runPages: PageShape = {
  entryBytes: 1,
  find: (page, at) => [at + 1, page.byte(at)],
};

export const paragraphPages: PageShape = {
  entryBytes: 13,
  /** Entries are counted in words. There is one byte more where the first count is 0. */
  find: (page, at) => {
    const words = page.byte(at);
    return words === 0 ? [at + 2, 2 * page.byte(at + 1)] : [at + 1, 2 * words - 1];
  },
};

export class PropertyRuns {
  readonly #runs: PropertyRun[] = [];
  #last = 0;
  /** The pages count from another place than their list says, and the text lies elsewhere. */
  readonly #isAstray: boolean;

  readonly #equal: EqualBytes;

  constructor(main: StreamBytes, pages: PlaceList, shape: PageShape, equal: EqualBytes) {
    this.#equal = equal;
    const read = new Set<number>();
    for (let index = 0; index < pages.length; index++) {
      const number = pages.entry(index).long(0) & 0x3fffff;
      if (read.has(number)) continue;
      read.add(number);
      this.#readPage(main.part(number * PAGE_BYTES, PAGE_BYTES), shape);
    }
    this.#runs.sort((one, other) => one.start - other.start);
    const [first] = this.#runs;
    this.#isAstray = first !== undefined && first.start !== pages.place(0);
  }

  /**
   * What leads from the places of a piece to those that the pages have for it. Where these went
   * astray, the first piece begins and the last one ends with them.
   */
  shiftFor(piece: StoredPiece, pieces: readonly StoredPiece[]): number {
    const [first, last] = [this.#runs[0], this.#runs.at(-1)];
    if (!this.#isAstray || !first || !last) return 0;
    const { start, end, place, letterBytes } = piece;
    return piece === pieces.at(-1)
      ? last.end - place - (end - start) * letterBytes
      : first.start - (pieces[0]?.place ?? 0);
  }

  #readPage(page: StreamBytes, { entryBytes, find }: PageShape): void {
    if (page.length < PAGE_BYTES) return;
    const count = page.byte(PAGE_BYTES - 1);
    const known = new Map<number, Uint8Array>();
    for (let index = 0; index < count; index++) {
      const at = 2 * page.byte((count + 1) * 4 + index * entryBytes);
      const stored = getOrMake(known, at, () => {
        const [from, size] = at === 0 ? [0, 0] : find(page, at);
        return size === 0 ? plain : this.#equal.of(page.part(from, size).bytes);
      });
      const [start, end] = [page.long(index * 4), page.long((index + 1) * 4)];
      if (end > start) this.#runs.push({ start, end, stored });
    }
  }

  /** Around a place in the stream, or up to the next run behind it. */
  at(place: number): PropertyRun {
    const runs = this.#runs;
    const known = runs[this.#last];
    if (known && place >= known.start && place < known.end) return known;
    const behind = countFirst(runs, ({ start }) => start <= place);
    const found = runs[behind - 1];
    if (found && place < found.end) {
      this.#last = behind - 1;
      return found;
    }
    return { start: place, end: runs[behind]?.start ?? Number.POSITIVE_INFINITY, stored: plain };
  }
}
