// Runs a document's layout in short slices, so that the page it happens on can answer its
// reader in between.

import { pauses } from "@orvane/core/next-task";
import type { FreshPage, StayingPage } from "../layout/laid-out-page.ts";
import type { LayoutDiagnostic } from "../paragraph/layout-diagnostic.ts";

export interface LaidOutDocument<Page> {
  readonly pages: readonly Page[];
  readonly diagnostics: readonly LayoutDiagnostic[];
}

export interface SliceHooks<Page> {
  store(page: FreshPage): Page;
  /** What an earlier pass has stored of the page counts on. */
  keep(stored: Page, page: StayingPage): Page;
  readonly rests: boolean;
  /** Ends without a layout when it is not. */
  isWanted(): boolean;
  /** The layout goes on when its promise has ended. */
  onPages(pages: readonly Page[]): Promise<void> | undefined;
  /** The number of pages that is told first. */
  readonly announceFrom: number;
}

/** Tells of the first pages at once and then each time that there are twice as many. */
export async function layOutInSlices<Page>(
  walk: Generator<FreshPage | StayingPage | undefined, readonly LayoutDiagnostic[]>,
  { store, keep, rests, isWanted, onPages, announceFrom }: SliceHooks<Page>,
): Promise<LaidOutDocument<Page> | undefined> {
  let pages: Page[] = [];
  let earlier: readonly Page[] = [];
  let announceAt = announceFrom;
  let shown: Promise<void> | undefined;
  const pause = pauses();
  while (isWanted()) {
    const step = walk.next();
    if (step.done) return { pages, diagnostics: step.value };
    const found = step.value;
    if (found) {
      // A later pass repeats pages that are shown already, and tells of them at its end.
      const pageIndex = "page" in found ? found.page.pageIndex : found.pageIndex;
      if (pageIndex === 0 && pages.length > 0) {
        onPages(pages);
        earlier = pages;
        pages = [];
        announceAt = Number.POSITIVE_INFINITY;
      }
      pages.push("page" in found ? store(found) : keep(earlier[pageIndex]!, found));
      if (pages.length === announceAt) {
        announceAt *= 2;
        shown = onPages([...pages]);
      }
    }
    const rest = rests && pause();
    if (!rest) continue;
    await Promise.all([rest, shown]);
    shown = undefined;
  }
  return undefined;
}
