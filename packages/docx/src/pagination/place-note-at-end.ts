// Endnotes flow like the text that they follow, cut anywhere.

import { fits } from "../flow/fit-lines.ts";
import { type FlowCursor, flowStart } from "../flow/flow-cursor.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { NoteAtEnd } from "../prepare/body-layout-input.ts";
import { layoutNote } from "./layout-note.ts";
import { noteSeparator } from "./note-separators.ts";
import { clearOfFloatsPt } from "./note-stack.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import {
  canRelocate,
  columnOf,
  locationOf,
  moveCursor,
  regionOf,
  roomIn,
  spanOf,
} from "./page-regions.ts";

/**
 * Steps below floats, takes the separator off the room and lays the note out from its cursor.
 * Parts are added to the page only after each check for a move, so a note that moves on leaves no
 * text of its own here.
 */
export function placeNoteAtEnd(
  session: LayoutSession,
  page: PageDraft,
  { source, isFirst }: NoteAtEnd,
  cursor?: FlowCursor,
): EntryResult {
  const { story: kind } = source;
  const { xPt, widthPt } = locationOf(page).availableBounds;
  const region = regionOf(page);
  region.holdsEndnotes = true;
  const clearPt = clearOfFloatsPt(page, columnOf(region), region.cursorPt);
  // If the floats reach to the bottom and the page can't pass the note on, the cursor stays and
  // the note is laid out where it is.
  if (clearPt < page.contentBottomPt) region.cursorPt = clearPt;
  else if (canRelocate(page)) return movedTo(cursor);
  const opens = isFirst || !region.columnHasContent;
  const { pageWideEndnoteArea: isShared } = session.input.compat;
  const span = isShared ? spanOf(region.columns) : { xPt, widthPt };
  const separator = opens
    ? noteSeparator(session, page, kind, span, !isFirst || cursor !== undefined)
    : undefined;
  const separatorPt = separator?.story.advancePt ?? 0;
  // One line parts all columns of notes from the text, but each keeps the room for it.
  const isBeside = isShared && region.columnIndex > 0;
  const room = {
    heightPt: roomIn(page) - separatorPt,
    freshHeightPt: page.freshRoomPt - separatorPt,
    mustTake: !canRelocate(page),
  };
  const cut = { start: cursor ?? flowStart, room };
  const part = layoutNote(session, page, source, { xPt, widthPt }, cut);
  const { next } = part;
  // A note of which nothing fits moves without a cursor if it had none; otherwise it would count
  // as continued in the next column.
  if (part.blocks.length === 0) return next ? movedTo(cursor && next) : { kind: "placed" };
  // An object beside its text may be higher than that.
  if (!room.mustTake && !fits(part.advancePt, room.heightPt)) return movedTo(cursor);
  const topPt = region.cursorPt;
  // In a shared area with a separator of 12, notes in the second column also begin 12 below the
  // cursor, though only the first column adds the line.
  if (separator && !isBeside)
    page.endnotes.push({ ...separator, origin: { ...separator.origin, yPt: topPt } });
  page.endnotes.push({ story: part, origin: { xPt, yPt: topPt + separatorPt } });
  moveCursor(page, separatorPt + part.advancePt);
  return next ? movedTo(next) : { kind: "placed" };
}

function movedTo(note: FlowCursor | undefined): EntryResult {
  return { kind: "moved", to: "column", ...(note && { cursor: { kind: "note", note } }) };
}
