// What a formula comes to, on the cells that a sheet has for it.

import { entryOf } from "../entry-of.ts";
import { eachOf, errorOr, single } from "./calls.ts";
import { type FormulaNode, FormulaTrouble } from "./formula-tree.ts";
import { functions } from "./functions.ts";
import {
  cellError,
  compareValues,
  Failed,
  type Grid,
  isGrid,
  joined,
  numberFrom,
  type Reckoner,
  type Result,
  textFrom,
  type Value,
} from "./values.ts";

/** What its cell shows. Throws a FormulaTrouble for what isn't understood. */
export const valueOfFormula = (tree: FormulaNode, sheet: Reckoner): Value =>
  valuesOfFormula(tree, sheet)[0]?.[0] ?? 0;

/** What it comes to, row by row: some fill other cells than their own. */
export function valuesOfFormula(tree: FormulaNode, sheet: Reckoner): Grid {
  const result = errorOr(() => sheet.resultOf(tree));
  return isGrid(result) && result.length > 0
    ? result.map((cells) => cells.map(shown))
    : [[shown(single(result))]];
}

/** Cells can't be left empty by a formula. */
function shown(value: Value): Value {
  const isBroken = typeof value === "number" && !Number.isFinite(value);
  return isBroken ? cellError("#NUM!") : (value ?? 0);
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
      return sheet.named(node.name, (tree) => sheet.resultOf(tree));
    case "operation":
      return operate(node.sign, sheet.resultOf(node.left), sheet.resultOf(node.right), sheet);
    case "call": {
      const call = entryOf(functions(), node.name);
      if (!call)
        throw new FormulaTrouble(
          `${node.name} is not known here (functions have their English names)`,
        );
      return call(node.given, sheet);
    }
  }
}

const operate = (sign: string, left: Result, right: Result, sheet: Reckoner): Result =>
  isGrid(left) || isGrid(right)
    ? eachOf([left, right], (one, other) => operateOnce(sign, one, other), sheet)
    : operateOnce(sign, left, right);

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
