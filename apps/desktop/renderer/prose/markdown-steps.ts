// What the parser's tree of a text says less than the text did.

import { defaultRemarkPlugins } from "streamdown";

const MOST_FILLED_CELLS = 10_000;

interface MarkdownNode {
  readonly type: string;
  readonly children?: readonly MarkdownNode[];
  readonly ordered?: boolean | null;
  readonly position?: { readonly start: { readonly offset?: number } };
  /** One for each column of a table. Without it, rows keep the cells that they have. */
  align?: readonly unknown[] | null;
  data?: { hProperties?: object };
}

/**
 * The renderer cuts each row of a table to the width of its header, or fills it up to it. A
 * text of a few pages could so ask for a million empty cells, and hold up everybody who opens it.
 */
function keepCells(table: MarkdownNode): void {
  const { align, children: rows = [] } = table;
  if (!align) return;
  const columns = Math.max(align.length, ...rows.map(({ children }) => children?.length ?? 0));
  const isSparse = columns * rows.length > MOST_FILLED_CELLS;
  table.align = isSparse ? null : [...align, ...Array(columns - align.length).fill(null)];
}

/** Whoever writes "1." before each item wants them counted; all others have counted already. */
function keepNumbers({ children: items = [] }: MarkdownNode, source: string): void {
  const numbers = items.map(({ position }) =>
    Number.parseInt(source.slice(position?.start.offset).slice(0, 9), 10),
  );
  if (numbers.every((number) => number === numbers[0])) return;
  for (const [index, item] of items.entries()) {
    const value = numbers[index];
    if (index === 0 || value === (numbers[index - 1] ?? 0) + 1) continue;
    item.data = { ...item.data, hProperties: { ...item.data?.hProperties, value } };
  }
}

function keepAll(node: MarkdownNode, source: string): void {
  if (node.type === "table") keepCells(node);
  if (node.type === "list" && node.ordered) keepNumbers(node, source);
  for (const child of node.children ?? []) keepAll(child, source);
}

export const markdownSteps = [
  ...Object.values(defaultRemarkPlugins),
  () => (tree: MarkdownNode, file: { toString(): string }) => keepAll(tree, String(file)),
];
