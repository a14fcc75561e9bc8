// What formulas may not be, though they can be understood: some programs call the whole file
// damaged then.

import type { FormulaNode } from "@orvane/core/formulas/formula-tree";
import { countTrouble } from "./argument-counts.ts";
import { outsideTexts } from "./stored-formula.ts";

/** So many functions may lie in each other. */
const MOST_DEEP = 64;

export function limitTrouble(formula: string, tree: FormulaNode): string | undefined {
  return deepestCall(formula) > MOST_DEEP
    ? `more than ${MOST_DEEP} functions lie in each other`
    : callTrouble(tree);
}

function deepestCall(formula: string): number {
  const brackets: boolean[] = [];
  let [deep, deepest] = [0, 0];
  outsideTexts(formula, (part) => {
    for (const [sign] of part.matchAll(/[\w.]\(|[()]/g)) {
      if (sign === ")") deep -= brackets.pop() ? 1 : 0;
      else {
        brackets.push(sign !== "(");
        deep += sign === "(" ? 0 : 1;
      }
      deepest = Math.max(deepest, deep);
    }
    return part;
  });
  return deepest;
}

/** Parts that have a name stand in the tree wherever they are used: each is looked at once. */
function callTrouble(tree: FormulaNode): string | undefined {
  const seen = new Set<FormulaNode>();
  const nodes: (FormulaNode | null)[] = [tree];
  while (nodes.length > 0) {
    const node = nodes.pop();
    if (!node || seen.has(node)) continue;
    seen.add(node);
    if (node.kind === "operation") nodes.push(node.left, node.right);
    if (node.kind !== "call") continue;
    // Between two places, it makes a range of them.
    const trouble = node.name === ":" ? undefined : countTrouble(node.name, node.given.length);
    if (trouble !== undefined) return trouble;
    for (const part of node.given) nodes.push(part);
  }
  return undefined;
}
