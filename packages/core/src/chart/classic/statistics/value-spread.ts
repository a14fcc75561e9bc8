// What a box with its whiskers tells of many values: quartiles, the outermost values that are
// not far from the box, and those that are.

import type { ChartModel } from "../../chart-model.ts";
import type { ValueSpread } from "../../series-model.ts";

type BoxSeries = NonNullable<ChartModel["chartexBox"]>["series"][number];

/** A value belongs to a whisker if it lies at most this many heights of the box beyond it. */
const WHISKER_REACH = 1.5;

/** A place between two values takes its share of both. */
function quantile(sorted: readonly number[], share: number, isMedianShared: boolean): number {
  const last = sorted.length - 1;
  const place = isMedianShared ? share * last : share * (last + 2) - 1;
  const at = Math.min(last, Math.max(0, place));
  const [below, above] = [sorted[Math.floor(at)]!, sorted[Math.ceil(at)]!];
  return below + (above - below) * (at - Math.floor(at));
}

export function valueSpread(
  values: readonly number[],
  { isMedianShared = false, hidesMean, hidesOutliers, showsInnerPoints }: Partial<BoxSeries> = {},
): ValueSpread | undefined {
  const sorted = values.filter(Number.isFinite).sort((one, other) => one - other);
  if (sorted.length === 0) return undefined;
  const lowerQuartile = quantile(sorted, 0.25, isMedianShared);
  const upperQuartile = quantile(sorted, 0.75, isMedianShared);
  const reach = (upperQuartile - lowerQuartile) * WHISKER_REACH;
  const isInner = (value: number) =>
    value >= lowerQuartile - reach && value <= upperQuartile + reach;
  const inner = sorted.filter(isInner);
  return {
    low: inner[0]!,
    lowerQuartile,
    median: quantile(sorted, 0.5, isMedianShared),
    upperQuartile,
    high: inner.at(-1)!,
    mean: hidesMean ? undefined : sorted.reduce((sum, value) => sum + value, 0) / sorted.length,
    points: sorted.filter((value) => (isInner(value) ? showsInnerPoints : !hidesOutliers)),
  };
}

/** What can be read off a box, each number once. */
export function figuresOf({ points, ...box }: ValueSpread): number[] {
  const { low, lowerQuartile, median, upperQuartile, high, mean } = box;
  const figures = [low, lowerQuartile, median, upperQuartile, high, mean, ...points];
  return [...new Set(figures.filter((figure) => figure !== undefined))];
}

/** Columns from the lowest to the highest value that shows; the boxes are painted into them. */
export function boxColumns(chart: ChartModel): ChartModel {
  const { categories = [], series: boxes = [] } = chart.chartexBox ?? {};
  const series = boxes.map((box, index) => {
    const spreads = box.valuesByCategory.map((values) => valueSpread(values, box));
    const starts = spreads.map((spread) => (spread ? Math.min(spread.low, ...spread.points) : 0));
    const ends = spreads.map((spread) => spread && Math.max(spread.high, ...spread.points));
    const values = ends.map((end, at) => (end === undefined ? null : end - starts[at]!));
    return {
      ...chart.series[index],
      name: box.name,
      color: box.color,
      seriesType: "bar" as const,
      values,
      starts,
      spreads,
    };
  });
  return {
    ...chart,
    chartType: "clusteredColumn",
    categories,
    categoriesNumeric: false,
    series,
    plotGroups: [{ kind: "bar", seriesStart: 0, seriesCount: series.length }],
  };
}
