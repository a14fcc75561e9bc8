// Puts a paragraph, or as much of it as fits, into the current column.

import type { ParagraphBlockInput } from "../blocks/body-layout-input.ts";
import { paragraphGap } from "../blocks/paragraph-gap.ts";
import { spacesOf } from "../blocks/paragraph-spaces.ts";
import {
  lineWith,
  objectsBehind,
  objectsInTheWay,
  objectsOf,
  sliceParagraph,
} from "../blocks/slice-paragraph.ts";
import { fits, lineEndPt, markEndPt } from "../flow/fit-lines.ts";
import type { LayoutSession, ParagraphMeasurement } from "../layout/layout-session.ts";
import { noteIdsOfLines } from "../notes/note-references.ts";
import { cutParagraph } from "./cut-paragraph.ts";
import type { TextCursor } from "./flow-position.ts";
import { keepChainFits } from "./keep-with-next.ts";
import { notesTopAbove } from "./note-stack.ts";
import { findOverhangingFloats } from "./overhanging-floats.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { overlap } from "./page-hints.ts";
import { canRelocate, columnBottomPt, locationOf, regionOf, roomIn } from "./page-regions.ts";
import { placeNode } from "./place-node.ts";
import { placeNotes, planNotes, unplacedNotes } from "./plan-notes.ts";

export function placeParagraph(
  session: LayoutSession,
  page: PageDraft,
  block: ParagraphBlockInput,
  entryIndex: number,
  begun?: TextCursor,
): EntryResult {
  const region = regionOf(page);
  const relocates = canRelocate(page);
  const { paragraph: cursor, shownAnchorIds = [] } = begun ?? {};
  const movedTo = (
    to: "column" | "page",
    paragraph = cursor,
    shown = shownAnchorIds,
  ): EntryResult => {
    const isBegun = paragraph !== undefined || shown.length > 0;
    const next: TextCursor = {
      kind: "paragraph",
      ...(paragraph && { paragraph }),
      ...(shown.length > 0 && { shownAnchorIds: shown }),
    };
    return { kind: "moved", to, ...(isBegun && { cursor: next }) };
  };
  const moved = movedTo("column");
  const isDeferred = (id: string) => page.hints.deferredAnchorIds.has(id);
  if (relocates && block.pageOwnedAnchorOccurrenceIds.some(isDeferred)) return moved;
  if (!cursor) region.cursorPt = startPt(session, page, block);
  let suppressSpaceBefore = cursor !== undefined || opensWithoutSpace(session, page, block);
  let { scene } = page;
  const measure = (leavingAnchorIds: Iterable<string> = []) =>
    session.measureParagraph(
      {
        input: block,
        location: locationOf(page),
        depthPt: neededDepthPt(page, block),
        suppressSpaceBefore,
        ...(cursor && { cursor }),
        deferredAnchorIds: new Set([...shownAnchorIds, ...leavingAnchorIds]),
      },
      scene,
    );
  let measurement = measure();
  const isKept = block.keepNext || measurement.placement !== undefined;
  if (!cursor && isKept && relocates && !keepChainFits(session, page, entryIndex, measurement))
    return moved;
  if (measurement.placement) {
    if (relocates && (holdsDeferred(page, measurement) || coversOthers(page, measurement)))
      return moved;
    const { layout, blockExtentPt, placement, flowRegistryDelta, framePt = 0 } = measurement;
    placeNode(session, page, layout, blockExtentPt, flowRegistryDelta, placement);
    const noteIds = unplacedNotes(page, noteIdsOfLines(layout.lines));
    const textEndPt = region.cursorPt + framePt;
    const notes =
      noteIds.length > 0 && planNotes(session, page, noteIds, textEndPt, { mayOwe: true });
    if (notes) placeNotes(page, notes);
    return { kind: "placed" };
  }

  const { risen, leavingLine: overhanging } = findOverhangingFloats(session, page, measurement);
  const deferred = lineWith(measurement.layout, isDeferred);
  const leavingLine = deferred < 0 ? overhanging : Math.min(deferred, overhanging ?? deferred);
  if (relocates && leavingLine === 0) return moved;
  if (risen.size > 0) {
    scene = { ...scene, frozenAnchorFrames: new Map([...scene.frozenAnchorFrames, ...risen]) };
    measurement = measure();
  }

  if (measurement.layout.lines.length === 0) {
    const { layout, blockExtentPt, flowRegistryDelta } = measurement;
    // An empty end may hang over where a new page or section begins anyway.
    const hangs = block.inkless && endsPage(session, entryIndex);
    if (relocates && !hangs && !fits(markEndPt(layout), columnBottomPt(page))) return moved;
    placeNode(
      session,
      page,
      layout,
      Math.min(blockExtentPt, Math.max(0, roomIn(page))),
      flowRegistryDelta,
    );
    page.previousParagraph = block;
    return { kind: "placed" };
  }
  const isPushedOut = ({ layout: { lines } }: ParagraphMeasurement) =>
    lines[0] !== undefined && !fits(lineEndPt(lines[0]), columnBottomPt(page));
  if (!relocates && isPushedOut(measurement)) {
    // A float of later text leaves no room for a single line: that one has to move on.
    if (page.hints.earlyFloats.length > 0) return movedTo("page");
    if (!suppressSpaceBefore) {
      // No page has so much space above its first line.
      suppressSpaceBefore = true;
      measurement = measure();
    }
    const { layout, flowRegistryDelta } = measurement;
    const alone = objectsInTheWay(layout);
    if (alone.length > 0 && isPushedOut(measurement) && !isPushedOut(measure(alone))) {
      // Its own objects leave no room for its text, so they have the page to themselves.
      placeNode(session, page, objectsOf(layout, new Set(alone)), 0, flowRegistryDelta);
      return movedTo("column", cursor, [...shownAnchorIds, ...alone]);
    }
  }
  const { widowControl, keepLines } = block;
  const { freshRoomPt: freshHeightPt } = page;
  const rules = { widowControl, keepLines, freshHeightPt, mustTake: !relocates };
  let cut = cutParagraph(session, page, measurement, {
    ...rules,
    ...(leavingLine && { mostLines: leavingLine }),
  });
  const leaving = objectsBehind(measurement.layout, cut.lineCount);
  if (leaving.size > 0) {
    const without = measure(leaving);
    const mostLines = lineWith(without.layout, (id) => leaving.has(id));
    // Their own line has come up to the first one, and cannot stay without them.
    if (mostLines === 0 && relocates) return moved;
    if (mostLines !== 0) {
      measurement = without;
      cut = cutParagraph(session, page, measurement, {
        ...rules,
        ...(mostLines > 0 && { mostLines }),
      });
    }
  }
  const { lineCount, notes } = cut;
  const { layout, blockExtentPt, lineEnds, flowRegistryDelta } = measurement;
  if (lineCount === 0) return moved;
  const isWhole = lineCount === layout.lines.length && !layout.continuation.continuesOnNext;
  const node = isWhole ? layout : sliceParagraph(layout, 0, lineCount);
  const last = node.lines.at(-1)!;
  const linesPt = lineEndPt(last) - region.cursorPt;
  if (notes) placeNotes(page, notes);
  // The space below ends with the column.
  const restPt = Math.max(0, columnBottomPt(page) - region.cursorPt);
  const extentPt = isWhole ? Math.max(linesPt, Math.min(blockExtentPt, restPt)) : linesPt;
  region.spaceEndsPt[region.columnIndex] = isWhole
    ? region.cursorPt + blockExtentPt
    : last.bounds.yPt + last.advancePt;
  placeNode(session, page, node, extentPt, flowRegistryDelta);
  const next = isWhole ? undefined : lineEnds?.[lineCount - 1];
  if (next) return movedTo("column", next);
  page.previousParagraph = block;
  return { kind: "placed" };
}

/** Whether lines are kept together also depends on what an empty page offers. */
function neededDepthPt(page: PageDraft, { keepLines }: ParagraphBlockInput): number {
  return keepLines ? Math.max(roomIn(page), page.freshRoomPt) : Math.max(0, roomIn(page));
}

/** Text that comes to the top of a page leaves the space above it behind. */
function opensWithoutSpace(
  { input }: LayoutSession,
  page: PageDraft,
  { pageBreakBefore, isPlainText, inkless, keepNext }: ParagraphBlockInput,
): boolean {
  const { arrival, columnHasContent } = regionOf(page);
  if (columnHasContent) return false;
  if (pageBreakBefore) return input.compat.pageBreakBeforeSuppressesTopSpacing;
  // Labels, borders and pictures take it along.
  if (arrival === "moved") return isPlainText || inkless || keepNext;
  return arrival === "authored-break";
}

/** A float that has no room on this page together with its text. */
export function holdsDeferred(
  { hints }: PageDraft,
  { flowRegistryDelta }: Pick<ParagraphMeasurement, "flowRegistryDelta">,
): boolean {
  const floats = flowRegistryDelta?.floats ?? [];
  return floats.some(({ occurrenceId }) => hints.deferredAnchorIds.has(occurrenceId));
}

/** A frame that found no place beside the tables, frames and notes of its page. */
function coversOthers(
  page: PageDraft,
  { flowRegistryDelta }: Pick<ParagraphMeasurement, "flowRegistryDelta">,
): boolean {
  const frames = flowRegistryDelta?.floats.filter(({ kind }) => kind === "frame") ?? [];
  return frames.some(({ occurrenceId, bounds }) => {
    const { xPt, yPt, widthPt: wPt, heightPt } = bounds;
    const notesPt = notesTopAbove(page, { xPt, wPt });
    if (yPt < page.contentBottomPt && notesPt < page.contentBottomPt && yPt + heightPt > notesPt)
      return true;
    return page.scene.floats.some(
      (other) =>
        other.kind !== "shape" &&
        other.occurrenceId !== occurrenceId &&
        overlap(bounds, other.bounds),
    );
  });
}

/** Spaces between two paragraphs overlap, so the second one begins higher up. */
function startPt(session: LayoutSession, page: PageDraft, block: ParagraphBlockInput): number {
  const { previousParagraph: previous } = page;
  const { cursorPt, topPt, columnHasContent } = regionOf(page);
  const goesOn = columnHasContent || page.regions.length > 1;
  if (!previous || !goesOn || block.framed) return cursorPt;
  const gapPt = paragraphGap(
    spacesOf(previous),
    spacesOf(block),
    session.input.compat.additiveParagraphGap,
  );
  const overlapPt = previous.spaceAfterPt + block.spaceBeforePt - gapPt;
  // The first paragraph of a section also reaches into the space left above it.
  return Math.max(columnHasContent ? topPt : textEndPt(page), cursorPt - overlapPt);
}

function textEndPt({ nodes, contentTopPt }: PageDraft): number {
  const ends = nodes.map(({ node, placement }) => {
    if (placement) return contentTopPt;
    const { yPt, heightPt } = node.flowBounds;
    const last = node.kind === "paragraph" ? node.lines.at(-1) : undefined;
    return last ? lineEndPt(last) : node.kind === "table" ? yPt + heightPt : yPt;
  });
  return Math.max(contentTopPt, ...ends);
}

function endsPage({ input }: LayoutSession, entryIndex: number): boolean {
  const { sequence } = input;
  let at = entryIndex + 1;
  while (sequence[at]?.kind === "consume-source") at += 1;
  const next = sequence[at];
  if (next?.kind === "authored-break") return next.break !== "column";
  return next?.kind === "begin-section" && next.section.startType !== "continuous";
}
