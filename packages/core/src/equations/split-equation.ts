// An equation is typeset as a whole, and lines can't break within it. One that may be longer than
// a line is cut before its signs, where its author would break it.

import type { MathNode } from "../models/equation.ts";

/** Most cells, columns and text boxes have room for it. */
const LONGEST_WHOLE = 20;
/** No page has room for more. */
const LONGEST_CUT = 2000;
/** Each part is typeset by itself, which takes time. */
const SHORTEST_PART = 10;

const signs = /[=≠<>≤≥≪≫≈≅≡∼≃∝→⇒⇔↔∈⊂⊆+\-−±∓×·⋅∙∪∩∧∨]/u;
const openers = "([{";
const closers = ")]}";

/** What a part goes on from. It shows nothing, but signs keep their distance to it. */
const before: MathNode = { kind: "run", text: "" };

export function splitEquation(nodes: readonly MathNode[]): (readonly MathNode[])[] {
  const letters = lettersIn(nodes);
  if (letters <= LONGEST_WHOLE || letters > LONGEST_CUT) return [nodes];
  const parts: MathNode[][] = [[]];
  let length = 0;
  let depth = 0;
  /** A sign that no term stands before, such as that of a negative number, has no line's end there. */
  let hasTerm = false;
  const add = (node: MathNode, added: number) => {
    parts.at(-1)!.push(node);
    length += added;
  };
  for (const node of nodes) {
    if (node.kind !== "run") {
      add(node, lettersIn([node]));
      hasTerm = true;
      continue;
    }
    let start = 0;
    for (let at = 0; at < node.text.length; at++) {
      const letter = node.text[at]!;
      if (openers.includes(letter)) depth += 1;
      if (closers.includes(letter)) depth = Math.max(0, depth - 1);
      const isSign = signs.test(letter);
      if (isSign && hasTerm && depth === 0 && length + at - start >= SHORTEST_PART) {
        if (at > start) add({ ...node, text: node.text.slice(start, at) }, at - start);
        parts.push([before]);
        length = 0;
        start = at;
      }
      if (letter.trim()) hasTerm = !isSign && !openers.includes(letter);
    }
    if (start < node.text.length) {
      add(start > 0 ? { ...node, text: node.text.slice(start) } : node, node.text.length - start);
    }
  }
  return parts;
}

export function isContinued([first]: readonly MathNode[]): boolean {
  return first?.kind === "run" && first.text === "";
}

/** Roughly: fractions count with both their halves. */
function lettersIn(part: unknown): number {
  if (Array.isArray(part)) return part.reduce((sum: number, one) => sum + lettersIn(one), 0);
  if (typeof part !== "object" || part === null) return 0;
  if ("text" in part && typeof part.text === "string") return part.text.length;
  return Object.values(part).reduce((sum: number, one) => sum + lettersIn(one), 0);
}
