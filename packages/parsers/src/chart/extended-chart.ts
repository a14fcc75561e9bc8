// The record of a `cx:chartSpace`: histograms, pareto charts, waterfalls and other kinds
// that came later. What they show is often worked out from the data only when the chart is
// painted.

import type { ChartModel, ChartType } from "@orvane/core/chart/chart-model";
import type { ChartSeries, DataLabels } from "@orvane/core/chart/series-model";
import { cjkLanguageOfFamily } from "@orvane/core/fonts/cjk-language";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  descendant,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { AutomaticColors } from "./automatic-colors.ts";
import { readChartArea } from "./chart-area.ts";
import { plainLine, readAreaLook, readBoxStyle, readOutline, seriesLine } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import { asIndex, choiceValue, numberValue, readNumber } from "./chart-values.ts";
import { labelPositions } from "./data-labels.ts";
import { readExtendedAxes } from "./extended-axes.ts";
import {
  type BoxLook,
  boxData,
  type ExtendedData,
  hierarchyRows,
  readExtendedData,
  sumsByCategory,
} from "./extended-data.ts";
import { AUTOMATIC_LINE_WIDTH, type ExtendedLook, extendedLook } from "./extended-look.ts";
import { readLegendSide } from "./legend.ts";
import { readExtendedCode } from "./number-formats.ts";
import { MOST_POINTS } from "./stored-points.ts";
import { readLabelRotation, readTitle, titleMembers } from "./titles.ts";

/**
 * The limit counts columns and share lines together, after hidden series have been left out, so
 * these use up no place.
 */
const MOST_SERIES = 255;

/**
 * The element stays beside the record because some settings, such as those of boxes, are read from
 * it later. `data` holds the sums if the series is aggregated, not the rows as stored.
 */
interface ExtendedSeries {
  readonly element: XmlElement;
  readonly data: ExtendedData;
  readonly series: ChartSeries;
}

/**
 * The first series that is no share line decides the kind of chart, the categories and the format
 * of the value axis. Series after it add their own records, but only boxes also gather
 * kind-specific data from them.
 */
export function readExtendedChart(scope: ChartScope): ChartModel {
  const { root, context } = scope;
  const chart = child(root, "cx:chart");
  const plotArea = child(chart, "cx:plotArea");
  const look = extendedLook(scope);
  const shown = childrenOf(child(plotArea, "cx:plotAreaRegion"), "cx:series")
    .filter((element) => !booleanAttribute(element, "hidden"))
    .slice(0, MOST_SERIES);
  // Share lines are set apart before anything else is read, since they bring no values and must
  // not take a colour index or points from the others.
  const lines = shown.filter((element) => layoutOf(element) === "paretoLine");
  const bodies = readBodies(
    shown.filter((element) => !lines.includes(element)),
    look,
    scope,
  );
  const [first] = bodies;
  const chartType = chartTypeOf(first?.element, lines.length > 0);
  // `plotGroups` below finds series by position, so columns must come before lines. One column and
  // one line give the groups 0 to 0 and 1 to 1.
  const series = [
    ...bodies.map((body) => body.series),
    ...lines.map((line) => readShareLine(line, bodies.length, scope)),
  ];
  // Only the innermost level serves as categories; outer levels reach the record through the
  // hierarchy of sunbursts and treemaps. Values 5 and 6 without names get the categories "1" and
  // "2".
  const names = first?.data.levels[0] ?? [];
  // Rows without names are numbered.
  const categories =
    names.length > 0 ? names : (first?.data.values ?? []).map((_, row) => String(row + 1));
  // Both groups are there even when one has no series; its count is then 0. The first is of kind
  // "bar" for waterfalls, treemaps and the rest as well, so `chartType` is what tells them apart.
  // Members spread in later replace earlier ones of the same name.
  return {
    chartType,
    themeMajorFontLatin: context.theme.majorFont.latin,
    themeMinorFontLatin: context.theme.minorFont.latin,
    cjkLanguage: cjkLanguageOfFamily(context.theme.minorFont.ea),
    categories,
    categoriesNumeric: false,
    series,
    plotGroups: [
      { kind: "bar", seriesStart: 0, seriesCount: bodies.length },
      {
        kind: "line",
        seriesStart: bodies.length,
        seriesCount: lines.length,
        valueAxis: "secondary",
      },
    ],
    varyColors: false,
    ...readKindData(chartType, bodies, lines[0], scope),
    ...readTitleMembers(child(chart, "cx:title"), look, scope),
    ...readLegend(child(chart, "cx:legend"), look, scope),
    // A histogram counts its values, whatever these are.
    ...readExtendedAxes(
      plotArea,
      chartType === "histogram" ? undefined : first?.data.formatCode,
      look,
      scope,
    ),
    ...readChartArea(scope),
    ...look.roles,
  };
}

function layoutOf(series: XmlElement | undefined): string | undefined {
  return attribute(series, "layoutId");
}

function chartTypeOf(first: XmlElement | undefined, hasShareLine: boolean): ChartType {
  const layout = layoutOf(first);
  switch (layout) {
    case "waterfall":
    case "funnel":
    case "boxWhisker":
    case "sunburst":
    case "treemap":
    case "regionMap":
      return layout;
    default:
      // Histograms and pareto charts share a layout with plain columns, so bins and share lines
      // have to tell them apart. Bins are asked about first: a chart with both is a histogram.
      if (descendant(first, "cx:layoutPr", "cx:binning")) return "histogram";
      return hasShareLine ? "pareto" : "clusteredColumn";
  }
}

function readBodies(
  elements: readonly XmlElement[],
  look: ExtendedLook,
  scope: ChartScope,
): ExtendedSeries[] {
  // All series draw on one allowance of points, so the elements must be read in order. A series
  // with 10 names and 8 values takes 10 from it, and an empty one still takes 1. Once it is used
  // up, later series are read with a limit of 0.
  let pointLimit = MOST_POINTS;
  return elements.map((element, index) => {
    const rows = readExtendedData(scope.root, element, pointLimit);
    pointLimit = Math.max(0, pointLimit - Math.max(1, rows.values.length, rows.levels[0].length));
    // A `formatIdx` picks the colour, so a series can keep its own when others are hidden. Without
    // a usable one, its place among the shown columns counts.
    const color = scope.colors.at(
      asIndex(numberAttribute(element, "formatIdx")) ?? index,
      elements.length,
    );
    return readSeries(element, rows, color, look, scope);
  });
}

function readSeries(
  element: XmlElement,
  rows: ExtendedData,
  color: string,
  look: ExtendedLook,
  scope: ChartScope,
): ExtendedSeries {
  // Summing comes before the record is made, so that values and categories have the same length.
  // Rows "a", "b", "a" with 1, 2 and 4 become "a" with 5 and "b" with 2. Boxes and histograms
  // without `cx:aggregation` keep their single rows.
  const isSummed = descendant(element, "cx:layoutPr", "cx:aggregation") !== undefined;
  const data = isSummed ? sumsByCategory(rows) : rows;
  // A point without a usable index is left out, since its look could not be tied to a row.
  const points = childrenOf(element, "cx:dataPt").flatMap((point) => {
    const idx = asIndex(numberAttribute(point, "idx"));
    return idx === undefined ? [] : [{ idx, ...readAreaLook(point, scope.context) }];
  });
  const series: ChartSeries = {
    name: descendant(element, "cx:tx", "cx:txData", "cx:v")?.text,
    values: data.values,
    seriesType: "bar",
    barGroupIndex: 0,
    color,
    ...readAreaLook(element, scope.context),
    ...(points.length > 0 && { dataPointOverrides: points }),
    ...readLabels(child(element, "cx:dataLabels"), look, scope),
    valFormatCode: data.formatCode === "General" ? undefined : data.formatCode,
  };
  return { element, data, series };
}

/** The shares themselves follow from the columns that the line belongs to. */
function readShareLine(line: XmlElement, index: number, scope: ChartScope): ChartSeries {
  // The index is the number of columns, so the line takes the colour after theirs: with one
  // column, the second of two.
  const color = scope.colors.at(index, index + 1);
  const properties = child(line, "cx:spPr");
  const automatic = plainLine(color, AUTOMATIC_LINE_WIDTH);
  return {
    values: [],
    seriesType: "line",
    useSecondaryAxis: true,
    showMarker: false,
    color,
    // A series without a line of its own has that of the chart's style.
    ...(child(properties, "a:ln") && seriesLine(readOutline(properties, scope.context, automatic))),
  };
}

function readLabels(
  labels: XmlElement | undefined,
  look: ExtendedLook,
  { context }: ChartScope,
): Partial<ChartSeries> {
  if (!labels) return {};
  const text = look.text(labels, "dataLabel");
  // Where the markup is silent, the value is shown and the names of category and series are not.
  // An explicit true or false goes before that.
  const shows = (part: string) =>
    booleanAttribute(child(labels, "cx:visibility"), part) ?? part === "value";
  // Labels hidden one by one become overrides marked as deleted; those without a usable index are
  // skipped.
  const hidden = childrenOf(labels, "cx:dataLabelHidden").flatMap((label) => {
    const idx = asIndex(numberAttribute(label, "idx"));
    return idx === undefined ? [] : [{ idx, deleted: true }];
  });
  // A `pos` that is not among `labelPositions` leaves the position undefined, and an empty format
  // code counts as none.
  const seriesDataLabels: DataLabels = {
    showVal: shows("value"),
    showCatName: shows("categoryName"),
    showSerName: shows("seriesName"),
    formatCode: readExtendedCode(child(labels, "cx:numFmt")) || undefined,
    separator: child(labels, "cx:separator")?.text,
    position: labelPositions.find((position) => position === attribute(labels, "pos")),
    fontSizeHpt: text.fontSizeHpt,
    fontFace: text.fontFace,
    fontBold: text.bold,
    fontColor: text.color,
    rotation: readLabelRotation(descendant(labels, "cx:txPr", "a:bodyPr")),
    labelBox: readBoxStyle(child(labels, "cx:spPr"), context),
  };
  return { seriesDataLabels, ...(hidden.length > 0 && { dataLabelOverrides: hidden }) };
}

function readHierarchy(data: ExtendedData, colors: AutomaticColors) {
  const rows = hierarchyRows(data);
  // Colours go to the outermost groups: paths that start with "x", "y" and "y" make two branches.
  // A row without any names has an empty path and counts as a branch of its own kind.
  const { size } = new Set(rows.map(({ path }) => path[0]));
  return { rows, branchColors: Array.from({ length: size }, (_, at) => colors.at(at, size)) };
}

function readKindData(
  chartType: ChartType,
  bodies: readonly ExtendedSeries[],
  shareLine: XmlElement | undefined,
  { colors }: ChartScope,
): Partial<ChartModel> {
  const [first] = bodies;
  // Share lines do not count here, so a chart that has nothing else is marked as one without
  // series.
  if (!first) return { authoredWithoutSeries: true };
  const layout = child(first.element, "cx:layoutPr");
  const { levels, values } = first.data;
  switch (chartType) {
    case "histogram":
      return { chartexHistogramBinning: readBinning(child(layout, "cx:binning")) };
    case "pareto":
      // Only the first share line names its owner; others are in the series but have no say in
      // this.
      return { chartexParetoOwnerIndex: numberAttribute(shareLine, "ownerIdx") };
    case "waterfall": {
      // Index 0 is kept, as `??` replaces only a missing index; the empty list then makes
      // `flatMap` drop that entry.
      const totals = childrenOf(child(layout, "cx:subtotals"), "cx:idx");
      // Connectors are hidden only by an explicit false. Without the attribute, the member is left
      // out.
      const hasConnectors = booleanAttribute(child(layout, "cx:visibility"), "connectorLines");
      return {
        subtotalIndices: totals.flatMap((total) => asIndex(numberAttribute(total, "val")) ?? []),
        chartexWaterfall: {
          colors: [colors.at(0, 3), colors.at(1, 3), colors.at(2, 3)],
          ...(hasConnectors === false && { hidesConnectors: true }),
        },
      };
    }
    case "boxWhisker":
      // Boxes need all series at once, because they share one list of categories; the other kinds
      // here look at the first series only.
      return {
        chartexBox: boxData(bodies.map((body) => ({ ...body, look: boxLook(body.element) }))),
      };
    case "sunburst":
      return { chartexSunburst: readHierarchy(first.data, colors) };
    case "treemap":
      return {
        chartexTreemap: {
          ...readHierarchy(first.data, colors),
          parentLabelLayout: choiceValue(layout, "cx:parentLabelLayout", [
            "overlapping",
            "banner",
            "none",
          ]),
        },
      };
    case "regionMap": {
      // Regions come from the innermost level. A value beyond the last name keeps its row, with an
      // empty region.
      const [regions] = levels;
      const rows = values.map((value, row) => ({ region: regions[row] ?? "", value }));
      return { chartexRegionMap: { rows } };
    }
    default:
      return {};
  }
}

function boxLook(series: XmlElement): BoxLook {
  const layout = child(series, "cx:layoutPr");
  // Comparing with true or false gives each part its own default: without attributes, mean markers
  // and outliers show, while the mean line and inner points do not.
  const shows = (part: string) => booleanAttribute(child(layout, "cx:visibility"), part);
  return {
    isMedianShared: attribute(child(layout, "cx:statistics"), "quartileMethod") === "inclusive",
    hidesMean: shows("meanMarker") === false,
    hidesOutliers: shows("outliers") === false,
    showsMeanLine: shows("meanLine") === true,
    showsInnerPoints: shows("nonoutliers") === true,
  };
}

/** Thresholds may be "auto". */
function readBinning(binning: XmlElement | undefined): ChartModel["chartexHistogramBinning"] {
  // Text that is no number, such as "auto", gives undefined, so that no threshold is set. Bins are
  // closed on the left unless "r" is stated.
  return {
    binSize: numberValue(binning, "cx:binSize"),
    binCount: numberValue(binning, "cx:binCount"),
    underflow: readNumber(attribute(binning, "underflow")),
    overflow: readNumber(attribute(binning, "overflow")),
    intervalClosed: attribute(binning, "intervalClosed") === "r" ? "r" : "l",
  };
}

function readTitleMembers(
  element: XmlElement | undefined,
  look: ExtendedLook,
  scope: ChartScope,
): Partial<ChartModel> {
  // A chart without `cx:title` gets no title members. The style's look is asked for without an
  // owner, so the title's own text properties are not yet part of it.
  return element
    ? titleMembers(
        readTitle(
          element,
          scope.automaticText("Chart Title"),
          look.text(undefined, "title"),
          scope,
        ),
      )
    : {};
}

function readLegend(
  legend: XmlElement | undefined,
  look: ExtendedLook,
  { context }: ChartScope,
): Partial<ChartModel> {
  if (!legend) return {};
  const side = attribute(legend, "pos") ?? "r";
  // The side is settled first, so `align="min"` without any `pos` also means the top right corner.
  const isInCorner = side === "r" && attribute(legend, "align") === "min";
  return {
    showLegend: true,
    legendPos: readLegendSide(isInCorner ? "tr" : side),
    legendOverlay: booleanAttribute(legend, "overlay") ?? false,
    legendTextStyle: look.text(legend, "legend"),
    legendStyle: readBoxStyle(child(legend, "cx:spPr"), context),
  };
}
