// What the legend of a chart lists: the points of charts that tell them apart by
// colour, else the series, and behind them the trendlines.

import { englishWords } from "../../../painted-words.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { TextStyle } from "../../look-model.ts";
import type { ChartSeries, TrendLine } from "../../series-model.ts";
import { categoryText } from "../category-text.ts";
import { paletteColor, seriesColor, variesByPoint } from "../styles/series-colors.ts";
import { pointSwatch, type Swatch, seriesSwatch } from "./swatch.ts";

export interface LegendEntry extends Swatch {
  readonly label: string;
  readonly textOverride?: TextStyle | undefined;
}

/** What the painter of the points knows better, by the entry's position. */
export type LegendEntryStyles = readonly (Partial<Swatch> | undefined)[];

/**
 * Both `legendEntries` and `entryStyles` are matched by the position an entry has before anything
 * is dropped or reversed. Trendlines count on after the series: with two series, the first
 * trendline has position 2.
 */
export function buildLegendEntries(
  chart: ChartModel,
  entryStyles: LegendEntryStyles = [],
): LegendEntry[] {
  const entries = listsPoints(chart) ? pointEntries(chart) : seriesEntries(chart);
  const settings = new Map(chart.legendEntries?.map((entry) => [entry.idx, entry]));
  // An empty array drops the entry, while `index` still counts it, so the settings of the later
  // entries keep their place.
  const listed = entries.flatMap((entry, index) => {
    const own = settings.get(index);
    if (own?.deleted) return [];
    // The painter's style is spread over the entry's own swatch and wins where both have a field;
    // an undefined style adds nothing.
    return [{ ...entry, ...entryStyles[index], textOverride: own?.textOverride }];
  });
  return growsUpwardsBesideLegend(chart) ? listed.reverse() : listed;
}

/** A legend beside the plot lists the series from the bottom up, if the plot has them so. */
function growsUpwardsBesideLegend(chart: ChartModel): boolean {
  const { chartType, legendPos = "r", series, catAxis } = chart;
  // The pattern also finds the "r" in "tr", so a legend in the corner counts as beside the plot.
  if (!/[lr]/.test(legendPos)) return false;
  // A single series is left out because its entries may be points, which keep their order.
  if (chartType === "clusteredBarH") return series.length > 1 && catAxis?.orientation !== "maxMin";
  // The "Pct" variants match as well. Without a match the empty array leaves `kind` undefined, and
  // the order stays as it is.
  const [, kind] = /^stacked(Bar|Area|Line)(?:Pct)?$/.exec(chartType) ?? [];
  // Series of mixed types, such as lines over stacked bars, do not form one stack and keep their
  // order.
  return kind !== undefined && series.every((own) => own.seriesType === series[0]?.seriesType);
}

const sliced: ReadonlySet<string> = new Set(["pie", "doughnut", "ofPie"]);

/**
 * Sliced charts list points however many series they have. Others must vary their colours by point
 * and have a first series drawn as bars.
 */
function listsPoints(chart: ChartModel): boolean {
  const [series] = chart.series;
  return sliced.has(chart.chartType) || (variesByPoint(chart) && !!series && isBar(chart, series));
}

/**
 * Chart types that rule out bars whatever the `seriesType` of a series says.
 */
const barless: ReadonlySet<string> = new Set(["radar", "bubble", "scatter", "surface", "stock"]);

function isBar({ chartType }: ChartModel, { seriesType }: ChartSeries): boolean {
  const isOther = seriesType === "line" || seriesType === "area" || seriesType === "scatter";
  return !isOther && !barless.has(chartType);
}

function pointEntries(chart: ChartModel): LegendEntry[] {
  const [series] = chart.series;
  if (!series) return [];
  // The longer list decides: two values under three categories still give three entries. Only the
  // first series is asked, which is why the rings of a doughnut share one set of entries.
  const count = Math.max(series.values.length, (series.categories ?? chart.categories).length);
  return Array.from({ length: count }, (_, index) => ({
    label: categoryText(chart, series, index).text,
    ...pointSwatch(series, index, paletteColor(index)),
  }));
}

function seriesEntries(chart: ChartModel): LegendEntry[] {
  const names = seriesNames(chart);
  const entries = chart.series.map((series, index) => ({
    label: names[index]!,
    ...seriesSwatch(chart, series, seriesColor(series, index)),
  }));
  // Goes series by series, so several trendlines of one series stay together. Each takes the
  // colour of its series, and a dotted line unless it brings its own.
  const trendLines = chart.series.flatMap((series, index) =>
    (series.trendLines ?? []).map(
      (trendLine): LegendEntry => ({
        label: trendLine.name ?? trendLineName(chart, trendLine, names[index]!),
        swatchStyle: "line",
        fillPaint: { fillType: "solid", color: seriesColor(series, index) },
        outline: trendLine.line ?? { dash: "sysDot" },
      }),
    ),
  );
  return [...entries, ...trendLines];
}

/** Those without a name are counted. */
export function seriesNames({
  series,
  words = englishWords,
}: Pick<ChartModel, "words"> & {
  readonly series: readonly Pick<ChartSeries, "name">[];
}): readonly string[] {
  // The number is the position among all series, not among the nameless: a nameless third series
  // gets 3 even when the first two have names.
  return series.map(
    ({ name }, index) => name ?? words.series.replace("{number}", String(index + 1)),
  );
}

/**
 * Maps the type of a trendline to the key of its text in `words`; `as const` keeps the keys
 * literal, so that they can index it.
 */
const trendWords = {
  linear: "linearTrend",
  exp: "exponentialTrend",
  log: "logarithmicTrend",
  poly: "polynomialTrend",
  power: "powerTrend",
  movingAvg: "movingAverage",
} as const;

/**
 * Gives, for example, "Linear (North)". A text without the placeholder for the period passes
 * through `replace` unchanged.
 */
function trendLineName(
  { words = englishWords }: ChartModel,
  { type, period = 2 }: TrendLine,
  series: string,
): string {
  return `${words[trendWords[type]].replace("{period}", String(period))} (${series})`;
}
