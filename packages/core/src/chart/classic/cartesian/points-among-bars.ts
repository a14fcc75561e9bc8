// Points with an x of their own may stand in a chart whose other series go by categories. They
// count along these, 1 being the first, unless none of them would be seen there: then they had
// an axis of their own, which the author has hidden.

import { numericScale } from "../scales/category-scale.ts";
import type { PlotSpace } from "./plot-space.ts";
import { isXyChart, xValue } from "./series-roles.ts";
import type { PlottedSeries } from "./stacking.ts";

/** `points` are all series that share the space. */
export function spaceOfPoints(space: PlotSpace, points: readonly PlottedSeries[]): PlotSpace {
  const [first] = points;
  const hasOwnAxis = first?.hasSecondaryCategories && space.chart.secondaryCatAxis;
  if (isXyChart(space.chart) || hasOwnAxis) return space;
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const { series } of points) {
    for (const [index, value] of series.values.entries()) {
      if (value === null) continue;
      const x = xValue(series, index);
      const fraction = space.categories.fractionOf(x);
      if (fraction >= 0 && fraction <= 1) return space;
      [low, high] = [Math.min(low, x), Math.max(high, x)];
    }
  }
  if (low > high) return space;
  const categories = numericScale(
    {
      dataMin: low,
      dataMax: high,
      axisOrientation: "horizontal",
      needMinor: false,
      mayLeaveZero: true,
      reversed: space.categories.isFlipped,
    },
    String,
  );
  const { x: left, w } = space.plot;
  return {
    ...space,
    categories,
    pointAt: (x, value) => ({
      x: left + categories.fractionOf(x) * w,
      y: space.pointAt(1, value).y,
    }),
  };
}
