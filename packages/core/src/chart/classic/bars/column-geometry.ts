// Histograms, pareto charts and their like are columns whose points have to be worked out
// first. What comes out is a chart of plain columns and lines that is painted like any other.

import type { ValueAxis } from "../../axis-model.ts";
import type { ChartModel, ChartType } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { binHistogram } from "../statistics/histogram.ts";
import { type ParetoResult, paretoOrder } from "../statistics/pareto.ts";
import { boxColumns } from "../statistics/value-spread.ts";
import { funnelBars, regionBars, waterfallColumns } from "./floating-bars.ts";

const otherKinds: Readonly<Partial<Record<ChartType, (chart: ChartModel) => ChartModel>>> = {
  waterfall: waterfallColumns,
  funnel: funnelBars,
  boxWhisker: boxColumns,
  regionMap: regionBars,
};

export type ColumnGeometry =
  | { readonly kind: "columns"; readonly delegateChart: ChartModel }
  | { readonly kind: "tooManyInputPoints" };

const MOST_VALUES = 10_000;

/** Nothing for charts whose points can be painted as they are. */
export function chartexColumnGeometry(chart: ChartModel): ColumnGeometry | undefined {
  const { chartType, series } = chart;
  const asColumns = otherKinds[chartType];
  if (asColumns) {
    return { kind: "columns", delegateChart: { ...asColumns(chart), varyColors: false } };
  }
  if (chartType !== "pareto" && chartType !== "histogram") return undefined;
  const [first] = series;
  if (!first) return columnChart(chart, [], [], []);

  const isBar = ({ seriesType = "bar" }: ChartSeries) => seriesType === "bar";
  const line = series.find((one) => !isBar(one));
  if (chartType === "histogram") return histogramColumns(chart, first, line);
  const bars = series.filter(isBar);
  if (bars.reduce((sum, { values }) => sum + values.length, 0) > MOST_VALUES) {
    return { kind: "tooManyInputPoints" };
  }
  return paretoColumns(chart, bars, line);
}

/** The lines stand on an axis of shares if there is one. */
function columnChart(
  chart: ChartModel,
  categories: readonly string[],
  bars: readonly ChartSeries[],
  lines: readonly ChartSeries[],
): ColumnGeometry {
  const hasShareAxis = chart.chartType === "pareto";
  // An axis is there for its series, so a lone one gets a series without points.
  const overlays = hasShareAxis && lines.length === 0 ? [{ ...shareLine, values: [] }] : lines;
  const delegateChart: ChartModel = {
    ...chart,
    varyColors: false,
    categoryLevels: undefined,
    categories,
    series: [...bars, ...overlays],
    plotGroups: [
      { kind: "bar", seriesStart: 0, seriesCount: bars.length },
      {
        kind: "line",
        seriesStart: bars.length,
        seriesCount: overlays.length,
        valueAxis: hasShareAxis ? "secondary" : "primary",
      },
    ],
    secondaryValAxis: hasShareAxis ? shareAxis(chart) : chart.secondaryValAxis,
  };
  return { kind: "columns", delegateChart };
}

const shareLine = { seriesType: "line", useSecondaryAxis: true, showMarker: false } as const;

function shareAxis({ valAxis, secondaryValAxis }: ChartModel): ValueAxis {
  return {
    min: 0,
    max: 1,
    formatCode: "0%",
    fontSizeHpt: valAxis?.fontSizeHpt,
    fontFace: valAxis?.fontFace,
    fontColor: valAxis?.fontColor,
    ...secondaryValAxis,
  };
}

/** With a line of shares, the bins are ranked as other categories are. */
function histogramColumns(
  chart: ChartModel,
  series: ChartSeries,
  line: ChartSeries | undefined,
): ColumnGeometry {
  const { chartexHistogramBinning = {}, catAxis, date1904, regionalFormat } = chart;
  const bins = binHistogram(
    series.values,
    chartexHistogramBinning,
    catAxis?.formatCode || series.valFormatCode,
    date1904,
    regionalFormat,
  );
  if (bins.kind !== "bins") return bins;
  const bar = { ...series, values: bins.counts, categories: undefined, valFormatCode: undefined };
  const { categories } = bins;
  const binned: ChartModel = { ...chart, categories, categoriesNumeric: false };
  return line
    ? paretoColumns({ ...binned, chartType: "pareto" }, [bar], line)
    : columnChart(binned, categories, [bar], []);
}

/** The categories are those of the first series, in its order. */
function barsOf({ orderedSeries }: ParetoResult): ChartSeries {
  return { ...orderedSeries, categories: undefined };
}

function paretoColumns(
  chart: ChartModel,
  bars: readonly ChartSeries[],
  line: ChartSeries | undefined,
): ColumnGeometry {
  const sorted = bars.map((series) =>
    paretoOrder(series, chart.categories, chart.categoriesNumeric),
  );
  const [first] = sorted;
  const owner = sorted[chart.chartexParetoOwnerIndex ?? 0];
  if (!first?.points.length || !owner?.points.length) return columnChart(chart, [], [], []);
  const { name } = owner.series;
  const overlay = {
    name,
    ...line,
    ...shareLine,
    values: owner.series.values,
    categories: undefined,
  };
  return columnChart(
    { ...chart, categoriesNumeric: first.categoriesNumeric },
    first.categories,
    sorted.map(barsOf),
    [overlay],
  );
}
