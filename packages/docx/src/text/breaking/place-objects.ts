// Pictures and formulas stand in a line like a word that cannot be cut.

import { DEFAULT_ASCENT_RATIO, DEFAULT_DESCENT_RATIO } from "../line-heights/line-box-defaults.ts";
import { addToLine } from "../lines/add-to-line.ts";
import type { Breaker } from "../lines/breaker-records.ts";
import { flush } from "../lines/flush-line.ts";
import { availW } from "../lines/line-widths.ts";
import { forcedPlacement } from "../lines/line-window.ts";
import type { MathSegment, MeasuredSegment, PictureSegment } from "../segments/segment-records.ts";
import { takeItemsBack } from "../words/kinsoku-retraction.ts";
import { placeTextSegment } from "../words/place-text.ts";
import { isFreshLine } from "../words/words-ahead.ts";

/**
 * Widths are sums of fractions and may miss a limit by a rounding error: 0.1 + 0.2 comes out
 * slightly above 0.3. Without this margin an object that fits exactly would go to the next line.
 */
const TOLERANCE = 1e-9;

export function placeImageSegment(breaker: Breaker, picture: PictureSegment): void {
  const { running } = breaker.state;
  const { heightPt } = picture;
  // A marker is not added to the line. It only raises the running maxima, so it can make the line
  // taller but takes no width and never causes a break.
  if (picture.content === "marker") {
    picture.measuredWidth = 0;
    running.lineMarkerHeight = Math.max(running.lineMarkerHeight, heightPt);
    running.lineMarkerAscent = Math.max(running.lineMarkerAscent, heightPt);
    running.linePictureMarkSingle = Math.max(
      running.linePictureMarkSingle,
      picture.paragraphMarkSinglePt ?? 0,
    );
    return;
  }
  const hosts = picture.holdsRoom ? hostsAtEnd(breaker.state.currentLine) : 0;
  makeRoom(breaker, picture, picture.widthPt, hosts);
  addPicture(breaker, picture);
}

/** How many of the last items are the place that an object's content hangs from. */
function hostsAtEnd(line: readonly MeasuredSegment[]): number {
  const last = line.at(-1);
  // Counts back over empty texts of the same run as the last item. With four items, of which the
  // last two are such texts, this finds index 1 and the result is 2. A line that ends in anything
  // else gives 0, and so does an empty line.
  const before = line.findLastIndex(
    (item) =>
      item.kind !== "text" || item.text !== "" || item.sourceRunIndex !== last?.sourceRunIndex,
  );
  return line.length - 1 - before;
}

export function addPicture(breaker: Breaker, picture: PictureSegment): void {
  const { widthPt, heightPt, positionPt = 0 } = picture;
  // A position above zero lifts the picture and one below zero sinks it. With a height of 20 and a
  // position of -5, the ascent is 15 and the descent 5.
  const ascent = Math.max(0, heightPt + positionPt);
  addToLine(breaker, picture, widthPt, {
    height: heightPt,
    ascent,
    descent: Math.max(0, -positionPt),
  });
}

export function placeMathSegment(breaker: Breaker, math: MathSegment): void {
  makeRoom(breaker, math, math.measuredWidth);
  addMath(breaker, math);
}

export function addMath(breaker: Breaker, math: MathSegment): void {
  const { fontSize, measuredWidth, mathAscent, mathDescent, clearPt } = math;
  // A low formula still takes the ascent and descent of plain text in its font size, so it cannot
  // make a line flatter than text would.
  const ascent = Math.max(mathAscent + clearPt, fontSize * DEFAULT_ASCENT_RATIO);
  const descent = Math.max(mathDescent + clearPt, fontSize * DEFAULT_DESCENT_RATIO);
  addToLine(breaker, math, measuredWidth, { height: fontSize, ascent, descent });
}

/** The last items of the line may have to stay with the segment. */
function makeRoom(breaker: Breaker, segment: MeasuredSegment, width: number, kept = 0): void {
  const { state } = breaker;
  const fits = () => state.currentWidth + width <= availW(breaker) + TOLERANCE;
  // When the line holds nothing beyond the kept items, a break would leave it empty, so none is
  // made.
  if (state.currentLine.length > kept && !fits() && !isFreshLine(breaker, width)) {
    // The kept items leave the line before it is flushed, and are placed again on the new one
    // ahead of the object. The old line is consumed up to the first of them, so nothing is skipped
    // or set twice.
    const moving = kept > 0 ? takeItemsBack(breaker, state.currentLine.length - kept) : [];
    flush(breaker, { consumedEnd: (moving[0] ?? segment).src });
    for (const item of moving) if (item.kind === "text") placeTextSegment(breaker, item);
  }
  // The room is looked at afresh, since a flush and the items that moved along change both the
  // width used and the width available.
  if (!fits()) forcedPlacement(breaker, width);
}
