// A formula as a line of text, for where its drawing cannot be had, and for those who copy,
// search or hear it.

import type { MathNode } from "@orvane/core/models/equation";

const operators: ReadonlySet<string> = new Set("+-−=±×÷");

/** A name, a number, a root of one, or what has brackets already. "2y" is none: "x^2y". */
const single = /^(?:√?(?:[\p{L}\p{M}]*|[\p{N}.,]*)|\([^()]*\))$/u;

export function mathLinearText(nodes: readonly MathNode[] = []): string {
  return nodes
    .map(nodeText)
    .join("")
    .replace(/[ \t]{2,}/g, " ");
}

/** Without brackets, it would be another formula: "a/b+1". */
function grouped(nodes: readonly MathNode[] | undefined): string {
  const text = mathLinearText(nodes);
  return single.test(text) ? text : `(${text.trim()})`;
}

function nodeText(node: MathNode): string {
  switch (node.kind) {
    case "run":
      return operators.has(node.text) ? ` ${node.text} ` : node.text;
    case "fraction":
      return `${grouped(node.num)}/${grouped(node.den)}`;
    case "sup":
      return `${mathLinearText(node.base)}^${grouped(node.sup)}`;
    case "sub":
      return `${mathLinearText(node.base)}_${grouped(node.sub)}`;
    case "subSup":
      return `${mathLinearText(node.base)}_${grouped(node.sub)}^${grouped(node.sup)}`;
    case "sPre":
      return mathLinearText(node.sub) + mathLinearText(node.sup) + mathLinearText(node.base);
    case "nary":
      return (
        node.op + mathLinearText(node.sub) + mathLinearText(node.sup) + mathLinearText(node.body)
      );
    case "delimiter":
      return node.begChar + node.items.map(mathLinearText).join(",") + node.endChar;
    case "radical":
      return `${mathLinearText(node.index)}√${grouped(node.radicand)}`;
    case "limit":
      return mathLinearText(node.base) + mathLinearText(node.lower) + mathLinearText(node.upper);
    case "array":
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
