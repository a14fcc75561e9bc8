// Looks for words in a text that is drawn whole.

import { drawAll } from "../../prose/near-view.ts";
import { findRanges } from "../../sandbox/found-places.ts";
import type { SearchedViewer } from "../../sandbox/office/find-field.ts";
import { clearMarks, showMarks, showRange } from "./found-marks.ts";

/**
 * Finds words in the drawn page and steps through them, keeping the matches as DOM ranges.
 * findText draws the whole area, then collects and marks the ranges; each step moves the current
 * index round in a circle and scrolls to it.
 */
export class ProseSearch implements SearchedViewer {
  readonly #area: () => HTMLElement | null;
  #words = "";
  #found: readonly Range[] = [];
  #current = -1;

  constructor(area: () => HTMLElement | null) {
    this.#area = area;
  }

  async findText(words: string): Promise<{ readonly length: number }> {
    const area = this.#area();
    this.#words = words;
    // Ranges can only be taken from what is drawn, so this has to finish before #look.
    if (area && words !== "") await drawAll(area);
    // Whoever has typed on looks for something else.
    if (words !== this.#words) return [];
    this.#current = -1;
    this.#look();
    return this.#found;
  }

  findNext = () => this.#step(1);
  findPrev = () => this.#step(-1);

  clearFind(): void {
    this.#words = "";
    this.#found = [];
    clearMarks();
  }

  async #step(way: 1 | -1): Promise<{ readonly matchIndex: number } | undefined> {
    const area = this.#area();
    // What was drawn anew since has other places.
    if (this.#found.some(({ collapsed }) => collapsed)) this.#look();
    const count = this.#found.length;
    if (!area || count === 0) return undefined;
    const { top } = area.getBoundingClientRect();
    const isInSight = (range: Range) => range.getBoundingClientRect().top >= top;
    // With 5 places of which the fourth is the first in sight, next goes to index 3 and previous
    // to 2. If none is in sight or below, counting starts at 0, and previous wraps from -1 to 4.
    const fromHere = Math.max(0, this.#found.findIndex(isInSight));
    const next = this.#current >= 0 ? this.#current + way : way > 0 ? fromHere : fromHere - 1;
    this.#current = (next + count) % count;
    const current = this.#found[this.#current];
    showMarks(this.#found, current);
    if (current) showRange(area, current);
    return { matchIndex: this.#current };
  }

  #look(): void {
    const area = this.#area();
    this.#found = area && this.#words !== "" ? findRanges(area, this.#words) : [];
    showMarks(this.#found, undefined);
  }
}
