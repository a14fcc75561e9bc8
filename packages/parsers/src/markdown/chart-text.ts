// A chart in words: its titles, and what it draws as a table.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { categoryText } from "@orvane/core/chart/classic/category-text";
import { markdownLine, markdownTable } from "./markdown-text.ts";
import { numberText } from "./number-text.ts";

/** If a chart goes on beyond, the first points tell enough. */
const MOST_POINTS = 200;

export function chartText(chart: ChartModel): string {
  const { title, catAxis, valAxis } = chart;
  const axes = [
    catAxis?.title && `across: ${markdownLine(catAxis.title)}`,
    valAxis?.title && `up: ${markdownLine(valAxis.title)}`,
  ];
  // Drops titles that are missing or empty, so the brackets only open for something to say.
  const named = axes.filter((axis) => axis);
  const head = `[Chart${title ? `: ${markdownLine(title)}` : ""}${named.length > 0 ? ` (${named.join("; ")})` : ""}]`;
  // `rowAt` is called apart from its table, so it mustn't rely on `this`.
  const { names, count, rowAt } = tableOf(chart);
  if (count === 0) return head;
  // 250 points give 200 rows, and the rest is told as "(50 more points)".
  const rows = Array.from({ length: Math.min(count, MOST_POINTS) }, (_, point) => rowAt(point));
  // Each row needs one cell more than there are names, for the label in the first column.
  const table = [["", ...names.map(markdownLine)], ...rows];
  const rest = count > MOST_POINTS ? `\n\n(${count - MOST_POINTS} more points)` : "";
  return `${head}\n\n${markdownTable(table, names.length + 1)}${rest}`;
}

/**
 * Gaps become empty cells, while a zero is a number and is written.
 */
const pointText = (value: number | null | undefined, code?: string) =>
  typeof value === "number" ? numberText(value, code) : "";

interface ChartTable {
  /** Those of the columns beside the first. */
  readonly names: readonly string[];
  /** How many rows there are. Only those that are told are written. */
  readonly count: number;
  rowAt(point: number): readonly string[];
}

const tableFrom = <Item>(
  names: readonly string[],
  items: readonly Item[],
  rowOf: (item: Item, at: number) => readonly string[],
): ChartTable => ({
  names,
  count: items.length,
  // The cast holds only for an `at` below `count`.
  rowAt: (at) => rowOf(items[at] as Item, at),
});

function tableOf(chart: ChartModel): ChartTable {
  const { chartexBox, chartexRegionMap } = chart;
  const leaves = (chart.chartexSunburst ?? chart.chartexTreemap)?.rows;
  if (leaves)
    return tableFrom([""], leaves, ({ path, value }) => [
      markdownLine(path.join(" / ")),
      pointText(value),
    ]);
  if (chartexRegionMap)
    return tableFrom([""], chartexRegionMap.rows, ({ region, value }) => [
      markdownLine(region),
      pointText(value),
    ]);
  // A category can have several values in a series, which share a cell: "1, 2".
  if (chartexBox)
    return tableFrom(
      chartexBox.series.map(({ name = "" }) => name),
      chartexBox.categories,
      (category, at) => [
        markdownLine(category),
        ...chartexBox.series.map(({ valuesByCategory }) =>
          (valuesByCategory[at] ?? []).map((value) => pointText(value)).join(", "),
        ),
      ],
    );
  const { series } = chart;
  // A bubble chart gets a row for each point even where its series agree on their places, since
  // the shared table has no room for sizes.
  if (chart.chartType === "bubble" || !haveSamePlaces(series)) return placesOf(chart);
  // The first series with categories names the rows for all; the longest one sets their count, and
  // shorter ones leave cells empty.
  const first = series.find((one) => one.categories?.length);
  return {
    names: series.map(({ name = "" }) => name),
    count: series.reduce((most, { values }) => Math.max(most, values.length), 0),
    rowAt: (point) => [
      markdownLine(categoryText(chart, first, point).text),
      ...series.map(({ values, valFormatCode }) => pointText(values[point], valFormatCode)),
    ],
  };
}

/**
 * Series without categories don't count here, so none or a single list passes. Lists of "1" and
 * "9" differ and send the chart to placesOf.
 */
const haveSamePlaces = (series: ChartModel["series"]): boolean => {
  const [first, ...others] = series.flatMap(({ categories }) =>
    categories?.length ? [categories.join("\n")] : [],
  );
  return others.every((other) => other === first);
};

/** Clouds of points have places of their own for each series, and some have sizes. */
function placesOf(chart: ChartModel): ChartTable {
  const hasSizes = chart.series.some(({ bubbleSizes }) => bubbleSizes?.length);
  // Two series of three values make six rows, each with the name of its series.
  const places = chart.series.flatMap((one) =>
    one.values.map((value, point) => ({ one, value, point })),
  );
  return tableFrom(
    ["across", "up", ...(hasSizes ? ["size"] : [])],
    places,
    ({ one, value, point }) => [
      markdownLine(one.name ?? ""),
      markdownLine(categoryText(chart, one, point).text),
      pointText(value, one.valFormatCode),
      ...(hasSizes ? [pointText(one.bubbleSizes?.[point])] : []),
    ],
  );
}
