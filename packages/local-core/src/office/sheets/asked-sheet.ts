// A sheet as a model asks for it. Everything that it names arrives, and is what it looks
// like: numbers, dates, shares, links, and formulas with their results.

import { plainTitle } from "../markdown.ts";
import { textLanguage } from "../text-language.ts";
import { writable } from "../writable.ts";
import type { WrittenFile } from "../written-file.ts";
import { type AskedColumn, type Draft, readCells } from "./asked-cells.ts";
import { numberHabits } from "./cell-values.ts";
import { withResults } from "./computed-cells.ts";
import { knownCells } from "./known-cells.ts";
import { asMeant } from "./meant-numbers.ts";
import { type CellValue, columnName, type Sheet } from "./sheet.ts";
import { workbook } from "./workbook.ts";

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

export function askedSheet(asked: AskedSheet): WrittenFile {
  const words = `${asked.title} ${asked.columns.map(({ title }) => title).join(" ")}`;
  const { tag, paper, isRightToLeft } = textLanguage(asked.language, words, asked.personLanguages);
  const leftOut: string[] = [];
  const name = sheetName(asked.title);
  const read = readCells({ ...asked, sheetName: name }, numberHabits(tag), leftOut);
  const columns = asked.columns.map((column) => ({ ...column, title: plainTitle(column.title) }));
  const meant = asMeant({ columns, rows: read }, leftOut);
  const titles = meant.columns.map(({ title }) => title);
  const drafts = withResults(titles, meant.rows, leftOut);
  // Formulas may fill columns that nobody named.
  const width = drafts.reduce((most, { length }) => Math.max(most, length), titles.length);
  const all = Array.from({ length: width }, (_, at) => meant.columns[at] ?? { title: "" });
  const known = knownCells(all, drafts, tag, leftOut);
  const { chart } = asked;
  const isDrawn = drafts.some((cells) => typeof cells[chart?.column ?? -1]?.value === "number");
  if (chart && !isDrawn)
    leftOut.push(`The chart is left out, as "${titles[chart.column]}" has no numbers.`);
  const sheet: Sheet = {
    name,
    columns: all.map(({ title }, at) => ({ title, look: known.looks[at] ?? 0 })),
    rows: known.rows,
    totals: totalsIn(drafts),
    paper,
    isRightToLeft,
    ...(chart && isDrawn && { chart }),
  };
  return { bytes: workbook(sheet, asked.author), leftOut };
}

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
