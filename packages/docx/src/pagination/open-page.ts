// What is known of a page before any text stands on it: its number, its header and
// footer, and the band that they leave for the body.

import { earlyScene } from "../layout/early-floats.ts";
import type { PageNumber } from "../layout/laid-out-page.ts";
import type { LayoutSession, PageScene } from "../layout/layout-session.ts";
import type { BodySectionOwner } from "../prepare/body-layout-input.ts";
import { sectionOnPage } from "../prepare/page-sides.ts";
import { bandFloats } from "./band-floats.ts";
import type { FlowPosition, PageStart } from "./flow-position.ts";
import { firstLineNumber } from "./line-numbers.ts";
import { type PageBands, pageBands } from "./page-bands.ts";
import type { Arrival, PageDraft } from "./page-draft.ts";
import { noHints, type PageHints } from "./page-hints.ts";
import { startRegion } from "./page-regions.ts";
import { placePendingNotes } from "./plan-footnotes.ts";

/**
 * Builds the draft in steps that depend on each other: the scene, the bands measured with it, the
 * draft, the floats of the bands, then the first region and the notes still waiting.
 */
export function openPage(
  session: LayoutSession,
  position: FlowPosition,
  hints: PageHints,
): PageDraft {
  const { section, previousParagraph } = position;
  // The hints are spread last, so that they win over the hintless values from emptyScene.
  const scene: PageScene = {
    ...emptyScene(position),
    ...earlyScene(hints),
  };
  const { textSpan, ...bands } = pageBands(session, position, scene);
  const page: PageDraft = {
    start: position,
    hints,
    scene,
    ...bands,
    freshRoomPt: nextRoomPt(session, position, bands),
    regions: [],
    nodes: [],
    previousParagraph,
    noteAreas: [],
    isClosedToNotes: false,
    endnotes: [],
    nextLineNumber: firstLineNumber(position),
    keptUntilIndex: 0,
    missingNotesPt: 0,
  };
  // The floats of header and footer are gathered from the draft, so they can join the scene only
  // once it exists. The region and the notes below must find the scene complete.
  page.scene = {
    ...scene,
    floats: [...scene.floats, ...bandFloats(page, scene.section)],
    textSpan,
  };
  // The region comes before the notes, because noteTops finds places only for areas whose region
  // is in the list.
  startRegion(page, section, page.contentTopPt, arrivals[position.reason]);
  placePendingNotes(session, page);
  return page;
}

const arrivals: Readonly<Record<PageStart, Arrival>> = {
  document: "section",
  section: "section",
  overflow: "moved",
  "authored-break": "authored-break",
  // The text below it keeps the space above, as at the start of a section.
  "further-break": "section",
};

function emptyScene(position: FlowPosition): PageScene {
  return {
    pageIndex: position.pageIndex,
    pageNumber: pageNumberAt(position),
    sectionOccurrenceId: position.section.sectionOccurrenceId,
    sectionNumber: position.section.index + 1,
    section: position.section.context,
    notePages: position.notePages,
    ...earlyScene(noHints),
  };
}

/** A first page may have a header of its own, and so may left and right ones. */
function nextRoomPt(session: LayoutSession, position: FlowPosition, bands: PageBands): number {
  const { pageIndex, section, opensSection } = position;
  const { titlePage, evenAndOddHeaders } = section;
  const roomPt = bands.contentBottomPt - bands.contentTopPt;
  // Only a title page that opens its section, or differing left and right pages, can give the next
  // page other bands. Otherwise this page's room is the answer, and no second layout is needed.
  if (!(titlePage && opensSection) && !evenAndOddHeaders) return roomPt;
  // The next page continues the count, since its section now has pages: after a page numbered 3 it
  // gets 4, and with it the even header.
  const next: FlowPosition = {
    ...position,
    pageIndex: pageIndex + 1,
    section: sectionOnPage(section, pageIndex + 1),
    previousDisplayNumber: pageNumberAt(position).displayNumber,
    sectionHasPages: true,
    opensSection: false,
  };
  const { contentTopPt, contentBottomPt } = pageBands(session, next, emptyScene(next));
  return contentBottomPt - contentTopPt;
}

function pageNumberAt(position: FlowPosition): PageNumber {
  const { section, previousDisplayNumber = 0, sectionHasPages } = position;
  const { start, format = "decimal", chapter } = section.pageNumbering;
  // The authored start holds for the section's first page only; later ones count on. Without a
  // previous number the count begins at 1.
  const counted = sectionHasPages || start === undefined ? previousDisplayNumber + 1 : start;
  const parity = sectionHasPages ? undefined : wantedParity(section);
  // A number of the wrong parity is skipped: an odd-page section after page 3 counts 4 and shows
  // 5. The remainder of a negative number is negative, hence the absolute value.
  const displayNumber =
    parity === undefined || Math.abs(counted % 2) === parity ? counted : counted + 1;
  return { displayNumber, format, chapter };
}

/** Sheets are printed on both sides: between two odd pages lies an empty one. */
export function needsBlankPage(position: FlowPosition): boolean {
  const { section, previousDisplayNumber, sectionHasPages } = position;
  // Before the document's first page there is nothing to part it from.
  if (sectionHasPages || previousDisplayNumber === undefined) return false;
  if (wantedParity(section) === undefined) return false;
  // Two neighbours of the same parity need a page between them: 3 and 5 differ by 2 and get one, 4
  // and 5 don't. This holds for a restart as well, as 1 after 3 differs by -2.
  return (pageNumberAt(position).displayNumber - previousDisplayNumber) % 2 === 0;
}

/**
 * The values are remainders by two. As 0 stands for even, callers must compare with undefined and
 * not test for truth.
 */
function wantedParity({ startType }: BodySectionOwner): 0 | 1 | undefined {
  if (startType === "oddPage") return 1;
  return startType === "evenPage" ? 0 : undefined;
}
