// The layout of bars that lie on their side: categories beside the plot, values below.

import { type CategoryLabels, layoutSideLabels } from "../axes/category-labels.ts";
import { levelsHeight } from "../axes/category-levels.ts";
import { type ValueLabels, valueLabelGap } from "../axes/value-axis.ts";
import { measureDataTable } from "../legend/data-table.ts";
import { measureTitleBand } from "../texts/chart-title.ts";
import {
  categoryAxisPlace,
  labelOverflow,
  leftOfPlot,
  secondaryValueAxisPlace,
  valueAxisPlace,
} from "./axis-places.ts";
import type { CartesianLayout } from "./cartesian-layout.ts";
import { scaleOfCategories } from "./category-scales.ts";
import {
  EDGE_MARGIN,
  frameTrial,
  type LayoutTrial,
  MARGIN_SHARE,
  shrinkPlot,
} from "./layout-trial.ts";

/**
 * The space above and below the plot is settled first, because the height that is left decides how
 * the categories are spread and so how wide their names come out. Only then can the left and right
 * margins be found. Lengths that aren't known yet come from `guess`.
 */
export function layoutSideways(trial: LayoutTrial): CartesianLayout {
  const { context, data, insets, rect, scale, values, secondaryValues, guess } = trial;
  const { chart, categories } = data;
  const { bottomTitle, sideTitle, secondarySideTitle, dataTable: table, legendBands } = insets;

  // The real height isn't known here, as it depends on the very band that this place leads to, so
  // the categories are scaled to the guessed length.
  const valuePlace = valueAxisPlace(data, () =>
    scaleOfCategories(context, data, categories, guess.categoryLength, scale),
  );
  const valueBand = labelOverflow(
    valuePlace.labels,
    valueLabelBand(values, scale),
    guess.categoryLength,
  );
  const secondaryPlace = secondaryValueAxisPlace(data, valuePlace, insets.isMirrored);
  const secondaryBand = labelOverflow(
    secondaryPlace,
    secondaryValues ? valueLabelBand(secondaryValues, scale) : 0,
    guess.categoryLength,
  );
  const edge = EDGE_MARGIN * scale;
  // An outward direction above zero points down here. With a secondary axis the primary one takes
  // the opposite side; without one its own labels decide. The titles below swap with it.
  const isPrimaryAbove = secondaryValues
    ? secondaryPlace.outward > 0
    : valuePlace.labels.outward < 0;
  const lyingBarTitles = {
    above: isPrimaryAbove ? bottomTitle : secondarySideTitle,
    below: isPrimaryAbove ? secondarySideTitle : bottomTitle,
    labelsAbove: valueBand.before + secondaryBand.before,
  };
  const below = valueBand.after + secondaryBand.after + edge + lyingBarTitles.below.band;
  // The table is counted with its height as estimated before the layout; what it needs beyond that
  // is taken off the plot at the end.
  const b = below + (table?.height ?? 0);
  const t = lyingBarTitles.labelsAbove + edge + lyingBarTitles.above.band;
  const { bandH } = measureTitleBand(chart, rect, scale);
  const height = rect.h - bandH - legendBands.legTopH - legendBands.legBottomH - t - b;
  const places = scaleOfCategories(context, data, categories, height, scale);
  const free = rect.w - legendBands.legLeftW - legendBands.legRightW;
  // Names get at most half of the free width, less the title beside them: 400 free and a title of
  // 20 leave 180. A wide title can't make it negative.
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
  const gap = labels.shown.length > 0 ? sideLabelGap(labels, scale) + edge : margin;
  // Beside an axis in the middle of the plot the names need less room outside it.
  const axisPlace = categoryAxisPlace(data, values.values);
  const hasLevels = labels.shown.length > 0 && !chart.catAxis?.noMultiLevelLabels;
  const outerLevels = hasLevels ? categories.source.levels : [];
  // Outer levels need an unbroken strip, so with them the names leave an axis inside the plot and
  // go to its left.
  const categoryPlace = outerLevels.length > 0 ? leftOfPlot(axisPlace) : axisPlace;
  const across = labels.height + gap + levelsHeight(outerLevels, labels, scale);
  const names = labelOverflow(categoryPlace.labels, across, guess.valueLength);
  // The first and the last value are centred on the plot's edges.
  const overhang = values.width / 2 + edge;
  // The title adds to the names, but the overhang doesn't add to either: a margin of 10, names of
  // 60, a title of 20 and an overhang of 15 give 80.
  const left = Math.max(Math.max(margin, names.before) + sideTitle.band, overhang);
  const right = Math.max(margin, names.after, overhang);
  const pad = { t, r: right, b, l: Math.max(left, table?.leftWidth ?? 0) };
  // At the top only the labels of the secondary axis count here, without the title and the edge.
  const outer = { ...pad, t: secondaryBand.before };
  const frame = frameTrial(trial, pad, outer);

  // A column is as wide as the framed plot allows, so the table can't be measured before this
  // point.
  const columnWidth = frame.plotRect.pw / chart.categories.length;
  const dataTable = measureDataTable(context, chart, table, columnWidth, scale);
  const tableExcess = Math.max(0, (dataTable?.totalHeight ?? 0) - (table?.height ?? 0));
  return {
    insets,
    frame,
    plot: shrinkPlot(trial, frame, tableExcess),
    valueAxisPlace: valuePlace,
    lyingBarTitles,
    categoryAxisPlace: categoryPlace,
    values,
    secondaryValues,
    categories: places,
    categoryLabels: labels,
    outerLevels,
    secondaryCategories: undefined,
    dataTable,
  };
}

/** The height that the value labels take above or below the plot. */
export function valueLabelBand(values: ValueLabels, scale: number): number {
  // Without labels there is no gap to keep either.
  if (values.texts.length === 0) return 0;
  return valueLabelGap(values, false, scale, true) + values.height - values.fontPx / 2;
}

/** The distance between bars that lie on their side and their names. */
export function sideLabelGap({ fontPx }: CategoryLabels, scale: number): number {
  // Small fonts keep the least distance: at scale 1 a font of 10 gives 6, but one of 6 gives 4
  // instead of 3.6.
  return Math.max(4 * scale, fontPx * 0.6);
}
