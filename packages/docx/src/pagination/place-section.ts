/*
 * Decides where the text goes when a section begins and, for a start in the next column, carries
 * that out at once. The other two places are answered with a move to the page. A break right
 * before a section asks sectionPlace as well, to see whether the section leaves the page anyway.
 */
import type { BodySectionOwner } from "../prepare/body-layout-input.ts";
import { sectionOnPage } from "../prepare/page-sides.ts";
import { nextSectionNumber } from "./line-numbers.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { advanceColumn, regionOf } from "./page-regions.ts";

/** Where a new section begins: below the columns, in the next one, or on the next page. */
export function sectionPlace(
  page: PageDraft,
  { context, startType }: BodySectionOwner,
): "below" | "column" | "page" {
  const { section, columnIndex, columns } = regionOf(page);
  if (!sharesPage(section, context)) return "page";
  if (startType === "continuous") return "below";
  // In the first of two columns, 0 + 1 < 2 leaves one to go to; columns with other bounds send the
  // section to a new page.
  const hasColumn = columnIndex + 1 < columns.length && hasSameColumns(section, context);
  return startType === "nextColumn" && hasColumn ? "column" : "page";
}

export function placeSection(page: PageDraft, incoming: BodySectionOwner): EntryResult {
  if (sectionPlace(page, incoming) !== "column") return { kind: "moved", to: "page" };
  advanceColumn(page, "section");
  // The columns go on under the new owner.
  const section = sectionOnPage(incoming, page.start.pageIndex);
  page.nextLineNumber = nextSectionNumber(page, section);
  // The column has to be advanced first, as the copy is taken from the region as it stands after
  // that.
  page.regions.splice(-1, 1, { ...regionOf(page), section });
  return { kind: "placed" };
}

type Context = BodySectionOwner["context"];

function sharesPage({ context: before }: BodySectionOwner, after: Context): boolean {
  return (
    before.textDirection === after.textDirection &&
    before.geometry.pageWidth === after.geometry.pageWidth &&
    before.geometry.pageHeight === after.geometry.pageHeight
  );
}

function hasSameColumns({ context: before }: BodySectionOwner, after: Context): boolean {
  return (
    before.columns.length === after.columns.length &&
    before.columns.every(({ xPt, wPt }, at) => {
      const other = after.columns[at];
      return other?.xPt === xPt && other.wPt === wPt;
    })
  );
}
