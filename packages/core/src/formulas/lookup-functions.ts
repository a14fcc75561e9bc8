// Functions that look for a value, and give what stands beside it.

import { type Call, eachOf, flat, gridOf, plain, single, withResults, withSheet } from "./calls.ts";
import { isSame, matches, sampleOf } from "./criteria.ts";
import type { FormulaNode } from "./formula-tree.ts";
import { placesLike } from "./value-places.ts";
import {
  cellError,
  compareValues,
  Failed,
  type Grid,
  isError,
  isGrid,
  missing,
  numberFrom,
  type Reckoner,
  type Result,
  truthOf,
  type Value,
  widthOf,
  wrongValue,
} from "./values.ts";

/** Halves the list again and again, so that one that isn't sorted gives what it does elsewhere. */
function placeInSorted(wanted: Value, list: readonly Value[], isFalling: boolean): number {
  let found = -1;
  let [first, last] = [0, list.length - 1];
  while (first <= last) {
    const middle = (first + last) >> 1;
    let at = middle;
    while (at >= first && typeof list[at] !== typeof wanted) at -= 1;
    const order = at < first ? 0 : compareValues(list[at]!, wanted);
    if (isFalling ? order >= 0 : order <= 0) {
      if (at >= first) found = at;
      first = middle + 1;
    } else last = at - 1;
  }
  return found;
}

/**
 * Places count from 0. In a rising list (1), the last value counts that isn't larger, in a
 * falling one (-1) the last that isn't smaller, and in others (0) only the value itself.
 */
function placeOf(wanted: Value, list: readonly Value[], way: number, sheet: Reckoner): number {
  const found =
    way === 0 ? list.findIndex(matches(wanted, sheet, true)) : placeInSorted(wanted, list, way < 0);
  if (found < 0) throw new Failed(missing);
  return found;
}

/** Undefined where all of the range has to be read. */
function placeOfEqual(wanted: Value, range: Grid, sheet: Reckoner): number | undefined {
  const sample = sampleOf(wanted, true);
  const places = sample === undefined ? undefined : placesLike(sample, range, sheet);
  const fits = matches(wanted, sheet, true);
  const width = widthOf(range);
  const found = places?.find((place) => fits(range[Math.floor(place / width)]![place % width]!));
  if (places && found === undefined) throw new Failed(missing);
  return found;
}

/** Its cells end with the last one that holds anything, though the range may reach farther. */
interface Table {
  readonly grid: Grid;
  readonly height: number;
  readonly width: number;
}

function tableOf(node: FormulaNode | null | undefined, sheet: Reckoner): Table {
  const grid = gridOf(node ? sheet.resultOf(node) : null);
  if (node?.kind !== "range") return { grid, height: grid.length, width: widthOf(grid) };
  const { from, to } = sheet.rangeAt(node);
  return { grid, height: to.row - from.row + 1, width: to.column - from.column + 1 };
}

/** Gives what an argument comes to, or what counts where there is none. */
const given = (node: FormulaNode | null | undefined, sheet: Reckoner, otherwise: Value): Value =>
  node === undefined ? otherwise : node === null ? null : single(sheet.resultOf(node));

const lookup =
  (isDown: boolean): Call =>
  ([wanted, range, index, sorted], sheet) => {
    const { grid, height, width } = tableOf(range, sheet);
    const first = isDown ? grid.map((cells) => cells[0] ?? null) : (grid[0] ?? []);
    const isSorted = truthOf(given(sorted, sheet, true));
    const cellOf = (value: Value = null, wantedPlace: Value = null): Value => {
      const place = placeOf(value, first, isSorted ? 1 : 0, sheet);
      const other = Math.trunc(numberFrom(wantedPlace));
      if (other < 1) return wrongValue;
      if (other > (isDown ? width : height)) return cellError("#REF!");
      return (isDown ? grid[place]?.[other - 1] : grid[other - 1]?.[place]) ?? null;
    };
    const [sought, places] = [wanted, index].map((node) => (node ? sheet.resultOf(node) : null));
    return eachOf([sought!, places!], cellOf, sheet);
  };

/** The value itself counts most, then the nearest one above it (1) or below it (-1). */
function placeOfNearest(wanted: Value, list: readonly Value[], side: number): number {
  let nearest = -1;
  for (const [at, value] of list.entries()) {
    if (typeof value !== typeof wanted || value === null || isError(value)) continue;
    const distance = compareValues(value, wanted) * side;
    if (distance === 0) return at;
    const isNearer = nearest < 0 || compareValues(value, list[nearest]!) * side < 0;
    if (distance > 0 && isNearer) nearest = at;
  }
  return nearest;
}

/** Places count from 0, and are below it where nothing is found. */
function placeFound(
  list: readonly Value[],
  match: Value,
  search: Value,
  sheet: Reckoner,
): (wanted: Value) => number {
  const isBackwards = numberFrom(search) < 0;
  const ordered = isBackwards ? [...list].reverse() : list;
  const way = numberFrom(match);
  const placeOfOne = (wanted: Value): number => {
    sheet.spend(list.length);
    if (isError(wanted)) throw new Failed(wanted);
    if (Math.abs(way) === 1) return placeOfNearest(wanted, ordered, way);
    const isWanted =
      way === 2 ? matches(wanted, sheet, true) : (value: Value) => isSame(value, wanted);
    return ordered.findIndex(isWanted);
  };
  return (wanted) => {
    const found = placeOfOne(wanted);
    return found >= 0 && isBackwards ? list.length - 1 - found : found;
  };
}

const lookupAnywhere: Call = ([wanted, range, values, otherwise, match, search], sheet) => {
  const sought = wanted ? sheet.resultOf(wanted) : null;
  const places = gridOf(range ? sheet.resultOf(range) : null);
  const isDown = places.length !== 1;
  const placeOfOne = placeFound(
    places.flat(),
    given(match, sheet, 0),
    given(search, sheet, 1),
    sheet,
  );
  const grid = gridOf(values ? sheet.resultOf(values) : null);
  const found = (place: number): Result =>
    plain(isDown ? [grid[place] ?? []] : grid.map((cells) => [cells[place] ?? null]));
  const unfound = () => (otherwise ? sheet.resultOf(otherwise) : missing);
  if (!isGrid(sought) || sought.length * widthOf(sought) <= 1) {
    const place = placeOfOne(single(sought));
    return place < 0 ? unfound() : found(place);
  }
  // For several values, only the first of what belongs to each has room.
  const one = (value: Value = null) => {
    const place = placeOfOne(value);
    return single(place < 0 ? unfound() : found(place));
  };
  return eachOf([sought], one, sheet);
};

/** The place 0 stands for all rows, or all columns. */
const cellAt: Call = ([range, row, column], sheet) => {
  const { grid, height, width } = tableOf(range, sheet);
  const first = Math.trunc(numberFrom(given(row, sheet, 0)));
  const second = Math.trunc(numberFrom(given(column, sheet, 0)));
  // A single row needs no more than one place.
  const [down, along] = height === 1 && column === undefined ? [1, first] : [first, second];
  if (down < 0 || along < 0) return wrongValue;
  if (down > height || along > width) return cellError("#REF!");
  if (down > 0 && (along > 0 || width === 1)) return grid[down - 1]?.[(along || 1) - 1] ?? null;
  const rows = down > 0 ? [grid[down - 1] ?? []] : grid;
  return along > 0 ? rows.map((cells) => [cells[along - 1] ?? null]) : rows;
};

/** The last value that isn't larger counts. Results stand in a list of their own, or at the other edge. */
const lookupSorted: Call = withSheet((sheet) =>
  withResults((wanted = null, range = null, results) => {
    const grid = gridOf(range);
    const isAcross = widthOf(grid) > grid.length;
    const places = isAcross ? (grid[0] ?? []) : grid.map((cells) => cells[0] ?? null);
    const others = isAcross ? (grid.at(-1) ?? []) : grid.map((cells) => cells.at(-1) ?? null);
    const list = results === undefined ? others : flat(results);
    return eachOf(
      [wanted],
      (value = null) => list[placeOf(value, places, 1, sheet)] ?? null,
      sheet,
    );
  }),
);

/** Differs from MATCH in what its numbers mean, and looks for the value itself unless told otherwise. */
const placeAnywhere: Call = ([wanted, range, match, search], sheet) => {
  const list = flat(range ? sheet.resultOf(range) : null);
  const found = placeFound(list, given(match, sheet, 0), given(search, sheet, 1), sheet);
  return eachOf(
    [wanted ? sheet.resultOf(wanted) : null],
    (value = null) => {
      const place = found(value);
      return place < 0 ? missing : place + 1;
    },
    sheet,
  );
};

export const lookupFunctions: Readonly<Record<string, Call>> = {
  VLOOKUP: lookup(true),
  HLOOKUP: lookup(false),
  LOOKUP: lookupSorted,
  XLOOKUP: lookupAnywhere,
  XMATCH: placeAnywhere,
  MATCH: withSheet((sheet) =>
    withResults((wanted = null, range = null, kind = 1) => {
      const way = numberFrom(single(kind));
      const placeIn = (value: Value) =>
        (way === 0 ? placeOfEqual(value, gridOf(range), sheet) : undefined) ??
        placeOf(value, flat(range), way, sheet);
      return eachOf([wanted], (value = null) => placeIn(value) + 1, sheet);
    }),
  ),
  INDEX: cellAt,
};
