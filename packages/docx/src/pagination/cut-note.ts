// The part of a note that stands on this page. Paragraphs are cut between lines, tables
// are not.

import type { LaidOutStory } from "../anchors/text-box-node.ts";
import type { BlockNode } from "../blocks/paragraph-node.ts";
import { sliceParagraph } from "../blocks/slice-paragraph.ts";
import { fits } from "./fits.ts";
import type { NoteCursor } from "./flow-position.ts";

export interface NotePart {
  /** Its blocks keep their places in the whole story. */
  readonly part: LaidOutStory;
  readonly next?: NoteCursor;
}

/** Undefined when not even one line fits, unless one has to. */
export function cutNote(
  story: LaidOutStory,
  cursor: NoteCursor | undefined,
  heightPt: number,
  atLeastOneLine = false,
): NotePart | undefined {
  const { blockIndex: firstIndex, lineStart } = cursor ?? { blockIndex: 0, lineStart: 0 };
  const blocks: BlockNode[] = [];
  let topPt: number | undefined;
  let next: NoteCursor | undefined;
  for (const [index, block] of story.blocks.entries()) {
    if (index < firstIndex) continue;
    const start = index === firstIndex ? lineStart : 0;
    const rest =
      start > 0 && block.kind === "paragraph"
        ? sliceParagraph(block, start, block.lines.length)
        : block;
    // Heights count from the top of what is left, not of the story: a rest that begins at 40 with
    // 30 points of room must end by 70.
    topPt ??= rest.flowBounds.yPt;
    const limitPt = topPt + heightPt;
    const mustTake = atLeastOneLine && blocks.length === 0;
    // Where something has to be taken, a table or a single line goes in whole even if it is too
    // high, since neither is cut further.
    if (
      fits(endPt(rest), limitPt) ||
      (mustTake && (rest.kind === "table" || rest.lines.length <= 1))
    ) {
      blocks.push(rest);
      continue;
    }
    // A table counts no lines here, so it goes on whole to the next part.
    const lineCount = rest.kind === "paragraph" ? fittingLines(rest.lines, limitPt, mustTake) : 0;
    if (rest.kind === "paragraph" && lineCount > 0) blocks.push(sliceParagraph(rest, 0, lineCount));
    next = { blockIndex: index, lineStart: start + lineCount };
    break;
  }
  // Nothing was taken, so the caller's cursor still holds and next is dropped.
  const last = blocks.at(-1);
  if (!last) return undefined;
  const top = topPt ?? 0;
  const advancePt = endPt(last) - top;
  const flowBounds = { ...story.flowBounds, yPt: top, heightPt: advancePt };
  return { part: { ...story, blocks, flowBounds, advancePt }, ...(next && { next }) };
}

function endPt({ flowBounds }: BlockNode): number {
  return flowBounds.yPt + flowBounds.heightPt;
}

function fittingLines(
  lines: Extract<BlockNode, { kind: "paragraph" }>["lines"],
  limitPt: number,
  mustTake: boolean,
): number {
  // No match gives -1, which means that no line reaches too low, so all of them count.
  const count = lines.findIndex(({ bounds, advancePt }) => !fits(bounds.yPt + advancePt, limitPt));
  return Math.max(count < 0 ? lines.length : count, mustTake ? 1 : 0);
}
