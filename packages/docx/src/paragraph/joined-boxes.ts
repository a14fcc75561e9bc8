// Paragraphs with equal borders, or with equal shading alone, stand in one box. The space
// between them belongs to it, though neither paragraph knows how much there is.

import type { BorderLine } from "../text/placement/border-lines.ts";
import type { BlockNode, ParagraphNode } from "./paragraph-node.ts";

/** The blocks of one flow, in their order. */
export function joinBoxes(blocks: readonly BlockNode[]): readonly BlockNode[] {
  if (!blocks.some((block) => block.kind === "paragraph" && block.joinsBoxAbove)) return blocks;
  return blocks.map((block, at) => {
    const next = blocks[at + 1];
    if (block.kind !== "paragraph" || next?.kind !== "paragraph") return block;
    const isBelow = next.joinsBoxAbove && next.flowBounds.xPt === block.flowBounds.xPt;
    const endPt = next.inkBounds.yPt;
    return isBelow && endPt > block.flowBounds.yPt ? withBoxTo(block, endPt) : block;
  });
}

/** The paragraph with its borders and its shading down to that height. */
export function withBoxTo(paragraph: ParagraphNode, endPt: number): ParagraphNode {
  const { inkBounds, borders } = paragraph;
  return {
    ...paragraph,
    inkBounds: { ...inkBounds, heightPt: endPt - inkBounds.yPt },
    borders: borders.map((line): BorderLine => {
      const { edge, from } = line;
      const to = { ...line.to, yPt: endPt };
      if (edge === "bottom") return { ...line, from: { ...from, yPt: endPt }, to };
      return edge === "left" || edge === "right" ? { ...line, to } : line;
    }),
  };
}
