// What the layout of a paragraph is told about it, wherever the paragraph stands: in the body,
// in a cell, a note, a header or a box.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { DocumentLayoutOptions } from "../paragraph/line-context.ts";
import type {
  ParagraphBorderEdges,
  ParagraphLayoutRequest,
} from "../paragraph/paragraph-layout-request.ts";
import type { ParagraphContinuation } from "../paragraph/paragraph-line-layout.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import { frameKey } from "../prepare/frame-groups.ts";
import type { SectionLayout, StoryContext } from "../prepare/section-layout.ts";
import { isDrawn } from "../text/placement/border-lines.ts";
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

/**
 * Paragraphs with equal borders or shading, and equal edges, stand in one box.
 * `splitsOnEdgeChange`: only paragraphs whose borders are all alike share a box.
 */
function paragraphBorderEdgesOf(
  previous: Block | undefined,
  paragraph: Paragraph,
  next: Block | undefined,
  splitsOnEdgeChange: boolean,
): ParagraphBorderEdges {
  if (!paragraph.borders && !paragraph.shading) return { top: "top", bottom: "bottom" };
  return {
    top: edgeBetween(previous, paragraph, splitsOnEdgeChange) ?? "top",
    bottom: edgeBetween(paragraph, next, splitsOnEdgeChange) ? "none" : "bottom",
  };
}

/** Undefined where the box of the upper one ends. */
function edgeBetween(
  upper: Block | undefined,
  lower: Block | undefined,
  splitsOnEdgeChange: boolean,
): "between" | "none" | undefined {
  if (upper?.type !== "paragraph" || lower?.type !== "paragraph") return undefined;
  if (frameOf(upper) !== frameOf(lower)) return undefined;
  if (boxOf(upper) === boxOf(lower)) return lower.borders?.between ? "between" : "none";
  return !splitsOnEdgeChange && isOpenBetween(upper, lower) ? "none" : undefined;
}

function frameOf({ framePr }: Paragraph): string | undefined {
  return framePr && frameKey(framePr);
}

function boxOf(paragraph: Paragraph): string {
  const { borders, shading } = paragraph;
  return JSON.stringify([borders ?? shading ?? null, edgesOf(paragraph)]);
}

/** Authors also make one box of a paragraph with a top, some with sides, and one with a foot. */
function isOpenBetween(upper: Paragraph, lower: Paragraph): boolean {
  const [above, below] = [upper.borders?.bottom, lower.borders?.top];
  if ((above && isDrawn(above)) || (below && isDrawn(below))) return false;
  const [one, other] = [upper, lower].map((paragraph) => {
    const { borders, shading } = paragraph;
    const sides = [borders?.left, borders?.right];
    const hasSides = sides.some((side) => side && isDrawn(side));
    return hasSides && JSON.stringify([sides, shading, edgesOf(paragraph)]);
  });
  return one !== false && one === other;
}

function edgesOf({
  indentLeft = 0,
  indentRight = 0,
  indentFirst = 0,
}: Paragraph): readonly number[] {
  return [indentLeft + Math.min(0, indentFirst), indentRight];
}
