// Puts an item at the end of the line that is being built, and adds what it asks of the
// line's height to what the others asked.

import { EAST_ASIAN_SINGLE_LINE_FACTOR } from "../line-heights/line-box-defaults.ts";
import { roundVerticalLength } from "../line-heights/line-box-height.ts";
import {
  autoSpaceLeading,
  effectiveFontSize,
  isCondensed,
  segmentAdvance,
  standsVertically,
} from "../segments/segment-advance.ts";
import type {
  MeasuredSegment,
  PictureSegment,
  RubyText,
  TextSegment,
} from "../segments/segment-records.ts";
import type { FontBox } from "../shaping/shaping-records.ts";
import { hasEastAsianCharacter } from "../shaping/text-classes.ts";
import type { Breaker, ItemBox, RunningLine } from "./breaker-records.ts";
import { cellPitch, placeInCells } from "./character-grid.ts";

export interface TextSegmentBox extends ItemBox {
  readonly width: number;
}

/** The segment is measured for the line as it stands: behind text, some text keeps a distance. */
export function textSegmentBox(breaker: Breaker, segment: TextSegment): TextSegmentBox {
  const { measurer, request } = breaker;
  const { characterGrid } = request;
  // These fields may still hold values from an earlier line, so they are cleared before the
  // segment is measured again.
  segment.leadingWordBoundaryPt = undefined;
  segment.punctuationShare = undefined;
  const shaped = measurer.measureSegment(segment);
  const { rubyGroup, style } = segment;
  // Vertical, combined and condensed text, like ruby groups, takes its natural advance from the
  // measurer and not the one `segmentAdvance` works out.
  const isOwnWidth = style.verticalRun || style.combined || isCondensed(segment, characterGrid);
  const own =
    !rubyGroup && !isOwnWidth
      ? segmentAdvance(segment, 0, segment.text.length, shaped.advancePt, characterGrid)
      : measurer.naturalAdvance(segment);
  const box = underGuide(segment, raisedBox(segment, fontBox(breaker, segment, shaped)));
  const { ascent, descent } = box;
  // The width already includes the autospace in front. `addToLine` takes it out again once the
  // segment's real neighbour is known.
  return { width: own + autoSpaceLeading(segment), height: style.fontSize, ascent, descent };
}

type Box = Pick<ItemBox, "ascent" | "descent">;

/** Small capitals make lines as high as large ones. */
function boxFontSize(segment: TextSegment): number {
  return segment.style.vertAlign ? effectiveFontSize(segment) : segment.style.fontSize;
}

function hasAuthoredRaise({ hpsRaisePt }: RubyText): boolean {
  // A raise of 0 counts as authored, which a test for truth would miss.
  return typeof hpsRaisePt === "number";
}

function fontBox({ request }: Breaker, segment: TextSegment, shaped: FontBox): Box {
  const { face, style, textShapeRequest, metricProbeText } = segment;
  const size = boxFontSize(segment);
  const { designAscentRatio, designDescentRatio, verticalMetric } = face;
  // Moved text, and text under a guide without an authored raise, skips the face's design ratios
  // and uses shaped measures.
  const isMoved = style.position !== 0 && style.verticalFrameRun !== "rotated";
  const isMeasured = isMoved || (segment.ruby && !hasAuthoredRaise(segment.ruby));
  const hasDesign = designAscentRatio !== undefined && designDescentRatio !== undefined;
  if (verticalMetric && hasDesign && !isMeasured) {
    return { ascent: designAscentRatio * size, descent: designDescentRatio * size };
  }
  // The shaped result can be reused only if it was made from the same text at the same size; small
  // capitals or a probe text need another shaping.
  const hasOwnSize = metricProbeText === undefined && size === effectiveFontSize(segment);
  const { ascentPt, descentPt } = hasOwnSize
    ? shaped
    : request.layoutServices.text.shape({
        ...textShapeRequest,
        text: metricProbeText ?? textShapeRequest.text,
        fontSizePt: size,
      });
  return { ascent: ascentPt, descent: descentPt };
}

/** Vertical lines have as much on one side of their middle as on the other. */
function raisedBox(segment: TextSegment, box: Box): Box {
  const { style } = segment;
  const { ascent, descent } = box;
  const position = style.positionExtendsLineBox ? style.position : 0;
  if (standsVertically(segment)) {
    // Both sides get half of the rounded length, then the position shifts the middle: 8 + 4, if
    // rounding leaves 12, gives 6 each, and a position of 2 makes that 8 and 4.
    const half = verticalLength(segment, ascent + descent) / 2;
    return { ascent: half + position, descent: half - position };
  }
  const isTurned = style.verticalFrameRun === "rotated";
  if (position === 0 && !isTurned) return box;
  // Rotated text keeps its baseline; what rounding adds to the length is split evenly above and
  // below.
  const air = isTurned ? (verticalLength(segment, ascent + descent) - ascent - descent) / 2 : 0;
  // A position enlarges one side and never reduces the other: 9 and 3 with a position of -3 become
  // 9 and 6.
  return {
    ascent: ascent + air + Math.max(0, position),
    descent: descent + air + Math.max(0, -position),
  };
}

/** The first piece of a base makes room for the guide. */
function underGuide(segment: TextSegment, box: Box): Box {
  const { ruby, rubyGroup, style } = segment;
  const { ascent, descent } = box;
  const cell = rubyGroup?.cell;
  if (!ruby || !cell || (style.textBoxLineFloor && !style.textBoxVertical)) return box;
  // Without an authored raise the guide is stacked on the base: an ascent of 9 and a raise of 6
  // make 15.
  if (!hasAuthoredRaise(ruby)) return { ascent: ascent + cell.raisePt, descent };
  const shift = standsVertically(segment) ? style.position : 0;
  // An authored raise counts from the baseline, so the guide matters only where it reaches higher:
  // a raise of 8 and a head of 5 lift an ascent of 9 to 13.
  return { ascent: Math.max(ascent, shift + cell.raisePt + cell.headPt), descent };
}

function verticalLength(segment: TextSegment, length: number): number {
  if (length <= 0) return length;
  const { farEastCodePage, lineHeightRatio } = segment.face;
  // The face's own flag decides, even when it is false. The text is consulted only if the flag is
  // missing and the face has no line height ratio.
  const isFarEast = farEastCodePage ?? (lineHeightRatio === undefined && isEastAsianText(segment));
  return roundVerticalLength(length, boxFontSize(segment), isFarEast);
}

function isEastAsianText({ metricEastAsian, text }: TextSegment): boolean {
  return metricEastAsian || hasEastAsianCharacter(text);
}

/**
 * The width is settled before the item is pushed, because `settledAdvance` reads the last item of
 * the line as the neighbour. `currentLine` and `currentBoxes` grow together, so that an index
 * means the same item in both.
 */
export function addToLine(
  breaker: Breaker,
  item: MeasuredSegment,
  advance: number,
  box: ItemBox,
): void {
  const { state, request } = breaker;
  const width = item.kind === "text" ? settledAdvance(breaker, item, advance) : advance;
  item.measuredWidth = width;
  const hasCells = cellPitch(request.characterGrid) !== undefined;
  // On a character grid the line grows by what the cells take, which may differ from the item's
  // `measuredWidth`.
  state.currentWidth += hasCells ? placeInCells(breaker, item) : width;
  state.currentLine.push(item);
  state.currentBoxes.push(box);
  raiseLine(state.running, item, box);
}

/** Whatever stands before the text by now decides about its distance and kerning. */
function settledAdvance({ state, measurer }: Breaker, item: TextSegment, advance: number): number {
  const previous = state.currentLine.at(-1);
  let width = advance;
  if (item.autoSpaceBeforePt) {
    // The old distance must come out before the field is overwritten. An advance of 53 that
    // includes 3 becomes 50 at the start of a line or behind something that is not text.
    width -= autoSpaceLeading(item);
    item.autoSpaceLeadingPt =
      previous?.kind === "text" ? (item.autoSpaceLeadingPt ?? item.autoSpaceBeforePt) : 0;
    width += item.autoSpaceLeadingPt;
  }
  const seam = previous?.kind === "text" ? measurer.seamAdvance(previous, item) : 0;
  // An earlier seam is taken back as the new one goes in: 49 with an old seam of -1 becomes 50
  // where the new seam is 0.
  width += seam - (item.leadingWordBoundaryPt ?? 0);
  item.leadingWordBoundaryPt = seam || undefined;
  return width;
}

/** The line becomes as high as the item asks for, whether it stands there or not. */
export function raiseLine(
  running: RunningLine,
  item: MeasuredSegment,
  { height, ascent, descent }: ItemBox,
): void {
  running.lineHeight = Math.max(running.lineHeight, height);
  running.lineAscent = Math.max(running.lineAscent, ascent);
  running.lineDescent = Math.max(running.lineDescent, descent);
  running.lineSignedAscent = Math.max(running.lineSignedAscent, ascent);
  running.lineSignedDescent = Math.max(running.lineSignedDescent, descent);
  // Text that is there only for its metrics raises the general maxima above but not the visible
  // ones.
  if (item.kind !== "text" || !item.metricOnly) {
    running.lineHasVisibleMetrics = true;
    running.lineVisibleAscent = Math.max(running.lineVisibleAscent, ascent);
    running.lineVisibleDescent = Math.max(running.lineVisibleDescent, descent);
  }
  if (item.kind === "text") {
    raiseSingle(running, item, !item.metricOnly);
  } else if (item.kind === "tab") {
    // A tab has no font measures of its own here; its probe stands in and counts as visible.
    if (item.metricProbe) raiseSingle(running, item.metricProbe, true);
  } else {
    // An object asks the grid for its full height, with no font ratio involved.
    running.lineGridCountSingle = Math.max(running.lineGridCountSingle, ascent + descent);
    if (item.kind === "picture") raisePicture(running, item);
    else if (item.kind === "math") {
      running.lineFormulaSize = Math.max(running.lineFormulaSize, item.fontSize);
    }
  }
}

function raisePicture(running: RunningLine, picture: PictureSegment): void {
  // Missing minimums count as 0 and so cannot raise the maxima.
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

function singleLength(item: TextSegment, length: number): number {
  const isVertical = standsVertically(item) || item.style.verticalFrameRun !== undefined;
  return isVertical ? verticalLength(item, length) : length;
}

/** The single line that the text's font asks for. */
function raiseSingle(running: RunningLine, item: TextSegment, isVisible: boolean): void {
  const { face, style, rubyGroup } = item;
  const size = boxFontSize(item);
  const isEastAsian = isEastAsianText(item);
  if (rubyGroup) running.lineHasRuby = true;
  if (isEastAsian) running.lineEastAsian = true;

  // Ruby groups use the ordinary ratios even when their text is East Asian.
  const usesEastAsianSingle = isEastAsian && !rubyGroup;
  const own = usesEastAsianSingle ? face.eastAsianLineHeightRatio : face.lineHeightRatio;
  const floor = usesEastAsianSingle
    ? face.eaFloorEastAsianLineHeightRatio
    : face.eaFloorLineHeightRatio;
  const hasFloor = style.textBoxLineFloor || item.metricEastAsian;
  // The floor only lifts: at size 10, a ratio of 1.2 and a floor of 1.3 give 13, and without the
  // floor 12. A ruby group in a text box with a line floor asks for nothing.
  const single =
    rubyGroup && style.textBoxLineFloor
      ? 0
      : singleLength(
          item,
          size * Math.max(own ?? face.lineHeightRatio ?? 0, hasFloor ? (floor ?? 0) : 0),
        );
  // The probed ratio can raise the intended height but leaves `single`, and with it the grid
  // count, as it was.
  const intended = Math.max(single, singleLength(item, size * (face.probedLineHeightRatio ?? 0)));
  running.lineIntendedSingle = Math.max(running.lineIntendedSingle, intended);
  if (isVisible) {
    running.lineVisibleIntendedSingle = Math.max(running.lineVisibleIntendedSingle, intended);
    // Only an explicit false counts; a face whose flag is missing does not qualify through it.
    const countsLatinRows =
      face.farEastCodePage === false || style.verticalRun || style.tateChuYoko;
    if (countsLatinRows && !isEastAsian && !rubyGroup) {
      running.lineLatinGridCountSingle = Math.max(running.lineLatinGridCountSingle, single);
    }
  }
  if (usesEastAsianSingle) {
    // A `single` of 0 means no ratio was found, so the default factor takes over.
    const count = single || size * EAST_ASIAN_SINGLE_LINE_FACTOR;
    const ownRatio = face.lineHeightRatio ?? face.probedLineHeightRatio;
    // Letters that are on the grid only for the sake of others take no more rows than they fill.
    const isLower = ownRatio !== undefined && !hasEastAsianCharacter(item.text);
    // At size 10 with a count of 13 and an own ratio of 1.15, horizontal letters take 11.5.
    const wanted = isLower ? Math.min(count, singleLength(item, size * ownRatio)) : count;
    running.lineGridCountSingle = Math.max(running.lineGridCountSingle, wanted);
  }
}
