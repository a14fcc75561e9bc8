// One series: its points, how it looks, and what belongs to it.

import type { PlotGroup } from "@orvane/core/chart/chart-model";
import type { ChartSeries } from "@orvane/core/chart/series-model";
import { isGeneralCode } from "@orvane/core/excel-number-format/general-section";
import { readFill } from "../drawing/fills.ts";
import { extensionOf } from "../xml/extensions.ts";
import { child, childrenOf, descendant, type XmlElement } from "../xml/xml-element.ts";
import { choiceValue, isSwitchedOn, numberValue } from "./chart-values.ts";
import { readDataLabels } from "./data-labels.ts";
import { readErrorBars, readTrendLine } from "./error-bars.ts";
import { barDirection } from "./plot-groups.ts";
import { isLineGroup, readPointLooks, readSeriesLook, type SeriesPlace } from "./series-look.ts";
import { numbersOf, readPointTexts, readStoredPoints, type StoredPoints } from "./stored-points.ts";

export interface SeriesFacts {
  readonly place: SeriesPlace;
  /** Points that the chart may still have before it is too large to be painted. */
  readonly pointLimit: number;
  /** Each point has an automatic colour of its own. */
  readonly isVaried: boolean;
  readonly isSecondary: boolean;
  /** The number of the series' group among the groups of bars. */
  readonly barGroupIndex: number;
  readonly date1904: boolean;
}

/**
 * The categories go back beside the series because the record itself has no member for them.
 */
export interface ReadSeries {
  readonly series: ChartSeries;
  /** They may be those of the whole chart. */
  readonly categories: StoredPoints;
}

/**
 * Reads the stored points first, since the labels, the single point looks, the error bars and the
 * colours by point all depend on them. The record is then put together by spreads in which a later
 * member wins, so the look that the markup gives must stay behind the automatic colour and fill.
 */
export function readSeries(element: XmlElement, facts: SeriesFacts): ReadSeries {
  const { place, pointLimit, date1904 } = facts;
  const { scope, group } = place;
  // The first name wins and the other is tried only when that element is absent. With neither, the
  // result is an empty list of points, not undefined.
  const read = (name: string, otherName = name) =>
    readStoredPoints(child(element, name) ?? child(element, otherName), pointLimit);
  const points = read("c:val", "c:yVal");
  const categories = read("c:cat", "c:xVal");
  const bubbleSizes = read("c:bubbleSize");
  // Gaps stay in the list as null, so an index here is still the index of the point.
  const values = numbersOf(points);
  const name = readName(element);
  const cells = descendant(extensionOf(element, "c15:datalabelsRange"), "c15:dlblRangeCache");
  // The labels get the points with their texts and format codes, not just the numbers. `whole`
  // adds up absolute values and takes gaps as 0: 30, -10 and a gap give 40.
  const labelFacts = {
    name,
    categories,
    values: points,
    bubbleSizes,
    cells: readPointTexts(cells, pointLimit),
    date1904,
    whole: values.reduce((sum: number, value) => sum + Math.abs(value ?? 0), 0),
  };
  const look = readSeriesLook(element, place);
  // For a line group, readSeriesLook falls back to the automatic colour, so this holds even where
  // the markup names none. Such series therefore get neither the automatic fill nor colours by
  // point.
  const hasOwnFill = look.fill !== undefined || look.color !== undefined;
  // The small points of a pie may stand together in one slice more, which counts as the last.
  const lookCount = values.length + (group.element.name === "c:ofPieChart" ? 1 : 0);
  // readPointLooks drops indexes from this count upwards. With five values in a `c:ofPieChart` the
  // count is 6, so a `c:dPt` with index 5, the joint slice, is kept.
  const pointLooks = readPointLooks(element, lookCount, place);
  // One along each axis.
  const errorBars = childrenOf(element, "c:errBars").slice(0, 2);
  // A trend line falls back to the colour that the series ends up with, and to the automatic one
  // if the look has none.
  const trendLines = childrenOf(element, "c:trendline");
  const series: ChartSeries = {
    name,
    values,
    seriesType: seriesType(group.kind),
    ...(points.hidden && { sourceHidden: points.hidden }),
    ...(facts.isSecondary && { useSecondaryAxis: true }),
    ...(bubbleSizes.texts.length > 0 && {
      bubbleSizes: numbersOf(bubbleSizes).map((size) => size ?? 0),
    }),
    ...(group.kind === "bar" && readBarMembers(element, facts)),
    color: place.color,
    ...(!facts.isVaried &&
      !hasOwnFill &&
      !isLineGroup(group) && { fill: scope.colors.fill(place.color) }),
    ...look,
    ...(facts.isVaried &&
      !hasOwnFill && {
        dataPointColors: Array.from({ length: lookCount }, (_, index) =>
          scope.colors.at(index, values.length),
        ),
      }),
    ...(pointLooks.length > 0 && { dataPointOverrides: pointLooks }),
    ...readDataLabels(
      child(element, "c:dLbls") ?? child(group.element, "c:dLbls"),
      labelFacts,
      scope,
    ),
    ...(!isGeneralCode(points.formatCode) && { valFormatCode: points.formatCode }),
    ...((group.kind === "line" || group.kind === "scatter") &&
      scope.isOn(element, "c:smooth") && { smooth: true }),
    ...(errorBars.length > 0 && {
      errBars: errorBars.map((bars) => readErrorBars(bars, values, numbersOf(categories), scope)),
    }),
    ...(trendLines.length > 0 && {
      trendLines: trendLines.map((line) => readTrendLine(line, look.color ?? place.color, scope)),
    }),
  };
  return { series, categories };
}

/**
 * A name that spans several cells is joined with spaces, so "North" and "2020" become "North
 * 2020". The literal `c:v` counts only when the cache yields no cells at all, and without either
 * the series has no name.
 */
function readName(series: XmlElement): string | undefined {
  const text = child(series, "c:tx");
  const cells = readPointTexts(descendant(text, "c:strRef", "c:strCache"));
  return cells.length > 0 ? cells.join(" ") : child(text, "c:v")?.text;
}

/**
 * Bubbles are told as scatter, their sizes being a member of their own, and stock series as lines.
 * Kinds such as pie or radar give undefined.
 */
function seriesType(kind: PlotGroup["kind"]): ChartSeries["seriesType"] {
  switch (kind) {
    case "bar":
    case "line":
    case "area":
    case "scatter":
      return kind;
    case "bubble":
      return "scatter";
    case "stock":
      return "line";
    default:
      return undefined;
  }
}

const AUTOMATIC_GAP = 150;
const barShapes = ["box", "cylinder", "cone", "coneToMax", "pyramid", "pyramidToMax"] as const;

/**
 * Gap, overlap, grouping and direction come from the group, so the series of one group repeat the
 * same values. Picture options and inversion are read from the series itself.
 */
function readBarMembers(
  series: XmlElement,
  { place: { group, scope }, barGroupIndex }: SeriesFacts,
): Partial<ChartSeries> {
  const { element, grouping } = group;
  const picture = child(series, "c:pictureOptions");
  const inverted = extensionOf(series, "c14:invertSolidFillFmt");
  // The shape of the series goes before that of its group; if neither names a known one,
  // `barShape` is left out.
  const shape =
    choiceValue(series, "c:shape", barShapes) ?? choiceValue(element, "c:shape", barShapes);
  return {
    barGroupIndex,
    barGroupDirection: barDirection(group),
    barGroupGrouping: grouping === "standard" ? "clustered" : grouping,
    barGroupOverlap: numberValue(element, "c:overlap"),
    barGroupGapWidth: numberValue(element, "c:gapWidth") ?? AUTOMATIC_GAP,
    pictureMode: choiceValue(picture, "c:pictureFormat", ["stretch", "stack", "stackScale"]),
    pictureStackUnit: numberValue(picture, "c:pictureStackUnit"),
    ...(shape && { barShape: shape }),
    ...(isSwitchedOn(series, "c:invertIfNegative") && {
      invertIfNegative: true,
      invertedFill: readFill(child(inverted, "c14:spPr"), scope.context),
    }),
  };
}
