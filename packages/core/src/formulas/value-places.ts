// Where values stand in a range. A rule that has each cell look for its like asks the same range
// as often as there are cells in sight, and needn't read all of it each time.

import { getOrMake } from "../get-or-make.ts";
import {
  compareValues,
  type Grid,
  isError,
  numberInText,
  type Reckoner,
  type Value,
  widthOf,
} from "./values.ts";

/** Each place counts row by row from the range's first cell on. They are in order. */
type ValuePlaces = ReadonlyMap<Value, readonly number[]>;

const placesOfRanges = new WeakMap<Grid, ValuePlaces | "asked once">();
const nowhere: readonly number[] = [];

/**
 * All values of the range that equal the wanted one are among those at these places. They are
 * not known for a range that is asked for the first time.
 */
export function placesLike(
  wanted: Value,
  range: Grid,
  sheet: Pick<Reckoner, "spend">,
): readonly number[] | undefined {
  let places = placesOfRanges.get(range);
  if (places === undefined) {
    placesOfRanges.set(range, "asked once");
    return undefined;
  }
  if (places === "asked once") {
    sheet.spend(range.length);
    places = placesOfValues(range);
    placesOfRanges.set(range, places);
  }
  return places.get(keyOf(wanted)) ?? nowhere;
}

function placesOfValues(range: Grid): ValuePlaces {
  const places = new Map<Value, number[]>();
  const width = widthOf(range);
  for (const [row, cells] of range.entries())
    for (const [column, value] of cells.entries()) {
      if (value === null || isError(value)) continue;
      const key = keyOf(value);
      const place = row * width + column;
      getOrMake(places, key, () => []).push(place);
    }
  return places;
}

/** Numbers may have been typed as texts, and their last digits are no difference. */
function keyOf(value: Value): Value {
  if (typeof value === "string") {
    const text = value.trim();
    const number = numberInText(text);
    return Number.isNaN(number) ? text.toLowerCase() : keyOf(number);
  }
  if (typeof value !== "number") return value;
  const whole = Math.round(value);
  return compareValues(value, whole) === 0 ? whole : Math.fround(value);
}
