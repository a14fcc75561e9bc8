// A sheet as a model asks for it. Everything that it names arrives, and is what it looks
// like: numbers, dates, shares, links, and formulas with their results.

import { textLanguage } from "../text-language.ts";
import { writable } from "../writable.ts";
import type { WrittenFile } from "../written-file.ts";
import {
  currencyOf,
  type NumberHabits,
  numberHabits,
  readLink,
  readValue,
  type ValueKind,
} from "./cell-values.ts";
import { Calculation } from "./formulas/calculation.ts";
import {
  BrokenFormula,
  type CellPlace,
  columnNumber,
  FormulaTrouble,
  readFormula,
} from "./formulas/formula-tree.ts";
import { reachesOutside, withoutSheetName, writtenFormula } from "./formulas/stored-formula.ts";
import { type CellError, isError } from "./formulas/values.ts";
import { lookOf, type NumberLook } from "./number-looks.ts";
import { type Cell, type CellValue, columnName, type Sheet } from "./sheet.ts";
import { MOST_IN_CELL, workbook } from "./workbook.ts";

export interface AskedSheet {
  readonly title: string;
  readonly columns: readonly AskedColumn[];
  /** Texts that begin with "=" are formulas. */
  readonly rows: readonly (readonly CellValue[])[];
  readonly chart?: { readonly title: string; readonly column: number };
  readonly author: string;
  readonly language: string;
  readonly personLanguages: readonly string[];
}

export interface AskedColumn {
  readonly title: string;
  readonly format?: ValueKind | "text";
  /** As in "EUR" or "€". */
  readonly currency?: string;
}

interface Draft {
  readonly value: CellValue | CellError;
  /** Of a number; those that were given as numbers are what their column says. */
  readonly kind?: ValueKind;
  readonly currency?: string;
  readonly decimals?: number;
  readonly formula?: string;
  readonly link?: string;
}

interface ColumnFacts {
  readonly kind: ValueKind | undefined;
  readonly currency: string | undefined;
  readonly look: NumberLook;
}

export function askedSheet(asked: AskedSheet): WrittenFile {
  const titles = asked.columns.map(({ title }) => title);
  const words = `${asked.title} ${titles.join(" ")}`;
  const { tag, paper, isRightToLeft } = textLanguage(asked.language, words, asked.personLanguages);
  const leftOut: string[] = [];
  const read = readCells(asked, numberHabits(tag), leftOut);
  const drafts = withResults(titles, read, leftOut);
  const columns: ColumnFacts[] = [];
  for (const [at, column] of asked.columns.entries()) {
    const cells = drafts.map((row) => row[at]).filter((cell) => cell !== undefined);
    columns.push(factsOf(column, cells, columns, tag));
  }
  const rows = drafts.map((cells) =>
    cells.map((draft, at) => writtenCell(draft, columns[at], tag)),
  );
  for (const [at, { kind }] of columns.entries()) {
    const largest = kind === "percent" ? largestWhole(drafts.map((cells) => cells[at])) : 0;
    if (largest > 1)
      leftOut.push(
        `"${titles[at]}" shows ${largest * 100}%: a share of 12% is written as 0.12 or "12%".`,
      );
  }
  const { chart } = asked;
  const isDrawn = drafts.some((cells) => typeof cells[chart?.column ?? -1]?.value === "number");
  if (chart && !isDrawn)
    leftOut.push(`The chart is left out, as "${titles[chart.column]}" has no numbers.`);
  const sheet: Sheet = {
    name: sheetName(asked.title),
    columns: titles.map((title, at) => ({ title, look: columns[at]?.look ?? 0 })),
    rows,
    totals: totalsIn(drafts),
    paper,
    isRightToLeft,
    ...(chart && isDrawn && { chart }),
  };
  return { bytes: workbook(sheet, asked.author), leftOut };
}

/** Of shares that were given as numbers, where all of them are whole: 12 was meant as 12%. */
function largestWhole(cells: readonly (Draft | undefined)[]): number {
  const given = cells.flatMap((cell) =>
    typeof cell?.value === "number" && !cell.formula && !cell.kind ? [cell.value] : [],
  );
  const areWhole = given.every((number) => Number.isInteger(number));
  return areWhole ? given.reduce((most, number) => Math.max(most, number), 0) : 0;
}

/** Names of sheets have fewer letters than those of files. */
const sheetName = (title: string): string =>
  writable(
    writable(title)
      .replace(/[[\]:*?/\\'\s]+/g, " ")
      .slice(0, 31),
  ).trim() || "Sheet";

const addressOf = (column: number, row: number) => `${columnName(column)}${row + 2}`;

function readCells(
  { title, columns, rows }: AskedSheet,
  habits: NumberHabits,
  leftOut: string[],
): readonly (readonly Draft[])[] {
  // Beside "12a", "12" is the number of a house; beside "n/a", it is a number.
  const areNumbers = columns.map(({ title, format }, at) => {
    if (format !== undefined) return format !== "text";
    if (ofVersions.test(title)) return false;
    const texts = rows.map((cells) => cells[at]).filter((value) => typeof value === "string");
    return texts.every((text) => !/\d/.test(text) || isFormula(text) || readValue(text, habits));
  });
  return rows.map((cells, row) =>
    cells.map((value, at): Draft => {
      if (typeof value !== "string") return { value };
      const text = plainText(value);
      if (isFormula(text)) {
        const formula = withoutSheetName(writtenFormula(text), sheetName(title));
        const trouble = troubleOf(formula);
        if (trouble === undefined) return { value: null, formula };
        leftOut.push(`${addressOf(at, row)} is a text: ${trouble}.`);
        return { value: writable(text) };
      }
      const read = columns[at]?.format === "text" ? undefined : readValue(text, habits);
      if (read && (read.kind !== "number" || areNumbers[at])) {
        const { number, kind, currency, decimals } = read;
        return {
          value: number,
          ...(decimals && { decimals }),
          ...((kind !== "number" || isGrouped.test(text)) && { kind }),
          ...(currency !== undefined && { currency }),
        };
      }
      const link = readLink(text);
      if (link) return { value: link.text, link: link.address };
      if (text.length > MOST_IN_CELL)
        leftOut.push(`${addressOf(at, row)} is cut at ${MOST_IN_CELL} letters.`);
      return { value: writable(text.slice(0, MOST_IN_CELL)) };
    }),
  );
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
    readFormula(formula);
  } catch (error) {
    if (error instanceof BrokenFormula) return `its formula is broken, as ${error.message}`;
    if (error instanceof RangeError) return "its formula has too many brackets";
  }
  return undefined;
}

const isGrouped = /\d[.,'’\s]\d{3}(?!\d)/;
const isFormula = (text: string) => /^\s*=\s*[^\s=]/.test(text);

/** Cells know no Markdown. */
const plainText = (text: string) => {
  if (isFormula(text)) return text;
  return text
    .replace(/(?<![\w*)])\*\*([^\s*](?:[^*]{0,300}[^\s*])?)\*\*(?![\w*(])/g, "$1")
    .replace(/(?<!`)`([^`\n]{1,300})`(?!`)/g, "$1")
    .replace(/<br\s*\/?>/gi, "\n");
};

function withResults(
  titles: readonly string[],
  rows: readonly (readonly Draft[])[],
  leftOut: string[],
): readonly (readonly Draft[])[] {
  /** By the reason, the first cell and how many have the same one. */
  const troubles = new Map<string, { readonly first: string; count: number }>();
  const tell = (reason: string, address: string) => {
    const known = troubles.get(reason);
    if (known) known.count += 1;
    else troubles.set(reason, { first: address, count: 1 });
  };
  const sheet = new Calculation([
    titles,
    ...rows.map((cells) =>
      cells.map(({ value, formula }) =>
        formula === undefined ? (value === "" ? null : value) : { formula },
      ),
    ),
  ]);
  let isTurned = false;
  const valueAt = (place: CellPlace) => {
    try {
      return sheet.valueAt(place);
    } catch (error) {
      if (!(error instanceof RangeError) || isTurned) throw error;
      isTurned = true;
      sheet.computeUpwards();
      return sheet.valueAt(place);
    }
  };
  const results = rows.map((cells, row) =>
    cells.map((cell, column) => {
      if (cell.formula === undefined) return cell;
      try {
        const value = valueAt({ column: column + 1, row: row + 2 });
        if (isError(value)) tell(value.error, addressOf(column, row));
        return { ...cell, value };
      } catch (error) {
        if (!(error instanceof FormulaTrouble || error instanceof RangeError)) throw error;
        const reason = error instanceof FormulaTrouble ? error.message : "it leads too far";
        tell(`no result here, as ${reason}`, addressOf(column, row));
        return cell;
      }
    }),
  );
  for (const [reason, { first, count }] of troubles)
    leftOut.push(`${first}${count > 1 ? ` and ${count - 1} more` : ""}: ${reason}.`);
  return results;
}

function factsOf(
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
  return {
    kind,
    currency: money,
    look: lookOf({
      ...{ kind, language, currency: money },
      decimals: ofColumn.reduce((most, { decimals = 0 }) => Math.max(most, decimals), 0),
      numbers: ofColumn.map(({ value }) => Number(value)),
    }),
  };
}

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

function writtenCell(
  { value, formula, link, kind, currency }: Draft,
  column: ColumnFacts | undefined,
  language: string,
): Cell {
  const isPrice = kind === "number" && column?.kind === "money";
  const isOther =
    (kind !== undefined && kind !== column?.kind && !isPrice) ||
    (currency !== undefined && currency !== column?.currency);
  return {
    value,
    ...(formula !== undefined && { formula }),
    ...(link !== undefined && { link }),
    ...(isOther && { look: lookOf({ kind, numbers: [Number(value)], currency, language }) }),
  };
}

/** As in "C2/B2-1" and "(C2-B2)/B2". */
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

/** As "A2+14" is; between two dates lie days. */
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

/** The last rows, from the first that sums up its columns. */
function totalsIn(rows: readonly (readonly Draft[])[]): number {
  const mostTotals = 5;
  const last = rows.slice(-mostTotals);
  const first = last.findIndex((cells, at) => {
    const row = rows.length - last.length + at;
    return row > 0 && cells.some(({ formula = "" }, column) => sumsUp(formula, column, row));
  });
  return first < 0 ? 0 : last.length - first;
}

/** As "SUM(C2:C9)" does in C10. */
function sumsUp(formula: string, column: number, row: number): boolean {
  const [, letters, from, to] =
    /^(?:SUM|SUBTOTAL\(\d+,|AVERAGE)\(?\$?([A-Z]+)\$?(\d+):\$?[A-Z]+\$?(\d+)\)$/i.exec(formula) ??
    [];
  if (letters?.toUpperCase() !== columnName(column)) return false;
  return Number(from) <= 3 && Number(to) >= row - 3 && Number(to) <= row + 1;
}
