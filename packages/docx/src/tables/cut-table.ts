// Cuts a table into pages: whole rows as long as they fit, the heading rows again on every
// page, and a row that is too high between the lines of its cells.

import type { BlockNode } from "../blocks/paragraph-node.ts";
import { sourceKey } from "../blocks/resource-keys.ts";
import { sliceParagraph } from "../blocks/slice-paragraph.ts";
import { translateBlock } from "../blocks/translate-nodes.ts";
import type { Rect } from "../text/float-records.ts";
import type { Point } from "../text/placement-records.ts";
import {
  type AcquiredCell,
  type AcquiredRow,
  type AcquiredTable,
  neededPt,
} from "./acquire-table.ts";
import type { PlacedBlock, TableCellNode, TableNode, TableRowNode } from "./table-node.ts";
import type { CellCursor, TableCursor } from "./table-pagination-records.ts";
import { type RuledCell, tableRules } from "./table-rules.ts";

const TOLERANCE_PT = 0.01;

export interface TableBand {
  readonly flowDomainId: string;
  /** Of the column, at the height that the flow has reached. */
  readonly origin: Point;
  readonly heightPt: number;
  /** What an empty page offers. */
  readonly freshHeightPt: number;
  /** Something has to be placed, whatever its height. */
  readonly mustTake: boolean;
}
export interface TableCut {
  /** Without rows when the table begins further on. */
  readonly fragment: TableNode;
  readonly next?: TableCursor;
}

interface RowPiece {
  readonly row: AcquiredRow;
  readonly rowIndex: number;
  readonly heightPt: number;
  readonly cells: readonly (readonly PlacedBlock[])[];
  readonly repeatedHeader: boolean;
  readonly fragmentIndex: number;
}

export function cutTable(table: AcquiredTable, band: TableBand, cursor?: TableCursor): TableCut {
  const { rows } = table;
  const pieces: RowPiece[] = [];
  let roomPt = band.heightPt;
  let rowIndex = cursor?.rowIndex ?? 0;
  const headers = headerRows(rows);
  if (cursor && rowIndex >= headers.length && headers.length > 0) {
    const headerPt = headers.reduce((sum, { heightPt }) => sum + heightPt, 0);
    if (headerPt < band.freshHeightPt / 2) {
      pieces.push(...headers.map((row, at) => wholeRow(row, at, true)));
      roomPt -= headerPt;
    }
  }
  const headerCount = pieces.length;
  let cells = cursor?.cells ?? [];
  let fragmentIndex = cursor?.rowFragmentIndex ?? 0;
  let next: TableCursor | undefined;
  for (; rowIndex < rows.length; rowIndex += 1) {
    const row = rows[rowIndex]!;
    const rest =
      cells.length > 0
        ? restOfRow(row, rowIndex, cells, fragmentIndex)
        : wholeRow(row, rowIndex, false);
    if (rest.heightPt <= roomPt + TOLERANCE_PT) {
      pieces.push(rest);
      roomPt -= rest.heightPt;
      cells = [];
      fragmentIndex = 0;
      continue;
    }
    const isFirst = pieces.length === headerCount;
    const mustTake = band.mustTake && isFirst;
    const isUncut = row.row.cantSplit || row.row.heightRule === "exact" || row.row.isHeader;
    const fitsFreshPage = rest.heightPt <= band.freshHeightPt + TOLERANCE_PT;
    const cut =
      isUncut && (fitsFreshPage || mustTake) ? undefined : cutRow(rest, cells, roomPt, mustTake);
    if (cut) {
      pieces.push(cut.piece);
      next = { rowIndex, rowFragmentIndex: fragmentIndex + 1, cells: cut.cells };
    } else if (mustTake) {
      pieces.push(rest);
      next = rowIndex + 1 < rows.length ? rowCursor(rowIndex + 1) : undefined;
    } else next = { rowIndex, rowFragmentIndex: fragmentIndex, cells };
    break;
  }
  const isEmpty = pieces.length === headerCount;
  return {
    fragment: assemble(table, isEmpty ? [] : pieces, band),
    ...(next && { next }),
  };
}

function rowCursor(rowIndex: number): TableCursor {
  return { rowIndex, rowFragmentIndex: 0, cells: [] };
}

/** Only those at the very top count. */
function headerRows(rows: readonly AcquiredRow[]): readonly AcquiredRow[] {
  const end = rows.findIndex(({ row }) => !row.isHeader);
  return end < 0 ? [] : rows.slice(0, end);
}

function wholeRow(row: AcquiredRow, rowIndex: number, repeatedHeader: boolean): RowPiece {
  return {
    row,
    rowIndex,
    heightPt: row.heightPt,
    cells: row.cells.map(({ content }) => content.blocks.map(placedBlock)),
    repeatedHeader,
    fragmentIndex: 0,
  };
}

function placedBlock(layout: BlockNode): PlacedBlock {
  return { layout, offsetPt: layout.flowBounds.yPt, advancePt: layout.advancePt };
}

function restOfRow(
  row: AcquiredRow,
  rowIndex: number,
  cursors: readonly CellCursor[],
  fragmentIndex: number,
): RowPiece {
  const cells = row.cells.map((cell, at) => restOfCell(cell, cursors[at]));
  const heights = row.cells.map(
    ({ margins }, at) => endOf(cells[at]) + margins.top + margins.bottom,
  );
  return {
    row,
    rowIndex,
    heightPt: Math.max(...heights, 0) + row.topRulePt,
    cells,
    repeatedHeader: false,
    fragmentIndex,
  };
}

function restOfCell({ content }: AcquiredCell, cursor: CellCursor | undefined): PlacedBlock[] {
  if (!cursor) return [];
  const { blockIndex, paragraphLineStart } = cursor;
  const rest = content.blocks
    .slice(blockIndex)
    .map((block, at) =>
      at === 0 && paragraphLineStart > 0 && block.kind === "paragraph"
        ? sliceParagraph(block, paragraphLineStart, block.lines.length)
        : block,
    );
  const topPt = rest[0]?.flowBounds.yPt ?? 0;
  return rest.map((block) => placedBlock(translateBlock(block, 0, -topPt)));
}

function endOf(blocks: readonly PlacedBlock[] | undefined): number {
  const last = blocks?.at(-1);
  return last ? last.offsetPt + last.advancePt : 0;
}

/** Undefined when no cell has a line that fits. */
function cutRow(
  piece: RowPiece,
  before: readonly CellCursor[],
  roomPt: number,
  mustTake: boolean,
): { readonly piece: RowPiece; readonly cells: readonly CellCursor[] } | undefined {
  let takesAny = false;
  const cursors: CellCursor[] = [];
  const cells = piece.cells.map((blocks, at) => {
    const cell = piece.row.cells[at]!;
    const { margins } = cell;
    const limitPt = roomPt - piece.row.topRulePt - margins.top - margins.bottom;
    const start = before[at] ?? { blockIndex: 0, paragraphLineStart: 0, nestedFragmentIndex: 0 };
    const taken: PlacedBlock[] = [];
    for (const [index, block] of blocks.entries()) {
      const { layout, offsetPt, advancePt } = block;
      const blockIndex = start.blockIndex + index;
      const lineStart = index === 0 ? start.paragraphLineStart : 0;
      if (offsetPt + advancePt <= limitPt + TOLERANCE_PT) {
        taken.push(block);
        continue;
      }
      let lines = layout.kind === "paragraph" ? linesWithin(layout, limitPt) : 0;
      if (lines === 0 && mustTake && taken.length === 0 && layout.kind === "paragraph") lines = 1;
      if (lines > 0 && layout.kind === "paragraph" && lines < layout.lines.length) {
        taken.push(placedBlock(sliceParagraph(layout, 0, lines)));
      } else if (lines > 0 || (mustTake && taken.length === 0)) {
        taken.push(block);
        lines = 0;
        cursors.push({ blockIndex: blockIndex + 1, paragraphLineStart: 0, nestedFragmentIndex: 0 });
        takesAny = true;
        return taken;
      }
      const paragraphLineStart = lines > 0 ? lineStart + lines : lineStart;
      cursors.push({ blockIndex, paragraphLineStart, nestedFragmentIndex: 0 });
      takesAny ||= taken.length > 0;
      return taken;
    }
    cursors.push({
      blockIndex: start.blockIndex + blocks.length,
      paragraphLineStart: 0,
      nestedFragmentIndex: 0,
    });
    takesAny ||= taken.length > 0;
    return taken;
  });
  if (!takesAny) return undefined;
  return { piece: { ...piece, cells, heightPt: Math.max(0, roomPt) }, cells: cursors };
}

function linesWithin(
  { lines }: Extract<BlockNode, { kind: "paragraph" }>,
  limitPt: number,
): number {
  const beyond = lines.findIndex(
    ({ bounds, advancePt }) => bounds.yPt + advancePt > limitPt + TOLERANCE_PT,
  );
  return beyond < 0 ? lines.length : beyond;
}

function assemble(
  { table, source, frame, rows }: AcquiredTable,
  pieces: readonly RowPiece[],
  { flowDomainId, origin }: TableBand,
): TableNode {
  const xPt = origin.xPt + frame.offsetPt;
  const widthPt = frame.columnWidthsPt.reduce((sum, width) => sum + width, 0);
  const ruled: RuledCell[] = [];
  let yPt = origin.yPt;
  const placed = pieces.map((piece, at): TableRowNode => {
    const { row, rowIndex, heightPt, repeatedHeader, fragmentIndex } = piece;
    const bounds = { xPt, yPt, widthPt, heightPt };
    const cells = row.cells.flatMap((cell, index): TableCellNode[] => {
      if (cell.rowSpan === 0) return [];
      const spanned = pieces.slice(at, at + cell.rowSpan);
      const cellPt = spanned.reduce((sum, one) => sum + one.heightPt, 0);
      const box = { xPt: xPt + cell.xPt, yPt, widthPt: cell.widthPt, heightPt: cellPt };
      ruled.push({
        bounds: box,
        borders: cell.cell.borders,
        outer: {
          top: at === 0,
          bottom: at + spanned.length >= pieces.length,
          left: cell.xPt < TOLERANCE_PT,
          right: cell.xPt + cell.widthPt > widthPt - TOLERANCE_PT,
        },
      });
      return [placeCell(cell, piece.cells[index] ?? [], box, row)];
    });
    yPt += heightPt;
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
  const flowBounds = { xPt, yPt: origin.yPt, widthPt, heightPt: yPt - origin.yPt };
  return {
    kind: "table",
    id: `${sourceKey(source)}:${pieces[0]?.rowIndex ?? rows.length}`,
    source,
    flowDomainId,
    flowBounds,
    inkBounds: flowBounds,
    advancePt: flowBounds.heightPt,
    ordinaryFlow: true,
    columnWidthsPt: frame.columnWidthsPt,
    rows: placed,
    borders: tableRules(table, ruled),
  };
}

function placeCell(
  cell: AcquiredCell,
  blocks: readonly PlacedBlock[],
  box: Rect,
  { topRulePt, row }: AcquiredRow,
): TableCellNode {
  const { margins, cell: own, cellIndex, rowSpan } = cell;
  const { vAlign = "top", background } = own;
  const contentPt = endOf(blocks);
  const restPt = Math.max(0, box.heightPt - topRulePt - margins.top - margins.bottom - contentPt);
  const blockShiftPt = vAlign === "bottom" ? restPt : vAlign === "center" ? restPt / 2 : 0;
  const contentBounds = {
    xPt: box.xPt + margins.left,
    yPt: box.yPt + topRulePt + margins.top + blockShiftPt,
    widthPt: Math.max(0, box.widthPt - margins.left - margins.right),
    heightPt: contentPt,
  };
  const isClipped = row.heightRule === "exact" && neededPt(cell) > box.heightPt;
  return {
    cellIndex,
    verticalMerge: rowSpan > 1 ? "restart" : "none",
    vAlign,
    ...(background && { background }),
    flowBounds: box,
    inkBounds: box,
    ...(isClipped && { clipBounds: box }),
    contentBounds,
    blockShiftPt,
    blocks: blocks.map((block) => ({
      ...block,
      layout: translateBlock(block.layout, contentBounds.xPt, contentBounds.yPt),
    })),
  };
}
