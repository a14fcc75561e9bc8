// Headings, drop caps, frames and floating tables go with the text behind them, and so may the
// last rows of a table: a chain of them leaves its column when an empty page holds more of what
// has to stand with it: the first lines that follow, or the first row. Both are found out by
// placing them there.

import type { Table } from "@orvane/core/models/word-tables";
import type { Steps } from "../flow/steps.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type {
  ParagraphBlockInput,
  SequenceEntry,
  TableBlockInput,
} from "../prepare/body-layout-input.ts";
import { keepsWithNext, keptEndOf } from "../tables/kept-rows.ts";
import type { EntryCursor, FlowPosition } from "./flow-position.ts";
import { copyPage, type EntryResult, type PageDraft } from "./page-draft.ts";
import { noHints } from "./page-hints.ts";
import { canRelocate, regionOf, startRegion } from "./page-regions.ts";
import { placeEntry } from "./place-entry.ts";

/** Longer chains are no headings: what follows so many may be parted from them. */
const MOST_KEPT = 100;

export function* placeWithNext(
  session: LayoutSession,
  page: PageDraft,
  entry: SequenceEntry,
  entryIndex: number,
  cursor: EntryCursor | undefined,
): Steps<EntryResult> {
  const kept = keptPart(entry, cursor);
  const canMove = kept && (kept.endRowIndex !== undefined || canRelocate(page));
  // A chain that can't leave is cut where its page ends, and not behind its first paragraph.
  if (kept && !canMove)
    page.keptUntilIndex = Math.max(page.keptUntilIndex, endOfChain(session, entryIndex));
  if (!canMove || (yield* hasRoomWithNext(session, page, entryIndex, cursor, kept.cursor)))
    return yield* placeEntry(session, page, entry, entryIndex, cursor);
  return kept.endRowIndex === undefined
    ? { kind: "moved", to: "column", cursor }
    : yield* placeEntry(session, page, entry, entryIndex, cursor, kept.endRowIndex);
}

function* hasRoomWithNext(
  session: LayoutSession,
  page: PageDraft,
  entryIndex: number,
  cursor: EntryCursor | undefined,
  keptFrom: EntryCursor | undefined,
): Steps<boolean> {
  // The rest of a chain has its room together with its beginning.
  if (entryIndex < page.keptUntilIndex) return true;
  const trial = copyPage(page);
  const here = yield* placeChain(session, trial, entryIndex, cursor);
  page.missingNotesPt = trial.missingNotesPt;
  if (here.held < 2) {
    if ((yield* heldElsewhere(session, page, entryIndex, keptFrom)) > here.held) return false;
  }
  page.keptUntilIndex = here.endIndex;
  return true;
}

/** By page, since each try of one asks about the same chains. */
const knownElsewhere = new WeakMap<FlowPosition, Map<string, PlacedChain["held"]>>();

function* heldElsewhere(
  session: LayoutSession,
  page: PageDraft,
  entryIndex: number,
  keptFrom: EntryCursor | undefined,
): Steps<PlacedChain["held"]> {
  const { start } = page;
  const known = knownElsewhere.get(start) ?? new Map<string, PlacedChain["held"]>();
  knownElsewhere.set(start, known);
  const { section, columnIndex } = regionOf(page);
  const { sectionOccurrenceId } = section;
  const key = JSON.stringify([entryIndex, columnIndex, sectionOccurrenceId, keptFrom]);
  const before = known.get(key);
  if (before !== undefined) return before;
  const { held } = yield* placeChain(session, emptyPage(page), entryIndex, keptFrom);
  known.set(key, held);
  return held;
}

/** What goes with the next entry: all of this one, or the last rows of a table. */
interface KeptPart {
  readonly cursor?: EntryCursor | undefined;
  /** The rows before it may stay. */
  readonly endRowIndex?: number;
}

function keptPart(entry: SequenceEntry, cursor: EntryCursor | undefined): KeptPart | undefined {
  if (entry.kind !== "body-block") return undefined;
  const { block } = entry;
  if (block.kind === "paragraph")
    return !cursor && (block.keepNext || block.framed !== undefined) ? {} : undefined;
  const { table } = block;
  if (table.tblpPr) return cursor ? undefined : {};
  const { rowIndex = 0, cells = [] } = cursor?.kind === "table" ? cursor.table : {};
  const rowCount = table.rows.length;
  if (rowCount - rowIndex > MOST_KEPT || !keepsWithNext(table.rows.at(-1))) return undefined;
  const start = keptEndOf(table);
  if (start <= rowIndex && cells.length === 0) return { cursor };
  const endRowIndex = Math.max(start, rowIndex + 1);
  if (endRowIndex === rowCount) return undefined;
  return { cursor: { kind: "table", table: { rowIndex: endRowIndex, cells: [] } }, endRowIndex };
}

/** The first entry behind this one that doesn't go with its next. */
function endOfChain({ input: { sequence } }: LayoutSession, entryIndex: number): number {
  const last = Math.min(sequence.length, entryIndex + MOST_KEPT);
  for (let at = entryIndex + 1; at < last; at += 1) {
    const entry = sequence[at]!;
    if (entry.kind === "consume-source") continue;
    if (entry.kind !== "body-block" || !isKeptWhole(entry.block, false)) return at;
  }
  return last;
}

interface PlacedChain {
  /** The first entry behind those that go with their next. */
  readonly endIndex: number;
  /** What of that stands with them: nothing, the beginning of a row, or enough. */
  readonly held: 0 | 1 | 2;
}

function* placeChain(
  session: LayoutSession,
  page: PageDraft,
  entryIndex: number,
  begun: EntryCursor | undefined,
): Steps<PlacedChain> {
  const { sequence } = session.input;
  page.keptUntilIndex = Number.POSITIVE_INFINITY;
  let endIndex = entryIndex;
  for (; endIndex < Math.min(sequence.length, entryIndex + MOST_KEPT); endIndex += 1) {
    const entry = sequence[endIndex]!;
    if (entry.kind === "consume-source") continue;
    if (entry.kind !== "body-block") break;
    const { block } = entry;
    const isFirst = endIndex === entryIndex;
    if (block.kind === "paragraph" && block.pageBreakBefore && !isFirst) break;
    const placedCount = page.nodes.length;
    const result = yield* placeEntry(session, page, entry, endIndex, isFirst ? begun : undefined);
    const placed = page.nodes[placedCount];
    // What has no room by itself need not be looked at with others.
    if (!placed) return { endIndex, held: isFirst ? 2 : 0 };
    const isFloat = placed.placement !== undefined;
    const isKept = !isFloat && isKeptWhole(block, isFirst);
    if (result.kind === "placed" && (isFloat || isKept)) continue;
    if (isKept && block.kind === "paragraph") return { endIndex, held: 0 };
    // Text stands beside the rest of a floating table.
    const cursor = result.kind === "moved" && !isFloat ? result.cursor : undefined;
    return { endIndex, held: block.kind === "table" && partsRows(block.table, cursor) ? 1 : 2 };
  }
  return { endIndex, held: 2 };
}

/** Only the last rows of a table may be kept: they take it along when they open the chain. */
function isKeptWhole(block: ParagraphBlockInput | TableBlockInput, isFirst: boolean): boolean {
  if (block.kind === "paragraph") return block.keepNext;
  const { rows } = block.table;
  return isFirst ? keepsWithNext(rows.at(-1)) : rows.length > 0 && keptEndOf(block.table) === 0;
}

/** Only the beginning of its first row stands there, or rows that belong with the next. */
function partsRows({ rows }: Table, cursor: EntryCursor | undefined): boolean {
  if (cursor?.kind !== "table") return false;
  const { rowIndex } = cursor.table;
  return rowIndex === 0 || keepsWithNext(rows[rowIndex - 1]);
}

function emptyPage(page: PageDraft): PageDraft {
  const { scene, contentTopPt, freshRoomPt } = page;
  const { section, columnIndex } = regionOf(page);
  const empty: PageDraft = {
    ...page,
    hints: noHints,
    scene: { ...scene, floats: [], drawingCollisions: [], frozenAnchorFrames: new Map() },
    contentBottomPt: contentTopPt + freshRoomPt,
    regions: [],
    nodes: [],
    previousParagraph: undefined,
    noteAreas: [],
    isClosedToNotes: false,
    endnotes: [],
  };
  startRegion(empty, section, contentTopPt, "moved");
  regionOf(empty).columnIndex = columnIndex;
  return empty;
}
