// What a reader sees of a category: a number in the format and language it asks
// for, any other text as it stands.

import { formatBuiltinDate } from "../../excel-number-format/built-in-dates.ts";
import { formatTextValueWithCode } from "../../excel-number-format/format-number.ts";
import { asFormatted, type FormattedText } from "../../excel-number-format/formatted-text.ts";
import type { ChartModel } from "../chart-model.ts";
import type { ChartSeries } from "../series-model.ts";
import { holdCategoryBreaks, isNumericCategory } from "./statistics/category-side-data.ts";

/**
 * The category's text: from the series, if it has categories of its own, or else from the
 * chart. A missing one reads as its number.
 */
export function categoryText(
  chart: ChartModel,
  series: ChartSeries | undefined,
  index: number,
): FormattedText {
  const own = series?.categories?.length ? series : undefined;
  const { categories = chart.categories, categoriesNumeric } = own ?? chart;
  const text = categories[index];
  if (text === undefined) return asFormatted(String(index + 1));
  const formatted = isNumericCategory(categories, index, categoriesNumeric)
    ? formatNumericCategory(chart, series, index, text)
    : asFormatted(text);
  return holdCategoryBreaks(categories, index, formatted);
}

/** The series whose formats count for the categories of the chart. */
export function seriesWithFormats({ series }: ChartModel): ChartSeries | undefined {
  const formatted = series.find(
    ({ catFormatCode, catFormatCodes, catFormatBuiltinId }) =>
      catFormatCode || catFormatCodes || catFormatBuiltinId !== undefined,
  );
  return formatted && { ...formatted, categories: undefined };
}

/** An empty category is no zero: its row may have no date yet. */
export function categoryNumber(text = ""): number {
  return text.trim() === "" ? Number.NaN : Number(text);
}

function formatNumericCategory(
  chart: ChartModel,
  series: ChartSeries | undefined,
  index: number,
  text: string,
): FormattedText {
  const { date1904, regionalFormat } = chart;
  const ownCode = series?.catFormatCodes?.[index];
  const builtinId = ownCode ? undefined : series?.catFormatBuiltinId;
  const serial = categoryNumber(text);
  if (builtinId !== undefined && Number.isFinite(serial)) {
    const date = formatBuiltinDate(builtinId, serial, date1904, regionalFormat);
    if (date !== undefined) return asFormatted(date);
  }
  const code = ownCode || series?.catFormatCode || chart.catAxis?.formatCode;
  return formatTextValueWithCode(text, code, date1904, true, regionalFormat);
}
