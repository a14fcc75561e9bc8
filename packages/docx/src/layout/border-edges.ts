// Paragraphs with equal borders and indents stand in one box.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { ParagraphBorderEdges } from "../blocks/paragraph-layout-request.ts";

export function paragraphBorderEdgesOf(
  previous: Block | undefined,
  paragraph: Paragraph,
  next: Block | undefined,
): ParagraphBorderEdges {
  if (!paragraph.borders) return { top: "top", bottom: "bottom" };
  const hasLineBetween = !!paragraph.borders.between;
  return {
    top: sharesBox(previous, paragraph) ? (hasLineBetween ? "between" : "none") : "top",
    bottom: sharesBox(next, paragraph) ? "none" : "bottom",
  };
}

function sharesBox(neighbour: Block | undefined, paragraph: Paragraph): boolean {
  if (neighbour?.type !== "paragraph" || !neighbour.borders) return false;
  const box = ({ borders, indentLeft = 0, indentRight = 0 }: Paragraph) =>
    JSON.stringify([borders, indentLeft, indentRight]);
  return box(neighbour) === box(paragraph);
}
