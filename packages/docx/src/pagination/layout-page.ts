import type { Steps } from "../flow/steps.ts";
import type { LaidOutPage, PageRoot } from "../layout/laid-out-page.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import { sectionOnPage } from "../prepare/page-sides.ts";
import { mostOf } from "../tables/column-limits.ts";
import { assembleBlankPage, assemblePage } from "./assemble-page.ts";
import { type FilledPage, fillPage } from "./fill-page.ts";
import { compareFlow, type FlowPosition } from "./flow-position.ts";
import { needsBlankPage, openPage } from "./open-page.ts";
import { learnFromPage, noHints, type PageHints } from "./page-hints.ts";

/** Most pages take one try. Each holds all that it has room for, so the last one will do. */
const MAX_TRIES = 16;
/** No line of notes is as low. */
const PRECISION_PT = 6;

export interface PageStep {
  readonly page: LaidOutPage;
  readonly next?: FlowPosition;
  /** The footnotes that stand on no earlier page. */
  readonly noteIds: readonly string[];
}

/** A page is a function of the position where it starts. */
export function* layoutPage(session: LayoutSession, position: FlowPosition): Steps<PageStep> {
  if (needsBlankPage(position)) {
    const displayNumber = (position.previousDisplayNumber ?? 0) + 1;
    const { latestEnd: _ofThisPage, ...rest } = position;
    return {
      page: assembleBlankPage(session, position, displayNumber),
      next: {
        ...rest,
        pageIndex: position.pageIndex + 1,
        previousDisplayNumber: displayNumber,
      },
      noteIds: [],
    };
  }
  const start = { ...position, section: sectionOnPage(position.section, position.pageIndex) };
  const first = yield* settleFloats(session, start, noHints);
  const { page, next } = lacksNotes(session, first) ? yield* fitNotes(session, first) : first;
  // Only now is it known which notes the page has.
  const noteIds = page.noteAreas
    .flatMap(({ notes }) => notes.map(({ id }) => id))
    .filter((id) => !start.notePages.has(id));
  for (const id of noteIds) start.notePages.set(id, start.pageIndex);
  return { page: assemblePage(session, page), next, noteIds };
}

/** Nothing stands on the page but its header and footer. */
export function layoutBands(session: LayoutSession, position: FlowPosition): LaidOutPage {
  const start = { ...position, section: sectionOnPage(position.section, position.pageIndex) };
  const page = assemblePage(session, openPage(session, start, noHints));
  const isBand = ({ layer }: PageRoot) => layer === "header" || layer === "footer";
  return { ...page, roots: page.roots.filter(isBand) };
}

/**
 * The higher the notes below all columns may become, the more of them there is room for, but the
 * less text that refers to them. A page holds most where the one takes over from the other: that
 * height is found by halving, with what the last try would have needed as a guess in between.
 * The first time, the share that notes have had so far comes closer than the middle.
 */
function* fitNotes(session: LayoutSession, first: FilledPage): Steps<FilledPage> {
  const { start, contentTopPt, contentBottomPt } = first.page;
  let best = first;
  let lowPt = notesHeightPt(first);
  const highestPt = contentBottomPt - contentTopPt;
  let highPt = highestPt;
  let guessPt = first.page.missingNotesPt;
  let latest = first;
  for (let tries = 0; highPt - lowPt > PRECISION_PT; tries += 1) {
    const wantedPt = tries === 1 ? highestPt * notesShare(latest) : guessPt;
    const isGuess = tries < 2 || tries % 2 === 0;
    const isBetween = wantedPt > lowPt && wantedPt < highPt;
    const noteReservePt = isGuess && isBetween ? wantedPt : (lowPt + highPt) / 2;
    const tried = yield* settleFloats(session, start, { ...noHints, noteReservePt });
    latest = tried;
    const holdsAsMuch = compareFlow(best.next, tried.next) >= 0;
    if (holdsAsMuch) best = tried;
    if (lacksNotes(session, tried)) {
      lowPt = noteReservePt;
      guessPt = tried.page.missingNotesPt;
    } else {
      highPt = noteReservePt;
      guessPt = notesHeightPt(tried);
      const isFull = highPt - guessPt < PRECISION_PT;
      if (isFull && holdsAsMuch) break;
    }
  }
  return best;
}

/** Text left the page, or a page follows, for want of room below the columns. */
function lacksNotes({ input }: LayoutSession, { page, next }: FilledPage): boolean {
  if (page.regions.every(({ columns }) => columns.length === 1)) return false;
  const owesOnlyNotes = next?.entryIndex === input.sequence.length;
  return owesOnlyNotes || page.missingNotesPt > page.hints.noteReservePt;
}

/** The part of what stands on the page that belongs to its notes. */
function notesShare(filled: FilledPage): number {
  const notesPt = notesHeightPt(filled);
  const textPt = filled.page.regions.reduce((sum, { endsPt, topPt }) => {
    const ownPt = endsPt.reduce((total, endPt) => total + endPt - topPt, 0);
    return sum + ownPt / endsPt.length;
  }, 0);
  return notesPt / Math.max(1, notesPt + textPt);
}

function notesHeightPt({ page }: FilledPage): number {
  return mostOf(page.noteAreas, ({ heightPt }) => heightPt);
}

function* settleFloats(
  session: LayoutSession,
  start: FlowPosition,
  known: PageHints,
): Steps<FilledPage> {
  let hints = known;
  for (let attempt = 1; ; attempt += 1) {
    const filled = yield* fillPage(session, start, hints);
    const learnt = attempt < MAX_TRIES ? learnFromPage(filled.page) : undefined;
    if (!learnt) return filled;
    hints = learnt;
  }
}
