// Sums below a column whose rows were miscounted: they leave out the first or the last of them, or
// add the sum of some of them once more. Rows and columns count from 0.

import { addressOf, type Draft } from "./asked-cells.ts";
import type { ResultFormats } from "./result-formats.ts";
import { columnName } from "./sheet.ts";
import type { Troubles } from "./troubles.ts";

interface ColumnSum {
  readonly column: number;
  readonly row: number;
  readonly first: number;
  readonly last: number;
}

const wholeSum = /^(?:SUM|AVERAGE)\(\$?([A-Z]+)\$?(\d+):\$?\1\$?(\d+)\)$/i;

export function findMiscounts(
  rows: readonly (readonly Draft[])[],
  formats: ResultFormats,
  toMend: Troubles,
): void {
  const sums = rows.flatMap((cells, row) =>
    cells.flatMap(({ formula = "" }, column): ColumnSum[] => {
      const [, name, from, to] = wholeSum.exec(formula) ?? [];
      const [first, last] = [Number(from) - 2, Number(to) - 2];
      const isAbove = name?.toUpperCase() === columnName(column) && last < row;
      return isAbove ? [{ column, row, first, last }] : [];
    }),
  );
  const formulas = rows.flatMap((cells) => cells.flatMap(({ formula }) => formula ?? [])).join();
  for (const { column, row, first, last } of sums) {
    const inColumn = sums.filter((one) => one.column === column);
    const inner = inColumn.find((one) => one.first >= first && one.row <= last);
    if (inner) {
      const twice = `it adds ${addressOf(column, inner.row)}, which is the sum of rows that it adds too`;
      toMend.add(twice, addressOf(column, row));
    }
    const isLeftOut = (next: number) =>
      (next < first || next > last) &&
      next < row &&
      typeof rows[next]?.[column]?.value === "number" &&
      formats.at(column, next) === formats.at(column, last) &&
      !inColumn.some((one) => one.row === next) &&
      // Another sum may begin there, as of the second half of a year.
      !formulas.includes(`${addressOf(column, next)}:`);
    const next = first > 1 ? undefined : [0, last + 1].find(isLeftOut);
    if (next === undefined) continue;
    const trouble = `it leaves out ${addressOf(column, next)}; if that is meant, write +0 behind it`;
    toMend.add(trouble, addressOf(column, row));
  }
}
