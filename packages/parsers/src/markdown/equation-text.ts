// Equations on one line, in the way that people type them where they can't draw: "\frac{a}{b}".

import type { MathNode } from "@orvane/core/models/equation";

/**
 * Undefined stands for a part that the equation leaves out, such as a hidden limit.
 */
type Nodes = readonly MathNode[] | undefined;

/**
 * Trims the space that an integral without a body leaves at the end.
 */
export const equationText = (nodes: readonly MathNode[]): string => `$${rowText(nodes).trim()}$`;

const rowText = (nodes: Nodes): string => (nodes ?? []).map(nodeText).join("");

/** One sign needs no braces around it. */
function grouped(nodes: Nodes): string {
  const text = rowText(nodes).trim();
  // Counts code points, so a letter of two UTF-16 units is still one sign. "x" stays as it is,
  // "10" becomes "{10}", and nothing at all becomes "{}".
  return [...text].length === 1 ? text : `{${text}}`;
}

/**
 * Without nodes the sign goes too, so no "^" is left without an exponent.
 */
const script = (sign: "^" | "_", nodes: Nodes): string =>
  nodes?.length ? `${sign}${grouped(nodes)}` : "";

function nodeText(node: MathNode): string {
  switch (node.kind) {
    case "run":
      return node.text;
    case "fraction":
      // A skewed fraction is written as "\frac", like one with a bar.
      return node.bar === "lin"
        ? `${rowText(node.num)}/${rowText(node.den)}`
        : `${node.bar === "noBar" ? "\\binom" : "\\frac"}{${rowText(node.num)}}{${rowText(node.den)}}`;
    case "sup":
      return `${grouped(node.base)}${script("^", node.sup)}`;
    case "sub":
      return `${grouped(node.base)}${script("_", node.sub)}`;
    case "subSup":
      return `${grouped(node.base)}${script("_", node.sub)}${script("^", node.sup)}`;
    case "sPre":
      // The empty braces carry the scripts, which would otherwise join whatever stands before.
      return `{}${script("_", node.sub)}${script("^", node.sup)}${rowText(node.base)}`;
    case "nary":
      return `${node.op}${script("_", node.sub)}${script("^", node.sup)} ${rowText(node.body)}`;
    case "delimiter":
      return `${node.begChar}${node.items.map(rowText).join(node.sepChar ?? "|")}${node.endChar}`;
    case "radical":
      return `\\sqrt${node.index?.length ? `[${rowText(node.index)}]` : ""}{${rowText(node.radicand)}}`;
    case "limit":
      return `${grouped(node.base)}${script("_", node.lower)}${script("^", node.upper)}`;
    case "array":
      // Two rows of two cells read as "\matrix{a & b \\ c & d}".
      return `\\matrix{${node.rows.map((cells) => cells.map(rowText).join(" & ")).join(" \\\\ ")}}`;
    case "groupChr":
    case "accent":
      // An accent from readNode has no `pos`, so its sign goes above.
      return `\\${node.pos === "bot" ? "underset" : "overset"}{${node.char}}{${rowText(node.base)}}`;
    case "bar":
      return `\\${node.pos === "bot" ? "underline" : "overline"}{${rowText(node.base)}}`;
    case "box":
    case "borderBox":
      return rowText(node.base);
    case "func":
      return `${rowText(node.name)} ${rowText(node.arg)}`;
    case "group":
      return rowText(node.items);
    case "phant":
      return node.show ? rowText(node.base) : "";
  }
}
