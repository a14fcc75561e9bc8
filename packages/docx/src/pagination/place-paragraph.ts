// Puts a paragraph, or as much of it as fits, into the current column.

import { fits, lineEndPt } from "../flow/fit-lines.ts";
import {
  type FittedParagraph,
  fitParagraph,
  type MeasureChanges,
  type ParagraphPlace,
  paragraphEndPt,
  wantedHeightPt,
} from "../flow/fit-paragraph.ts";
import type { TextCursor } from "../flow/flow-cursor.ts";
import { spacesOverlapPt } from "../flow/paragraph-gap.ts";
import { noteIdsOfNode } from "../footnotes/note-references.ts";
import type { LayoutSession, PageScene, ParagraphMeasurement } from "../layout/layout-session.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import { lineWith } from "../paragraph/slice-paragraph.ts";
import type { ParagraphBlockInput } from "../prepare/body-layout-input.ts";
import { greatest, leastKnown } from "../text/extremes.ts";
import { overlap } from "../text/rects.ts";
import { cutParagraph, type ParagraphCut } from "./cut-paragraph.ts";
import { type FlowPlace, isBehindPage } from "./flow-position.ts";
import { notesTopAbove } from "./note-stack.ts";
import { findOverhangingFloats } from "./overhanging-floats.ts";
import type { EntryResult, PageDraft } from "./page-draft.ts";
import { canRelocate, columnBottomPt, locationOf, regionOf, roomIn } from "./page-regions.ts";
import { placeNode } from "./place-node.ts";
import { placeNotes, planNotes, unplacedNotes } from "./plan-footnotes.ts";

/** What is measured, and how. */
interface AskedParagraph {
  readonly session: LayoutSession;
  readonly page: PageDraft;
  readonly block: ParagraphBlockInput;
  /** That of the page, with objects that have risen. */
  readonly scene: PageScene;
  /**
   * Can hold shown anchors without a text cursor; only the latter makes the paragraph go on.
   */
  readonly begun: TextCursor | undefined;
  readonly suppressSpaceBefore: boolean;
}

/**
 * Measures the paragraph at the cursor, then goes one of two ways: a frame is placed whole or
 * moves, while text is fitted by fitParagraph, which measures and cuts through the callbacks in
 * place. A paragraph that is cut comes back as a move with a cursor for its rest.
 */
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
  // Where the page can't pass the paragraph on, a deferred anchor no longer moves it as a whole;
  // leavingLine below then names the anchor's line as one that has to leave.
  if (relocates && block.pageOwnedAnchorOccurrenceIds.some(isDeferred)) return moved;
  const goesOn = begun?.text !== undefined;
  // The cursor is set before measuring, which takes its place and room from the page.
  if (!goesOn) regionOf(page).cursorPt = startPt(session, page, block);
  const suppressSpaceBefore = goesOn || opensWithoutSpace(session, page, block);
  const { scene } = page;
  let asked: AskedParagraph = { session, page, block, scene, begun, suppressSpaceBefore };
  // Anchors shown before go into the measurement as deferred, so that the rest of a cut paragraph
  // doesn't show them twice.
  const shown = { absentIds: new Set(begun?.shownAnchorIds) };
  let measured = measure(asked, shown);
  if (measured.placement) {
    const isInWay = () => holdsDeferred(page, measured) || coversOthers(page, measured);
    if (relocates && (hasBetterPlace(page, measured) || isInWay())) return moved;
    return placeFrame(session, page, measured);
  }

  const { risen, leavingLine: overhanging } = findOverhangingFloats(session, page, measured);
  const leavingLine = leastKnown(
    lineWith(measured.layout, isDeferred),
    firstLineBehind(page, entryIndex, measured),
    overhanging,
  );
  // The risen objects are frozen in a copy of the scene, and page.scene stays as it is. The text
  // is measured again around them, and since place.measure reads asked when it is called, the
  // later attempts use the same copy.
  if (risen.size > 0) {
    const frozenAnchorFrames = new Map([...scene.frozenAnchorFrames, ...risen]);
    asked = { ...asked, scene: { ...scene, frozenAnchorFrames } };
    measured = measure(asked, shown);
  }
  const { widowControl, keepLines } = block;
  const mustTake = !relocates;
  const rules = { widowControl, keepLines, freshHeightPt: page.freshRoomPt, mustTake };
  const place: ParagraphPlace<ParagraphMeasurement, ParagraphCut> = {
    endPt: columnBottomPt(page),
    mustTake,
    isBesideFloats: page.hints.earlyFloats.length > 0,
    // An empty end may hang over where a new page or section begins anyway.
    mayHang: block.inkless && endsPage(session, entryIndex),
    leavingLine,
    measure: (changes) => measure(asked, changes),
    cut: (one, mostLines) => cutParagraph(session, page, one, { ...rules, mostLines }),
  };
  const fitted = fitParagraph(begun, place, measured);
  // Where text has to stand, only floats of later text leave it no room: that one moves on.
  if (!fitted) return movedTo(relocates ? "column" : "page", begun);
  return placeText(session, page, block, fitted);
}

function movedTo(to: "column" | "page", text: TextCursor | undefined): EntryResult {
  return { kind: "moved", to, ...(text && { cursor: { kind: "paragraph", text } }) };
}

function measure(
  { session, page, block, scene, begun, suppressSpaceBefore }: AskedParagraph,
  { absentIds, ...changes }: MeasureChanges,
): ParagraphMeasurement {
  const { text: cursor } = begun ?? {};
  const room = { heightPt: roomIn(page), freshHeightPt: page.freshRoomPt };
  // The changes are spread before cursor and deferredAnchorIds, so an attempt can replace the
  // depth or the space before, but not where the text goes on.
  return session.measureParagraph(
    {
      input: block,
      location: locationOf(page),
      depthPt: wantedHeightPt(room, block),
      suppressSpaceBefore,
      ...changes,
      cursor,
      deferredAnchorIds: absentIds,
    },
    scene,
  );
}

/** The first line that may not stand on the page any more. */
function firstLineBehind(
  { start }: PageDraft,
  entryIndex: number,
  { lineEnds = [] }: ParagraphMeasurement,
): number | undefined {
  if (start.latestEnd?.entryIndex !== entryIndex) return undefined;
  const ends = lineEnds.map(
    (text): FlowPlace => ({
      entryIndex,
      cursor: { kind: "paragraph", text: { text } },
    }),
  );
  const last = ends.findIndex((end) => isBehindPage(start, end));
  return last < 0 || last + 1 === ends.length ? undefined : last + 1;
}

function placeFrame(
  session: LayoutSession,
  page: PageDraft,
  measurement: ParagraphMeasurement,
): EntryResult {
  const { layout, blockExtentPt, flowRegistryDelta, placement, framePt = 0 } = measurement;
  placeNode(session, page, layout, blockExtentPt, flowRegistryDelta, placement);
  placeNotesOf(session, page, layout, regionOf(page).cursorPt + framePt);
  return { kind: "placed" };
}

/** What can't be cut stays, and leaves to the next page the notes that have no room. */
function placeNotesOf(
  session: LayoutSession,
  page: PageDraft,
  node: ParagraphNode,
  endPt: number,
): void {
  const noteIds = unplacedNotes(page, noteIdsOfNode(node));
  const notes = noteIds.length > 0 && planNotes(session, page, noteIds, endPt, { mayOwe: true });
  if (notes) placeNotes(page, notes);
}

function placeText(
  session: LayoutSession,
  page: PageDraft,
  block: ParagraphBlockInput,
  { node, measured, cut, next }: FittedParagraph<ParagraphMeasurement, ParagraphCut>,
): EntryResult {
  if (!cut) placeNotesOf(session, page, node, paragraphEndPt(node, columnBottomPt(page)));
  else if (cut.notes) placeNotes(page, cut.notes);
  const region = regionOf(page);
  const { cursorPt, columnIndex } = region;
  const endPt = paragraphEndPt(node, columnBottomPt(page));
  // cursorPt was read before placeNode moves the cursor, so both the noted end and the extent
  // count from where the paragraph began: from 100 to an end at 160 gives an extent of 60.
  region.spaceEndsPt[columnIndex] = cursorPt + node.advancePt;
  placeNode(session, page, node, endPt - cursorPt, measured.flowRegistryDelta);
  if (next) return movedTo("column", next);
  // Set only when the paragraph is finished; while a rest moves on, the next entry has no use for
  // it yet.
  page.previousParagraph = block;
  return { kind: "placed" };
}

/** Text that comes to the top of a page leaves the space above it behind. */
function opensWithoutSpace(
  { input }: LayoutSession,
  page: PageDraft,
  { pageBreakBefore }: ParagraphBlockInput,
): boolean {
  // Content above or a new section keeps the space; text that moved here drops it. For a paragraph
  // with pageBreakBefore that didn't move, the compat setting decides.
  const { arrival, columnHasContent } = regionOf(page);
  if (columnHasContent || arrival === "section") return false;
  if (arrival === "moved" || !pageBreakBefore) return true;
  return input.compat.pageBreakBeforeSuppressesTopSpacing;
}

/** A frame or a table that floats in the text would reach below the column, but not elsewhere. */
export function hasBetterPlace(
  page: PageDraft,
  { framePt = 0 }: Pick<ParagraphMeasurement, "framePt">,
): boolean {
  // A depth of 300 with 200 left and 600 on a fresh page is better off elsewhere; one of 700 fits
  // neither, so moving would not help.
  return !fits(framePt, roomIn(page)) && fits(framePt, page.freshRoomPt);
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
    // With the bottom at 700 and notes from 640, a frame from 600 to 650 covers them, and one that
    // ends at 640 doesn't.
    const notesPt = notesTopAbove(page, { xPt, wPt });
    if (yPt < page.contentBottomPt && notesPt < page.contentBottomPt && yPt + heightPt > notesPt)
      return true;
    // Shapes may be overlapped, and the frame's own id is skipped so that it can't stand in its
    // own way.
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
  // At the top of a page there is nothing to overlap with, but an empty column below an earlier
  // region counts as going on.
  const goesOn = columnHasContent || page.regions.length > 1;
  if (!previous || !goesOn || block.framed) return cursorPt;
  // A cursor at 100 and an overlap of 8 give 92, unless the limit below lies further down.
  const overlapPt = spacesOverlapPt(previous, block, session.input.compat.additiveParagraphGap);
  // The first paragraph of a section also reaches into the space left above it.
  return Math.max(columnHasContent ? topPt : textEndPt(page), cursorPt - overlapPt);
}

/**
 * Measures to the last line and so leaves out the space after a paragraph; one without lines
 * counts with its top, and floating blocks with the top of the content, so they don't move the
 * end.
 */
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
  // Entries of this kind put nothing on the page, so what follows them decides. At the end of the
  // sequence the answer is false.
  while (sequence[at]?.kind === "consume-source") at += 1;
  const next = sequence[at];
  if (next?.kind === "authored-break") return next.break !== "column";
  return next?.kind === "begin-section" && next.section.startType !== "continuous";
}
