// The columns of a sheet side by side, or its rows below each other. Most have the usual
// size, so only the others are kept. Places count from 1; lengths are CSS pixels at zoom 1.

export class SheetAxis {
  readonly #usual: number;
  readonly #sizes: ReadonlyMap<number, number>;
  /** The places with an unusual size, in ascending order. */
  readonly #places: readonly number[];
  /** How far each of them and those before it move the next place. */
  readonly #shifts: readonly number[];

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
  }

  size(place: number): number {
    return this.#sizes.get(place) ?? this.#usual;
  }

  start(place: number): number {
    let low = 0;
    let high = this.#places.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.#places[middle]! < place) low = middle + 1;
      else high = middle;
    }
    return (place - 1) * this.#usual + (this.#shifts[low - 1] ?? 0);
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

  /**
   * Goes from one place to another and leaves the hidden ones out, of which a filter makes
   * very many.
   */
  shownPlaces(first: number, last: number): number[] {
    const places: number[] = [];
    for (let place = first; place <= last; place += 1) {
      // Hidden places start where the next one that is shown does.
      if (this.size(place) === 0) place = this.placeAt(this.start(place) + 0.001, last);
      if (this.size(place) > 0) places.push(place);
    }
    return places;
  }
}
