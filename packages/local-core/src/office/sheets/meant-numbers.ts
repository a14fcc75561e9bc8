// Plain numbers in columns of shares and times can be meant in two ways: 3.5 is hardly 350 %,
// and 7.5 hours are no seven days. They keep the digits that were written.

import type { AskedColumn, Draft } from "./asked-cells.ts";
import { columnName } from "./sheet.ts";

interface Asked {
  readonly columns: readonly AskedColumn[];
  readonly rows: readonly (readonly Draft[])[];
}

export function asMeant({ columns, rows }: Asked, leftOut: string[]): Asked {
  const formulas = rows.flatMap((cells) => cells.flatMap(({ formula }) => formula ?? []));
  const cellsOf = (at: number) => rows.map((row) => row[at]).filter((cell) => cell !== undefined);
  const withTimes = [...columns.keys()].filter((at) =>
    cellsOf(at).some(({ kind }) => kind === "time"),
  );
  const readings = columns.map((column, at): Reading => {
    const cells = cellsOf(at);
    if (column.format === "percent") return shares(column, at, cells, formulas, leftOut);
    if (column.format !== "time") return { column };
    // What is taken from a time, or added to one, is a time. "A2+B2/24" adds hours.
    const areTimes = formulas.some(
      (formula) =>
        byHours.test(formula.replaceAll(" ", "")) ||
        (names(formula, at) &&
          !/\/\s*24(?!\d)/.test(formula) &&
          withTimes.some((other) => names(formula, other))),
    );
    return times(column, cells, areTimes, leftOut);
  });
  return {
    columns: withHours(readings, withTimes, cellsOf),
    rows: rows.map((cells) =>
      cells.map((cell, at) => {
        const read = readings[at]?.read;
        return read && isPlain(cell) ? { ...cell, ...read(cell.value) } : cell;
      }),
    ),
  };
}

interface Reading {
  readonly column: AskedColumn;
  /** The column was to hold times, and holds numbers of hours. */
  readonly areHours?: boolean;
  /** What becomes of the column's plain numbers. */
  readonly read?: (written: number) => Pick<Draft, "value" | "kind">;
}

/** Whether a formula reckons with a column. Of "B2:D2", it is each from B to D. */
function names(formula: string, column: number): boolean {
  const ranges = formula.matchAll(/(?<![A-Z])\$?([A-Z]{1,3})\$?\d+(?::\$?([A-Z]{1,3})\$?\d+)?/gi);
  return [...ranges].some(([, from = "", to = from]) => {
    const [first, last] = [columnAt(from), columnAt(to)];
    return column >= first && column <= last;
  });
}

const columnAt = (name: string): number =>
  [...name.toUpperCase()].reduce((at, letter) => at * 26 + letter.charCodeAt(0) - 64, 0) - 1;

/** Sums of hours are hours, and no days. */
function withHours(
  readings: readonly Reading[],
  withTimes: readonly number[],
  cellsOf: (column: number) => readonly Draft[],
): readonly AskedColumn[] {
  const columns = readings.map(({ column }) => column);
  const hours = readings.flatMap(({ areHours }, at) => (areHours ? [at] : []));
  // A sum may stand before what it sums up, and be summed up itself.
  const isOfHours = ({ formula }: Draft, column: number) =>
    formula !== undefined &&
    names(formula, column) &&
    !withTimes.some((other) => names(formula, other));
  for (let next = 0; next < hours.length; next += 1)
    for (const [at, column] of columns.entries())
      if (
        column.format === "time" &&
        cellsOf(at).every(({ kind }) => kind !== "time") &&
        cellsOf(at).some((cell) => isOfHours(cell, hours[next]!))
      ) {
        columns[at] = { ...column, format: "number" };
        hours.push(at);
      }
  return columns;
}

const isPlain = (cell: Draft): cell is Draft & { readonly value: number } =>
  typeof cell.value === "number" && cell.kind === undefined && cell.formula === undefined;

/** Whoever grows by half writes 1.5, and nobody grows to the threefold in a table of shares. */
const LEAST_PERCENT = 3;

function shares(
  column: AskedColumn,
  at: number,
  cells: readonly Draft[],
  formulas: readonly string[],
  leftOut: string[],
): Reading {
  const sizes = cells.filter(isPlain).map(({ value }) => Math.abs(value));
  const largest = Math.max(0, ...sizes.slice(0, MOST_COMPARED));
  if (largest <= 1) return { column };
  const advice = 'write a share of 12% as 0.12 or "12%"';
  if (largest < LEAST_PERCENT && sizes.some((size) => size > 0 && size < 1)) {
    leftOut.push(`"${column.title}" shows ${Number((largest * 100).toPrecision(12))}%: ${advice}.`);
    return { column };
  }
  leftOut.push(`"${column.title}" takes ${largest} as ${largest}%: ${advice}.`);
  const name = columnName(at);
  const inHundreds = new RegExp(`(?<![A-Z])\\$?${name}\\$?\\d+(?:\\)*\\/100(?!\\d)|%)`, "i");
  return formulas.some((formula) => inHundreds.test(formula.replaceAll(" ", "")))
    ? { column, read: (value) => ({ value, kind: "points" }) }
    : { column, read: (value) => ({ value: Number(`${value}e-2`) || value / 100 }) };
}

const MOST_COMPARED = 10_000;

/** Formulas that reckon with parts of a day say so. */
const byHours = /\*24(?!\d)|(?<![\d.])24\*/;

function times(
  column: AskedColumn,
  cells: readonly Draft[],
  areTimes: boolean,
  leftOut: string[],
): Reading {
  if (!cells.some(isPlain)) return { column };
  leftOut.push(
    `"${column.title}" has plain numbers, which are taken as hours: write times as "7:30".`,
  );
  if (areTimes || cells.some(({ kind }) => kind === "time"))
    return { column, read: (value) => ({ value: value / 24, kind: "time" }) };
  return { column: { ...column, format: "number" }, areHours: true };
}
