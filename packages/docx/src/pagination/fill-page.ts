// Fills one page: entry after entry, column after column, until the text ends or goes on
// further than the page does.

import type { LayoutSession } from "../layout/layout-session.ts";
import type { EntryCursor, FlowPosition, PageHints, PageStart } from "./flow-position.ts";
import { openPage } from "./open-page.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { advanceColumn, regionOf } from "./page-regions.ts";
import { placeBreak } from "./place-break.ts";
import { placeFlowingNote } from "./place-flowing-note.ts";
import { placeParagraph } from "./place-paragraph.ts";
import { placeSection } from "./place-section.ts";
import { placeTable } from "./place-table.ts";

export interface FilledPage {
  readonly draft: PageDraft;
  readonly next?: FlowPosition;
}

export function fillPage(
  session: LayoutSession,
  position: FlowPosition,
  hints: PageHints,
  isLastTry: boolean,
): FilledPage {
  const draft = openPage(session, position, hints);
  const { sequence } = session.input;
  let { entryIndex, cursor } = position;
  while (entryIndex < sequence.length) {
    const result = placeEntry(session, draft, entryIndex, cursor);
    if (result.kind === "placed") {
      entryIndex += 1;
      cursor = undefined;
      continue;
    }
    const entry = sequence[entryIndex];
    const isBehind = entry?.kind === "authored-break" || entry?.kind === "begin-section";
    cursor = result.cursor;
    if (!isBehind && result.to === "column" && advanceColumn(draft)) continue;
    if (!isLastTry && hasShortColumns(draft)) return { draft };
    const reason: PageStart =
      entry?.kind === "begin-section"
        ? "section"
        : entry?.kind === "authored-break"
          ? "authored-break"
          : "overflow";
    const next = positionAfter(draft, isBehind ? entryIndex + 1 : entryIndex, reason, cursor);
    if (entry?.kind !== "begin-section") return { draft, next };
    return { draft, next: { ...next, section: entry.section, sectionHasPages: false } };
  }
  const owesNotes = draft.noteAreas.some(({ pending }) => pending.length > 0);
  return owesNotes ? { draft, next: positionAfter(draft, sequence.length, "overflow") } : { draft };
}

function placeEntry(
  session: LayoutSession,
  page: PageDraft,
  entryIndex: number,
  cursor: EntryCursor | undefined,
): EntryResult {
  const entry = session.input.sequence[entryIndex];
  switch (entry?.kind) {
    case "note":
      return placeFlowingNote(
        session,
        page,
        entry,
        cursor?.kind === "note" ? cursor.note : undefined,
      );
    case undefined:
    case "consume-source":
      return { kind: "placed" };
    case "authored-break":
      return placeBreak(page, entry);
    case "begin-section":
      return placeSection(page, entry.section);
    case "body-block":
      return entry.block.kind === "table"
        ? placeTable(session, page, entryIndex, cursor?.kind === "table" ? cursor.table : undefined)
        : placeParagraph(
            session,
            page,
            entryIndex,
            cursor?.kind === "paragraph" ? cursor.paragraph : undefined,
          );
  }
}

/** Columns that were to end early are made longer before text leaves the page. */
function hasShortColumns(page: PageDraft): boolean {
  const region = regionOf(page);
  const balancedPt = page.hints.regionBottomsPt.get(page.regions.length - 1);
  if (balancedPt === undefined || balancedPt >= page.contentBottomPt) return false;
  page.missingPt = Math.max(6, region.cursorPt - region.bottomPt);
  return true;
}

function positionAfter(
  page: PageDraft,
  entryIndex: number,
  reason: PageStart,
  cursor?: EntryCursor,
): FlowPosition {
  const { start, noteAreas, scene } = page;
  const { section } = regionOf(page);
  const { displayNumber } = scene.pageNumber;
  const restart = section === start.section ? undefined : section.pageNumbering.start;
  const pendingNotes = noteAreas.flatMap(({ pending }) => pending);
  return {
    pageIndex: start.pageIndex + 1,
    section,
    // A section that begins further down a page counts from there.
    previousDisplayNumber: restart ?? displayNumber,
    sectionHasPages: true,
    entryIndex,
    ...(cursor && { cursor }),
    reason,
    ...(page.previousParagraph &&
      reason === "overflow" && { previousParagraph: page.previousParagraph }),
    pendingNotes,
    placedNoteIds: new Set([
      ...start.placedNoteIds,
      ...noteAreas.flatMap(({ noteIds }) => noteIds),
    ]),
    nextLineNumber: page.nextLineNumber,
  };
}
