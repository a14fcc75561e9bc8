// The record of a `c:chartSpace`, put together from its groups of series, its axes and
// what stands around the plot.

import type { ChartModel, PlotGroup } from "@orvane/core/chart/chart-model";
import type { ChartSeries } from "@orvane/core/chart/series-model";
import { cjkLanguageOfFamily, regionOfLanguage } from "@orvane/core/fonts/cjk-language";
import { attribute, child, numberAttribute, type XmlElement } from "../xml/xml-element.ts";
import { readCategoryAxis, readThinLine, readValueAxis } from "./axes.ts";
import { areDates, chartCategories, seriesCategories } from "./categories.ts";
import { readChartArea } from "./chart-area.ts";
import { readBoxStyle } from "./chart-look.ts";
import type { ChartScope } from "./chart-scope.ts";
import { textProperties } from "./chart-text.ts";
import { asIndex, choiceValue, isSwitchedOn, numberValue, textValue } from "./chart-values.ts";
import { readKindSettings } from "./kind-settings.ts";
import { readDataTable, readLegend } from "./legend.ts";
import { readLineDecorations } from "./line-decorations.ts";
import { readManualLayout } from "./manual-layout.ts";
import { barDirection, chartTypeOf, readSeriesGroups, type SeriesGroup } from "./plot-groups.ts";
import { type ReadSeries, readSeries } from "./series.ts";
import { MOST_POINTS } from "./stored-points.ts";
import { readTextBoxes } from "./text-boxes.ts";
import { readTitle, titleMembers } from "./titles.ts";

interface ReadGroup extends SeriesGroup {
  /** Stands on axes of its own. */
  readonly isSecondary: boolean;
  /**
   * One entry for each element of `series`, in the same order.
   */
  readonly read: readonly ReadSeries[];
}

/**
 * Groups are read first, because the title needs the finished series and the axes need the formats
 * and categories of what was read. Nothing here throws for a missing plot: without any group the
 * type falls back to clustered columns.
 */
export function readClassicChart(scope: ChartScope): ChartModel {
  const { root, context, isOn } = scope;
  const chart = child(root, "c:chart");
  const plotArea = child(chart, "c:plotArea");
  // This list still holds groups without series, which `readGroups` drops. It is kept for the type
  // and the axes of a chart that has no series left.
  const stored = readSeriesGroups(plotArea);
  const date1904 = isSwitchedOn(root, "c:date1904");
  const groups = readGroups(stored, date1904, scope);
  // The default applies only when no group has series, so an emptied chart keeps the type of its
  // first stored group.
  const [first = stored[0]] = groups;
  const series = assembleSeries(groups, scope);
  const textBoxes = readTextBoxes(scope);
  return {
    chartType: first ? chartTypeOf(first) : "clusteredColumn",
    ...series,
    date1904,
    plotVisibleOnly: isOn(chart, "c:plotVisOnly"),
    dispBlanksAs: choiceValue(chart, "c:dispBlanksAs", ["gap", "zero", "span"]) ?? "gap",
    themeMajorFontLatin: context.theme.majorFont.latin,
    themeMinorFontLatin: context.theme.minorFont.latin,
    cjkLanguage:
      regionOfLanguage(attribute(child(root, "c:lang"), "val")) ??
      cjkLanguageOfFamily(context.theme.minorFont.ea),
    ...(first && readKindSettings(first, chart, scope)),
    ...readChartTitle(chart, series.series, scope),
    ...readLegend(chart, scope),
    ...readAxes(groups.length > 0 ? groups : stored.map(withoutSeries), scope),
    dataTable: readDataTable(plotArea, scope),
    ...readChartArea(scope),
    plotAreaStyle: readBoxStyle(child(plotArea, "c:spPr"), context),
    plotAreaManualLayout: readManualLayout(plotArea),
    ...(textBoxes.length > 0 && { chartTextBoxes: textBoxes }),
  };
}

/**
 * Reads the series of all groups in document order. The position, the count of bar groups and the
 * remaining points run on from group to group, so the order of the calls matters.
 */
function readGroups(
  stored: readonly SeriesGroup[],
  date1904: boolean,
  scope: ChartScope,
): ReadGroup[] {
  const groups = stored.filter(({ series }) => series.length > 0);
  const seriesCount = groups.reduce((sum, { series }) => sum + series.length, 0);
  // Axes are compared as elements, not by their content. Groups that share the first value axis
  // found are primary, and a group with another value axis is secondary. A group without one, such
  // as a pie, is never secondary.
  const primary = groups.find(({ valueAxis }) => valueAxis)?.valueAxis;
  // One allowance for the whole chart, which each series reduces for those after it.
  let pointLimit = MOST_POINTS;
  let position = 0;
  let barGroupIndex = -1;
  return groups.map((group) => {
    const isSecondary = group.valueAxis !== undefined && group.valueAxis !== primary;
    // Bars that say nothing have the colour of their series, unlike slices.
    const isVaried =
      group.kind === "pie"
        ? scope.isOn(group.element, "c:varyColors")
        : group.kind === "bar" && seriesCount === 1 && isSwitchedOn(group.element, "c:varyColors");
    // Counted before the series are read, so the first group of bars gets 0. Groups of other kinds
    // do not advance the number and receive the one reached so far, which is -1 before any bars.
    if (group.kind === "bar") barGroupIndex += 1;
    const read = group.series.map((element) => {
      // The stored index picks the colour, so a series keeps its colour when others before it are
      // gone. A missing or unusable index falls back to the place among all series read so far.
      const index = asIndex(numberValue(element, "c:idx")) ?? position;
      const color = scope.colors.at(index, seriesCount);
      const one = readSeries(element, {
        place: { scope, group, index, color },
        pointLimit,
        isVaried,
        isSecondary,
        barGroupIndex,
        date1904,
      });
      position += 1;
      // Never below zero: with 10 points left and a series that counts 12, the next one gets 0
      // rather than -2.
      pointLimit = Math.max(0, pointLimit - pointCount(one));
      return one;
    });
    return { ...group, isSecondary, read };
  });
}

/** The axes of a chart stay when all its data are hidden. */
function withoutSeries(group: SeriesGroup): ReadGroup {
  return { ...group, isSecondary: false, read: [] };
}

/**
 * The longer list counts, so 3 values with 5 names make 5. An empty series still counts as 1, so a
 * long run of empty series uses up the allowance as well.
 */
function pointCount({ series: { values }, categories: { texts } }: ReadSeries): number {
  return Math.max(1, values.length, texts.length);
}

/** The points of scatter and bubble charts have an x of their own. */
function isXyGroup({ kind }: SeriesGroup): boolean {
  return kind === "scatter" || kind === "bubble";
}

type SeriesMembers = Pick<
  ChartModel,
  | "series"
  | "plotGroups"
  | "barGroupDecorations"
  | "varyColors"
  | "authoredWithoutSeries"
  | "categories"
  | "categoriesNumeric"
  | "categoryLevels"
  | "categorySourceHidden"
>;

/**
 * Joins the series of all groups into one flat list and settles which categories the chart as a
 * whole has. The list must keep the order of the groups, since `plotGroups` points into it by
 * position.
 */
function assembleSeries(groups: readonly ReadGroup[], scope: ChartScope): SeriesMembers {
  const onCategories = groups.filter((group) => !isXyGroup(group)).flatMap(({ read }) => read);
  // The first series with names gives the categories of the chart. Series of scatter and bubble
  // groups are left out here, as their x values are no shared names.
  const named = onCategories.find(({ categories }) => categories.texts.length > 0);
  const shared = named?.categories;
  const series = groups.flatMap((group) =>
    group.read.map((one) => ({
      ...one.series,
      ...seriesCategories(one.categories, isXyGroup(group) ? undefined : shared),
    })),
  );
  // Series lines are tied to their bars by the index that the first series of the group carries.
  const decorations = groups.flatMap(({ element, read }) => {
    const lines = child(element, "c:serLines");
    const barGroupIndex = read[0]?.series.barGroupIndex;
    return lines ? [{ barGroupIndex, seriesLines: readThinLine(lines, scope) }] : [];
  });
  // The series whose length counts for the first category axis. A group with names on a second
  // axis adds only its series without names, since the others are laid out along their own axis.
  const onFirstAxis = groups.flatMap((group) => {
    if (isXyGroup(group)) return [];
    const hasNames = ({ categories }: ReadSeries) => categories.texts.length > 0;
    return hasOwnCategories(group, groups)
      ? group.read.filter((one) => !hasNames(one))
      : group.read;
  });
  // Stays 0 when no series stands on the first axis.
  const longest = onFirstAxis.reduce((most, one) => Math.max(most, one.series.values.length), 0);
  const hidden = onCategories.find(({ series: own }) => own.sourceHidden)?.series.sourceHidden;
  return {
    ...(series.length === 0 && { authoredWithoutSeries: true }),
    ...(hidden && { categorySourceHidden: hidden }),
    ...chartCategories(shared, longest),
    series,
    plotGroups: plotGroups(groups, scope),
    ...(decorations.length > 0 && { barGroupDecorations: decorations }),
    varyColors: series.some(({ dataPointColors }) => dataPointColors !== undefined),
  };
}

/** Whether a second category axis has the group's names. Bars that lie on their side have none. */
function hasOwnCategories({ categoryAxis }: ReadGroup, groups: readonly ReadGroup[]): boolean {
  // The direction of the first group decides for the whole chart, even when the group asked about
  // is a line.
  const [first] = groups;
  const primary = groups.find((group) => group.categoryAxis)?.categoryAxis;
  // The same element means a shared axis, so the group that supplies the primary axis always ends
  // here.
  if (!categoryAxis || categoryAxis === primary) return false;
  const isLying = first?.kind === "bar" && barDirection(first) === "bar";
  return !isLying && !isSwitchedOn(categoryAxis, "c:delete");
}

/**
 * Each group becomes a range in the flat list of series. Groups with 2, 1 and 3 series start at 0,
 * 2 and 3.
 */
function plotGroups(groups: readonly ReadGroup[], scope: ChartScope): PlotGroup[] {
  let seriesStart = 0;
  return groups.map((group) => {
    const { element, kind, grouping, isSecondary, series } = group;
    const start = seriesStart;
    seriesStart += series.length;
    return {
      kind,
      seriesStart: start,
      seriesCount: series.length,
      grouping,
      valueAxis: isSecondary ? "secondary" : "primary",
      categoryAxis: hasOwnCategories(group, groups) ? "secondary" : "primary",
      ...readLineDecorations(element, scope),
    };
  });
}

/**
 * In hundredths of a point, so 18 points.
 */
const AUTOMATIC_TITLE_SIZE = 1800;
/**
 * A title without a size of its own is this much larger than the text of the chart: a stored size
 * of 1000 becomes 1200.
 */
const TITLE_GROWTH = 1.2;

/** A chart of a single series bears its name, unless the author took it away. */
function readChartTitle(
  chart: XmlElement | undefined,
  series: readonly ChartSeries[],
  scope: ChartScope,
): Partial<ChartModel> {
  const element = child(chart, "c:title");
  // Undefined unless there is exactly one series, so a chart of several series gets no title from
  // their names.
  const [only] = series.length === 1 ? series : [];
  // A title in the markup is read even if the switch for deleted automatic titles is on. That
  // switch matters only when the element is missing.
  if (!element && (scope.isOn(chart, "c:autoTitleDeleted") || !only?.name)) return {};
  const textSize = numberAttribute(textProperties(child(scope.root, "c:txPr")), "sz");
  const fontSizeHpt = textSize ? Math.round(textSize * TITLE_GROWTH) : AUTOMATIC_TITLE_SIZE;
  const look = { ...scope.text, fontSizeHpt, bold: true };
  // The name is just the text to fall back on. A title element in a chart of several series gets
  // the general placeholder instead.
  return titleMembers(
    readTitle(element, only?.name ?? scope.automaticText("Chart Title"), look, scope),
  );
}

/** The axes of the first group are the primary ones; deleted secondary ones do not count. */
function readAxes(groups: readonly ReadGroup[], scope: ChartScope): Partial<ChartModel> {
  // A chart without value axes, such as a pie, has no primary group here, and both primary axes
  // stay undefined.
  const primary = groups.find(({ isSecondary, valueAxis }) => valueAxis && !isSecondary);
  const secondary = groups.find(({ isSecondary }) => isSecondary);
  const isShown = (axis: XmlElement | undefined) => axis && !isSwitchedOn(axis, "c:delete");
  const { valueAxis, categoryAxis } = primary ?? {};
  const valuesOf = (group: ReadGroup | undefined) =>
    group?.valueAxis && readValueAxis(group.valueAxis, dataFormat(group), scope);
  const categoriesOf = (group: ReadGroup | undefined) =>
    group?.categoryAxis &&
    readCategoryAxis(group.categoryAxis, hasDates(group, scope), placeFormat(group), scope);
  // The second category axis counts only if it is another element than the primary one and is not
  // deleted. Without a secondary group this is falsy, and the member is left out.
  const hasOwnPlaces = secondary?.categoryAxis !== categoryAxis && isShown(secondary?.categoryAxis);
  // A deleted primary axis is still read and recorded, whereas a deleted secondary one leaves no
  // member at all.
  return {
    valAxis: valuesOf(primary),
    catAxis: categoriesOf(primary),
    ...(isOnTheRight(valueAxis, categoryAxis) && { chartexPrimaryAxisRight: true }),
    ...(isShown(secondary?.valueAxis) && { secondaryValAxis: valuesOf(secondary) }),
    ...(hasOwnPlaces && { secondaryCatAxis: categoriesOf(secondary) }),
  };
}

/** A value axis stands where the categories begin, which may be on the right. */
function isOnTheRight(
  valueAxis: XmlElement | undefined,
  categoryAxis: XmlElement | undefined,
): boolean {
  // The two conditions cancel each other out. Crossing at the last category puts the axis on the
  // right, and so does a reversed order alone, but with both the last category is on the left and
  // the axis with it.
  const isAtEnd = textValue(valueAxis, "c:crosses") === "max";
  const isReversed = textValue(child(categoryAxis, "c:scaling"), "c:orientation") === "maxMin";
  return isAtEnd !== isReversed;
}

/** Shares have a format of their own, whatever that of the data. */
function dataFormat({ grouping, valueAxis, read }: ReadGroup): string | undefined {
  // A percent stacked axis shows shares, so only a format written on the axis itself counts. In
  // other groups the first series speaks for all.
  return grouping === "percentStacked"
    ? attribute(child(valueAxis, "c:numFmt"), "formatCode")
    : read[0]?.series.valFormatCode;
}

/** The places of points in a scatter chart are numbers, too. */
function placeFormat({ categoryAxis, read }: ReadGroup): string | undefined {
  return categoryAxis?.name === "c:valAx" ? read[0]?.categories.formatCode : undefined;
}

/**
 * A date axis is one by its name, and a value axis never is. A plain category axis turns into one
 * only if it may choose for itself and the categories of the first series are dates.
 */
function hasDates({ categoryAxis, read }: ReadGroup, { isOn }: ChartScope): boolean {
  if (!categoryAxis || categoryAxis.name === "c:valAx") return false;
  if (categoryAxis.name === "c:dateAx") return true;
  const [first] = read;
  return isOn(categoryAxis, "c:auto") && first !== undefined && areDates(first.categories);
}
