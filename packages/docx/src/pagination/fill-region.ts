// Fills the columns of one region, entry after entry. It ends where another region begins
// below it, or where the page does.

import type { Steps } from "../flow/steps.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import type { BodySectionOwner, SequenceEntry } from "../prepare/body-layout-input.ts";
import { type FlowPlace, isBehindPage, type PageStart } from "./flow-position.ts";
import { placeWithNext } from "./keep-with-next.ts";
import type { PageDraft } from "./page-draft.ts";
import { advanceColumn, regionOf } from "./page-regions.ts";
import { sectionPlace } from "./place-section.ts";

export type RegionEnd =
  | (FlowPlace & { readonly kind: "region" })
  /** What follows belongs to the next page, and perhaps to a new section. */
  | (FlowPlace & {
      readonly kind: "page";
      readonly reason: PageStart;
      readonly section?: BodySectionOwner;
    });

/**
 * Entries go in by placeWithNext, and one that is moved is tried again column by column until it
 * is placed or the page ends. A region's end hands back the entry that opens the next region, or
 * the sequence's length when the text is over.
 */
export function* fillRegion(
  session: LayoutSession,
  page: PageDraft,
  place: FlowPlace,
): Steps<RegionEnd> {
  const { sequence } = session.input;
  let { entryIndex, cursor } = place;
  // The cursor belongs to the entry it came with, so the next one starts without.
  for (; entryIndex < sequence.length; entryIndex += 1, cursor = undefined) {
    const entry = sequence[entryIndex]!;
    // An entry with a cursor has already begun, so it can't open a region.
    if (!cursor && opensRegion(session, page, entry)) break;
    // A function, because cursor changes while the entry moves on.
    const goOn = () => ({ entryIndex, cursor });
    if (isBehindPage(page.start, goOn())) return { kind: "page", reason: "overflow", ...goOn() };
    let result = yield* placeWithNext(session, page, entry, entryIndex, cursor);
    while (result.kind === "moved") {
      ({ cursor } = result);
      if (entry.kind === "begin-section") {
        const { section } = entry;
        // The section entry is used up by ending the page, so the next page starts behind it.
        return { kind: "page", reason: "section", entryIndex: entryIndex + 1, section };
      }
      if (entry.kind === "authored-break") {
        const reason = entry.sameSourceParagraphAsPrevious ? "further-break" : "authored-break";
        return { kind: "page", reason, entryIndex: entryIndex + 1 };
      }
      const hasNoColumn = result.to === "page" || isBehindPage(page.start, goOn());
      // The column is advanced only after the other check, since a page that has to end must not
      // move on to another column.
      if (hasNoColumn || !advanceColumn(page, "moved"))
        return { kind: "page", reason: "overflow", ...goOn() };
      result = yield* placeWithNext(session, page, entry, entryIndex, cursor);
    }
    yield;
  }
  return { kind: "region", entryIndex };
}

/** Today's documents set their endnotes in columns of their own, below those of the text. */
function opensRegion({ input }: LayoutSession, page: PageDraft, entry: SequenceEntry): boolean {
  const region = regionOf(page);
  if (entry.kind === "begin-section") return sectionPlace(page, entry.section) === "below";
  // Endnotes that already have their region, or follow text in a single column, just go on in it.
  if (entry.kind !== "note" || region.holdsEndnotes || region.columns.length === 1) return false;
  return entry.isFirst && input.compat.pageWideEndnoteArea;
}
