// Three-dimensional charts and maps, as the parsers deliver them.

import type { ChartModel, PlotGroup } from "../../src/chart/chart-model.ts";
import type { ChartSeries } from "../../src/chart/series-model.ts";
import { chart } from "./chart-defaults.ts";

/**
 * Sample models of solid columns, bars, ribbons, areas, a pie and surfaces, and of region maps.
 * Small helpers derive variants of three regional series, and the entries combine these with a
 * view and a plot group before the shared helper adds the rest. Charts with axes spread this
 * object first, so that keys after it win. Such a key replaces a whole axis, which is why entries
 * that add to valAxis spread the one from here again.
 */
const axes = {
  valAxis: { majorGridlines: true, formatCode: "General", fontSizeHpt: 900 },
  catAxis: { fontSizeHpt: 900 },
  varyColors: false,
} as const satisfies Partial<ChartModel>;

/**
 * Angles are degrees. Right-angled axes go without perspective, so none is given.
 */
const slanted = { rotX: 15, rotY: 20, rightAngleAxes: true };
/**
 * The charts below zero spread this view and set rotY to 330, the same turn as -30 degrees.
 */
const turned = { rotX: 15, rotY: 20, perspective: 30, rightAngleAxes: false };

/**
 * Each series has four values, one for each of the default quarters.
 */
const regions: readonly ChartSeries[] = [
  { name: "North", values: [4.3, 2.5, 3.5, 4.5] },
  { name: "South", values: [2.4, 4.4, 1.8, 2.8] },
  { name: "East", values: [2, 2, 3, 5] },
];

function group(kind: PlotGroup["kind"], grouping: PlotGroup["grouping"]): PlotGroup[] {
  // One group covers all regions, and its count follows the list when a region is added. Charts
  // with a single series write out their own group with a count of 1.
  return [{ kind, grouping, seriesStart: 0, seriesCount: regions.length }];
}

function as(seriesType: ChartSeries["seriesType"]): ChartSeries[] {
  // Every call makes a new array of copies, so the area chart can reverse its result in place
  // while regions keeps its order.
  return regions.map((series) => ({ ...series, seriesType }));
}

function shaped(...shapes: readonly ChartSeries["barShape"][]): ChartSeries[] {
  // Shapes pair with regions by position, the third going to East. With fewer shapes than regions,
  // the remaining series get undefined.
  return regions.map((series, at) => ({ ...series, barShape: shapes[at] }));
}

function regionMap(title: string, rows: readonly (readonly [string, number])[]): ChartModel {
  const values = rows.map(([, value]) => value);
  const series = [{ values, seriesDataLabels: { showVal: true } }];
  // The same numbers go out twice in the same order, in the series and beside the region names:
  // "FR" with 12 gives a first value of 12 and a first row of FR and 12.
  const chartexRegionMap = { rows: rows.map(([region, value]) => ({ region, value })) };
  return chart(title, { chartType: "regionMap", series, chartexRegionMap, legendPos: "r" });
}

/**
 * The product of sine and cosine stays within -1 and 1, so heights lie between 2 and 22 and never
 * reach zero; at x = 0 the height is 12 for every y.
 */
const height = (x: number, y: number) => 10 * Math.sin(x / 2) * Math.cos(y / 2) + 12;

/**
 * The two surfaces come from one mapping over views, where undefined gives the one from above.
 * Each has nine series of twelve points, and the seriesCount of its group has to match the nine.
 * In the stacked charts the first quarter adds up to 4.3 + 2.4 + 2 = 8.7.
 */
export const solidCharts: readonly ChartModel[] = [
  chart("Solid columns", {
    ...axes,
    chartType: "clusteredColumn",
    view3D: slanted,
    series: regions,
    plotGroups: group("bar", "clustered"),
    valAxis: { ...axes.valAxis, title: "Sales" },
  }),
  chart("Solid columns, stacked, with labels", {
    ...axes,
    chartType: "stackedBar",
    view3D: slanted,
    series: regions.map((region) => ({ ...region, seriesDataLabels: { showVal: true } })),
    plotGroups: group("bar", "stacked"),
  }),
  chart("Solid columns, one behind the other", {
    ...axes,
    chartType: "clusteredColumn",
    view3D: turned,
    series: regions,
    plotGroups: group("bar", "standard"),
  }),
  chart("Solid bars", {
    ...axes,
    chartType: "clusteredBarH",
    view3D: slanted,
    series: regions,
    plotGroups: group("bar", "clustered"),
  }),
  chart("Cylinders, cones and a pyramid", {
    ...axes,
    chartType: "clusteredColumn",
    view3D: slanted,
    series: shaped("cylinder", "cone", "pyramid"),
    plotGroups: group("bar", "clustered"),
  }),
  chart("Cones on top of each other", {
    ...axes,
    chartType: "stackedBar",
    view3D: turned,
    series: shaped("cone", "cone", "cone"),
    plotGroups: group("bar", "stacked"),
  }),
  chart("Lying cylinders, cones and pyramids that end with the axis", {
    ...axes,
    chartType: "clusteredBarH",
    view3D: slanted,
    series: shaped("cylinder", "coneToMax", "pyramidToMax"),
    plotGroups: group("bar", "clustered"),
  }),
  chart("Cones below zero", {
    ...axes,
    chartType: "clusteredColumn",
    view3D: { ...turned, rotY: 330, rotX: 25 },
    series: [{ name: "Profit", values: [4, -3, 2, -1], barShape: "cone" }],
    plotGroups: [{ kind: "bar", grouping: "clustered", seriesStart: 0, seriesCount: 1 }],
  }),
  chart("Solid columns below zero, seen from the left", {
    ...axes,
    chartType: "clusteredColumn",
    view3D: { ...turned, rotY: 330, rotX: 25 },
    series: [{ name: "Profit", values: [4, -3, 2, -1] }],
    plotGroups: [{ kind: "bar", grouping: "clustered", seriesStart: 0, seriesCount: 1 }],
  }),
  chart("Ribbons", {
    ...axes,
    chartType: "line",
    view3D: turned,
    series: as("line"),
    plotGroups: group("line", "standard"),
  }),
  chart("Solid areas", {
    ...axes,
    chartType: "area",
    view3D: turned,
    valAxis: { ...axes.valAxis, crossBetween: "midCat" },
    series: as("area").reverse(),
    plotGroups: group("area", "standard"),
  }),
  chart("Solid areas, stacked", {
    ...axes,
    chartType: "stackedArea",
    view3D: slanted,
    valAxis: { ...axes.valAxis, crossBetween: "midCat" },
    series: as("area"),
    plotGroups: group("area", "stacked"),
  }),
  chart("A solid pie", {
    chartType: "pie",
    view3D: { rotX: 30, rotY: 0 },
    series: [
      {
        values: [8.2, 3.2, 1.4, 1.2],
        seriesDataLabels: { showVal: true },
        dataPointOverrides: [{ idx: 1, explosion: 15 }],
      },
    ],
  }),
  ...[turned, undefined].map((view3D) =>
    chart(view3D ? "A surface" : "A surface from above", {
      ...axes,
      chartType: "surface",
      view3D,
      legendPos: "r",
      categories: Array.from({ length: 12 }, (_, index) => `${index + 1}`),
      series: Array.from({ length: 9 }, (_, row) => ({
        name: `Row ${row + 1}`,
        values: Array.from({ length: 12 }, (_, column) => height(column, row)),
      })),
      plotGroups: [{ kind: "surface", seriesStart: 0, seriesCount: 9 }],
    }),
  ),
  regionMap("Countries by code and name", [
    ["FR", 12],
    ["Deutschland", 30],
    ["Italy", 4],
    ["España", 21],
    ["Poland", 9],
    ["Schweden", 16],
  ]),
  regionMap("The world", [
    ["United States", 30],
    ["China", 44],
    ["Brazil", 18],
    ["Russia", 9],
    ["Australia", 12],
    ["South Africa", 25],
  ]),
  regionMap("States", [
    ["CA", 30],
    ["Texas", 44],
    ["New York", 18],
    ["WA", 9],
  ]),
  regionMap("Regions that no map knows", [
    ["North", 30],
    ["South", 44],
  ]),
];
