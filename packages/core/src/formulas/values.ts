// What formulas reckon with, and how one kind of value becomes another.

import {
  type CellPlace,
  type FormulaNode,
  type FormulaRange,
  FormulaTrouble,
} from "./formula-tree.ts";
import { momentInText } from "./moments-in-text.ts";

/** The error as cells show it, like "#DIV/0!". */
export interface CellError {
  readonly error: string;
}

/** Null is an empty cell. */
export type Value = number | string | boolean | null | CellError;
export type Grid = readonly (readonly Value[])[];
/** A single value, or those of a range. */
export type Result = Value | Grid;

/** The rows that a total counts: hidden ones, too, or only those that no filter hides. */
export type TotalledRows = "all" | "unfiltered" | "shown";

/** Knows the cells that parts of a formula name. */
export interface Reckoner {
  /** Where the formula stands. */
  readonly place: CellPlace;
  /** Its days count from 1904 on. */
  readonly usesDate1904: boolean;
  /** Formulas may reach cells of the sheet that they don't name. Throws where there is none. */
  hasAllCellsOf?(sheet: string): boolean;
  /** Milliseconds since 1970. While a sheet is computed, no time passes. */
  readonly now: number;
  /** What a range names there, if it moves along with the formula. */
  rangeAt(range: FormulaRange): FormulaRange;
  resultOf(part: FormulaNode): Result;
  cellsOf(range: FormulaRange): Result;
  /** Those that are subtotals themselves are left out, unless they are to count twice. */
  cellsToTotal(range: FormulaRange, rows: TotalledRows, withTotals: boolean): Result;
  /** Whether a formula stands in the first cell of a range. */
  hasFormulaIn?(range: FormulaRange): boolean;
  /** All that the array formula in the first cell of a range comes to. */
  arrayFrom?(range: FormulaRange): Result;
  /** Reckons with the formula that the workbook has under a name. */
  named<Found>(name: string, reckon: (tree: FormulaNode) => Found): Found;
  /**
   * Ends formulas that take too long. Reading cells is counted already; whatever takes more
   * steps than it reads cells, or makes new ones, tells so before it begins.
   */
  spend(steps: number): void;
}

export const isGrid = (result: Result): result is Grid => Array.isArray(result);
export const widthOf = (grid: Grid): number => grid[0]?.length ?? 0;

export const isError = (value: unknown): value is CellError =>
  typeof value === "object" && value !== null && "error" in value;

export const cellError = (error: string): CellError => ({ error });
export const wrongValue = cellError("#VALUE!");
export const missing = cellError("#N/A");

/** A step goes over so many letters. */
const LETTERS_OF_STEP = 32;
export const stepsOver = (letters: number) => Math.floor(letters / LETTERS_OF_STEP);

/** Ends a calculation whose result is an error. */
export class Failed extends Error {
  readonly value: CellError;
  constructor(value: CellError) {
    super(value.error);
    this.value = value;
  }
}

export function numberFrom(value: Value): number {
  if (isError(value)) throw new Failed(value);
  if (typeof value === "string") {
    const text = value.trim();
    const number = numberInText(text);
    if (!Number.isNaN(number)) return number;
    throw isReadInManyWays(text) ? manyWays(text) : new Failed(wrongValue);
  }
  return Number(value ?? 0);
}

/** "1,234" and "1/2/2026" are other numbers and days elsewhere, or none. */
const manyThings =
  /^[-+(]?\p{Sc}?\s?\d[\d.,'’\s]*(?:\p{Sc}|%)?\)?$|^\d{1,4}([-/.])\d\d?\1\d{1,4}$/u;

export const isReadInManyWays = (text: string) => text.length < 30 && manyThings.test(text);
export const manyWays = (text: string) =>
  new FormulaTrouble(`"${text}" isn't read alike everywhere`);

/**
 * Understands "12%", "10:30" and "2026-01-15", too. Commas mean one thing here and another
 * there.
 */
export function numberInText(text: string): number {
  const [, written, percent] =
    /^([-+]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[-+]?\d+)?)\s?(%?)$/i.exec(text) ?? [];
  if (written === undefined) return /^\d+[-:/.]/.test(text) ? momentInText(text) : Number.NaN;
  return percent ? Number(written) / 100 : Number(written);
}

export function textFrom(value: Value): string {
  if (isError(value)) throw new Failed(value);
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  if (typeof value !== "number") return value ?? "";
  // Powers of ten have two digits at least: "1E+21", "1E-07".
  return String(Number(value.toPrecision(15))).replace(
    /e([-+])(\d+)$/,
    (_, sign, power) => `E${sign}${power.padStart(2, "0")}`,
  );
}

/** Cells hold no more letters than these. */
export const MOST_LETTERS = 32_767;

export function joined(texts: readonly string[], between = ""): string {
  const letters = texts.reduce((sum, { length }) => sum + length + between.length, 0);
  if (letters - between.length > MOST_LETTERS) throw new Failed(wrongValue);
  return texts.join(between);
}

export function truthOf(value: Value): boolean {
  if (typeof value !== "string") return numberFrom(value) !== 0;
  if (!/^(?:true|false)$/i.test(value)) throw new Failed(wrongValue);
  return /^t/i.test(value);
}

/** Numbers come before texts, and those before truths; capitals don't count. */
export function compareValues(one: Value, other: Value): number {
  // Nearly all are, and whole columns are compared.
  if (typeof one === "number" && typeof other === "number") return compareNumbers(one, other);
  if (typeof one === "string" && typeof other === "string") return compareTexts(one, other);
  for (const value of [one, other]) if (isError(value)) throw new Failed(value);
  const like = (value: Value, sample: Value) =>
    value === null
      ? typeof sample === "string"
        ? ""
        : typeof sample === "boolean"
          ? false
          : 0
      : value;
  const [left, right] = [like(one, other), like(other, one)];
  const rank = (value: Value) => ["number", "string", "boolean"].indexOf(typeof value);
  if (rank(left) !== rank(right)) return rank(left) - rank(right);
  if (typeof left === "string" && typeof right === "string") return compareTexts(left, right);
  return compareNumbers(Number(left), Number(right));
}

const plainLetters = /^[a-z\d ]*$/;
let alphabet: Intl.Collator | undefined;

/** "Émile" comes before "Zoe". To ask the alphabet takes long, and plain letters don't need it. */
function compareTexts(one: string, other: string): number {
  if (one === other) return 0;
  const [left, right] = [one.toLowerCase(), other.toLowerCase()];
  if (left === right) return 0;
  const arePlain = plainLetters.test(left) && plainLetters.test(right);
  if (!arePlain) alphabet ??= new Intl.Collator(undefined, { sensitivity: "accent" });
  return (arePlain ? 0 : alphabet!.compare(left, right)) || (left < right ? -1 : 1);
}

/** Fifteen digits count: the last ones of a sum are no difference. */
function compareNumbers(one: number, other: number): number {
  const difference = one - other;
  if (difference === 0 || Math.abs(difference) > Math.abs(one) * 1e-14) return difference;
  return Number(one.toPrecision(15)) - Number(other.toPrecision(15));
}
