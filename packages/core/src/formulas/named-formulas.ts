import type { NamedFormula, SheetRef } from "../models/workbook.ts";
import { type FormulaNode, type FormulaRange, FormulaTrouble } from "./formula-tree.ts";
import { isSameSheet } from "./sheet-names.ts";
import type { Result } from "./values.ts";

export class NamedFormulas {
  readonly #sheets: readonly SheetRef[];
  /** By their names in capitals: formulas ask for many, and workbooks may have thousands. */
  readonly #formulas = new Map<string, NamedFormula[]>();

  constructor(names: readonly NamedFormula[], sheets: readonly SheetRef[]) {
    this.#sheets = sheets;
    for (const named of names) {
      const name = named.name.toUpperCase();
      const same = this.#formulas.get(name);
      if (same) same.push(named);
      else this.#formulas.set(name, [named]);
    }
  }

  /** Names of a single sheet count more there than those of all sheets. */
  find(wanted: string, sheetName: string): string | undefined {
    const same = this.#formulas.get(wanted) ?? [];
    const sheet = this.#sheets.findIndex(({ name }) => isSameSheet(name, sheetName));
    const found =
      same.find((one) => one.sheet === sheet) ?? same.find((one) => one.sheet === undefined);
    return found?.formula;
  }
}

/**
 * What the names of a workbook come to on one sheet. A name whose cells move along with the
 * formula that uses it isn't understood.
 */
export class NamesOnSheet {
  readonly #names: NamedFormulas;
  readonly #sheet: string;
  readonly #read: (formula: string) => FormulaNode;
  readonly #trees = new Map<string, FormulaNode>();
  /** Those whose results are being computed, also for cells that others lead to. */
  readonly #asked = new Set<string>();

  constructor(names: NamedFormulas, sheet: string, read: (formula: string) => FormulaNode) {
    this.#names = names;
    this.#sheet = sheet;
    this.#read = read;
  }

  resultOf(name: string, reckon: (tree: FormulaNode) => Result): Result {
    const tree = this.#treeOf(name);
    if (this.#asked.has(name)) throw new FormulaTrouble(`${name} refers to itself`);
    this.#asked.add(name);
    try {
      return reckon(tree);
    } finally {
      this.#asked.delete(name);
    }
  }

  /** Undefined for a name that stands for anything else, or for nothing. */
  rangeNamed(name: string): FormulaRange | undefined {
    const followed = new Set<string>();
    try {
      let tree = this.#treeOf(name);
      while (tree.kind === "name" && !followed.has(tree.name)) {
        followed.add(tree.name);
        tree = this.#treeOf(tree.name);
      }
      return tree.kind === "range" ? tree : undefined;
    } catch (trouble) {
      if (trouble instanceof FormulaTrouble) return undefined;
      throw trouble;
    }
  }

  #treeOf(name: string): FormulaNode {
    const known = this.#trees.get(name);
    if (known) return known;
    const formula = this.#names.find(name, this.#sheet);
    if (formula === undefined) throw new FormulaTrouble(`${name} is no name`);
    const tree = this.#read(formula);
    if (!isFixed(tree)) throw new FormulaTrouble(`${name} is not the same everywhere`);
    this.#trees.set(name, tree);
    return tree;
  }
}

/** It names the same cells wherever it is used. */
function isFixed(node: FormulaNode): boolean {
  switch (node.kind) {
    case "range":
      return [node.from, node.to].every((corner) => corner.isRowFixed && corner.isColumnFixed);
    case "operation":
      return isFixed(node.left) && isFixed(node.right);
    case "call": {
      const asksOwnPlace = node.given.length === 0 && /^(?:ROW|COLUMN)$/.test(node.name);
      return !asksOwnPlace && node.given.every((part) => part === null || isFixed(part));
    }
    default:
      return true;
  }
}
