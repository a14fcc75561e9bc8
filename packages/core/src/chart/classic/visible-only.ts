// Leaves out the points whose rows or columns are hidden in the workbook. Whatever
// runs along the points is cut alike, and what names a point by number is renumbered.

import type { ChartModel, PlotGroup } from "../chart-model.ts";
import type { ChartSeries } from "../series-model.ts";
import { chartPaintRoute } from "./chart-route.ts";
import { pickCategories } from "./statistics/category-side-data.ts";

/**
 * Which points stay, as old indices in ascending order, for cutting lists, and where each old
 * index went, for renumbering what refers to one.
 */
interface Selection {
  readonly keep: readonly number[];
  /** The new index of each old one; −1 for hidden points. */
  readonly remap: readonly number[];
}

export function applyPlotVisibleOnly(chart: ChartModel): ChartModel {
  if (chart.plotVisibleOnly !== true) return chart;
  // Scatter and bubble series are cut by their own hidden flags; in other charts one list of
  // hidden categories cuts the series alike.
  const isScatter = chart.chartType === "scatter" || chart.chartType === "bubble";
  return isScatter ? filterEachSeries(chart) : filterSharedCategories(chart);
}

function select(hidden: readonly boolean[] | undefined, count: number): Selection | undefined {
  if (!hidden) return undefined;
  const keep: number[] = [];
  const remap: number[] = [];
  for (let index = 0; index < count; index++) {
    // Flags [false, true, false, false] with a count of 4 give keep [0, 2, 3] and remap [0, −1, 1,
    // 2]. Where the flags are shorter than the count, the points beyond them stay.
    remap.push(hidden[index] ? -1 : keep.length);
    if (!hidden[index]) keep.push(index);
  }
  return { keep, remap };
}

function filterEachSeries(chart: ChartModel): ChartModel {
  const series = chart.series.map((own) => {
    // The chart's categories are written into a series without its own, because after cutting each
    // series may have a different selection of them.
    const { categories = chart.categories, categoriesNumeric = chart.categoriesNumeric } = own;
    const whole = { ...own, categories, categoriesNumeric };
    const selection = select(own.sourceHidden, pointCount(whole));
    return selection ? subsetSeriesPoints(whole, selection) : whole;
  });
  return keepSeries(chart, series, (own, index) => {
    // A series that hiding has emptied goes, while one that had no values to begin with stays.
    return own.values.length > 0 || chart.series[index]?.values.length === 0;
  });
}

function filterSharedCategories(chart: ChartModel): ChartModel {
  const { categories, categoryLevels, categorySourceHidden, subtotalIndices } = chart;
  // The count spans the longest list; with a smaller one, keep would lack the later indices and
  // visible points there would be lost.
  const count = Math.max(
    categories.length,
    ...(categoryLevels ?? []).map((level) => level.length),
    ...chart.series.map(pointCount),
  );
  const selection = select(categorySourceHidden, count);
  if (!selection) return chart;
  const isElsewhere = otherCategoryAxis(chart);
  const series = chart.series.map((own, index) =>
    isElsewhere(index) ? own : subsetSeriesPoints(own, selection),
  );
  // A series without a value left goes if it had one before. One that held just nulls from the
  // start stays as long as it still has points.
  const filtered = keepSeries(chart, series, (own, index) => {
    const original = chart.series[index];
    return isElsewhere(index) || hasValues(own) || (own.values.length > 0 && !hasValues(original));
  });
  const isEmpty = selection.keep.length === 0 && categories.length > 0;
  return {
    ...filtered,
    series: isEmpty
      ? filtered.series.map((own) =>
          own.categories ? own : { ...own, categoriesNumeric: undefined },
        )
      : filtered.series,
    categories: pickCategories(categories, within(selection.keep, categories)),
    categoryLevels: categoryLevels?.map((level) => subset(level, selection)),
    categorySourceHidden: subset(categorySourceHidden ?? [], selection),
    subtotalIndices: subtotalIndices
      ?.map((index) => selection.remap[index] ?? -1)
      .filter((index) => index >= 0),
  };
}

/** Series with categories of their own on the other category axis keep all their points. */
function otherCategoryAxis(chart: ChartModel): (seriesIndex: number) => boolean {
  const { secondaryCatAxis, plotGroups = [], series } = chart;
  const isSecondary = (index: number) =>
    plotGroups.some(
      ({ seriesStart, seriesCount, categoryAxis }) =>
        categoryAxis === "secondary" && index >= seriesStart && index < seriesStart + seriesCount,
    );
  const hasTwoAxes =
    chartPaintRoute(chart) === "bar-combo" &&
    secondaryCatAxis !== undefined &&
    !secondaryCatAxis.hidden &&
    plotGroups.some(({ categoryAxis }) => categoryAxis === "secondary");
  // The first series with own categories that isn't on the same axis as series 0 marks the other
  // axis. With series 0 and 1 on the primary axis and series 2 on the secondary with own
  // categories, the result is true for 2 alone; −1 makes it false for all.
  const other = hasTwoAxes
    ? series.findIndex((own, index) => own.categories && isSecondary(index) !== isSecondary(0))
    : -1;
  return (index) => other >= 0 && isSecondary(index) === isSecondary(other);
}

function keepSeries(
  chart: ChartModel,
  series: readonly ChartSeries[],
  isKept: (series: ChartSeries, index: number) => boolean,
): ChartModel {
  const kept = series.map(isKept);
  let seriesStart = 0;
  // Starts are counted anew from the kept series, which relies on the groups standing in series
  // order without gaps. Groups of 2 and 1 that lose series 0 become start 0, count 1 and start 1,
  // count 1; an emptied group stays with count 0.
  const plotGroups = chart.plotGroups?.map((group): PlotGroup => {
    const end = group.seriesStart + group.seriesCount;
    const seriesCount = kept.slice(group.seriesStart, end).filter(Boolean).length;
    const moved = { ...group, seriesStart, seriesCount };
    seriesStart += seriesCount;
    return moved;
  });
  return { ...chart, plotGroups, series: series.filter((_, index) => kept[index]) };
}

function pointCount({ values, categories = [] }: ChartSeries): number {
  return Math.max(values.length, categories.length);
}

function hasValues(series: ChartSeries | undefined): boolean {
  return series?.values.some((value) => value !== null) ?? false;
}

function within(keep: readonly number[], list: readonly unknown[]): number[] {
  // Lists can be shorter than the count, and an index beyond the end would put undefined into the
  // result; the assertion in subset rests on this.
  return keep.filter((index) => index < list.length);
}

function subset<Item>(list: readonly Item[], { keep }: Selection): Item[] {
  return within(keep, list).map((index) => list[index]!);
}

function renumber<Item extends { readonly idx: number }>(
  items: readonly Item[] | undefined,
  { remap }: Selection,
): Item[] | undefined {
  return items?.flatMap((item) => {
    // An index beyond the counted points has no entry and is dropped like a hidden one.
    const idx = remap[item.idx] ?? -1;
    return idx < 0 ? [] : [{ ...item, idx }];
  });
}

function subsetSeriesPoints(series: ChartSeries, selection: Selection): ChartSeries {
  // A list that is absent stays absent rather than becoming empty.
  const cut = <Item>(list: readonly Item[] | undefined) => list && subset(list, selection);
  const { categories, dataPointColors: colors } = series;
  return {
    ...series,
    values: subset(series.values, selection),
    categories: categories && pickCategories(categories, within(selection.keep, categories)),
    categoryOuterLevels: series.categoryOuterLevels?.map((level) => subset(level, selection)),
    sourceHidden: cut(series.sourceHidden),
    // One beyond the points is that of a slice for several of them.
    dataPointColors: colors && [
      ...subset(colors, selection),
      ...colors.slice(series.values.length),
    ],
    catFormatCodes: cut(series.catFormatCodes),
    bubbleSizes: cut(series.bubbleSizes),
    dataPointOverrides: renumber(series.dataPointOverrides, selection),
    dataLabelOverrides: renumber(series.dataLabelOverrides, selection),
    errBars: series.errBars?.map((bars) => ({
      ...bars,
      plus: subset(bars.plus, selection),
      minus: subset(bars.minus, selection),
      offsets: bars.offsets && subset(bars.offsets, selection),
    })),
  };
}
