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
  const readings = columns.map((column, at) => {
    const cells = rows.map((row) => row[at]).filter((cell) => cell !== undefined);
    if (column.format === "percent") return shares(column, at, cells, formulas, leftOut);
    return column.format === "time" ? times(column, cells, formulas, leftOut) : { column };
  });
  return {
    columns: readings.map(({ column }) => column),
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
  /** What becomes of the column's plain numbers. */
  readonly read?: (written: number) => Pick<Draft, "value" | "kind">;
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
  formulas: readonly string[],
  leftOut: string[],
): Reading {
  if (!cells.some(isPlain)) return { column };
  const areTimes =
    cells.some(({ kind }) => kind === "time") ||
    formulas.some((formula) => byHours.test(formula.replaceAll(" ", "")));
  leftOut.push(
    `"${column.title}" has plain numbers, which are taken as hours: write times as "7:30".`,
  );
  if (areTimes) return { column, read: (value) => ({ value: value / 24, kind: "time" }) };
  return { column: { ...column, format: "number" } };
}
