// The numbers of equations. Word processors write them into the rows of the equation, behind a
// sign that isn't shown, and set them at the right margin.

import type { MathNode } from "@orvane/core/models/equation";
import { booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";

const numberSign = "#";

export interface NumberedEquation {
  readonly equation: readonly MathNode[];
  readonly number: readonly MathNode[];
}

/** Undefined for an equation without any number. `nodes` are those of the element. */
export function numberedEquation(
  element: XmlElement,
  nodes: readonly MathNode[],
): NumberedEquation | undefined {
  const [rows] = nodes;
  const spread = child(child(child(element, "m:eqArr"), "m:eqArrPr"), "m:maxDist");
  const isSpread = spread !== undefined && (booleanAttribute(spread, "m:val") ?? true);
  if (!isSpread || nodes.length > 1 || rows?.kind !== "array") return undefined;
  const parted = rows.rows.map(partRow);
  const numbers = parted.map(({ number }) => number);
  const own = numbers.filter((number) => number.length > 0);
  if (own.length === 0) return undefined;
  const cells = parted.map((row) => row.cells);
  const isPlain = cells.length === 1 && cells[0]!.length === 1;
  return {
    equation: isPlain ? cells[0]![0]! : [{ ...rows, rows: cells }],
    number: own.length === 1 ? own[0]! : [{ kind: "array", rows: numbers.map((one) => [one]) }],
  };
}

function partRow(row: readonly MathNode[][]): { cells: MathNode[][]; number: MathNode[] } {
  const cells: MathNode[][] = [];
  let number: MathNode[] | undefined;
  for (const cell of row) {
    const before: MathNode[] = [];
    for (const node of cell) {
      const at = number || node.kind !== "run" ? -1 : node.text.indexOf(numberSign);
      if (node.kind !== "run" || at < 0) {
        (number ?? before).push(node);
        continue;
      }
      const [head, tail] = [node.text.slice(0, at), node.text.slice(at + 1)];
      if (head) before.push({ ...node, text: head });
      number = tail ? [{ ...node, text: tail }] : [];
    }
    if (before.length > 0 || !number) cells.push(before);
  }
  return { cells, number: number ?? [] };
}
