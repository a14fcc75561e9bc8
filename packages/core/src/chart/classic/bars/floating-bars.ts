// Waterfalls and funnels: bars that don't stand on their axis. A step of a waterfall begins
// where the last one ended; the bars of a funnel are centred on each other.

import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";

type StepKind = 0 | 1 | 2;
const stepNames = ["Increase", "Decrease", "Total"] as const;

/** One series for each kind of step, so that the legend can tell them. */
export function waterfallColumns(chart: ChartModel): ChartModel {
  const [steps] = chart.series;
  if (!steps) return { ...chart, chartType: "clusteredColumn" };
  const totals = new Set(chart.subtotalIndices);
  const starts: number[] = [];
  const kinds: StepKind[] = [];
  let level = 0;
  for (const [index, value] of steps.values.entries()) {
    const isTotal = totals.has(index);
    const size = value ?? 0;
    starts.push(isTotal ? 0 : level);
    kinds.push(isTotal ? 2 : size < 0 ? 1 : 0);
    level = isTotal ? size : level + size;
  }
  const colors = chart.chartexWaterfall?.colors;
  const series = stepNames.flatMap((name, kind): ChartSeries[] => {
    if (!kinds.includes(kind as StepKind)) return [];
    const values = steps.values.map((value, index) => (kinds[index] === kind ? value : null));
    return [{ ...steps, name, values, starts, ...(colors && { color: colors[kind] }) }];
  });
  return {
    ...chart,
    ...ofBars(series),
    chartType: "clusteredColumn",
    barOverlap: 100,
  };
}

/** The first bar is at the top; their common middle is where the axis has its zero. */
export function funnelBars(chart: ChartModel): ChartModel {
  const { valAxis, catAxis } = chart;
  const largest = Math.max(0, ...(chart.series[0]?.values ?? []).map((value) => value ?? 0));
  const series = chart.series.slice(0, 1).map((own) => ({
    ...own,
    barGroupDirection: "bar" as const,
    starts: own.values.map((value) => -(value ?? 0) / 2),
    ...(own.seriesDataLabels && {
      seriesDataLabels: { position: "ctr" as const, ...own.seriesDataLabels },
    }),
  }));
  return {
    ...chart,
    ...ofBars(series),
    chartType: "clusteredBarH",
    catAxis: {
      ...catAxis,
      orientation: catAxis?.orientation === "maxMin" ? "minMax" : "maxMin",
      crosses: "min",
    },
    valAxis: {
      ...valAxis,
      min: -largest / 2 || undefined,
      max: largest / 2 || undefined,
      hidden: true,
      majorGridlines: false,
    },
  };
}

/** The numbers of a map by their names, for when its shapes cannot be had. */
export function regionBars(chart: ChartModel): ChartModel {
  const rows = chart.chartexRegionMap?.rows ?? [];
  const series = chart.series.slice(0, 1).map((own) => ({
    ...own,
    barGroupDirection: "bar" as const,
    values: rows.map(({ value }) => value),
  }));
  return {
    ...chart,
    ...ofBars(series),
    chartType: "clusteredBarH",
    categories: rows.map(({ region }) => region),
    categoriesNumeric: false,
    catAxis: { ...chart.catAxis, orientation: "maxMin", hidden: false, tickLabelPos: "nextTo" },
  };
}

function ofBars(series: readonly ChartSeries[]): Pick<ChartModel, "series" | "plotGroups"> {
  return { series, plotGroups: [{ kind: "bar", seriesStart: 0, seriesCount: series.length }] };
}
