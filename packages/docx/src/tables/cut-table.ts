// Cuts a table into pages: whole rows as long as they fit, the heading rows again on every
// page, and a row that is too high between the lines of its cells.

import type { Point } from "../text/placement-records.ts";
import type { AcquiredCell, AcquiredRow, AcquiredTable } from "./acquire-table.ts";
import { assembleFragment } from "./assemble-fragment.ts";
import { type CellFit, type CellRoom, cellStart, endless, fitCell } from "./fit-cell.ts";
import { type CellPart, type MergedCell, MergedCells } from "./merged-cells.ts";
import type { CellCursor, TableCursor } from "./table-cursor.ts";
import type { TableNode } from "./table-node.ts";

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

/** A row, or a part of one, as it stands on the page. */
export interface RowPiece {
  readonly row: AcquiredRow;
  readonly rowIndex: number;
  readonly heightPt: number;
  /** One for each cell; those of merged cells only count in the last row of the merge. */
  readonly fits: readonly CellFit[];
  readonly repeatedHeader: boolean;
}

export function cutTable(table: AcquiredTable, band: TableBand, cursor?: TableCursor): TableCut {
  const rowCount = table.table.rows.length;
  const headers = cursor ? repeatedHeaders(table, cursor, band) : undefined;
  const pieces = headers?.pieces ?? [];
  const merges = new MergedCells(table, cursor);
  const headerCount = pieces.length;
  const freshHeightPt = band.freshHeightPt - heightOf(pieces);
  let roomPt = band.heightPt - heightOf(pieces);
  let at = cursor ?? rowStart(0);
  while (at.rowIndex < rowCount) {
    const row = table.row(at.rowIndex);
    const canRelocate = pieces.length > headerCount || !band.mustTake;
    const room = { heightPt: roomPt, freshHeightPt, canRelocate, mustTake: false };
    const { piece, next } = takeRow(row, at, room, merges);
    if (!piece) break;
    const isComplete = next.rowIndex > at.rowIndex;
    merges.advance(row, pieces.length, piece.heightPt, piece.fits, isComplete);
    pieces.push(piece);
    roomPt -= piece.heightPt;
    at = next;
    if (!isComplete) break;
  }
  const open = merges.close(pieces.length);
  const isPlaced = pieces.length > headerCount;
  const merged = [...(headers?.merged ?? []), ...merges.placed];
  const fragment = isPlaced
    ? assembleFragment(table, pieces, merged, band)
    : assembleFragment(table, [], [], band);
  if (at.rowIndex >= rowCount) return { fragment };
  if (!isPlaced) return { fragment, next: cursor ?? at };
  return { fragment, next: { ...at, ...(open.length > 0 && { merges: open }) } };
}

function rowStart(rowIndex: number): TableCursor {
  return { rowIndex, cells: [] };
}

function heightOf(pieces: readonly RowPiece[]): number {
  return pieces.reduce((sum, { heightPt }) => sum + heightPt, 0);
}

/** Only rows at the very top count as headings, and only if they leave room for others. */
function repeatedHeaders(
  table: AcquiredTable,
  { rowIndex }: TableCursor,
  { freshHeightPt }: TableBand,
): { readonly pieces: RowPiece[]; readonly merged: readonly MergedCell[] } | undefined {
  const end = table.table.rows.findIndex(({ isHeader }) => !isHeader);
  if (end < 1 || rowIndex < end) return undefined;
  const merges = new MergedCells(table, undefined);
  const pieces = Array.from({ length: end }, (_, index): RowPiece => {
    const row = table.row(index);
    const { piece } = takeRow(row, rowStart(index), endless, merges);
    merges.advance(row, index, piece?.heightPt ?? 0, piece?.fits ?? [], true);
    return { ...piece!, repeatedHeader: true };
  });
  merges.close(end);
  return heightOf(pieces) > freshHeightPt / 2 ? undefined : { pieces, merged: merges.placed };
}

interface TakenRow {
  /** Absent when the row belongs to the next page. */
  readonly piece?: RowPiece;
  readonly next: TableCursor;
}

function takeRow(row: AcquiredRow, at: TableCursor, room: CellRoom, merges: MergedCells): TakenRow {
  const { rowIndex, cells } = at;
  const next = rowStart(rowIndex + 1);
  const isStart = cells.length === 0;
  const parts = row.cells.map((cell, index) => partOf(cell, cells[index], at, row, merges));
  const fill = (limits: CellRoom, leastPt = 0): RowPiece => {
    const { fits, heightPt } = fitParts(parts, limits);
    return {
      row,
      rowIndex,
      heightPt: Math.max(leastPt, heightPt),
      fits,
      repeatedHeader: false,
    };
  };
  const { cantSplit, isHeader, heightRule, height = 0 } = row.row;
  const isExact = heightRule === "exact" && height > 0;
  const filled = fill(endless, isStart ? row.heightPt : 0);
  const whole = isExact ? { ...filled, heightPt: row.heightPt } : filled;
  if (whole.heightPt <= room.heightPt + TOLERANCE_PT) return { piece: whole, next };
  const { canRelocate, freshHeightPt } = room;
  const fitsFreshPage = whole.heightPt <= freshHeightPt + TOLERANCE_PT;
  const isTall = isStart && heightRule === "atLeast" && height > room.heightPt;
  const isOnePiece = cantSplit || isHeader || isExact || isTall;
  if (isOnePiece && canRelocate && fitsFreshPage) return { next: at };
  if (isExact) return canRelocate ? { next: at } : { piece: whole, next };

  const gentle = fill(room);
  const isStuck = ({ blocks, next: rest }: CellFit) => rest !== undefined && blocks.length === 0;
  const isForced = !canRelocate && gentle.fits.some(isStuck);
  const piece = isForced ? fill({ ...room, mustTake: true }) : gentle;
  if (piece.fits.some(isStuck)) return canRelocate ? { next: at } : { piece: whole, next };
  if (piece.fits.every((fit) => !fit.next)) return { piece, next };
  const ends = piece.fits.map(
    (fit, index): CellCursor =>
      fit.next ?? { ...cellStart, blockIndex: row.cells[index]?.content.blocks.length ?? 0 },
  );
  return { piece, next: { rowIndex, cells: ends } };
}

/** Merged cells only count where they end. */
function partOf(
  cell: AcquiredCell,
  start: CellCursor | undefined,
  { rowIndex }: TableCursor,
  { topRulePt }: AcquiredRow,
  merges: MergedCells,
): CellPart | undefined {
  if (cell.rowSpan === 1) return { cell, start: start ?? cellStart, abovePt: -topRulePt };
  return merges.endingAt(cell, rowIndex, topRulePt);
}

const nothing: CellFit = { blocks: [], heightPt: 0 };

function fitParts(
  parts: readonly (CellPart | undefined)[],
  room: CellRoom,
): { readonly fits: readonly CellFit[]; readonly heightPt: number } {
  let rowPt = 0;
  const fits = parts.map((part): CellFit => {
    if (!part) return nothing;
    const { cell, start, abovePt } = part;
    const marginsPt = cell.margins.top + cell.margins.bottom;
    const roomPt = room.heightPt + abovePt - marginsPt;
    // Text on its side is never parted.
    const { vertical } = cell;
    const fit = fitCell(cell, start, vertical ? endless : { ...room, heightPt: roomPt });
    const textPt = vertical && fit.blocks.length > 0 ? vertical.lineLengthPt : fit.heightPt;
    // The space below the last line may be more than there is room for.
    const ownPt = room.mustTake || vertical ? textPt : Math.min(textPt, Math.max(0, roomPt));
    rowPt = Math.max(rowPt, ownPt + marginsPt - abovePt);
    return fit;
  });
  return { fits, heightPt: rowPt };
}
