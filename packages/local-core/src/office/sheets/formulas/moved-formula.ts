import { columnNumber } from "@orvane/core/formulas/column-names";
import { columnName } from "../sheet.ts";
import { outsideTexts } from "./stored-formula.ts";

/** Cells, whole columns and whole rows. Names of sheets stand in quotes where they look like these. */
const place =
  /'(?:[^']|'')*'|(?<![\w.$])(?:\$?[A-Z]{1,3}\$?\d{1,7}|\$?[A-Z]{1,3}:\$?[A-Z]{1,3}|\$?\d{1,7}:\$?\d{1,7})(?![\w(.!])/g;

/** The formula as it reads when it is copied so many cells on. Places with a "$" stay. */
export const movedFormula = (formula: string, columns: number, rows: number): string =>
  outsideTexts(formula, (part) =>
    part.replace(place, (found) =>
      found.startsWith("'")
        ? found
        : found
            .replace(/(?<!\$)\b[A-Z]+/g, (name) => columnName(columnNumber(name) - 1 + columns))
            .replace(/(?<![\d$])\d+/g, (row) => String(Number(row) + rows)),
    ),
  );
