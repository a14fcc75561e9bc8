// A text has a width in its font. Here it becomes the room that the text takes on its line:
// scaled, spaced, on the grid, and with what was taken from its punctuation.

import { hasJoinedLetters } from "@orvane/core/text/joined-letters";
import type { LineGrid } from "../runs/text-environment.ts";
import { countPitchScalars } from "../shaping/text-classes.ts";
import type { SegmentStyle, TextSegment } from "./segment-records.ts";

const RAISED_SCALE = 0.65;

/** What decides how large letters are. */
export interface LetterSize extends Pick<TextSegment, "smallCaps"> {
  readonly style: Pick<SegmentStyle, "fontSize" | "vertAlign">;
}

export function effectiveFontSize({ style, smallCaps }: LetterSize): number {
  const size = smallCaps ? smallCapitalSize(style.fontSize) : style.fontSize;
  return style.vertAlign ? size * RAISED_SCALE : size;
}

/** Of the capitals that were small letters. */
function smallCapitalSize(fontSizePt: number): number {
  return Math.max(1, fontSizePt - 2);
}

/** What a grid adds to each character. */
export function gridDelta(segment: TextSegment, grid: LineGrid | undefined): number {
  if (grid?.type !== "linesAndChars" || !grid.charSpacePt) return 0;
  if (segment.style.snapToGrid === false) return 0;
  return grid.charSpacePt * (segment.widthBalanceGridDeltaFactor ?? 1);
}

/** Whether characters are pushed into each other. Joined letters move as a whole. */
export function isCondensed(segment: TextSegment, grid: LineGrid | undefined): boolean {
  const isWhole = segment.fitText !== undefined || standsInOnePiece(segment);
  if (isWhole || hasJoinedLetters(segment.text)) return false;
  const delta = gridDelta(segment, grid);
  return delta < 0 || delta + segment.style.charSpacing < 0;
}

/** The width of the part from start to end, which is as wide as given in its font. */
export function segmentAdvance(
  segment: TextSegment,
  start: number,
  end: number,
  rawWidth: number,
  grid: LineGrid | undefined,
): number {
  const { style, fitText } = segment;
  if (end <= start) return 0;
  if (fitText) return fittedAdvance(segment, start, end, rawWidth * style.charScale);
  if (style.tateChuYoko) return style.fontSize;
  const delta = gridDelta(segment, grid);
  let width = rawWidth * style.charScale;
  if (delta !== 0 || style.charSpacing !== 0) {
    const { scalars, pitchBearing } = countPitchScalars(segment.text.slice(start, end));
    width += scalars * delta + pitchBearing * style.charSpacing;
  }
  return width + adjustments(segment, start, end, style);
}

function fittedAdvance(
  { text, fitText }: TextSegment,
  start: number,
  end: number,
  width: number,
): number {
  const { perGapPt, glyphScale, trailingPadPt, isEnd } = fitText!;
  const endsRegion = isEnd && end === text.length;
  const gaps = countPitchScalars(text.slice(start, end)).scalars - (endsRegion ? 1 : 0);
  return width * glyphScale + gaps * perGapPt + (endsRegion ? trailingPadPt : 0);
}

function adjustments(
  { text, punctuationCompressions, punctuationShare = 0, spaceAdjustmentPt }: TextSegment,
  start: number,
  end: number,
  { charScale }: SegmentStyle,
): number {
  let sum = 0;
  for (const { end: at, adjustmentPt, isSettled } of punctuationCompressions ?? []) {
    if (at > start && at <= end) sum += adjustmentPt * (isSettled ? 1 : punctuationShare);
  }
  if (spaceAdjustmentPt) {
    for (let at = start; at < end; at++) {
      if (text.charCodeAt(at) === 0x20) sum += spaceAdjustmentPt * charScale;
    }
  }
  return sum;
}

/** Side by side in a vertical line, or in two small ones: such text has no gaps inside. */
export function standsInOnePiece({ style }: Pick<TextSegment, "style">): boolean {
  return Boolean(style.tateChuYoko || style.combined);
}

export function standsVertically({ style }: Pick<TextSegment, "style">): boolean {
  return Boolean(style.verticalRun || style.tateChuYoko || style.verticalFrameRun === "upright");
}

/** The distance from East Asian text before it, as it applies on the line. */
export function autoSpaceLeading({ autoSpaceBeforePt = 0, autoSpaceLeadingPt }: TextSegment) {
  return autoSpaceBeforePt === 0 ? 0 : (autoSpaceLeadingPt ?? autoSpaceBeforePt);
}
