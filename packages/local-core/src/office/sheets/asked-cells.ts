// The cells of a sheet as a model gives them, read for what they are: numbers, dates, links,
// formulas and texts. What could be meant in two ways is told, and nothing is guessed.

import { BrokenFormula, readFormula } from "@orvane/core/formulas/formula-tree";
import type { CellError } from "@orvane/core/formulas/values";
import { plainWords } from "../markdown.ts";
import { writable } from "../writable.ts";
import { type NumberHabits, readLink, readValue, type ValueKind } from "./cell-values.ts";
import { limitTrouble } from "./formulas/formula-limits.ts";
import { reachesOutside, withoutSheetName, writtenFormula } from "./formulas/stored-formula.ts";
import { type CellValue, columnName } from "./sheet.ts";
import type { Troubles } from "./troubles.ts";
import { MOST_IN_CELL } from "./workbook.ts";

/** What somebody says of numbers: of a whole column, or of one cell. */
export interface SaidFormat {
  readonly format?: ValueKind | "text";
  /** The currency, as in "EUR". */
  readonly currency?: string;
}

export interface AskedColumn extends SaidFormat {
  readonly title: string;
}

export interface AskedCell extends SaidFormat {
  /** Texts that begin with "=" are formulas. */
  readonly value: CellValue;
}

export interface Draft {
  readonly value: CellValue | CellError;
  /** What the cell itself says of its number, be it by its signs, as in "12%". */
  readonly format?: ValueKind | "text";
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
  readonly rows: readonly (readonly AskedCell[])[];
  readonly sheetName: string;
}

/** Of these, a plain number could be meant in two ways: 3.5 % or 350 %, 8 hours or 8 days. */
const writtenAs: Readonly<Partial<Record<ValueKind | "text", string>>> = {
  percent: 'write percentages as texts, like "12%", which formulas read as 0.12',
  date: 'write dates as texts, like "2026-01-15"',
  time: 'write times as texts, like "7:30"; numbers of hours have the format number',
};

export const asText = 'or {"value": "…", "format": "text"}';

export function readCells(
  { columns, rows, sheetName }: AskedCells,
  habits: NumberHabits,
  toMend: Troubles,
): readonly (readonly Draft[])[] {
  const areNumbers = columns.map(
    ({ format }, at) => format !== undefined || lookAlike(rows, at, habits),
  );

  const checkNumber = (number: number, format: ValueKind | "text" | undefined, address: string) => {
    const advice = writtenAs[format ?? "text"];
    if (advice && (number !== 0 || format === "date")) toMend.add(advice, address);
    if (Math.abs(number) > Number.MAX_SAFE_INTEGER)
      toMend.add("write long numbers as texts, or their last digits are lost", address);
  };

  const readText = (written: string, { format, currency }: SaidFormat, at: number, row: number) => {
    const address = addressOf(at, row);
    const said = { ...(format && { format }), ...(currency && { currency }) };
    const link = readLink(written);
    if (link) return { value: link.text, link: link.address };
    const text = isFormula(written) ? written : plainWords(written);
    if (isFormula(text) && format !== "text") {
      const formula = withoutSheetName(writtenFormula(text), sheetName);
      const trouble = troubleOf(formula);
      if (trouble !== undefined) toMend.add(trouble, address);
      return { value: null, formula, ...said };
    }
    const wanted = format ?? columns[at]?.format;
    const found = wanted === "text" ? undefined : readValue(text, habits);
    if (found?.kind === "unclear") toMend.add(`${found.advice}, ${asText}`, address);
    if (text.length > MOST_IN_CELL) toMend.add(`a cell holds ${MOST_IN_CELL} letters`, address);
    if (!found || found.kind === "unclear" || (found.kind === "number" && !areNumbers[at]))
      return { value: writable(text), ...said };
    const { kind, number: value, decimals, currency: sign } = found;
    if (kind !== "number") return { value, format: kind, ...(sign && { currency: sign }) };
    checkNumber(value, wanted, address);
    const isGrouped = wanted === undefined && /\d\D\d{3}(?!\d)/.test(text) && value >= 1000;
    return {
      value,
      ...(decimals && { decimals }),
      ...(isGrouped && { format: "number" as const }),
      ...said,
    };
  };

  return rows.map((cells, row) =>
    cells.map(({ value, ...said }, at): Draft => {
      if (typeof value === "string") return readText(value, said, at, row);
      if (typeof value === "number")
        checkNumber(value, said.format ?? columns[at]?.format, addressOf(at, row));
      return { value, ...said };
    }),
  );
}

/**
 * Numbers that were written as texts are numbers where they look the same as such: beside "12a",
 * "12" is the number of a house, and beside "1.10", "1.9" is a version.
 */
function lookAlike(rows: AskedCells["rows"], at: number, habits: NumberHabits): boolean {
  const decimals = new Set<number | undefined>();
  for (const cells of rows) {
    const value = cells[at]?.value;
    if (typeof value !== "string" || !/\d/.test(value) || isFormula(value)) continue;
    const read = readValue(value, habits);
    if (!read) return false;
    if (read.kind === "number") decimals.add(read.decimals);
  }
  return decimals.size <= 1;
}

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

const isFormula = (text: string) => /^\s*=\s*[^\s=]/.test(text);
