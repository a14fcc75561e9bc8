// Sorts the categories of a series by what they contribute, and tells how much the first
// of them make up together.

import type { ChartSeries } from "../../series-model.ts";
import { isNumericCategory, pickCategories, setCategorySideData } from "./category-side-data.ts";

interface ParetoPoint {
  readonly sourceIndex: number;
  readonly value: number;
  /** What this point and all before it make up of the whole. */
  readonly cumulativeFraction: number;
}

/**
 * The points cover the sorted values alone. Categories and both series may be longer, as they also
 * hold the blanks at their end.
 */
export interface ParetoResult {
  readonly points: readonly ParetoPoint[];
  readonly categories: readonly string[];
  /** Absent for a mixed list, whose flags are its side data. */
  readonly categoriesNumeric?: boolean | undefined;
  /** The series in its new order, for the bars. */
  readonly orderedSeries: ChartSeries;
  /** The same with the cumulative fractions, for the line. */
  readonly series: ChartSeries;
}

export function paretoOrder(
  series: ChartSeries,
  chartCategories: readonly string[],
  chartCategoriesNumeric?: boolean,
): ParetoResult {
  // Zero stays in, while negative and non-finite values drop out. The index is kept because all
  // later lookups go by the place in the given series.
  const valued = series.values.flatMap((value, sourceIndex) =>
    value !== null && Number.isFinite(value) && value >= 0 ? [{ value, sourceIndex }] : [],
  );
  valued.sort((one, other) => other.value - one.value || one.sourceIndex - other.sourceIndex);
  const fractions = cumulativeFractions(valued.map(({ value }) => value));
  // The series' own label comes first, then the chart's, then the position counted from 1, so that
  // index 2 reads "3".
  const categoryAt = (index: number) =>
    series.categories?.[index] ?? chartCategories[index] ?? String(index + 1);
  const points = valued.map(
    ({ value, sourceIndex }, at): ParetoPoint => ({
      sourceIndex,
      value,
      cumulativeFraction: fractions[at]!,
    }),
  );

  // Only a null with a non-empty chart category is kept as a blank. A negative value or NaN gets
  // no place in the order at all.
  const hasNoValue = (index: number) => series.values[index] === null && chartCategories[index];
  const order = [
    ...valued.map(({ sourceIndex }) => sourceIndex),
    ...[...series.values.keys()].filter(hasNoValue),
  ];

  const categories = order.map(categoryAt);
  // A flag must come from the same list as its label, which is why this follows the order of
  // categoryAt.
  const numeric = order.map((index) => {
    if (series.categories?.[index] !== undefined) {
      return isNumericCategory(series.categories, index, series.categoriesNumeric);
    }
    return index < chartCategories.length
      ? isNumericCategory(chartCategories, index, chartCategoriesNumeric)
      : false;
  });
  const isMixed = new Set(numeric).size > 1;
  // Must be set on the array that is returned, since the flags are looked up by that array itself.
  if (isMixed) setCategorySideData(categories, { numeric });

  const orderedSeries = reorderPoints(series, order);
  const byIndex = new Map(points.map((point) => [point.sourceIndex, point]));
  let reached = 0;
  // Blanks have no point of their own, so they carry on the share reached so far and the line
  // stays level over them. It is 0 when there are no points.
  const shares = order.map((index) => {
    reached = byIndex.get(index)?.cumulativeFraction ?? reached;
    return reached;
  });
  return {
    points,
    categories,
    categoriesNumeric: !isMixed && numeric[0] ? true : undefined,
    orderedSeries: {
      ...orderedSeries,
      values: order.map((index) => byIndex.get(index)?.value ?? null),
    },
    series: { ...orderedSeries, values: shares },
  };
}

/** Values are taken against the largest, so that no sum overflows. */
function cumulativeFractions(values: readonly number[]): number[] {
  const largest = values.reduce((most, value) => Math.max(most, value), 0);
  if (largest === 0) return values.map(() => 0);
  // Two values of 1e308 would add up to Infinity; divided by the largest they give 2.
  const total = values.reduce((sum, value) => sum + value / largest, 0);
  let sum = 0;
  return values.map((value) => {
    sum += value / largest;
    // The sum adds the same parts in the same order as the total, so the last value reaches it
    // exactly and ends at 1. For 5 and 3 the parts are 1 and 0.6, and the shares 1 / 1.6 = 0.625
    // and 1.
    return sum >= total ? 1 : sum / total;
  });
}

function reorderPoints(series: ChartSeries, order: readonly number[]): ChartSeries {
  const places = new Map(order.map((index, place) => [index, place]));
  const pick = <Item>(list: readonly (Item | null)[] | undefined) =>
    list && order.map((index) => list[index] ?? null);
  const renumber = <Item extends { readonly idx: number }>(items: readonly Item[] | undefined) =>
    items?.flatMap((item) => {
      // Overrides name their point by index and must move with it: if point 3 comes first, its
      // override gets idx 0. Overrides of points that were left out are dropped.
      const idx = places.get(item.idx);
      return idx === undefined ? [] : [{ ...item, idx }];
    });
  const { categories, catFormatCodes } = series;
  return {
    ...series,
    categories: categories && pickCategories(categories, order),
    catFormatCodes: catFormatCodes && order.map((index) => catFormatCodes[index] ?? ""),
    dataPointColors: pick(series.dataPointColors),
    dataPointOverrides: renumber(series.dataPointOverrides),
    dataLabelOverrides: renumber(series.dataLabelOverrides),
  };
}
