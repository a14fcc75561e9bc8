// Charts with axes, as the parsers deliver them.

import type { ChartModel, PlotGroup } from "../../src/chart/chart-model.ts";
import type { ChartSeries } from "../../src/chart/series-model.ts";
import { chart } from "./chart-defaults.ts";

/**
 * Each chart below spreads this first, so its own fields win. The spread is shallow: a chart that
 * names valAxis or catAxis replaces that whole object, and has to spread axes.valAxis or
 * axes.catAxis again to keep gridlines, font and colour. "Areas" does so to add crossBetween
 * alone. A secondaryValAxis gets nothing from here, which is why the chart of rain and temperature
 * repeats the font size and colour. The satisfies clause checks the keys against ChartModel while
 * the literal types stay narrow.
 */
const axes = {
  valAxis: { majorGridlines: true, formatCode: "General", fontSizeHpt: 900, fontColor: "595959" },
  catAxis: { fontSizeHpt: 900, fontColor: "595959", lineColor: "D9D9D9" },
  varyColors: false,
} as const satisfies Partial<ChartModel>;

/**
 * Ties a run of a chart's series to one kind of plot. The start counts from 0 in that chart's own
 * series list: group("bar", 0, 1) with group("line", 1, 1) makes the first series columns and the
 * second a line. Nothing here checks the run against the list, so whoever adds, drops or reorders
 * series must adjust these numbers too.
 */
function group(
  kind: PlotGroup["kind"],
  seriesStart: number,
  seriesCount: number,
  fields: Partial<PlotGroup> = {},
): PlotGroup {
  // The extra fields come last, so a kind, seriesStart or seriesCount among them would override
  // the arguments. The calls below pass just grouping or valueAxis.
  return { kind, seriesStart, seriesCount, ...fields };
}

/**
 * Four values, one for each category. "Clustered bars" names four categories and "Error bars"
 * gives four plus values a series, so a change of length here has to be made there as well.
 */
const north: ChartSeries = { name: "North", values: [4.3, 2.5, 3.5, 4.5] };
const south: ChartSeries = { name: "South", values: [2.4, 4.4, 1.8, 2.8] };
const east: ChartSeries = { name: "East", values: [2, 2, 3, 5] };
/**
 * The order counts, as lines and areas are derived from it and picked by position: lines[0] is
 * North, lines[1] South. Stacked, the first category comes to 4.3 + 2.4 + 2 = 8.7, of which
 * North's share is about 49 %. Several charts hold these same objects, so a variant is made by
 * spreading one, not by changing it.
 */
const regions = [north, south, east];
/**
 * Spread into a series to make it a line, also within a chart of columns. At 12,700 EMU to the
 * point the width is 2.25 pt; "A date axis" sets 19,050, or 1.5 pt, after the spread, since before
 * it the value would be lost.
 */
const line = { seriesType: "line", lineWidthEmu: 28_575 } as const;
/**
 * New objects, so that the regions themselves stay without a seriesType for the column charts.
 * Markers are turned off outright here, and "Smoothed lines with markers" turns them on again
 * after its spread.
 */
const lines = regions.map((series): ChartSeries => ({ ...series, ...line, showMarker: false }));
/**
 * "Areas" reverses a copy of this list, as reverse() works in place and would otherwise turn
 * "Stacked areas" around too.
 */
const areas = regions.map((series): ChartSeries => ({ ...series, seriesType: "area" }));

/**
 * The length is shared: the rain and temperature series hold twelve values to match. "Long names
 * lean" adds a year that cycles through three, giving January 2019, February 2020, March 2021,
 * April 2019, and computes its values from the index: 900, 1277, then 954, as 754 % 700 is 54.
 * They stay between 900 and 1599.
 */
const months = ["January", "February", "March", "April", "May", "June"].concat([
  "July",
  "August",
  "September",
  "October",
  "November",
  "December",
]);

/**
 * Long series are computed by fixed formulas, not at random, so each run gets the same data.
 * Numeric x values are given as text in categories, with categoriesNumeric set; on the date axis
 * they are day numbers, 45000 being 15 March 2023 in the 1900 date system. A series on the second
 * axis is marked twice, by useSecondaryAxis and by its group's valueAxis, and the two must agree.
 * In the waterfall, entries 0 and 6 are totals: 100 + 60 - 15 - 40 - 120 + 35 gives the 20 of
 * "End", passing -15 on the way, so a changed step needs a new end.
 */
export const cartesianCharts: readonly ChartModel[] = [
  chart("Clustered columns", { ...axes, chartType: "clusteredColumn", series: regions }),
  chart("Stacked columns with labels", {
    ...axes,
    chartType: "stackedBar",
    barGapWidth: 60,
    series: regions.map((region) => ({ ...region, seriesDataLabels: { showVal: true } })),
  }),
  chart("Columns of shares", { ...axes, chartType: "stackedBarPct", series: regions }),
  chart("Clustered bars", {
    ...axes,
    chartType: "clusteredBarH",
    series: regions,
    categories: ["North America", "Europe, Middle East and Africa", "Asia", "Latin America"],
  }),
  chart("Stacked bars", { ...axes, chartType: "stackedBarH", series: regions, legendPos: "r" }),
  chart("Bars of shares", { ...axes, chartType: "stackedBarHPct", series: regions }),
  chart("Lines", {
    ...axes,
    chartType: "line",
    series: lines,
    plotGroups: [group("line", 0, 3, { grouping: "standard" })],
  }),
  chart("Smoothed lines with markers", {
    ...axes,
    chartType: "line",
    series: [
      { ...lines[0]!, smooth: true, showMarker: true, markerSize: 7 },
      { ...lines[1]!, smooth: true, showMarker: true, markerSymbol: "diamond", markerSize: 9 },
    ],
    plotGroups: [group("line", 0, 2, { grouping: "standard" })],
  }),
  chart("Areas", {
    ...axes,
    chartType: "area",
    valAxis: { ...axes.valAxis, crossBetween: "midCat" },
    series: [...areas].reverse(),
    plotGroups: [group("area", 0, 3, { grouping: "standard" })],
  }),
  chart("Stacked areas", {
    ...axes,
    chartType: "stackedArea",
    valAxis: { ...axes.valAxis, crossBetween: "midCat" },
    series: areas,
    plotGroups: [group("area", 0, 3, { grouping: "stacked" })],
  }),
  chart("Columns and a line on two axes", {
    ...axes,
    chartType: "clusteredColumn",
    categories: months.map((month) => month.slice(0, 3)),
    valAxis: { ...axes.valAxis, title: "Rain in mm" },
    catAxis: { ...axes.catAxis, title: "Month" },
    series: [
      { name: "Rain", values: [78, 60, 55, 48, 62, 70, 81, 79, 64, 66, 80, 84] },
      {
        ...line,
        name: "Temperature",
        useSecondaryAxis: true,
        values: [1, 2.5, 6, 10, 14.5, 17.6, 19.8, 19.2, 15.4, 10.5, 5.5, 2.2],
      },
    ],
    plotGroups: [group("bar", 0, 1), group("line", 1, 1, { valueAxis: "secondary" })],
    secondaryValAxis: {
      fontSizeHpt: 900,
      fontColor: "595959",
      title: "Temperature",
      formatCode: '0"°"',
    },
  }),
  chart("Long titles of axes, one of them flat", {
    ...axes,
    chartType: "clusteredColumn",
    series: [north, { ...south, ...line, useSecondaryAxis: true }],
    catAxis: {
      ...axes.catAxis,
      title: "Quarters of the year before last, as the branches reported them to head office",
    },
    valAxis: {
      ...axes.valAxis,
      title: "Sales in millions of euros before tax, returns and discounts",
    },
    secondaryValAxis: { title: "Share of all visitors who came back", titleRotation: 0 },
    plotGroups: [group("bar", 0, 1), group("line", 1, 1, { valueAxis: "secondary" })],
  }),
  chart("Below zero, with labels", {
    ...axes,
    chartType: "clusteredColumn",
    catAxis: { ...axes.catAxis, tickLabelPos: "low" },
    series: [
      { name: "Profit", values: [12.5, -4.2, -11.8, 7.1], seriesDataLabels: { showVal: true } },
    ],
  }),
  chart("Long names lean", {
    ...axes,
    chartType: "clusteredColumn",
    categories: months.map((month, index) => `${month} ${2019 + (index % 3)}`),
    series: [{ name: "Visitors", values: months.map((_, index) => 900 + ((index * 377) % 700)) }],
    valAxis: { ...axes.valAxis, formatCode: "#,##0" },
  }),
  chart("A date axis", {
    ...axes,
    chartType: "line",
    categories: Array.from({ length: 300 }, (_, day) => String(45_000 + day)),
    categoriesNumeric: true,
    catAxis: {
      ...axes.catAxis,
      dateAxis: { baseTimeUnit: "days" },
      formatCode: "mmm yy",
      majorTickMark: "out",
    },
    series: [
      {
        ...line,
        name: "Price",
        lineWidthEmu: 19_050,
        showMarker: false,
        values: Array.from(
          { length: 300 },
          (_, day) => 100 + 20 * Math.sin(day / 25) + 6 * Math.sin(day / 3),
        ),
      },
    ],
    plotGroups: [group("line", 0, 1, { grouping: "standard" })],
  }),
  chart("A logarithmic axis", {
    ...axes,
    chartType: "clusteredColumn",
    valAxis: { ...axes.valAxis, logBase: 10, minorGridlines: true, formatCode: "#,##0" },
    series: [{ name: "Cases", values: [3, 40, 900, 12_000] }],
  }),
  chart("Scatter with a trend", {
    ...axes,
    chartType: "scatter",
    catAxis: { ...axes.catAxis, majorGridlines: true, title: "Age" },
    valAxis: { ...axes.valAxis, title: "Height" },
    series: [
      {
        name: "Trees",
        seriesType: "scatter",
        lineHidden: true,
        markerSize: 7,
        categories: ["2", "4", "5", "7", "8", "11", "13", "16", "18"],
        categoriesNumeric: true,
        values: [1.1, 2.3, 2.2, 3.9, 3.6, 5.2, 6.8, 7.1, 8.3],
        trendLines: [{ type: "linear", forward: 2, displayEquation: true, displayRSquared: true }],
      },
    ],
  }),
  chart("Bubbles", {
    ...axes,
    chartType: "bubble",
    series: [
      {
        name: "Cities",
        seriesType: "scatter",
        fill: { fillType: "solid", color: "4472C4BF" },
        categories: ["1", "3", "4", "6"],
        categoriesNumeric: true,
        values: [3, 6, 2, 5],
        bubbleSizes: [10, 4, 18, 8],
        seriesDataLabels: { showBubbleSize: true, position: "ctr", fontColor: "FFFFFF" },
      },
      {
        name: "Towns",
        seriesType: "scatter",
        fill: { fillType: "solid", color: "ED7D31BF" },
        categories: ["2", "5"],
        categoriesNumeric: true,
        values: [5, 4],
        bubbleSizes: [3, 6],
      },
    ],
  }),
  chart("Error bars", {
    ...axes,
    chartType: "clusteredColumn",
    series: [
      { ...north, errBars: [{ plus: [0.4, 0.3, 0.6, 0.5], minus: [0.4, 0.3, 0.6, 0.5] }] },
      { ...south, errBars: [{ plus: [0.2, 0.9, 0.3, 0.2], minus: [] }] },
    ],
  }),
  chart("Categories of two levels", {
    ...axes,
    chartType: "clusteredColumn",
    categories: ["Q1", "Q2", "Q3", "Q4", "Q1", "Q2", "Q3", "Q4"],
    categoryLevels: [
      ["Q1", "Q2", "Q3", "Q4", "Q1", "Q2", "Q3", "Q4"],
      ["2023", "", "", "", "2024", "", "", ""],
    ],
    series: [{ name: "Sales", values: [3, 4, 5, 7, 4, 5, 6, 9] }],
  }),
  chart("A histogram", {
    ...axes,
    chartType: "histogram",
    showLegend: false,
    chartexHistogramBinning: { intervalClosed: "r" },
    series: [
      {
        name: "Minutes",
        lineColor: "FFFFFF",
        values: Array.from({ length: 80 }, (_, at) =>
          Math.round(30 + 18 * Math.sin(at) + 9 * Math.sin(at * 7)),
        ),
      },
    ],
  }),
  chart("A pareto chart", {
    ...axes,
    chartType: "pareto",
    barGapWidth: 10,
    chartexDataPointStyle: {},
    categories: ["Scratches", "Dents", "Wrong size", "Late", "Missing parts", "Colour"],
    series: [{ name: "Complaints", values: [12, 45, 8, 70, 22, 3] }],
  }),
  chart("A waterfall", {
    ...axes,
    chartType: "waterfall",
    chartexWaterfall: { colors: ["4472C4", "ED7D31", "A5A5A5"] },
    barGapWidth: 50,
    categories: ["Start", "Sales", "Returns", "Rent", "Wages", "Grant", "End"],
    subtotalIndices: [0, 6],
    series: [{ values: [100, 60, -15, -40, -120, 35, 20], seriesDataLabels: { showVal: true } }],
  }),
  chart("A funnel", {
    ...axes,
    chartType: "funnel",
    barGapWidth: 6,
    showLegend: false,
    categories: ["Visitors", "Trials", "Talks", "Offers", "Customers"],
    series: [{ values: [5000, 2400, 1300, 900, 420], seriesDataLabels: { showVal: true } }],
  }),
  chart("Boxes and whiskers", {
    ...axes,
    chartType: "boxWhisker",
    barGapWidth: 60,
    series: [],
    chartexBox: {
      categories: ["Mathematics", "Physics", "History"],
      series: [
        {
          name: "Class A",
          color: "4472C4",
          showsMeanLine: true,
          valuesByCategory: [
            [63, 70, 71, 75, 80, 82, 95],
            [50, 55, 58, 61, 63, 99],
            [40, 77, 78],
          ],
        },
        {
          name: "Class B",
          color: "ED7D31",
          valuesByCategory: [[40, 71, 72, 74, 75, 80], [60, 65, 68, 71, 73], [70]],
        },
      ],
    },
  }),
  chart("With a data table", {
    ...axes,
    chartType: "clusteredColumn",
    showLegend: false,
    dataTable: { showKeys: true },
    series: regions,
  }),
];
