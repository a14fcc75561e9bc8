// Lays a document out page by page. It is a generator, so that pages can be shown while
// the rest is still being laid out, and so that the work can be left between two pages.

import type { LayoutDiagnostic } from "../blocks/layout-diagnostic.ts";
import type { FreshPage, LaidOutPage } from "../layout/laid-out-page.ts";
import type { LayoutSession, PassFacts } from "../layout/layout-session.ts";
import { type FlowPosition, movesOn } from "./flow-position.ts";
import { layoutPage } from "./layout-page.ts";

const MAX_PAGES = 10_000;
const MAX_PASSES = 4;

/**
 * Yields each page as it stands; a later pass may repeat them with another page count. Ends
 * with what the document asks for and does not get.
 */
export function* paginateDocument(
  openPass: (facts: PassFacts) => LayoutSession,
  showsTotalPages: boolean,
): Generator<FreshPage, readonly LayoutDiagnostic[]> {
  let facts: PassFacts = { totalPages: 1 };
  for (let pass = 1; ; pass += 1) {
    const session = openPass(facts);
    const diagnostics = new Set<LayoutDiagnostic>();
    let pageCount = 0;
    let position: FlowPosition | undefined = startOf(session);
    while (position) {
      if (pageCount >= MAX_PAGES) {
        const message = `Document page budget exceeded (${MAX_PAGES} pages)`;
        diagnostics.add({ code: "UNSUPPORTED_FEATURE", severity: "error", message });
        break;
      }
      const start: FlowPosition = position;
      const step = layoutPage(session, start);
      pageCount += 1;
      for (const diagnostic of reportsOf(step.page)) diagnostics.add(diagnostic);
      yield { page: step.page, layOutAgain: () => layoutPage(session, start).page };
      position = step.next && checked(start, step.next, diagnostics);
    }
    const isSettled = !showsTotalPages || facts.totalPages === pageCount;
    if (isSettled || pass === MAX_PASSES) return [...diagnostics];
    facts = { totalPages: pageCount };
  }
}

function startOf({ input }: LayoutSession): FlowPosition {
  const flowing = input.sequence.filter((entry) => entry.kind === "note");
  return {
    pageIndex: 0,
    section: input.initialSection,
    sectionHasPages: false,
    opensSection: true,
    entryIndex: 0,
    reason: "document",
    pendingNotes: [],
    notePages: new Map(
      flowing.flatMap(({ source }): [string, number][] =>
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
