// Formulas that rules ask of cells, computed on the values that the sheet was saved with.
// Only cells in sight ask, but a formula may count a whole column for each of them: what
// doesn't hang on the row or the column of the asking cell is computed once for all.

import { evaluate, valueOfFormula } from "@orvane/core/formulas/evaluation";
import {
  type CellPlace,
  type FormulaNode,
  type FormulaRange,
  FormulaTrouble,
  movedRange,
  readFormula,
} from "@orvane/core/formulas/formula-tree";
import { NamesOnSheet } from "@orvane/core/formulas/named-formulas";
import { rangeOf } from "@orvane/core/formulas/place-functions";
import { isSameSheet, sheetKey } from "@orvane/core/formulas/sheet-names";
import {
  cellError,
  Failed,
  isGrid,
  type Reckoner,
  type Result,
  type TotalledRows,
  type Value,
} from "@orvane/core/formulas/values";
import type { Worksheet } from "@orvane/core/models/workbook";
import type { CellBook } from "./cell-book.ts";
import { MOST_CELLS, remember, SheetValues } from "./sheet-values.ts";

/** Undefined where it isn't understood. */
export type SheetFormula = (place: CellPlace) => Value | undefined;

const MOST_REMEMBERED = 10_000;

export class SheetFormulas {
  readonly worksheet: Worksheet;
  readonly cells: CellBook;
  readonly #patience = new Patience();
  /** Those for which there was no time: whoever got one has to ask again. */
  skippedAnswers = 0;
  /** The values of each sheet, by the key of its name. */
  readonly #sheets: ReadonlyMap<string, SheetValues>;

  constructor(worksheet: Worksheet, cells: CellBook) {
    this.worksheet = worksheet;
    this.cells = cells;
    const others = (worksheet.borrowed ?? []).map(({ sheet, rows }) => ({ name: sheet, rows }));
    this.#sheets = new Map(
      [...others, worksheet].map((sheet) => [sheetKey(sheet.name), new SheetValues(sheet, cells)]),
    );
  }

  grantTime(ms: number): void {
    this.#patience.grant(ms);
  }

  /** The formula reads as it is written for the cell at `origin`. */
  open(formula: string, origin: CellPlace): SheetFormula {
    let tree: FormulaNode;
    try {
      tree = treeOf(formula);
    } catch (trouble) {
      if (isNotUnderstood(trouble)) return () => undefined;
      throw trouble;
    }
    if (tree.kind === "value") {
      const { value } = tree;
      return () => value;
    }
    const asked = new AskedFormula(this, origin);
    let isUnknown = false;
    let triesLeft = MOST_TRIES;
    return (place) => {
      if (isUnknown) return undefined;
      if (this.#patience.isOver) {
        this.skippedAnswers += 1;
        return undefined;
      }
      const start = performance.now();
      try {
        return asked.valueAt(place, tree);
      } catch (trouble) {
        if (!isNotUnderstood(trouble)) throw trouble;
        if (trouble instanceof LateAnswer) triesLeft -= 1;
        isUnknown = !(trouble instanceof LateAnswer) || triesLeft === 0;
        if (!isUnknown) this.skippedAnswers += 1;
        return undefined;
      } finally {
        this.#patience.spend(performance.now() - start);
      }
    };
  }

  /**
   * The values of a range, or of one that is found out, row by row, as a cell asks for them. The
   * list is empty where the formula isn't understood.
   */
  valuesIn(formula: string, place: CellPlace, withHidden: boolean): readonly Value[] {
    try {
      const range = new AskedFormula(this, place).rangeFor(treeOf(formula));
      return this.valuesOf(range).listed(range, withHidden);
    } catch (trouble) {
      if (isNotUnderstood(trouble) || trouble instanceof Failed) return [];
      throw trouble;
    }
  }

  valuesOf({ sheet = this.worksheet.name }: FormulaRange): SheetValues {
    const values = this.#sheets.get(sheetKey(sheet));
    if (!values) throw new FormulaTrouble("the cells of that sheet are not at hand");
    return values;
  }
}

function treeOf(formula: string, place?: CellPlace): FormulaNode {
  return readFormula(formula.replace(/^=/, ""), { isInWorkbook: true, place });
}

/** Deeply nested formulas overflow the stack, which is a range error. */
function isNotUnderstood(trouble: unknown): boolean {
  return trouble instanceof FormulaTrouble || trouble instanceof RangeError;
}

/**
 * Formulas may take half of the time that passes, and so much at once: the page waits. Counted
 * steps don't tell how long that is, as some take a hundred times as long as others.
 */
const MOST_MS = 150;

class Patience {
  #left = MOST_MS;
  #since = performance.now();

  get isOver(): boolean {
    if (this.#left <= 0) this.#refill();
    return this.#left <= 0;
  }

  /** The formulas have this time until it is spent. */
  grant(ms: number): void {
    this.#left = Math.max(this.#left, ms);
  }

  spend(ms: number): void {
    this.#refill();
    this.#left -= ms;
  }

  #refill(): void {
    const now = performance.now();
    const refilled = Math.min(MOST_MS, this.#left + (now - this.#since) / 2);
    this.#left = Math.max(this.#left, refilled);
    this.#since = now;
  }
}

/** A formula that takes longer for a single cell is ended. */
const MOST_MS_OF_ONE = 500;
/** One that was ended so often is given up: a busy computer alone isn't slow each time. */
const MOST_TRIES = 3;

class LateAnswer extends FormulaTrouble {}

/** The clock is looked at now and then: that costs more than most steps. */
const STEPS_BETWEEN_LOOKS = 50_000;
/** Finding a name and taking its formula apart costs as much as reading so many cells. */
const STEPS_OF_NAME = 10_000;

/** What a part of a formula depends on. */
interface Reach {
  /** It reads more than a few cells. */
  readonly isFar: boolean;
  readonly hangsOnRow: boolean;
  readonly hangsOnColumn: boolean;
}

class AskedFormula implements Reckoner {
  readonly #sheet: SheetFormulas;
  readonly #origin: CellPlace;
  readonly #reaches = new WeakMap<FormulaNode, Reach>();
  readonly #results = new WeakMap<FormulaNode, Map<string, Result | Failed>>();
  readonly #names: NamesOnSheet;
  #steps = 0;
  #nextLook = 0;
  #start = 0;
  place: CellPlace;

  constructor(sheet: SheetFormulas, origin: CellPlace) {
    this.#sheet = sheet;
    this.#origin = origin;
    this.place = origin;
    const { cells, worksheet } = sheet;
    this.#names = new NamesOnSheet(cells.names, worksheet.name, (formula, moved) => {
      this.spend(STEPS_OF_NAME);
      return treeOf(formula, moved);
    });
  }

  valueAt(place: CellPlace, tree: FormulaNode): Value {
    this.place = place;
    this.#begin();
    return valueOfFormula(tree, this);
  }

  /** As the first cell asks for it. */
  rangeFor(tree: FormulaNode): FormulaRange {
    this.#begin();
    return rangeOf(tree, this);
  }

  #begin(): void {
    this.#steps = 0;
    this.#nextLook = STEPS_BETWEEN_LOOKS;
    this.#start = performance.now();
  }

  resultOf(node: FormulaNode): Result {
    this.spend(1);
    const { isFar, hangsOnRow, hangsOnColumn } = this.#reachOf(node);
    if (!isFar || node.kind === "range") return evaluate(node, this);
    const { row, column } = this.place;
    const key = `${hangsOnRow ? row : ""} ${hangsOnColumn ? column : ""}`;
    const results = this.#results.get(node) ?? new Map<string, Result | Failed>();
    this.#results.set(node, results);
    const known = results.get(key) ?? this.#tried(node);
    // Ranges that a part comes to would fill the memory.
    if (known instanceof Failed || !isGrid(known)) remember(results, key, known, MOST_REMEMBERED);
    if (known instanceof Failed) throw known;
    return known;
  }

  get usesDate1904(): boolean {
    return this.#sheet.cells.usesDate1904;
  }

  get now(): number {
    return Date.now();
  }

  rangeAt(range: FormulaRange): FormulaRange {
    const { row, column } = this.place;
    return movedRange(range, column - this.#origin.column, row - this.#origin.row);
  }

  /** Of other sheets, only the cells that formulas name are at hand. */
  hasAllCellsOf(name: string): boolean {
    const { cells, worksheet } = this.#sheet;
    if (!cells.names.hasSheet(name)) throw new Failed(cellError("#REF!"));
    return isSameSheet(name, worksheet.name);
  }

  hasFormulaIn(range: FormulaRange): boolean {
    return this.#sheet.valuesOf(range).hasFormulaAt(range.from);
  }

  cellsOf(range: FormulaRange): Result {
    const own = this.rangeAt(range);
    return this.#sheet.valuesOf(own).cellsOf(own, (steps) => this.spend(steps));
  }

  cellsToTotal(range: FormulaRange, rows: TotalledRows, withTotals: boolean): Result {
    const own = this.rangeAt(range);
    const spend = (steps: number) => this.spend(steps);
    return this.#sheet.valuesOf(own).totalled(own, rows, withTotals, spend);
  }

  named<Found>(name: string, reckon: (tree: FormulaNode) => Found): Found {
    return this.#names.with(name, this.place, reckon);
  }

  spend(steps: number): void {
    this.#steps += steps;
    if (this.#steps < this.#nextLook) return;
    this.#nextLook = this.#steps + STEPS_BETWEEN_LOOKS;
    if (this.#steps > MOST_CELLS) throw new FormulaTrouble("it takes too many steps");
    if (performance.now() - this.#start > MOST_MS_OF_ONE) throw new LateAnswer("it takes too long");
  }

  #tried(node: FormulaNode): Result | Failed {
    try {
      return evaluate(node, this);
    } catch (failure) {
      if (failure instanceof Failed) return failure;
      throw failure;
    }
  }

  #reachOf(node: FormulaNode): Reach {
    const known = this.#reaches.get(node);
    if (known) return known;
    // Names may lead back to themselves.
    this.#reaches.set(node, nearby);
    const meaning = this.#meaningOf(node);
    const reach =
      meaning === node
        ? reachOf(node, (part) => this.#reachOf(part))
        : { ...this.#reachOf(meaning), isFar: true };
    this.#reaches.set(node, reach);
    return reach;
  }

  /** What a name stands for may hang on who asks. */
  #meaningOf(node: FormulaNode): FormulaNode {
    if (node.kind !== "name") return node;
    try {
      return this.#names.treeOf(node.name);
    } catch (trouble) {
      if (trouble instanceof FormulaTrouble && !(trouble instanceof LateAnswer)) return node;
      throw trouble;
    }
  }
}

const nearby: Reach = { isFar: false, hangsOnRow: false, hangsOnColumn: false };

function reachOf(node: FormulaNode, partReach: (node: FormulaNode) => Reach): Reach {
  switch (node.kind) {
    case "value":
    case "list":
    case "name":
      return nearby;
    case "range": {
      const { from, to } = node;
      return {
        isFar: from.row !== to.row || from.column !== to.column,
        hangsOnRow: !from.isRowFixed || !to.isRowFixed,
        hangsOnColumn: !from.isColumnFixed || !to.isColumnFixed,
      };
    }
    case "operation":
      return together([partReach(node.left), partReach(node.right)]);
    case "call": {
      const given = node.given.filter((part) => part !== null);
      const asksOwnPlace = given.length === 0;
      return together([
        ...given.map(partReach),
        {
          isFar: false,
          hangsOnRow: asksOwnPlace && node.name === "ROW",
          hangsOnColumn: asksOwnPlace && node.name === "COLUMN",
        },
      ]);
    }
  }
}

function together(reaches: readonly Reach[]): Reach {
  return {
    isFar: reaches.some(({ isFar }) => isFar),
    hangsOnRow: reaches.some(({ hangsOnRow }) => hangsOnRow),
    hangsOnColumn: reaches.some(({ hangsOnColumn }) => hangsOnColumn),
  };
}
