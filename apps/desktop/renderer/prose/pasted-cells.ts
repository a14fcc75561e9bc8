// Cells of a spreadsheet are pasted with tabs between them. Stops that are as wide as the widest
// cell keep them in their columns.

import type { Element, Root } from "hast";
import { textOf } from "./node-text.ts";

/** A line of a message has room for so many. */
const MOST_DIGITS = 48;

/** About as many digits are as wide. */
function widthOf(cell: string): number {
  const capitals = cell.match(/\p{Lu}/gu)?.length ?? 0;
  const eastAsian = cell.match(/[\u2e80-\uffff]/g)?.length ?? 0;
  return cell.length * 0.95 + capitals * 0.2 + eastAsian;
}

function stopsOf(text: string): number | undefined {
  const rows = text.split("\n").map((line) => line.split("\t"));
  if (rows.length < 2 || rows.some((cells) => cells.length < 2)) return undefined;
  const widest = Math.max(...rows.flatMap((cells) => cells.slice(0, -1)).map(widthOf));
  const stop = Math.ceil(widest + 1.5);
  const isFitting = rows.every(
    (cells) => stop * (cells.length - 1) + widthOf(cells.at(-1) ?? "") <= MOST_DIGITS,
  );
  return widest > 0 && isFitting ? stop : undefined;
}

export function alignCells(parent: Root | Element): void {
  for (const child of parent.children) {
    if (child.type !== "element") continue;
    const stop = child.tagName === "p" ? stopsOf(textOf(child)) : undefined;
    if (stop !== undefined) child.properties.style = `tab-size: ${stop}ch`;
    else alignCells(child);
  }
}
