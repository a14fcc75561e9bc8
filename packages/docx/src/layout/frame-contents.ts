// What text frames hold. Each of their paragraphs is measured by itself and has to know the
// others, so those of long frames are remembered.

import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { FrameGroup, FrameMember } from "../prepare/frame-groups.ts";
import type { ParagraphLayouter } from "./paragraph-layouter.ts";
import type { FlowingParagraph } from "./paragraph-request.ts";

export interface FrameContent {
  /** The last ones are missing where no page can hold them all. */
  readonly nodes: readonly ParagraphNode[];
  /** Where each paragraph begins, below the frame's upper edge. */
  readonly topsPt: readonly number[];
  readonly heightPt: number;
}

interface KnownContent {
  readonly widthPt: number;
  readonly asked: FlowingParagraph;
  readonly content: FrameContent;
}

/** The paragraphs of shorter frames are remembered one by one. */
const LONG_FRAME = 16;
/** Frames are laid out with and without the width that they ask for themselves. */
const REMEMBERED = 2;

export class FrameContents {
  readonly #paragraphs: ParagraphLayouter;
  readonly #known = new WeakMap<FrameGroup, readonly KnownContent[]>();

  constructor(paragraphs: ParagraphLayouter) {
    this.#paragraphs = paragraphs;
  }

  /** `asked` is any paragraph of the frame, as it would stand in the text around. */
  of(group: FrameGroup, widthPt: number, asked: FlowingParagraph): FrameContent {
    if (group.members.length < LONG_FRAME) return this.#layOut(group, widthPt, asked);
    const known = this.#known.get(group) ?? [];
    const same = known.find((one) => one.widthPt === widthPt && isSameText(one.asked, asked));
    if (same) return same.content;
    const content = this.#layOut(group, widthPt, asked);
    this.#known.set(group, [{ widthPt, asked, content }, ...known].slice(0, REMEMBERED));
    return content;
  }

  #layOut({ members }: FrameGroup, widthPt: number, asked: FlowingParagraph): FrameContent {
    const nodes: ParagraphNode[] = [];
    const topsPt: number[] = [];
    let heightPt = 0;
    for (const member of members) {
      if (heightPt > asked.section.geometry.pageHeight) break;
      const node = this.#layOutMember(member, widthPt, asked);
      nodes.push(node);
      topsPt.push(heightPt);
      heightPt += node.advancePt;
    }
    return { nodes, topsPt, heightPt };
  }

  /** At the page's corner, and alike for whichever member of the frame is asked. */
  #layOutMember(
    { paragraph, index }: FrameMember,
    availableWidthPt: number,
    { source, section, placement, frozenAnchorFrames: _inText, ...around }: FlowingParagraph,
  ): ParagraphNode {
    const asked: FlowingParagraph = {
      ...around,
      paragraph,
      source: { ...source, path: [...source.path.slice(0, -1), index] },
      section,
      placement: {
        ...placement,
        startYPt: 0,
        paragraphXPt: 0,
        availableWidthPt,
        // No frame is higher than its page.
        neededYPt: section.geometry.pageHeight,
        suppressSpaceBefore: false,
      },
      exclusions: [],
      anchorCollisions: [],
    };
    return this.#paragraphs.layout(asked).layout;
  }
}

function isSameText(one: FlowingParagraph, other: FlowingParagraph): boolean {
  return (
    one.environment === other.environment &&
    one.section === other.section &&
    one.flowDomainId === other.flowDomainId
  );
}
