// Equations below one another may be aligned at one of their signs, most often at "=". They
// are typeset together then, as the rows of one equation.

import { element } from "../xml/build-element.ts";
import { child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { alignmentSign } from "./read-equation.ts";

/** The equations of an `m:oMathPara`: one for all that are aligned, or else each by itself. */
export function equationsOf(block: XmlElement): readonly XmlElement[] {
  const equations = childrenOf(block, "m:oMath");
  const isAligned = equations.length > 1 && equations.some(({ children }) => children.some(aligns));
  if (!isAligned) return equations;
  const rows = equations.map(({ children }) =>
    element(
      "m:e",
      {},
      children.map((part) => (aligns(part) ? withAlignmentSign(part) : part)),
    ),
  );
  return [element("m:oMath", {}, [element("m:eqArr", {}, rows)])];
}

/** The lines of an equation, as its author broke it. */
export function linesOf(equation: XmlElement): readonly XmlElement[] {
  const lines: XmlElement[][] = [[]];
  for (const part of equation.children) {
    const endsLine = part.children.at(-1)?.name === "w:br";
    if (!endsLine && child(part, "w:br")) lines.push([]);
    lines.at(-1)!.push(part);
    if (endsLine) lines.push([]);
  }
  return lines.map((children) => ({ ...equation, children }));
}

function aligns(part: XmlElement): boolean {
  return part.name === "m:r" && child(child(part, "m:rPr"), "m:aln") !== undefined;
}

function withAlignmentSign(letters: XmlElement): XmlElement {
  const [first] = childrenOf(letters, "m:t");
  const children = letters.children.map((part) =>
    part === first ? element("m:t", {}, alignmentSign + part.text) : part,
  );
  return { ...letters, children };
}
