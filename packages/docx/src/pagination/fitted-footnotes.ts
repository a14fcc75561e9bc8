// This lays out as much of a footnote as has room in a column. A page asks for the same notes
// for every line that refers to one, and for areas of many heights, so those of the latest are
// kept.

import { fits } from "../flow/fit-lines.ts";
import { type FlowRoom, flowStart } from "../flow/flow-cursor.ts";
import type { LayoutSession, StoryPart } from "../layout/layout-session.ts";
import type { FlowPosition, PendingNote } from "./flow-position.ts";
import { layoutNote } from "./layout-note.ts";
import type { NoteArea, PageDraft } from "./page-draft.ts";

interface FittedNote {
  readonly room: FlowRoom;
  readonly part: StoryPart;
}

interface PageNotes {
  readonly start: FlowPosition;
  readonly fitted: Map<string, FittedNote[]>;
}

/** The notes of the page that a session lays out. */
const latest = new WeakMap<LayoutSession, PageNotes>();

export function fitNote(
  session: LayoutSession,
  page: PageDraft,
  note: PendingNote,
  column: NoteArea["columns"][number],
  room: FlowRoom,
): StoryPart {
  const key = JSON.stringify([note, column, room.mustTake]);
  const fitted = notesOf(session, page);
  const known = fitted.get(key) ?? [];
  const same = known.find((one) => holdsAsMuch(one, room));
  if (same) return same.part;
  const { id, cursor: start = flowStart } = note;
  const source = { story: "footnote", storyInstance: id, path: [] } as const;
  const { xPt, wPt: widthPt } = column;
  const part = layoutNote(session, page, source, { xPt, widthPt }, { start, room });
  fitted.set(key, [...known, { room, part }]);
  return part;
}

function notesOf(session: LayoutSession, { start }: PageDraft): PageNotes["fitted"] {
  const known = latest.get(session);
  if (known?.start === start) return known.fitted;
  const fitted: PageNotes["fitted"] = new Map();
  latest.set(session, { start, fitted });
  return fitted;
}

/** What is whole, or all that a higher room holds, is not cut as long as it fits. */
function holdsAsMuch({ room, part }: FittedNote, { heightPt, freshHeightPt }: FlowRoom): boolean {
  if (room.freshHeightPt !== freshHeightPt) return false;
  if (room.heightPt === heightPt) return true;
  const isWhole = part.next === undefined;
  return fits(part.advancePt, heightPt) && (isWhole || heightPt < room.heightPt);
}
