// What is known of a page before any text stands on it: its number, its header and
// footer, and the band that they leave for the body.

import type { BodySectionOwner } from "../blocks/body-layout-input.ts";
import type { PageNumber } from "../layout/laid-out-page.ts";
import type { LayoutSession, PageScene } from "../layout/layout-session.ts";
import { bandFloats } from "./band-floats.ts";
import type { FlowPosition, PageHints } from "./flow-position.ts";
import { firstLineNumber } from "./line-numbers.ts";
import { pageBands } from "./page-bands.ts";
import type { PageDraft } from "./page-draft.ts";
import { startRegion } from "./page-regions.ts";
import { placePendingNotes } from "./plan-notes.ts";

export function openPage(
  session: LayoutSession,
  position: FlowPosition,
  hints: PageHints,
): PageDraft {
  const { section, pageIndex, reason, previousParagraph } = position;
  const scene: PageScene = {
    pageIndex,
    pageNumber: pageNumberAt(position),
    section: section.context,
    floats: hints.earlyFloats,
    drawingCollisions: [],
    frozenAnchorFrames: new Map(
      hints.earlyFloats.map(({ occurrenceId, bounds: { xPt, yPt } }) => [
        occurrenceId,
        { xPt, yPt },
      ]),
    ),
  };
  const page: PageDraft = {
    start: position,
    hints,
    scene,
    ...pageBands(session, position, scene),
    regions: [],
    nodes: [],
    previousParagraph,
    noteAreas: [],
    endnotes: [],
    endnoteRules: [],
    nextLineNumber: firstLineNumber(position),
  };
  page.scene = { ...scene, floats: [...scene.floats, ...bandFloats(page)] };
  startRegion(
    page,
    section,
    page.contentTopPt,
    reason === "overflow" || reason === "authored-break",
  );
  placePendingNotes(session, page);
  return page;
}

export function pageNumberAt(position: FlowPosition): PageNumber {
  const { section, previousDisplayNumber = 0, sectionHasPages } = position;
  const { start, format = "decimal" } = section.pageNumbering;
  const counted = sectionHasPages || start === undefined ? previousDisplayNumber + 1 : start;
  const parity = sectionHasPages ? undefined : wantedParity(section);
  const displayNumber =
    parity === undefined || Math.abs(counted % 2) === parity ? counted : counted + 1;
  return { displayNumber, format };
}

/** Sheets are printed on both sides: between two odd pages lies an empty one. */
export function needsBlankPage(position: FlowPosition): boolean {
  const { section, previousDisplayNumber, sectionHasPages } = position;
  if (sectionHasPages || previousDisplayNumber === undefined) return false;
  if (wantedParity(section) === undefined) return false;
  return (pageNumberAt(position).displayNumber - previousDisplayNumber) % 2 === 0;
}

function wantedParity({ startType }: BodySectionOwner): 0 | 1 | undefined {
  if (startType === "oddPage") return 1;
  return startType === "evenPage" ? 0 : undefined;
}
