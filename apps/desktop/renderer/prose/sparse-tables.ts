// The renderer fills each row of a table up to the width of its header. A text of a few
// pages could so ask for a million empty cells, and hold up everybody who opens it.

import { defaultRemarkPlugins } from "streamdown";

const MOST_FILLED_CELLS = 10_000;

interface MarkdownNode {
  readonly type: string;
  readonly children?: readonly MarkdownNode[];
  /** One for each column of a table. Without it, rows keep the cells that they have. */
  align?: readonly unknown[] | null;
}

function leaveRowsShort(node: MarkdownNode): void {
  const { type, align, children = [] } = node;
  if (type === "table" && (align?.length ?? 0) * children.length > MOST_FILLED_CELLS) {
    node.align = null;
    return;
  }
  for (const child of children) leaveRowsShort(child);
}

export const markdownSteps = [...Object.values(defaultRemarkPlugins), () => leaveRowsShort];
