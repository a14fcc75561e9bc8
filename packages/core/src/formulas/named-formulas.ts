import { getOrMake } from "../get-or-make.ts";
import type { NamedFormula, SheetRef } from "../models/workbook.ts";
import {
  type CellPlace,
  type FormulaNode,
  type FormulaRange,
  FormulaTrouble,
} from "./formula-tree.ts";
import { PartEnd } from "./long-ways.ts";
import { isSameSheet } from "./sheet-names.ts";
import { cellError, Failed } from "./values.ts";

export class NamedFormulas {
  readonly #sheets: readonly SheetRef[];
  /** By their names in capitals: formulas ask for many, and workbooks may have thousands. */
  readonly #formulas = new Map<string, NamedFormula[]>();

  constructor(names: readonly NamedFormula[], sheets: readonly SheetRef[]) {
    this.#sheets = sheets;
    for (const named of names) {
      getOrMake(this.#formulas, named.name.toUpperCase(), () => []).push(named);
    }
  }

  /** Names of a single sheet count more there than those of all sheets: "Sheet 2!RATE". */
  find(wanted: string, askingSheet: string): string | undefined {
    const end = wanted.lastIndexOf("!");
    const same = this.#formulas.get(wanted.slice(end + 1)) ?? [];
    const own = end < 0 ? askingSheet : wanted.slice(0, end);
    const sheet = this.#sheets.findIndex(({ name }) => isSameSheet(name, own));
    const found =
      same.find((one) => one.sheet === sheet) ?? same.find((one) => one.sheet === undefined);
    return found?.formula;
  }

  /** All sheets from the first to the last that a range names. */
  sheetsOf(sheet: string): readonly string[] {
    const ends = sheet.split(":");
    if (ends.length < 2) return ends;
    const places = ends.map((end) => this.#sheets.findIndex(({ name }) => isSameSheet(name, end)));
    if (places.includes(-1)) throw new Failed(cellError("#REF!"));
    const among = this.#sheets.slice(Math.min(...places), Math.max(...places) + 1);
    return among.map(({ name }) => name);
  }

  hasSheet(name: string): boolean {
    return this.#sheets.some((sheet) => isSameSheet(sheet.name, name));
  }
}

/** Takes a formula apart, as it reads in A1 or, once moved there, at a place. */
type ReadNamed = (formula: string, place?: CellPlace) => FormulaNode;

interface NamedTree {
  readonly formula: string;
  readonly tree: FormulaNode;
  readonly isSameEverywhere: boolean;
}

/** What the names of a workbook come to on one sheet. Their cells may move along with who asks. */
export class NamesOnSheet {
  readonly #names: NamedFormulas;
  readonly #sheet: string;
  readonly #read: ReadNamed;
  readonly #trees = new Map<string, NamedTree>();
  /** Those whose results are being computed, also for cells that others lead to. */
  readonly #asked = new Set<string>();

  constructor(names: NamedFormulas, sheet: string, read: ReadNamed) {
    this.#names = names;
    this.#sheet = sheet;
    this.#read = read;
  }

  /** Reckons with the formula that has the name, unless that is being done already. */
  with<Found>(name: string, place: CellPlace, reckon: (tree: FormulaNode) => Found): Found {
    const tree = this.#treeAt(name, place);
    if (this.#asked.has(name)) throw new FormulaTrouble(`${name} refers to itself`);
    this.#asked.add(name);
    let waits = false;
    try {
      return reckon(tree);
    } catch (error) {
      waits = error instanceof PartEnd;
      if (error instanceof PartEnd) error.steps.push({ release: () => this.#asked.delete(name) });
      throw error;
    } finally {
      if (!waits) this.#asked.delete(name);
    }
  }

  /** Undefined for a name that stands for anything else, or for nothing. */
  rangeNamed(name: string, place: CellPlace): FormulaRange | undefined {
    const followed = new Set<string>();
    try {
      let tree = this.#treeAt(name, place);
      while (tree.kind === "name" && !followed.has(tree.name)) {
        followed.add(tree.name);
        tree = this.#treeAt(tree.name, place);
      }
      return tree.kind === "range" ? tree : undefined;
    } catch (trouble) {
      if (trouble instanceof FormulaTrouble) return undefined;
      throw trouble;
    }
  }

  /** As it is written for A1. */
  treeOf(name: string): FormulaNode {
    return this.#known(name).tree;
  }

  #treeAt(name: string, place: CellPlace): FormulaNode {
    const { formula, tree, isSameEverywhere } = this.#known(name);
    return isSameEverywhere ? tree : this.#read(formula, place);
  }

  #known(name: string): NamedTree {
    return getOrMake(this.#trees, name, () => {
      const formula = this.#names.find(name, this.#sheet);
      if (formula === undefined) throw new FormulaTrouble(`${name} is no name`);
      const tree = this.#read(formula);
      // A row of a table may be the one that asks.
      return { formula, tree, isSameEverywhere: !formula.includes("[") && isFixed(tree) };
    });
  }
}

/** It comes to the same wherever it is used, as far as can be told without other names. */
function isFixed(tree: FormulaNode): boolean {
  const parts = new Set([tree]);
  for (const part of parts) {
    if (part.kind === "name") return false;
    if (part.kind === "operation") parts.add(part.left).add(part.right);
    if (part.kind === "range") {
      const corners = [part.from, part.to];
      if (!corners.every((corner) => corner.isRowFixed && corner.isColumnFixed)) return false;
    }
    if (part.kind === "call") {
      if (part.given.length === 0 && /^(?:ROW|COLUMN)$/.test(part.name)) return false;
      for (const given of part.given) if (given) parts.add(given);
    }
  }
  return true;
}
