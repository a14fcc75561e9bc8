// How far a value may be off: strokes from a point along an axis, with a cap at each end.

import { applyChartLine } from "../styles/line-style.ts";
import { clipToPlot, type PlotSpace } from "./plot-space.ts";
import { isBlank } from "./point-runs.ts";
import type { PlottedSeries } from "./stacking.ts";
import { endsOfErrorBar } from "./value-extents.ts";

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
  for (const bars of series.errorBars) {
    const { offsets, direction, noEndCap, line } = bars;
    const isAlongX = direction === "x" ? !series.isHorizontal : series.isHorizontal;
    context.save();
    if (applyChartLine(context, line, scale, { color: "404040", width: 0.75 * scale })) {
      clipToPlot(space, CAP_REACH * scale);
      context.beginPath();
      for (const [index, value] of series.ends.entries()) {
        const anchor = isBlank(series, index) ? undefined : anchorOf(index);
        if (!anchor) continue;
        const placeOf = (distance: number) => {
          if (distance === 0) return anchor;
          const { x, y } =
            direction === "x"
              ? space.pointAt(xOf(index) + distance, value)
              : space.pointAt(xOf(index), value + distance);
          return isAlongX ? { x, y: anchor.y } : { x: anchor.x, y };
        };
        const offset = offsets?.[index] ?? 0;
        const start = placeOf(offset);
        for (const distance of endsOfErrorBar(bars, index)) {
          if (distance === offset) continue;
          const { x, y } = placeOf(distance);
          context.moveTo(start.x, start.y);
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
