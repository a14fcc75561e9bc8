// Cuts a table into pages: whole rows as long as they fit, the heading rows again on every
// page, and a row that is too high between the lines of its cells.

import { fits } from "../flow/fit-lines.ts";
import {
  endless,
  type FlowCursor,
  type FlowPart,
  type FlowRoom,
  flowStart,
  type TableCursor,
} from "../flow/flow-cursor.ts";
import type { Steps } from "../flow/steps.ts";
import type { AcquiredCell, AcquiredRow, AcquiredTable } from "./acquire-table.ts";
import { assembleFragment, type FragmentPlace, type RowPiece } from "./assemble-fragment.ts";
import { keepsWithNext, startsPage } from "./kept-rows.ts";
import { type CellPart, type MergedCell, MergedCells } from "./merged-cells.ts";
import type { TableNode } from "./table-node.ts";

export interface TableBand extends FlowRoom, FragmentPlace {
  /** The first row that belongs further on, whatever room is left. */
  readonly endRowIndex?: number | undefined;
  /** Rows that are kept with their next are not parted. In a cell, text flows on regardless. */
  readonly keepsRows?: true;
  /**
   * An unbreakable row that an empty page can't hold may begin right below its headings. In a cell,
   * or with a wider column to come, it could still stand whole further on.
   */
  readonly breaksRows?: boolean;
  /** Its first row has to stay with what stands above the table. */
  readonly followsKeepWithNext?: boolean;
}
export interface TableCut {
  /** A fragment without rows means that the table begins further on. */
  readonly fragment: TableNode;
  readonly next?: TableCursor;
}

export function cutTable(table: AcquiredTable, band: TableBand, cursor?: TableCursor): TableCut {
  const full = takeRows(table, band, cursor);
  const endRowIndex = band.keepsRows && keptRowsStart(table, band, cursor, full.next);
  const taken =
    endRowIndex === undefined ? full : takeRows(table, { ...band, endRowIndex }, cursor);
  const { pieces, merged, next } = taken;
  const fragment = assembleFragment(table, pieces, merged, band);
  return { fragment: { ...fragment, continuesOnNext: next !== undefined }, next };
}

interface TakenRows {
  readonly pieces: readonly RowPiece[];
  readonly merged: readonly MergedCell[];
  readonly next?: TableCursor;
}

type RowsBand = FlowRoom & Pick<TableBand, "endRowIndex" | "breaksRows">;

/** Headings are not repeated above a row that would else have its room on the page. */
function takeRows(
  table: AcquiredTable,
  band: RowsBand,
  cursor: TableCursor | undefined,
): TakenRows {
  const headers = cursor && repeatedHeaders(table, cursor, band);
  if (!headers) return takeRowsBelow(undefined, table, band, cursor);
  const taken = takeRowsBelow(headers, table, { ...band, mustTake: false }, cursor);
  if (!band.mustTake || taken.pieces.length > 0) return taken;
  const alone = takeRowsBelow(undefined, table, band, cursor);
  const isWhole = alone.next?.rowIndex !== cursor.rowIndex;
  const isCrowded = heightOf(headers.pieces) > band.freshHeightPt / 2;
  return isWhole || isCrowded ? alone : takeRowsBelow(headers, table, band, cursor);
}

function takeRowsBelow(
  headers: HeaderRows | undefined,
  table: AcquiredTable,
  band: RowsBand,
  cursor: TableCursor | undefined,
): TakenRows {
  const rowCount = table.table.rows.length;
  const pieces = [...(headers?.pieces ?? [])];
  const headerCount = pieces.length;
  const headersPt = heightOf(pieces);
  const merges = new MergedCells(table, band.freshHeightPt - headersPt, cursor);
  let heightPt = band.heightPt - headersPt;
  let at = cursor ?? rowStart(0);
  while (at.rowIndex < (band.endRowIndex ?? rowCount)) {
    const row = table.row(at.rowIndex);
    const mustTake = band.mustTake && pieces.length === headerCount;
    const { bottomRulePt: rulePt } = row;
    // What goes to the next page stands below the same headings there.
    const repeated = repeatedHeaders(table, at, band)?.pieces ?? [];
    const freshHeightPt = band.freshHeightPt - heightOf(repeated);
    const room = { heightPt: heightPt - rulePt, freshHeightPt: freshHeightPt - rulePt, mustTake };
    // A row that no page can hold begins right below its headings, which would else stand alone.
    // Where they take half a page, it begins without them on the next.
    const mayBreak = () => {
      const isBelowHeadings = band.breaksRows && band.mustTake && at.rowIndex === repeated.length;
      if (!isBelowHeadings || freshHeightPt < band.freshHeightPt / 2) return false;
      const page = { ...band, heightPt: band.freshHeightPt - rulePt };
      return takeRow(row, at, page, merges)?.next.rowIndex === at.rowIndex;
    };
    const taken = takeRow(row, at, room, merges, mayBreak);
    if (!taken) break;
    const { piece, next } = taken;
    const isComplete = next.rowIndex > at.rowIndex;
    merges.advance(row, pieces.length, piece.heightPt, piece.fits, isComplete);
    pieces.push(piece);
    heightPt -= piece.heightPt;
    at = next;
    if (!isComplete) break;
  }
  const open = merges.close(pieces.length);
  const isPlaced = pieces.length > headerCount;
  const rows = isPlaced
    ? { pieces, merged: [...(headers?.merged ?? []), ...merges.placed] }
    : { pieces: [], merged: [] };
  if (at.rowIndex >= rowCount) return rows;
  if (!isPlaced) return { ...rows, next: cursor ?? at };
  return { ...rows, next: { ...at, ...(open.length > 0 && { merges: open }) } };
}

/**
 * Rows that are kept with their next leave the page together with it, if an empty one holds
 * them all. This is the first of them.
 */
function keptRowsStart(
  table: AcquiredTable,
  { freshHeightPt, mustTake, followsKeepWithNext = false }: TableBand,
  cursor: TableCursor = rowStart(0),
  next: TableCursor | undefined,
): number | undefined {
  const { rows } = table.table;
  if (!next || !keepsWithNext(rows[next.rowIndex - 1]) || startsPage(rows[next.rowIndex]))
    return undefined;
  const firstIndex = cursor.cells.length > 0 ? cursor.rowIndex + 1 : cursor.rowIndex;
  let start = next.rowIndex;
  // Headings alone are of no use.
  while (start > firstIndex && (keepsWithNext(rows[start - 1]) || rows[start - 1]?.isHeader))
    start -= 1;
  const staysHere = mustTake || followsKeepWithNext;
  if (start === next.rowIndex || (staysHere && start === cursor.rowIndex)) return undefined;
  const fresh = { heightPt: freshHeightPt, freshHeightPt, mustTake: true };
  const end = takeRows(table, fresh, rowStart(start)).next?.rowIndex ?? rows.length;
  const isHeld =
    end === rows.length || rows.slice(next.rowIndex, end).some((row) => !keepsWithNext(row));
  return isHeld ? start : undefined;
}

/** Lays the rows of a page out one by one, before it asks for them: cells remember their text. */
export function* layoutRowsAhead(
  table: AcquiredTable,
  room: FlowRoom,
  { rowIndex: firstIndex, cells: begun }: TableCursor = rowStart(0),
): Steps<void> {
  let { heightPt } = room;
  let rowIndex = begun.length > 0 ? firstIndex + 1 : firstIndex;
  for (; rowIndex < table.table.rows.length; rowIndex += 1) {
    const { cells, authoredPt, topRulePt: rulePt } = table.row(rowIndex);
    const parts = cells.map((cell) =>
      cell.rowSpan === 1 ? { cell, start: flowStart, abovePt: -rulePt } : undefined,
    );
    const leastPt = authoredPt + rulePt;
    const row = fitParts(parts, { ...room, heightPt }, leastPt);
    heightPt -= Math.max(leastPt, row.heightPt);
    if (heightPt <= 0 || row.fits.some(({ next }) => next)) return;
    yield;
  }
}

function rowStart(rowIndex: number): TableCursor {
  return { rowIndex, cells: [] };
}

function heightOf(pieces: readonly RowPiece[]): number {
  return pieces.reduce((sum, { heightPt }) => sum + heightPt, 0);
}

interface HeaderRows {
  readonly pieces: readonly RowPiece[];
  readonly merged: readonly MergedCell[];
}
interface KnownHeaders {
  readonly freshHeightPt: number;
  /** The first row that is no heading. */
  readonly end: number;
  readonly headers: HeaderRows | undefined;
}

/** Every row of a page asks for them again. */
const knownHeaders = new WeakMap<AcquiredTable, KnownHeaders>();

function repeatedHeaders(
  table: AcquiredTable,
  { rowIndex }: TableCursor,
  { freshHeightPt }: FlowRoom,
): HeaderRows | undefined {
  let known = knownHeaders.get(table);
  if (known?.freshHeightPt !== freshHeightPt) {
    const end = table.table.rows.findIndex(({ isHeader }) => !isHeader);
    const headers = end < 1 ? undefined : layoutHeaders(table, end, freshHeightPt);
    known = { freshHeightPt, end, headers };
    knownHeaders.set(table, known);
  }
  return rowIndex < known.end ? undefined : known.headers;
}

/** Only rows at the very top count as headings, and only if a page holds them. */
function layoutHeaders(
  table: AcquiredTable,
  end: number,
  freshHeightPt: number,
): HeaderRows | undefined {
  const merges = new MergedCells(table, freshHeightPt);
  const pieces: RowPiece[] = [];
  let heightPt = freshHeightPt;
  for (let index = 0; index < end; index += 1) {
    const row = table.row(index);
    const room = { heightPt, freshHeightPt, mustTake: false };
    const taken = takeRow(row, rowStart(index), room, merges);
    if (taken?.next.rowIndex !== index + 1) return undefined;
    const { piece } = taken;
    merges.advance(row, index, piece.heightPt, piece.fits, true);
    pieces.push({ ...piece, repeatedHeader: true });
    heightPt -= piece.heightPt;
  }
  merges.close(end);
  return { pieces, merged: merges.placed };
}

interface TakenRow {
  readonly piece: RowPiece;
  readonly next: TableCursor;
}

/** Undefined when the row belongs to the next page. */
function takeRow(
  row: AcquiredRow,
  at: TableCursor,
  room: FlowRoom,
  merges: MergedCells,
  mayBreak = () => false,
): TakenRow | undefined {
  const { rowIndex, cells } = at;
  const isStart = cells.length === 0;
  const parts = row.cells.map((cell, index) => partOf(cell, cells[index], at, row, merges));
  const { authoredPt, topRulePt } = row;
  const leastPt = isStart ? authoredPt + topRulePt : 0;
  const pieceOf = ({ fits: filled, heightPt }: FilledParts): RowPiece => {
    return { row, rowIndex, heightPt, fits: filled, repeatedHeader: false };
  };
  const fill = (limits: FlowRoom) => pieceOf(fitParts(parts, limits, leastPt));
  const next = rowStart(rowIndex + 1);
  const { cantSplit, isHeader, heightRule } = row.row;
  if (heightRule === "exact" && authoredPt > 0) {
    const hasRoom = room.mustTake || fits(authoredPt, room.heightPt);
    if (!hasRoom) return undefined;
    return {
      piece: { ...pieceOf(fillParts(parts, endless, authoredPt)), heightPt: authoredPt },
      next,
    };
  }
  const piece = fill(room);
  const isComplete = piece.fits.every((fit) => !fit.next);
  const heightPt = Math.max(leastPt, piece.heightPt);
  if (isComplete && fits(heightPt, room.heightPt)) return { piece: { ...piece, heightPt }, next };
  if (!room.mustTake) {
    if (isStart && cantSplit && !mayBreak()) return undefined;
    const isOnePiece = isStart && (isHeader || !fits(leastPt, room.heightPt));
    if (isOnePiece && fitsFreshPage(fill, room)) return undefined;
    const stuck = piece.fits.filter(isStuck).length;
    const moved = piece.fits.filter(({ blocks }) => blocks.length > 0).length;
    if (stuck > 0 && (isStart || moved === 0)) return undefined;
  }
  if (isComplete) {
    // A frame around the page may ask for more than any page has.
    const seenPt = Math.max(piece.heightPt, Math.min(leastPt, room.heightPt));
    return { piece: withinPage({ ...piece, heightPt: seenPt }, room), next };
  }
  const ends = piece.fits.map(
    (fit, index): FlowCursor => fit.next ?? { blockIndex: row.cells[index]?.blockCount ?? 0 },
  );
  return { piece: withinPage(piece, room), next: { rowIndex, cells: ends } };
}

/** A row that no page can hold ends with its page, where text at its foot is still seen. */
function withinPage(piece: RowPiece, { heightPt, freshHeightPt, mustTake }: FlowRoom): RowPiece {
  // Where text has to stand, its first line may need more than the room that is left.
  const holdsText = !mustTake || fits(freshHeightPt, heightPt);
  return holdsText ? { ...piece, heightPt: Math.min(piece.heightPt, heightPt) } : piece;
}

function fitsFreshPage(
  fill: (room: FlowRoom) => RowPiece,
  { heightPt, freshHeightPt }: FlowRoom,
): boolean {
  if (fits(freshHeightPt, heightPt)) return false;
  const fresh = fill({ heightPt: freshHeightPt, freshHeightPt, mustTake: true });
  return fits(fresh.heightPt, freshHeightPt) && fresh.fits.every((fit) => !fit.next);
}

/** Not even a line of it stands here. */
function isStuck({ blocks, next }: FlowPart): boolean {
  return next !== undefined && blocks.length === 0;
}

/** Merged cells only count where they end. */
function partOf(
  cell: AcquiredCell,
  start: FlowCursor | undefined,
  { rowIndex }: TableCursor,
  { topRulePt }: AcquiredRow,
  merges: MergedCells,
): CellPart | undefined {
  if (cell.rowSpan === 1) return { cell, start: start ?? flowStart, abovePt: -topRulePt };
  return merges.endingAt(cell, rowIndex, topRulePt);
}

const nothing: FlowPart = { blocks: [], heightPt: 0 };

/** Objects may make their cell higher that stand at its foot: the last try stands. */
const MOST_FILLS = 4;

interface FilledParts {
  readonly fits: readonly FlowPart[];
  readonly heightPt: number;
}

function fitParts(
  parts: readonly (CellPart | undefined)[],
  room: FlowRoom,
  leastPt: number,
): FilledParts {
  let row = fillParts(parts, room);
  if (!parts.some((part) => part?.cell.hangsOnHeight)) return row;
  for (let fills = 1; fills < MOST_FILLS; fills += 1) {
    const rowPt = Math.min(Math.max(leastPt, row.heightPt), room.heightPt);
    row = fillParts(parts, room, rowPt);
    if (fits(row.heightPt, rowPt)) return row;
  }
  return row;
}

function fillParts(
  parts: readonly (CellPart | undefined)[],
  room: FlowRoom,
  knownPt?: number,
): FilledParts {
  let rowPt = 0;
  const filled = parts.map((part): FlowPart => {
    if (!part) return nothing;
    const { cell, start, abovePt } = part;
    const { vertical, margins, hangsOnHeight } = cell;
    const besidePt = abovePt - margins.top - margins.bottom;
    const heightPt = room.heightPt + besidePt;
    const cellHeightPt = hangsOnHeight && knownPt !== undefined ? knownPt + besidePt : undefined;
    const fit = cell.fill(start, { ...room, heightPt, cellHeightPt });
    const textPt = vertical && fit.blocks.length > 0 ? vertical.lineLengthPt : fit.heightPt;
    rowPt = Math.max(rowPt, textPt - besidePt);
    return fit;
  });
  return { fits: filled, heightPt: rowPt };
}
