// The columns of a sheet side by side, or its rows below each other. Most have the usual
// size, so only the others are kept. Places count from 1; lengths are CSS pixels at zoom 1.

import { countFirst } from "@orvane/core/count-first";

export class SheetAxis {
  readonly #usual: number;
  readonly #sizes: ReadonlyMap<number, number>;
  /** The places with an unusual size, in ascending order. */
  readonly #places: readonly number[];
  /** How far each of them and those before it move the next place. */
  readonly #shifts: readonly number[];
  /** How many of them are shown, up to each. */
  readonly #shown: readonly number[];

  /** The columns of a sheet that is read from right to left. */
  readonly isMirrored: boolean;

  constructor(usual: number, sizes: ReadonlyMap<number, number>, isMirrored = false) {
    this.isMirrored = isMirrored;
    this.#usual = usual;
    this.#sizes = sizes;
    this.#places = [...sizes.keys()].sort((one, other) => one - other);
    let shift = 0;
    this.#shifts = this.#places.map((place) => {
      shift += (sizes.get(place) ?? usual) - usual;
      return shift;
    });
    let shown = 0;
    this.#shown = this.#places.map((place) => {
      if (this.size(place) > 0) shown += 1;
      return shown;
    });
  }

  size(place: number): number {
    return this.#sizes.get(place) ?? this.#usual;
  }

  start(place: number): number {
    return (place - 1) * this.#usual + (this.#shifts[this.#unusualBefore(place) - 1] ?? 0);
  }

  #unusualBefore(place: number): number {
    return countBefore(this.#places, place);
  }

  /**
   * Where a stretch begins on the screen, which counts from left to right; the other way
   * round, where a stretch of the screen begins along the axis.
   */
  onScreen(start: number, end = start): number {
    return this.isMirrored ? -end : start;
  }

  /** The place at an offset, up to the last one that is asked about. */
  placeAt(offset: number, last: number): number {
    let low = 1;
    let high = last;
    while (low < high) {
      const middle = Math.ceil((low + high) / 2);
      if (this.start(middle) <= offset) low = middle;
      else high = middle - 1;
    }
    return low;
  }

  /** The first and the last place of a stretch of the screen. */
  placesOnScreen(start: number, length: number, last: number): [first: number, last: number] {
    const from = this.onScreen(start, start + length);
    return [this.placeAt(from, last), this.placeAt(from + length, last)];
  }

  /** The first place of a stretch that isn't hidden. */
  firstShown(first: number, last: number): number | undefined {
    if (first > last) return undefined;
    if (this.size(first) > 0) return first;
    // Hidden places start where the next one that is shown does.
    const next = this.placeAt(this.start(first) + 0.001, last);
    return this.size(next) > 0 ? next : undefined;
  }

  countShown(first: number, last: number): number {
    if (first > last) return 0;
    const [from, to] = [this.#unusualBefore(first), this.#unusualBefore(last + 1)];
    const unusual = (this.#shown[to - 1] ?? 0) - (this.#shown[from - 1] ?? 0);
    return unusual + (this.#usual > 0 ? last - first + 1 - (to - from) : 0);
  }

  /** Leaves out the hidden ones, of which a filter makes very many. */
  shownPlaces(first: number, last: number): number[] {
    const places: number[] = [];
    let place = this.firstShown(first, last);
    while (place !== undefined) {
      places.push(place);
      place = this.firstShown(place + 1, last);
    }
    return places;
  }
}

/** How many of the places, which ascend, come before another one. */
export function countBefore(places: readonly number[], place: number): number {
  return countFirst(places, (one) => one < place);
}
