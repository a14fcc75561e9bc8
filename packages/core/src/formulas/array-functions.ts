// Functions whose results fill several cells.

import { type Call, flat, gridOf, plain, single, withResults, withSheet } from "./calls.ts";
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

/** What programs say where nothing is left over. */
const nothing = cellError("#CALC!");

/**
 * Row n of the result gathers cell n of each row. A row that ends early gives null there, so
 * {1,2;3} becomes {1,3;2,null} and the result has no gaps.
 */
function turned(grid: Grid): Grid {
  return Array.from({ length: widthOf(grid) }, (_, column) =>
    grid.map((cells) => cells[column] ?? null),
  );
}

/** Rows are what these functions know: for columns, the range is turned, and turned back. */
const byRows = (grid: Grid, isAcross: boolean, change: (rows: Grid) => Grid): Grid =>
  isAcross ? turned(change(turned(grid))) : change(grid);

/**
 * An error among the conditions ends the whole function with that same error, instead of counting
 * as true or false.
 */
const truthIn = (value: Value): boolean => {
  if (isError(value)) throw new Failed(value);
  return truthOf(value);
};

/**
 * The shape of the second range decides what is filtered: one row of several cells picks columns,
 * anything else picks rows. A single cell counts as a column of one.
 */
const filtered: Call = withResults((range = null, chosen = null, otherwise) => {
  const [grid, test] = [gridOf(range), gridOf(chosen)];
  const isAcross = test.length === 1 && widthOf(test) > 1;
  // Ranges end with the last cell that holds anything, which may come sooner beside them.
  const wanted = test.flat();
  // Conditions are matched by position, so where the list of them is shorter than the range, the
  // rest counts as false and is dropped.
  const rows = byRows(grid, isAcross, (all) => all.filter((_, at) => truthIn(wanted[at] ?? false)));
  // The third argument is undefined if it isn't written and null if it is left empty between
  // commas; both lead to #CALC!.
  if (rows.length === 0 || widthOf(rows) === 0) return otherwise ?? nothing;
  return plain(rows);
});

/** Numbers come before texts, and those before truths; nothing comes last, whichever way. */
function compared(one: Value, other: Value, isFalling: boolean): number {
  // This comes before the direction is looked at, which keeps empty cells last in a falling order,
  // too. An empty one beside a filled other gives 1 - 0 = 1 and goes behind; two empty ones give
  // 0, and the next key decides.
  if (one === null || other === null) return Number(one === null) - Number(other === null);
  return isFalling ? compareValues(other, one) : compareValues(one, other);
}

/**
 * One column to sort by, with a value for each row at that row's original position. Later keys
 * only matter where all earlier ones are equal.
 */
interface SortKey {
  readonly values: readonly Value[];
  readonly isFalling: boolean;
}

/** Rows that are equal stay in their order. */
function sortedRows(rows: Grid, keys: readonly SortKey[], sheet: Reckoner): Grid {
  // The comparisons are paid for before sorting, because the clock can't be looked at in between.
  // For 1000 rows that is 1000 * 10 steps for each key.
  sheet.spend(rows.length * Math.ceil(Math.log2(rows.length + 1)) * keys.length);
  // Positions are sorted instead of the rows themselves, since the keys are looked up by the place
  // that a row had at first.
  const order = rows.map((_, at) => at);
  order.sort((one, other) => {
    for (const { values, isFalling } of keys) {
      const found = compared(values[one] ?? null, values[other] ?? null, isFalling);
      if (found !== 0) return found;
    }
    // The built-in sort is stable, so 0 is enough to leave equal rows in their order.
    return 0;
  });
  return order.map((at) => rows[at]!);
}

/**
 * Only 1 and -1 are directions, and without one the order rises. Anything else, such as 0 or 2,
 * fails.
 */
function isFallingFrom(order: Value | undefined): boolean {
  const way = numberFrom(order ?? 1);
  if (Math.abs(way) !== 1) throw new Failed(wrongValue);
  return way < 0;
}

const sorted: Call = withSheet((sheet) =>
  withResults((range = null, places = 1, orders = 1, isAcross = false) => {
    const ways = flat(orders);
    const change = (rows: Grid) => {
      // Defaults only replace undefined, but an argument left empty arrives as null, hence the
      // second 1. When columns are sorted, the rows are turned already, so a place then means a
      // row of the original range.
      const keys = flat(places ?? 1).map((place, at) => {
        const column = Math.trunc(numberFrom(place)) - 1;
        if (column < 0 || column >= widthOf(rows)) throw new Failed(wrongValue);
        // With fewer directions than keys, the last one holds for the rest: {1,2,3} with {1,-1}
        // sorts by the third column falling, like the second.
        const isFalling = isFallingFrom(ways[at] ?? ways.at(-1));
        return { values: rows.map((cells) => cells[column] ?? null), isFalling };
      });
      return sortedRows(rows, keys, sheet);
    };
    return plain(byRows(gridOf(range), truthOf(single(isAcross)), change));
  }),
);

const sortedBy: Call = withSheet((sheet) =>
  withResults((range = null, ...pairs) => {
    const keys: SortKey[] = [];
    for (let at = 0; at < pairs.length; at += 2) {
      // Keys and directions alternate, so a last key without a direction is undefined here and
      // rises.
      const order = pairs[at + 1];
      const isFalling = isFallingFrom(order === undefined ? 1 : single(order));
      keys.push({ values: flat(pairs[at] ?? null), isFalling });
    }
    const [first] = pairs;
    const isAcross =
      isGrid(first ?? null) && gridOf(first!).length === 1 && gridOf(range).length > 1;
    return plain(byRows(gridOf(range), isAcross, (rows) => sortedRows(rows, keys, sheet)));
  }),
);

/**
 * Makes one text of a row, so that a Map can find equal rows by their content. Case is ignored,
 * but types stay apart: "Oak" equals "OAK", while 1 and "1" differ.
 */
const keyOf = (cells: readonly Value[]) =>
  JSON.stringify(cells.map((value) => (typeof value === "string" ? value.toLowerCase() : value)));

/**
 * All rows are counted before any is chosen. Of {"a";"b";"a"} the result is {"a";"b"}, as deleting
 * a key succeeds only the first time; with the third argument true it is "b" alone, the one whose
 * count is 1.
 */
const different: Call = withResults((range = null, isAcross = false, onlyOnce = false) => {
  const rows = byRows(gridOf(range), truthOf(single(isAcross)), (all) => {
    const keys = all.map(keyOf);
    const counts = new Map<string, number>();
    for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
    if (truthOf(single(onlyOnce))) return all.filter((_, at) => counts.get(keys[at]!) === 1);
    // Each is taken from the list when it is found.
    return all.filter((_, at) => counts.delete(keys[at]!));
  });
  return rows.length === 0 || widthOf(rows) === 0 ? nothing : plain(rows);
});

/**
 * The most cells that one SEQUENCE makes. It is checked before the arrays exist, as afterwards the
 * memory would be taken already.
 */
const MOST_MADE = 1_000_000;

const sequence: Call = withSheet((sheet) =>
  withResults((height = 1, width = 1, start = 1, step = 1) => {
    const [rows, columns] = [height, width].map((size) =>
      Math.trunc(numberFrom(single(size ?? 1))),
    );
    const [first, each] = [start, step].map((number) => numberFrom(single(number ?? 1)));
    if (rows! < 1 || columns! < 1) return nothing;
    if (rows! * columns! > MOST_MADE) return cellError("#NUM!");
    sheet.spend(rows! * columns!);
    // Counts along each row, then on to the next: SEQUENCE(2,3,10,5) gives {10,15,20;25,30,35}.
    // Each number is reckoned from its position and not from the one before, so rounding errors
    // don't add up.
    return plain(
      Array.from({ length: rows! }, (_row, row) =>
        Array.from({ length: columns! }, (_column, at) => first! + (row * columns! + at) * each!),
      ),
    );
  }),
);

/** So many from the beginning, or, below zero, from the end. */
const part = (takes: boolean): Call =>
  withResults((range = null, rows = null, columns = null) => {
    // Cuts rows only. Of five rows, 2 takes the first two or drops them, and -2 takes the last two
    // or leaves the first three. A count left empty keeps everything, whereas taking 0 leaves
    // nothing.
    const cut = (grid: Grid, count: Result) => {
      if (count === null) return grid;
      const size = Math.trunc(numberFrom(single(count)));
      if (takes) return size < 0 ? grid.slice(size) : grid.slice(0, size);
      return size < 0 ? grid.slice(0, size) : grid.slice(size);
    };
    // The rows are cut first; then the grid is turned, so that the same cut works on the columns,
    // and turned back.
    const grid = turned(cut(turned(cut(gridOf(range), rows)), columns));
    return grid.length === 0 || widthOf(grid) === 0 ? nothing : plain(grid);
  });

/** Ranges follow each other; those that are narrower are filled up. */
const together = (isAcross: boolean): Call =>
  withResults((...ranges) => {
    const grids = ranges.map((range) => (isAcross ? turned(gridOf(range)) : gridOf(range)));
    const width = grids.reduce((most, grid) => Math.max(most, widthOf(grid)), 0);
    // Only places beyond the end of a row are filled with the missing value. A cell that is empty
    // within its range stays empty.
    const rows = grids.flatMap((grid) =>
      grid.map((cells) =>
        Array.from({ length: width }, (_, at) =>
          at < cells.length ? (cells[at] ?? null) : missing,
        ),
      ),
    );
    return plain(isAcross ? turned(rows) : rows);
  });

const chosen = (isAcross: boolean): Call =>
  withResults((range = null, ...places) => {
    const rows = byRows(gridOf(range), isAcross, (all) =>
      places.flatMap(flat).map((place) => {
        // Places count from 1, or from the end below zero: 3 reads index 2, and -1 is the last
        // row. 0 and places outside of the range fail. The same row may be asked for repeatedly
        // and in any order.
        const at = Math.trunc(numberFrom(place));
        const row = at === 0 ? undefined : all.at(at > 0 ? at - 1 : at);
        if (!row) throw new Failed(wrongValue);
        return row;
      }),
    );
    return plain(rows);
  });

const inLine = (isAcross: boolean): Call =>
  withResults((range = null, skipped = 0) => {
    // 1 skips empty cells, 2 skips errors and 3 skips both, which is why the test below asks for
    // odd numbers and for 2 or more.
    const kind = numberFrom(single(skipped));
    const values = flat(range).filter(
      (value) => !((kind % 2 === 1 && value === null) || (kind >= 2 && isError(value))),
    );
    if (values.length === 0) return nothing;
    return plain(isAcross ? [values] : values.map((value) => [value]));
  });

/** A list is broken into rows of so many cells. */
const wrapped = (isAcross: boolean): Call =>
  withResults((range = null, length = 1, filler = missing) => {
    const values = flat(range);
    const size = Math.trunc(numberFrom(single(length)));
    if (size < 1) return cellError("#NUM!");
    // Three values in rows of two give {1,2;3,filler}. A list shorter than one row makes a row of
    // its own length, without filler.
    const rows = Array.from({ length: Math.ceil(values.length / size) }, (_row, row) =>
      Array.from({ length: Math.min(size, values.length) }, (_cell, at) => {
        const place = row * size + at;
        return place < values.length ? (values[place] ?? null) : single(filler);
      }),
    );
    return plain(isAcross ? turned(rows) : rows);
  });

/** Rows of one range times columns of the other. */
const matrixProduct: Call = withSheet((sheet) =>
  withResults((one = null, other = null) => {
    // The second range is turned, so that each of its columns is a row to walk along. Comparing
    // widths therefore compares the columns of the first with the rows of the second.
    const [left, right] = [gridOf(one), turned(gridOf(other))];
    if (widthOf(left) !== widthOf(right)) return wrongValue;
    sheet.spend(left.length * right.length * widthOf(left));
    // Unlike in a sum over a range, an empty cell or a text isn't passed over here but fails; an
    // error is handed on as it is.
    const factor = (value: Value | undefined) => {
      if (typeof value !== "number") throw new Failed(isError(value) ? value : wrongValue);
      return value;
    };
    return plain(
      left.map((cells) =>
        right.map((column) =>
          cells.reduce<number>((sum, value, at) => sum + factor(value) * factor(column[at]), 0),
        ),
      ),
    );
  }),
);

/**
 * Functions that come in pairs share one maker. Its flag chooses taking over dropping, columns
 * over rows, or, for TOROW, one row over one column.
 */
export const arrayFunctions: Readonly<Record<string, Call>> = {
  FILTER: filtered,
  SORT: sorted,
  SORTBY: sortedBy,
  UNIQUE: different,
  SEQUENCE: sequence,
  TRANSPOSE: withResults((range = null) => plain(turned(gridOf(range)))),
  TAKE: part(true),
  DROP: part(false),
  VSTACK: together(false),
  HSTACK: together(true),
  CHOOSEROWS: chosen(false),
  CHOOSECOLS: chosen(true),
  MMULT: matrixProduct,
  WRAPROWS: wrapped(false),
  WRAPCOLS: wrapped(true),
  TOROW: inLine(true),
  TOCOL: inLine(false),
};
