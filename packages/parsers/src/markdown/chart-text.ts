// A chart in words: its titles, and what it draws as a table.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { categoryText } from "@orvane/core/chart/classic/category-text";
import { markdownLine, markdownTable } from "./markdown-text.ts";
import { numberText } from "./number-text.ts";

/** If a chart goes on beyond, the first points tell enough. */
const MOST_POINTS = 200;

export function chartText(chart: ChartModel): string {
  const { title, catAxisTitle, valAxisTitle } = chart;
  const axes = [
    catAxisTitle && `across: ${markdownLine(catAxisTitle)}`,
    valAxisTitle && `up: ${markdownLine(valAxisTitle)}`,
  ];
  const named = axes.filter((axis) => axis);
  const head = `[Chart${title ? `: ${markdownLine(title)}` : ""}${named.length > 0 ? ` (${named.join("; ")})` : ""}]`;
  const { names, rows } = tableOf(chart);
  if (rows.length === 0) return head;
  const table = [["", ...names.map(markdownLine)], ...rows.slice(0, MOST_POINTS)];
  const rest = rows.length > MOST_POINTS ? `\n\n(${rows.length - MOST_POINTS} more points)` : "";
  return `${head}\n\n${markdownTable(table, names.length + 1)}${rest}`;
}

const pointText = (value: number | null | undefined, code?: string) =>
  typeof value === "number" ? numberText(value, code) : "";

interface ChartTable {
  /** Those of the columns beside the first. */
  readonly names: readonly string[];
  readonly rows: readonly (readonly string[])[];
}

function tableOf(chart: ChartModel): ChartTable {
  const { chartexBox, chartexRegionMap } = chart;
  const leaves = (chart.chartexSunburst ?? chart.chartexTreemap)?.rows;
  if (leaves)
    return {
      names: [""],
      rows: leaves.map(({ path, value }) => [markdownLine(path.join(" / ")), pointText(value)]),
    };
  if (chartexRegionMap)
    return {
      names: [""],
      rows: chartexRegionMap.rows.map(({ region, value }) => [
        markdownLine(region),
        pointText(value),
      ]),
    };
  if (chartexBox)
    return {
      names: chartexBox.series.map(({ name = "" }) => name),
      rows: chartexBox.categories.map((category, at) => [
        markdownLine(category),
        ...chartexBox.series.map(({ valuesByCategory }) =>
          (valuesByCategory[at] ?? []).map((value) => pointText(value)).join(", "),
        ),
      ]),
    };
  const { series } = chart;
  if (chart.chartType === "bubble" || !haveSamePlaces(series)) return placesOf(chart);
  const count = series.reduce((most, { values }) => Math.max(most, values.length), 0);
  const first = series.find((one) => one.categories?.length);
  return {
    names: series.map(({ name = "" }) => name),
    rows: Array.from({ length: count }, (_, point) => [
      markdownLine(categoryText(chart, first, point).text),
      ...series.map(({ values, valFormatCode }) => pointText(values[point], valFormatCode)),
    ]),
  };
}

const haveSamePlaces = (series: ChartModel["series"]): boolean => {
  const [first, ...others] = series.flatMap(({ categories }) =>
    categories?.length ? [categories.join("\n")] : [],
  );
  return others.every((other) => other === first);
};

/** Clouds of points have places of their own for each series, and some have sizes. */
function placesOf(chart: ChartModel): ChartTable {
  const hasSizes = chart.series.some(({ bubbleSizes }) => bubbleSizes?.length);
  const rows = chart.series.flatMap((one) =>
    one.values.map((value, point) => [
      markdownLine(one.name ?? ""),
      markdownLine(categoryText(chart, one, point).text),
      pointText(value, one.valFormatCode),
      ...(hasSizes ? [pointText(one.bubbleSizes?.[point])] : []),
    ]),
  );
  return { names: ["across", "up", ...(hasSizes ? ["size"] : [])], rows };
}
