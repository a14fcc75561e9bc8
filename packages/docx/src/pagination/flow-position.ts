// Where the text stands between two pages. It is all that a page needs to know of those
// before it: laying out a page is a function from one position to the next.

import type { FlowCursor, TableCursor, TextCursor } from "../flow/flow-cursor.ts";
import type { BodySectionOwner, ParagraphBlockInput } from "../prepare/body-layout-input.ts";
import type { TableFlowCursor } from "../tables/table-measurement.ts";

export interface FlowPosition {
  readonly pageIndex: number;
  readonly section: BodySectionOwner;
  /** That of the page before; absent on the first. */
  readonly previousDisplayNumber?: number;
  /** The section has begun on an earlier page, if only at its foot. */
  readonly sectionHasPages: boolean;
  /** No earlier page has the section's headers. */
  readonly opensSection: boolean;
  /** The index in the body's sequence. */
  readonly entryIndex: number;
  readonly cursor?: EntryCursor;
  readonly reason: PageStart;
  /** An entry that goes on without a break shares its space with this paragraph. */
  readonly previousParagraph?: ParagraphBlockInput;
  readonly pendingNotes: readonly PendingNote[];
  /** The page of each footnote that stands on one; below 0 for those at the end of the text. */
  readonly notePages: Map<string, number>;
  /** Absent before the first line that is counted. */
  readonly nextLineNumber?: number | undefined;
  /** The page holds nothing behind it, even if there is room. */
  readonly latestEnd?: FlowPlace | undefined;
}

/** A place in the body's sequence. */
export interface FlowPlace {
  readonly entryIndex: number;
  readonly cursor?: EntryCursor;
}

/** A "further-break" follows another one in the same paragraph. */
export type PageStart = "document" | "overflow" | "authored-break" | "further-break" | "section";

export type EntryCursor =
  | { readonly kind: "paragraph"; readonly text: TextCursor }
  | { readonly kind: "table"; readonly table: TableFlowCursor }
  | { readonly kind: "note"; readonly note: FlowCursor };

/** A footnote that is owed to a later page, whole or from a cursor on. */
export interface PendingNote {
  readonly id: string;
  readonly cursor?: FlowCursor;
}

/** More than 0 when the second one lies further on; the end of the document is absent. */
export function compareFlow(one: FlowPlace | undefined, other: FlowPlace | undefined): number {
  return compareRanks(rankOf(one), rankOf(other));
}

/** Nothing from there on belongs to the page that begins at `start`. */
export function isBehindPage({ latestEnd }: FlowPosition, place: FlowPlace): boolean {
  return latestEnd !== undefined && compareFlow(latestEnd, place) >= 0;
}

/**
 * Text or notes go on: what every page owes to the one behind it. No place is ever gone back
 * to, so another one lies further on, even where one cell has ended and others go on.
 */
export function movesOn(from: FlowPosition, to: FlowPosition): boolean {
  if (to.entryIndex > from.entryIndex || isChanged(from.cursor, to.cursor)) return true;
  return from.pendingNotes.length > 0 && isChanged(from.pendingNotes, to.pendingNotes);
}

function isChanged(
  one: EntryCursor | readonly PendingNote[] | undefined,
  other: EntryCursor | readonly PendingNote[] | undefined,
): boolean {
  return JSON.stringify(one) !== JSON.stringify(other);
}

/** Numbers in the order in which they count. */
type Rank = readonly number[];

function compareRanks(one: Rank, other: Rank): number {
  for (let at = 0; at < Math.max(one.length, other.length); at += 1) {
    const difference = (other[at] ?? 0) - (one[at] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

function rankOf(position: FlowPlace | undefined): Rank {
  if (!position) return [Number.MAX_SAFE_INTEGER];
  const { entryIndex, cursor } = position;
  switch (cursor?.kind) {
    case undefined:
      return [entryIndex];
    case "paragraph":
      return [entryIndex, ...rankOfText(cursor.text)];
    case "note":
      return [entryIndex, ...rankOfFlow(cursor.note)];
    case "table": {
      const isMoved = cursor.table.floatingContinuationFrame !== undefined;
      return [entryIndex, isMoved ? 1 : 0, ...rankOfTable(cursor.table)];
    }
  }
}

/** Text whose objects are shown stands between the same text with them and its rest. */
function rankOfText({ text, shownAnchorIds = [] }: TextCursor): Rank {
  const { segIndex = 0, charOffset = 0, trailingEmptyLine = false } = text?.boundary ?? {};
  return [segIndex, charOffset, trailingEmptyLine ? 1 : 0, shownAnchorIds.length];
}

function rankOfFlow(cursor: FlowCursor | undefined): Rank {
  if (!cursor) return [];
  const { blockIndex, table } = cursor;
  return [blockIndex, ...(table ? rankOfTable(table) : rankOfText(cursor))];
}

/** Cells of a row go on side by side: what all of them have behind them counts. */
function rankOfTable({ rowIndex, cells, merges = [] }: TableCursor): Rank {
  const ranks = [...cells, ...merges].map(rankOfFlow);
  const length = Math.max(0, ...ranks.map((rank) => rank.length));
  const sums = Array.from({ length }, (_, at) =>
    ranks.reduce((sum, rank) => sum + (rank[at] ?? 0), 0),
  );
  return [rowIndex, ...sums];
}
