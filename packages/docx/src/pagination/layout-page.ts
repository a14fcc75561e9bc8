import { sectionOnPage } from "../blocks/page-sides.ts";
import type { Steps } from "../flow/steps.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import { assembleBlankPage, assemblePage } from "./assemble-page.ts";
import { type FilledPage, fillPage } from "./fill-page.ts";
import { compareFlow, type FlowPosition, type PageHints } from "./flow-position.ts";
import { needsBlankPage } from "./open-page.ts";
import { learnFloats, noHints } from "./page-hints.ts";

/** Most pages take one try. Each holds all that it has room for, so the last one will do. */
const MAX_TRIES = 16;
const MAX_RESERVES = 6;

export interface PageStep {
  readonly page: LaidOutPage;
  readonly next?: FlowPosition;
}

/** A page is a function of the position where it starts. */
export function* layoutPage(session: LayoutSession, position: FlowPosition): Steps<PageStep> {
  if (needsBlankPage(position)) {
    const displayNumber = (position.previousDisplayNumber ?? 0) + 1;
    return {
      page: assembleBlankPage(session, position, displayNumber),
      next: {
        ...position,
        pageIndex: position.pageIndex + 1,
        previousDisplayNumber: displayNumber,
      },
    };
  }
  const start = { ...position, section: sectionOnPage(position.section, position.pageIndex) };
  let best = yield* settleFloats(session, start, noHints);
  let tried = best;
  for (let reserve = 1; reserve <= MAX_RESERVES; reserve += 1) {
    const { hints, missingNotesPt } = tried.page;
    if (missingNotesPt <= hints.noteReservePt) break;
    tried = yield* settleFloats(session, start, { ...hints, noteReservePt: missingNotesPt });
    if (compareFlow(best.next, tried.next) >= 0) best = tried;
  }
  const { page, next } = best;
  // Only now is it known which notes the page has.
  for (const { notes } of page.noteAreas)
    for (const { id } of notes)
      if (!start.notePages.has(id)) start.notePages.set(id, start.pageIndex);
  return { page: assemblePage(session, page), ...(next && { next }) };
}

function* settleFloats(
  session: LayoutSession,
  start: FlowPosition,
  known: PageHints,
): Steps<FilledPage> {
  let hints = known;
  for (let attempt = 1; ; attempt += 1) {
    const filled = yield* fillPage(session, start, hints);
    const learnt = attempt < MAX_TRIES ? learnFloats(filled.page) : undefined;
    if (!learnt) return filled;
    hints = learnt;
  }
}
