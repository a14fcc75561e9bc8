// Fills one page, region after region, until the text ends or goes on further than the
// page does.

import type { Steps } from "../flow/steps.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { BodySectionOwner } from "../prepare/body-layout-input.ts";
import { sectionOnPage } from "../prepare/page-sides.ts";
import { balanceColumns } from "./balance-columns.ts";
import { fillRegion, type RegionEnd } from "./fill-region.ts";
import type { FlowPlace, FlowPosition } from "./flow-position.ts";
import { nextSectionNumber } from "./line-numbers.ts";
import { openPage } from "./open-page.ts";
import { copyPage, type PageDraft } from "./page-draft.ts";
import type { PageHints } from "./page-hints.ts";
import { belowRegion, regionOf, startRegion } from "./page-regions.ts";

export interface FilledPage {
  readonly page: PageDraft;
  /** Absent when the text ends here. */
  readonly next?: FlowPosition;
}

/**
 * Works on a draft that fillRegion and openRegion change in place. Each turn fills a region from
 * place, evens its columns where that applies, and opens the next region below it, until the page
 * is full or the sequence is over.
 */
export function* fillPage(
  session: LayoutSession,
  position: FlowPosition,
  hints: PageHints,
): Steps<FilledPage> {
  const { sequence } = session.input;
  let page = openPage(session, position, hints);
  let place: FlowPlace = position;
  for (;;) {
    const hasColumns = regionOf(page).columns.length > 1;
    // Balancing fills the region again and again from this state, so it has to be kept before
    // fillRegion changes the page. A single column is never balanced and needs no copy.
    const opening = hasColumns ? copyPage(page) : page;
    const end = yield* fillRegion(session, page, place);
    if (end.kind === "page") return { page, next: positionBehind(page, end) };
    const entry = sequence[end.entryIndex];
    // Columns of the last text region stay as they were filled, with no entry behind them; endnote
    // columns are evened even then.
    const isBalanced = hasColumns && (entry !== undefined || regionOf(page).holdsEndnotes);
    if (isBalanced) page = yield* balanceColumns(session, opening, place, page, end.entryIndex);
    if (!entry) {
      // Footnotes that are still owed need another page, although no entry is left for it.
      const owesNotes = page.noteAreas.some(({ pending }) => pending.length > 0);
      return owesNotes ? { page, next: positionBehind(page, end) } : { page };
    }
    place = openRegion(session, page, entry, end.entryIndex);
  }
}

/** The region begins below all that stands on the page. */
function openRegion(
  session: LayoutSession,
  page: PageDraft,
  entry: LayoutSession["input"]["sequence"][number],
  entryIndex: number,
): FlowPlace {
  const before = regionOf(page);
  if (entry.kind !== "begin-section") {
    startRegion(page, before.section, belowRegion(page, before), "section");
    // Without this mark the same note would open a region once more in opensRegion, and fillPage
    // would never get past it. The index stays, as the note itself is still to be placed.
    regionOf(page).holdsEndnotes = true;
    return { entryIndex };
  }
  const section = sectionOnPage(entry.section, page.start.pageIndex);
  // Once closed, a page stays closed. This has to be asked before startRegion, as closesNotes
  // compares the columns above with those of the new section.
  page.isClosedToNotes ||= closesNotes(session, page, section);
  page.nextLineNumber = nextSectionNumber(page, section);
  startRegion(page, section, belowRegion(page, before), "section");
  return { entryIndex: entryIndex + 1 };
}

/** In documents of earlier years, notes of columns don't join those across the page. */
function closesNotes(
  { input }: LayoutSession,
  page: PageDraft,
  { context }: BodySectionOwner,
): boolean {
  if (input.compat.continuousSectionKeepsFootnotePage || page.noteAreas.length === 0) return false;
  return regionOf(page).columns.length === 1 && context.columns.length > 1;
}

function positionBehind(page: PageDraft, end: RegionEnd): FlowPosition {
  const { start, noteAreas, scene, previousParagraph } = page;
  const { entryIndex, cursor } = end;
  const { section } = regionOf(page);
  const { displayNumber } = scene.pageNumber;
  const isSame = section.sectionOccurrenceId === start.section.sectionOccurrenceId;
  // A region's end gets here only with notes owed, and the page that takes them counts as
  // overflow.
  const reason = end.kind === "page" ? end.reason : "overflow";
  const begun = end.kind === "page" ? end.section : undefined;
  // If a lower section starts its numbering at 1 on a page numbered 7, previousDisplayNumber is 1.
  // If that section names no start, or the page ends in the section it began with, 7 is handed on.
  return {
    pageIndex: start.pageIndex + 1,
    section: begun ?? section,
    // A section that begins further down a page counts from there.
    previousDisplayNumber: (isSame ? undefined : section.pageNumbering.start) ?? displayNumber,
    sectionHasPages: !begun,
    opensSection: begun !== undefined || !isSame,
    entryIndex,
    cursor,
    reason,
    ...(previousParagraph && reason === "overflow" && { previousParagraph }),
    pendingNotes: noteAreas.flatMap(({ pending }) => pending),
    notePages: start.notePages,
    nextLineNumber: page.nextLineNumber,
  };
}
