import type { TableCursor } from "../flow/flow-cursor.ts";
import type { Steps } from "../flow/steps.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { SequenceEntry } from "../prepare/body-layout-input.ts";
import { leastKnown } from "../text/extremes.ts";
import type { EntryCursor } from "./flow-position.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { canRelocate } from "./page-regions.ts";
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
      return placeBreak(session, page, entry, entryIndex);
    case "begin-section":
      return placeSection(page, entry.section);
    case "body-block": {
      const { block } = entry;
      if (block.kind === "table") {
        const table = cursor?.kind === "table" ? cursor.table : undefined;
        const behindIndex = firstRowBehind(page, entryIndex, table);
        const end = leastKnown(endRowIndex, behindIndex);
        return yield* placeTable(session, page, block, table, end);
      }
      const text = cursor?.kind === "paragraph" ? cursor.text : undefined;
      return placeParagraph(session, page, block, entryIndex, text);
    }
  }
}

/** The first row that may not stand on the page any more. One that was cut there moves as a whole. */
function firstRowBehind(
  page: PageDraft,
  entryIndex: number,
  begun: TableCursor | undefined,
): number | undefined {
  const { latestEnd } = page.start;
  if (latestEnd?.entryIndex !== entryIndex || latestEnd.cursor?.kind !== "table") return undefined;
  const { rowIndex } = latestEnd.cursor.table;
  const firstIndex = begun?.rowIndex ?? (canRelocate(page) ? -1 : 0);
  return rowIndex > firstIndex ? rowIndex : undefined;
}
