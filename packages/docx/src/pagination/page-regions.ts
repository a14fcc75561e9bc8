// Regions and columns of a page that is being filled. A region belongs to one section;
// its columns are filled one after the other, down to the notes that stand below them.

import type { BodySectionOwner } from "../prepare/body-layout-input.ts";
import type { SectionColumn } from "../prepare/section-layout.ts";
import type { BodyAcquisitionLocation } from "../tables/table-measurement.ts";
import type { RectPt } from "../text/rects.ts";
import { notesTopAbove } from "./note-stack.ts";
import type { Arrival, NoteArea, PageDraft, PageRegion } from "./page-draft.ts";

export function regionOf(page: PageDraft): PageRegion {
  const region = page.regions.at(-1);
  if (!region) throw new Error("The page has no region yet");
  return region;
}

export function columnOf({ columns, columnIndex }: PageRegion): SectionColumn {
  return columns[columnIndex] ?? { xPt: 0, wPt: 0 };
}

/** From the first column to the last, with the gaps between them. */
export function spanOf(columns: readonly SectionColumn[]): Pick<RectPt, "xPt" | "widthPt"> {
  const xPt = Math.min(...columns.map((column) => column.xPt));
  const endPt = Math.max(...columns.map((column) => column.xPt + column.wPt));
  return { xPt, widthPt: endPt - xPt };
}

export function deepestPt({ endsPt, topPt }: PageRegion): number {
  return Math.max(topPt, ...endsPt);
}

/** Where another region may begin below it. */
export function belowRegion({ contentBottomPt }: PageDraft, region: PageRegion): number {
  return Math.max(deepestPt(region), Math.min(contentBottomPt, Math.max(...region.spaceEndsPt)));
}

export function startRegion(
  page: PageDraft,
  section: BodySectionOwner,
  topPt: number,
  arrival: Arrival,
): void {
  const { columns, sectionBidi } = section.context;
  const reservePt = columns.length > 1 ? page.hints.noteReservePt : 0;
  page.regions.push({
    section,
    columns: sectionBidi ? columns.toReversed() : columns,
    topPt,
    bottomPt: page.contentBottomPt - reservePt,
    columnIndex: 0,
    cursorPt: topPt,
    endsPt: columns.map(() => topPt),
    spaceEndsPt: columns.map(() => topPt),
    columnHasContent: false,
    holdsEndnotes: false,
    arrival,
  });
}

/** False when the page has no further column. */
export function advanceColumn(page: PageDraft, arrival: Arrival): boolean {
  const region = regionOf(page);
  if (region.columnIndex + 1 >= region.columns.length) return false;
  region.columnIndex += 1;
  region.cursorPt = region.topPt;
  region.columnHasContent = false;
  region.arrival = arrival;
  page.previousParagraph = undefined;
  return true;
}

/** The text of the column has reached the cursor. */
export function moveCursor(page: PageDraft, byPt: number): void {
  const region = regionOf(page);
  region.cursorPt += byPt;
  reachDown(region, region.cursorPt);
  region.columnHasContent = true;
}

/** Nothing below the columns may begin above it. */
export function reachDown({ columnIndex, endsPt, topPt }: PageRegion, endPt: number): void {
  endsPt[columnIndex] = Math.max(endsPt[columnIndex] ?? topPt, endPt);
}

/** Where the current column ends: above its notes, and above what is planned for them. */
export function columnBottomPt(page: PageDraft, planned?: NoteArea): number {
  const region = regionOf(page);
  return Math.min(region.bottomPt, notesTopAbove(page, columnOf(region), planned));
}

/** The room reaches from the cursor to the notes or the region's end. */
export function roomIn(page: PageDraft): number {
  return columnBottomPt(page) - regionOf(page).cursorPt;
}

/** Whether a block that does not fit here has a better place to go to. */
export function canRelocate(page: PageDraft): boolean {
  const region = regionOf(page);
  const hasNotes = page.noteAreas.some(({ parts }) => parts.length > 0);
  // Regions without any text may stand above it.
  const isLower = region.topPt > page.contentTopPt;
  return region.columnHasContent || region.columnIndex > 0 || isLower || hasNotes;
}

/** The place of the next block, or of one that stands further down the same column. */
export function locationOf(page: PageDraft, cursorPt?: number): BodyAcquisitionLocation {
  const region = regionOf(page);
  const { columnIndex, section, cursorPt: reachedPt } = region;
  const { xPt, wPt } = columnOf(region);
  const yPt = cursorPt ?? reachedPt;
  const { pageIndex } = page.start;
  return {
    pageIndex,
    flowDomainId: `body:${pageIndex}:${page.regions.length - 1}:${columnIndex}`,
    columnIndex,
    section: section.context,
    availableBounds: {
      xPt,
      yPt,
      widthPt: wPt,
      heightPt: Math.max(0, columnBottomPt(page) - yPt),
    },
    cursorPt: { xPt, yPt },
  };
}
