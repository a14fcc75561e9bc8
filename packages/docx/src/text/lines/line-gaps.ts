// Where a line can be squeezed or stretched: at the spaces between its words, at the
// distance that East Asian text keeps from other text, and, for stretching, between
// East Asian characters. Spaces at the line's end hang beyond it and are no gaps.

import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import {
  collectJustificationGaps,
  type GapSegment,
  type JustificationGap,
} from "@orvane/core/text/justification-gaps";
import { isBreakAnywhereCharacter } from "@orvane/core/text/wide-letters";
import { autoSpaceLeading, standsInOnePiece } from "../segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import { hasEastAsianCharacter, isFreeCharacter } from "../shaping/text-classes.ts";
import type { Breaker } from "./breaker-records.ts";
import { hasCharacterGrid } from "./character-grid.ts";
import type { LineGapModel, LineGapPlan } from "./line-records.ts";

export function justifiedCompressionEligible({ request }: Breaker): boolean {
  const { justifiedCompression, baseRtl, widthPolicy, characterGrid } = request;
  const isFree = !baseRtl && widthPolicy === "bounded" && !hasCharacterGrid(characterGrid);
  return justifiedCompression !== undefined && isFree;
}

/** An item that stands on the line, or is about to. */
export interface GapItem {
  readonly segment: MeasuredSegment;
  readonly widthPt: number;
}

export function lineGapPlan(breaker: Breaker): LineGapPlan {
  const segments = breaker.state.currentLine;
  const model = lineGapModel(breaker, lineItems(breaker));
  // A line without East Asian text is stretched where it is squeezed.
  const isEastAsian = segments.some(
    (segment) => segment.kind === "text" && hasEastAsianCharacter(segment.text),
  );
  return { ...model, expansionGaps: isEastAsian ? expansionGaps(segments) : model.gaps };
}

export function lineItems({ state }: Breaker): readonly GapItem[] {
  return state.currentLine.map((segment) => ({ segment, widthPt: segment.measuredWidth }));
}

export function lineGapModel(
  breaker: Breaker,
  items: readonly GapItem[],
  collect = true,
): LineGapModel {
  const texts = items.map(({ segment }) => gapText(segment));
  const spaces = spaceWidths(breaker, items);
  const end = hangingEnd(breaker, items, texts, spaces);
  const { gaps, state } = collectJustificationGaps(
    texts.slice(0, end.index + 1).map((text, index) => ({
      text: index === end.index ? text?.slice(0, end.offset) : text,
    })),
    {
      collect,
      atomicSpaceGaps: true,
      textCellSpaceGaps: true,
      lastDrawnSi: items.length,
      isWhitespace: (codePoint) => codePoint === 0x20,
      isGapChar: () => false,
      gapWidth: (index) => spaces[index]!,
      leadingGapWidth: (index) => leadingGap(items[index]!.segment),
    },
  );
  const naturalWidthPt = items.reduce((sum, { widthPt }) => sum + widthPt, 0);
  return {
    gaps,
    naturalGapSum: state.naturalGapSum,
    visibleWidthPt: naturalWidthPt - end.hangingPt,
    lineEndSeparatorPt: end.hangingPt,
  };
}

/** Empty where nothing is seen; undefined for what is one piece, whatever it holds. */
function gapText(segment: MeasuredSegment): string | undefined {
  if (segment.kind !== "text" || segment.rubyGroup || segment.fitText) return undefined;
  if (standsInOnePiece(segment)) return undefined;
  return segment.metricOnly ? "" : segment.text;
}

function leadingGap(segment: MeasuredSegment): number {
  return segment.kind === "text" ? autoSpaceLeading(segment) : 0;
}

/**
 * The width of one space for each item, or 0 where there is none. Words of one run have the
 * same.
 */
function spaceWidths({ measurer }: Breaker, items: readonly GapItem[]): readonly number[] {
  let last: { readonly segment: TextSegment; readonly width: number } | undefined;
  return items.map(({ segment }) => {
    const at = gapText(segment)?.indexOf(" ") ?? -1;
    if (segment.kind !== "text" || at < 0) return 0;
    const isKnown =
      last?.segment.style === segment.style &&
      last.segment.face === segment.face &&
      last.segment.spaceAdjustmentPt === segment.spaceAdjustmentPt;
    if (!last || !isKnown) last = { segment, width: measurer.advance(segment, at, at + 1) };
    return last.width;
  });
}

interface HangingEnd {
  /** The item that is seen last, and how much of its text. */
  readonly index: number;
  readonly offset: number;
  readonly hangingPt: number;
}

function hangingEnd(
  { request, measurer }: Breaker,
  items: readonly GapItem[],
  texts: readonly (string | undefined)[],
  spaces: readonly number[],
): HangingEnd {
  const hangsWide = request.justifiedCompression?.lineEndIdeographicSpaceHangs === true;
  const blankEnd =
    hangsWide && !texts.some((text) => text && hasRtlText(text)) ? /[ \u3000]+$/ : / +$/;
  let hangingPt = 0;
  for (let index = items.length - 1; index >= 0; index--) {
    const text = texts[index];
    const { segment, widthPt } = items[index]!;
    if (text === undefined || segment.kind !== "text") return { index, offset: 0, hangingPt };
    const offset = text.search(blankEnd);
    if (text === "" || offset === 0) {
      hangingPt += text === "" ? 0 : widthPt;
      continue;
    }
    if (offset < 0) return { index, offset: text.length, hangingPt };
    for (let at = offset; at < text.length; at++) {
      hangingPt += text[at] === " " ? spaces[index]! : measurer.advance(segment, at, at + 1);
    }
    return { index, offset, hangingPt };
  }
  return { index: -1, offset: 0, hangingPt };
}

function expansionGaps(segments: readonly MeasuredSegment[]): readonly JustificationGap[] {
  const items = segments.map((segment): GapSegment => {
    const isOnGrid = segment.kind === "text" && segment.snapGrid !== undefined;
    return isOnGrid ? {} : { text: gapText(segment) };
  });
  const options = { lastDrawnSi: items.length, isGapChar: isFreeCharacter };
  const { gaps } = collectJustificationGaps(items, options);
  const isWide = ({ codePoint }: JustificationGap) => codePoint === 0x3000;
  if (!gaps.some(isWide) || items.some(({ text }) => text && hasRtlText(text))) return gaps;
  return gaps.filter((gap) => !isWide(gap) || standsBesideEastAsian(items, gap));
}

/** A wide space between Latin words is a part of the text like any other. */
function standsBesideEastAsian(
  items: readonly GapSegment[],
  { segIndex, cpOffset }: JustificationGap,
): boolean {
  const object = "\ufffc";
  const own = Array.from(items[segIndex]?.text ?? "");
  const textOf = (parts: readonly GapSegment[]) => parts.map(({ text = object }) => text).join("");
  const before = textOf(items.slice(0, segIndex)) + own.slice(0, cpOffset).join("");
  const after = own.slice(cpOffset + 1).join("") + textOf(items.slice(segIndex + 1));
  const neighbours = [/[^ \u3000](?=[ \u3000]*$)/u.exec(before), /[^ \u3000]/u.exec(after)];
  return neighbours.some((match) => match && isBreakAnywhereCharacter(match[0].codePointAt(0)!));
}
