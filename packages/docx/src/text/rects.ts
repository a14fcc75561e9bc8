import type { Rect } from "./float-records.ts";

/** The smallest rectangle around all of them; there has to be one. */
export function unionBounds(rects: readonly Rect[]): Rect {
  const xPt = Math.min(...rects.map((rect) => rect.xPt));
  const yPt = Math.min(...rects.map((rect) => rect.yPt));
  const right = Math.max(...rects.map((rect) => rect.xPt + rect.widthPt));
  const bottom = Math.max(...rects.map((rect) => rect.yPt + rect.heightPt));
  return { xPt, yPt, widthPt: right - xPt, heightPt: bottom - yPt };
}
