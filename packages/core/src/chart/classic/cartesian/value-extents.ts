// How far the values of a chart reach on each of its two value axes, and the scales that
// follow from it.

import type { ValueAxis } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ErrorBars } from "../../series-model.ts";
import type { CategoryScale } from "../scales/category-scale.ts";
import { isLogarithmic } from "../scales/resolve-scale.ts";
import { smoothedLineExtent } from "../scales/smoothed-extent.ts";
import { type ValueScale, valueAxisScale } from "../scales/value-scale.ts";
import { pointRuns } from "./point-runs.ts";
import type { PlottedSeries } from "./stacking.ts";
import { forecastsOf, trendPath } from "./trend-paths.ts";

export interface ValueExtent {
  readonly low: number;
  readonly high: number;
  /** How far smoothed lines reach, which percent axes treat apart. */
  readonly smoothed: readonly [low: number, high: number] | undefined;
  /** Nothing but zeros: the axis is as long as one of ones, without air beyond its end. */
  readonly isOfZeros: boolean;
  /** Nothing stands on the axis at zero, so that it may begin near data far from there. */
  readonly mayLeaveZero: boolean;
}

/** Where the points of a series stand, and the curves through them. */
export type CurveAxis = Pick<CategoryScale, "xOf" | "curvePlaces">;

/** The axis grows by this share of the data's span, so that bubbles at its ends are whole. */
export const BUBBLE_ROOM = 0.12;

export function valueExtent(
  chart: ChartModel,
  measured: readonly PlottedSeries[],
  axis: ValueAxis,
  isPercent: boolean,
  placesOf: (series: PlottedSeries) => CurveAxis,
): ValueExtent {
  // Bars and areas are read by their whole length, points and lines by where they are.
  const mayLeaveZero =
    !isPercent &&
    measured.length > 0 &&
    measured.every(
      ({ kind, grouping }) => grouping === "clustered" && (kind === "line" || kind === "scatter"),
    );
  const none = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY] as const;
  let [low, high] = mayLeaveZero ? none : ([0, 0] as const);
  let smallest = Number.POSITIVE_INFINITY;
  const join = (value: number) => {
    if (!Number.isFinite(value)) return;
    low = Math.min(low, value);
    high = Math.max(high, value);
    if (value > 0) smallest = Math.min(smallest, value);
  };
  for (const { series, starts, ends, kind, errorBars } of measured) {
    for (const [index, end] of ends.entries()) {
      if (series.values[index] === null || series.values[index] === undefined) {
        if (chart.dispBlanksAs === "zero") join(0);
        continue;
      }
      join(end);
      if (series.starts) join(starts[index]!);
      for (const bars of errorBars)
        if (bars.direction !== "x") for (const at of endsOfErrorBar(bars, index)) join(end + at);
      // The whole is shown even where the axis would end with the data.
      if (isPercent && kind === "bar" && end !== 0) join(Math.sign(end) * 100);
    }
  }
  for (const own of measured) {
    for (const trendLine of forecastsOf(own.series)) {
      const { xOf, curvePlaces } = placesOf(own);
      for (const [, y] of trendPath(own, trendLine, xOf, curvePlaces).path) join(y);
    }
  }
  if (low > high) [low, high] = [0, 0];
  if (chart.chartType === "bubble") {
    const room = (high - low) * BUBBLE_ROOM;
    high = high > 0 ? high + room : Math.min(0, high + room);
    low = low < 0 ? low - room : Math.max(0, low - room);
  }
  const smoothed = smoothedLineExtent(
    measured
      .filter(({ kind, series }) => kind === "line" && series.smooth)
      .flatMap((line) =>
        pointRuns(chart, line, placesOf(line).xOf).map((run) => run.map((at) => line.ends[at]!)),
      ),
    axis.logBase,
  );
  if (!isPercent) for (const value of smoothed ?? []) join(value);
  // Zero has no place on a logarithmic axis, which begins at 1 or with the data below it.
  if (isLogarithmic(axis.logBase) && Number.isFinite(smallest)) low = Math.min(1, smallest);
  const factor = isPercent ? 100 : 1;
  if (axis.min !== undefined) low = axis.min * factor;
  if (axis.max !== undefined) high = axis.max * factor;
  const isOfZeros = low === 0 && high === 0;
  if (isOfZeros) high = factor;
  return { low, high, smoothed, isOfZeros, mayLeaveZero };
}

/** Where the bar of a point ends on either side, as a distance from the point. */
export function endsOfErrorBar(
  { plus, minus, offsets }: Pick<ErrorBars, "plus" | "minus" | "offsets">,
  index: number,
): readonly [above: number, below: number] {
  const start = offsets?.[index] ?? 0;
  return [start + (plus[index] ?? 0), start - (minus[index] ?? 0)];
}

/** Both axes ask for their scales in the same way. */
export function scaleOfAxis(
  axis: ValueAxis,
  { low, high, smoothed, isOfZeros, mayLeaveZero }: ValueExtent,
  lengthPt: number,
  isPercent: boolean,
  isHorizontal: boolean,
): ValueScale {
  const max = axis.max ?? (isOfZeros && !isPercent ? high : undefined);
  const own = { ...axis, max };
  // A hidden axis has no labels that need room.
  const length = axis.hidden ? undefined : lengthPt;
  const orientation = isHorizontal ? "horizontal" : "vertical";
  return valueAxisScale(own, low, high, length, isPercent, orientation, smoothed, mayLeaveZero);
}
