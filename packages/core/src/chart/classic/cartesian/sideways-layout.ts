// The layout of bars that lie on their side: categories beside the plot, values below.

import type { ChartModel } from "../../chart-model.ts";
import { type CategoryLabels, layoutSideLabels } from "../axes/category-labels.ts";
import { type ValueLabels, valueLabelGap } from "../axes/value-axis.ts";
import { clamp } from "../chart-units.ts";
import { measureDataTable } from "../legend/data-table.ts";
import type { ValueScale } from "../scales/value-scale.ts";
import { measureTitleBand } from "../texts/chart-title.ts";
import type { CartesianData } from "./cartesian-data.ts";
import type { CartesianLayout } from "./cartesian-layout.ts";
import { scaleOfCategories } from "./category-scales.ts";
import {
  EDGE_MARGIN,
  frameTrial,
  type LayoutTrial,
  MARGIN_SHARE,
  shrinkPlot,
} from "./layout-trial.ts";

/** Points above the plot, where no label reaches over its edge. */
const TOP_MARGIN = 4;

export function layoutSideways(trial: LayoutTrial): CartesianLayout {
  const { context, data, insets, rect, scale, values, guess } = trial;
  const { chart, categories } = data;
  const { bottomTitle, sideTitle, dataTable: table, legendBands } = insets;

  const valueBand = valueBandBelow(values, scale);
  const b = valueBand + bottomTitle.band + (table?.height ?? 0);
  const t = TOP_MARGIN * scale;
  const { bandH } = measureTitleBand(chart, rect.w, rect.h, scale);
  const height = rect.h - bandH - legendBands.legTopH - legendBands.legBottomH - t - b;
  const places = scaleOfCategories(context, data, categories, height, scale);
  const free = rect.w - legendBands.legLeftW - legendBands.legRightW;
  const mostWidth = Math.max(0, free / 2 - sideTitle.band);
  const labels = layoutSideLabels(
    context,
    chart,
    categories.axis,
    places,
    height,
    mostWidth,
    scale,
  );
  const margin = rect.w * MARGIN_SHARE;
  const gap = labels.shown.length > 0 ? sideLabelGap(labels, scale) + EDGE_MARGIN * scale : margin;
  // Beside an axis in the middle of the plot the names need less room left of it.
  const besideAxis = sideLabelsStart(chart, data, values.values) * guess.valueLength;
  const left = Math.max(margin, labels.width + gap - besideAxis) + sideTitle.band;
  // The last value is centred on the plot's edge.
  const right = Math.max(margin, values.width / 2 + EDGE_MARGIN * scale);
  const pad = { t, r: right, b, l: Math.max(left, table?.leftWidth ?? 0) };
  const outer = { t: 0, r: right, b: valueBand + bottomTitle.band, l: left };
  const frame = frameTrial(trial, pad, outer);

  const columnWidth = frame.plotRect.pw / chart.categories.length;
  const dataTable = measureDataTable(context, chart, columnWidth, scale);
  const tableExcess = Math.max(0, (dataTable?.totalHeight ?? 0) - (table?.height ?? 0));
  return {
    insets,
    frame,
    plot: shrinkPlot(trial, frame, tableExcess),
    values,
    secondaryValues: undefined,
    categories: places,
    categoryLabels: labels,
    outerLevels: [],
    secondaryCategories: undefined,
    dataTable,
  };
}

export function valueBandBelow(values: ValueLabels, scale: number): number {
  const labels = values.texts.length
    ? valueLabelGap(values, false, scale, true) + values.fontPx / 2
    : 0;
  return labels + EDGE_MARGIN * scale;
}

/** The place of the names' right end as a fraction of the plot. */
export function sideLabelsStart(
  chart: ChartModel,
  { categories }: Pick<CartesianData, "categories">,
  values: ValueScale,
): number {
  const crossing = clamp(values.frac(primaryCrossing(chart, values)), 0, 1);
  const isBeside = (categories.axis.tickLabelPos ?? "nextTo") === "nextTo" && crossing < 1;
  return isBeside ? crossing : 0;
}

export function primaryCrossing(
  { valAxisCrosses, valAxisCrossesAt }: ChartModel,
  { min, max }: ValueScale,
): number {
  if (Number.isFinite(valAxisCrossesAt)) return clamp(valAxisCrossesAt ?? 0, min, max);
  if (valAxisCrosses === "min") return min;
  return valAxisCrosses === "max" ? max : clamp(0, min, max);
}

/** Between bars that lie on their side and their names. */
export function sideLabelGap({ fontPx }: CategoryLabels, scale: number): number {
  return Math.max(4 * scale, fontPx * 0.6);
}
