// A formula as a line of text, for where its drawing cannot be had.

import type { MathNode } from "@orvane/core/models/equation";

/**
 * Both the hyphen and the true minus sign are listed. Only a run that is exactly one of these gets
 * spaces: "a", "+", "b" gives "a + b", while a single run "a+b" stays as it is.
 */
const operators: ReadonlySet<string> = new Set("+-−=±×÷");

/**
 * Calls itself through nodeText for nested parts. A missing part counts as an empty list and gives
 * "". Spaces added around an operator can meet those of its neighbours, so runs of them shrink to
 * one.
 */
export function mathLinearText(nodes: readonly MathNode[] = []): string {
  return nodes
    .map(nodeText)
    .join("")
    .replace(/[ \t]{2,}/g, " ");
}

/**
 * There is no default branch, so a new kind of node needs a case of its own here.
 */
function nodeText(node: MathNode): string {
  switch (node.kind) {
    case "run":
      return operators.has(node.text) ? ` ${node.text} ` : node.text;
    case "fraction":
      return `${mathLinearText(node.num)}/${mathLinearText(node.den)}`;
    case "sup":
      return `${mathLinearText(node.base)}^${mathLinearText(node.sup)}`;
    case "sub":
      return `${mathLinearText(node.base)}_${mathLinearText(node.sub)}`;
    case "subSup":
      return `${mathLinearText(node.base)}_${mathLinearText(node.sub)}^${mathLinearText(node.sup)}`;
    case "sPre":
      return mathLinearText(node.sub) + mathLinearText(node.sup) + mathLinearText(node.base);
    case "nary":
      return (
        node.op + mathLinearText(node.sub) + mathLinearText(node.sup) + mathLinearText(node.body)
      );
    case "delimiter":
      return node.begChar + node.items.map(mathLinearText).join(",") + node.endChar;
    case "radical":
      // The index goes in front, as in "3√x"; without one, "√x" remains.
      return `${mathLinearText(node.index)}√${mathLinearText(node.radicand)}`;
    case "limit":
      return mathLinearText(node.base) + mathLinearText(node.lower) + mathLinearText(node.upper);
    case "array":
      // Cells and rows are both parted by one space, so two rows of two read "1 0 0 1".
      return node.rows.map((cells) => cells.map(mathLinearText).join(" ")).join(" ");
    case "groupChr":
    case "accent":
      return node.char + mathLinearText(node.base);
    case "bar":
    case "box":
    case "borderBox":
      return mathLinearText(node.base);
    case "func":
      return `${mathLinearText(node.name)}(${mathLinearText(node.arg)})`;
    case "group":
      return mathLinearText(node.items);
    case "phant":
      return node.show ? mathLinearText(node.base) : "";
  }
}
