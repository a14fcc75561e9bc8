// In which order the text of a page is read. Boxes are painted below all text or above it, but
// belong to what they hang on.

import type { LaidOutPage, PageLayer } from "../layout/laid-out-page.ts";
import type { BlockNode, ParagraphNode } from "../paragraph/paragraph-node.ts";

const layers: readonly PageLayer[] = ["background", "header", "body", "notes", "footer"];

/** The place of each paragraph among all of the page. */
export function readingOrder({ roots }: LaidOutPage): ReadonlyMap<ParagraphNode, number> {
  const nodes = layers.flatMap((layer) =>
    roots.flatMap((root) => (root.layer === layer ? root.node : [])),
  );
  return new Map(asRead(nodes).map((paragraph, place) => [paragraph, place]));
}

/**
 * A table stays together: what hangs in its cells is read after it. Nothing may come between a
 * sentence, or a table, and its end on the next page.
 */
function asRead(blocks: readonly BlockNode[]): readonly ParagraphNode[] {
  return blocks.flatMap((block) => {
    const own = paragraphsIn(block);
    const text = own.flatMap((one) => withBoxes([one], boxesOf(one, false), one));
    const anchored = own.flatMap((one) => boxesOf(one, true));
    return withBoxes(text, anchored, block);
  });
}

function withBoxes(
  text: readonly ParagraphNode[],
  boxes: readonly ParagraphNode[],
  block: BlockNode,
): readonly ParagraphNode[] {
  const { continuesOnNext } = block.kind === "table" ? block : block.continuation;
  return continuesOnNext ? [...boxes, ...text] : [...text, ...boxes];
}

function paragraphsIn(block: BlockNode): readonly ParagraphNode[] {
  if (block.kind === "paragraph") return [block];
  return block.rows.flatMap(({ cells }) =>
    cells.flatMap(({ blocks }) => blocks.flatMap(({ layout }) => paragraphsIn(layout))),
  );
}

function boxesOf(
  { drawings, textBoxes }: ParagraphNode,
  areAnchored: boolean,
): readonly ParagraphNode[] {
  const wanted = drawings.filter(({ anchorLayer }) => (anchorLayer !== undefined) === areAnchored);
  const ids = new Set(wanted.flatMap(({ textBoxIds }) => textBoxIds));
  return textBoxes.flatMap(({ id, story }) => (ids.has(id) ? asRead(story.blocks) : []));
}
