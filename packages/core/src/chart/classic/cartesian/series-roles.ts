// What each series of a cartesian chart is: a bar, a line, an area or points, on which
// side its values are measured, and with which others it shares its place.

import type { ChartModel, ChartType, PlotGroup } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { categoryNumber } from "../category-text.ts";
import { seriesColor } from "../styles/series-colors.ts";

export interface SeriesRole {
  readonly series: ChartSeries;
  readonly kind: "bar" | "line" | "area" | "scatter";
  readonly grouping: "clustered" | "stacked" | "percentStacked";
  /** Bars with one key stand side by side or are stacked; lines and areas are stacked. */
  readonly groupKey: string;
  readonly isHorizontal: boolean;
  /** Measured on the secondary value axis. */
  readonly isSecondary: boolean;
  /** Goes by the secondary category axis, or the second x axis. */
  readonly hasSecondaryCategories: boolean;
  /** The colour as six hexadecimal digits. */
  readonly color: string;
}

export interface SeriesRoles {
  readonly all: readonly SeriesRole[];
  readonly isHorizontal: boolean;
  readonly hasSecondaryValues: boolean;
  /** Whether all that is measured on an axis is stacked to 100 per cent. */
  readonly isPercent: { readonly primary: boolean; readonly secondary: boolean };
}

const horizontalTypes: ReadonlySet<ChartType> = new Set<ChartType>([
  "clusteredBarH",
  "stackedBarH",
  "stackedBarHPct",
]);

export function isXyChart({ chartType }: Pick<ChartModel, "chartType">): boolean {
  return chartType === "scatter" || chartType === "bubble";
}

export function seriesRoles(chart: ChartModel): SeriesRoles {
  const isHorizontal = horizontalTypes.has(chart.chartType);
  const groups = groupsBySeries(chart);
  const hasOwnCategories = (group: PlotGroup | undefined) =>
    group?.categoryAxis === "secondary" && !isHorizontal;
  const isOnSecondarySide = (series: ChartSeries, group: PlotGroup | undefined) =>
    series.useSecondaryAxis === true || hasOwnCategories(group);
  // Among bars that lie on their side there are no lines, and so no axis for them.
  const isPainted = (series: ChartSeries) => !isHorizontal || seriesKind(chart, series) === "bar";
  const hasSecondaryValues =
    chart.secondaryValAxis !== undefined &&
    chart.series.some(
      (series, index) => isPainted(series) && isOnSecondarySide(series, groups[index]),
    );

  const all = chart.series.map((series, index): SeriesRole => {
    const group = groups[index];
    const hasSecondaryCategories = hasOwnCategories(group);
    const kind = seriesKind(chart, series);
    const isBar = kind === "bar";
    const grouping = isBar ? barGrouping(chart, series) : lineGrouping(group);
    const stackKey = `${kind}-${grouping === "clustered" ? index : group?.seriesStart}`;
    return {
      series,
      kind,
      grouping,
      groupKey: isBar ? barGroupKey(series) : stackKey,
      isHorizontal: series.barGroupDirection ? series.barGroupDirection === "bar" : isHorizontal,
      isSecondary: hasSecondaryValues && isOnSecondarySide(series, group),
      hasSecondaryCategories,
      color: seriesColor(series, index),
    };
  });
  const isPercent = (isSecondary: boolean) => {
    const measured = all.filter((role) => role.isSecondary === isSecondary);
    return measured.length > 0 && measured.every((role) => role.grouping === "percentStacked");
  };
  return {
    all,
    isHorizontal,
    hasSecondaryValues,
    isPercent: { primary: isPercent(false), secondary: isPercent(true) },
  };
}

/** Those that stand side by side or are stacked, in their order. */
export function seriesGroups<Series extends SeriesRole>(all: readonly Series[]): Series[][] {
  const groups = new Map<string, Series[]>();
  for (const series of all) {
    const group = groups.get(series.groupKey);
    if (group) group.push(series);
    else groups.set(series.groupKey, [series]);
  }
  return [...groups.values()];
}

function groupsBySeries({ plotGroups = [] }: ChartModel): readonly (PlotGroup | undefined)[] {
  return plotGroups.flatMap((group) => Array<PlotGroup>(group.seriesCount).fill(group));
}

function seriesKind(chart: ChartModel, { seriesType }: ChartSeries): SeriesRole["kind"] {
  if (isXyChart(chart)) return "scatter";
  return seriesType ?? "bar";
}

function barGrouping({ chartType }: ChartModel, series: ChartSeries): SeriesRole["grouping"] {
  if (series.barGroupGrouping) return series.barGroupGrouping;
  if (chartType === "stackedBarPct" || chartType === "stackedBarHPct") return "percentStacked";
  return chartType.startsWith("stacked") ? "stacked" : "clustered";
}

function lineGrouping(group: PlotGroup | undefined): SeriesRole["grouping"] {
  const isStacked = group?.grouping === "stacked" || group?.grouping === "percentStacked";
  return isStacked ? group.grouping : "clustered";
}

function barGroupKey({ barGroupIndex, useSecondaryAxis }: ChartSeries): string {
  if (barGroupIndex !== undefined) return `group-${barGroupIndex}`;
  return useSecondaryAxis ? "secondary-default" : "primary-default";
}

/** Points whose x is no number count from 1. */
export function xValue({ categories }: ChartSeries, index: number): number {
  const x = categoryNumber(categories?.[index]);
  return Number.isFinite(x) ? x : index + 1;
}
