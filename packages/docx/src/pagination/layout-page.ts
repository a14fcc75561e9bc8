import { sectionOnPage } from "../blocks/page-sides.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { LayoutSession } from "../layout/layout-session.ts";
import { assembleBlankPage, assemblePage } from "./assemble-page.ts";
import { fillPage } from "./fill-page.ts";
import type { FlowPosition } from "./flow-position.ts";
import { needsBlankPage } from "./open-page.ts";
import { learnHints, noHints } from "./page-hints.ts";

/** Most pages take one try; whatever does not settle stays as the last one left it. */
const MAX_TRIES = 16;

export interface PageStep {
  readonly page: LaidOutPage;
  readonly next?: FlowPosition;
}

/** A page is a function of the position where it starts. */
export function layoutPage(session: LayoutSession, position: FlowPosition): PageStep {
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
  let hints = noHints;
  for (let attempt = 1; ; attempt += 1) {
    const isLast = attempt === MAX_TRIES;
    const { draft, next } = fillPage(session, start, hints, isLast);
    const learnt = isLast ? undefined : learnHints(draft);
    if (!learnt) return { page: assemblePage(session, draft), ...(next && { next }) };
    hints = learnt;
  }
}
