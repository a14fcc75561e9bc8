// The footnotes below a column. Lines and their notes stand on one page; only the last
// note may go on further, and then it comes first there.

import type { LayoutSession } from "../layout/layout-session.ts";
import { cutNote } from "./cut-note.ts";
import { fits } from "./fits.ts";
import type { PendingNote } from "./flow-position.ts";
import { noteSeparator } from "./note-separators.ts";
import type { NoteArea, PageDraft, PlacedStory } from "./page-draft.ts";
import { columnNotes, locationOf, regionOf, roomIn } from "./page-regions.ts";

/**
 * The column's notes with these added. Undefined when they do not fit, unless later pages
 * may have them.
 */
export function planNotes(
  session: LayoutSession,
  page: PageDraft,
  noteIds: readonly string[],
  roomPt: number,
  mayOwe = false,
): NoteArea | undefined {
  const known = columnNotes(page);
  const added = noteIds.filter((id) => !known?.noteIds.includes(id));
  if (known && added.length === 0) return fits(known.heightPt, roomPt) ? known : undefined;
  if (known?.pending.length) {
    const pending = [...known.pending, ...added.map((id) => ({ id }))];
    return mayOwe ? { ...known, noteIds: [...known.noteIds, ...added], pending } : undefined;
  }
  const owed = page.start.pendingNotes.filter(({ id }) => known?.noteIds.includes(id));
  const others = [...(known?.noteIds ?? []), ...added].filter(
    (id) => !owed.some((note) => note.id === id),
  );
  const notes = [...owed, ...others.map((id) => ({ id }))];
  return layoutArea(session, page, notes, roomPt, mayOwe ? "owed" : "whole");
}

/** What earlier pages left over opens the notes of this one. */
export function placePendingNotes(session: LayoutSession, page: PageDraft): void {
  const { pendingNotes } = page.start;
  if (pendingNotes.length === 0) return;
  const area = layoutArea(session, page, pendingNotes, roomIn(page), "forced");
  if (area) placeNotes(page, area);
}

export function placeNotes(page: PageDraft, area: NoteArea): void {
  const known = columnNotes(page);
  if (known) page.noteAreas.splice(page.noteAreas.indexOf(known), 1);
  page.noteAreas.push(area);
}

/** Whether notes without room are refused, owed to the next page, or begun all the same. */
type NoteRules = "whole" | "owed" | "forced";

function layoutArea(
  session: LayoutSession,
  page: PageDraft,
  notes: readonly PendingNote[],
  roomPt: number,
  rules: NoteRules,
): NoteArea | undefined {
  const { xPt, widthPt } = locationOf(page).availableBounds;
  const continues = notes[0]?.cursor !== undefined;
  const separator = noteSeparator(session, page, "footnote", { xPt, widthPt }, continues);
  const parts: PlacedStory[] = [...separator.parts];
  const pending: PendingNote[] = [];
  let heightPt = separator.heightPt;
  let hasNotes = false;
  for (const [index, { id, cursor }] of notes.entries()) {
    const source = { story: "footnote", storyInstance: id, path: [] } as const;
    const story = session.layoutStory(
      {
        source,
        blocks: session.blocksOf(source),
        containerId: `footnote:${id}:page:${page.start.pageIndex}`,
        bounds: { xPt: 0, yPt: 0, widthPt, heightPt: page.contentBottomPt },
        note: { kind: "footnote", id },
      },
      page.scene,
    );
    if (story.blocks.length === 0) continue;
    const isLast = index === notes.length - 1;
    const cut = cutNote(story, cursor, roomPt - heightPt, rules === "forced" && !hasNotes);
    if ((!cut || (cut.next && !isLast)) && rules === "whole") return undefined;
    if (!cut) {
      pending.push(...notes.slice(index));
      break;
    }
    const { part, next } = cut;
    hasNotes = true;
    parts.push({ story: part, origin: { xPt, yPt: heightPt - part.flowBounds.yPt } });
    heightPt += part.advancePt;
    if (next) {
      pending.push({ id, cursor: next }, ...notes.slice(index + 1));
      break;
    }
  }
  if (!hasNotes) heightPt = 0;
  const { footnotePosition } = session.input.noteLayoutSettings;
  return {
    regionIndex: page.regions.length - 1,
    columnIndex: regionOf(page).columnIndex,
    ...(footnotePosition === "beneathText" && { position: "beneathText" }),
    heightPt,
    noteIds: notes.map(({ id }) => id),
    parts: hasNotes ? parts : [],
    rules: hasNotes ? separator.rules : [],
    pending,
  };
}
