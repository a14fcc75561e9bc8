// What a formula comes to, on the cells that a sheet has for it.

import { type FormulaNode, FormulaTrouble } from "./formula-tree.ts";
import { functions } from "./functions.ts";
import {
  cellError,
  compareValues,
  Failed,
  isGrid,
  joined,
  numberFrom,
  type Reckoner,
  type Result,
  stepsOver,
  textFrom,
  type Value,
} from "./values.ts";

/** What its cell shows. Throws a FormulaTrouble for what isn't understood. */
export function valueOfFormula(tree: FormulaNode, sheet: Reckoner): Value {
  try {
    const result = sheet.resultOf(tree);
    const value = isGrid(result) ? (result[0]?.[0] ?? null) : result;
    const isBroken = typeof value === "number" && !Number.isFinite(value);
    return isBroken ? cellError("#NUM!") : (value ?? 0);
  } catch (error) {
    if (error instanceof Failed) return error.value;
    throw error;
  }
}

/** Asks the sheet for the parts of the formula, so that it can remember their results. */
export function evaluate(node: FormulaNode, sheet: Reckoner): Result {
  switch (node.kind) {
    case "value":
      return node.value;
    case "list":
      return node.rows;
    case "range":
      return sheet.cellsOf(node);
    case "name":
      return sheet.named(node.name);
    case "operation":
      return operate(node.sign, sheet.resultOf(node.left), sheet.resultOf(node.right), sheet);
    case "call": {
      // These are later names of older functions.
      const name = node.name.replace(/^(RANK\.EQ|PERCENTILE\.INC|QUARTILE\.INC)$/, (later) =>
        later.slice(0, later.indexOf(".")),
      );
      const call = Object.hasOwn(functions, name) ? functions[name] : undefined;
      if (!call)
        throw new FormulaTrouble(
          `${node.name} is not known here (functions have their English names)`,
        );
      return call(node.given, sheet);
    }
  }
}

/** If there is a range on a side, each of its cells is reckoned with by itself. */
function operate(sign: string, left: Result, right: Result, sheet: Reckoner): Result {
  if (!isGrid(left) && !isGrid(right)) return operateOnce(sign, left, right);
  const rows = Math.max(isGrid(left) ? left.length : 1, isGrid(right) ? right.length : 1);
  const at = (result: Result, row: number, column: number): Value => {
    if (!isGrid(result)) return result;
    const cells = result.length === 1 ? result[0] : result[row];
    return cells?.[cells.length === 1 ? 0 : column] ?? null;
  };
  const widthOf = (result: Result) => (isGrid(result) ? (result[0]?.length ?? 1) : 1);
  const columns = Math.max(widthOf(left), widthOf(right));
  const letters = [left, right].map((side) => (typeof side === "string" ? side.length : 0));
  const stepsOfRow = columns * (1 + stepsOver(Math.max(...letters)));
  return Array.from({ length: rows }, (_row, row) => {
    sheet.spend(stepsOfRow);
    return Array.from({ length: columns }, (_column, column) => {
      try {
        return operateOnce(sign, at(left, row, column), at(right, row, column));
      } catch (error) {
        if (error instanceof Failed) return error.value;
        throw error;
      }
    });
  });
}

/** What the last digits leave of two numbers that cancel each other out is nothing. */
function total(one: number, other: number): number {
  const sum = one + other;
  return Math.abs(sum) < Math.abs(one) * 1e-15 ? 0 : sum;
}

function operateOnce(sign: string, left: Value, right: Value): Value {
  switch (sign) {
    case "&":
      return joined([textFrom(left), textFrom(right)]);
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
  const [one, other] = [numberFrom(left), numberFrom(right)];
  switch (sign) {
    case "+":
      return total(one, other);
    case "-":
      return total(one, -other);
    case "*":
      return one * other;
    case "^":
      return one ** other;
    default:
      if (other === 0) throw new Failed(cellError("#DIV/0!"));
      return one / other;
  }
}
