// Puts a table, or the rows of it that fit, into the current column.

import type { TableBlockInput } from "../blocks/body-layout-input.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import { noteIdsOfNode } from "../notes/note-references.ts";
import type { TableFlowCursor, TableMeasurement } from "../tables/table-measurement.ts";
import type { TableNode } from "../tables/table-node.ts";
import { fits } from "./fits.ts";
import type { EntryResult, NoteArea, PageDraft } from "./page-draft.ts";
import {
  canRelocate,
  columnNotes,
  freshRoomPt,
  locationOf,
  regionOf,
  roomIn,
} from "./page-regions.ts";
import { placeNode } from "./place-node.ts";
import { placeNotes, planNotes } from "./plan-notes.ts";

/** Floats push a table down, and notes below it take room from it: both settle soon. */
const MAX_TRIES = 16;

export function placeTable(
  session: LayoutSession,
  page: PageDraft,
  entryIndex: number,
  cursor?: TableFlowCursor,
): EntryResult {
  const entry = session.input.sequence[entryIndex];
  if (entry?.kind !== "body-block" || entry.block.kind !== "table") return { kind: "placed" };
  page.previousParagraph = undefined;
  const { measurement, notes } = measure(session, page, entry.block, cursor);
  const { layout, blockExtentPt, nextCursor, flowRegistryDelta, placement } = measurement;
  const elsewhere = measurement.requiresFreshPage || measurement.requiresFreshFlowRegion;
  const to = measurement.requiresFreshPage ? "page" : "column";
  if (elsewhere && (canRelocate(page) || layout.rows.length === 0)) {
    const rest = nextCursor ?? cursor;
    return { kind: "moved", to, ...(rest && { cursor: { kind: "table", table: rest } }) };
  }
  if (notes) placeNotes(page, notes);
  placeNode(page, layout, blockExtentPt, flowRegistryDelta, placement);
  if (nextCursor) return { kind: "moved", to, cursor: { kind: "table", table: nextCursor } };
  return { kind: "placed" };
}

function measure(
  session: LayoutSession,
  page: PageDraft,
  input: TableBlockInput,
  cursor: TableFlowCursor | undefined,
): { readonly measurement: TableMeasurement; readonly notes?: NoteArea } {
  const region = regionOf(page);
  const knownNotesPt = columnNotes(page)?.heightPt ?? 0;
  let addedNotesPt = 0;
  for (let attempt = 1; ; attempt += 1) {
    const location = locationOf(page);
    const measurement = session.measureTable(
      {
        input,
        location,
        availableBlockExtentPt: Math.max(0, roomIn(page) - addedNotesPt),
        freshPageBlockExtentPt: freshRoomPt(page),
        pageHasContent: canRelocate(page),
        ...(cursor && { cursor }),
      },
      page.scene,
    );
    const isLast = attempt === MAX_TRIES;
    const retryPt = measurement.retryAtBlockStartPt;
    if (retryPt !== undefined && retryPt > region.cursorPt && !isLast) {
      region.cursorPt = retryPt;
      continue;
    }
    const ids = noteIdsOfNode(measurement.layout).filter((id) => !page.start.placedNoteIds.has(id));
    if (ids.length === 0) return { measurement };
    const roomPt = roomIn(page) + knownNotesPt - measurement.blockExtentPt;
    const notes = planNotes(session, page, ids, Math.max(0, roomPt), isLast);
    if (!notes) {
      addedNotesPt += Math.max(12, -roomPt);
      continue;
    }
    if (notes.pending.length === 0 || isLast) return { measurement, notes };
    // Rows below the last reference make room for its note.
    const whole = planNotes(session, page, ids, Number.POSITIVE_INFINITY);
    const besidePt = roomIn(page) + knownNotesPt - (whole?.heightPt ?? 0);
    const tablePt = Math.max(besidePt, lastReferencePt(measurement.layout));
    if (fits(measurement.blockExtentPt, tablePt)) return { measurement, notes };
    addedNotesPt = Math.max(addedNotesPt + 1, roomIn(page) - tablePt);
  }
}

/** From the table's top to the end of the last row that refers to a footnote. */
function lastReferencePt(layout: TableNode): number {
  const { rows, flowBounds } = layout;
  const last = rows.findLast((row) => noteIdsOfNode({ ...layout, rows: [row] }).length > 0);
  return last ? last.flowBounds.yPt + last.flowBounds.heightPt - flowBounds.yPt : 0;
}
