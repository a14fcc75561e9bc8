// What the numbers of a column are: money, dates, shares. Where nobody says it, its cells do,
// or the columns that its formulas reckon with.

import { columnNumber } from "@orvane/core/formulas/column-names";
import type { AskedColumn, Draft } from "./asked-cells.ts";
import { currencyOf, type ValueKind } from "./cell-values.ts";
import { lookOf, lookOfPrices, type NumberLook, type Price } from "./number-looks.ts";

export interface ColumnFacts {
  readonly kind: ValueKind | undefined;
  readonly currency: string | undefined;
  readonly look: NumberLook;
}

export function factsOf(
  { title, format, currency }: AskedColumn,
  cells: readonly Draft[],
  before: readonly ColumnFacts[],
  language: string,
): ColumnFacts {
  const numbers = cells.filter(({ value }) => typeof value === "number");
  const given = numbers.filter(({ formula }) => formula === undefined);
  const formula = given.length === 0 ? (numbers[0]?.formula ?? "") : "";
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
      : (source?.kind ?? commonKind(given) ?? (named && given.length > 0 ? "money" : undefined));
  const money =
    named ??
    given.find((cell) => cell.currency !== undefined)?.currency ??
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
  return { kind, currency: money, look: ofPrices ?? look };
}

export const priceOf = ({ value, formula }: Draft): Price => ({
  number: Number(value),
  isWritten: formula === undefined,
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

/** A change is written as in "C2/B2-1" and "(C2-B2)/B2". */
const isChange = /^[^/]+\/[^/]+-1$|^\([$A-Z\d]+-[$A-Z\d]+\)\/[$A-Z\d]+$/i;
const share = { kind: "percent", currency: undefined } as const;

/** A price times a number is a price, and so is a sum of them; a quotient may be anything. */
function reckonedFrom(
  formula: string,
  columns: readonly ColumnFacts[],
): Pick<ColumnFacts, "kind" | "currency"> | undefined {
  const places = formula.matchAll(/\$?([A-Z]{1,3})\$?\d/gi);
  const named = [...places].map(
    ([, letters = ""]) => columns[columnNumber(letters.toUpperCase()) - 1],
  );
  const dates = named.filter((column) => column?.kind === "date").length;
  if (isDate(formula, dates)) return { kind: "date", currency: undefined };
  if (/[/]|COUNT|MATCH|RANK|DAYS|YEAR|MONTH/i.test(formula)) return undefined;
  const money = named.find((column) => column?.kind === "money");
  const areTimes = named.length > 0 && named.every((column) => column?.kind === "time");
  return money ?? (areTimes && !formula.includes("*") ? named[0] : undefined);
}

/** "A2+14" is a date. Between two dates lie days. */
function isDate(formula: string, dates: number): boolean {
  const calls = [...formula.matchAll(/([A-Z.]+)\(/gi)].map(([, name = ""]) => name.toUpperCase());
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
]);
