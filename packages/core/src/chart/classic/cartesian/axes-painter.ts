// The axes around a plot with their labels and titles. The category axis stands where
// its value axis has the value that it crosses at, usually zero.

import { type AxisTitle, paintAxisTitleText } from "../axes/axis-title.ts";
import { paintCategoryAxisLine } from "../axes/category-axis.ts";
import { paintCategoryLabels, paintSideLabels } from "../axes/category-labels.ts";
import { levelsHeight, paintCategoryLevels } from "../axes/category-levels.ts";
import { labelGap } from "../axes/label-gap.ts";
import { axisTextColor, paintValueAxis, valueLabelGap } from "../axes/value-axis.ts";
import { clamp } from "../chart-units.ts";
import type { CartesianData } from "./cartesian-data.ts";
import type { CartesianLayout } from "./cartesian-layout.ts";
import type { PlotSpace } from "./plot-space.ts";
import { secondaryCrossing } from "./secondary-bands.ts";
import { isXyChart } from "./series-roles.ts";
import {
  primaryCrossing,
  sideLabelGap,
  sideLabelsStart,
  valueBandBelow,
} from "./sideways-layout.ts";

export function paintValueAxes(
  { context, chart, plot, scale }: PlotSpace,
  { roles }: CartesianData,
  { insets, values, secondaryValues, categories }: CartesianLayout,
): void {
  const side = insets.isMirrored ? "right" : "left";
  const gap = (labels: typeof values, isSecondary: boolean) =>
    valueLabelGap(labels, isSecondary, scale, roles.isHorizontal);
  // Between negative and positive x values a scatter chart has its axis at zero by itself.
  const { crosses, crossesAt = 0 } = chart.catAxisScale ?? {};
  const isInside = isXyChart(chart) && crosses === undefined;
  const across = isInside ? clamp(categories.fractionOf(crossesAt), 0, 1) : 0;
  const position = across > 0 && across < 1 ? plot.x + across * plot.w : undefined;
  paintValueAxis(
    context,
    values,
    roles.isHorizontal ? "bottom" : side,
    plot,
    gap(values, false),
    scale,
    axisTextColor,
    position,
  );
  if (!secondaryValues) return;
  const otherSide = insets.isMirrored ? "left" : "right";
  const color = values.axis.fontColor ?? axisTextColor;
  paintValueAxis(
    context,
    secondaryValues,
    otherSide,
    plot,
    gap(secondaryValues, true),
    scale,
    color,
  );
}

/** Returns how far everything reaches that hangs below the plot. */
export function paintCategoryAxes(
  space: PlotSpace,
  data: CartesianData,
  layout: CartesianLayout,
): number {
  const { context, plot, scale, chart } = space;
  const { categories, categoryLabels: labels, values, outerLevels } = layout;
  const { axis } = data.categories;
  const crossing = clamp(values.values.frac(primaryCrossing(chart, values.values)), 0, 1);
  const place = { plot, labelSkip: labels.skip };
  if (data.roles.isHorizontal) {
    const position = plot.x + crossing * plot.w;
    const outward = { dx: -1, dy: 0 };
    paintCategoryAxisLine(context, axis, categories, { ...place, position, outward }, scale);
    const start = sideLabelsStart(chart, data, values.values);
    const right = plot.x + start * plot.w - sideLabelGap(labels, scale);
    paintSideLabels(context, labels, plot, right, scale);
    return plot.y + plot.h + valueBandBelow(values, scale);
  }
  const bottom = plot.y + plot.h;
  const position = bottom - crossing * plot.h;
  const outward = { dx: 0, dy: 1 };
  paintCategoryAxisLine(context, axis, categories, { ...place, position, outward }, scale);
  if (labels.shown.length === 0) return bottom;
  // Labels of an axis at the very top would lie on the plot.
  const isNextTo = (axis.tickLabelPos ?? "nextTo") === "nextTo" && crossing < 1;
  const start = isNextTo && outerLevels.length === 0 ? position : bottom;
  const top = start + labelGap(axis, labels.fontPx, scale);
  paintCategoryLabels(context, labels, plot, top, false, scale);
  const end = top + labels.height;
  if (outerLevels.length > 0) {
    paintCategoryLevels(context, axis, outerLevels, categories, labels, plot, bottom, end, scale);
  }
  return Math.max(bottom, end + levelsHeight(outerLevels, labels, scale));
}

/** `below` is where the labels of the primary axis end. */
export function paintSecondaryCategoryAxis(
  space: PlotSpace,
  data: CartesianData,
  { secondaryCategories: layout, secondaryValues, insets }: CartesianLayout,
  below: number,
): void {
  const named = data.secondaryCategories;
  if (!named || !layout?.bands || !secondaryValues) return;
  const { context, chart, plot, scale, rect } = space;
  const { axisSide, labelSide, gap } = layout.bands;
  const fraction = secondaryValues.values.frac(secondaryCrossing(chart, secondaryValues.values));
  const position = axisSide === "bottom" ? below : plot.y + (1 - fraction) * plot.h;
  const isAbove = labelSide === "top";
  const outward = { dx: 0, dy: isAbove ? -1 : 1 };
  const place = { plot, position, outward, labelSkip: layout.labels.skip };
  paintCategoryAxisLine(context, named.axis, layout.scale, place, scale);
  const start = { top: plot.y, bottom: below, inside: position }[labelSide];
  const edge = start + outward.dy * gap;
  paintCategoryLabels(context, layout.labels, plot, edge, isAbove, scale);
  const title = insets.secondaryCategoryTitle;
  if (!title) return;
  const y = edge + outward.dy * (layout.labels.height + 2 * scale + title.reach / 2);
  paintAxisTitleText(context, chart, title, plot.x + plot.w / 2, y, rect, scale);
}

export function paintAxisTitles(
  { context, chart, plot, rect, scale }: PlotSpace,
  { insets, secondaryValues }: Pick<CartesianLayout, "insets" | "secondaryValues">,
): void {
  const { bottomTitle, sideTitle, secondarySideTitle, legendBands, isMirrored } = insets;
  const { legLeftW, legRightW, legBottomH } = legendBands;
  const middle = plot.y + plot.h / 2;
  const paint = (title: AxisTitle | undefined, x: number, y: number) => {
    if (title) paintAxisTitleText(context, chart, title, x, y, rect, scale);
  };
  const beside = (band: number, isLeft: boolean) =>
    isLeft ? rect.x + legLeftW + band / 2 + 2 : rect.x + rect.w - legRightW - band / 2 - 2;
  paint(
    bottomTitle.title,
    plot.x + plot.w / 2,
    rect.y + rect.h - legBottomH - bottomTitle.band / 2,
  );
  paint(sideTitle.title, beside(sideTitle.band, !isMirrored), middle);
  if (!secondaryValues) return;
  paint(secondarySideTitle.title, beside(secondarySideTitle.band, isMirrored), middle);
}
