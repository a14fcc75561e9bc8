// Columns above another section end at one height: the smallest at which they still hold
// all of their text. Found by halving what lies between that which they took and their mean, or
// nothing where they aren't equally wide.

import { fits } from "../flow/fit-lines.ts";
import type { Steps } from "../flow/steps.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import { fillRegion } from "./fill-region.ts";
import type { FlowPlace } from "./flow-position.ts";
import { copyPage, type PageDraft } from "./page-draft.ts";
import { deepestPt, regionOf } from "./page-regions.ts";

const PRECISION_PT = 1;

/** The page as it was filled stays when nothing better is found. */
export function* balanceColumns(
  session: LayoutSession,
  opening: PageDraft,
  place: FlowPlace,
  filled: PageDraft,
  endIndex: number,
): Steps<PageDraft> {
  const { topPt, endsPt, columns } = regionOf(filled);
  const usedPt = endsPt.reduce((sum, endPt) => sum + endPt - topPt, 0);
  // The same text may need far less height in a wider column.
  const isEven = columns.every(({ wPt }) => fits(Math.abs(wPt - columns[0]!.wPt), 0));
  let best = filled;
  let highPt = balancedEndPt(filled);
  let lowPt = isEven ? topPt + usedPt / columns.length - PRECISION_PT : topPt;
  while (highPt - lowPt > PRECISION_PT) {
    const bottomPt = (lowPt + highPt) / 2;
    const tried = yield* fillTo(session, opening, place, endIndex, bottomPt);
    if (tried) {
      best = tried;
      highPt = Math.min(bottomPt, balancedEndPt(tried));
    } else lowPt = bottomPt;
  }
  return best;
}

function* fillTo(
  session: LayoutSession,
  opening: PageDraft,
  place: FlowPlace,
  endIndex: number,
  bottomPt: number,
): Steps<PageDraft | undefined> {
  const page = copyPage(opening);
  page.regions.splice(-1, 1, { ...regionOf(page), bottomPt });
  const end = yield* fillRegion(session, page, place);
  const isWhole = end.kind === "region" && end.entryIndex === endIndex;
  return isWhole && fits(balancedEndPt(page), bottomPt) ? page : undefined;
}

/** The space below the last paragraph belongs to its column. */
function balancedEndPt(page: PageDraft): number {
  const region = regionOf(page);
  return Math.max(deepestPt(region), region.spaceEndsPt[region.columnIndex] ?? 0);
}
