// Which texts and dates the category axes show. A series on the secondary axis may bring
// categories of its own; everything else goes by those of the chart.

import { formatBuiltinDate } from "../../../excel-number-format/built-in-dates.ts";
import {
  formatNumberWithCode,
  formatTextValueWithCode,
} from "../../../excel-number-format/format-number.ts";
import { asFormatted, type FormattedText } from "../../../excel-number-format/formatted-text.ts";
import { isGeneralCode } from "../../../excel-number-format/general-section.ts";
import type { CategoryAxis } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { categoryText, seriesWithFormats } from "../category-text.ts";
import { isNumericCategory } from "../statistics/category-side-data.ts";
import type { SeriesRoles } from "./series-roles.ts";

const BUILTIN_DATE = 14;

export interface CategorySource {
  readonly texts: readonly string[];
  readonly levels: readonly (readonly string[])[];
  readonly isNumeric: (index: number) => boolean;
  /** Whose formats the labels take when their axis has none. */
  readonly series: ChartSeries | undefined;
}

function chartSource(chart: ChartModel): CategorySource {
  const { categories, categoriesNumeric, categoryLevels = [] } = chart;
  return {
    texts: categories,
    levels: categoryLevels.slice(1),
    isNumeric: (index) => isNumericCategory(categories, index, categoriesNumeric),
    series: seriesWithFormats(chart),
  };
}

function seriesSource(series: ChartSeries): CategorySource {
  const { categories = [], categoriesNumeric, categoryOuterLevels = [] } = series;
  return {
    texts: categories,
    levels: categoryOuterLevels,
    isNumeric: (index) => isNumericCategory(categories, index, categoriesNumeric),
    series,
  };
}

export function categorySources(chart: ChartModel, { all }: SeriesRoles) {
  const own = (isSecondary: boolean) =>
    all.find(
      ({ series, hasSecondaryCategories }) =>
        series.categories?.length && hasSecondaryCategories === isSecondary,
    )?.series;
  const [first] = all;
  // The chart's categories are those of its first series.
  const isChartSecondary = first?.hasSecondaryCategories && !first.series.categories?.length;
  const primaryOwner = isChartSecondary ? own(false) : undefined;
  const secondaryOwner = isChartSecondary ? undefined : own(true);
  return {
    primary: primaryOwner ? seriesSource(primaryOwner) : chartSource(chart),
    secondary: secondaryOwner ? seriesSource(secondaryOwner) : chartSource(chart),
  };
}

export const hasNumbersOnly = ({ texts, isNumeric }: CategorySource): boolean =>
  texts.length > 0 && texts.every((_, index) => isNumeric(index));

/** The category in the axis's format, or in that of the data where the axis has none. */
export function axisCategoryText(
  chart: ChartModel,
  axis: CategoryAxis,
  { texts, isNumeric, series }: CategorySource,
  index: number,
): FormattedText {
  const { formatCode } = axis;
  if (!isNumeric(index) || isGeneralCode(formatCode)) return categoryText(chart, series, index);
  const { date1904, regionalFormat } = chart;
  const text = texts[index] ?? "";
  return formatTextValueWithCode(text, formatCode, date1904, true, regionalFormat);
}

/** A date that may fall between the categories. */
export function axisDateText(
  chart: ChartModel,
  axis: CategoryAxis,
  { series }: CategorySource,
  serial: number,
): FormattedText {
  const { date1904, regionalFormat } = chart;
  const ownCode = series?.catFormatCode;
  const code = isGeneralCode(axis.formatCode) ? ownCode : axis.formatCode;
  if (!code || isGeneralCode(code)) {
    const builtinId = series?.catFormatBuiltinId ?? BUILTIN_DATE;
    return asFormatted(formatBuiltinDate(builtinId, serial, date1904, regionalFormat) ?? "");
  }
  return formatNumberWithCode(serial, code, date1904, regionalFormat);
}
