// Series stand in groups: columns, lines, slices. A combined chart has several groups, each
// with a pair of axes; the pair of the first group is the primary one.

import type { ChartType, PlotGroup } from "@orvane/core/chart/chart-model";
import { childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { numberValue, textValue } from "./chart-values.ts";

/**
 * One group element of the plot area, with its axis references already resolved to elements.
 * Either axis is missing when no reference of the group leads to it.
 */
export interface SeriesGroup {
  readonly element: XmlElement;
  readonly kind: PlotGroup["kind"];
  readonly grouping: NonNullable<PlotGroup["grouping"]>;
  /**
   * Told by the element's name alone, since kind is the same for a flat chart and a deep one.
   */
  readonly isThreeDimensional: boolean;
  /** The series in the order in which they are painted and listed. */
  readonly series: readonly XmlElement[];
  readonly valueAxis?: XmlElement;
  /** The category axis or, in scatter and bubble charts, the x axis. */
  readonly categoryAxis?: XmlElement;
}

/**
 * Also decides what counts as a group: an element of the plot area that isn't listed here is
 * passed over.
 */
const kinds: ReadonlyMap<string, PlotGroup["kind"]> = new Map([
  ["c:areaChart", "area"],
  ["c:area3DChart", "area"],
  ["c:barChart", "bar"],
  ["c:bar3DChart", "bar"],
  ["c:bubbleChart", "bubble"],
  ["c:doughnutChart", "pie"],
  ["c:lineChart", "line"],
  ["c:line3DChart", "line"],
  ["c:ofPieChart", "pie"],
  ["c:pieChart", "pie"],
  ["c:pie3DChart", "pie"],
  ["c:radarChart", "radar"],
  ["c:scatterChart", "scatter"],
  ["c:stockChart", "stock"],
  ["c:surfaceChart", "surface"],
  ["c:surface3DChart", "surface"],
]);

/**
 * Goes through the plot area twice: the axes are collected by their ids first, because groups
 * usually stand before the axes that they refer to.
 */
export function readSeriesGroups(plotArea: XmlElement | undefined): SeriesGroup[] {
  const axes = new Map<string | undefined, XmlElement>();
  for (const element of plotArea?.children ?? []) {
    // Series axes, the third ones of deep charts, aren't collected, so categoryAxis can't pick one
    // by mistake.
    if (/^c:(?:val|cat|date)Ax$/.test(element.name))
      axes.set(textValue(element, "c:axId"), element);
  }
  return (plotArea?.children ?? []).flatMap((element): SeriesGroup[] => {
    const kind = kinds.get(element.name);
    if (!kind) return [];
    // A reference to an axis that doesn't exist is dropped.
    const own = childrenOf(element, "c:axId").flatMap(({ attributes }) => {
      const axis = axes.get(attributes.get("val"));
      return axis ? [axis] : [];
    });
    // Scatter and bubble charts have two value axes: the first is x, the last is y. With
    // references to value axes 1 and 2, categoryAxis is 1 and valueAxis is 2. A lone value axis
    // leaves categoryAxis undefined.
    const values = own.filter(({ name }) => name === "c:valAx");
    // Series without an order count as 0. Sorting is stable, so equal ones stay as they were
    // written.
    const order = (series: XmlElement) => numberValue(series, "c:order") ?? 0;
    return [
      {
        element,
        kind,
        grouping: groupingOf(element),
        isThreeDimensional: element.name.endsWith("3DChart"),
        series: childrenOf(element, "c:ser").sort((one, other) => order(one) - order(other)),
        valueAxis: values.at(-1),
        categoryAxis: own.find(({ name }) => name !== "c:valAx") ?? (values[1] && values[0]),
      },
    ];
  });
}

/**
 * Without a grouping, bars are clustered and the other kinds standard. "standard" on c:barChart
 * becomes "clustered" too, but c:bar3DChart keeps it.
 */
function groupingOf(group: XmlElement): SeriesGroup["grouping"] {
  const grouping = textValue(group, "c:grouping");
  if (grouping === "stacked" || grouping === "percentStacked") return grouping;
  // Flat bars have no depth in which to stand one behind the other.
  const mayBeDeep = group.name !== "c:barChart";
  return mayBeDeep && (grouping === "standard" || !group.name.startsWith("c:bar"))
    ? "standard"
    : "clustered";
}

/**
 * "standard" stands for clustered bars here as well, since chartTypeOf folds the two into one key.
 */
const barTypes = {
  col: { standard: "clusteredColumn", stacked: "stackedBar", percentStacked: "stackedBarPct" },
  bar: { standard: "clusteredBarH", stacked: "stackedBarH", percentStacked: "stackedBarHPct" },
} as const;

const lineTypes = {
  line: { standard: "line", stacked: "stackedLine", percentStacked: "stackedLinePct" },
  area: { standard: "area", stacked: "stackedArea", percentStacked: "stackedAreaPct" },
} as const;

/**
 * A missing or unknown direction means upright columns.
 */
export function barDirection({ element }: SeriesGroup): "bar" | "col" {
  return textValue(element, "c:barDir") === "bar" ? "bar" : "col";
}

/**
 * The tables have no key for "clustered", so it is looked up as "standard". Kinds without a table
 * or a case are chart types by themselves, such as "radar".
 */
export function chartTypeOf(group: SeriesGroup): ChartType {
  const { element, kind } = group;
  const grouping = group.grouping === "clustered" ? "standard" : group.grouping;
  switch (kind) {
    case "bar":
      return barTypes[barDirection(group)][grouping];
    case "line":
    case "area":
      return lineTypes[kind][grouping];
    case "pie":
      if (element.name === "c:doughnutChart") return "doughnut";
      return element.name === "c:ofPieChart" ? "ofPie" : "pie";
    default:
      return kind;
  }
}
