// What the numbers of a column are: money, dates, shares. Where nobody says it, its cells do,
// or the columns that its formulas reckon with.

import { columnName, columnNumber } from "@orvane/core/formulas/column-names";
import type { AskedColumn, Draft } from "./asked-cells.ts";
import { currencyOf, type ValueKind } from "./cell-values.ts";
import { lookOf, lookOfPrices, type NumberLook, type Price } from "./number-looks.ts";

export interface ColumnFacts {
  readonly kind: ValueKind | undefined;
  readonly currency: string | undefined;
  readonly look: NumberLook;
  /** All its numbers are to look so, as somebody wished. */
  readonly isWished: boolean;
  /** What its first formula comes to, where it has nothing else. */
  readonly ofFormulas: Reckoned | undefined;
}

export type Reckoned = Pick<ColumnFacts, "kind" | "currency">;

export function factsOf(
  { title, format, currency }: AskedColumn,
  cells: readonly Draft[],
  before: readonly ColumnFacts[],
  language: string,
): ColumnFacts {
  const numbers = cells.filter(({ value }) => typeof value === "number");
  const given = numbers.filter(isWritten);
  const formula = given.length === 0 ? (numbers[0]?.formula ?? "") : "";
  const decisive = given.length > 0 ? given : numbers;
  const isShare = isChange.test(formula) || (title.includes("%") && /^[^*]+\/[^*]+$/.test(formula));
  const source = isShare ? share : reckonedFrom(formula, before);
  const named = currencyOf(
    currency?.replace(/^[a-z]{3}$/, (name) => name.toUpperCase()) ??
      /[([]([^)\]]{1,4})[)\]]/.exec(title)?.[1] ??
      "",
    language,
  );
  const kind =
    format && format !== "text"
      ? format
      : (source?.kind ?? commonKind(decisive) ?? (named && given.length > 0 ? "money" : undefined));
  const money =
    named ??
    decisive.find((cell) => cell.currency !== undefined)?.currency ??
    source?.currency ??
    (/\bUS\b/.test(language) ? "USD" : undefined);
  const ofColumn = numbers.filter((cell) => cell.kind === undefined || cell.kind === kind);
  const look = lookOf({
    kind,
    language,
    currency: money,
    decimals: ofColumn.reduce((most, { decimals = 0 }) => Math.max(most, decimals), 0),
    numbers: ofColumn.map(({ value }) => Number(value)),
  });
  const ofPrices = kind === "money" ? lookOfPrices(look, ofColumn.map(priceOf)) : undefined;
  return {
    kind,
    currency: money,
    look: ofPrices ?? look,
    isWished: format !== undefined,
    ofFormulas: formula === "" ? undefined : reckonedAlone(formula, before),
  };
}

const isWritten = ({ formula, filledBy }: Draft) => formula === undefined && filledBy === undefined;

export const priceOf = (cell: Draft): Price => ({
  number: Number(cell.value),
  isWritten: isWritten(cell),
});

/** That of most cells. Some write "12%" in one row and 0.15 in the next, or "-5%" below prices. */
function commonKind(cells: readonly Draft[]): ValueKind | undefined {
  const counts = new Map<ValueKind, number>();
  for (const { kind } of cells) if (kind) counts.set(kind, (counts.get(kind) ?? 0) + 1);
  const [[first, count] = [undefined, 0]] = [...counts].sort(([, one], [, other]) => other - one);
  const plain = cells.filter(({ kind }) => kind === undefined);
  const fits = ({ value }: Draft) =>
    first === "number" ||
    (first === "money" && plain.length <= count) ||
    (first === "percent" && Math.abs(Number(value)) <= 1);
  return plain.every(fits) ? first : undefined;
}

/** A change is written as in "C2/B2-1" and "(C2-B2)/B2". "(C2-B2)/7" may be weeks. */
const isChange = /^[^/]+\/[^/]+-1$|^\(([$A-Z\d]+)-([$A-Z\d]+)\)\/(?:\1|\2)$/i;
const share = { kind: "percent", currency: undefined } as const;

/** A price times a number is a price, and so is a sum of them; a quotient may be anything. */
function reckonedFrom(formula: string, columns: readonly ColumnFacts[]): Reckoned | undefined {
  const named = columnsNamedIn(formula.replace(countingCalls, ""), columns);
  const made = madeKind(formula, columns);
  if (made) return made;
  if (/[/]|COUNT|MATCH|RANK|DAYS|YEAR|MONTH/i.test(formula)) return undefined;
  const money = named.find((column) => column?.kind === "money");
  const areTimes = named.length > 0 && named.every((column) => column?.kind === "time");
  return money ?? (areTimes && !formula.includes("*") ? named[0] : undefined);
}

function columnsNamedIn(formula: string, columns: readonly ColumnFacts[]) {
  const places = formula.matchAll(/\$?([A-Z]{1,3})\$?\d/gi);
  return [...places].map(([, letters = ""]) => columns[columnNumber(letters.toUpperCase()) - 1]);
}

/** Functions of days and times make these, whatever they are given. */
function madeKind(formula: string, columns: readonly ColumnFacts[]): Reckoned | undefined {
  const dates = columnsNamedIn(formula, columns).filter((column) => column?.kind === "date").length;
  if (isDate(formula, dates)) return { kind: "date", currency: undefined };
  if (/^NOW\(/i.test(formula)) return { kind: "moment", currency: undefined };
  if (/^TIME(?:VALUE)?\(/i.test(formula)) return { kind: "time", currency: undefined };
  return undefined;
}

const plain: Reckoned = { kind: undefined, currency: undefined };
/** Functions whose results are plain numbers, whatever they count. */
const COUNTING =
  "(?:COUNT\\w*|(?:SUBTOTAL|AGGREGATE)(?=\\(\\s*(?:10)?[23]\\s*,)|LOG(?:10)?|LN|ROWS?|COLUMNS?|LEN|X?MATCH|RANK[.A-Z]*|DAYS(?:360)?|YEAR|MONTH|DAY|(?:ISO)?WEEKNUM|NETWORKDAYS[.A-Z]*|DATEDIF)";
/** Their calls, with at most one level of others in them. */
export const countingCalls = new RegExp(
  `(?<![\\w.])${COUNTING}\\((?:[^()]|\\([^()]*\\))*\\)`,
  "gi",
);
const counts = new RegExp(`^${COUNTING}\\([^/]*$`, "i");
const rates = /^(?:X?IRR|MIRR|RATE|RRI|EFFECT|NOMINAL)\([^/]*$/i;
const quotient = /^\$?([A-Z]{1,3})\$?\d+([-/])\$?([A-Z]{1,3})\$?\d+$/i;
const total = /^(?:SUM|AVERAGE|MIN|MAX|MEDIAN)\(\$?([A-Z]{1,3})\$?\d+:\$?\1\$?\d+\)$/i;

/**
 * What a formula comes to whatever stands around it: a count among prices is no price.
 * Undefined where it is like its column.
 */
export function reckonedAlone(
  formula: string,
  columns: readonly ColumnFacts[],
): Reckoned | undefined {
  const columnOf = (letters = "") => columns[columnNumber(letters.toUpperCase()) - 1];
  if (isChange.test(formula) || rates.test(formula)) return share;
  if (counts.test(formula)) return plain;
  const [, first, sign, second] = quotient.exec(formula) ?? [];
  const [one, other] = [columnOf(first)?.kind, columnOf(second)?.kind];
  if (one && one === other && (sign === "/" || one === "date")) return plain;
  const totalled = columnOf(total.exec(formula)?.[1]);
  if (totalled?.kind) return { kind: totalled.kind, currency: totalled.currency };
  return first === undefined ? madeKind(formula, columns) : undefined;
}

/**
 * A list of figures with names, which reckon with each other: "Price", "Months", "Payment". Each
 * of its plain numbers is of its own kind.
 */
export function holdsFigures(column: number, rows: readonly (readonly Draft[])[]): boolean {
  if (column === 0 || !rows.every(([first]) => typeof first?.value === "string")) return false;
  const ownCell = new RegExp(`(?<![:$A-Z\\d])\\$?${columnName(column + 1)}\\$?\\d+(?![:\\d])`, "i");
  return rows.some((cells) => ownCell.test(cells[column]?.formula ?? ""));
}

/** "A2+14" is a date. Between two dates lie days. */
function isDate(formula: string, dates: number): boolean {
  const calls = [...formula.matchAll(/([A-Z][A-Z\d.]*)\(/gi)].map(([, name = ""]) =>
    name.toUpperCase(),
  );
  const made = calls.filter((name) => dateFunctions.has(name)).length;
  const isPlain = calls.every((name) => dateFunctions.has(name) || /^(?:MIN|MAX)$/.test(name));
  if (!isPlain || dates + made === 0 || /[<>=*/&]/.test(formula)) return false;
  return !formula.includes("-") || dates + made === 1;
}

const dateFunctions: ReadonlySet<string> = new Set([
  "TODAY",
  "DATE",
  "EDATE",
  "EOMONTH",
  "WORKDAY",
  "WORKDAY.INTL",
  "DATEVALUE",
]);
