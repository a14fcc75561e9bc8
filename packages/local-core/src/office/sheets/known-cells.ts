// The cells of a sheet as they look. Each number is of a kind of its own, which it was written
// with or which its formula leads to; only what says nothing is like its column.

import { type AskedColumn, addressOf, type Draft } from "./asked-cells.ts";
import type { ValueKind } from "./cell-values.ts";
import {
  type ColumnFacts,
  isWritten,
  priceOf,
  usualCurrency,
  writtenFacts,
} from "./column-facts.ts";
import { FormulaKinds, type FoundKind } from "./formula-kinds.ts";
import { lookOf, lookOfPrices, type NumberLook } from "./number-looks.ts";
import { type Cell, columnName } from "./sheet.ts";

type Rows = readonly (readonly Draft[])[];

interface KnownCells {
  readonly rows: readonly (readonly Cell[])[];
  /** That of each column, which its cells have unless they say otherwise. */
  readonly looks: readonly NumberLook[];
}

/**
 * Kinds are settled in steps that build on each other: what the columns say by their written
 * cells, what the formulas lead to, then the columns again with the help of those formulas, and
 * last the cells that differ from their column. Advice about formulas is added to the list that
 * the caller hands in.
 */
export function knownCells(
  asked: readonly AskedColumn[],
  rows: Rows,
  language: string,
  leftOut: string[],
): KnownCells {
  const cellsOf = (at: number) => rows.map((row) => row[at]).filter((cell) => cell !== undefined);
  const written = asked.map((column, at) => writtenFacts(column, cellsOf(at), language));
  // Columns whose kind was asked for are no figures, and wider sheets have none.
  const figures = new Set(
    asked.length > MOST_BESIDE_FIGURES
      ? []
      : [...asked.keys()].filter((at) => !written[at]!.isWished && holdsFigures(at, rows)),
  );
  const found = new FormulaKinds(
    rows,
    (at, { kind, currency }) => {
      // A cell's own kind counts first. A plain number is handed on as no kind at all, and so is
      // one among figures, as the rows there have nothing in common that their column could tell.
      const column = written[at]!;
      if (kind) return { kind: kind === "number" ? undefined : kind, currency };
      if (figures.has(at) || column.kind === "number") return { kind: undefined };
      return { kind: column.kind, currency: column.currency };
    },
    (at) => written[at]?.namedCurrency,
  );
  const formulas = rows.map((cells, row) =>
    cells.map(({ formula, filledBy }, at): FoundKind | undefined => {
      if ((formula ?? filledBy) === undefined) return undefined;
      const result = found.at(at, row);
      // Of "=B2*20", only its column says that 20 is a price.
      const isPrice = written[at]!.isWished && written[at]!.kind === "money";
      // Money times a time is found to be a time. In a column asked for as money it is taken as
      // money and marked, so that the advice about the factor 24 can name the cell.
      return isPrice && result.kind === "time" ? { kind: "money", isDaily: true } : result;
    }),
  );
  tellDailyPrices(formulas, leftOut);
  tellNightShifts(rows, (column, row) => found.at(column, row).kind === "time", leftOut);
  // Formulas only decide about a column that has no kind yet and holds no figures.
  const columns = written.map((column, at) =>
    column.kind !== undefined || figures.has(at)
      ? column
      : withFormulas(
          column,
          asked[at]!,
          cellsOf(at),
          formulas.map((cells) => cells[at]),
        ),
  );
  // Undefined means that a cell is like its column. Having no kind is something else, and is said
  // by an object.
  const kinds = rows.map((cells, row) =>
    cells.map((draft, at) => {
      const of = formulas[row]?.[at];
      // Among figures, the name in the first column does what a title does elsewhere: a quotient
      // beside a name with "%" is a percentage.
      const name = figures.has(at) ? cells[0]?.value : undefined;
      if (of?.kind === "ratio" && typeof name === "string" && name.includes("%"))
        return { kind: "percent" as const, currency: undefined };
      return figures.has(at) && draft.kind === undefined && (of?.kind ?? "count") === "count"
        ? plain
        : ownKind(draft, of, columns[at]!);
    }),
  );
  // Cells with a kind of their own are left out, so that they don't shape the look of the column.
  const alike = columns.map((_, at) =>
    rows.flatMap((cells, row) => {
      const draft = cells[at];
      const isAlike = typeof draft?.value === "number" && kinds[row]![at] === undefined;
      return isAlike ? [draft] : [];
    }),
  );
  const looks = columns.map((column, at) => {
    const cells = alike[at]!;
    // Written numbers decide about a plain column if it has any: beside 3 and 4, an average of 3.5
    // doesn't give them decimals.
    const written = isPlainColumn(column) ? cells.filter(isWritten) : [];
    return columnLook(column, written.length > 0 ? written : cells, language);
  });
  // An average has decimals where what it was taken from has none.
  const reckonedLooks = columns.map((column, at) =>
    isPlainColumn(column) ? columnLook(column, alike[at]!, language) : looks[at]!,
  );
  return {
    rows: rows.map((cells, row) =>
      cells.map((draft, at) => {
        const own = kinds[row]![at];
        const column = columns[at]!;
        const usual = isWritten(draft) ? looks[at]! : reckonedLooks[at]!;
        // Looks are compared by identity. In a plain column, those for computed cells are made
        // separately, so such a cell carries its look itself, while a written one leaves it to the
        // column.
        const isLikeColumn = own === undefined && usual === looks[at];
        return writtenCell(draft, own ?? column, own ? undefined : usual, isLikeColumn, language);
      }),
    ),
    looks,
  };
}

type OwnKind = Pick<ColumnFacts, "kind" | "currency">;
/**
 * Differs from undefined: the cell has no kind even where its column has one.
 */
const plain: OwnKind = { kind: undefined, currency: undefined };

/** Undefined for a cell that is like its column. */
function ownKind(
  { value, kind, currency }: Draft,
  found: FoundKind | undefined,
  column: ColumnFacts,
): OwnKind | undefined {
  if (typeof value !== "number") return undefined;
  if (kind) {
    // A bare number in a column of money is a price like the others, and a missing currency means
    // that of the column.
    const isLike = kind === column.kind || (kind === "number" && column.kind === "money");
    const isSameMoney = currency === undefined || currency === column.currency;
    return isLike && isSameMoney ? undefined : { kind, currency };
  }
  // Where plain numbers were asked for, a formula changes that only if it leads to a time.
  const isNumber = column.isWished && column.kind === "number";
  if (!found?.kind || (isNumber && found.kind !== "time")) return undefined;
  // A ratio stays like its column if that was asked for, is plain or holds percentages. Elsewhere,
  // as among prices, it is a plain number.
  if (found.kind === "ratio")
    return column.isWished || column.kind === "percent" || isPlainColumn(column)
      ? undefined
      : plain;
  if (found.kind === "count") return isPlainColumn(column) ? undefined : plain;
  const isLike = found.kind === column.kind;
  return isLike && (found.currency === undefined || found.currency === column.currency)
    ? undefined
    : { kind: found.kind, currency: found.currency };
}

const isPlainColumn = ({ kind }: ColumnFacts) => kind === undefined || kind === "number";

/** "C2/B2" below a title with "%" is a share. */
const isQuotient = /^[^*]+\/[^*]+$/;

/** A column whose written numbers say nothing is what most of its formulas come to. */
function withFormulas(
  column: ColumnFacts,
  { title }: AskedColumn,
  cells: readonly Draft[],
  found: readonly (FoundKind | undefined)[],
): ColumnFacts {
  const isPlainNumber = ({ value, formula, filledBy }: Draft) =>
    typeof value === "number" && formula === undefined && filledBy === undefined;
  const others = cells.filter(isPlainNumber).length;
  const first = cells.find(({ formula }) => formula !== undefined)?.formula ?? "";
  if (others === 0 && title.includes("%") && isQuotient.test(first))
    return { ...column, kind: "percent" };
  const counts = new Map<ValueKind, FoundKind[]>();
  for (const one of found)
    if (one?.kind && one.kind !== "count" && one.kind !== "ratio")
      counts.set(one.kind, [...(counts.get(one.kind) ?? []), one]);
  // Sorting keeps the order of equals, so with as many of two kinds, the one met first from the
  // top wins.
  const [most] = [...counts].sort(([, one], [, other]) => other.length - one.length);
  const [kind, alike = []] = most ?? [];
  // Written numbers without a kind speak against any kind but money, and against that only if they
  // outnumber its formulas: 2 of them beside 3 prices are prices, too, but 4 are not.
  const areOthersLike = others === 0 || (kind === "money" && others <= alike.length);
  return kind && areOthersLike
    ? { ...column, kind, currency: column.currency ?? alike[0]?.currency }
    : column;
}

function columnLook(column: ColumnFacts, cells: readonly Draft[], language: string): NumberLook {
  const look = lookOf({
    kind: column.kind,
    language,
    currency: column.currency ?? usualCurrency(language),
    decimals: cells.reduce((most, { decimals = 0 }) => Math.max(most, decimals), 0),
    numbers: cells.map((cell) => digitsShown(cell, column.kind)),
  });
  return (column.kind === "money" ? lookOfPrices(look, cells.map(priceOf)) : undefined) ?? look;
}

/** A total of 4140.5625 is 4140.56, unless somebody wrote it so. */
function digitsShown(cell: Draft, kind: ValueKind | undefined): number {
  const value = Number(cell.value);
  const isPlain = kind === undefined || kind === "number";
  // Below 1, the digits stay, as rounding would take too much of a small number: 0.0625 would
  // become 0.06.
  return isPlain && !isWritten(cell) && Math.abs(value) >= 1 ? Number(value.toFixed(2)) : value;
}

/** Without a known look, the cell is of a kind of its own. */
function writtenCell(
  draft: Draft,
  { kind, currency }: OwnKind,
  knownLook: NumberLook | undefined,
  isLikeColumn: boolean,
  language: string,
): Cell {
  const { value, formula, filled, link } = draft;
  const money = currency ?? usualCurrency(language);
  const usual =
    knownLook ?? lookOf({ kind, numbers: [digitsShown(draft, kind)], currency: money, language });
  const isMoney = typeof value === "number" && kind === "money";
  // Prices are looked at cell by cell, even in a column that has a look. Otherwise a look is left
  // out where the column's holds, and for what is no number.
  const look =
    (isMoney ? lookOfPrices(usual, [priceOf(draft)]) : undefined) ??
    (isLikeColumn || typeof value !== "number" ? undefined : usual);
  return {
    value,
    ...(formula !== undefined && { formula }),
    ...(filled !== undefined && { filled }),
    ...(link !== undefined && { link }),
    ...(look !== undefined && { look }),
  };
}

function tellDailyPrices(
  formulas: readonly (readonly (FoundKind | undefined)[])[],
  leftOut: string[],
): void {
  const cells = formulas.flatMap((row, at) =>
    row.flatMap((found, column) => (found?.isDaily ? [addressOf(column, at)] : [])),
  );
  if (cells.length > 0)
    leftOut.push(
      `${firstOf(cells)}: money times hours is too little, as times are parts of a day. Multiply by 24, too.`,
    );
}

/**
 * Three cells from D2 on read as "D2 and 2 more".
 */
const firstOf = ([first, ...more]: readonly string[]) =>
  more.length > 0 ? `${first} and ${more.length} more` : first;

const difference = /(?<![A-Z$])\$?([A-Z]+)\$?(\d+)-\$?([A-Z]+)\$?(\d+)(?!\d)/i;

/** From 22:00 to 6:00, the end is the smaller number. */
function tellNightShifts(
  rows: Rows,
  isTime: (column: number, row: number) => boolean,
  leftOut: string[],
): void {
  const isTimeAt = (letters = "", row = "") => {
    // Letters are compared with the names of the columns in the first row, and 2 is taken off the
    // row because the titles are row 1 and the list starts at 0: "C5" is column 2, row 3.
    const column = rows[0]?.findIndex((_, at) => columnName(at) === letters.toUpperCase()) ?? -1;
    return isTime(column, Number(row) - 2);
  };
  const shifts = rows.flatMap((cells, row) =>
    cells.flatMap(({ value, formula, filledBy }, column) => {
      const [said, end, endRow, start, startRow] = difference.exec(formula ?? filledBy ?? "") ?? [];
      // Times are parts of a day: from 22:00 to 6:00 is 0.25 - 0.917 = -0.667, which MOD turns
      // into 0.333, or 8 hours. Shifts within a day are above zero and not mentioned.
      const isShift = typeof value === "number" && value < 0 && said !== undefined;
      return isShift && isTimeAt(end, endRow) && isTimeAt(start, startRow)
        ? [{ cell: addressOf(column, row), said }]
        : [];
    }),
  );
  const [first] = shifts;
  if (first)
    leftOut.push(
      `${firstOf(shifts.map(({ cell }) => cell))}: below zero. If the end is on the next day, write MOD(${first.said},1) instead of ${first.said}, in every row.`,
    );
}

/** Lists of figures have a name for each, and perhaps a remark. */
const MOST_BESIDE_FIGURES = 3;

/**
 * A list of figures with names, which reckon with each other: "Price", "Months", "Payment". Each
 * of its plain numbers is of its own kind.
 */
function holdsFigures(column: number, rows: Rows): boolean {
  // The first column has to hold a text in every row, as these are the names of the figures.
  if (column === 0 || !rows.every(([first]) => typeof first?.value === "string")) return false;
  // Matches a single cell of the same column, but no end of a range. In column B, "B2*B3" makes
  // the rows figures, while "SUM(B2:B9)" is just a total below a list.
  const ownCell = new RegExp(`(?<![:$A-Z\\d])\\$?${columnName(column)}\\$?\\d+(?![:\\d])`, "i");
  return rows.some((cells) => ownCell.test(cells[column]?.formula ?? ""));
}
