// Computes the formulas of a sheet, so that those who only show it have the results, too.

import { type CellPlace, type FormulaNode, FormulaTrouble, readFormula } from "./formula-tree.ts";
import { functions } from "./functions.ts";
import {
  cellError,
  compareValues,
  Failed,
  isError,
  isGrid,
  numberFrom,
  type Reckoner,
  type Result,
  textFrom,
  type Value,
} from "./values.ts";

export type FormulaCell = Value | { readonly formula: string };

/**
 * A cell is computed when it is first asked for, and its result is kept, so the rows must not
 * change afterwards. The methods call each other in a circle: a formula's tree leads to ranges,
 * these to further cells, and those to their own formulas.
 */
export class Calculation implements Reckoner {
  readonly #rows: readonly (readonly FormulaCell[])[];
  readonly #width: number;
  /**
   * Holds troubles as well as values, so that a formula without a result isn't tried again for
   * every cell that needs it.
   */
  readonly #results = new Map<string, Value | FormulaTrouble>();

  /** All cells from A1 on. */
  constructor(rows: readonly (readonly FormulaCell[])[]) {
    this.#rows = rows;
    this.#width = rows.reduce((width, { length }) => Math.max(width, length), 0);
  }

  /** Throws a FormulaTrouble that says why it can't be known. */
  valueAt({ column, row }: CellPlace): Value {
    const cell = this.#rows[row - 1]?.[column - 1] ?? null;
    // Errors are objects, too, so they have to be told from formulas before the text of one is
    // read.
    if (typeof cell !== "object" || cell === null || isError(cell)) return cell;
    // The space keeps places apart: without it, column 1, row 11 and column 11, row 1 would both
    // be "111".
    const key = `${column} ${row}`;
    const known = this.#results.get(key);
    if (known instanceof FormulaTrouble) throw known;
    if (known !== undefined) return known;
    // This is what it finds on its way when it comes back here.
    this.#results.set(key, new FormulaTrouble("it refers to itself"));
    try {
      const value = this.#compute(readFormula(cell.formula));
      this.#results.set(key, value);
      return value;
    } catch (error) {
      // The stored trouble replaces the mark from above. After any other failure, such as a stack
      // that ran full, the mark has to go, or the cell would seem to refer to itself when asked
      // for again.
      if (error instanceof FormulaTrouble) this.#results.set(key, error);
      else this.#results.delete(key);
      throw error;
    }
  }

  /**
   * Begins at the end: where each cell needs the one below it, a long column would lead too
   * far from its top.
   */
  computeUpwards(): void {
    for (let row = this.#rows.length; row > 0; row--)
      for (let column = 1; column <= this.#width; column++)
        try {
          this.valueAt({ column, row });
        } catch (error) {
          // A RangeError comes from nesting too deep. Such a cell stays without a stored result,
          // and the others are still computed.
          if (!(error instanceof FormulaTrouble || error instanceof RangeError)) throw error;
        }
  }

  #compute(tree: FormulaNode): Value {
    try {
      const result = this.resultOf(tree);
      // A cell shows one value, so of a grid its top left one is taken. A formula that leads to an
      // empty cell gives 0, and a number that overflows, as in "10^400", gives #NUM!.
      const value = isGrid(result) ? (result[0]?.[0] ?? null) : result;
      const isBroken = typeof value === "number" && !Number.isFinite(value);
      return isBroken ? cellError("#NUM!") : (value ?? 0);
    } catch (error) {
      // A failed computation is a result that other cells can read. A FormulaTrouble is none and
      // goes on to whoever asked.
      if (error instanceof Failed) return error.value;
      throw error;
    }
  }

  /**
   * Both sides of an operation are computed before it, but a function gets its arguments as trees
   * and asks for them through this method. So "IF(B2>1,"many",1/0)" can leave the division alone.
   */
  resultOf(node: FormulaNode): Result {
    switch (node.kind) {
      case "value":
        return node.value;
      case "range":
        return this.#range(node.from, node.to);
      case "operation":
        return operate(node.sign, this.resultOf(node.left), this.resultOf(node.right));
      case "call": {
        const call = Object.hasOwn(functions, node.name) ? functions[node.name] : undefined;
        if (!call)
          throw new FormulaTrouble(
            `${node.name} is not known here (functions have their English names)`,
          );
        return call(node.given, this);
      }
    }
  }

  /** What lies beyond the last cell is empty, however far a range reaches. */
  #range(from: CellPlace, to: CellPlace): Result {
    // A single cell is a plain value and no grid of one, so that "A2*2" stays a plain operation.
    if (from.column === to.column && from.row === to.row) return this.valueAt(from);
    const rows: Value[][] = [];
    // A whole column reaches to row 1,048,576, but the loop ends with the last row that the sheet
    // has.
    for (let row = from.row; row <= Math.min(to.row, this.#rows.length); row++) {
      const cells: Value[] = [];
      for (let column = from.column; column <= Math.min(to.column, this.#width); column++)
        cells.push(this.valueAt({ column, row }));
      rows.push(cells);
    }
    return rows;
  }
}

/** With a range on a side, each of its cells for itself. */
function operate(sign: string, left: Result, right: Result): Result {
  if (!isGrid(left) && !isGrid(right)) return operateOnce(sign, left, right);
  const rows = Math.max(isGrid(left) ? left.length : 1, isGrid(right) ? right.length : 1);
  const at = (result: Result, row: number, column: number): Value => {
    if (!isGrid(result)) return result;
    // A single row or column is repeated along the other side. Where sizes differ otherwise, the
    // places that one side lacks count as empty.
    const cells = result.length === 1 ? result[0] : result[row];
    return cells?.[cells.length === 1 ? 0 : column] ?? null;
  };
  const widthOf = (result: Result) => (isGrid(result) ? (result[0]?.length ?? 1) : 1);
  const columns = Math.max(widthOf(left), widthOf(right));
  return Array.from({ length: rows }, (_row, row) =>
    Array.from({ length: columns }, (_column, column) => {
      // A failure stays in its own place of the grid, so that the other cells keep their results.
      try {
        return operateOnce(sign, at(left, row, column), at(right, row, column));
      } catch (error) {
        if (error instanceof Failed) return error.value;
        throw error;
      }
    }),
  );
}

function operateOnce(sign: string, left: Value, right: Value): Value {
  switch (sign) {
    case "&":
      return textFrom(left) + textFrom(right);
    case "=":
      return compareValues(left, right) === 0;
    case "<>":
      return compareValues(left, right) !== 0;
    case "<":
      return compareValues(left, right) < 0;
    case ">":
      return compareValues(left, right) > 0;
    case "<=":
      return compareValues(left, right) <= 0;
    case ">=":
      return compareValues(left, right) >= 0;
  }
  // Only reckoning needs numbers. Joining and comparing have returned by now, as they take texts
  // as they are.
  const [one, other] = [numberFrom(left), numberFrom(right)];
  switch (sign) {
    case "+":
      return one + other;
    case "-":
      return one - other;
    case "*":
      return one * other;
    case "^":
      return one ** other;
    default:
      // Only "/" is left here, which also stands for "%" in the tree.
      if (other === 0) throw new Failed(cellError("#DIV/0!"));
      return one / other;
  }
}
