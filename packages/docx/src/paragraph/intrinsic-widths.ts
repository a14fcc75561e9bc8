// How narrow and how wide a paragraph can be: its longest word on the one hand, its lines
// when nothing ends them on the other. Tables size their columns by it.

import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { kinsokuBreakAdjust } from "@orvane/core/text/kinsoku";
import { breakParagraphLines } from "../text/breaking/break-paragraph-lines.ts";
import type { SegmentMeasurer } from "../text/lines/breaker-records.ts";
import type { MeasuredLine } from "../text/lines/line-records.ts";
import { visibleLength } from "../text/lines/line-widths.ts";
import { createSegmentMeasurer } from "../text/lines/segment-measurer.ts";
import { tabAlignmentClass } from "../text/lines/tab-stops.ts";
import { autoSpaceLeading, standsInOnePiece } from "../text/segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../text/segments/segment-records.ts";
import { isNoBreakOffset } from "../text/segments/slice-segment.ts";
import { breakableEastAsianText } from "../text/shaping/text-classes.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import { breakRequest, type LinesRequest, segmentsOf } from "./lines-request.ts";
import { withNumberingMarker } from "./numbering-marker.ts";
import type { ParagraphAcquisitionInput } from "./paragraph-acquisition-input.ts";
import type { LayoutEnvironment } from "./paragraph-layout-request.ts";

export interface IntrinsicWidths {
  readonly minWidthPt: number;
  readonly maxWidthPt: number;
}

/** The available width only matters to tabs that lead to its far end. */
export function measureIntrinsicWidths(
  paragraph: ParagraphAcquisitionInput,
  unmarked: ParagraphLineContext,
  environment: LayoutEnvironment,
  availableWidthPt: number,
): IntrinsicWidths {
  const { layoutServices } = environment;
  const context = withNumberingMarker(paragraph, unmarked, environment);
  const placement = {
    startYPt: 0,
    paragraphXPt: 0,
    availableWidthPt,
    neededYPt: Number.MAX_SAFE_INTEGER,
    suppressSpaceBefore: false,
  };
  const request: LinesRequest = { paragraph, context, placement, environment };
  const segments = segmentsOf(request);
  const marker = context.numberingMarkerGeometry;
  if (segments.length === 0 && !marker) return { minWidthPt: 0, maxWidthPt: 0 };

  const lines = breakParagraphLines({
    ...breakRequest(request, segments),
    widthPolicy: "intrinsic",
  });
  const { physicalIndentLeftPt, physicalIndentRightPt, baseRtl, firstIndentPt } = context;
  const [leadingPt, trailingPt] = baseRtl
    ? [physicalIndentRightPt, physicalIndentLeftPt]
    : [physicalIndentLeftPt, physicalIndentRightPt];
  const startOf = (line: number) => leadingPt + (line === 0 ? firstIndentPt : 0);
  const ends = lines.map(({ segments: items, xOffset }, at) => startOf(at) + xOffset + sum(items));
  const measurer = createSegmentMeasurer({
    layoutServices,
    ...(context.grid.characterPitchPt !== undefined && { characterGrid: context.grid }),
  });
  const pieces = new UnbreakablePieces(measurer, context);
  for (const line of lines) pieces.measure(line);
  const tabEnds = lines.map((line, at) => startOf(at) + tabReach(line, measurer));
  const startPt = Math.min(0, leadingPt, startOf(0));
  const minEndPt = Math.max(leadingPt, startOf(0)) + pieces.widestPt;
  return {
    minWidthPt: Math.max(0, ...tabEnds, minEndPt) - startPt + trailingPt,
    maxWidthPt: Math.max(0, ...ends, minEndPt, ...tabEnds) - startPt + trailingPt,
  };
}

/** Blanks behind the text hang over the end of its line. Those without any are a line to write on. */
function sum(items: readonly MeasuredSegment[]): number {
  const isSeen = (item: MeasuredSegment) => item.kind !== "text" || visibleLength(item.text) > 0;
  const hasText = items.some(isSeen);
  const seen = hasText && !isSeen(items.at(-1)!) ? items.slice(0, -1) : items;
  return seen.reduce((width, item) => width + item.measuredWidth, 0);
}

/** A word may go on through several segments, and a segment may hold several pieces. */
class UnbreakablePieces {
  widestPt = 0;
  readonly #measurer: SegmentMeasurer;
  readonly #context: ParagraphLineContext;
  #openPt = 0;

  constructor(measurer: SegmentMeasurer, context: ParagraphLineContext) {
    this.#measurer = measurer;
    this.#context = context;
  }

  measure({ segments }: MeasuredLine): void {
    this.#openPt = 0;
    for (const segment of segments) {
      if (segment.kind === "text") this.#text(segment);
      else if (segment.kind !== "tab") this.#close(segment.measuredWidth);
    }
  }

  #text(segment: TextSegment): void {
    if (!segment.joinPrev) this.#openPt = 0;
    const { text, measuredWidth } = segment;
    // Nothing in it can be wider than what is known already.
    if (this.#openPt + measuredWidth <= this.widestPt) {
      this.#openPt += measuredWidth;
      return;
    }
    let start = 0;
    for (const end of breakOffsets(segment, this.#context)) {
      this.#close(this.#openPt + this.#widthOf(segment, start, end));
      start = end;
    }
    this.#openPt += this.#widthOf(segment, start, text.length);
    this.widestPt = Math.max(this.widestPt, this.#openPt);
  }

  #widthOf(segment: TextSegment, start: number, end: number): number {
    const seen = visibleLength(segment.text.slice(start, end));
    if (start === 0 && seen === segment.text.length) return segment.measuredWidth;
    if (seen === 0) return 0;
    const leadingPt = start === 0 ? autoSpaceLeading(segment) : 0;
    return leadingPt + this.#measurer.advance(segment, start, start + seen);
  }

  #close(widthPt: number): void {
    this.widestPt = Math.max(this.widestPt, widthPt);
    this.#openPt = 0;
  }
}

/** Where a line may end inside the text. */
function breakOffsets(segment: TextSegment, { kinsoku }: ParagraphLineContext): readonly number[] {
  const { text, seaBreaks, explicitBreaks = [], optionalHyphenBreaks = [] } = segment;
  if (segment.fitText || segment.rubyGroup || standsInOnePiece(segment)) return [];
  if (seaBreaks) return seaBreaks;
  if (breakableEastAsianText(text)) {
    const ends = graphemeClusterOffsets(text);
    const characters = [0, ...ends].map((start, at) => text.slice(start, ends[at]));
    return ends.filter(
      (end, at) =>
        kinsokuBreakAdjust(characters, at + 1, kinsoku, 0) === at + 1 &&
        !isNoBreakOffset(segment, end),
    );
  }
  const hyphens = optionalHyphenBreaks.map(({ offset }) => offset);
  return [...explicitBreaks, ...hyphens].sort((one, other) => one - other);
}

/** A tab keeps the distance to its stop, and the word behind it stays with it. */
function tabReach({ segments }: MeasuredLine, measurer: SegmentMeasurer): number {
  const at = segments.findLastIndex(({ kind }) => kind === "tab");
  const tab = segments[at];
  // One that leads to a margin is as long as the line lets it be.
  if (tab?.kind !== "tab" || tab.ptab) return 0;
  if (tabAlignmentClass(tab.resolvedAlignment) !== "leading") return sum(segments);
  const next = segments[at + 1];
  const wordPt = next?.kind === "text" ? measurer.advance(next, 0, visibleLength(next.text)) : 0;
  return sum(segments.slice(0, at + 1)) + wordPt;
}
