// How far a value may be off: strokes from a point along an axis, with a cap at each end.

import { applyChartLine } from "../styles/line-style.ts";
import { clipToPlot, type PlotSpace } from "./plot-space.ts";
import { isBlank } from "./point-runs.ts";
import type { PlottedSeries } from "./stacking.ts";

/** Points from the stroke to each end of its cap. */
const CAP_REACH = 3;

/** `xOf` tells where a point is, which for bars is not the middle of their category. */
export function paintErrorBars(
  space: PlotSpace,
  series: PlottedSeries,
  anchorOf: (index: number) => { readonly x: number; readonly y: number } | undefined,
  xOf = space.categories.xOf,
): void {
  const { context, scale } = space;
  for (const { plus, minus, direction, noEndCap, line } of series.errorBars) {
    const isAlongX = direction === "x" ? !series.isHorizontal : series.isHorizontal;
    context.save();
    if (applyChartLine(context, line, scale, { color: "404040", width: 0.75 * scale })) {
      clipToPlot(space, CAP_REACH * scale);
      context.beginPath();
      for (const [index, value] of series.ends.entries()) {
        const anchor = isBlank(series, index) ? undefined : anchorOf(index);
        if (!anchor) continue;
        for (const length of [plus[index], -(minus[index] ?? 0)]) {
          if (!length) continue;
          const end =
            direction === "x"
              ? space.pointAt(xOf(index) + length, value)
              : space.pointAt(xOf(index), value + length);
          const [x, y] = isAlongX ? [end.x, anchor.y] : [anchor.x, end.y];
          context.moveTo(anchor.x, anchor.y);
          context.lineTo(x, y);
          if (noEndCap) continue;
          const [dx, dy] = isAlongX ? [0, CAP_REACH * scale] : [CAP_REACH * scale, 0];
          context.moveTo(x - dx, y - dy);
          context.lineTo(x + dx, y + dy);
        }
      }
      context.stroke();
    }
    context.restore();
  }
}
