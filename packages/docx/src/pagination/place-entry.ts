import type { Steps } from "../flow/steps.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { SequenceEntry } from "../prepare/body-layout-input.ts";
import type { EntryCursor } from "./flow-position.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { placeBreak } from "./place-break.ts";
import { placeNoteAtEnd } from "./place-note-at-end.ts";
import { placeParagraph } from "./place-paragraph.ts";
import { placeSection } from "./place-section.ts";
import { placeTable } from "./place-table.ts";

/** Puts as much of an entry into the current column as has room there. */
export function* placeEntry(
  session: LayoutSession,
  page: PageDraft,
  entry: SequenceEntry,
  entryIndex: number,
  cursor: EntryCursor | undefined,
  /** The first row of a table that belongs further on, whatever room is left. */
  endRowIndex?: number,
): Steps<EntryResult> {
  switch (entry.kind) {
    case "note":
      return placeNoteAtEnd(
        session,
        page,
        entry,
        cursor?.kind === "note" ? cursor.note : undefined,
      );
    case "consume-source":
      return { kind: "placed" };
    case "authored-break":
      return placeBreak(session, page, entry);
    case "begin-section":
      return placeSection(page, entry.section);
    case "body-block":
      return entry.block.kind === "table"
        ? yield* placeTable(
            session,
            page,
            entry.block,
            cursor?.kind === "table" ? cursor.table : undefined,
            endRowIndex,
          )
        : placeParagraph(
            session,
            page,
            entry.block,
            entryIndex,
            cursor?.kind === "paragraph" ? cursor.text : undefined,
          );
  }
}
