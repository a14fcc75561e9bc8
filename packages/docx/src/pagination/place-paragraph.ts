// Puts a paragraph, or as much of it as fits, into the current column.

import type { ParagraphBlockInput } from "../blocks/body-layout-input.ts";
import { paragraphGap } from "../blocks/paragraph-gap.ts";
import { spacesOf } from "../blocks/paragraph-spaces.ts";
import { anchorIds, sliceParagraph } from "../blocks/slice-paragraph.ts";
import type {
  LayoutSession,
  ParagraphCursor,
  ParagraphMeasurement,
} from "../layout/layout-session.ts";
import { cutParagraph, lineEndPt } from "./cut-paragraph.ts";
import { fits } from "./fits.ts";
import { keepChainFits } from "./keep-with-next.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { canRelocate, freshRoomPt, locationOf, regionOf, roomIn } from "./page-regions.ts";
import { placeNode } from "./place-node.ts";
import { placeNotes } from "./plan-notes.ts";

export function placeParagraph(
  session: LayoutSession,
  page: PageDraft,
  entryIndex: number,
  cursor?: ParagraphCursor,
): EntryResult {
  const entry = session.input.sequence[entryIndex];
  if (entry?.kind !== "body-block" || entry.block.kind !== "paragraph") return { kind: "placed" };
  const { block } = entry;
  const region = regionOf(page);
  const relocates = canRelocate(page);
  const moved: EntryResult = { kind: "moved", to: "column" };
  if (relocates && isDeferred(page, block)) return moved;
  if (!cursor) region.cursorPt = startPt(session, page, block);
  const measure = (deferredAnchorIds?: ReadonlySet<string>) =>
    session.measureParagraph(
      {
        input: block,
        location: locationOf(page),
        suppressSpaceBefore: !!cursor || (region.dropsTopSpace && !region.columnHasContent),
        ...(cursor && { cursor }),
        ...(deferredAnchorIds && { deferredAnchorIds }),
      },
      page.scene,
    );
  let measurement = measure();
  if (measurement.placement) {
    const { layout, blockExtentPt, placement, flowRegistryDelta } = measurement;
    if (relocates && !fits(blockExtentPt, roomIn(page)) && fits(blockExtentPt, freshRoomPt(page)))
      return moved;
    placeNode(page, layout, blockExtentPt, flowRegistryDelta, placement);
    return { kind: "placed" };
  }
  if (
    !cursor &&
    block.keepNext &&
    relocates &&
    !keepChainFits(session, page, entryIndex, measurement)
  )
    return moved;

  if (measurement.layout.lines.length === 0) {
    const { layout, blockExtentPt, flowRegistryDelta } = measurement;
    // An empty end may hang over where a new page or section begins anyway.
    const hangs = block.inkless && endsPage(session, entryIndex);
    if (relocates && !hangs && !fits(blockExtentPt - block.spaceAfterPt, roomIn(page)))
      return moved;
    placeNode(page, layout, Math.min(blockExtentPt, Math.max(0, roomIn(page))), flowRegistryDelta);
    remember(page, block);
    return { kind: "placed" };
  }
  const rules = {
    widowControl: block.widowControl,
    keepLines: block.keepLines && !cursor,
    canRelocate: relocates,
    freshRoomPt: freshRoomPt(page),
  };
  let cut = cutParagraph(session, page, measurement, rules);
  const leaving = floatsBehind(measurement, cut.lineCount);
  if (leaving.size > 0) {
    // Their lines go on elsewhere, so nothing has to make room for them here.
    measurement = measure(leaving);
    const { lines } = measurement.layout;
    const mostLines = lines.findIndex((line) => anchorIds(line).some((id) => leaving.has(id)));
    cut = cutParagraph(session, page, measurement, { ...rules, mostLines });
  }
  const { lineCount, notes } = cut;
  const { layout, blockExtentPt, lineEnds, flowRegistryDelta } = measurement;
  if (lineCount === 0)
    return cursor ? { ...moved, cursor: { kind: "paragraph", paragraph: cursor } } : moved;
  const isWhole = lineCount === layout.lines.length;
  const node = isWhole ? layout : sliceParagraph(layout, 0, lineCount);
  const last = node.lines.at(-1);
  const linesPt = last ? lineEndPt(last) - region.cursorPt : 0;
  if (notes) placeNotes(page, notes);
  // The space below ends with the page, though not with a column that is balanced.
  const restPt = page.contentBottomPt - region.cursorPt;
  const extentPt = isWhole ? Math.max(linesPt, Math.min(blockExtentPt, restPt)) : linesPt;
  placeNode(page, node, extentPt, flowRegistryDelta);
  const next = isWhole ? undefined : lineEnds?.[lineCount - 1];
  if (next) return { ...moved, cursor: { kind: "paragraph", paragraph: next } };
  remember(page, block);
  return { kind: "placed" };
}

function floatsBehind(
  { layout, flowRegistryDelta }: ParagraphMeasurement,
  lineCount: number,
): ReadonlySet<string> {
  const floats = new Set(flowRegistryDelta?.floats.map(({ occurrenceId }) => occurrenceId));
  if (lineCount === 0 || floats.size === 0) return new Set();
  const behind = layout.lines.slice(lineCount).flatMap(anchorIds);
  return new Set(behind.filter((id) => floats.has(id)));
}

function remember(page: PageDraft, block: ParagraphBlockInput): void {
  if (!block.textFrameMember) page.previousParagraph = block;
}

/** Spaces between two paragraphs overlap, so the second one begins higher up. */
function startPt(session: LayoutSession, page: PageDraft, block: ParagraphBlockInput): number {
  const { previousParagraph: previous } = page;
  const { cursorPt, topPt, columnHasContent } = regionOf(page);
  const goesOn = columnHasContent || page.regions.length > 1;
  if (!previous || !goesOn || block.textFrameMember) return cursorPt;
  const gapPt = paragraphGap(
    spacesOf(previous),
    spacesOf(block),
    session.input.compat.additiveParagraphGap,
  );
  const overlapPt = previous.spaceAfterPt + block.spaceBeforePt - gapPt;
  // The first paragraph of a section also reaches into the space left above it.
  return Math.max(columnHasContent ? topPt : page.contentTopPt, cursorPt - overlapPt);
}

/** It holds an object that has no room on this page together with its line. */
function isDeferred({ hints }: PageDraft, block: ParagraphBlockInput): boolean {
  return block.pageOwnedAnchorOccurrenceIds.some((id) => hints.deferredAnchorIds.has(id));
}

function endsPage({ input }: LayoutSession, entryIndex: number): boolean {
  const next = input.sequence.slice(entryIndex + 1).find(({ kind }) => kind !== "consume-source");
  if (next?.kind === "authored-break") return next.break !== "column";
  return next?.kind === "begin-section" && next.section.startType !== "continuous";
}
