// Puts a table, or the rows of it that fit together with their footnotes, into the current
// column.

import type { FlowRegistryDelta } from "../anchors/float-registry.ts";
import { fits } from "../flow/fit-lines.ts";
import type { Steps } from "../flow/steps.ts";
import { noteIdsOfNode } from "../footnotes/note-references.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { TableBlockInput } from "../prepare/body-layout-input.ts";
import type { TableFlowCursor, TableMeasurement } from "../tables/table-measurement.ts";
import type { TableNode } from "../tables/table-node.ts";
import { notesLimitPt } from "./note-stack.ts";
import type { EntryResult, NoteArea, PageDraft } from "./page-draft.ts";
import { canRelocate, columnBottomPt, locationOf, regionOf, roomIn } from "./page-regions.ts";
import { placeNode } from "./place-node.ts";
import { hasBetterPlace, holdsDeferred } from "./place-paragraph.ts";
import { notesFitFreshPage, placeNotes, planNotes, unplacedNotes } from "./plan-footnotes.ts";

const PRECISION_PT = 1;

/**
 * Once prepared, the table is fitted by fitTable, and each check that follows can still send it
 * on. Notes and rows are put on the page only after the last of these checks, so a table that
 * moves as a whole leaves nothing behind.
 */
export function* placeTable(
  session: LayoutSession,
  page: PageDraft,
  input: TableBlockInput,
  cursor?: TableFlowCursor,
  /** The first row that belongs further on, whatever room is left. */
  endRowIndex?: number,
): Steps<EntryResult> {
  const relocates = canRelocate(page);
  const location = locationOf(page);
  // The preparation hands its steps to the caller and has to be done before fitTable, which
  // measures without pausing.
  yield* session.prepareTable({ input, location, cursor }, page.scene);
  const fitted = fitTable({ session, page, input, cursor, endRowIndex }, relocates);
  if (!fitted) return movedTo("column", cursor);
  const { measurement, notes } = fitted;
  // A table that has begun is not held back for its deferred floats, as its first part already
  // stands earlier.
  if (relocates && !cursor && holdsDeferred(page, measurement)) return movedTo("page", cursor);
  const { layout, blockExtentPt, nextCursor, flowRegistryDelta, placement } = measurement;
  const isFloat = placement !== undefined && !cursor;
  if (relocates && isFloat && hasBetterPlace(page, measurement)) return movedTo("column", cursor);
  // A float of later text leaves it too little room: that one has to move, not the table.
  const isPushedOut =
    !placement &&
    blockExtentPt > layout.advancePt &&
    !fits(endOf(measurement), columnBottomPt(page));
  if (isPushedOut && page.hints.earlyFloats.length > 0) return movedTo("page", cursor);
  // Without a nextCursor the old cursor goes along with the move, so that rows that stand earlier
  // aren't repeated.
  const to = measurement.requiresFreshPage ? "page" : "column";
  if (measurement.requiresFreshPage || measurement.requiresFreshFlowRegion)
    return movedTo(to, nextCursor ?? cursor);
  if (notes) placeNotes(page, notes);
  const isWide = reachesNextColumn(page, layout);
  // Later columns keep clear of a table that is wider than its own.
  const delta = isWide && !placement ? withTable(layout, flowRegistryDelta) : flowRegistryDelta;
  placeNode(session, page, layout, blockExtentPt, delta, placement);
  // The paragraphs around a floating table are still neighbours.
  if (!placement) page.previousParagraph = undefined;
  if (!nextCursor) return { kind: "placed" };
  // A floating table that also covers later columns goes on with the next page rather than beside
  // itself.
  const leavesPage = measurement.endsPhysicalPage || (isWide && placement);
  return movedTo(leavesPage ? "page" : to, nextCursor);
}

function reachesNextColumn(page: PageDraft, { flowBounds }: TableNode): boolean {
  const region = regionOf(page);
  const endPt = flowBounds.xPt + flowBounds.widthPt;
  const later = region.columns.slice(region.columnIndex + 1);
  // A table from 50 to 320 reaches a column that begins at 300; one that ends at 300 only touches
  // it and doesn't count.
  return later.some(({ xPt, wPt }) => flowBounds.xPt < xPt + wPt && xPt < endPt);
}

function withTable(
  { id, flowBounds }: TableNode,
  { floats, drawingCollisions }: FlowRegistryDelta = { floats: [], drawingCollisions: [] },
): FlowRegistryDelta {
  const place = {
    bounds: flowBounds,
    exclusionBounds: flowBounds,
    exclusionMode: "square",
  } as const;
  // The table becomes a float over its own bounds, added behind those that it brought along.
  const float = {
    kind: "table",
    occurrenceId: `wide:${id}`,
    overlap: "overlap",
    ...place,
  } as const;
  return { floats: [...floats, float], drawingCollisions };
}

function movedTo(to: "column" | "page", table: TableFlowCursor | undefined): EntryResult {
  return { kind: "moved", to, ...(table && { cursor: { kind: "table", table } }) };
}

interface AskedTable {
  readonly session: LayoutSession;
  readonly page: PageDraft;
  readonly input: TableBlockInput;
  readonly cursor: TableFlowCursor | undefined;
  readonly endRowIndex: number | undefined;
}
interface FittedTable {
  readonly measurement: TableMeasurement;
  readonly notes?: NoteArea;
}

/** The most of it that stands above its notes, found by halving. Undefined: it has no room. */
function fitTable(asked: AskedTable, relocates: boolean): FittedTable | undefined {
  const { session, page } = asked;
  const measurement = measure(asked, roomIn(page), relocates);
  const whole = withNotes(asked, measurement);
  if (whole) return whole;
  let best: FittedTable | undefined;
  let [lowPt, highPt] = [0, roomIn(page)];
  // Each step halves the range: 400 is down to less than 1 after nine. A height that takes no row
  // is too small and raises the lower bound, one whose notes don't fit lowers the upper one.
  while (highPt - lowPt > PRECISION_PT) {
    const middlePt = (lowPt + highPt) / 2;
    const tried = measure(asked, middlePt, relocates);
    const isEmpty = tried.layout.rows.length === 0;
    const fitted = isEmpty ? undefined : withNotes(asked, tried);
    if (fitted) best = fitted;
    if (isEmpty || fitted) lowPt = middlePt;
    else highPt = middlePt;
  }
  if (best) return best;
  // With no height and the page said to be empty, the measurement gives the least that can stand.
  const least = measure(asked, 0, false);
  const ids = unplacedNotes(page, noteIdsOfNode(least.layout));
  if (relocates) {
    // Moving on helps unless the notes would be too much for a fresh page as well; only then, and
    // if the least has room here, does it stay.
    const hasRoom = fits(endOf(least), columnBottomPt(page));
    const isTooMuch =
      ids.length > 0 && !notesFitFreshPage(session, page, ids, least.layout.advancePt);
    if (!hasRoom || !isTooMuch) return undefined;
  }
  // Its first row or line stands here alone; the notes follow on the next page.
  const notes = planNotes(session, page, ids, endOf(least), { mayOwe: true });
  return { measurement: least, notes };
}

function withNotes({ session, page }: AskedTable, measurement: TableMeasurement) {
  const { layout } = measurement;
  const ids = unplacedNotes(page, noteIdsOfNode(layout));
  if (ids.length === 0) return { measurement };
  const notes = planNotes(session, page, ids, endOf(measurement));
  // Only the last row may have its note cut. If row 2 of 4 owns the cut note, this height is
  // refused, and a lower one is tried that can leave out rows 3 and 4.
  const cut = notes?.pending[0];
  // Rows below the last reference make room for the rest of its note.
  if (!notes || (cut && !idsOfLastRow(layout).includes(cut.id))) return undefined;
  return { measurement, notes };
}

function endOf({ layout }: TableMeasurement): number {
  return layout.flowBounds.yPt + layout.advancePt;
}

function idsOfLastRow(layout: TableNode): readonly string[] {
  // noteIdsOfNode reads a whole node, so it gets a copy that has the last row alone.
  return noteIdsOfNode({ ...layout, rows: layout.rows.slice(-1) });
}

function measure(
  { session, page, input, cursor, endRowIndex }: AskedTable,
  heightPt: number,
  pageHasContent: boolean,
): TableMeasurement {
  // heightPt is what one attempt allows, while the room on a fresh page is told apart from it; a
  // negative height counts as 0.
  return session.measureTable(
    {
      input,
      location: locationOf(page),
      availableBlockExtentPt: Math.max(0, heightPt),
      freshPageBlockExtentPt: page.freshRoomPt,
      notesTopPt: notesLimitPt(page),
      pageHasContent,
      followsKeepWithNext: page.previousParagraph?.keepNext === true,
      endRowIndex,
      cursor,
    },
    page.scene,
  );
}
