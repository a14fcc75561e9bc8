// The rows that stand on one page, as a table of their own: cells in their places, and the
// lines around them.

import { getOrMake } from "@orvane/core/get-or-make";
import type { Table } from "@orvane/core/models/word-tables";
import type { FlowPart } from "../flow/flow-cursor.ts";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import { translateBlock, translateInCell } from "../paragraph/translate-nodes.ts";
import { TextLine } from "../text/placement/text-line.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { AcquiredRow, AcquiredTable } from "./acquire-table.ts";
import { cellGap, type SideLengths, standsApart } from "./cell-margins.ts";
import { sumOf } from "./column-limits.ts";
import type { MergedCell } from "./merged-cells.ts";
import type { PlacedBlock, TableCellNode, TableNode, TableRowNode } from "./table-node.ts";
import {
  diagonalLines,
  ruledCell,
  ruleLines,
  ruleRoomPt,
  spacedLines,
  tableRules,
} from "./table-rules.ts";
import { verticalTransform } from "./vertical-cells.ts";

/** A row, or a part of one, as it stands on the page. */
export interface RowPiece {
  /**
   * Its cells and fits run in step: the fit at an index belongs to the cell at the same index.
   */
  readonly row: AcquiredRow;
  /**
   * Counts rows of the whole table, not of this page. The shifts of rows are looked up by it,
   * while offsets and merges count by the place in the list of pieces.
   */
  readonly rowIndex: number;
  /**
   * Without the line below the table, which rowOffsets adds to the last piece.
   */
  readonly heightPt: number;
  /** One for each cell; those of merged cells only count in the last row of the merge. */
  readonly fits: readonly FlowPart[];
  readonly repeatedHeader: boolean;
}

export interface FragmentPlace {
  readonly flowDomainId: string;
  /** The left edge of the column, at the height that the flow has reached. */
  readonly origin: PointPt;
}

/**
 * Gathers the cells that show on this page, works out the lines around them, then the heights at
 * which rows begin, and places rows and cells by those. Offsets must come after the rules, as the
 * last row grows by the width of the bottom line.
 */
export function assembleFragment(
  { table, source, frame }: AcquiredTable,
  pieces: readonly RowPiece[],
  merged: readonly MergedCell[],
  { flowDomainId, origin }: FragmentPlace,
): TableNode {
  const { columnWidthsPt, rowShiftsPt } = frame;
  const { bidiVisual = false } = table;
  // Goes from the place on this page to the row of the table, since a page may begin at any row.
  // Tables without shifts give 0.
  const shiftPt = (at: number) => rowShiftsPt?.[pieces[at]?.rowIndex ?? 0] ?? 0;
  const columnCount = columnWidthsPt.length;
  const widthPt = sumOf(columnWidthsPt, Number);
  const xPt = origin.xPt + frame.offsetPt;
  // Cells of one row come from the pieces, with an end that is exclusive. Those over several rows
  // are left out here, because they arrive in merged with a fit of their own; taking both would
  // place them twice.
  const shown = pieces.flatMap(({ row, fits }, at): MergedCell[] =>
    row.cells.flatMap((cell, index) => {
      const fit = fits[index];
      return cell.rowSpan === 1 && fit ? [{ cell, pieceStart: at, pieceEnd: at + 1, fit }] : [];
    }),
  );
  shown.push(...merged);
  const ruled = shown.map(({ cell, pieceStart, pieceEnd }) =>
    ruledCell(table, cell, pieceStart, pieceEnd),
  );
  const rules = tableRules(ruled, pieces.length, columnCount);
  const isSpaced = standsApart(table);
  // Cells that stand apart have their borders inside their own boxes, so the last row needs no
  // room for a shared line.
  const bottomRulePt = isSpaced ? 0 : ruleRoomPt(rules, pieces.length);
  const opensTable = pieces[0]?.rowIndex === 0 && !pieces[0].repeatedHeader;
  // A table that shares a line with the one above moves up by that line. If the flow is at 46 and
  // the shared line is 1 point wide, the table begins at 45.
  const topPt = origin.yPt - (opensTable ? (table.sharedRulePt ?? 0) : 0);
  // Holds one offset more than there are pieces: row n reaches from entry n to entry n + 1.
  const rowsPt = rowOffsets(topPt, pieces, bottomRulePt);
  const placed = pieces.map((piece, at): TableRowNode => {
    const { rowIndex, repeatedHeader, row } = piece;
    const yPt = rowsPt[at] ?? 0;
    // Taken from the offsets and not from the piece, so that the last row includes the line below
    // it.
    const heightPt = (rowsPt[at + 1] ?? 0) - yPt;
    // A merged cell belongs to the row where it starts. Merged cells were added behind all others,
    // so sorting brings them back into the order of columns.
    const cells = shown
      .filter(({ pieceStart }) => pieceStart === at)
      .toSorted((one, other) => one.cell.columnStart - other.cell.columnStart)
      .map((one) => placeCell(table, one, pieces, cellBox(one, xPt, rowsPt)));
    return {
      logicalRowIndex: rowIndex,
      flowBounds: { xPt: xPt + shiftPt(at), yPt, widthPt, heightPt },
      heightPt,
      repeatedHeader,
      ...(row.row.isHeader && { isHeader: true }),
      cells,
    };
  });
  const bottomPt = rowsPt.at(-1) ?? topPt;
  const flowBounds = { xPt, yPt: topPt, widthPt, heightPt: bottomPt - topPt };
  // Rows that start at the same place share one list of edges.
  const edges = new Map<number, readonly number[]>();
  const edgesOf = (at: number) => {
    const startPt = xPt + shiftPt(at);
    return getOrMake(edges, startPt, () => columnEdges(columnWidthsPt, startPt, bidiVisual));
  };
  // The advance counts from where the flow stood, not from the top of the table. A table of 23
  // points that moved up by 1 advances the flow by 22. Without pieces, the height is 0 and the id
  // ends in the number of rows.
  return {
    kind: "table",
    id: `${sourceKey(source)}:${pieces[0]?.rowIndex ?? table.rows.length}`,
    source,
    flowDomainId,
    flowBounds,
    inkBounds: flowBounds,
    advancePt: bottomPt - origin.yPt,
    columnWidthsPt,
    rows: placed,
    borders: [
      ...(isSpaced ? spacedLines(table, flowBounds, placed) : ruleLines(rules, edgesOf, rowsPt)),
      ...shown.flatMap((one) =>
        diagonalLines(one.cell.cell, within(cellBox(one, xPt, rowsPt), cellGap(table, one.cell))),
      ),
    ],
  };
}

/** The last row also makes room for the line below it. */
function rowOffsets(
  topPt: number,
  pieces: readonly RowPiece[],
  bottomRulePt: number,
): readonly number[] {
  // From 20, two rows of 11 points and a bottom line of 1 give 20, 31 and 43.
  const offsets = [topPt];
  for (const [at, { heightPt }] of pieces.entries()) {
    const rulePt = at === pieces.length - 1 ? bottomRulePt : 0;
    offsets.push((offsets[at] ?? topPt) + heightPt + rulePt);
  }
  return offsets;
}

/**
 * Edges follow the logical order of columns, one more than there are widths. Widths of 50 and 30
 * from 10 give 10, 60, 90, or 90, 40, 10 when mirrored.
 */
function columnEdges(
  widths: readonly number[],
  startPt: number,
  isMirrored: boolean,
): readonly number[] {
  let atPt = startPt + (isMirrored ? sumOf(widths, Number) : 0);
  return [atPt, ...widths.map((width) => (atPt += isMirrored ? -width : width))];
}

/**
 * A cell over several rows reaches from the top of its first piece to the top of the piece behind
 * its last, so it takes in the bottom line too where it ends the page.
 */
function cellBox(
  { cell, pieceStart, pieceEnd }: MergedCell,
  tablePt: number,
  rowsPt: readonly number[],
): RectPt {
  const yPt = rowsPt[pieceStart] ?? 0;
  return {
    xPt: tablePt + cell.xPt,
    yPt,
    widthPt: cell.widthPt,
    heightPt: (rowsPt[pieceEnd] ?? yPt) - yPt,
  };
}

function placeCell(
  table: Table,
  { cell, fit, pieceStart, pieceEnd }: MergedCell,
  pieces: readonly RowPiece[],
  box: RectPt,
): TableCellNode {
  const { margins, cell: own, cellIndex, vertical } = cell;
  const { vAlign = "top", background } = own;
  const rows = pieces.slice(pieceStart, pieceEnd).map(({ row }) => row);
  // Only the first row on this page counts: the lines between merged rows do not cross the cell.
  const topRulePt = rows[0]?.topRulePt ?? 0;
  // Margins wider than the cell leave a size of 0, never a negative one.
  const inner: RectPt = {
    xPt: box.xPt + margins.left,
    yPt: box.yPt + topRulePt + margins.top,
    widthPt: Math.max(0, box.widthPt - margins.left - margins.right),
    heightPt: Math.max(0, box.heightPt - topRulePt - margins.top - margins.bottom),
  };
  // Background and clipping keep to the cell without its gap, but cover its margins.
  const bounds = within(box, cellGap(table, cell));
  // Lines that stand on their side are stacked from one side of the cell to the other.
  const stackedPt = vertical ? inner.widthPt : inner.heightPt;
  // Content that is too high stays at the top, whatever the alignment. With 40 points of room and
  // 10 of content, 30 remain: the content moves by 15 in the middle and by 30 at the bottom.
  const restPt = Math.max(0, stackedPt - fit.heightPt);
  const blockShiftPt = vAlign === "bottom" ? restPt : vAlign === "center" ? restPt / 2 : 0;
  // Content that is too high is cut only if one of its rows has an exact height. A picture may
  // cover the right margin before it counts as too wide.
  const isClipped =
    (fit.heightPt > stackedPt && rows.some(({ row: { heightRule } }) => heightRule === "exact")) ||
    fit.blocks.some((block) => holdsPictureWiderThan(block, inner.widthPt + margins.right));
  // Sideways text is placed from zero in its own coordinates, where y is the direction in which
  // lines stack. The transform carries it into the cell, so adding the cell's position here would
  // count it twice.
  const origin = vertical
    ? { xPt: 0, yPt: blockShiftPt }
    : { ...inner, yPt: inner.yPt + blockShiftPt };
  return {
    cellIndex,
    column: cell.columnStart,
    ...(cell.columnSpan > 1 && { columns: cell.columnSpan }),
    ...(background && { background }),
    flowBounds: bounds,
    ...(isClipped && { clipBounds: bounds }),
    blocks: placeBlocks(fit, origin, vertical ? undefined : inner),
    verticalText: vertical && { transform: verticalTransform(vertical.mode, inner) },
  };
}

/**
 * Looks at the paragraphs of the cell itself; a table inside it answers false. Plain text lines
 * are passed over, as pictures are sought among the placements of other lines.
 */
function holdsPictureWiderThan(block: BlockNode, widthPt: number): boolean {
  return (
    block.kind === "paragraph" &&
    block.lines.some(
      (line) =>
        !(line instanceof TextLine) &&
        line.placements.some(({ kind, bounds }) => kind === "resource" && bounds.widthPt > widthPt),
    )
  );
}

function within({ xPt, yPt, widthPt, heightPt }: RectPt, inset: SideLengths): RectPt {
  return {
    xPt: xPt + inset.left,
    yPt: yPt + inset.top,
    widthPt: Math.max(0, widthPt - inset.left - inset.right),
    heightPt: Math.max(0, heightPt - inset.top - inset.bottom),
  };
}

/**
 * Without a cell, as for sideways text, blocks are merely moved. The offset kept for each is its
 * height before the move, so it stays relative to the content and not to the page.
 */
function placeBlocks(
  { blocks }: FlowPart,
  origin: Pick<RectPt, "xPt" | "yPt">,
  cell: RectPt | undefined,
): readonly PlacedBlock[] {
  return blocks.map((block) => {
    const { flowBounds, advancePt } = block;
    const layout = cell
      ? translateInCell(block, origin, cell)
      : translateBlock(block, origin.xPt, origin.yPt);
    return { layout, offsetPt: flowBounds.yPt, advancePt };
  });
}
