import type { BodySectionOwner } from "../blocks/body-layout-input.ts";
import { sectionOnPage } from "../blocks/page-sides.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { advanceColumn, regionOf, startRegion } from "./page-regions.ts";

/** A new section begins: here, in the next column, or on a page of its own. */
export function placeSection(page: PageDraft, incoming: BodySectionOwner): EntryResult {
  const section = sectionOnPage(incoming, page.start.pageIndex);
  const region = regionOf(page);
  const startType = sharesPage(region.section, section) ? section.startType : "nextPage";
  if (
    startType === "nextColumn" &&
    hasSameColumns(region.section, section) &&
    advanceColumn(page, false)
  ) {
    // The columns go on under the new owner.
    page.regions.splice(-1, 1, { ...regionOf(page), section });
    return { kind: "placed" };
  }
  if (startType !== "continuous") return { kind: "moved", to: "page" };
  region.isBalanced = region.columns.length > 1;
  startRegion(page, section, region.deepestPt, false);
  const { start = 1, restart } = section.context.lineNumbering ?? {};
  if (restart === "newSection") page.nextLineNumber = start;
  return { kind: "placed" };
}

function sharesPage({ context: before }: BodySectionOwner, { context: after }: BodySectionOwner) {
  return (
    before.textDirection === after.textDirection &&
    before.geometry.pageWidth === after.geometry.pageWidth &&
    before.geometry.pageHeight === after.geometry.pageHeight
  );
}

function hasSameColumns(
  { context: before }: BodySectionOwner,
  { context: after }: BodySectionOwner,
) {
  return (
    before.columns.length === after.columns.length &&
    before.columns.every(({ xPt, wPt }, at) => {
      const other = after.columns[at];
      return other?.xPt === xPt && other.wPt === wPt;
    })
  );
}
