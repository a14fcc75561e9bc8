// The categories of a chart and of its series. Files repeat them with every series; records
// have them once, and again only for a series whose own ones differ.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import type { ChartSeries } from "@orvane/core/chart/series-model";
import { isDateTimeSection } from "@orvane/core/excel-number-format/date-time-section";
import { isGeneralCode } from "@orvane/core/excel-number-format/general-section";
import { splitFormatSections } from "@orvane/core/excel-number-format/sections";
import type { StoredPoints } from "./stored-points.ts";

type ChartCategories = Pick<ChartModel, "categories" | "categoriesNumeric" | "categoryLevels">;

/** Points are numbered if the chart names none. Points beyond the last name have an empty one. */
export function chartCategories(
  shared: StoredPoints | undefined,
  pointCount: number,
): ChartCategories {
  if (!shared) {
    const categories = Array.from({ length: pointCount }, (_, index) => String(index + 1));
    return { categories, categoriesNumeric: true };
  }
  const { texts, isNumeric, outerLevels } = shared;
  const count = Math.max(texts.length, pointCount);
  const categories = Array.from({ length: count }, (_, index) => texts[index] ?? "");
  return {
    categories,
    categoriesNumeric: isNumeric,
    ...(outerLevels.length > 0 && { categoryLevels: [categories, ...outerLevels] }),
  };
}

/** Codes that worksheets write in the reader's own order of day, month and year. */
const builtinDates: ReadonlyMap<string | undefined, number> = new Map([
  ["m/d/yyyy", 14],
  ["m/d/yyyy h:mm", 22],
]);

/** `shared` is absent for series whose points always have an x of their own. */
export function seriesCategories(
  own: StoredPoints,
  shared: StoredPoints | undefined,
): Partial<ChartSeries> {
  const { texts, isNumeric, formatCode, formatCodes, outerLevels } = own;
  const isShared =
    texts.length === 0 ||
    (shared?.texts.length === texts.length && texts.every((text, at) => text === shared.texts[at]));
  const builtinId = builtinDates.get(formatCode);
  return {
    ...(!isShared && { categories: texts, categoriesNumeric: isNumeric }),
    ...(!isShared && outerLevels.length > 0 && { categoryOuterLevels: outerLevels }),
    ...(!isGeneralCode(formatCode) && { catFormatCode: formatCode }),
    ...(builtinId !== undefined && { catFormatBuiltinId: builtinId }),
    ...(formatCodes && { catFormatCodes: formatCodes }),
  };
}

/** Several points of one day, such as hours, would stand at the same place of a date axis. */
export function areDates({ texts, isNumeric, formatCode }: StoredPoints): boolean {
  if (!isNumeric || !splitFormatSections(formatCode ?? "").some(isDateTimeSection)) return false;
  const days = texts.filter(Boolean).map((text) => Math.floor(Number(text)));
  return new Set(days).size === days.length;
}
