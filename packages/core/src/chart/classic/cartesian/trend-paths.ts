// The curves that are fitted through the points of a series, as points of their own. They may
// go on before the first one and behind the last, for which the axes make room.

import type { ChartSeries, TrendLine } from "../../series-model.ts";
import { clamp } from "../chart-units.ts";
import type { CurvePlaces } from "../scales/date-axis.ts";
import { type Curve, fitCurve } from "../statistics/regression.ts";
import { isBlank } from "./point-runs.ts";
import type { PlottedSeries } from "./stacking.ts";

export type Sample = readonly [x: number, y: number];

export interface TrendPath {
  readonly path: readonly Sample[];
  /** Moving averages have none. */
  readonly curve?: Curve;
}

/** Enough for a bent curve to look round. */
const PIECES = 96;

const evenPlaces: CurvePlaces = (first, last, before, behind) => {
  const length = last + behind - (first - before);
  return Array.from({ length: PIECES + 1 }, (_, at) => first - before + (length * at) / PIECES);
};

export function trendPath(
  series: Pick<PlottedSeries, "series" | "ends">,
  trendLine: TrendLine,
  xOf: (index: number) => number,
  placesOf: CurvePlaces = evenPlaces,
): TrendPath {
  const samples = [...series.ends.entries()]
    .filter(([index]) => !isBlank(series, index))
    .map(([index, end]): Sample => [xOf(index), end])
    .sort(([one], [other]) => one - other);
  const { type, order, intercept, forward = 0, backward = 0 } = trendLine;
  if (type === "movingAvg") return { path: movingAverage(samples, trendLine) };
  const curve = fitCurve(samples, type, order && clampOrder(order), intercept);
  if (!curve) return { path: [] };
  const path = placesOf(samples[0]![0], samples.at(-1)![0], backward, forward)
    .map((x): Sample => [x, curve.valueAt(x)])
    .filter(([, y]) => Number.isFinite(y));
  return { path, curve };
}

function clampOrder(order: number): number {
  return clamp(Math.floor(order), 1, 6);
}

function movingAverage(samples: readonly Sample[], { period = 2 }: TrendLine): Sample[] {
  const length = Math.max(2, Math.floor(period));
  if (samples.length < length) return [];
  let sum = 0;
  return samples.flatMap(([x, y], index): Sample[] => {
    sum += y - (samples[index - length]?.[1] ?? 0);
    return index < length - 1 ? [] : [[x, sum / length]];
  });
}

/** The curves of a series that say more than its points do. */
export function forecastsOf({ trendLines = [] }: Pick<ChartSeries, "trendLines">): TrendLine[] {
  return trendLines.filter(
    ({ type, forward, backward }) => type !== "movingAvg" && (forward || backward),
  );
}

/** A forecast may be for as many places as a chart has room for. */
const MOST_PLACES = 1000;

/** How many places the forecasts of a chart need behind its last category. */
export function placesOfForecasts(all: readonly ChartSeries[]): number {
  const farthest = Math.max(0, ...all.flatMap(forecastsOf).map(({ forward = 0 }) => forward));
  // Half a place is left behind the last point.
  return Math.min(MOST_PLACES, Math.ceil(Math.max(0, farthest - 0.5)));
}
