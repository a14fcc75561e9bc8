// How much fits on the line that is being built, and how little a text can be cut to.

import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { kinsokuBreakAdjust } from "@orvane/core/text/kinsoku";
import type { LineWindow } from "../floats/float-records.ts";
import { autoSpaceLeading } from "../segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import { firstCharacterEnd, isNoBreakOffset } from "../segments/slice-segment.ts";
import { breakableEastAsianText } from "../shaping/text-classes.ts";
import type { Breaker } from "./breaker-records.ts";

const TOLERANCE = 1e-9;

type Window = Pick<LineWindow, "xOffsetPt" | "maximumWidthPt">;

/** The indent of the line, which only the first one has. */
export function currentFirstIndent({ request, state }: Breaker): number {
  return state.isFirst ? (state.firstIndentOverride ?? request.firstIndent) : 0;
}

/** Whether a float leaves the line less than the paragraph's width. */
export function isNarrowed({ request, state }: Breaker): boolean {
  return state.lineXOffset !== 0 || state.lineMaxWidth !== request.maxWidth;
}

/** What the line can hold, less the room that Arabic words keep for their strokes. */
export function availW(breaker: Breaker): number {
  if (breaker.request.widthPolicy !== "bounded") return Infinity;
  return lineWidthAt(breaker, availableLineWidth(breaker));
}

export function availableLineWidth(breaker: Breaker): number {
  if (breaker.request.widthPolicy !== "bounded") return Infinity;
  return breaker.state.lineMaxWidth - currentFirstIndent(breaker);
}

/** A width in the window of the current line, or in another one. */
export function lineWidthAt(
  { request, state }: Breaker,
  width: number,
  window: Window = { xOffsetPt: state.lineXOffset, maximumWidthPt: state.lineMaxWidth },
): number {
  const { lineFit, maxWidth, marginRight, tabOrigin, baseRtl } = request;
  if (!lineFit) return width;
  const fitted = width * lineFit.fraction;
  if (lineFit.reserveShare === 0) return fitted;
  const { xOffsetPt, maximumWidthPt } = window;
  const end = xOffsetPt + maximumWidthPt;
  const isCutShort = baseRtl ? xOffsetPt > TOLERANCE : end < maxWidth - TOLERANCE;
  const farIndent = isCutShort ? 0 : baseRtl ? tabOrigin + xOffsetPt : marginRight - end;
  return fitted - lineFit.reserveShare * Math.max(0, maximumWidthPt + farIndent);
}

export function hasActiveLineFit({ request: { lineFit } }: Breaker): boolean {
  return lineFit !== undefined && (lineFit.fraction !== 1 || lineFit.reserveShare !== 0);
}

export function fitsMeasuredWidth(breaker: Breaker, width: number, available: number): boolean {
  if (width <= available + TOLERANCE) return true;
  if (breaker.request.widthPolicy !== "bounded" || hasActiveLineFit(breaker)) return false;
  return width + currentFirstIndent(breaker) <= breaker.state.lineMaxWidth;
}

/** Whether there is that much room behind what stands on the line. */
export function fitsLine(breaker: Breaker, width: number): boolean {
  return fitsMeasuredWidth(breaker, breaker.state.currentWidth + width, availW(breaker));
}

/** Whether spaces at the end of a line count as if they were seen. */
export function rtlWithoutVisiblePrefix({ request }: Breaker): boolean {
  return request.baseRtl && !request.lineFit?.rtlVisiblePrefix;
}

/** The width of the shortest head of the text that a line may end with. */
export function minimalLegalTextWidth(breaker: Breaker, segment: TextSegment): number {
  const { text } = segment;
  const end = shortestLegalHead(breaker, segment);
  const seen = rtlWithoutVisiblePrefix(breaker) ? end : visibleLength(text.slice(0, end));
  return breaker.measurer.advance(segment, 0, seen);
}

function shortestLegalHead({ request: { kinsoku } }: Breaker, segment: TextSegment): number {
  const { text, seaBreaks, explicitBreaks } = segment;
  if (segment.fitText || segment.rubyGroup || segment.style.tateChuYoko) return text.length;
  const isFree = (offset: number) => !isNoBreakOffset(segment, offset);
  if (segment.hardJoinPrev) return firstCharacterEnd(segment);
  if (seaBreaks) return seaBreaks[0] ?? text.length;
  if (breakableEastAsianText(text)) {
    const characters = Array.from(text);
    const boundaries = new Set(graphemeClusterOffsets(text));
    for (let count = 1, offset = 0; count < characters.length; count++) {
      offset += characters[count - 1]!.length;
      const isLegal = kinsokuBreakAdjust(characters, count, kinsoku, 0) === count;
      if (isLegal && boundaries.has(offset) && isFree(offset)) return offset;
    }
    return text.length;
  }
  return explicitBreaks?.find(isFree) ?? text.length;
}

/** Nothing that anybody sees in the line: the mark of a font. */
export function isInvisible(segment: MeasuredSegment): boolean {
  return segment.kind === "text" && segment.metricOnly === true;
}

export function endsWithText({ state }: Breaker): boolean {
  return state.currentLine.at(-1)?.kind === "text";
}

/** The spaces that hang at the end of the items. */
export function lineTrailingSpaceWidth(
  { measurer, state }: Breaker,
  items: readonly MeasuredSegment[] = state.currentLine,
): number {
  let width = 0;
  for (let at = items.length - 1; at >= 0; at--) {
    const item = items[at]!;
    if (item.kind !== "text") break;
    if (!item.text) continue;
    if (!item.text.endsWith(" ")) break;
    const visible = visibleLength(item.text);
    width += measurer.advance(item) - (visible > 0 ? measurer.advance(item, 0, visible) : 0);
    if (visible > 0) break;
  }
  return width;
}

/** Blanks at the end don't count. Other white space does. */
export function visibleLength(text: string): number {
  let length = text.length;
  while (length > 0 && text.charCodeAt(length - 1) === 0x20) length--;
  return length;
}

/** What a first part of the segment can fill. */
export function roomBehind(breaker: Breaker, segment: TextSegment): number {
  const leadingPt = (segment.leadingWordBoundaryPt ?? 0) + autoSpaceLeading(segment);
  return availW(breaker) - breaker.state.currentWidth - leadingPt;
}
