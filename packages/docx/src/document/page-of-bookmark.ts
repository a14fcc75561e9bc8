/*
 * Finds the index, from zero, of the first page where a bookmark starts, searching paragraphs and,
 * through rows and cells, tables at any depth.
 */
import type { BlockNode } from "../blocks/paragraph-node.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";

export function pageOfBookmark(pages: readonly LaidOutPage[], name: string): number | undefined {
  const page = pages.findIndex(({ roots }) => roots.some(({ node }) => holds(node, name)));
  // Page 0 is a valid find; only -1 becomes `undefined`.
  return page < 0 ? undefined : page;
}

function holds(node: BlockNode, name: string): boolean {
  if (node.kind === "paragraph") return node.bookmarkStarts?.includes(name) ?? false;
  return node.rows.some(({ cells }) =>
    cells.some(({ blocks }) => blocks.some(({ layout }) => holds(layout, name))),
  );
}
