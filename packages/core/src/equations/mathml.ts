// Writes an equation's tree as MathML. Office equations are laid out by structure
// alone: their runs are plain text, cut here into the identifiers, numbers and
// operators that MathML spaces by.

import { parseColor, rgbaText } from "../drawingml/colours.ts";
import type { EnclosingLine, MathNode } from "../models/equation.ts";

type Nodes = readonly MathNode[];
type NodeOf<Kind extends MathNode["kind"]> = Extract<MathNode, { readonly kind: Kind }>;

export function buildMathML(nodes: Nodes, display: boolean): string {
  return `<math display="${display ? "block" : "inline"}">${row(nodes)}</math>`;
}

/** One element, whatever is in it: scripts and fractions count their children. */
function row(nodes: Nodes = []): string {
  // What follows a name, such as that of a function, keeps its distance only if this stands alone.
  if (nodes.length === 1 && isName(nodes[0])) return element(nodes[0]);
  return `<mrow>${nodes.map(element).join("")}</mrow>`;
}

function element(node: MathNode): string {
  switch (node.kind) {
    case "run":
      return runElements(node);
    case "fraction":
      return fraction(node);
    case "sup":
      return `<msup>${row(node.base)}${row(node.sup)}</msup>`;
    case "sub":
      return `<msub>${row(node.base)}${row(node.sub)}</msub>`;
    case "subSup":
      return `<msubsup>${row(node.base)}${row(node.sub)}${row(node.sup)}</msubsup>`;
    case "sPre":
      return `<mmultiscripts>${row(node.base)}<mprescripts/>${row(node.sub)}${row(node.sup)}</mmultiscripts>`;
    case "nary":
      return `<mrow>${naryOperator(node)}${row(node.body)}</mrow>`;
    case "delimiter":
      return delimited(node);
    case "radical":
      return node.index?.length
        ? `<mroot>${row(node.radicand)}${row(node.index)}</mroot>`
        : `<msqrt>${row(node.radicand)}</msqrt>`;
    case "limit":
      return underOver(row(node.base), node.lower, node.upper);
    case "array":
      return node.isAligned
        ? alignedRows(node.rows)
        : `<mtable rowspacing=".3em" columnalign="${node.columns?.join(" ") ?? "center"}">${node.rows.map(tableRow).join("")}</mtable>`;
    case "groupChr":
      return marked(node.base, operator(node.char, 'stretchy="true"'), node.pos ?? "bot");
    case "accent":
      return marked(node.base, accentSign(node.char, node.base), node.pos ?? "top");
    case "bar":
      return marked(node.base, operator("\u00af", 'stretchy="true"'), node.pos ?? "top");
    case "borderBox":
      return enclosed(node);
    case "box":
      return row(node.base);
    case "func":
      return `<mrow>${row(node.name)}<mo>\u2061</mo>${argument(node.arg)}</mrow>`;
    case "group":
      return row(node.items);
    case "phant":
      return node.show ? row(node.base) : `<mphantom>${row(node.base)}</mphantom>`;
  }
}

const notations: Readonly<Record<EnclosingLine, string>> = {
  top: "top",
  bottom: "bottom",
  left: "left",
  right: "right",
  rising: "updiagonalstrike",
  falling: "downdiagonalstrike",
  level: "horizontalstrike",
  upright: "verticalstrike",
};

function enclosed({ base, lines }: NodeOf<"borderBox">): string {
  if (lines?.length === 0) return row(base);
  const notation = lines?.map((line) => notations[line]).join(" ") ?? "box";
  return `<menclose notation="${notation}">${row(base)}</menclose>`;
}

function fraction({ num, den, bar }: NodeOf<"fraction">): string {
  switch (bar) {
    case "lin":
      return `<mrow>${row(num)}<mo>/</mo>${row(den)}</mrow>`;
    case "skw":
      return `<mfrac bevelled="true">${row(num)}${row(den)}</mfrac>`;
    case "noBar":
      return `<mfrac linethickness="0">${row(num)}${row(den)}</mfrac>`;
    default:
      return `<mfrac>${row(num)}${row(den)}</mfrac>`;
  }
}

const integrals = /[\u222b-\u2233\u2a0b-\u2a1c]/;

function naryOperator({ op, sub, sup, limLoc }: NodeOf<"nary">): string {
  const besideIt = limLoc ? limLoc === "subSup" : integrals.test(op);
  // In a line of text the limits move beside the operator.
  const sign = operator(op, `movablelimits="${!besideIt}"`);
  if (!besideIt) return underOver(sign, sub, sup);
  if (sub?.length && sup?.length) return `<msubsup>${sign}${row(sub)}${row(sup)}</msubsup>`;
  if (sub?.length) return `<msub>${sign}${row(sub)}</msub>`;
  return sup?.length ? `<msup>${sign}${row(sup)}</msup>` : sign;
}

function underOver(base: string, lower: Nodes = [], upper: Nodes = []): string {
  if (lower.length > 0 && upper.length > 0) {
    return `<munderover>${base}${row(lower)}${row(upper)}</munderover>`;
  }
  if (lower.length > 0) return `<munder>${base}${row(lower)}</munder>`;
  return upper.length > 0 ? `<mover>${base}${row(upper)}</mover>` : base;
}

function marked(base: Nodes, mark: string, pos: "top" | "bot"): string {
  return pos === "top"
    ? `<mover accent="true">${row(base)}${mark}</mover>`
    : `<munder accentunder="true">${row(base)}${mark}</munder>`;
}

/** Only over several letters does a hat or an arrow become wider. */
function accentSign(char: string, [first, second]: Nodes): string {
  const isSingle = !second && first?.kind === "run" && first.text.length === 1;
  return operator(char, `stretchy="${!isSingle}"`);
}

/** Brackets stand right behind the name of their function. */
function argument(nodes: Nodes): string {
  const [first, ...others] = nodes;
  if (first?.kind !== "delimiter") return row(nodes);
  return delimited(first, "CLOSE") + (others.length > 0 ? row(others) : "");
}

/** `spacing`: as what signs before and after it keep their distance. */
function delimited(
  { begChar, endChar, sepChar = "|", items }: NodeOf<"delimiter">,
  spacing = "ORD",
): string {
  const fence = (char: string, form: string) =>
    char && operator(char, `fence="true" stretchy="true" form="${form}"`);
  const between = fence(sepChar, "infix");
  return `<mrow data-mjx-texclass="${spacing}">${fence(begChar, "prefix")}${items.map(row).join(between)}${fence(endChar, "postfix")}</mrow>`;
}

function tableRow(cells: readonly Nodes[]): string {
  return `<mtr>${cells.map((cell) => `<mtd>${row(cell)}</mtd>`).join("")}</mtr>`;
}

/** An empty sign lets the operator that a cell begins with keep its distance. */
function alignedRows(rows: readonly (readonly Nodes[])[]): string {
  const pairs = Math.ceil(Math.max(...rows.map((cells) => cells.length)) / 2);
  const columns = `columnalign="${"right left ".repeat(pairs).trim()}" columnspacing="0em"`;
  const cell = (nodes: Nodes, at: number) => `<mtd>${at % 2 ? "<mi></mi>" : ""}${row(nodes)}</mtd>`;
  const lines = rows.map((cells) => `<mtr>${cells.map(cell).join("")}</mtr>`);
  return `<mtable displaystyle="true" ${columns}>${lines.join("")}</mtable>`;
}

function operator(text: string, attributes = ""): string {
  return `<mo ${attributes}>${escapeXml(text)}</mo>`;
}

function isName(node: MathNode | undefined): node is NodeOf<"run"> {
  return node?.kind === "run" && isUpright(node) && /^\p{L}+$/u.test(node.text);
}

function isUpright({ style }: NodeOf<"run">): boolean {
  return style === "p" || style === "b";
}

/** Numbers, words, blanks and single signs. */
const tokens = /\p{Nd}+(?:[.,]\p{Nd}+)*|[\p{L}\p{M}]+|\s+|./gsu;
/** The letters of formulas one by one, and words of any other script. */
const factors =
  /[\p{Script=Latin}\p{Script=Greek}\p{Script=Common}]\p{M}*|[^\p{Script=Latin}\p{Script=Greek}\p{Script=Common}]+/gu;

function runElements(run: NodeOf<"run">): string {
  if (run.text === "") return "<mi></mi>";
  const upright = lookOf(run, false);
  // Only brackets that were made for their content grow with it.
  const sign = `stretchy="false" ${upright}`;
  // Names of functions keep their distance, which words of a text do not.
  if (isUpright(run) && /\p{L}\s+\p{L}/u.test(run.text)) {
    return styled("mtext", upright, run.text.replace(/\s/g, "\u00a0"));
  }
  const elements = run.text.match(tokens)?.map((token) => {
    if (/^\p{Nd}/u.test(token)) return styled("mn", upright, token);
    if (/^\s/.test(token)) return `<mtext>${"\u00a0".repeat(token.length)}</mtext>`;
    if (!/^[\p{L}\p{M}]/u.test(token)) return styled("mo", sign, token);
    // Upright letters make up a name, such as that of a function; slanted ones are factors.
    if (isUpright(run)) return styled("mi", upright, token);
    return token
      .match(factors)
      ?.map((factor) => factorElement(run, factor))
      .join("");
  });
  return elements?.join("") ?? "";
}

function factorElement(run: NodeOf<"run">, factor: string): string {
  if (/^[\p{Script=Latin}\p{Script=Greek}]/u.test(factor)) {
    return styled("mi", lookOf(run, true), factor);
  }
  // Letters without a script are styled by themselves, such as "𝐱".
  const plain = lookOf({ kind: "run", text: factor, color: run.color }, false);
  return styled(/^\p{Script=Common}/u.test(factor) ? "mi" : "mtext", plain, factor);
}

/** The attributes for it. */
function lookOf(run: NodeOf<"run">, isSlanted: boolean): string {
  const variant = `mathvariant="${mathVariant(run, isSlanted)}"`;
  return run.color ? `${variant} mathcolor="${rgbaText(parseColor(run.color))}"` : variant;
}

function mathVariant({ style, script }: NodeOf<"run">, isSlanted: boolean): string {
  const isBold = style === "b" || style === "bi";
  switch (script) {
    case "double-struck":
    case "monospace":
      return script;
    case "fraktur":
    case "script":
      return isBold ? `bold-${script}` : script;
    case "sans-serif":
      if (isSlanted) return isBold ? "sans-serif-bold-italic" : "sans-serif-italic";
      return isBold ? "bold-sans-serif" : "sans-serif";
    default:
      if (isSlanted) return isBold ? "bold-italic" : "italic";
      return isBold ? "bold" : "normal";
  }
}

function styled(name: "mi" | "mn" | "mo" | "mtext", look: string, text: string): string {
  return `<${name} ${look}>${escapeXml(text)}</${name}>`;
}

function escapeXml(text: string): string {
  return text.replace(/[&<>]/g, (char) => `&#${char.charCodeAt(0)};`);
}
