// Only when all pages are laid out is it known what their fields have to show: how many pages
// there are, or where a place is. A further pass over the document then lays out those pages
// anew whose text has changed, with all that this moves, and lets the others stay.

import type { LayoutSession, PassFacts } from "../layout/layout-session.ts";
import { type PageReport, showsSameFact } from "../layout/page-facts.ts";
import type { LayoutDiagnostic } from "../paragraph/layout-diagnostic.ts";
import { sectionOnPage } from "../prepare/page-sides.ts";
import type { ParagraphFieldRun } from "../text/runs/paragraph-run.ts";
import { compareFlow, type FlowPlace, type FlowPosition } from "./flow-position.ts";
import { needsBlankPage, openPage } from "./open-page.ts";
import { noHints } from "./page-hints.ts";

export interface FinishedPass {
  readonly pages: readonly PassedPage[];
  readonly changes: readonly ChangedPart[];
}

/** What is remembered of a page until the next pass. */
export interface PassedPage {
  readonly start: FlowPosition;
  readonly next: FlowPosition | undefined;
  /** The footnotes that stand on no earlier page. */
  readonly noteIds: readonly string[];
  readonly report: PageReport;
  readonly diagnostics: readonly LayoutDiagnostic[];
  readonly fields: AskingFields;
  /** What header and footer leave to the text, if they have such fields. */
  readonly textRoom: string | undefined;
}

export interface RepeatedPage {
  readonly page: PassedPage;
  /** Its header or footer shows something else. */
  readonly hasNewBands: boolean;
}

/** Fields that show something of all pages, and whether they stand in a header or footer. */
type AskingFields = ReadonlyMap<ParagraphFieldRun, boolean>;

type ChangedPart = "nothing" | "bands" | "text";

/** What of each page shows something else once the facts are others. */
export function changedParts(
  pages: readonly PassedPage[],
  shown: PassFacts,
  facts: PassFacts,
): readonly ChangedPart[] {
  const parts = pages.map((page) => changedPart(page, shown, facts));
  // A table has the same columns on all its pages.
  for (let at = pages.length - 1; at > 0; at -= 1)
    if (parts[at] === "text" && goesOnInTable(pages[at]!.start)) parts[at - 1] = "text";
  return parts;
}

function changedPart(
  { start: { pageIndex }, report: { sectionOccurrenceId, pageNumber }, fields }: PassedPage,
  shown: PassFacts,
  facts: PassFacts,
): ChangedPart {
  const place = { pageIndex, sectionOccurrenceId, pageNumber };
  const changed = [...fields].filter(([field]) => !showsSameFact(field, place, shown, facts));
  if (changed.length === 0) return "nothing";
  return changed.every(([, isInBand]) => isInBand) ? "bands" : "text";
}

export function goesOnInTable({ cursor, pendingNotes }: FlowPosition): boolean {
  const notes = pendingNotes.map((note) => note.cursor);
  if (cursor?.kind === "note") notes.push(cursor.note);
  return cursor?.kind === "table" || notes.some((note) => note?.table !== undefined);
}

/** The page of the last pass that begins here, if it holds the same text. */
export function repeatedPage(
  session: LayoutSession,
  start: FlowPosition,
  before: FinishedPass | undefined,
): RepeatedPage | undefined {
  const page = before?.pages[start.pageIndex];
  const changed = before?.changes[start.pageIndex];
  if (!page || changed === "text" || !isSamePosition(page.start, start)) return undefined;
  const { latestEnd } = start;
  if (latestEnd && compareFlow(latestEnd, page.next) > 0) return undefined;
  if (changed === "nothing") return { page, hasNewBands: false };
  const hasSameRoom = changed === "bands" && page.textRoom === textRoomAt(session, start);
  return hasSameRoom ? { page, hasNewBands: true } : undefined;
}

/** What is compared by itself, or says nothing about where a page begins. */
const leftOut = { section: 0, previousParagraph: 0, notePages: 0, latestEnd: 0 };

function isSamePosition(one: FlowPosition, other: FlowPosition): boolean {
  const placeOf = (position: FlowPosition) => JSON.stringify({ ...position, ...leftOut });
  return (
    one.section === other.section &&
    one.previousParagraph === other.previousParagraph &&
    placeOf(one) === placeOf(other)
  );
}

/** Where the pages of several passes have ended at the earliest; absent where the text does. */
export type PageEnds = readonly (FlowPlace | undefined)[];

export function earliestEnds(known: PageEnds, pages: readonly PassedPage[]): PageEnds {
  return Array.from({ length: Math.max(known.length, pages.length) }, (_, at) => {
    const [one, other] = [known[at], pages[at]?.next];
    return compareFlow(one, other) > 0 ? one : other;
  });
}

/** What header and footer leave to the text of the page that begins here. */
export function textRoomAt(session: LayoutSession, position: FlowPosition): string | undefined {
  if (needsBlankPage(position)) return undefined;
  const { section, pageIndex } = position;
  const start = { ...position, section: sectionOnPage(section, pageIndex) };
  const { contentTopPt, contentBottomPt, freshRoomPt, scene } = openPage(session, start, noHints);
  return JSON.stringify([contentTopPt, contentBottomPt, freshRoomPt, scene.floats]);
}
