// Lays a document out page by page. It is a generator, so that pages can be shown while
// the rest is still being laid out, and so that the work can be left after each block.

import type { FieldRun } from "@orvane/core/models/word-text";
import type { LayoutDiagnostic } from "../blocks/layout-diagnostic.ts";
import { finish, type Steps } from "../flow/steps.ts";
import type { FreshPage, LaidOutPage } from "../layout/laid-out-page.ts";
import type { LayoutSession, PassFacts } from "../layout/layout-session.ts";
import { PageFacts, storedFacts } from "../layout/page-facts.ts";
import { type FlowPosition, movesOn } from "./flow-position.ts";
import { layoutPage } from "./layout-page.ts";

export const MOST_PAGES = 10_000;
const MAX_PASSES = 4;

/**
 * Yields each page as it stands, and nothing where a page is not full yet; a later pass may
 * repeat them with other page numbers. Ends with what the document asks for and does not get.
 */
export function* paginateDocument(
  openPass: (facts: PassFacts) => LayoutSession,
  /** That show something of all pages. */
  pageFields: readonly FieldRun[],
  mostPages = MOST_PAGES,
): Generator<FreshPage | undefined, readonly LayoutDiagnostic[]> {
  let facts = storedFacts(pageFields);
  for (let pass = 1; ; pass += 1) {
    const session = openPass(facts);
    const diagnostics = new Set<LayoutDiagnostic>();
    const found = new PageFacts(pageFields);
    let position: FlowPosition | undefined = startOf(session);
    while (position) {
      if (found.totalPages >= mostPages) {
        const message = `Document page budget exceeded (${mostPages} pages)`;
        diagnostics.add({ code: "UNSUPPORTED_FEATURE", severity: "error", message });
        break;
      }
      const start: FlowPosition = position;
      const step = yield* layoutPage(session, start);
      found.add(step.page);
      for (const diagnostic of reportsOf(step.page)) diagnostics.add(diagnostic);
      yield { page: step.page, layOutAgain: () => finish(layoutPage(session, start)).page };
      position = step.next && checked(start, step.next, diagnostics);
    }
    if (found.agreesWith(facts, pageFields) || pass === MAX_PASSES) {
      session.endPasses();
      return [...diagnostics];
    }
    facts = found;
  }
}

/**
 * The first page of a text that is still being read; nothing where what follows may still change
 * it.
 */
export function* layOutFirstPage(
  openPass: (facts: PassFacts) => LayoutSession,
  pageFields: readonly FieldRun[],
): Steps<FreshPage | undefined> {
  const session = openPass(storedFacts(pageFields));
  const { page, next } = yield* layoutPage(session, startOf(session));
  const lastBlock = session.input.sequence.findLastIndex(({ kind }) => kind === "body-block");
  if (!next || next.entryIndex >= lastBlock) return undefined;
  return { page, layOutAgain: () => finish(layoutPage(session, startOf(session))).page };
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
    nextLineNumber: 1,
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
