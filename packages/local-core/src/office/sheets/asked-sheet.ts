// A sheet as a model asks for it. Everything that it names arrives, and is what it looks
// like: numbers, dates, shares, links, and formulas with their results. Where a number could be
// meant in two ways, nothing is written: whoever asked is told, and writes it anew.

import { plainTitle } from "../markdown.ts";
import { mendFirst } from "../remarks.ts";
import { textLanguage, type Writing } from "../text-language.ts";
import { writable } from "../writable.ts";
import type { WrittenFile } from "../written-file.ts";
import {
  type AskedCell,
  type AskedColumn,
  addressOf,
  type Draft,
  readCells,
  type SaidFormat,
} from "./asked-cells.ts";
import { lookedCells } from "./cell-looks.ts";
import { currencyOf, numberHabits } from "./cell-values.ts";
import { withResults } from "./computed-cells.ts";
import { findMiscounts } from "./miscounts.ts";
import { ResultFormats } from "./result-formats.ts";
import { type CellValue, columnName, type Sheet } from "./sheet.ts";
import { Troubles } from "./troubles.ts";
import { workbook } from "./workbook.ts";

export interface AskedSheet extends Writing {
  readonly columns: readonly AskedColumn[];
  readonly rows: readonly (readonly (CellValue | AskedCell)[])[];
  readonly chart?: { readonly title: string; readonly column: number };
}

export function askedSheet(asked: AskedSheet): WrittenFile {
  const words = `${asked.title} ${asked.columns.map(({ title }) => title).join(" ")}`;
  const { tag, paper, isRightToLeft } = textLanguage(asked.language, words, asked.personLanguages);
  const leftOut: string[] = [];
  const toMend = new Troubles();
  const name = sheetName(asked.title);
  /** What a cell or column says of its numbers, be it by its name. */
  const saidOf = <Said extends SaidFormat>(said: Said, name: unknown, address: string): Said => {
    const isShare = typeof name === "string" && ofShares.test(name);
    if (said.currency === undefined)
      return isShare && !said.format ? { ...said, format: "percent" } : said;
    const currency = currencyOf(said.currency, tag) ?? currencyOf(said.currency.toUpperCase(), tag);
    if (currency === undefined) toMend.add('name a currency as in "EUR"', address);
    return { ...said, format: said.format ?? "money", currency };
  };
  const named = asked.columns.map((column, at) => ({
    ...saidOf(column, column.title, addressOf(at, -1)),
    title: plainTitle(column.title),
  }));
  const cells = asked.rows.map((row, at) =>
    row.map((cell, column) => {
      const isValue = typeof cell !== "object" || cell === null;
      return saidOf(isValue ? { value: cell } : cell, column > 0 && row[0], addressOf(column, at));
    }),
  );
  const about = { columns: named, rows: cells, sheetName: name };
  const read = readCells(about, numberHabits(tag), toMend);
  // What follows from a trouble is no other one.
  mendFirst(toMend.told);
  const titles = named.map(({ title }) => title);
  const drafts = withResults(titles, read, leftOut);
  // Formulas may fill columns that nobody named.
  const width = drafts.reduce((most, { length }) => Math.max(most, length), titles.length);
  const columns = Array.from({ length: width }, (_, at) => named[at] ?? { title: "" });
  const formats = new ResultFormats(columns, drafts, tag, toMend);
  const { rows, looks } = lookedCells(columns, drafts, formats, tag);
  findMiscounts(drafts, formats, toMend);
  mendFirst(toMend.told);
  const { chart } = asked;
  const isDrawn = drafts.some((cells) => typeof cells[chart?.column ?? -1]?.value === "number");
  if (chart && !isDrawn)
    leftOut.push(`The chart is left out, as "${titles[chart.column]}" has no numbers.`);
  const sheet: Sheet = {
    name,
    columns: columns.map(({ title }, at) => ({ title, look: looks[at] ?? 0 })),
    rows,
    totals: totalsIn(drafts),
    paper,
    isRightToLeft,
    ...(chart && isDrawn && { chart }),
  };
  return { bytes: workbook(sheet, asked.author), leftOut };
}

/** "Growth %" and "% of sales"; "VAT 20%" is an amount of money. */
const ofShares = /(?<!\d\s?)%/;

/** Names of sheets have fewer letters than those of files, and one is taken by old programs. */
function sheetName(title: string): string {
  const plain = writable(title)
    .replace(/[[\]:*?/\\'\s]+/g, " ")
    .trim();
  const name = writable(plain.slice(0, 31)).trim() || "Sheet";
  return /^history$/i.test(name) ? `${name} 1` : name;
}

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

/** "SUM(C2:C9)" does this in C10. */
function sumsUp(formula: string, column: number, row: number): boolean {
  const [, letters, from, to] =
    /^(?:SUM|SUBTOTAL\(\d+,|AVERAGE)\(?\$?([A-Z]+)\$?(\d+):\$?[A-Z]+\$?(\d+)\)$/i.exec(formula) ??
    [];
  if (letters?.toUpperCase() !== columnName(column)) return false;
  return Number(from) <= 3 && Number(to) >= row - 3 && Number(to) <= row + 1;
}
