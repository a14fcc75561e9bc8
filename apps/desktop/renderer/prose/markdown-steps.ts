// What the parser's tree of a text says less than the text did.

import { defaultRemarkPlugins } from "streamdown";

const MOST_FILLED_CELLS = 10_000;

interface MarkdownNode {
  readonly type: string;
  readonly children?: readonly MarkdownNode[];
  /** One for each column of a table. Without it, rows keep the cells that they have. */
  align?: readonly unknown[] | null;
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

function keepAllCells(node: MarkdownNode): void {
  if (node.type === "table") keepCells(node);
  for (const child of node.children ?? []) keepAllCells(child);
}

export const markdownSteps = [...Object.values(defaultRemarkPlugins), () => keepAllCells];
