// Puts a paragraph, or as much of it as fits, into the current column.

import type { ParagraphBlockInput } from "../blocks/body-layout-input.ts";
import { spacesOverlapPt } from "../blocks/paragraph-gap.ts";
import { lineWith, sliceParagraph } from "../blocks/slice-paragraph.ts";
import { cutWithObjects, isPushedOut, objectsAlone } from "../flow/cut-with-objects.ts";
import { fits, lineEndPt, markEndPt } from "../flow/fit-lines.ts";
import type { LayoutSession, PageScene, ParagraphMeasurement } from "../layout/layout-session.ts";
import { noteIdsOfLines } from "../notes/note-references.ts";
import { greatest } from "../text/extremes.ts";
import { lineTopPt } from "../text/placement/text-line.ts";
import { cutParagraph, type ParagraphCut } from "./cut-paragraph.ts";
import type { TextCursor } from "./flow-position.ts";
import { keepChainFits } from "./keep-with-next.ts";
import { notesTopAbove } from "./note-stack.ts";
import { findOverhangingFloats } from "./overhanging-floats.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { overlap } from "./page-hints.ts";
import { canRelocate, columnBottomPt, locationOf, regionOf, roomIn } from "./page-regions.ts";
import { placeNode } from "./place-node.ts";
import { placeNotes, planNotes, unplacedNotes } from "./plan-footnotes.ts";

/** What is measured, and how. */
interface AskedParagraph {
  readonly session: LayoutSession;
  readonly page: PageDraft;
  readonly block: ParagraphBlockInput;
  readonly begun: TextCursor | undefined;
  /** That of the page, with objects that have risen. */
  readonly scene: PageScene;
  readonly suppressSpaceBefore: boolean;
}

export function placeParagraph(
  session: LayoutSession,
  page: PageDraft,
  block: ParagraphBlockInput,
  entryIndex: number,
  begun?: TextCursor,
): EntryResult {
  const relocates = canRelocate(page);
  const moved = movedTo("column", begun);
  const isDeferred = (id: string) => page.hints.deferredAnchorIds.has(id);
  if (relocates && block.pageOwnedAnchorOccurrenceIds.some(isDeferred)) return moved;
  const goesOn = begun?.paragraph !== undefined;
  if (!goesOn) regionOf(page).cursorPt = startPt(session, page, block);
  const suppressSpaceBefore = goesOn || opensWithoutSpace(session, page, block);
  const { scene } = page;
  let asked: AskedParagraph = { session, page, block, begun, scene, suppressSpaceBefore };
  let measurement = measure(asked);
  const isKept = block.keepNext || measurement.placement !== undefined;
  if (!goesOn && isKept && relocates && !keepChainFits(session, page, entryIndex, measurement))
    return moved;
  if (measurement.placement) {
    if (relocates && (holdsDeferred(page, measurement) || coversOthers(page, measurement)))
      return moved;
    return placeFrame(session, page, measurement);
  }

  const { risen, leavingLine: overhanging } = findOverhangingFloats(session, page, measurement);
  const deferred = lineWith(measurement.layout, isDeferred);
  const leavingLine = deferred < 0 ? overhanging : Math.min(deferred, overhanging ?? deferred);
  if (relocates && leavingLine === 0) return moved;
  if (risen.size > 0) {
    const frozenAnchorFrames = new Map([...scene.frozenAnchorFrames, ...risen]);
    asked = { ...asked, scene: { ...scene, frozenAnchorFrames } };
    measurement = measure(asked);
  }
  return measurement.layout.lines.length > 0
    ? placeText(asked, measurement, leavingLine)
    : placeMark(asked, measurement, entryIndex);
}

function movedTo(to: "column" | "page", cursor: TextCursor | undefined): EntryResult {
  return { kind: "moved", to, ...(cursor && { cursor }) };
}

function measure(
  { session, page, block, begun, scene, suppressSpaceBefore }: AskedParagraph,
  leavingIds: Iterable<string> = [],
): ParagraphMeasurement {
  const { paragraph: cursor, shownAnchorIds = [] } = begun ?? {};
  return session.measureParagraph(
    {
      input: block,
      location: locationOf(page),
      depthPt: neededDepthPt(page, block),
      suppressSpaceBefore,
      ...(cursor && { cursor }),
      deferredAnchorIds: new Set([...shownAnchorIds, ...leavingIds]),
    },
    scene,
  );
}

function placeFrame(
  session: LayoutSession,
  page: PageDraft,
  measurement: ParagraphMeasurement,
): EntryResult {
  const { layout, blockExtentPt, flowRegistryDelta, placement, framePt = 0 } = measurement;
  placeNode(session, page, layout, blockExtentPt, flowRegistryDelta, placement);
  const noteIds = unplacedNotes(page, noteIdsOfLines(layout.lines));
  const textEndPt = regionOf(page).cursorPt + framePt;
  const notes =
    noteIds.length > 0 && planNotes(session, page, noteIds, textEndPt, { mayOwe: true });
  if (notes) placeNotes(page, notes);
  return { kind: "placed" };
}

/** A paragraph without any line of text. */
function placeMark(
  { session, page, block, begun }: AskedParagraph,
  { layout, blockExtentPt, flowRegistryDelta }: ParagraphMeasurement,
  entryIndex: number,
): EntryResult {
  // An empty end may hang over where a new page or section begins anyway.
  const hangs = block.inkless && endsPage(session, entryIndex);
  if (canRelocate(page) && !hangs && !fits(markEndPt(layout), columnBottomPt(page)))
    return movedTo("column", begun);
  const extentPt = Math.min(blockExtentPt, Math.max(0, roomIn(page)));
  placeNode(session, page, layout, extentPt, flowRegistryDelta);
  page.previousParagraph = block;
  return { kind: "placed" };
}

/** Places as much of the paragraph as has room, or the objects that leave it none. */
function placeText(
  asked: AskedParagraph,
  measured: ParagraphMeasurement,
  leavingLine: number | undefined,
): EntryResult {
  const { session, page, begun } = asked;
  const endPt = columnBottomPt(page);
  if (canRelocate(page) || !isPushedOut(measured, endPt))
    return placeFittingLines(asked, measured, leavingLine);
  // A float of later text leaves no room for a single line: that one has to move on.
  if (page.hints.earlyFloats.length > 0) return movedTo("page", begun);
  // No page has so much space above its first line.
  const atTop = { ...asked, suppressSpaceBefore: true };
  const measurement = measure(atTop);
  const alone = objectsAlone(measurement, endPt, (ids) => measure(atTop, ids));
  if (!alone) return placeFittingLines(atTop, measurement, leavingLine);
  placeNode(session, page, alone.node, 0, measurement.flowRegistryDelta);
  const shownAnchorIds = [...(begun?.shownAnchorIds ?? []), ...alone.ids];
  return movedTo("column", { ...begun, kind: "paragraph", shownAnchorIds });
}

function placeFittingLines(
  asked: AskedParagraph,
  measured: ParagraphMeasurement,
  leavingLine: number | undefined,
): EntryResult {
  const { session, page, block, begun } = asked;
  const { widowControl, keepLines } = block;
  const mustTake = !canRelocate(page);
  const rules = { widowControl, keepLines, freshHeightPt: page.freshRoomPt, mustTake };
  // A first line that has no better place stays, and others with it.
  const cut = (
    measurement: ParagraphMeasurement,
    mostLines = leavingLine || Number.POSITIVE_INFINITY,
  ) => ({ measurement, ...cutParagraph(session, page, measurement, { ...rules, mostLines }) });
  const part = cutWithObjects(measured, mustTake, (ids) => measure(asked, ids), cut);
  if (!part || part.lineCount === 0) return movedTo("column", begun);
  return placeLines(asked, part.measurement, part);
}

function placeLines(
  { session, page, block, begun }: AskedParagraph,
  { layout, blockExtentPt, lineEnds, flowRegistryDelta }: ParagraphMeasurement,
  { lineCount, notes }: ParagraphCut,
): EntryResult {
  const region = regionOf(page);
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
    : lineTopPt(last) + last.advancePt;
  placeNode(session, page, node, extentPt, flowRegistryDelta);
  const paragraph = isWhole ? undefined : lineEnds?.[lineCount - 1];
  if (paragraph) return movedTo("column", { ...begun, kind: "paragraph", paragraph });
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
  const overlapPt = spacesOverlapPt(previous, block, session.input.compat.additiveParagraphGap);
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
  return greatest([contentTopPt, ...ends]);
}

function endsPage({ input }: LayoutSession, entryIndex: number): boolean {
  const { sequence } = input;
  let at = entryIndex + 1;
  while (sequence[at]?.kind === "consume-source") at += 1;
  const next = sequence[at];
  if (next?.kind === "authored-break") return next.break !== "column";
  return next?.kind === "begin-section" && next.section.startType !== "continuous";
}
