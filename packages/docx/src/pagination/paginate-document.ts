// Lays a document out page by page. It is a generator, so that pages can be shown while
// the rest is still being laid out, and so that the work can be left after each block.

import { finish, type Steps } from "../flow/steps.ts";
import type { FreshPage, LaidOutPage, StayingPage } from "../layout/laid-out-page.ts";
import type { LayoutSession, OnAllPagesShown, PassFacts } from "../layout/layout-session.ts";
import type { PageField } from "../layout/layout-source.ts";
import { bookmarksOf, PageFacts, storedFacts } from "../layout/page-facts.ts";
import type { LayoutDiagnostic } from "../paragraph/layout-diagnostic.ts";
import type { ParagraphFieldRun } from "../text/runs/paragraph-run.ts";
import { compareFlow, type FlowPlace, type FlowPosition, movesOn } from "./flow-position.ts";
import { layoutBands, layoutPage } from "./layout-page.ts";
import {
  changedParts,
  earliestEnds,
  type FinishedPass,
  goesOnInTable,
  type PageEnds,
  type PassedPage,
  type RepeatedPage,
  repeatedPage,
  textRoomAt,
} from "./passed-pages.ts";

export const MOST_PAGES = 10_000;
/**
 * A long number can push the place that it tells of to the next page, whose number is shorter,
 * and lets the place come back. Further passes end their pages where earlier ones did.
 */
const FREE_PASSES = 3;
const MAX_PASSES = 8;

type OpenPass = (facts: PassFacts, onAllPagesShown: OnAllPagesShown) => LayoutSession;

/**
 * Yields each page as it stands, and nothing where a page is not full yet. A later pass goes
 * through all pages once more where some show wrong numbers of others. Ends with what the
 * document asks for and does not get.
 */
export function* paginateDocument(
  openPass: OpenPass,
  /** That show something of all pages. */
  pageFields: readonly PageField[],
  mostPages = MOST_PAGES,
): Generator<FreshPage | StayingPage | undefined, readonly LayoutDiagnostic[]> {
  let facts = storedFacts(pageFields);
  let before: FinishedPass | undefined;
  let ends: PageEnds = [];
  for (let pass = 1; ; pass += 1) {
    const latestEnds = pass > FREE_PASSES ? ends : [];
    const pages = yield* layoutPages(openPass, facts, before, mostPages, latestEnds);
    const found = new PageFacts(pageFields);
    for (const { report } of pages) found.add(report);
    const changes = changedParts(pages, facts, found);
    const isRight = changes.every((part) => part === "nothing");
    const isWhole = pages.at(-1)?.next === undefined;
    if (isRight || !isWhole || pass === MAX_PASSES) {
      const diagnostics = new Set(pages.flatMap((page) => page.diagnostics));
      if (!isWhole) {
        const message = `Document page budget exceeded (${mostPages} pages)`;
        diagnostics.add({ code: "UNSUPPORTED_FEATURE", severity: "error", message });
      }
      return [...diagnostics];
    }
    before = { pages, changes };
    // The first one knew nothing of the others' pages.
    if (pass > 1) ends = earliestEnds(ends, pages);
    facts = found;
  }
}

function* layoutPages(
  openPass: OpenPass,
  facts: PageFacts,
  before: FinishedPass | undefined,
  mostPages: number,
  latestEnds: PageEnds,
): Generator<FreshPage | StayingPage | undefined, readonly PassedPage[]> {
  let fields = new Map<ParagraphFieldRun, boolean>();
  const session = openPass(facts, (field, isInBand) => fields.set(field, isInBand));
  const pages: PassedPage[] = [];
  let isBehindRepeated = true;
  let position: FlowPosition | undefined = startOf(session);
  while (position && pages.length < mostPages) {
    const start: FlowPosition = endingBy(latestEnds[position.pageIndex], position);
    const { pageIndex, notePages } = start;
    const layOutAgain = () => finish(layoutPage(session, start)).page;
    const mayRepeat: boolean = isBehindRepeated || !goesOnInTable(start);
    const repeated: RepeatedPage | undefined = mayRepeat
      ? repeatedPage(session, start, before)
      : undefined;
    isBehindRepeated = repeated !== undefined;
    if (repeated) {
      const { page, hasNewBands } = repeated;
      const layOutBands = () => layoutBands(session, start);
      yield { pageIndex, ...(hasNewBands && { layOutAgain, layOutBands }) };
      for (const id of page.noteIds) notePages.set(id, pageIndex);
      position = page.next && { ...page.next, notePages };
      pages.push({ ...page, start, next: position });
      continue;
    }
    fields = new Map();
    const { page, next, noteIds } = yield* layoutPage(session, start);
    const report = facts.reportOf(page);
    yield { page, bookmarks: report.bookmarks, layOutAgain };
    const diagnostics = new Set(reportsOf(page));
    position = next && checked(start, next, diagnostics);
    const hasBandFields = [...fields.values()].includes(true);
    pages.push({
      start,
      next: position,
      noteIds,
      report,
      diagnostics: [...diagnostics],
      fields,
      textRoom: hasBandFields ? textRoomAt(session, start) : undefined,
    });
  }
  return pages;
}

/**
 * The first page of a text that is still being read; nothing where what follows may still change
 * it.
 */
export function* layOutFirstPage(
  openPass: OpenPass,
  pageFields: readonly PageField[],
): Steps<FreshPage | undefined> {
  const session = openPass(storedFacts(pageFields), () => {});
  const { page, next } = yield* layoutPage(session, startOf(session));
  const lastBlock = session.input.sequence.findLastIndex(({ kind }) => kind === "body-block");
  if (!next || next.entryIndex >= lastBlock) return undefined;
  const layOutAgain = () => finish(layoutPage(session, startOf(session))).page;
  return { page, bookmarks: bookmarksOf(page), layOutAgain };
}

function endingBy(latestEnd: FlowPlace | undefined, position: FlowPosition): FlowPosition {
  const isAhead = latestEnd && compareFlow(position, latestEnd) > 0;
  return isAhead ? { ...position, latestEnd } : position;
}

function startOf({ input }: LayoutSession): FlowPosition {
  const atEnd = input.sequence.filter((entry) => entry.kind === "note");
  return {
    pageIndex: 0,
    section: input.initialSection,
    sectionHasPages: false,
    opensSection: true,
    entryIndex: 0,
    reason: "document",
    pendingNotes: [],
    notePages: new Map(
      atEnd.flatMap(({ source }): [string, number][] =>
        source.story === "footnote" ? [[source.storyInstance, -1]] : [],
      ),
    ),
  };
}

/** Nothing behind a block that no page takes may be lost: it is passed over. */
function checked(
  from: FlowPosition,
  to: FlowPosition,
  diagnostics: Set<LayoutDiagnostic>,
): FlowPosition {
  if (to.reason !== "overflow" || movesOn(from, to)) return to;
  const message = "A block that fits on no page was left out";
  diagnostics.add({ code: "UNSUPPORTED_FEATURE", severity: "warning", message });
  const { cursor: _refused, ...rest } = to;
  return { ...rest, entryIndex: to.entryIndex + 1, pendingNotes: [] };
}

function reportsOf({ roots }: LaidOutPage): readonly LayoutDiagnostic[] {
  return roots.flatMap(({ node }) => node.diagnostics ?? []);
}
