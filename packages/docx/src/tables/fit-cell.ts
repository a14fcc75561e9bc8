// How much of a cell's content fits into a height: whole blocks, then lines of the next
// paragraph or rows of the next nested table.

import type { BlockNode, ParagraphNode } from "../blocks/paragraph-node.ts";
import { sliceParagraph } from "../blocks/slice-paragraph.ts";
import { widowRule } from "../blocks/widow-rule.ts";
import type { AcquiredCell } from "./acquire-table.ts";
import { cutTable } from "./cut-table.ts";
import { standsOnPage } from "./story-floats.ts";
import type { CellCursor } from "./table-cursor.ts";
import type { PlacedBlock, TableNode } from "./table-node.ts";

const TOLERANCE_PT = 0.01;

export interface CellRoom {
  readonly heightPt: number;
  /** What an empty page offers. */
  readonly freshHeightPt: number;
  /** There is a better place for what would be torn apart here. */
  readonly canRelocate: boolean;
  /** At least one line goes here, whether it fits or not. */
  readonly mustTake: boolean;
}

export interface CellFit {
  /** Offsets count from the top of the content. */
  readonly blocks: readonly PlacedBlock[];
  readonly heightPt: number;
  /** Absent when the cell is complete. */
  readonly next?: CellCursor;
}

export const cellStart: CellCursor = {
  blockIndex: 0,
  paragraphLineStart: 0,
};

export const endless: CellRoom = {
  heightPt: Number.POSITIVE_INFINITY,
  freshHeightPt: Number.POSITIVE_INFINITY,
  canRelocate: false,
  mustTake: true,
};

/**
 * Walks the blocks from the cursor on and stops at the first that leaves something over. The
 * `next` of the result is the `start` of the following call, so a block that is cut appears in
 * both results, with different lines or rows.
 */
export function fitCell(cell: AcquiredCell, start: CellCursor, room: CellRoom): CellFit {
  const { blocks } = cell.content;
  const taken: PlacedBlock[] = [];
  let heightPt = 0;
  // From the places that the blocks have in the whole cell to those that they have here.
  let shiftPt: number | undefined;
  for (let blockIndex = start.blockIndex; blockIndex < blocks.length; blockIndex += 1) {
    const block = blocks[blockIndex]!;
    // It adds no height and leaves the shift alone, so the offset of the block after it does not
    // change.
    if (standsOnPage(block)) {
      taken.push({ layout: block, offsetPt: block.flowBounds.yPt, advancePt: 0 });
      continue;
    }
    const cursor = blockIndex === start.blockIndex ? start : { ...cellStart, blockIndex };
    const isResumed = cursor.paragraphLineStart > 0 || cursor.nestedCursor !== undefined;
    // The first block in the flow stands at the top, whatever space was above it. Later ones keep
    // their distance: if 20 points are taken of a block that ended at 50, the shift is -30, and
    // the next block moves from 56 to 26.
    const offsetPt = shiftPt === undefined ? 0 : block.flowBounds.yPt + shiftPt;
    const left: CellRoom = {
      ...room,
      heightPt: room.heightPt - offsetPt,
      canRelocate: room.canRelocate || (taken.length > 0 && !isResumed),
      mustTake: room.mustTake && taken.length === 0,
    };
    const fit =
      block.kind === "paragraph"
        ? fitParagraph(cell, block, cursor, left)
        : fitNestedTable(block, cursor, left);
    if (fit.layout) {
      const { advancePt } = fit.layout;
      taken.push({ layout: fit.layout, offsetPt, advancePt });
      heightPt = offsetPt + advancePt;
      shiftPt = heightPt - (block.flowBounds.yPt + block.flowBounds.heightPt);
    }
    // Later blocks wait even if they would fit, or the text would lose its order.
    if (fit.next) return { blocks: taken, heightPt, next: fit.next };
  }
  return { blocks: taken, heightPt };
}

interface BlockFit {
  readonly layout?: BlockNode;
  readonly next?: CellCursor;
}

/**
 * Tries the rest of the paragraph in one piece, then finds the first line beyond the room and lets
 * `widowRule` move the cut upwards from there.
 */
function fitParagraph(
  { cell }: AcquiredCell,
  whole: ParagraphNode,
  cursor: CellCursor,
  { heightPt, freshHeightPt, canRelocate, mustTake }: CellRoom,
): BlockFit {
  const { paragraphLineStart: start } = cursor;
  const total = whole.lines.length;
  const layout = start > 0 ? sliceParagraph(whole, start, total) : whole;
  if (layout.advancePt <= heightPt + TOLERANCE_PT) return { layout };
  const limitPt = layout.flowBounds.yPt + heightPt + TOLERANCE_PT;
  const beyond = layout.lines.findIndex(
    ({ bounds, advancePt }) => bounds.yPt + advancePt > limitPt,
  );
  // Only the space below the text is too much.
  if (beyond < 0 && total > 0) return { layout };
  const none: BlockFit = { next: cursor };
  // A single line can't be divided: it goes here whole or not at all. So does a paragraph without
  // lines.
  if (total - start < 2) return mustTake ? { layout } : none;
  const source = cell.content[whole.source.path.at(-1) ?? -1];
  const { keepLines = false, widowControl = true } = source?.type === "paragraph" ? source : {};
  const mayMove = canRelocate && start === 0;
  if (keepLines && mayMove && whole.advancePt <= freshHeightPt) return none;
  let end = start + beyond;
  for (; end > start; end -= 1) {
    const verdict = widowRule({ widowControl, start, end, total, canRelocate: mayMove });
    if (verdict === "accept") break;
    // The step of the loop takes this down to `start`, which ends it without an accepted line.
    if (verdict === "relocate") end = start + 1;
  }
  if (end === start) {
    // A forced line goes here against the widow rule, or the cursor would never advance.
    if (!mustTake) return none;
    end = start + 1;
  }
  return {
    layout: sliceParagraph(whole, start, end),
    next: { ...cursor, paragraphLineStart: end },
  };
}

/**
 * Cuts between or within rows through `cutTable`. Unlike `cutInText`, it hands on no `keepsRows`,
 * so rows that are kept together in a nested table part where the room ends.
 */
function fitNestedTable(
  table: TableNode,
  cursor: CellCursor,
  { heightPt, freshHeightPt, mustTake }: CellRoom,
): BlockFit {
  const { nestedCursor } = cursor;
  const { uncut, flowDomainId, flowBounds, advancePt } = table;
  if (!nestedCursor && advancePt <= heightPt + TOLERANCE_PT) return { layout: table };
  if (!uncut) return mustTake ? { layout: table } : { next: cursor };
  const origin = { xPt: flowBounds.xPt - uncut.frame.offsetPt, yPt: 0 };
  const band = { flowDomainId, origin, heightPt, freshHeightPt, mustTake };
  const { fragment, next } = cutTable(uncut, band, nestedCursor);
  // A fragment without rows gives no layout, so `fitCell` adds no height and only passes the
  // cursor on.
  return {
    ...(fragment.rows.length > 0 && { layout: fragment }),
    ...(next && { next: { ...cursor, nestedCursor: next } }),
  };
}
