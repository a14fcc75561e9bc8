// Points that have an x of their own: scatter charts, where lines may join them, and
// bubbles, whose size is a third value.

import { squareAround } from "../../../drawingml/rect-bounds.ts";
import { getOrMake } from "../../../get-or-make.ts";
import type { LabelPosition } from "../../series-model.ts";
import { clamp } from "../chart-units.ts";
import type { LabelPlace } from "../labels/xy-labels.ts";
import { paintPoint } from "../styles/data-point.ts";
import { paintErrorBars } from "./error-bars.ts";
import { markerAt, paintLine, paintMarkers } from "./line-series.ts";
import { isInSight, isOnAxis, type PlotSpace } from "./plot-space.ts";
import { isBlank } from "./point-runs.ts";
import { xValue } from "./series-roles.ts";
import type { PlottedSeries } from "./stacking.ts";
import { paintTrendLines } from "./trendlines.ts";

/** The largest bubble is as wide as this share of the plot's smaller side. */
const LARGEST_BUBBLE = 0.25;

/**
 * A bubble chart paints its points one by one. Any other chart gets its line before its markers,
 * so that the markers lie on top. Error bars and trend lines follow in both cases and reach over
 * what is already painted.
 */
export function paintXySeries(space: PlotSpace, series: PlottedSeries): void {
  const { context, chart } = space;
  const xOf = (index: number) => xValue(series.series, index);
  const errorAnchor = (index: number) => space.pointAt(xOf(index), series.ends[index]!);
  if (chart.chartType === "bubble") {
    for (const index of series.ends.keys()) {
      const radius = bubbleRadius(space, series, index);
      // Blank and hidden points come back with a radius of 0 and are skipped here.
      if (radius <= 0 || !isInSight(space, xOf(index))) continue;
      const { x, y } = errorAnchor(index);
      const box = squareAround({ x, y }, radius);
      const trace = () => {
        context.beginPath();
        context.arc(x, y, radius, 0, 2 * Math.PI);
      };
      paintPoint(space, series.series, index, series.color, box, trace);
    }
  } else {
    paintLine(space, series, { xOf, isSmooth: series.series.smooth });
    paintMarkers(space, series, xOf);
  }
  paintErrorBars(space, series, errorAnchor, xOf);
  paintTrendLines(space, series, xOf);
}

/** 0 for points without a bubble. Areas stand for sizes unless the chart says widths. */
function bubbleRadius({ chart, plot }: PlotSpace, series: PlottedSeries, index: number): number {
  const { bubbleSizes = [], sourceHidden } = series.series;
  const size = bubbleSizes[index] ?? 0;
  if (isBlank(series, index) || sourceHidden?.[index]) return 0;
  if (size === 0 || (size < 0 && !chart.showNegativeBubbles)) return 0;
  const largest = largestSize(chart.series);
  // Sizes of 0 have returned by now, so a chart whose sizes are all 0 never gets to this division.
  const share = Math.abs(size) / largest;
  // In a plot of 400 by 200 at a scale of 100, the largest bubble is 50 wide. One of a quarter of
  // its size has a radius of 12.5 when areas count, and 6.25 when widths do.
  const width = Math.min(plot.w, plot.h) * LARGEST_BUBBLE * ((chart.bubbleScale ?? 100) / 100);
  return (width / 2) * (chart.sizeRepresents === "w" ? share : Math.sqrt(share));
}

/**
 * The key is the array of series itself, and the weak map does not keep it alive.
 */
const largestSizes = new WeakMap<PlotSpace["chart"]["series"], number>();

/**
 * Taken over all series, so that bubbles of different series can be compared. Negative sizes count
 * by their magnitude, even where they are not shown.
 */
function largestSize(series: PlotSpace["chart"]["series"]): number {
  return getOrMake(largestSizes, series, () => {
    const sizes = series.flatMap(({ bubbleSizes = [] }) => bubbleSizes.map(Math.abs));
    return sizes.reduce((most, size) => Math.max(most, size), 0);
  });
}

export function xyLabelPlace(
  space: PlotSpace,
  series: PlottedSeries,
  index: number,
  position: LabelPosition = "r",
): LabelPlace | undefined {
  const { chart, plot, scale } = space;
  const own = xValue(series.series, index);
  // Bubbles reach into the plot from beyond its axis.
  const isSeen = chart.chartType === "bubble" || isOnAxis(space, series.ends[index]!);
  if (!isSeen || !isInSight(space, own)) return undefined;
  const { x, y } = space.pointAt(own, series.ends[index]!);
  // A marker's size is its whole width before scaling: 6 at a scale of 2 gives a radius of 6. A
  // point without a marker gives 0.
  const markerRadius =
    chart.chartType === "bubble"
      ? bubbleRadius(space, series, index)
      : ((markerAt(space, series, index)?.size ?? 0) * scale) / 2;
  // A bubble's centre may lie above or below the plot. Its label then stays at the edge: in a plot
  // from 20 to 220, a centre at 250 is labelled at 220.
  return { x, y: clamp(y, plot.y, plot.y + plot.h), position, markerRadius };
}
