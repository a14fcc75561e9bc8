// Bars filled with copies of a picture: each as high as the picture asks for, or each
// standing for a number of units.

import { clipToRect } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { PlotSpace } from "../cartesian/plot-space.ts";
import { currentFillLookup } from "../pictures/fill-lookup.ts";
import { paintPictureFillRect } from "../pictures/picture-fill.ts";
import { chartFillRenderedSize } from "../pictures/picture-keys.ts";
import { pointFill } from "../styles/series-colors.ts";
import type { BarBody } from "./visible-bodies.ts";

/** More could not be told apart. */
export const MOST_COPIES = 500;

/** False for bars that are filled in any other way. */
export function paintPictureStack(space: PlotSpace, body: BarBody): boolean {
  const { context, scale, rotation } = space;
  const { bar, index, box, isBackward } = body;
  const fill = pointFill(bar.series, index, bar.color);
  if (fill.fillType !== "image" || (bar.series.pictureMode ?? "stretch") === "stretch")
    return false;
  const length = bar.isHorizontal ? box.w : box.h;
  const size = chartFillRenderedSize(fill, box.w / scale, box.h / scale);
  const picture = currentFillLookup()?.(fill, size);
  if (!picture) return false;
  const aspect = bar.isHorizontal ? picture.width / picture.height : picture.height / picture.width;
  const copy =
    bar.series.pictureMode === "stackScale"
      ? unitLength(space, body)
      : aspect * (bar.isHorizontal ? box.h : box.w);
  if (!(copy > 0) || length / copy > MOST_COPIES) return false;

  context.save();
  clipToRect(context, box.x, box.y, box.w, box.h);
  for (let from = 0; from < length; from += copy) {
    paintPictureFillRect(
      context,
      fill,
      copyBox(box, from, copy, bar.isHorizontal, isBackward),
      scale,
      rotation,
    );
  }
  context.restore();
  return true;
}

/** That a copy is to be long, in the units of the plot. */
export function unitLength({ plot, values }: PlotSpace, { bar }: BarBody): number {
  const unit = bar.series.pictureStackUnit ?? 1;
  const share = Math.abs(values.frac(unit) - values.frac(0));
  return share * (bar.isHorizontal ? plot.w : plot.h);
}

/** Where one copy of the picture goes. Copies are laid from the foot of the bar towards its end. */
function copyBox(
  { x, y, w, h }: Rect,
  from: number,
  length: number,
  isHorizontal: boolean,
  isBackward: boolean,
): Rect {
  if (isHorizontal) return { x: isBackward ? x + w - from - length : x + from, y, w: length, h };
  return { x, y: isBackward ? y + from : y + h - from - length, w, h: length };
}
