// Some sections set their text in the middle or at the foot of a page that is not full. What
// follows the text moves with it; what stands on the page itself stays.

import type { PlacedNode } from "../layout/early-floats.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import { translateBlock } from "../paragraph/translate-nodes.ts";
import { mostOf } from "../tables/column-limits.ts";
import { overlap, type RectPt } from "../text/rects.ts";
import { standsInText } from "./note-stack.ts";
import type { PageDraft } from "./page-draft.ts";
import { deepestPt } from "./page-regions.ts";

type AlignedPage = Pick<PageDraft, "endnotes"> & {
  readonly nodes: readonly BlockNode[];
  /** How far down the text has moved. */
  readonly shiftPt: number;
};

export function alignPage(draft: PageDraft): AlignedPage {
  const shiftPt = alignmentShift(draft);
  const { nodes, endnotes } = draft;
  if (shiftPt === 0) return { nodes: nodes.map(({ node }) => node), endnotes, shiftPt };
  return {
    shiftPt,
    nodes: nodes.map((placed) =>
      standsOnPage(placed) ? placed.node : translateBlock(placed.node, 0, shiftPt),
    ),
    endnotes: endnotes.map(({ story, origin }) => ({
      story,
      origin: { ...origin, yPt: origin.yPt + shiftPt },
    })),
  };
}

/**
 * So much of the free room stands above the text. Lines that would fill their page stay at
 * its top.
 */
const shares = { top: 0, both: 0, center: 0.5, bottom: 1 } as const;

function alignmentShift(draft: PageDraft): number {
  const { regions, contentBottomPt, noteAreas, nodes } = draft;
  const [region, second] = regions;
  if (!region || second || noteAreas.length > 0) return 0;
  const { verticalAlignment } = region.section.context;
  const share = shares[verticalAlignment];
  if (share === 0) return 0;
  const moving = nodes.filter((placed) => !standsOnPage(placed));
  const ends = moving.flatMap(({ node, placement, floats }) => [
    ...(placement ? [node.flowBounds] : []),
    ...floats.filter(standsInText).map(({ bounds }) => bounds),
  ]);
  const lowestPt = Math.max(
    deepestPt(region),
    mostOf(ends, ({ yPt, heightPt }) => yPt + heightPt),
  );
  const shiftPt = share * Math.max(0, contentBottomPt - lowestPt);
  // Text that has found its way around an object would come to stand on it.
  const fixed = fixedObjects(draft);
  const isInWay = moving.some(({ node }) =>
    textOf(node).some((box) =>
      fixed.some((object) => overlap({ ...box, yPt: box.yPt + shiftPt }, object)),
    ),
  );
  return isInWay ? 0 : shiftPt;
}

function standsOnPage({ placement }: PlacedNode): boolean {
  return placement?.sectionFlowOwnership === "page";
}

function fixedObjects({ scene, nodes }: PageDraft): readonly RectPt[] {
  const shapes = scene.floats.flatMap((float) =>
    standsInText(float) ? [] : float.exclusionBounds,
  );
  return [...shapes, ...nodes.filter(standsOnPage).map(({ node }) => node.flowBounds)];
}

function textOf(node: BlockNode): readonly RectPt[] {
  return node.kind === "paragraph" ? node.lines.map(({ bounds }) => bounds) : [node.flowBounds];
}
