// Ends the line that is being built and opens the next one. What the line's items added
// up to becomes the measures that its height is made of.

import {
  DEFAULT_ASCENT_RATIO,
  DEFAULT_DESCENT_RATIO,
  EAST_ASIAN_SINGLE_LINE_FACTOR,
} from "../line-heights/line-box-defaults.ts";
import type { LineBoxFacts, UniformPosition } from "../line-heights/line-box-height.ts";
import { standsVertically } from "../segments/segment-advance.ts";
import type {
  BreakSegment,
  MeasuredSegment,
  SourceBoundary,
  TextSegment,
} from "../segments/segment-records.ts";
import { sameFontRoute } from "../shaping/font-routes.ts";
import { raiseLine, textSegmentBox } from "./add-to-line.ts";
import { settleBidiTabs } from "./bidi-tabs.ts";
import type { Breaker, RunningLine } from "./breaker-records.ts";
import { emptyCurrentLine } from "./breaker-state.ts";
import { narrowLatinSpaces } from "./latin-spaces.ts";
import { justifiedCompressionEligible, lineGapPlan } from "./line-gaps.ts";
import type { MeasuredLine } from "./line-records.ts";
import { availW, isInvisible, minimalLegalTextWidth } from "./line-widths.ts";
import { forcedPlacement, lineHeadRequirement, startLine } from "./line-window.ts";
import { narrowMarks } from "./marks-of-line.ts";
import { narrowMixedSpaces } from "./mixed-spaces.ts";

export interface LineEnd {
  /** Gives a line that is empty before it the height of its font. */
  readonly lineBreak?: BreakSegment;
  /**
   * False when left out. A line that ends with a break is never taken for one part of a line that
   * a float cuts, even if `consumedEnd` is given.
   */
  readonly endsWithBreak?: boolean;
  /** Where the next line goes on, when that isn't the queue's first segment. */
  readonly consumedEnd?: SourceBoundary;
}

/**
 * In points. It stands in when nothing gave the line a height and no font size came with a break.
 */
const EMPTY_LINE_FONT_SIZE = 10;

/**
 * The order matters. Widths are settled before the line is measured, and the finished line is
 * stored before the pen moves down, because that step reads it back. Only then is the line emptied
 * and the next one opened.
 */
export function flush(breaker: Breaker, end: LineEnd = {}): void {
  const { request, state } = breaker;
  const { endsWithBreak = false, consumedEnd } = end;
  if (!endsWithBreak && consumedEnd) leaveGapWithoutContent(breaker);
  // Tabs take the room that the text behind them leaves, so the spaces are narrowed before the
  // tabs are settled.
  const gaps = settleSpaces(breaker);
  settleBidiTabs(breaker);
  const { metricProbe: probe } = end.lineBreak ?? {};
  // This has to come before the measures, which read `running`. If the line has items, the probe
  // is passed over, but the font size of the break still counts as a least height.
  if (probe && state.currentLine.length === 0)
    raiseLine(state.running, probe, textSegmentBox(breaker, probe));
  const hasMarginTab = state.currentLine.some((it) => it.kind === "tab" && it.marginAllocation);
  // The stored line keeps the very array that was built; `emptyCurrentLine` puts a new one in its
  // place and doesn't clear the old. The measures are taken before the push, so `state.lines`
  // still lacks this line while they look for its other parts.
  state.lines.push({
    segments: state.currentLine,
    ...lineMeasures(breaker, end.lineBreak?.fontSize),
    ...gaps,
    xOffset: state.lineXOffset,
    availWidth: state.lineMaxWidth,
    marginExtension: hasMarginTab ? state.lineMarginExtension : undefined,
    physicalLineIndex: state.physicalLineIndex,
    topY: request.wrap && state.currentLineTopY,
    wrapAffected: state.lineWrapAffected || undefined,
    endsWithBreak,
    consumedEnd: consumedEnd ?? state.queue.peek()?.src ?? paragraphEnd(breaker, endsWithBreak),
    numberingFirstLine: state.isFirst ? state.numberingFirstLine : undefined,
  });

  // This reads `isFirst` and the offsets of the line that has just ended, so it must run before
  // they change.
  if (request.wrap) advanceAmongFloats(breaker, !endsWithBreak && consumedEnd !== undefined);
  emptyCurrentLine(state);
  state.isFirst = false;
  // Only below the floats there is room for a whole line.
  const clearPt = end.lineBreak?.clearsObjects ? request.maxWidth : 0;
  // The wider demand wins: a break that clears objects asks for the full width, and otherwise only
  // what has to stand first on the line counts.
  startLine(breaker, Math.max(clearPt, lineHeadRequirement(breaker, consumedEnd)));
}

/** Spaces give up what the line's last word was taken in for. */
function settleSpaces(
  breaker: Breaker,
): Pick<MeasuredLine, "gapPlan" | "justifiedCompressionPt"> | undefined {
  const { request, state } = breaker;
  if (state.narrowsSpaces === "latin") narrowLatinSpaces(breaker);
  else if (state.narrowsSpaces === "mixed") narrowMixedSpaces(breaker);
  narrowMarks(breaker);
  const { justifiedCompressionPt: admittedPt } = state;
  // A request that allows compression only to take in more text gets no gap plan for a line that
  // took in nothing. Without that restriction the line goes on to the next test.
  const isKept = admittedPt > 0 || !request.justifiedCompression?.admissionOnly;
  if (!isKept || !justifiedCompressionEligible(breaker)) return undefined;
  const gapPlan = lineGapPlan(breaker);
  // Gaps give up no more than the line is too long by. With 6 points admitted, 204 points of text
  // in a room of 200 give up 4; text that fits gives up 0.
  const overflowPt = Math.max(0, gapPlan.visibleWidthPt - availW(breaker));
  return { gapPlan, justifiedCompressionPt: Math.min(admittedPt, overflowPt) };
}

/**
 * The boundary lies one past the last segment. `trailingEmptyLine` is added only when a break ends
 * the paragraph's last text, so that an empty line is still to come.
 */
function paragraphEnd({ request }: Breaker, trailingEmptyLine: boolean): SourceBoundary {
  const end = { segIndex: request.segments.length, charOffset: 0 };
  return trailingEmptyLine ? { ...end, trailingEmptyLine } : end;
}

/** No gap beside a float is filled with nothing that can be seen, only to be left. */
function leaveGapWithoutContent(breaker: Breaker): void {
  const { currentLine, inHand } = breaker.state;
  // The test for length is needed because `every` is true for an empty list. The segment in hand
  // has already left the queue, so it has to be looked at here.
  if (currentLine.length === 0 || !inHand || !currentLine.every(isInvisible)) return;
  const width = leastWidth(breaker, inHand);
  if (width > 0) forcedPlacement(breaker, width);
}

/**
 * A picture can't be divided and needs its whole width, while text needs only its smallest
 * permitted part. For kinds that yield 0 the caller leaves the line where it is.
 */
function leastWidth(breaker: Breaker, segment: MeasuredSegment): number {
  switch (segment.kind) {
    case "text":
      return minimalLegalTextWidth(breaker, segment);
    case "picture":
      return segment.widthPt;
    case "math":
      return segment.measuredWidth;
    default:
      return 0;
  }
}

function advanceAmongFloats({ request, state, probes }: Breaker, isFragment: boolean): void {
  const line = state.lines.at(-1)!;
  if (isFragment) {
    const left = request.wrap!.paraX + state.lineXOffset;
    // Only a hanging indent moves the left edge, and only on the paragraph's first line. With the
    // paragraph at 72 and an indent of -18 the part begins at 54; its right edge is reckoned
    // without the hang.
    const hang = state.isFirst ? Math.min(0, state.firstIndentOverride ?? request.firstIndent) : 0;
    const right = left + state.lineMaxWidth;
    // The cursor keeps the top of the line that was cut, so it is set before `currentLineTopY`
    // moves on.
    state.fragmentCursor = { topY: state.currentLineTopY, left: left + hang, right };
  }
  // A height that an earlier pass found for this physical line goes before one worked out from the
  // line just stored.
  state.currentLineTopY += probes?.heights[state.physicalLineIndex] ?? request.wrap!.lineBoxH(line);
}

type LineMeasures = LineBoxFacts &
  Pick<MeasuredLine, "height" | "visibleAscent" | "visibleDescent" | "visibleIntendedSingle">;

/**
 * Turns the running maxima into the line's box. The list number can raise the ascent first, then
 * an object's least height; the descent stays that of the core.
 */
function lineMeasures({ state }: Breaker, fontSize: number | undefined): LineMeasures {
  const { running } = state;
  const items = physicalLineItems(state.lines, state.physicalLineIndex, state.currentLine);
  const positionPt = commonPosition(items);
  // A whole vertical line that is raised stands where any other does.
  const shift = positionPt !== 0 && items.some(isRaisedVertically) ? positionPt : 0;
  const height =
    fontSize === undefined
      ? running.lineHeight || EMPTY_LINE_FONT_SIZE
      : Math.max(running.lineHeight, fontSize);
  const core = coreBox(running, height, shift);
  const withMarker = Math.max(core.ascent, running.lineMarkerAscent);
  // What an object's least height still lacks is added above the baseline. With a minimum of 30,
  // an ascent of 12 and a descent of 4, the raise is 14 and the ascent becomes 26.
  const raise = Math.max(0, running.lineObjectBaselineMinimum - withMarker - core.descent);
  const ascent = withMarker + raise;
  const { descent } = core;
  // The visible measures aren't shifted, so a shifted line shows its whole box instead.
  const showsOwnBox = running.lineHasVisibleMetrics && shift === 0;
  const textSingle = running.lineIntendedSingle;
  return {
    height: Math.max(height, running.lineMarkerHeight),
    ascent,
    descent,
    visibleAscent: showsOwnBox
      ? Math.max(running.lineVisibleAscent, running.lineMarkerAscent) + raise
      : ascent,
    visibleDescent: showsOwnBox ? running.lineVisibleDescent : descent,
    visibleIntendedSingle: running.lineHasVisibleMetrics
      ? running.lineVisibleIntendedSingle
      : textSingle,
    intendedSingle: Math.max(textSingle, running.lineObjectAdvanceMinimum),
    gridCountSingle: Math.max(
      running.lineGridCountSingle || gridSingle(running, height, core.ascent + descent),
      running.lineMarkerAscent,
    ),
    latinGridCountSingle: running.lineLatinGridCountSingle,
    inlinePictureTextSingle: inlinePictureTextSingle(running, core.ascent + descent),
    uniformPositionAuto:
      positionPt === 0
        ? undefined
        : uniformPosition(items, positionPt, shift, ascent + descent, textSingle),
    hasRuby: running.lineHasRuby,
    eastAsian: running.lineEastAsian,
  };
}

function coreBox(running: RunningLine, height: number, shift: number) {
  const { lineAscent, lineDescent, lineSignedAscent, lineSignedDescent } = running;
  // Nothing on the line has an extent of its own, so the height is divided by the default ratios.
  if (lineAscent <= 0 && lineDescent <= 0) {
    return { ascent: height * DEFAULT_ASCENT_RATIO, descent: height * DEFAULT_DESCENT_RATIO };
  }
  if (shift === 0) return { ascent: lineAscent, descent: lineDescent };
  // The signed members are needed here, as the others have lost what lies beyond the baseline. For
  // a shift of 3, an ascent of 12 becomes 9 and a descent of 1 becomes 4. A descent of -1 gives 3,
  // since it never falls below the shift.
  return {
    ascent: Math.max(0, lineSignedAscent - shift),
    descent: Math.max(0, lineSignedDescent + shift, shift),
  };
}

function gridSingle(running: RunningLine, height: number, core: number): number {
  if (!running.lineEastAsian) return core;
  return running.lineIntendedSingle || height * EAST_ASIAN_SINGLE_LINE_FACTOR;
}

/**
 * The order decides: a picture goes before a formula, and a formula before a list number. A
 * formula counts only if the core is higher than both it and the text: text of 14 and a formula of
 * 11 in a core of 30 give 14. The result is 0 when no case applies.
 */
function inlinePictureTextSingle(running: RunningLine, core: number): number {
  const { lineIntendedSingle, linePictureMarkSingle, lineFormulaSize } = running;
  if (running.lineHasInlinePicture) return Math.max(lineIntendedSingle, linePictureMarkSingle);
  const besideFormula = Math.max(lineIntendedSingle, lineFormulaSize);
  if (lineFormulaSize > 0 && core > besideFormula) return besideFormula;
  return running.lineMarkerAscent > 0 ? Math.max(lineIntendedSingle, core) : 0;
}

/** The line's own items, and those that stand on the other side of a float. */
function physicalLineItems(
  lines: readonly MeasuredLine[],
  physicalLineIndex: number,
  currentLine: readonly MeasuredSegment[],
): readonly MeasuredSegment[] {
  // Earlier parts are put in front, which keeps the logical order. Before the first line the index
  // finds nothing, and the loop ends.
  let items = currentLine;
  for (let at = lines.length - 1; lines[at]?.physicalLineIndex === physicalLineIndex; at--) {
    items = [...lines[at]!.segments, ...items];
  }
  return items;
}

/** The whole line is raised by so much. The answer is 0 when its items disagree. */
export function commonPosition(items: readonly MeasuredSegment[]): number {
  // Undefined means that no item has been seen yet, as 0 is a position like others. Tabs have no
  // say: 3, tab, 3 gives 3, but 3 beside a picture gives 0, because a picture counts as unraised.
  let common: number | undefined;
  for (const item of items) {
    if (item.kind === "tab") continue;
    const position = ownPosition(item);
    common ??= position;
    if (common !== position) return 0;
  }
  return common ?? 0;
}

function ownPosition(item: MeasuredSegment): number {
  return item.kind === "text" && item.style.positionExtendsLineBox ? item.style.position : 0;
}

function isRaisedVertically(item: MeasuredSegment): boolean {
  return item.kind === "text" && standsVertically(item) && ownPosition(item) !== 0;
}

function uniformPosition(
  items: readonly MeasuredSegment[],
  positionPt: number,
  shift: number,
  box: number,
  single: number,
): UniformPosition | undefined {
  // The shift has already been taken out of the box, so what the box has beyond the single line is
  // reported as the position: a box of 17 over a single of 14 gives 3. Without such an excess
  // there is nothing to report.
  if (shift !== 0) {
    if (single <= 0 || box <= single) return undefined;
    return { normalSinglePt: single, positionPt: box - single, designDescentPt: 0 };
  }
  const texts = items.filter((item) => item.kind !== "tab");
  const [first] = texts;
  if (first?.kind !== "text" || standsVertically(first)) return undefined;
  const { designDescentRatio, verticalMetric } = first.face;
  // A ratio of 0 is a valid answer of the font; only a missing one ends the search.
  if (designDescentRatio === undefined || !verticalMetric) return undefined;
  // One picture, formula or differently set text is enough to give up the uniform position.
  if (!texts.every((item) => item.kind === "text" && isSetLike(first, item))) return undefined;
  // The position's size is taken off the box, whichever way the text moves, but never below the
  // fonts' single line: a box of 20 at -3 gives 17, or 18 if the single is 18.
  return {
    normalSinglePt: Math.max(box - Math.abs(positionPt), single),
    positionPt,
    designDescentPt: designDescentRatio * first.style.fontSize,
  };
}

function isSetLike(first: TextSegment, item: TextSegment): boolean {
  // The first text is also compared with itself, so these exclusions hold for it too.
  if (item.text === "" || item.metricOnly || item.rubyGroup || item.style.vertAlign) return false;
  const [style, face] = [item.style, item.face];
  return (
    style.bold === first.style.bold &&
    style.italic === first.style.italic &&
    style.fontSize === first.style.fontSize &&
    face.fontFamily === first.face.fontFamily &&
    face.designDescentRatio === first.face.designDescentRatio &&
    face.verticalMetric === first.face.verticalMetric &&
    sameFontRoute(face.fontRoute, first.face.fontRoute)
  );
}
