// The layout of charts whose values grow upwards: values beside the plot, categories below.

import { layoutCategoryLabels, noCategoryLabels } from "../axes/category-labels.ts";
import { levelsHeight } from "../axes/category-levels.ts";
import { labelGap } from "../axes/label-gap.ts";
import { type ValueLabels, valueLabelGap } from "../axes/value-axis.ts";
import { measureDataTable } from "../legend/data-table.ts";
import {
  type AxisPlace,
  belowPlot,
  categoryAxisPlace,
  labelOverflow,
  valueAxisPlace,
} from "./axis-places.ts";
import type { CartesianLayout, SecondaryCategoryLayout } from "./cartesian-layout.ts";
import { scaleOfCategories } from "./category-scales.ts";
import {
  EDGE_MARGIN,
  frameTrial,
  type LayoutTrial,
  MARGIN_SHARE,
  shrinkPlot,
} from "./layout-trial.ts";
import { secondaryCategoryBands, secondaryCrossing } from "./secondary-bands.ts";

/**
 * The widths beside the plot come first, as the category labels can only be laid out once the
 * plot's width is known. Their height isn't part of `pad`; `shrinkPlot` takes it off the framed
 * plot at the end.
 */
export function layoutUpright(trial: LayoutTrial): CartesianLayout {
  const { context, data, insets, rect, scale, values, secondaryValues, guess } = trial;
  const { chart, categories } = data;
  const { bottomTitle, sideTitle, secondarySideTitle, dataTable: table } = insets;

  // Without labels the band is zero, with neither gap nor edge.
  const labelBand = (labels: ValueLabels | undefined, isSecondary: boolean) =>
    labels?.texts.length
      ? labels.width + valueLabelGap(labels, isSecondary, scale) + EDGE_MARGIN * scale
      : 0;
  const valuePlace = valueAxisPlace(data, () =>
    scaleOfCategories(context, data, categories, guess.categoryLength, scale),
  );
  const primary = labelOverflow(valuePlace.labels, labelBand(values, false), guess.categoryLength);
  const secondary = labelBand(secondaryValues, true) + secondarySideTitle.band;
  // In a mirrored chart the secondary axis and its title stand on the left, and the title of the
  // primary one moves to the right.
  const [left, right] = insets.isMirrored
    ? [primary.before + secondary, primary.after + sideTitle.band]
    : [primary.before + sideTitle.band, primary.after + secondary];
  const margin = rect.w * MARGIN_SHARE;
  const edge = EDGE_MARGIN * scale;
  // The largest need wins, they don't add up: 40 for the axis, a margin of 10 and an overhang of
  // 45 with an edge of 3 give 48. On the right the margin is added to the axis first.
  const l = Math.max(left, table?.leftWidth ?? 0, margin, guess.labelOverhang.left + edge);
  const r = Math.max(right + margin, guess.labelOverhang.right + edge);

  const axisPlace = categoryAxisPlace(data, values.values);
  // This has to come before `pad`, which needs its bands above and below. The frame doesn't exist
  // yet, so the width is what the side margins leave.
  const secondaryCategories = layoutSecondaryCategories(trial, rect.w - l - r, axisPlace);
  const bands = secondaryCategories?.bands;
  // The highest value is centred on the plot's upper edge, so half of its label stands above it.
  const above = values.height / 2 + 2 * scale;
  const below = bottomTitle.band + (bands?.secondaryBottomBandH ?? 0);
  const pad = {
    t: above + (bands?.secondaryTopBandH ?? 0),
    r,
    b: below + (table?.height ?? 0) + EDGE_MARGIN * scale,
    l,
  };
  // Unlike `pad` this leaves out the bands of the secondary categories and the margin on the
  // right. Without a table one line of the value font is kept at the bottom.
  const outer = {
    t: above,
    r: right,
    b: bottomTitle.band + (table?.height ?? values.fontPx),
    l: Math.max(left, table?.leftWidth ?? 0),
  };
  const frame = frameTrial(trial, pad, outer);

  const { pw } = frame.plotRect;
  const places = scaleOfCategories(context, data, categories, pw, scale);
  // A title from top to bottom may leave the labels much less than others do.
  const free = rect.h - (bottomTitle.title?.stacked ? bottomTitle.band : 0);
  // With a data table no names are laid out along the axis.
  const labels = table
    ? noCategoryLabels
    : layoutCategoryLabels(context, chart, categories.axis, places, pw, free, scale);
  const isShown = labels.shown.length > 0;
  const outerLevels = isShown && !chart.catAxis?.noMultiLevelLabels ? categories.source.levels : [];
  // Outer levels belong below the whole plot, so with them the names don't stay at an axis that
  // crosses it higher up.
  const categoryPlace = outerLevels.length > 0 ? belowPlot(axisPlace) : axisPlace;
  const labelHeight = isShown
    ? labelGap(categories.axis, labels.fontPx, scale) +
      labels.height +
      levelsHeight(outerLevels, labels, scale)
    : 0;
  // For an axis inside the plot only the part of the names that sticks out counts. How far that is
  // depends on the length of the value axis, which is still a guess here.
  const overflow = labelOverflow(categoryPlace.labels, labelHeight, guess.valueLength);
  // Where no names hang below the plot its lowest value still does by half.
  const lowest = Math.max(overflow.after, values.height / 2);
  const dataTable = measureDataTable(context, chart, table, pw / chart.categories.length, scale);
  // The estimated height is already in `pad`, so only the excess shrinks the plot: 40 estimated
  // and 55 measured take off 15. A lower table gives nothing back.
  const tableExcess = Math.max(0, (dataTable?.totalHeight ?? 0) - (table?.height ?? 0));
  return {
    insets,
    frame,
    plot: shrinkPlot(trial, frame, lowest + tableExcess, overflow.before),
    valueAxisPlace: valuePlace,
    lyingBarTitles: undefined,
    categoryAxisPlace: categoryPlace,
    values,
    secondaryValues,
    categories: places,
    categoryLabels: labels,
    outerLevels,
    secondaryCategories,
    dataTable,
  };
}

/**
 * The result feeds the margins of the caller, so it is worked out with a width and a value length
 * that come before the final frame.
 */
function layoutSecondaryCategories(
  { context, data, insets, rect, scale, values, secondaryValues, guess }: LayoutTrial,
  width: number,
  primary: AxisPlace,
): SecondaryCategoryLayout | undefined {
  const { chart, secondaryCategories: named } = data;
  if (!named) return undefined;
  const places = scaleOfCategories(context, data, named, width, scale);
  const { axis } = named;
  // A hidden axis still places its series, so the scale is returned, but without bands it takes no
  // room.
  if (axis.hidden || places.count === 0) {
    return { scale: places, labels: noCategoryLabels, bands: undefined };
  }
  const labels = layoutCategoryLabels(context, chart, axis, places, width, rect.h, scale);
  const { values: across } = secondaryValues ?? values;
  // The fraction counts from the lower end of the values and `primary.line.at` from the upper one:
  // 0.3 here and 0.7 there are the same line.
  const fraction = across.frac(secondaryCrossing(chart, across));
  // Where both would be the same line across the plot, the second stands below the plot.
  const isShared =
    !data.categories.axis.hidden && fraction < 1 && Math.abs(1 - fraction - primary.line.at) < 1e-9;
  // Zero is the lower end of the value axis. An axis at the very top has a fraction of 1 and is
  // never moved.
  const crossing = isShared ? 0 : fraction;
  const title = insets.secondaryCategoryTitle;
  const { valueLength } = guess;
  const bands = secondaryCategoryBands(axis, labels, title, crossing, valueLength, rect.h, scale);
  return { scale: places, labels, bands };
}
