// The footnotes below a column, or below all columns of a page. A line and the notes it
// refers to stand on one page; only the last note may go on further, and then it comes
// first there.

import { fits } from "../flow/fit-lines.ts";
import type { FlowRoom } from "../flow/flow-cursor.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import { equalColumns } from "../prepare/build-section-layout.ts";
import { mostOf } from "../tables/column-limits.ts";
import { fitNote, knownArea, rememberArea } from "./fitted-footnotes.ts";
import type { PendingNote } from "./flow-position.ts";
import { continuationNotice, noteSeparator } from "./note-separators.ts";
import { isSamePlace, noteRoom } from "./note-stack.ts";
import type { NoteArea, PageDraft, PlacedStory } from "./page-draft.ts";
import { columnOf, regionOf, spanOf } from "./page-regions.ts";

/**
 * Notes without room are refused, and with them their text; or owed to the next page; or
 * begun all the same, where nothing else could stand.
 */
type NoteRules = "refuse" | "owe" | "take";

type NotePlace = Pick<NoteArea, "regionIndex" | "columns" | "position">;

/** The notes among these that no page has shown yet. */
export function unplacedNotes(page: PageDraft, noteIds: readonly string[]): readonly string[] {
  const isHere = (id: string) =>
    page.noteAreas.some(({ notes }) => notes.some((note) => note.id === id));
  const { notePages, pageIndex } = page.start;
  const isEarlier = (id: string) => (notePages.get(id) ?? pageIndex) < pageIndex;
  return noteIds.filter((id) => !isEarlier(id) && !isHere(id));
}

/**
 * The area with these notes added, for text that ends at a height. Undefined when they have
 * no room below it.
 */
export function planNotes(
  session: LayoutSession,
  page: PageDraft,
  noteIds: readonly string[],
  textEndPt: number,
  { planned, mayOwe = false }: { readonly planned?: NoteArea; readonly mayOwe?: boolean } = {},
): NoteArea | undefined {
  if (page.isClosedToNotes && !mayOwe) return undefined;
  const place = planned ?? placeOf(session, page);
  const known = planned ?? page.noteAreas.find((area) => isSamePlace(area, place));
  const added = noteIds.map((id): PendingNote => ({ id }));
  // Columns of notes are filled anew each time, and say how much room they would need.
  if (known?.pending.length && (mayOwe || place.columns.length === 1)) {
    const [notes, pending] = [known.notes, known.pending].map((list) => [...list, ...added]);
    return mayOwe ? { ...known, notes: notes!, pending: pending! } : undefined;
  }
  const { roomPt, alonePt } = noteRoom(page, place, textEndPt);
  const area = layoutArea(session, page, place, known, added, roomPt, mayOwe ? "owe" : "refuse");
  if (!area && alonePt > roomPt) {
    const wanted = layoutArea(session, page, place, known, added, alonePt, "refuse");
    page.missingNotesPt = Math.max(page.missingNotesPt, wanted?.heightPt ?? alonePt);
  }
  return area;
}

/** Whether an empty page has room for them below text of that height. */
export function notesFitFreshPage(
  session: LayoutSession,
  page: PageDraft,
  noteIds: readonly string[],
  textPt: number,
): boolean {
  const place = placeOf(session, page);
  const notes = noteIds.map((id): PendingNote => ({ id }));
  const roomPt = page.freshRoomPt - textPt;
  return layoutArea(session, page, place, undefined, notes, roomPt, "refuse") !== undefined;
}

/** What earlier pages left over opens the notes of this one. */
export function placePendingNotes(session: LayoutSession, page: PageDraft): void {
  const { pendingNotes } = page.start;
  if (pendingNotes.length === 0) return;
  const place = placeOf(session, page);
  const heightPt = page.contentBottomPt - page.contentTopPt;
  const area = layoutArea(session, page, place, undefined, pendingNotes, heightPt, "take");
  if (area) placeNotes(page, area);
}

export function placeNotes(page: PageDraft, area: NoteArea): void {
  const at = page.noteAreas.findIndex((one) => isSamePlace(one, area));
  if (at < 0) page.noteAreas.push(area);
  else page.noteAreas.splice(at, 1, area);
}

/** Documents of today set the notes of a page with columns below all of them. */
function placeOf({ input }: LayoutSession, page: PageDraft): NotePlace {
  const { compat, noteLayoutSettings } = input;
  const [known] = page.noteAreas;
  if (compat.pageWideFootnoteArea && known) return known;
  const region = regionOf(page);
  const { footnotePosition, sections } = noteLayoutSettings;
  const own = sections[region.section.index];
  const position = own?.footnotePosition ?? footnotePosition;
  const columns = compat.pageWideFootnoteArea ? region.columns : [columnOf(region)];
  return {
    regionIndex: page.regions.length - 1,
    columns: own?.footnoteColumns ? equalColumns(spanOf(columns), own.footnoteColumns) : columns,
    ...(position === "beneathText" && { position }),
  };
}

function layoutArea(
  session: LayoutSession,
  page: PageDraft,
  place: NotePlace,
  known: NoteArea | undefined,
  added: readonly PendingNote[],
  roomPt: number,
  rules: NoteRules,
): NoteArea | undefined {
  const packer = { session, page, place, known, added };
  if (place.columns.length === 1) return withNotice(packer, roomPt, rules);
  const notes = [...(known?.notes ?? []), ...added];
  const before = knownArea(session, page, { ...place, notes }, roomPt);
  if (before) return before;
  const full = withNotice(packer, roomPt, rules);
  if (!full || full.pending.length > 0) return full;
  const even = withEvenColumns(packer, full);
  rememberArea(session, page, even);
  return even;
}

/** The columns of notes end at one height. */
function withEvenColumns(packer: Packer, full: NoteArea): NoteArea {
  const { known } = packer;
  // It is no less than their mean, nor than it was without the last notes, and hardly more.
  const beforePt = known?.pending.length === 0 ? known.heightPt : 0;
  const stepPt = Math.max(
    1,
    mostOf(full.parts, ({ story }) => story.advancePt),
  );
  let [best, lowPt] = [full, Math.max(meanHeightPt(full), beforePt) - 1];
  while (best.heightPt - lowPt > 1) {
    const triedPt = Math.min((best.heightPt + lowPt) / 2, lowPt + stepPt);
    const tried = pack(packer, triedPt, "refuse");
    if (tried?.pending.length === 0 && fits(tried.heightPt, triedPt)) best = tried;
    else lowPt = triedPt;
  }
  return best;
}

function meanHeightPt({ columns, parts }: NoteArea): number {
  const ends = columns.map(({ xPt }) =>
    mostOf(parts, ({ story, origin }) => (origin.xPt === xPt ? origin.yPt + story.advancePt : 0)),
  );
  return ends.reduce((sum, endPt) => sum + endPt, 0) / columns.length;
}

interface Packer {
  readonly session: LayoutSession;
  readonly page: PageDraft;
  readonly place: NotePlace;
  readonly known: NoteArea | undefined;
  readonly added: readonly PendingNote[];
}

/** A note that goes on says so, if its document has words for it. */
function withNotice(packer: Packer, roomPt: number, rules: NoteRules): NoteArea | undefined {
  const area = pack(packer, roomPt, rules);
  if (!area?.pending[0]?.cursor) return area;
  const { session, page, place } = packer;
  const column = place.columns.at(-1);
  const notice = column && continuationNotice(session, page, column);
  if (!notice) return area;
  const shorter = pack(packer, roomPt - notice.advancePt, rules);
  if (!shorter?.pending[0]?.cursor) return rules === "refuse" ? undefined : area;
  const origin = { xPt: column.xPt, yPt: shorter.heightPt };
  return {
    ...shorter,
    heightPt: shorter.heightPt + notice.advancePt,
    parts: [...shorter.parts, { story: notice, origin }],
  };
}

function pack(packer: Packer, roomPt: number, rules: NoteRules): NoteArea | undefined {
  const { session, page, place, known, added } = packer;
  const { columns } = place;
  // Below a single column, notes that stand already stay as they are.
  const kept = columns.length === 1 && known?.parts.length ? known : undefined;
  const notes = [...(known?.notes ?? []), ...added];
  const queue = kept ? added : notes;
  const continues = queue[0]?.cursor !== undefined;
  const separator = noteSeparator(session, page, "footnote", spanOf(columns), continues);
  const separatorPt = separator.story.advancePt;
  const parts: PlacedStory[] = kept ? [...kept.parts] : [separator];
  let heightPt = kept?.heightPt ?? 0;
  let yPt = kept?.heightPt ?? separatorPt;
  let columnIndex = 0;
  let pending: readonly PendingNote[] = [];
  const area = (): NoteArea => ({
    ...place,
    notes,
    pending,
    heightPt,
    parts: heightPt > 0 ? parts : [],
  });
  for (const [index, { id, cursor }] of queue.entries()) {
    let rest = cursor;
    let isBegun = false;
    for (;;) {
      const column = columns[columnIndex] ?? { xPt: 0, wPt: 0 };
      const room: FlowRoom = {
        heightPt: roomPt - yPt,
        freshHeightPt: page.freshRoomPt - separatorPt,
        mustTake: rules === "take" && heightPt === 0,
      };
      const part = fitNote(session, page, { id, cursor: rest }, column, room);
      // An object beside its text may be higher than that.
      const hasRoom = room.mustTake || fits(part.advancePt, room.heightPt);
      if (hasRoom && part.blocks.length > 0) {
        parts.push({ story: part, origin: { xPt: column.xPt, yPt } });
        yPt += part.advancePt;
        heightPt = Math.max(heightPt, yPt);
        isBegun = true;
        rest = part.next;
      }
      if (hasRoom && !part.next) break;
      columnIndex += 1;
      yPt = separatorPt;
      if (columnIndex < columns.length) continue;
      pending = [{ id, cursor: rest }, ...queue.slice(index + 1)];
      const mayGoOn = !session.input.keepsFootnotesWhole;
      const isAllBegun = isBegun && pending.length === 1 && mayGoOn;
      return isAllBegun || rules !== "refuse" ? area() : undefined;
    }
  }
  return area();
}
