// What the layout of a paragraph is told about it, wherever the paragraph stands: in the body,
// in a cell, a note, a header or a box.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { DocumentLayoutOptions } from "../paragraph/line-context.ts";
import type { ParagraphLayoutRequest } from "../paragraph/paragraph-layout-request.ts";
import type { ParagraphContinuation } from "../paragraph/paragraph-line-layout.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import type { SectionLayout, StoryContext } from "../prepare/section-layout.ts";
import { paragraphBorderEdgesOf } from "./border-edges.ts";
import { resolveParagraphLineContext } from "./resolve-line-context.ts";

type Derived =
  | "id"
  | "ordinaryFlow"
  | "context"
  | "paragraphBorderEdges"
  | "continuesFromPrevious"
  | "sourceRangeStart";

export interface FlowingParagraph extends Omit<ParagraphLayoutRequest, Derived> {
  readonly paragraph: Paragraph;
  /** The path ends with the paragraph's place among the blocks of its flow. */
  readonly source: StorySource;
  readonly blocks: readonly Block[];
  readonly story: StoryContext;
  readonly section: SectionLayout;
  /** The paragraph was begun earlier, and goes on from here. */
  readonly cursor: ParagraphContinuation | undefined;
}

export function paragraphRequest(
  { paragraph, blocks, story, section, cursor, ...place }: FlowingParagraph,
  options: DocumentLayoutOptions,
): ParagraphLayoutRequest {
  const { source } = place;
  const index = source.path.at(-1) ?? 0;
  const splitsBoxes =
    story.mainBodyFlow === true && options.compat.paragraphBorderBoxSplitsOnEdgeChange;
  return {
    ...place,
    id: sourceKey(source),
    ordinaryFlow: true,
    context: resolveParagraphLineContext(paragraph, options, section, story),
    paragraphBorderEdges: paragraphBorderEdgesOf(
      blocks[index - 1],
      paragraph,
      blocks[index + 1],
      splitsBoxes,
    ),
    ...(cursor && { continuesFromPrevious: true, sourceRangeStart: cursor.sourceRangeStart }),
  };
}
