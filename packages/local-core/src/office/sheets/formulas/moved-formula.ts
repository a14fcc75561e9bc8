import { columnName } from "../sheet.ts";
import { columnNumber } from "./formula-tree.ts";
import { outsideTexts } from "./stored-formula.ts";

const place = /(?<![\w.$])(\$?)([A-Z]{1,3})(\$?)(\d{1,7})(?![\w(.])/g;

/** As a formula reads when it is copied so many cells on: places with a "$" stay. */
export const movedFormula = (formula: string, columns: number, rows: number): string =>
  outsideTexts(formula, (part) =>
    part.replace(
      place,
      (_, fixedColumn: string, letters: string, fixedRow: string, row: string) =>
        `${fixedColumn}${fixedColumn ? letters : columnName(columnNumber(letters) - 1 + columns)}${fixedRow}${fixedRow ? row : Number(row) + rows}`,
    ),
  );
