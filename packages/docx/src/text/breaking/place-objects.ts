// Pictures and formulas stand in a line like a word that cannot be cut.

import { DEFAULT_ASCENT_RATIO, DEFAULT_DESCENT_RATIO } from "../line-heights/line-box-defaults.ts";
import { addToLine } from "../lines/add-to-line.ts";
import type { Breaker } from "../lines/breaker-records.ts";
import { flush } from "../lines/flush-line.ts";
import { availW } from "../lines/line-widths.ts";
import { forcedPlacement } from "../lines/line-window.ts";
import type { MathSegment, MeasuredSegment, PictureSegment } from "../segments/segment-records.ts";

const TOLERANCE = 1e-9;

export function placeImageSegment(breaker: Breaker, picture: PictureSegment): void {
  const { running } = breaker.state;
  const { heightPt } = picture;
  if (picture.anchor) {
    picture.measuredWidth = 0;
    return;
  }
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
  makeRoom(breaker, picture, picture.widthPt);
  addPicture(breaker, picture);
}

export function addPicture(breaker: Breaker, picture: PictureSegment): void {
  const { widthPt, heightPt, positionPt = 0 } = picture;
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
  const { fontSize, measuredWidth, mathAscent, mathDescent } = math;
  const ascent = Math.max(mathAscent, fontSize * DEFAULT_ASCENT_RATIO);
  const descent = Math.max(mathDescent, fontSize * DEFAULT_DESCENT_RATIO);
  addToLine(breaker, math, measuredWidth, { height: fontSize, ascent, descent });
}

function makeRoom(breaker: Breaker, segment: MeasuredSegment, width: number): void {
  const { state } = breaker;
  const fits = () => state.currentWidth + width <= availW(breaker) + TOLERANCE;
  if (state.currentLine.length > 0 && !fits()) flush(breaker, { consumedEnd: segment.src });
  if (state.currentLine.length === 0 && !fits()) forcedPlacement(breaker, width);
}
