// The layout of bars that lie on their side: categories beside the plot, values below.

import { type CategoryLabels, layoutSideLabels } from "../axes/category-labels.ts";
import { type ValueLabels, valueLabelGap } from "../axes/value-axis.ts";
import { measureDataTable } from "../legend/data-table.ts";
import { measureTitleBand } from "../texts/chart-title.ts";
import { scaleOfCategories } from "./category-scales.ts";
import {
  edgeMargin,
  frameTrial,
  type LayoutTrial,
  marginShare,
  shrinkPlot,
} from "./layout-trial.ts";
import type { CartesianLayout } from "./plot-layout.ts";

/** Points above the plot, where no label reaches over its edge. */
const topMargin = 4;

export function layoutSideways(trial: LayoutTrial): CartesianLayout {
  const { context, data, insets, rect, scale, values } = trial;
  const { chart, categories } = data;
  const { bottomTitle, sideTitle, dataTable: table, legendBands } = insets;

  const valueBand = valueBandBelow(values, scale);
  const b = valueBand + bottomTitle.band + (table?.height ?? 0);
  const t = topMargin * scale;
  const { bandH } = measureTitleBand(chart, rect.w, rect.h, scale);
  const height = rect.h - bandH - legendBands.legTopH - legendBands.legBottomH - t - b;
  const places = scaleOfCategories(context, data, categories, height, scale);
  const mostWidth = Math.max(0, rect.w / 2 - sideTitle.band - legendBands.legLeftW);
  const labels = layoutSideLabels(
    context,
    chart,
    categories.axis,
    places,
    height,
    mostWidth,
    scale,
  );
  const margin = rect.w * marginShare;
  const gap = labels.shown.length > 0 ? sideLabelGap(labels, scale) + edgeMargin * scale : margin;
  const left = labels.width + gap + sideTitle.band;
  // The last value is centred on the plot's edge.
  const right = Math.max(margin, values.width / 2 + edgeMargin * scale);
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
  return labels + edgeMargin * scale;
}

/** Between bars that lie on their side and their names. */
export function sideLabelGap({ fontPx }: CategoryLabels, scale: number): number {
  return Math.max(4 * scale, fontPx * 0.6);
}
