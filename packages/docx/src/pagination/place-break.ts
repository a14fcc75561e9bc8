import { fits } from "../flow/fit-lines.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { AuthoredBreak } from "../prepare/body-layout-input.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { advanceColumn, locationOf, reachDown, regionOf, roomIn } from "./page-regions.ts";
import { sectionPlace } from "./place-section.ts";

/** A break that the author set; the text goes on behind it. */
export function placeBreak(
  session: LayoutSession,
  page: PageDraft,
  { break: kind, leadingLine }: AuthoredBreak,
  entryIndex: number,
): EntryResult {
  page.previousParagraph = undefined;
  // The section ends with the line that holds the break, and has nothing for another page.
  if (leavesPageBehind(session, page, entryIndex)) return { kind: "placed" };
  if (kind === "pageBreakBefore" && isUntouched(page)) return { kind: "placed" };
  if (kind === "column" && leadingLine) reachBelow(session, page, leadingLine);
  if (kind === "column" && advanceColumn(page, "section")) return { kind: "placed" };
  return { kind: "moved", to: "page" };
}

function leavesPageBehind({ input }: LayoutSession, page: PageDraft, entryIndex: number): boolean {
  const next = input.sequence[entryIndex + 1];
  return next?.kind === "begin-section" && sectionPlace(page, next.section) === "page";
}

function isUntouched(page: PageDraft): boolean {
  const region = regionOf(page);
  return page.regions.length === 1 && region.columnIndex === 0 && !region.columnHasContent;
}

/** The line that holds the break is empty, but a section below the columns keeps clear of it. */
function reachBelow(
  session: LayoutSession,
  page: PageDraft,
  input: NonNullable<AuthoredBreak["leadingLine"]>,
): void {
  const region = regionOf(page);
  const { section, columnIndex, columns } = region;
  const isMeasured = session.input.compat.leadingColumnBreakLine;
  const hasGrid = section.context.grid.kind !== "none";
  if (!isMeasured || hasGrid || columnIndex + 1 >= columns.length) return;
  const depthPt = roomIn(page);
  const { blockExtentPt } = session.measureParagraph(
    { input, location: locationOf(page), depthPt, suppressSpaceBefore: false },
    page.scene,
  );
  if (!fits(blockExtentPt, depthPt)) return;
  reachDown(region, region.cursorPt + blockExtentPt);
}
