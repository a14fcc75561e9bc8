// The cells of a sheet as a model gives them, read for what they are: numbers, dates, links,
// formulas and texts.

import { BrokenFormula, readFormula } from "@orvane/core/formulas/formula-tree";
import type { CellError } from "@orvane/core/formulas/values";
import { plainWords } from "../markdown.ts";
import { writable } from "../writable.ts";
import { type NumberHabits, readLink, readValue, type ValueKind } from "./cell-values.ts";
import { limitTrouble } from "./formulas/formula-limits.ts";
import { reachesOutside, withoutSheetName, writtenFormula } from "./formulas/stored-formula.ts";
import { type CellValue, columnName } from "./sheet.ts";
import { MOST_IN_CELL } from "./workbook.ts";

export interface AskedColumn {
  readonly title: string;
  readonly format?: ValueKind | "text";
  /** The currency, as in "EUR" or "€". */
  readonly currency?: string;
}

export interface Draft {
  readonly value: CellValue | CellError;
  /**
   * The kind of a number that was written as a text. Those that were given as numbers are
   * what their column says.
   */
  readonly kind?: ValueKind;
  readonly currency?: string;
  readonly decimals?: number;
  readonly formula?: string;
  /** The cells that it fills, where it has to be told. */
  readonly filled?: string;
  /** The formula of another cell, which fills this one. */
  readonly filledBy?: string;
  readonly link?: string;
}

export const addressOf = (column: number, row: number) => `${columnName(column)}${row + 2}`;

interface AskedCells {
  readonly columns: readonly AskedColumn[];
  /** Texts that begin with "=" are formulas. */
  readonly rows: readonly (readonly CellValue[])[];
  readonly sheetName: string;
}

export function readCells(
  { columns, rows, sheetName }: AskedCells,
  habits: NumberHabits,
  leftOut: string[],
): readonly (readonly Draft[])[] {
  const summed = summedRows(rows);
  const lost: string[] = [];
  // Beside "12a", "12" is the number of a house; beside "n/a" or above a sum, it is a number.
  const areNumbers = columns.map(({ title, format }, at) => {
    if (format !== undefined) return format !== "text";
    if (summed.has(columnName(at))) return true;
    if (ofVersions.test(title)) return false;
    const texts = rows.map((cells) => cells[at]).filter((value) => typeof value === "string");
    return texts.every((text) => !/\d/.test(text) || isFormula(text) || readValue(text, habits));
  });
  let hasLongNumber = false;
  const read = rows.map((cells, row) =>
    cells.map((value, at): Draft => {
      if (
        typeof value === "number" &&
        Math.abs(value) > Number.MAX_SAFE_INTEGER &&
        !hasLongNumber
      ) {
        hasLongNumber = true;
        leftOut.push(`${addressOf(at, row)} lost its last digits: write long numbers as texts.`);
      }
      if (typeof value !== "string") return { value };
      const link = readLink(value);
      if (link) return { value: link.text, link: link.address };
      const text = isFormula(value) ? value : plainWords(value);
      if (isFormula(text)) {
        const formula = withoutSheetName(writtenFormula(text), sheetName);
        const trouble = troubleOf(formula);
        if (trouble === undefined) return { value: null, formula };
        leftOut.push(`${addressOf(at, row)} is a text: ${trouble}.`);
        return { value: writable(text) };
      }
      const found = columns[at]?.format === "text" ? undefined : readValue(text, habits);
      if (found && (found.kind !== "number" || areNumbers[at])) {
        const { number, kind, currency, decimals } = found;
        return {
          value: number,
          ...(decimals && { decimals }),
          ...((kind !== "number" || isGrouped.test(text)) && { kind }),
          ...(currency !== undefined && { currency }),
        };
      }
      const sum = summed.get(columnName(at));
      if (sum && /\d/.test(text) && row + 2 >= sum.from && row + 2 <= sum.to)
        lost.push(addressOf(at, row));
      if (text.length > MOST_IN_CELL)
        leftOut.push(`${addressOf(at, row)} is cut at ${MOST_IN_CELL} letters.`);
      return { value: writable(text.slice(0, MOST_IN_CELL)) };
    }),
  );
  if (lost.length > 0)
    leftOut.push(
      `${lost[0]}${lost.length > 1 ? ` and ${lost.length - 1} more` : ""}: a text, which sums leave out.`,
    );
  return read;
}

const columnSum = /\b(?:SUM|AVERAGE)\(\$?([A-Z]{1,3})\$?(\d{1,7}):\$?([A-Z]{1,3})\$?(\d{1,7})\)/gi;

/** From the first to the last row that is summed up, by the names of the columns. */
function summedRows(
  rows: AskedCells["rows"],
): ReadonlyMap<string, { readonly from: number; readonly to: number }> {
  const summed = new Map<string, { readonly from: number; readonly to: number }>();
  for (const value of rows.flat()) {
    if (typeof value !== "string" || !isFormula(value)) continue;
    for (const [, first = "", from, last = "", to] of value.toUpperCase().matchAll(columnSum)) {
      if (first !== last) continue;
      const known = summed.get(first) ?? { from: Number(from), to: Number(to) };
      summed.set(first, {
        from: Math.min(known.from, Number(from)),
        to: Math.max(known.to, Number(to)),
      });
    }
  }
  return summed;
}

/** "1.10" comes after "1.9" there. */
const ofVersions = /\bvers|\brelease|版本|バージョン|버전|เวอร์ชัน/i;

/** No program reads longer ones. */
const MOST_IN_FORMULA = 8192;

/** Why a formula can't stand in a file. */
function troubleOf(formula: string): string | undefined {
  if (reachesOutside(formula)) return "its formula reaches outside the sheet";
  if (formula.length > MOST_IN_FORMULA)
    return `its formula has more than ${MOST_IN_FORMULA} letters`;
  try {
    const trouble = limitTrouble(formula, readFormula(formula));
    if (trouble !== undefined) return `its formula is broken, as ${trouble}`;
  } catch (error) {
    if (error instanceof BrokenFormula) return `its formula is broken, as ${error.message}`;
    if (error instanceof RangeError) return "its formula has too many brackets";
  }
  return undefined;
}

const isGrouped = /[1-9]\d{0,2}[.,'’\s]\d{3}(?!\d)/;
const isFormula = (text: string) => /^\s*=\s*[^\s=]/.test(text);
