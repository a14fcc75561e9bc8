// Cells of a spreadsheet, or of a table in a page, are pasted a row a line, with tabs between
// them. They show as the table that they were.

import type { Element, ElementContent, Root } from "hast";
import { nodeText } from "./node-text.ts";

type Row = readonly (readonly ElementContent[])[];

interface Part {
  readonly isTable: boolean;
  readonly rows: Row[];
}

const parting = /([\n\t])/;
const listMark = /^(?:[^\p{L}\p{N}\s]|\(?[\p{L}\p{N}]{1,3}[.)])$/u;

/** Nothing where words in bold, or the like, go over several cells. */
function rowsOf({ children }: Element): readonly Row[] | undefined {
  const rows: ElementContent[][][] = [[[]]];
  for (const child of children) {
    if (child.type !== "text" && parting.test(nodeText(child))) return undefined;
    const pieces = child.type === "text" ? child.value.split(parting) : [child];
    for (const piece of pieces) {
      const row = rows.at(-1);
      if (piece === "\n") rows.push([[]]);
      else if (typeof piece === "string" && parting.test(piece)) row?.push([]);
      else if (piece !== "")
        row?.at(-1)?.push(typeof piece === "string" ? { type: "text", value: piece } : piece);
    }
  }
  return rows;
}

/** Code is indented with tabs as well, and office programs put one behind the mark of an item. */
function areCells(rows: readonly Row[]): boolean {
  const first = rows.map(([cell = []]) => cell.map(nodeText).join("").trim());
  const isList = rows.every(({ length }, at) => length === 2 && listMark.test(first[at] ?? ""));
  return rows.length > 1 && rows[0]?.length !== 1 && first.some((words) => words !== "") && !isList;
}

/** People also write above and below the cells, without an empty line. */
function partsOf(rows: readonly Row[]): readonly Part[] {
  const runs: Row[][] = [];
  for (const row of rows) {
    const run = runs.at(-1);
    if (run && (run[0]?.length === 1) === (row.length === 1)) run.push(row);
    else runs.push([row]);
  }
  const parts: Part[] = [];
  for (const run of runs) {
    const isTable = areCells(run);
    const last = parts.at(-1);
    if (isTable || !last || last.isTable) parts.push({ isTable, rows: run });
    else for (const row of run) last.rows.push(row);
  }
  return parts;
}

const text = (value: string): ElementContent => ({ type: "text", value });

/** What stands apart again is put together as it was written. */
const joined = (parts: readonly (readonly ElementContent[])[], between: string) =>
  parts.flatMap((part, index) => (index === 0 ? part : [text(between), ...part]));

function withTables(paragraph: Element): readonly Element[] {
  const parts = partsOf(rowsOf(paragraph) ?? []);
  if (!parts.some(({ isTable }) => isTable)) return [paragraph];
  const element = (tagName: string, children: readonly ElementContent[]): Element => ({
    ...paragraph,
    tagName,
    children: [...children],
  });
  return parts.map(({ isTable, rows }) => {
    if (!isTable)
      return element(
        "p",
        joined(
          rows.map((row) => joined(row, "\t")),
          "\n",
        ),
      );
    const drawn = rows.map((row) =>
      element(
        "tr",
        row.map((cell) => element("td", cell)),
      ),
    );
    return element("table", [element("tbody", drawn)]);
  });
}

export function drawCells(parent: Root | Element): void {
  parent.children = parent.children.flatMap((child): ElementContent[] => {
    if (child.type !== "element") return [child as ElementContent];
    if (child.tagName === "p") return [...withTables(child)];
    drawCells(child);
    return [child];
  });
}
