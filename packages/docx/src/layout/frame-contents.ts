// What text frames hold. Each of their paragraphs is measured by itself and has to know the
// others, so those of long frames are remembered.

import type { FrameGroup, FrameMember } from "../blocks/frame-groups.ts";
import type { ParagraphNode } from "../blocks/paragraph-node.ts";

/** Lays a paragraph out at the page's corner. */
export type LayoutMember = (member: FrameMember, widthPt: number) => ParagraphNode;

export interface FrameContent {
  readonly nodes: readonly ParagraphNode[];
  /** Where each paragraph begins, below the frame's upper edge. */
  readonly topsPt: readonly number[];
  readonly heightPt: number;
}

interface KnownContent {
  readonly widthPt: number;
  readonly place: readonly unknown[];
  readonly content: FrameContent;
}

/** The paragraphs of shorter frames are remembered one by one. */
const LONG_FRAME = 16;
/** Frames are laid out with and without the width that they ask for themselves. */
const REMEMBERED = 2;

export class FrameContents {
  readonly #known = new WeakMap<FrameGroup, readonly KnownContent[]>();

  /** `place`: all that the layout of a paragraph depends on. */
  of(
    group: FrameGroup,
    widthPt: number,
    place: readonly unknown[],
    layoutMember: LayoutMember,
  ): FrameContent {
    if (group.members.length < LONG_FRAME) return layOut(group, widthPt, layoutMember);
    const known = this.#known.get(group) ?? [];
    const same = known.find(
      (one) => one.widthPt === widthPt && one.place.every((part, at) => part === place[at]),
    );
    if (same) return same.content;
    const content = layOut(group, widthPt, layoutMember);
    this.#known.set(group, [{ widthPt, place, content }, ...known].slice(0, REMEMBERED));
    return content;
  }
}

function layOut(
  { members }: FrameGroup,
  widthPt: number,
  layoutMember: LayoutMember,
): FrameContent {
  const nodes = members.map((member) => layoutMember(member, widthPt));
  let heightPt = 0;
  const topsPt = nodes.map(({ advancePt }) => {
    heightPt += advancePt;
    return heightPt - advancePt;
  });
  return { nodes, topsPt, heightPt };
}
