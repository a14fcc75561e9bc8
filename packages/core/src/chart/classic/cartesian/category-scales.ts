// Chooses how the points of a chart are spread along its other axis: by name, by date or,
// in scatter charts, by number.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { ChartModel } from "../../chart-model.ts";
import { categoryFont, labelLineHeight } from "../axes/category-labels.ts";
import { formatAxisValue } from "../axes/value-axis.ts";
import { categoryNumber } from "../category-text.ts";
import {
  type CategoryScale,
  categoryScale,
  dateScale,
  numericScale,
} from "../scales/category-scale.ts";
import type { CartesianData, NamedAxis } from "./cartesian-data.ts";
import { axisCategoryText, axisDateText, hasNumbersOnly } from "./category-source.ts";
import { isXyChart, xValue } from "./series-roles.ts";
import type { PlottedSeries } from "./stacking.ts";
import { forecastsOf, placesOfForecasts, trendPath } from "./trend-paths.ts";
import { BUBBLE_ROOM, endsOfErrorBar } from "./value-extents.ts";

/** `length` is that of the axis in canvas units. */
export function scaleOfCategories(
  context: Context2d,
  data: CartesianData,
  named: NamedAxis,
  length: number,
  scale: number,
): CategoryScale {
  const { chart, roles } = data;
  const { axis, source } = named;
  // Matches by identity, so `named` must be the very object held in `data`, not a copy of it. A
  // series that asks for secondary categories counts towards the primary axis when the chart has
  // no secondary one.
  const own = data.series.filter(
    ({ hasSecondaryCategories }) =>
      named === ((hasSecondaryCategories && data.secondaryCategories) || data.categories),
  );
  // The length check matters because `every` holds for an empty list, which would turn an axis
  // without series into a numeric one.
  const arePoints = own.length > 0 && own.every(({ kind }) => kind === "scatter");
  if (isXyChart(chart) || arePoints) return xScale(chart, named, own, length / scale);
  const isReversed = axis.orientation === "maxMin";

  // A single bar series on either axis is enough to rule this out.
  const isMidCategory =
    chart.valAxis?.crossBetween === "midCat" && roles.all.every(({ kind }) => kind !== "bar");
  // Lying bars and a reversed axis each flip the direction, so together they cancel out:
  // horizontal with "maxMin" is not flipped, horizontal without it is.
  const options = {
    isFlipped: roles.isHorizontal !== isReversed,
    isMidCategory,
    // The columns of a data table stand below the points.
    freePlaces: chart.dataTable ? 0 : placesOfForecasts(chart.series),
  };
  const count = source.texts.length;
  const isNumeric = hasNumbersOnly(source);
  // `hasNumbersOnly` is false for an empty list, so `count` is above zero where the length is
  // divided by it.
  if (axis.dateAxis && isNumeric) {
    const textOf = (serial: number) => axisDateText(chart, axis, source, serial);
    const serials = source.texts.map(categoryNumber);
    const { font, fontPx } = categoryFont(chart, axis, length / count, scale);
    // Has to be set before `measureText`, which measures in the current font of the context.
    context.font = font;
    // What one label takes up along the axis: its line height where labels are stacked, else the
    // width of the first finite date plus one font size as a gap. With 600 units, a text of 50 and
    // a font of 10, `length / room` lets 10 labels fit.
    const room = roles.isHorizontal
      ? labelLineHeight(fontPx, scale)
      : context.measureText(textOf(serials.find(Number.isFinite) ?? 0).text).width + fontPx;
    const dates = dateScale(serials, textOf, axis.dateAxis, length / room, chart.date1904, options);
    // Without a date scale the dates are spread by name, like other categories.
    if (dates) return dates;
  }
  const textOf = (index: number) => axisCategoryText(chart, axis, source, index);
  return categoryScale(count, textOf, options, isNumeric);
}

/** `all` are the series that go by the axis. */
function xScale(
  chart: ChartModel,
  { axis }: NamedAxis,
  all: readonly PlottedSeries[],
  lengthPt: number,
): CategoryScale {
  // Inverted bounds let the first x set both, and leave `low` above `high` when nothing was
  // joined.
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  const join = (x: number) => {
    low = Math.min(low, x);
    high = Math.max(high, x);
  };
  // The axis must also reach the ends of horizontal error bars, which are distances from their
  // point, and the forecast trend lines.
  for (const own of all) {
    const xOf = (index: number) => xValue(own.series, index);
    const bars = own.errorBars.filter(({ direction }) => direction === "x");
    for (const index of own.series.values.keys()) {
      const x = xOf(index);
      join(x);
      for (const one of bars) for (const at of endsOfErrorBar(one, index)) join(x + at);
    }
    for (const trendLine of forecastsOf(own.series))
      for (const [x] of trendPath(own, trendLine, xOf).path) join(x);
  }
  const room = chart.chartType === "bubble" ? (high - low) * BUBBLE_ROOM : 0;
  const { min, max, majorUnit, minorUnit, logBase } = axis.scale ?? {};
  const hasData = low <= high;
  // Room for bubbles does not pull an axis of positive data below zero: with a room of 3, a low of
  // 1 starts at 0, but a low of -1 starts at -4.
  const start = low < 0 ? low - room : Math.max(0, low - room);
  return numericScale(
    {
      dataMin: hasData ? start : 0,
      dataMax: hasData ? high + room : 1,
      explicitMin: min,
      explicitMax: max,
      axisLenPt: lengthPt,
      axisOrientation: "horizontal",
      majorUnit,
      minorUnit,
      needMinor: axis.minorTickMark !== undefined || axis.minorGridlines === true,
      mayLeaveZero: true,
      logBase,
      reversed: axis.orientation === "maxMin",
    },
    (value) => formatAxisValue(chart, axis, value, false),
  );
}
