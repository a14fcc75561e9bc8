// Where a line begins and how wide it is. Beside floats it takes the first gap, and its
// first word may then prove too wide for it: the word's placement throws, the line goes
// back to its start and asks for a wider gap, in the end below the floats.

import type { LineWindow } from "../floats/float-records.ts";
import type { SourceBoundary } from "../segments/segment-records.ts";
import type { Breaker, BreakerState, GapTransaction } from "./breaker-records.ts";
import { createRunningLine, emptyCurrentLine } from "./breaker-state.ts";
import type { NumberingFirstLine, WrapContext } from "./line-records.ts";
import { currentFirstIndent, isInvisible, lineWidthAt } from "./line-widths.ts";

const TOLERANCE = 1e-9;
/** More attempts at one line are not worth their time. */
const MOST_RETRIES = 64;

/** Thrown where the first unit of a line does not fit the gap that the line stands in. */
export class LineGapRejection extends Error {
  override readonly name = "LineGapRejection";
  readonly requiredWidth: number;
  /** What fits stays, and the line ends here. */
  readonly stopBefore?: SourceBoundary;

  constructor(requiredWidth: number, stopBefore?: SourceBoundary) {
    super("A narrowed float gap cannot admit the line-head unit");
    this.requiredWidth = requiredWidth;
    this.stopBefore = stopBefore;
  }
}

/**
 * This is called before something is placed that does not fit: beside floats there may be a
 * better place. `stopIndex` is the first item that would have to leave the line.
 */
export function forcedPlacement({ state }: Breaker, requiredWidth: number, stopIndex = 0): void {
  if (!state.gapTransaction?.narrowed || !state.gapTransaction.snapshot) return;
  const { currentLine } = state;
  const staysFilled = currentLine.slice(0, stopIndex).some((item) => !isInvisible(item));
  throw new LineGapRejection(requiredWidth, staysFilled ? currentLine[stopIndex]?.src : undefined);
}

/** How wide a gap must be for what comes next; a paragraph's mark needs room as well. */
export function lineHeadRequirement(breaker: Breaker, from?: SourceBoundary): number {
  const { request, state } = breaker;
  if (!request.wrap) return 0;
  const { segments, wrap } = request;
  const first = (from ?? state.queue.peek()?.src)?.segIndex ?? segments.length;
  if (first >= segments.length) return 0;
  for (let at = first; at < segments.length; at++) {
    const segment = segments[at]!;
    if (!isInvisible(segment) && !(segment.kind === "text" && segment.text === "")) return 0;
  }
  return wrap.paragraphMarkLineStartWidth;
}

export function startLine(breaker: Breaker, requirement = 0): void {
  const { request, state, probes } = breaker;
  const { wrap } = request;
  const cursor = state.fragmentCursor;
  state.snapBlock = undefined;
  state.fragmentCursor = undefined;
  state.gapTransaction = undefined;
  takeFullWidth(breaker);
  if (!wrap || !probes?.floors.length) {
    beginPhysicalLine(state);
    return;
  }
  const indent = wrap.numberingFirstLine ? 0 : Math.max(0, currentFirstIndent(breaker));
  state.gapTransaction = {
    cursor,
    requestTopY: state.currentLineTopY,
    requirement: requirement + indent,
    retries: 0,
    narrowed: false,
    endsAtExclusion: false,
  };
  if (!cursor) beginPhysicalLine(state);
  findWindow(breaker, wrap, state.gapTransaction);
}

/** Taken again while the line is still empty, so that nothing is placed twice. */
export function captureGapSnapshot({ state }: Breaker, withSegmentInHand = false): void {
  const { gapTransaction, inHand, lines, queue, ...rest } = state;
  if (!gapTransaction?.narrowed) return;
  state.gapTransaction = {
    ...gapTransaction,
    snapshot: {
      state: { ...rest, running: { ...state.running } },
      linesLength: lines.length,
      cursor: withSegmentInHand && inHand ? queue.cursorWith(inHand) : queue.cursor,
    },
  };
}

/** Takes the line back to its start, for a wider gap or an earlier end. */
export function rejectGap(breaker: Breaker, rejection: LineGapRejection): void {
  const { request, state } = breaker;
  const { gapTransaction: transaction } = state;
  if (!request.wrap || !transaction?.snapshot || !transaction.window) throw rejection;
  const { snapshot, window } = transaction;
  Object.assign(state, snapshot.state);
  state.running = { ...snapshot.state.running };
  state.lines.length = snapshot.linesLength;
  state.queue.cursor = snapshot.cursor;
  state.inHand = undefined;
  emptyCurrentLine(state);

  const { requiredWidth, stopBefore } = rejection;
  if (stopBefore && !transaction.stopBefore) {
    state.gapTransaction = { ...transaction, stopBefore };
    return;
  }
  const retry = { ...transaction, stopBefore: undefined, retries: transaction.retries + 1 };
  const fullWidth = request.maxWidth - Math.min(0, currentFirstIndent(breaker));
  if (retry.retries > MOST_RETRIES) {
    retry.requirement = fullWidth;
  } else if (numberingOf(breaker) && !retry.cursor && !holdsHead(breaker, window, requiredWidth)) {
    retry.numberingHead = Math.max(retry.numberingHead ?? 0, requiredWidth);
    retry.requirement = Math.max(retry.requirement, requiredWidth);
  } else {
    const needed = widthNeededFor(breaker, requiredWidth);
    retry.requirement =
      needed > window.maximumWidthPt ? Math.max(retry.requirement, needed) : fullWidth;
  }
  findWindow(breaker, request.wrap, retry, window);
}

/** A window in which a first line's number leaves the width to what follows it. */
function holdsHead(breaker: Breaker, window: LineWindow, width: number): boolean {
  return width <= numberedWidth(breaker, window) + TOLERANCE;
}

/** The indent included, and the room that Arabic words keep for their strokes. */
function widthNeededFor(breaker: Breaker, width: number): number {
  const { lineFit, baseRtl, tabOrigin, marginRight, maxWidth } = breaker.request;
  const indent = currentFirstIndent(breaker);
  if (!lineFit) return width + Math.max(0, indent);
  const { fraction, reserveShare } = lineFit;
  const farIndent = Math.max(0, baseRtl ? tabOrigin : marginRight - maxWidth);
  const kept = reserveShare * farIndent;
  const needed =
    reserveShare === 0
      ? width / fraction + indent
      : (width + fraction * indent + kept) / (fraction - reserveShare);
  return needed - Math.min(0, indent);
}

function takeFullWidth({ request, state }: Breaker): void {
  state.lineXOffset = 0;
  state.lineMaxWidth = request.maxWidth;
  state.lineMarginExtension = Math.max(0, request.marginRight - request.maxWidth);
}

function beginPhysicalLine(state: BreakerState): void {
  state.running = createRunningLine();
  state.runningBefore = undefined;
  state.lineWrapAffected = false;
  if (state.lines.length > 0) state.physicalLineIndex++;
}

/** The height that has to be free beside the floats, as the pass before found it. */
function probeHeight({ probes, state }: Breaker): number {
  const { floors = [], leadings } = probes ?? {};
  const floor = floors[state.physicalLineIndex] ?? floors.at(-1) ?? 0;
  const leading = leadings?.[state.physicalLineIndex] ?? 0;
  return leading > 0 && leading < floor ? floor - leading : floor;
}

/** What the line could fill without floats; an indent that hangs makes it wider. */
interface Band {
  readonly xPt: number;
  readonly widthPt: number;
}

function findWindow(
  breaker: Breaker,
  wrap: WrapContext,
  transaction: GapTransaction,
  rejected?: LineWindow,
): void {
  const { request, state } = breaker;
  const hang = hangingInset(breaker);
  const band = {
    xPt: request.baseRtl ? wrap.paraX : wrap.paraX + hang,
    widthPt: request.maxWidth - hang,
  };
  const continued = continuePhysicalLine(breaker, wrap, transaction, band);
  if (!continued && transaction.cursor) {
    beginPhysicalLine(state);
    state.currentLineTopY = transaction.requestTopY;
  }
  const cursor = continued && transaction.cursor;
  const { numberingHead } = transaction;
  const window =
    continued ??
    wrap.lineWindow({
      ...bandRequest(wrap, band),
      topYPt: transaction.requestTopY,
      probeHeightPt: probeHeight(breaker),
      minimumStartWidthPt: transaction.requirement,
      ...(numberingHead !== undefined && {
        admitsWindow: (candidate) => holdsHead(breaker, candidate, numberingHead),
      }),
    });
  const isMoved = window.xOffsetPt !== 0 || window.maximumWidthPt !== band.widthPt;
  // A gap that was asked for in vain is taken as it is.
  const isFinal =
    transaction.retries > MOST_RETRIES ||
    (rejected !== undefined &&
      (window.maximumWidthPt < transaction.requirement ||
        (numberingHead !== undefined && isSameWindow(window, rejected))));
  const narrowed = (continued !== undefined || isMoved) && !isFinal;

  if (continued) state.runningBefore = { ...state.running };
  state.lineWrapAffected ||=
    cursor !== undefined || window.topYPt !== transaction.requestTopY || isMoved;
  state.currentLineTopY = window.topYPt;
  state.lineXOffset = window.xOffsetPt;
  state.lineMaxWidth = window.maximumWidthPt + hang;
  placeNumbering(breaker, hang);
  state.lineMarginExtension = narrowed ? 0 : marginExtension(breaker, wrap, window.topYPt);

  const start = wrap.paraX + state.lineXOffset;
  state.gapTransaction = {
    ...transaction,
    cursor,
    window,
    narrowed,
    endsAtExclusion: request.baseRtl
      ? start > band.xPt + TOLERANCE
      : start + state.lineMaxWidth < band.xPt + band.widthPt - TOLERANCE,
    snapshot: undefined,
  };
  captureGapSnapshot(breaker, true);
}

function isSameWindow(left: LineWindow, right: LineWindow): boolean {
  return (
    left.topYPt === right.topYPt &&
    left.xOffsetPt === right.xOffsetPt &&
    left.maximumWidthPt === right.maximumWidthPt
  );
}

function bandRequest({ columnXPt, columnWidthPt }: WrapContext, band: Band) {
  return { paragraphXPt: band.xPt, maximumWidthPt: band.widthPt, columnXPt, columnWidthPt };
}

/** The room on the other side of the float that ended the line before. */
function continuePhysicalLine(
  breaker: Breaker,
  wrap: WrapContext,
  { cursor, requirement }: GapTransaction,
  band: Band,
): LineWindow | undefined {
  if (!cursor) return undefined;
  const end = band.xPt + band.widthPt;
  const xPt = breaker.request.baseRtl ? band.xPt : cursor.right;
  const widthPt = (breaker.request.baseRtl ? cursor.left : end) - xPt;
  if (widthPt <= TOLERANCE) return undefined;
  const window = wrap.lineWindow({
    ...bandRequest(wrap, { xPt, widthPt }),
    topYPt: cursor.topY,
    probeHeightPt: probeHeight(breaker),
    minimumStartWidthPt: requirement,
  });
  if (window.topYPt !== cursor.topY || window.maximumWidthPt < requirement) return undefined;
  return { ...window, xOffsetPt: xPt - wrap.paraX + window.xOffsetPt };
}

/** Room beyond the paragraph's far indent, which only tabs make use of. */
function marginExtension(breaker: Breaker, wrap: WrapContext, topYPt: number): number {
  const { request } = breaker;
  const widthPt = request.marginRight - request.maxWidth;
  if (widthPt <= 0 || request.baseRtl) return 0;
  const window = wrap.lineWindow({
    ...bandRequest(wrap, { xPt: wrap.paraX + request.maxWidth, widthPt }),
    topYPt,
    probeHeightPt: probeHeight(breaker),
    minimumStartWidthPt: widthPt,
  });
  const isFree = window.topYPt === topYPt && window.xOffsetPt === 0;
  return isFree && window.maximumWidthPt >= widthPt ? widthPt : 0;
}

function numberingOf({ request, state }: Breaker) {
  return state.isFirst ? request.wrap?.numberingFirstLine : undefined;
}

/** How far the first line begins before the paragraph's indent; never positive. */
function hangingInset(breaker: Breaker): number {
  const { request, state } = breaker;
  if (!state.isFirst) return 0;
  const numbering = numberingOf(breaker);
  if (numbering?.columnOriginInsetPt !== undefined) return -numbering.columnOriginInsetPt;
  return Math.min(0, numbering?.authoredFirstIndentPt ?? request.firstIndent);
}

/**
 * All three edges count from the paragraph's indent: the window's, the number's, and that
 * of the text.
 */
function numberingEdges(breaker: Breaker, windowEdge: number) {
  const numbering = numberingOf(breaker);
  if (!numbering) return undefined;
  const { authoredFirstIndentPt: indent, columnOriginInsetPt: inset } = numbering;
  const leadingEdgePt =
    inset === undefined ? pushedLeadingEdge(numbering, windowEdge) : windowEdge + inset + indent;
  if (leadingEdgePt === undefined) return undefined;
  const bodyIndentPt = Math.max(leadingEdgePt, numbering.bodyIndentAt(leadingEdgePt));
  return { leadingEdgePt, bodyIndentPt, lineStartOffsetPt: bodyIndentPt - windowEdge };
}

/** Where the label stands clear of a float; undefined where it has room without that. */
export function pushedLeadingEdge(
  { authoredFirstIndentPt: indent, labelReachPt }: NumberingFirstLine,
  windowEdge: number,
): number | undefined {
  const edge = Math.max(Math.max(0, windowEdge) + indent, windowEdge);
  return edge > indent ? Math.max(edge, windowEdge + labelReachPt) : undefined;
}

/** A number that a float pushes in takes its text along. */
function placeNumbering(breaker: Breaker, hang: number): void {
  const { request, state } = breaker;
  const { lineXOffset, lineMaxWidth } = state;
  const start = request.baseRtl ? request.maxWidth - lineXOffset - lineMaxWidth : lineXOffset;
  const edges = numberingEdges(breaker, start + hang);
  state.numberingFirstLine = edges;
  state.firstIndentOverride = edges?.lineStartOffsetPt;
  if (!edges) return;
  if (!request.baseRtl) state.lineXOffset += hang;
  state.lineMaxWidth -= hang;
}

/** What a window leaves to the text behind the number. */
function numberedWidth(breaker: Breaker, window: LineWindow): number {
  const { request } = breaker;
  const hang = hangingInset(breaker);
  const { xOffsetPt, maximumWidthPt } = window;
  const width = maximumWidthPt + hang;
  const start = request.baseRtl ? request.maxWidth - xOffsetPt - width : xOffsetPt;
  const edges = numberingEdges(breaker, start + hang);
  if (!edges) {
    const plain = { xOffsetPt, maximumWidthPt: width };
    return lineWidthAt(breaker, width - request.firstIndent, plain);
  }
  const moved = { xOffsetPt: request.baseRtl ? xOffsetPt : xOffsetPt + hang, maximumWidthPt };
  return lineWidthAt(breaker, maximumWidthPt - edges.lineStartOffsetPt, moved);
}
