// "Automatic" space before and after a paragraph, as web pages have it: none at the edges
// of the text and none between the entries of a list.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";

const AUTO_SPACE_PT = 14;
const PLAIN_AUTO_SPACE_PT = 5;

export interface SpacingNeighbours {
  readonly previous: Block | undefined;
  readonly next: Block | undefined;
  /** Whether the start and the end of the text count as edges. */
  readonly edges: { readonly start: boolean; readonly end: boolean };
}

const alone: SpacingNeighbours = {
  previous: undefined,
  next: undefined,
  edges: { start: false, end: false },
};

export function resolveAutoSpacing(
  paragraph: Paragraph,
  isPlain: boolean,
  { previous, next, edges }: SpacingNeighbours = alone,
): Paragraph {
  const { beforeAutospacing, afterAutospacing } = paragraph;
  if (!beforeAutospacing && !afterAutospacing) return paragraph;
  const spacePt = isPlain ? PLAIN_AUTO_SPACE_PT : AUTO_SPACE_PT;
  const sideOf = (neighbour: Block | undefined, isEdge: boolean) =>
    (!neighbour && isEdge) || isSameList(paragraph, neighbour) ? 0 : spacePt;
  return {
    ...paragraph,
    ...(beforeAutospacing && { spaceBefore: sideOf(previous, edges.start) }),
    ...(afterAutospacing && { spaceAfter: sideOf(next, edges.end) }),
  };
}

function isSameList({ numbering }: Paragraph, neighbour: Block | undefined): boolean {
  return !!numbering && neighbour?.type === "paragraph" && !!neighbour.numbering;
}
