// Headings, drop caps, frames and floating tables go with the text behind them: a chain of them
// leaves its column when an empty page holds more of what has to stand with it: the first lines
// that follow, or the first row. Both are found out by placing them there.

import type { Steps } from "../flow/steps.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { SequenceEntry } from "../prepare/body-layout-input.ts";
import type { EntryCursor } from "./flow-position.ts";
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
  const isWhole = !cursor && mayGoWithNext(entry);
  if (isWhole && canRelocate(page) && !(yield* hasRoomWithNext(session, page, entryIndex)))
    return { kind: "moved", to: "column" };
  return yield* placeEntry(session, page, entry, entryIndex, cursor);
}

function* hasRoomWithNext(
  session: LayoutSession,
  page: PageDraft,
  entryIndex: number,
): Steps<boolean> {
  // The rest of a chain has its room together with its beginning.
  if (entryIndex < page.keptUntilIndex) return true;
  const trial = copyPage(page);
  const here = yield* placeChain(session, trial, entryIndex);
  page.missingNotesPt = trial.missingNotesPt;
  if (here.held < 2) {
    const elsewhere = yield* placeChain(session, emptyPage(page), entryIndex);
    if (elsewhere.held > here.held) return false;
  }
  page.keptUntilIndex = here.endIndex;
  return true;
}

function mayGoWithNext(entry: SequenceEntry): boolean {
  if (entry.kind !== "body-block") return false;
  const { block } = entry;
  if (block.kind === "table") return block.table.tblpPr !== undefined;
  return block.keepNext || block.framed !== undefined;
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
    const result = yield* placeEntry(session, page, entry, endIndex, undefined);
    const placed = page.nodes[placedCount];
    // What has no room by itself need not be looked at with others.
    if (!placed) return { endIndex, held: isFirst ? 2 : 0 };
    const isFloat = placed.placement !== undefined;
    const isKept = !isFloat && block.kind === "paragraph" && block.keepNext;
    if (result.kind === "placed" && (isFloat || isKept)) continue;
    if (isKept) return { endIndex, held: 0 };
    // Text stands beside the rest of a floating table.
    const cursor = result.kind === "moved" && !isFloat ? result.cursor : undefined;
    const isInFirstRow = cursor?.kind === "table" && cursor.table.rowIndex === 0;
    return { endIndex, held: isInFirstRow ? 1 : 2 };
  }
  return { endIndex, held: 2 };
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
    endnoteRules: [],
  };
  startRegion(empty, section, contentTopPt, "moved");
  regionOf(empty).columnIndex = columnIndex;
  return empty;
}
