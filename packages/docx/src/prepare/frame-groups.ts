// Text frames and drop caps. Neighbouring paragraphs that ask for the same frame stand in
// it together, below each other.

import type { Block } from "@orvane/core/models/word-document";
import type { FramePr, Paragraph } from "@orvane/core/models/word-text";
import { isPassedOver } from "./anchor-carriers.ts";

export interface FrameGroup {
  readonly id: string;
  readonly framePr: FramePr;
  /** The frame belongs to the first of its paragraphs. */
  readonly members: readonly FrameMember[];
}
export interface FrameMember {
  readonly paragraph: Paragraph;
  /** The index in the list of blocks. */
  readonly index: number;
}

/** Each paragraph in a frame, with all that stand there. */
export function groupFrameParagraphs(blocks: readonly Block[]): ReadonlyMap<Paragraph, FrameGroup> {
  const groups = new Map<Paragraph, FrameGroup>();
  let open: { readonly key: string; readonly members: FrameMember[] } | undefined;
  for (const [index, paragraph] of blocks.entries()) {
    const framePr = paragraph.type === "paragraph" ? paragraph.framePr : undefined;
    if (paragraph.type !== "paragraph" || !framePr) {
      open = undefined;
      continue;
    }
    const key = frameKey(framePr);
    if (open?.key !== key) open = { key, members: [] };
    if (isPassedOver(blocks, index)) continue;
    // A frame ends with its page.
    if (paragraph.pageBreakBefore) open = { key, members: [] };
    open.members.push({ paragraph, index });
    const first = open.members[0];
    const known = first && groups.get(first.paragraph);
    groups.set(paragraph, known ?? { id: `${key}:${index}`, framePr, members: open.members });
  }
  return groups;
}

export function frameKey(frame: FramePr): string {
  const { hAnchor, vAnchor, x, xAlign, y, yAlign, w, h, hRule, wrap, hSpace, vSpace } = frame;
  const place = [hAnchor, vAnchor, x, xAlign, y, yAlign];
  return [...place, w, h, hRule, wrap, hSpace, vSpace, frame.textDirection].join("|");
}
