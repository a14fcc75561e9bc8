// This lays out as much of a footnote as has room in a column. A page asks for the same notes
// for every line that refers to one, and for areas of many heights, so those of the latest are
// kept. So are areas whose notes fill several columns to one height, since that height takes a
// search: each try of a page asks for them again, note after note.

import { forgetOldest } from "@orvane/core/forget-oldest";
import { fits, lineEndPt } from "../flow/fit-lines.ts";
import { type FlowRoom, flowStart } from "../flow/flow-cursor.ts";
import type { LayoutSession, StoryPart } from "../layout/layout-session.ts";
import type { FlowPosition, PendingNote } from "./flow-position.ts";
import { layoutNote } from "./layout-note.ts";
import type { NoteArea, PageDraft } from "./page-draft.ts";

interface FittedNote {
  readonly room: FlowRoom;
  readonly part: StoryPart;
}

type AreaContent = Pick<NoteArea, "regionIndex" | "columns" | "position" | "notes">;

interface PageNotes {
  readonly start: FlowPosition;
  readonly fitted: Map<string, FittedNote[]>;
  readonly areas: Map<string, NoteArea>;
}

/** More than a page of small letters has room for. */
const MOST_AREAS = 400;

/** The notes of the page that a session lays out. */
const latest = new WeakMap<LayoutSession, PageNotes>();

export function fitNote(
  session: LayoutSession,
  page: PageDraft,
  note: PendingNote,
  column: NoteArea["columns"][number],
  room: FlowRoom,
): StoryPart {
  const key = `${keyOf(note)} ${column.xPt} ${column.wPt} ${room.mustTake}`;
  const { fitted } = notesOf(session, page);
  const known = fitted.get(key) ?? [];
  const same = known.find((one) => holdsAsMuch(one, room)) ?? withoutLines(known, room);
  if (same) return same.part;
  const { id, cursor: start = flowStart } = note;
  const source = { story: "footnote", storyInstance: id, path: [] } as const;
  const { xPt, wPt: widthPt } = column;
  const part = layoutNote(session, page, source, { xPt, widthPt }, { start, room });
  fitted.set(key, [...known, { room, part }]);
  return part;
}

/** The area with all these notes, as an earlier try found it, if it fits. */
export function knownArea(
  session: LayoutSession,
  page: PageDraft,
  area: AreaContent,
  roomPt: number,
): NoteArea | undefined {
  const known = notesOf(session, page).areas.get(areaKey(area));
  return known && fits(known.heightPt, roomPt) ? known : undefined;
}

export function rememberArea(session: LayoutSession, page: PageDraft, area: NoteArea): void {
  const { areas } = notesOf(session, page);
  areas.set(areaKey(area), area);
  forgetOldest(areas, MOST_AREAS);
}

function areaKey({ regionIndex, columns, position, notes }: AreaContent): string {
  const places = columns.map(({ xPt, wPt }) => `${xPt} ${wPt}`);
  return [regionIndex, position, ...places, ...notes.map(keyOf)].join();
}

function keyOf({ id, cursor }: PendingNote): string {
  return cursor ? `${id} ${JSON.stringify(cursor)}` : id;
}

/** A room that is lower than the first line holds none, as one before it. */
function withoutLines(
  known: readonly FittedNote[],
  { heightPt, freshHeightPt }: FlowRoom,
): FittedNote | undefined {
  const whole = known.find(({ part }) => part.next === undefined);
  const [first] = whole?.part.blocks ?? [];
  if (first?.kind !== "paragraph" || first.drawings.length > 0) return undefined;
  const [line] = first.lines;
  if (!line || fits(lineEndPt(line), heightPt)) return undefined;
  return known.find(
    ({ room, part }) => part.blocks.length === 0 && room.freshHeightPt === freshHeightPt,
  );
}

function notesOf(session: LayoutSession, { start }: PageDraft): PageNotes {
  const known = latest.get(session);
  if (known?.start === start) return known;
  const notes: PageNotes = { start, fitted: new Map(), areas: new Map() };
  latest.set(session, notes);
  return notes;
}

/** What is whole, or all that a higher room holds, is not cut as long as it fits. */
function holdsAsMuch({ room, part }: FittedNote, { heightPt, freshHeightPt }: FlowRoom): boolean {
  if (room.freshHeightPt !== freshHeightPt) return false;
  if (room.heightPt === heightPt) return true;
  const isWhole = part.next === undefined;
  return fits(part.advancePt, heightPt) && (isWhole || heightPt < room.heightPt);
}
