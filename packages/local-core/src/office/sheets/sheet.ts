// What a sheet holds, whoever asks for it.

import { formatCellNumber } from "@orvane/core/excel-number-format/format-number";
import { columnName as nameFromOne } from "@orvane/core/formulas/column-names";
import { type CellError, isError } from "@orvane/core/formulas/values";
import { codeOf, type NumberLook } from "./number-looks.ts";

export interface Sheet {
  readonly name: string;
  readonly columns: readonly Column[];
  readonly rows: readonly (readonly Cell[])[];
  /** How many of the last rows sum up the others. */
  readonly totals: number;
  /** Draws a column over the first one. */
  readonly chart?: { readonly title: string; readonly column: number };
  readonly paper: "a4" | "letter";
  readonly isRightToLeft?: boolean;
}

interface Column {
  readonly title: string;
  /** The look of the column's numbers. */
  readonly look?: NumberLook;
}

export type CellValue = string | number | boolean | null;

export type Cell =
  | CellValue
  | {
      readonly value: CellValue | CellError;
      /**
       * The formula without the sign of equality. Its value is null where nobody knows the
       * result.
       */
      readonly formula?: string;
      /**
       * The cells that the formula fills. It reckons with each cell of its ranges by itself, which
       * programs have to be told.
       */
      readonly filled?: string;
      /** Where it differs from its column's. */
      readonly look?: NumberLook;
      readonly link?: string;
    };

export const partsOf = (cell: Cell): Exclude<Cell, CellValue> =>
  typeof cell === "object" && cell !== null ? cell : { value: cell };

/** The cell's text as people read it. */
export function readableValue(cell: Cell, columnLook: NumberLook | undefined): string {
  const { value, look = columnLook } = partsOf(cell);
  if (isError(value)) return value.error;
  if (typeof value === "number")
    return formatCellNumber(value, codeOf(look ?? 0), false, "en").text;
  return typeof value === "boolean" ? String(value).toUpperCase() : (value ?? "");
}

/** Columns count from 0 here. */
export const columnName = (column: number): string => nameFromOne(column + 1);
