// Puts an item at the end of the line that is being built, and adds what it asks of the
// line's height to what the others asked.

import type { Breaker, ItemBox, RunningLine } from "./breaker-records.ts";
import {
  defaultAscentRatio,
  defaultDescentRatio,
  eastAsianSingleLineFactor,
} from "./line-box-defaults.ts";
import { effectiveFontSize, isCondensed, segmentAdvance } from "./segment-advance.ts";
import type { MeasuredSegment, PictureSegment, TextSegment } from "./segment-records.ts";
import { hasEastAsianCharacter } from "./text-classes.ts";

export interface TextSegmentBox extends ItemBox {
  readonly width: number;
}

/** On the line as it stands: behind text, some text keeps a distance. */
export function textSegmentBox(breaker: Breaker, segment: TextSegment): TextSegmentBox {
  const { measurer } = breaker;
  // A seam left from an earlier placement must go, since `settledAdvance` would subtract it from
  // an advance that was measured afresh.
  segment.leadingWordBoundaryPt = undefined;
  const { advancePt, ascentPt, descentPt } = measurer.measureSegment(segment);
  const { characterGrid } = breaker.request;
  const own = isCondensed(segment, characterGrid)
    ? measurer.advance(segment)
    : segmentAdvance(segment, 0, segment.text.length, advancePt, characterGrid);
  const width = own + autoSpaceLeading(segment);
  const { style, face } = segment;
  // Without `vertAlign` the authored size counts for the height, even if the text is set at
  // another one. The measured ascent and descent then don't belong to that size, and the default
  // ratios take their place.
  const size = style.vertAlign ? effectiveFontSize(segment) : style.fontSize;
  const isOwnSize = size === effectiveFontSize(segment);
  const { designAscentRatio, designDescentRatio, verticalMetric } = face;
  let ascent = isOwnSize ? ascentPt : size * defaultAscentRatio;
  let descent = isOwnSize ? descentPt : size * defaultDescentRatio;
  if (verticalMetric && designAscentRatio !== undefined && designDescentRatio !== undefined) {
    ascent = designAscentRatio * size;
    descent = designDescentRatio * size;
  }
  // Moved text extends the line on one side only: a position of 3 adds 3 to the ascent, and -3
  // adds 3 to the descent.
  if (style.positionExtendsLineBox) {
    ascent += Math.max(0, style.position);
    descent += Math.max(0, -style.position);
  }
  return { width, height: style.fontSize, ascent, descent };
}

/** The distance from East Asian text before it, as it applies on the line. */
export function autoSpaceLeading({ autoSpaceBeforePt = 0, autoSpaceLeadingPt }: TextSegment) {
  // Until a line has settled the distance, the full one is assumed. A settled 0 is kept, as only
  // undefined falls back.
  return autoSpaceBeforePt === 0 ? 0 : (autoSpaceLeadingPt ?? autoSpaceBeforePt);
}

/**
 * For text, `advance` has to include what `autoSpaceLeading` returns for the item, as the width
 * from `textSegmentBox` does; it is taken out again before the final distance is added.
 */
export function addToLine(
  breaker: Breaker,
  item: MeasuredSegment,
  advance: number,
  box: ItemBox,
): void {
  const { state } = breaker;
  // This must come before the push, because the last item of the line is taken for the one before
  // this text.
  const width = item.kind === "text" ? settledAdvance(breaker, item, advance) : advance;
  item.measuredWidth = width;
  state.currentLine.push(item);
  state.currentBoxes.push(box);
  state.currentWidth += width;
  raiseLine(state.running, item, box);
}

/** Whatever stands before the text by now decides about its distance and kerning. */
function settledAdvance({ state, measurer }: Breaker, item: TextSegment, advance: number): number {
  const previous = state.currentLine.at(-1);
  let width = advance;
  // With an advance of 32 that includes a distance of 2, text behind a tab or at the start of the
  // line gets 30, and behind other text it stays at 32.
  if (item.autoSpaceBeforePt) {
    width -= autoSpaceLeading(item);
    item.autoSpaceLeadingPt =
      previous?.kind === "text" ? (item.autoSpaceLeadingPt ?? item.autoSpaceBeforePt) : 0;
    width += item.autoSpaceLeadingPt;
  }
  const seam = previous?.kind === "text" ? measurer.seamAdvance(previous, item) : 0;
  // The old seam goes out as the new one comes in, so an item that is added again with its settled
  // width does not count it twice.
  width += seam - (item.leadingWordBoundaryPt ?? 0);
  item.leadingWordBoundaryPt = seam || undefined;
  return width;
}

/**
 * Figures only ever rise here, so taking an item off the line needs its earlier `running` values
 * back from elsewhere.
 */
function raiseLine(
  running: RunningLine,
  item: MeasuredSegment,
  { height, ascent, descent }: ItemBox,
): void {
  running.lineHeight = Math.max(running.lineHeight, height);
  running.lineAscent = Math.max(running.lineAscent, ascent);
  running.lineDescent = Math.max(running.lineDescent, descent);
  running.lineSignedAscent = Math.max(running.lineSignedAscent, ascent);
  running.lineSignedDescent = Math.max(running.lineSignedDescent, descent);
  // Text that is `metricOnly` raises the line but leaves the visible figures alone.
  if (item.kind !== "text" || !item.metricOnly) {
    running.lineHasVisibleMetrics = true;
    running.lineVisibleAscent = Math.max(running.lineVisibleAscent, ascent);
    running.lineVisibleDescent = Math.max(running.lineVisibleDescent, descent);
  }
  if (item.kind === "text") {
    raiseSingle(running, item);
  } else if (item.kind !== "tab") {
    // Objects count with their whole box, while tabs add nothing to this figure.
    running.lineGridCountSingle = Math.max(running.lineGridCountSingle, ascent + descent);
    if (item.kind === "picture" && !item.anchor) raisePicture(running, item);
  }
}

function raisePicture(running: RunningLine, picture: PictureSegment): void {
  const { paragraphMarkSinglePt = 0 } = picture;
  const { objectRunBaselineMinimumPt = 0, objectRunAdvanceMinimumPt = 0 } = picture;
  running.lineHasInlinePicture = true;
  running.linePictureMarkSingle = Math.max(running.linePictureMarkSingle, paragraphMarkSinglePt);
  running.lineObjectBaselineMinimum = Math.max(
    running.lineObjectBaselineMinimum,
    objectRunBaselineMinimumPt,
  );
  running.lineObjectAdvanceMinimum = Math.max(
    running.lineObjectAdvanceMinimum,
    objectRunAdvanceMinimumPt,
  );
}

/** The single line that the text's font asks for. */
function raiseSingle(running: RunningLine, item: TextSegment): void {
  const { face, style, rubyGroup, metricOnly } = item;
  // The same choice of size as in `textSegmentBox`; the two have to agree, or the ascent and the
  // single line would describe different sizes.
  const size = style.vertAlign ? effectiveFontSize(item) : style.fontSize;
  const isEastAsian = item.metricEastAsian || hasEastAsianCharacter(item.text);
  if (rubyGroup) running.lineHasRuby = true;
  if (isEastAsian) running.lineEastAsian = true;

  // Text with ruby marks the line as East Asian above, yet takes the ordinary ratios and leaves
  // the grid count alone.
  const usesEastAsianSingle = isEastAsian && !rubyGroup;
  const own = usesEastAsianSingle ? face.eastAsianLineHeightRatio : face.lineHeightRatio;
  const floor = usesEastAsianSingle
    ? face.eaFloorEastAsianLineHeightRatio
    : face.eaFloorLineHeightRatio;
  const hasFloor = style.textBoxLineFloor || item.metricEastAsian;
  // At size 10, a ratio of 1.2 and a floor of 1.3 give 13 where the floor applies, and 12 where it
  // does not. A missing East Asian ratio falls back to the ordinary one, then to 0.
  const single =
    rubyGroup && style.textBoxLineFloor
      ? 0
      : size * Math.max(own ?? face.lineHeightRatio ?? 0, hasFloor ? (floor ?? 0) : 0);
  // The probed ratio can still raise a single line of 0, as ruby in a text box has.
  const intended = Math.max(single, size * (face.probedLineHeightRatio ?? 0));
  running.lineIntendedSingle = Math.max(running.lineIntendedSingle, intended);
  if (!metricOnly) {
    running.lineVisibleIntendedSingle = Math.max(running.lineVisibleIntendedSingle, intended);
  }
  if (usesEastAsianSingle) {
    // A single line of 0 means that the face has no usable ratio, so the general factor steps in.
    // The probed ratio does not reach this count.
    const count = single || size * eastAsianSingleLineFactor;
    running.lineGridCountSingle = Math.max(running.lineGridCountSingle, count);
  }
}
