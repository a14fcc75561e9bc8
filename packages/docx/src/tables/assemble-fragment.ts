// The rows that stand on one page, as a table of their own: cells in their places, and the
// lines around them.

import type { BlockNode } from "../blocks/paragraph-node.ts";
import { sourceKey } from "../blocks/resource-keys.ts";
import { translateBlock } from "../blocks/translate-nodes.ts";
import type { Rect } from "../text/float-records.ts";
import type { AcquiredTable } from "./acquire-table.ts";
import { sumOf } from "./column-limits.ts";
import type { RowPiece, TableBand } from "./cut-table.ts";
import type { CellFit } from "./fit-cell.ts";
import type { MergedCell } from "./merged-cells.ts";
import type { PlacedBlock, TableCellNode, TableNode, TableRowNode } from "./table-node.ts";
import { ruledCell, ruleLines, ruleRoomPt, tableRules } from "./table-rules.ts";
import { verticalTransform } from "./vertical-cells.ts";

export function assembleFragment(
  { table, source, frame }: AcquiredTable,
  pieces: readonly RowPiece[],
  merged: readonly MergedCell[],
  { flowDomainId, origin }: TableBand,
): TableNode {
  const { columnWidthsPt } = frame;
  const columnCount = columnWidthsPt.length;
  const widthPt = sumOf(columnWidthsPt, Number);
  const xPt = origin.xPt + frame.offsetPt;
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
  const rules = tableRules(table, ruled, pieces.length, columnCount);
  const rowsPt = rowOffsets(origin.yPt, pieces, ruleRoomPt(rules, pieces.length));
  const placed = pieces.map((piece, at): TableRowNode => {
    const { rowIndex, repeatedHeader, fragmentIndex } = piece;
    const yPt = rowsPt[at] ?? 0;
    const heightPt = (rowsPt[at + 1] ?? 0) - yPt;
    const bounds = { xPt, yPt, widthPt, heightPt };
    const cells = shown
      .filter(({ pieceStart }) => pieceStart === at)
      .toSorted((one, other) => one.cell.columnStart - other.cell.columnStart)
      .map((one) => placeCell(one, piece, { ...bounds, ...rowBand(rowsPt, one) }));
    return {
      logicalRowIndex: rowIndex,
      flowBounds: bounds,
      inkBounds: bounds,
      heightPt,
      contentHeightPt: heightPt,
      repeatedHeader,
      fragmentIndex,
      cells,
    };
  });
  const bottomPt = rowsPt.at(-1) ?? origin.yPt;
  const flowBounds = { xPt, yPt: origin.yPt, widthPt, heightPt: bottomPt - origin.yPt };
  const edges = columnEdges(columnWidthsPt, xPt, table.bidiVisual === true);
  return {
    kind: "table",
    id: `${sourceKey(source)}:${pieces[0]?.rowIndex ?? table.rows.length}`,
    source,
    flowDomainId,
    flowBounds,
    inkBounds: flowBounds,
    advancePt: flowBounds.heightPt,
    ordinaryFlow: true,
    columnWidthsPt,
    rows: placed,
    borders: ruleLines(rules, edges, rowsPt),
  };
}

/** The last row also makes room for the line below it. */
function rowOffsets(
  topPt: number,
  pieces: readonly RowPiece[],
  bottomRulePt: number,
): readonly number[] {
  const offsets = [topPt];
  for (const [at, { heightPt }] of pieces.entries()) {
    const rulePt = at === pieces.length - 1 ? bottomRulePt : 0;
    offsets.push((offsets[at] ?? topPt) + heightPt + rulePt);
  }
  return offsets;
}

function columnEdges(
  widths: readonly number[],
  startPt: number,
  isMirrored: boolean,
): readonly number[] {
  let atPt = startPt + (isMirrored ? sumOf(widths, Number) : 0);
  return [atPt, ...widths.map((width) => (atPt += isMirrored ? -width : width))];
}

function rowBand(
  rowsPt: readonly number[],
  { pieceStart, pieceEnd }: MergedCell,
): Pick<Rect, "yPt" | "heightPt"> {
  const yPt = rowsPt[pieceStart] ?? 0;
  return { yPt, heightPt: (rowsPt[pieceEnd] ?? yPt) - yPt };
}

function placeCell(
  { cell, fit }: MergedCell,
  { row: { row, topRulePt } }: RowPiece,
  band: Rect,
): TableCellNode {
  const { margins, cell: own, cellIndex, rowSpan, vertical } = cell;
  const { vAlign = "top", background } = own;
  const box = { ...band, xPt: band.xPt + cell.xPt, widthPt: cell.widthPt };
  const inner: Rect = {
    xPt: box.xPt + margins.left,
    yPt: box.yPt + topRulePt + margins.top,
    widthPt: Math.max(0, box.widthPt - margins.left - margins.right),
    heightPt: Math.max(0, box.heightPt - topRulePt - margins.top - margins.bottom),
  };
  // Lines that stand on their side are stacked from one side of the cell to the other.
  const stackedPt = vertical ? inner.widthPt : inner.heightPt;
  const restPt = Math.max(0, stackedPt - fit.heightPt);
  const blockShiftPt = vAlign === "bottom" ? restPt : vAlign === "center" ? restPt / 2 : 0;
  const isClipped = row.heightRule === "exact" && fit.heightPt > stackedPt;
  const origin = vertical
    ? { xPt: 0, yPt: blockShiftPt }
    : { ...inner, yPt: inner.yPt + blockShiftPt };
  return {
    cellIndex,
    verticalMerge: rowSpan > 1 ? "restart" : "none",
    vAlign,
    ...(background && { background }),
    flowBounds: box,
    inkBounds: box,
    ...(isClipped && { clipBounds: box }),
    contentBounds: inner,
    blockShiftPt,
    blocks: placeBlocks(fit, origin),
    ...(vertical && {
      verticalText: { mode: vertical.mode, transform: verticalTransform(vertical.mode, inner) },
    }),
  };
}

function placeBlocks(
  { blocks }: CellFit,
  origin: Pick<Rect, "xPt" | "yPt">,
): readonly PlacedBlock[] {
  return blocks.map((block) => {
    const { layout, offsetPt } = block;
    const dy = origin.yPt + offsetPt - topOf(layout);
    return { ...block, layout: translateBlock(layout, origin.xPt, dy) };
  });
}

function topOf({ flowBounds }: BlockNode): number {
  return flowBounds.yPt;
}
