// Paragraphs that show nothing but the drawings anchored to them. Their mark is hidden,
// so they take no room, and belong to the paragraph that follows.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph, Run } from "@orvane/core/models/word-text";

const carriers = new WeakSet<Paragraph>();

export function isAnchorCarrier(paragraph: Paragraph): boolean {
  return carriers.has(paragraph);
}

export function noteAnchorCarriers(blocks: readonly Block[]): void {
  const visibleBehind = visibleBlocks(blocks);
  for (const [index, block] of blocks.entries()) {
    if (block.type !== "paragraph" || !carriesAnchorsOnly(block)) continue;
    const next = visibleBehind(index);
    const isJoined =
      next?.type === "paragraph" && !next.pageBreakBefore && next.framePr?.framed !== "frame";
    if (isJoined) carriers.add(block);
  }
}

/** One that has neither text nor a mark to show. */
export function isHiddenParagraph(block: Block): boolean {
  return block.type === "paragraph" && block.markVanish === true && block.runs.length === 0;
}

/** No text shows its hidden paragraphs, unless it ends with one. */
export function isPassedOver(blocks: readonly Block[], index: number): boolean {
  const block = blocks[index];
  return block !== undefined && index < blocks.length - 1 && isHiddenParagraph(block);
}

/** Answers for one place after the other: hidden paragraphs may be many. */
export function visibleBlocks(blocks: readonly Block[]): (index: number) => Block | undefined {
  let at = 0;
  return (index) => {
    at = Math.max(at, index + 1);
    while (at < blocks.length && isHiddenParagraph(blocks[at]!)) at += 1;
    return blocks[at];
  };
}

function carriesAnchorsOnly(paragraph: Paragraph): boolean {
  const { markVanish, framePr, numbering, shading, borders, runs } = paragraph;
  if (!markVanish || framePr || numbering || shading) return false;
  if (Object.values(borders ?? {}).some((border) => border)) return false;
  return runs.some(hasAnchor) && runs.every((run) => hasAnchor(run) || isEmpty(run));
}

function hasAnchor(run: Run): boolean {
  return "__anchorAcquisition" in run && run.__anchorAcquisition !== undefined;
}

function isEmpty(run: Run): boolean {
  return run.type === "anchorHost" || (run.type === "text" && run.text === "");
}
