// Places in the text of a document: between two letters of a run on a unit. They hold for
// units that nobody has seen yet, and stay when units come and go from the page.

export interface TextPlace {
  readonly unit: number;
  /** The index of the run, in the order in which the unit is read. */
  readonly run: number;
  /** How many of the run's UTF-16 units stand before. */
  readonly letter: number;
}

/** A place in the text of a single unit. */
export type RunPlace = Omit<TextPlace, "unit">;

export interface TextRange {
  readonly start: TextPlace;
  readonly end: TextPlace;
}

/** This range holds a document that is still growing as well. */
export const wholeDocument: TextRange = {
  start: { unit: -1, run: 0, letter: 0 },
  end: { unit: Number.POSITIVE_INFINITY, run: 0, letter: 0 },
};

/** The answer is below 0 when the first place comes first. */
export function comparePlaces(one: TextPlace, other: TextPlace): number {
  if (one.unit !== other.unit) return one.unit < other.unit ? -1 : 1;
  if (one.run !== other.run) return one.run < other.run ? -1 : 1;
  return one.letter - other.letter;
}

export function joinRanges(one: TextRange, other: TextRange): TextRange {
  return {
    start: comparePlaces(one.start, other.start) <= 0 ? one.start : other.start,
    end: comparePlaces(one.end, other.end) >= 0 ? one.end : other.end,
  };
}
