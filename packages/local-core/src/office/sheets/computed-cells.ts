// The results of a sheet's formulas. Some fill the cells beside and below them, with which
// others reckon in turn: the sheet is computed until nothing changes any more.

import { Calculation, type FormulaCell } from "@orvane/core/formulas/calculation";
import {
  type CellPlace,
  FormulaTrouble,
  LAST_COLUMN,
  LAST_ROW,
} from "@orvane/core/formulas/formula-tree";
import { type Grid, isError } from "@orvane/core/formulas/values";
import { addressOf, type Draft } from "./asked-cells.ts";
import { outsideTexts } from "./formulas/stored-formula.ts";
import { Troubles } from "./troubles.ts";

/**
 * The first row here is row 2 of the sheet, as the titles stand in row 1.
 */
type Drafts = readonly (readonly Draft[])[];

/** Each time, those formulas are right that hang on one more of the others. */
const MOST_ROUNDS = 8;
/**
 * Counted without the formula's own cell.
 */
const MOST_FILLED = 100_000;

/**
 * Each round lays what the last one filled over the rows, computes that sheet, and gathers anew
 * what its formulas fill. When two rounds fill the same, the results stand. The time is passed on,
 * so that a second run reckons with the same moment. Messages are added to leftOut.
 */
export function withResults(
  titles: readonly string[],
  rows: Drafts,
  leftOut: string[],
  now = Date.now(),
  endless: ReadonlySet<string> = new Set(),
): Drafts {
  let filling = new Filling(rows, endless);
  for (let round = 1; ; round += 1) {
    const drafts = filling.drafts;
    const sheet = new ComputedSheet(titles, drafts, now);
    // Begun afresh from the asked rows, so cells that a formula no longer fills disappear.
    const next = new Filling(rows, endless);
    // Rows are walked from the top and cells from the left: where two results want the same cell,
    // the earlier formula gets it.
    for (const place of placesOfFormulas(rows)) {
      const grid = sheet.gridAt(place);
      if (grid) next.add(place, grid);
    }
    if (next.isLike(filling)) return finished(drafts, sheet, next, leftOut);
    if (round === MOST_ROUNDS) {
      // Formulas that still grow after the last round are marked as endless and everything is
      // computed again without their filling. This happens once at most, as the second run has a
      // set that isn't empty.
      const growing = next.endlessSince(filling);
      if (endless.size === 0 && growing.size > 0)
        return withResults(titles, rows, leftOut, now, growing);
      leftOut.push("Formulas that fill several cells hang on each other: some results are old.");
      // The drafts were made from this filling and not from the next one, so ranges and values
      // agree.
      return finished(drafts, sheet, filling, leftOut);
    }
    filling = next;
  }
}

function* placesOfFormulas(rows: Drafts): Generator<CellPlace> {
  // Places count from 1 and include the row of titles: the first cell of the first row is column
  // 1, row 2, which is A2.
  for (const [row, cells] of rows.entries())
    for (const [column, { formula }] of cells.entries())
      if (formula !== undefined) yield { column: column + 1, row: row + 2 };
}

/** "A:A" and "A2:A1048576" reach as far down as a sheet can. */
const reachesDown = new RegExp(`[A-Z\\d]:\\$?[A-Z]{1,3}(?:\\$?${LAST_ROW})?(?![$\\w(])`, "i");

/**
 * The space keeps column 1, row 12 apart from column 11, row 2.
 */
const keyOf = ({ column, row }: CellPlace) => `${column} ${row}`;
const nameOf = ({ column, row }: CellPlace) => addressOf(column - 1, row - 2);

/**
 * A grid of three rows and two columns at D2 gives "D2:E4".
 */
function rangeOf(place: CellPlace, grid: Grid): string {
  const last = {
    column: place.column + (grid[0]?.length ?? 1) - 1,
    row: place.row + grid.length - 1,
  };
  return `${nameOf(place)}:${nameOf(last)}`;
}

/** What formulas fill beside their own cells. */
class Filling {
  readonly #rows: Drafts;
  readonly #endless: ReadonlySet<string>;
  readonly #values = new Map<string, { readonly place: CellPlace; readonly draft: Draft }>();
  readonly #ranges = new Map<string, string>();
  /** Why some have no room. */
  readonly troubles = new Map<string, string>();

  /** The results of endless formulas reach beyond the last row that a sheet can have. */
  constructor(rows: Drafts, endless: ReadonlySet<string>) {
    this.#rows = rows;
    this.#endless = endless;
  }

  /**
   * A result is filled in whole or not at all. Without room, the reason is kept and no range is
   * noted, so the formula shows its first value.
   */
  add(place: CellPlace, grid: Grid): void {
    const range = rangeOf(place, grid);
    const filledBy = this.#formulaAt(place);
    const others = grid.flatMap((values, down) =>
      values.map((value, along) => ({
        place: { column: place.column + along, row: place.row + down },
        draft: { value, filledBy },
      })),
    );
    // The first is the formula's own cell, which must keep its formula; its value is set in
    // finished.
    others.shift();
    const last = others.at(-1)?.place ?? place;
    const isTooLarge =
      this.#endless.has(keyOf(place)) ||
      others.length > MOST_FILLED ||
      last.row > LAST_ROW ||
      last.column > LAST_COLUMN;
    if (isTooLarge || others.some((other) => !this.#isFree(other.place))) {
      const reason = isTooLarge ? "is too large" : `needs ${range}, where other cells stand`;
      this.troubles.set(keyOf(place), `only the first value is shown, as the result ${reason}`);
      return;
    }
    this.#ranges.set(keyOf(place), range);
    for (const other of others) this.#values.set(keyOf(other.place), other);
  }

  #formulaAt({ column, row }: CellPlace): string {
    return this.#rows[row - 2]?.[column - 1]?.formula ?? "";
  }

  /**
   * Null, "" and places beyond the asked rows are free, unless an earlier formula has filled them
   * in this round.
   */
  #isFree(place: CellPlace): boolean {
    const cell = this.#rows[place.row - 2]?.[place.column - 1];
    const isEmpty = cell?.formula === undefined && (cell?.value ?? "") === "";
    return isEmpty && !this.#values.has(keyOf(place));
  }

  rangeAt(place: CellPlace): string | undefined {
    return this.#ranges.get(keyOf(place));
  }

  /**
   * "SORT(A:A)" has as many rows as the sheet, which it makes longer when it begins below the
   * first one: it still grows when others have settled.
   */
  endlessSince(before: Filling): ReadonlySet<string> {
    // Both are needed: a range that changed since the round before, and a reference that runs to
    // the end of the sheet.
    const growing = [...placesOfFormulas(this.#rows)].filter((place) => {
      const hasGrown = this.rangeAt(place) !== before.rangeAt(place);
      return hasGrown && reachesDown.test(this.#formulaAt(place));
    });
    return new Set(growing.map(keyOf));
  }

  /**
   * The order counts too, which works because both fillings were gathered in the same order of
   * formulas.
   */
  isLike(other: Filling): boolean {
    return JSON.stringify([...this.#values]) === JSON.stringify([...other.#values]);
  }

  /** The rows with all that is filled. "D2#" names what the formula in D2 fills. */
  get drafts(): Drafts {
    // The arrays of rows are new, so the lengthening below leaves the asked rows as they were.
    const rows = this.#rows.map((cells) =>
      cells.map((cell) =>
        cell.formula?.includes("#") ? { ...cell, formula: this.#withRanges(cell.formula) } : cell,
      ),
    );
    for (const { place, draft } of this.#values.values()) {
      // Rows and cells that nobody asked for are added up to the filled place, with null in the
      // gaps.
      while (rows.length < place.row - 1) rows.push([]);
      const cells = rows[place.row - 2]!;
      while (cells.length < place.column) cells.push({ value: null });
      cells[place.column - 1] = draft;
    }
    return rows;
  }

  #withRanges(formula: string): string {
    return outsideTexts(formula, (part) =>
      part.replace(/\$?([A-Z]{1,3})\$?(\d{1,7})#/gi, (_all, letters: string, row: string) => {
        const name = `${letters.toUpperCase()}${row}`;
        // The colon keeps D2 from finding the range of D20. A formula that fills nothing yet
        // leaves the plain "D2".
        return [...this.#ranges.values()].find((one) => one.startsWith(`${name}:`)) ?? name;
      }),
    );
  }
}

class ComputedSheet {
  readonly #sheet: Calculation;
  #isTurned = false;

  constructor(titles: readonly string[], rows: Drafts, now: number) {
    // An empty text is handed over as null, so that it counts as an empty cell in formulas.
    const cellOf = ({ value, formula }: Draft): FormulaCell =>
      formula === undefined ? (value === "" ? null : value) : { formula };
    this.#sheet = new Calculation([titles, ...rows.map((cells) => cells.map(cellOf))], now);
  }

  /** Throws a FormulaTrouble or a range error that says why it isn't known. */
  valueAt(place: CellPlace) {
    try {
      return this.#sheet.valueAt(place);
    } catch (error) {
      if (!(error instanceof RangeError) || this.#isTurned) throw error;
      this.#isTurned = true;
      this.#sheet.computeUpwards();
      return this.#sheet.valueAt(place);
    }
  }

  /**
   * The value is asked for first to get that second attempt. A trouble is passed over here, since
   * finished meets it again and tells it.
   */
  gridAt(place: CellPlace): Grid | undefined {
    try {
      this.valueAt(place);
    } catch (error) {
      if (!isTrouble(error)) throw error;
    }
    return this.#sheet.gridAt(place);
  }

  needsArraysAt(place: CellPlace): boolean {
    return this.#sheet.needsArraysAt(place);
  }
}

const isTrouble = (error: unknown): error is Error =>
  error instanceof FormulaTrouble || error instanceof RangeError;

/**
 * Puts values beside the formulas and gathers what went wrong. A formula without a result keeps
 * its cell as it was, and the other cells go on.
 */
function finished(
  drafts: Drafts,
  sheet: ComputedSheet,
  filling: Filling,
  leftOut: string[],
): Drafts {
  const troubles = new Troubles();
  const results = drafts.map((cells, row) =>
    cells.map((cell, column): Draft => {
      if (cell.formula === undefined) return cell;
      const place = { column: column + 1, row: row + 2 };
      const name = nameOf(place);
      try {
        const value = sheet.valueAt(place);
        // An error value is still a result: it is reported and stays in the cell.
        if (isError(value)) troubles.add(value.error, name);
        const trouble = filling.troubles.get(keyOf(place));
        if (trouble !== undefined) troubles.add(trouble, name);
        const needsArrays = trouble !== undefined || sheet.needsArraysAt(place);
        // The filled range if there is one. A formula that needs arrays but fills nothing else
        // names its own cell, as in "D2".
        const filled = filling.rangeAt(place) ?? (needsArrays ? name : undefined);
        return { ...cell, value, ...(filled !== undefined && { filled }) };
      } catch (error) {
        if (!isTrouble(error)) throw error;
        const reason = error instanceof FormulaTrouble ? error.message : "it leads too far";
        troubles.add(`no result here, as ${reason}`, name);
        return cell;
      }
    }),
  );
  leftOut.push(...troubles.told);
  return results;
}
