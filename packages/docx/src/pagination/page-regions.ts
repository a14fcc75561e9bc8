// Regions and columns of a page that is being filled. A region belongs to one section;
// its columns are filled one after the other, down to the notes that stand below them.

import type { BodySectionOwner } from "../blocks/body-layout-input.ts";
import type { BodyAcquisitionLocation } from "../tables/table-measurement.ts";
import type { NoteArea, PageDraft, PageRegion } from "./page-draft.ts";

export function regionOf(page: PageDraft): PageRegion {
  const region = page.regions.at(-1);
  if (!region) throw new Error("The page has no region yet");
  return region;
}

export function startRegion(
  page: PageDraft,
  section: BodySectionOwner,
  topPt: number,
  dropsTopSpace: boolean,
): void {
  const { columns, sectionBidi } = section.context;
  const { regionBottomsPt, noteAreaPt } = page.hints;
  const balancedPt = regionBottomsPt.get(page.regions.length) ?? Number.POSITIVE_INFINITY;
  page.regions.push({
    section,
    columns: sectionBidi ? columns.toReversed() : columns,
    topPt,
    bottomPt: Math.min(page.contentBottomPt - noteAreaPt, balancedPt),
    columnIndex: 0,
    cursorPt: topPt,
    deepestPt: topPt,
    columnHasContent: false,
    dropsTopSpace,
    isBalanced: false,
  });
}

/** False when the page has no further column. */
export function advanceColumn(page: PageDraft, dropsTopSpace = true): boolean {
  const region = regionOf(page);
  if (region.columnIndex + 1 >= region.columns.length) return false;
  region.columnIndex += 1;
  region.cursorPt = region.topPt;
  region.columnHasContent = false;
  region.dropsTopSpace = dropsTopSpace;
  page.previousParagraph = undefined;
  return true;
}

/** Where the current column ends: above the notes that stand below it. */
export function columnBottomPt(page: PageDraft): number {
  return regionOf(page).bottomPt - noteHeightPt(page);
}

/** The notes below the current column. */
export function columnNotes(page: PageDraft): NoteArea | undefined {
  const current = page.regions.length - 1;
  const { columnIndex } = regionOf(page);
  return page.noteAreas.find(
    (area) => area.regionIndex === current && area.columnIndex === columnIndex,
  );
}

function noteHeightPt(page: PageDraft): number {
  const current = page.regions.length - 1;
  const { columnIndex } = regionOf(page);
  const heights = new Map<number, number>();
  for (const area of page.noteAreas) {
    // Areas below all columns are taken off the region itself.
    if (area.columnIndex === undefined) continue;
    if (area.regionIndex === current && area.columnIndex !== columnIndex) continue;
    heights.set(area.regionIndex, Math.max(heights.get(area.regionIndex) ?? 0, area.heightPt));
  }
  return [...heights.values()].reduce((sum, height) => sum + height, 0);
}

/** From the cursor to the notes or the region's end. */
export function roomIn(page: PageDraft): number {
  return columnBottomPt(page) - regionOf(page).cursorPt;
}

/** What an empty page would offer. */
export function freshRoomPt(page: PageDraft): number {
  return page.contentBottomPt - page.contentTopPt;
}

/** Whether a block that does not fit here has a better place to go to. */
export function canRelocate(page: PageDraft): boolean {
  const region = regionOf(page);
  return region.columnHasContent || region.columnIndex > 0 || page.regions.length > 1;
}

/** The place of the next block, or of one that stands further down the same column. */
export function locationOf(page: PageDraft, cursorPt?: number): BodyAcquisitionLocation {
  const { columnIndex, columns, section, cursorPt: reachedPt } = regionOf(page);
  const { xPt, wPt } = columns[columnIndex] ?? { xPt: 0, wPt: 0 };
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
