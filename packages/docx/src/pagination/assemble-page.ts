// Makes a page that is full into the record that is painted: stories in their bands, notes
// at the foot, the body between them.

import { type Affine, identity, invert, multiply, translation } from "@orvane/core/canvas/affine";
import { withObjectsThrough } from "../anchors/upright-objects.ts";
import type { LaidOutPage, PageLayer, PageRoot } from "../layout/laid-out-page.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import { joinBoxes } from "../paragraph/joined-boxes.ts";
import { sliceParagraph } from "../paragraph/slice-paragraph.ts";
import { holdsPageObjects, translateBlock } from "../paragraph/translate-nodes.ts";
import { paintPageBackground } from "../prepare/page-background.ts";
import type { SectionLayout } from "../prepare/section-layout.ts";
import { sheetOf, standUp, standUpObjects } from "../prepare/vertical-section.ts";
import type { BorderLine } from "../text/placement/border-lines.ts";
import type { RectPt } from "../text/rects.ts";
import { alignPage } from "./align-page.ts";
import type { FlowPosition } from "./flow-position.ts";
import { risenNoteTops } from "./note-stack.ts";
import { planPageBorders } from "./page-borders.ts";
import type { PageDraft, PageRegion, PlacedStory } from "./page-draft.ts";
import { deepestPt } from "./page-regions.ts";

const COLUMN_RULE_PT = 0.75;

/**
 * Alignment has to come first, because body, endnotes and column rules all take their places from
 * it. Body and notes also pass through standing, which turns them on vertical pages, while header
 * and footer roots go in as they are.
 */
export function assemblePage(session: LayoutSession, draft: PageDraft): LaidOutPage {
  const { start, scene, header, footer, noteAreas, regions } = draft;
  const { section } = start;
  const { nodes, endnotes, shiftPt } = alignPage(draft);
  const tops = risenNoteTops(draft);
  const { context } = section;
  const noteRoots = (placed: PlacedStory, topPt?: number) =>
    storyRoots("notes", placed, topPt).flatMap((root) => standing(context, loweredText(root)));
  // Column rules are computed from the regions, which alignPage leaves alone, so the shift goes
  // into their matrix. It applies before the section's own transform, and the band is therefore
  // taken at the shifted height.
  return {
    ...emptySheet(session, start),
    pageNumber: scene.pageNumber,
    roots: [
      ...storyRoots("header", header),
      ...joinBoxes(nodes).flatMap((node) =>
        standing(context, { layer: "body", node, pointToPage: identity }),
      ),
      ...noteAreas.flatMap((area) => area.parts.flatMap((part) => noteRoots(part, tops.get(area)))),
      ...endnotes.flatMap((part) => noteRoots(part)),
      ...storyRoots("footer", footer),
    ],
    rules: regions.flatMap(columnRules).map((line) => ({
      line,
      pointToPage: multiply(standUp(context, bandOf(line, shiftPt)), translation(0, shiftPt)),
    })),
    border: planPageBorders(session.input, draft),
  };
}

/** An empty page comes between two that have to lie on the same side of their sheets. */
export function assembleBlankPage(
  session: LayoutSession,
  position: FlowPosition,
  displayNumber: number,
): LaidOutPage {
  const { format = "decimal" } = position.section.pageNumbering;
  return {
    ...emptySheet(session, position),
    pageNumber: { displayNumber, format },
    roots: [],
    rules: [],
  };
}

function emptySheet({ input }: LayoutSession, { section, pageIndex }: FlowPosition) {
  const { pageWidth: widthPt, pageHeight: heightPt } = sheetOf(section.context).geometry;
  const { sectionOccurrenceId } = section;
  const background =
    input.pageBackground && paintPageBackground(input.pageBackground, widthPt, heightPt);
  return { pageIndex, widthPt, heightPt, sectionOccurrenceId, background };
}

/**
 * A missing story gives no roots. Blocks keep their coordinates within the story and share one
 * matrix, and topPt is added to the origin, so a note area without an entry in tops stays at its
 * origin.
 */
function storyRoots(layer: PageLayer, placed: PlacedStory | undefined, topPt = 0): PageRoot[] {
  if (!placed) return [];
  const { story, origin } = placed;
  const pointToPage: Affine = translation(origin.xPt, topPt + origin.yPt);
  return story.blocks.map((node) => ({ layer, node, pointToPage }));
}

/** Notes are laid out at the head of the page, and leave behind there what it holds. */
function loweredText(root: PageRoot): PageRoot {
  const { node, pointToPage } = root;
  if (!holdsPageObjects(node)) return root;
  const { e, f } = pointToPage;
  // The matrix would carry everything in the node, objects of the page included. So its vertical
  // part goes into the block: with f at 600, text at 5 moves to 605 and the matrix keeps only e.
  // This needs a plain translation, as storyRoots makes it, and so has to come before standing.
  return { ...root, node: translateBlock(node, 0, f), pointToPage: translation(e, 0) };
}

/** On pages whose lines run down, each line stands in a root of its own where it has to. */
function standing(section: SectionLayout, root: PageRoot): PageRoot[] {
  const { vertical } = section;
  if (!vertical) return [root];
  const { node, pointToPage: toFlow } = root;
  // The band is measured in the flow, hence the added offset, while the matrix takes the node's
  // own points through toFlow first.
  const inBand = ({ yPt, heightPt }: RectPt) =>
    multiply(standUp(section, { yPt: yPt + toFlow.f, heightPt }), toFlow);
  // Tables, and paragraphs in other writing modes, are stood up as a whole, by the band of their
  // full height.
  if (vertical.writingMode !== "vertical-lr" || node.kind !== "paragraph")
    return [{ ...root, pointToPage: inBand(node.flowBounds) }];
  const lines = node.lines.map((_, at) => sliceParagraph(node, at, at + 1));
  return (lines.length > 0 ? lines : [node]).map((part) => {
    const pointToPage = inBand(part.lines[0]?.bounds ?? part.flowBounds);
    const [fromPage, ofObjects] = [invert(pointToPage), standUpObjects(section)];
    // Objects must not follow the matrix of the single line they come with. Going through its
    // inverse cancels it: pointToPage times change is ofObjects times toFlow, the same for each
    // line. If either matrix is missing, the part stays as it is.
    const change = fromPage && ofObjects && multiply(fromPage, multiply(ofObjects, toFlow));
    return { ...root, pointToPage, node: change ? withObjectsThrough(part, change) : part };
  });
}

function bandOf({ from, to }: BorderLine, topPt: number) {
  const yPt = Math.min(from.yPt, to.yPt);
  return { yPt: yPt + topPt, heightPt: Math.abs(to.yPt - from.yPt) };
}

function columnRules(region: PageRegion): BorderLine[] {
  const { section, columns, topPt } = region;
  const endPt = deepestPt(region);
  if (!section.context.columnSeparator || endPt <= topPt) return [];
  const inOrder = columns.toSorted((one, other) => one.xPt - other.xPt);
  // Without the first column, at is the index of the column to the left, so a single column gets
  // no rule and three get two.
  return inOrder.slice(1).map(({ xPt }, at) => {
    const before = inOrder[at] ?? { xPt, wPt: 0 };
    // Halfway across the gap: a column at 20 that is 75 wide and one at 105 give (20 + 75 + 105) /
    // 2 = 100.
    const middlePt = (before.xPt + before.wPt + xPt) / 2;
    return {
      from: { xPt: middlePt, yPt: topPt },
      to: { xPt: middlePt, yPt: endPt },
      color: "000000",
      widthPt: COLUMN_RULE_PT,
      authoredStyle: "single",
      style: "solid",
    };
  });
}
