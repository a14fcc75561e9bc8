// Bounds the work of a chart before any of it is painted. The count stops as soon
// as it passes the budget.

import type { ChartModel } from "../chart-model.ts";
import type { ChartSeries } from "../series-model.ts";

export const ELEMENT_BUDGET = 10_000;
const OVER_BUDGET = ELEMENT_BUDGET + 1;
/**
 * Lines and areas are one path whatever their length, and histograms a few bins, so this many of
 * their points cost as one.
 */
const PATH_POINTS = 20;
/** No chart has more, if all of them are on lines. */
export const MOST_POINTS = ELEMENT_BUDGET * PATH_POINTS;

/** One over the budget for charts that are too large, or whose groups do not fit their series. */
export function chartElementCount(chart: ChartModel): number {
  if (chart.plotGroups && !tilesSeries(chart.plotGroups, chart.series.length)) return OVER_BUDGET;
  let total = 0;
  for (const count of elementCounts(chart)) {
    if (!Number.isSafeInteger(count) || count < 0 || total + count > ELEMENT_BUDGET) {
      return OVER_BUDGET;
    }
    total += count;
  }
  return total;
}

function tilesSeries(groups: NonNullable<ChartModel["plotGroups"]>, seriesCount: number): boolean {
  let end = 0;
  for (const { seriesStart, seriesCount: count } of groups) {
    const isRange = Number.isSafeInteger(count) && count >= 0 && seriesStart === end;
    if (!isRange || end + count > seriesCount) return false;
    end += count;
  }
  return end === seriesCount;
}

function* elementCounts(chart: ChartModel): Generator<number> {
  yield chart.legendEntries?.length ?? 0;
  yield chart.plotGroups?.length ?? 0;
  const joined = joinedSeries(chart);
  for (const series of chart.series) yield* seriesCounts(chart, series, joined.has(series));
  yield chart.chartexSunburst?.rows.length ?? 0;
  yield chart.chartexTreemap?.rows.length ?? 0;
  yield chart.chartexRegionMap?.rows.length ?? 0;
  yield chart.chartexBox?.categories.length ?? 0;
  yield chart.chartexBox?.series.length ?? 0;
  for (const { valuesByCategory } of chart.chartexBox?.series ?? []) {
    for (const values of valuesByCategory) yield values.length;
  }
  yield chart.ofPie?.customSplitIndices?.length ?? 0;
}

/** Something is painted between these at each of their points. */
function joinedSeries({ plotGroups = [], series }: ChartModel): ReadonlySet<ChartSeries> {
  return new Set(
    plotGroups.flatMap(({ seriesStart, seriesCount, dropLines, highLowLines, upDownBars }) =>
      dropLines || highLowLines || upDownBars
        ? series.slice(seriesStart, seriesStart + seriesCount)
        : [],
    ),
  );
}

function* seriesCounts(
  chart: ChartModel,
  series: ChartSeries,
  isJoined: boolean,
): Generator<number> {
  const { values, trendLines = [], errBars = [] } = series;
  const points = Math.max(
    1,
    chart.categories.length,
    values.length,
    series.categories?.length ?? 0,
    series.bubbleSizes?.length ?? 0,
    series.dataPointOverrides?.length ?? 0,
    series.dataLabelOverrides?.length ?? 0,
  );
  yield isPath(chart, series) && !isJoined ? Math.ceil(points / PATH_POINTS) : points;
  yield trendLines.length * Math.max(1, values.length);
  yield errBars.length;
  for (const { plus, minus } of errBars) yield Math.max(points, plus.length, minus.length);
}

/** Nothing is painted for single points. */
function isPath(chart: ChartModel, series: ChartSeries): boolean {
  if (chart.chartType === "histogram") return true;
  const { seriesType, showMarker, seriesDataLabels, dataPointOverrides, dataLabelOverrides } =
    series;
  const isLine = (seriesType === "line" || seriesType === "scatter") && showMarker === false;
  const hasLabels = seriesDataLabels || dataLabelOverrides;
  const isFlat = !chart.view3D && !chart.dataTable && chart.chartType !== "stock";
  return isFlat && (isLine || seriesType === "area") && !hasLabels && !dataPointOverrides;
}
