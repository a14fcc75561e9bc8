import type { AuthoredBreak } from "../blocks/body-layout-input.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { advanceColumn, regionOf } from "./page-regions.ts";

/** A break that the author set; the text goes on behind it. */
export function placeBreak(page: PageDraft, { break: kind }: AuthoredBreak): EntryResult {
  page.previousParagraph = undefined;
  if (kind === "pageBreakBefore" && isUntouched(page)) return { kind: "placed" };
  if (kind === "column" && advanceColumn(page, false)) return { kind: "placed" };
  return { kind: "moved", to: "page" };
}

function isUntouched(page: PageDraft): boolean {
  const region = regionOf(page);
  return page.regions.length === 1 && region.columnIndex === 0 && !region.columnHasContent;
}
