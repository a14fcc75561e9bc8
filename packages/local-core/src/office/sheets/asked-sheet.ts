// A sheet as a model asks for it. Everything that it names arrives, and is what it looks
// like: numbers, dates, shares, links, and formulas with their results.

import { textLanguage } from "../text-language.ts";
import { writable } from "../writable.ts";
import type { WrittenFile } from "../written-file.ts";
import { type AskedColumn, type Draft, readCells } from "./asked-cells.ts";
import { numberHabits } from "./cell-values.ts";
import { type ColumnFacts, factsOf, holdsFigures, priceOf, reckonedAlone } from "./column-facts.ts";
import { withResults } from "./computed-cells.ts";
import { withHandedKinds } from "./handed-on-values.ts";
import { lookOf, lookOfPrices } from "./number-looks.ts";
import { type Cell, type CellValue, columnName, type Sheet } from "./sheet.ts";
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
  const titles = asked.columns.map(({ title }) => title);
  const words = `${asked.title} ${titles.join(" ")}`;
  const { tag, paper, isRightToLeft } = textLanguage(asked.language, words, asked.personLanguages);
  const leftOut: string[] = [];
  const name = sheetName(asked.title);
  const read = readCells({ ...asked, sheetName: name }, numberHabits(tag), leftOut);
  const drafts = withHandedKinds(asked.columns, withResults(titles, read, leftOut));
  // Formulas may fill columns that nobody named.
  const width = drafts.reduce((most, { length }) => Math.max(most, length), titles.length);
  while (titles.length < width) titles.push("");
  const columns: ColumnFacts[] = [];
  for (const [at, title] of titles.entries()) {
    const column = asked.columns[at] ?? { title };
    const cells = drafts.map((row) => row[at]).filter((cell) => cell !== undefined);
    columns.push(factsOf(column, cells, columns, tag));
  }
  const figures = new Set(
    titles.length > MOST_BESIDE_FIGURES
      ? []
      : [...titles.keys()].filter((at) => !columns[at]?.isWished && holdsFigures(at, drafts)),
  );
  const rows = drafts.map((cells) =>
    cells.map((draft, at) => {
      const known = withOwnKind(draft, at, columns);
      return writtenCell(
        figures.has(at) ? figureAlone(known, columns[at]) : known,
        columns[at],
        tag,
      );
    }),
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
    name,
    columns: titles.map((title, at) => ({ title, look: columns[at]?.look ?? 0 })),
    rows,
    totals: totalsIn(drafts),
    paper,
    isRightToLeft,
    ...(chart && isDrawn && { chart }),
  };
  return { bytes: workbook(sheet, asked.author), leftOut };
}

/** Shares may be given as whole numbers, all of them: 12 was meant as 12% then. */
function largestWhole(cells: readonly (Draft | undefined)[]): number {
  const given = cells.flatMap((cell) =>
    typeof cell?.value === "number" && !cell.formula && !cell.kind ? [cell.value] : [],
  );
  const areWhole = given.every((number) => Number.isInteger(number));
  return areWhole ? given.reduce((most, number) => Math.max(most, number), 0) : 0;
}

/** Names of sheets have fewer letters than those of files, and one is taken by old programs. */
function sheetName(title: string): string {
  const plain = writable(title)
    .replace(/[[\]:*?/\\'\s]+/g, " ")
    .trim();
  const name = writable(plain.slice(0, 31)).trim() || "Sheet";
  return /^history$/i.test(name) ? `${name} 1` : name;
}

/** Tables of key figures have a price, a share and a count in one column. */
function withOwnKind(draft: Draft, at: number, columns: readonly ColumnFacts[]): Written {
  const column = columns[at];
  if (draft.formula === undefined || draft.kind || !column || column.isWished) return draft;
  const own = reckonedAlone(draft.formula, columns);
  const { ofFormulas } = column;
  const isUsual = own === undefined || (ofFormulas !== undefined && own.kind === ofFormulas.kind);
  const isAlike = isUsual || (own.kind !== undefined && own.kind === column.kind);
  return isAlike ? draft : { ...draft, ...own, isApart: true };
}

/** Lists of figures have a name for each, and perhaps a remark. */
const MOST_BESIDE_FIGURES = 3;

function figureAlone(draft: Written, column: ColumnFacts | undefined): Written {
  const isPlain = typeof draft.value === "number" && !draft.kind && !draft.isApart;
  const isLikeOthers = draft.formula !== undefined && column?.kind !== undefined;
  return isPlain && !isLikeOthers ? { ...draft, isApart: true } : draft;
}

/** It looks as its kind does alone, even if that is none. */
type Written = Omit<Draft, "currency"> & {
  readonly currency?: string | undefined;
  readonly isApart?: boolean;
};

function writtenCell(draft: Written, column: ColumnFacts | undefined, language: string): Cell {
  const { value, formula, filled, link, kind, currency } = draft;
  const isPrice = kind === "number" && column?.kind === "money";
  const isOther =
    draft.isApart === true ||
    (kind !== undefined && kind !== column?.kind && !isPrice) ||
    (currency !== undefined && currency !== column?.currency);
  const usual = isOther
    ? lookOf({ kind, numbers: [Number(value)], currency, language })
    : (column?.look ?? 0);
  const isMoney = typeof value === "number" && (isOther ? kind : column?.kind) === "money";
  const look =
    (isMoney ? lookOfPrices(usual, [priceOf(draft)]) : undefined) ?? (isOther ? usual : undefined);
  return {
    value,
    ...(formula !== undefined && { formula }),
    ...(filled !== undefined && { filled }),
    ...(link !== undefined && { link }),
    ...(look !== undefined && { look }),
  };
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
