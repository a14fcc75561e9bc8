// Paragraphs with equal borders or shading, and equal edges, stand in one box.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { ParagraphBorderEdges } from "../blocks/paragraph-layout-request.ts";

export function paragraphBorderEdgesOf(
  previous: Block | undefined,
  paragraph: Paragraph,
  next: Block | undefined,
): ParagraphBorderEdges {
  if (!paragraph.borders && !paragraph.shading) return { top: "top", bottom: "bottom" };
  // Of two paragraphs in one box, the lower one draws the line between them as its top edge, so a
  // shared bottom edge is none.
  const hasLineBetween = !!paragraph.borders?.between;
  return {
    top: sharesBox(previous, paragraph) ? (hasLineBetween ? "between" : "none") : "top",
    bottom: sharesBox(next, paragraph) ? "none" : "bottom",
  };
}

function sharesBox(neighbour: Block | undefined, paragraph: Paragraph): boolean {
  return neighbour?.type === "paragraph" && boxOf(neighbour) === boxOf(paragraph);
}

/**
 * Borders count before shading: paragraphs with equal borders and edges share a box even if their
 * shading differs.
 */
function boxOf({
  borders,
  shading,
  indentLeft = 0,
  indentRight = 0,
  indentFirst = 0,
}: Paragraph): string {
  // A hanging first line moves the box outwards: 36 with -18 starts at 18. A positive first indent
  // leaves it at 36.
  const startPt = indentLeft + Math.min(0, indentFirst);
  return JSON.stringify([borders ?? shading ?? null, startPt, indentRight]);
}
