// Charts without axes as the parsers deliver them: one of each kind, and what authors do to them.

import type { ChartModel, HierarchyRow } from "../../src/chart/chart-model.ts";
import type { ChartSeries } from "../../src/chart/series-model.ts";
import { chart } from "./chart-defaults.ts";

/**
 * Sample models of pies, pies with a second plot, doughnuts, radars, sunbursts and treemaps, built
 * as plain data when the module loads. Each entry hands a title and its own fields to the shared
 * helper, which adds fonts, quarters as categories, a legend at the bottom and a white background.
 * Many of the pies and rings spread one sales series and override parts of it. The hierarchical
 * charts leave the values of their series empty and take their numbers from one common list of
 * rows.
 */
const white = { lineColor: "FFFFFF", lineWidthEmu: 19_050 } as const;

/**
 * The values add up to 14, so labels with shares should read about 58.6, 22.9, 10 and 8.6 %.
 * Entries spread this object and write their own keys after it, which leaves the constant as it
 * is; a key written before the spread would lose to the one here. The white line is 1.5 points
 * wide, at 12,700 EMU to the point.
 */
const sales: ChartSeries = { name: "Sales", values: [8.2, 3.2, 1.4, 1.2], ...white };
/**
 * Names and values pair by position, four of each. The chart that appends three more names
 * therefore also replaces the sales values with seven of its own.
 */
const regions = [
  "North America",
  "Europe, Middle East and Africa",
  "Asia Pacific",
  "Latin America",
];

/**
 * A path leads from the outermost branch to the leaf, and the value belongs to the leaf. Totals of
 * branches are not stored: Hot adds up to 34 and Cold to 9, so Drinks has 43, beside 54 for Food
 * and 13 for Books. Books ends at the first level, which gives a leaf without deeper rings or
 * tiles. Three charts share these rows, so an edit changes them all.
 */
const assortment: HierarchyRow[] = [
  { path: ["Drinks", "Hot", "Coffee"], value: 22 },
  { path: ["Drinks", "Hot", "Tea"], value: 12 },
  { path: ["Drinks", "Cold", "Juice"], value: 9 },
  { path: ["Food", "Sweet", "Cake"], value: 16 },
  { path: ["Food", "Sweet", "Ice cream"], value: 8 },
  { path: ["Food", "Savoury", "Soup"], value: 11 },
  { path: ["Food", "Savoury", "Sandwiches"], value: 19 },
  { path: ["Books"], value: 13 },
];

/**
 * Overrides address points by an idx from zero, so idx 1 moves the second slice. The costs add up
 * to 100, which makes each value its own percentage: a split at 10 has Paper, Coffee and Stamps
 * below it, 13 together, and Travel with 12 above. The null in the radar is a missing value, not a
 * zero. The comma in the format code divides by a thousand, so 4200 reads 4.2k. Where the helper
 * gets an empty title, the title among the fields replaces it.
 */
export const radialCharts: readonly ChartModel[] = [
  chart("Sales", { chartType: "pie", series: [sales] }),
  chart("A legend on the right, with long names", {
    chartType: "pie",
    legendPos: "r",
    categories: regions,
    series: [{ ...sales, dataPointOverrides: [{ idx: 1, explosion: 15 }] }],
  }),
  chart("A legend in rows", {
    chartType: "pie",
    series: [{ values: [8, 3, 4, 5, 6, 7, 2] }],
    categories: ["North America", "Asia", "Europe, Middle East and Africa", "Oceania"].concat([
      "Antarctica",
      "Latin America",
      "At sea",
    ]),
  }),
  chart("Values and shares inside, one moved away", {
    chartType: "pie",
    series: [
      {
        ...sales,
        seriesDataLabels: {
          showVal: true,
          showPercent: true,
          separator: "\n",
          showLeaderLines: true,
        },
        dataLabelOverrides: [{ idx: 2, manualLayout: { x: -0.15, y: 0 } }],
      },
    ],
  }),
  chart("Names outside, with room for each", {
    chartType: "pie",
    showLegend: false,
    categories: [...regions, "Rest of the world", "Online", "Partners"],
    series: [
      {
        ...sales,
        values: [40, 22, 14, 2, 1, 1, 2],
        seriesDataLabels: {
          showCatName: true,
          showPercent: true,
          position: "outEnd",
          showLeaderLines: true,
          fontSizeHpt: 900,
        },
      },
    ],
  }),
  chart("A pie of a pie", {
    chartType: "ofPie",
    categories: ["Rent", "Wages", "Travel", "Paper", "Coffee", "Stamps"],
    series: [{ ...sales, values: [30, 45, 12, 5, 4, 4], seriesDataLabels: { showPercent: true } }],
  }),
  chart("A column of a pie", {
    chartType: "ofPie",
    legendPos: "r",
    ofPie: { ofPieType: "bar", splitType: "percent", splitPos: 10 },
    categories: ["Rent", "Wages", "Travel", "Paper", "Coffee", "Stamps"],
    series: [
      {
        name: "Costs",
        values: [30, 45, 12, 5, 4, 4],
        seriesDataLabels: { showCatName: true, showVal: true },
      },
    ],
  }),
  chart("Two rings", {
    chartType: "doughnut",
    legendPos: "t",
    series: [
      { ...sales, seriesDataLabels: { showPercent: true, fontSizeHpt: 800 } },
      { name: "Last year", values: [5, 4, 3, 2], seriesDataLabels: { showVal: true }, ...white },
    ],
  }),
  chart("Radar with markers", {
    chartType: "radar",
    radarStyle: "marker",
    valAxis: { majorGridlines: true },
    categories: ["Speed", "Comfort", "Range", "Price", "Safety", "Looks"],
    series: [
      { name: "This year", values: [32, 28, 21, 15, 28, 30] },
      { name: "Last year", values: [12, 20, null, 22, 30, 12], markerSymbol: "diamond" },
    ],
  }),
  chart("Filled radar, legend on the left", {
    chartType: "radar",
    radarStyle: "filled",
    legendPos: "l",
    valAxis: { majorGridlines: true, formatCode: '0.0,"k"' },
    catAxis: { majorGridlines: true },
    series: [
      {
        name: "North",
        values: [4200, 3100, 5000, 4300],
        fill: { fillType: "solid", color: "4472C480" },
      },
      {
        name: "South",
        values: [2400, 4400, 1800, 2800],
        fill: { fillType: "solid", color: "ED7D3180" },
      },
    ],
  }),
  chart("Boxes, shadows, a rounded double border\nand a title of two lines", {
    chartType: "pie",
    legendPos: "r",
    roundedCorners: true,
    titleFontBold: true,
    titleFontColor: "1F3864",
    titleStyle: { fill: "E2EFDA", borderColor: "70AD47" },
    chartBorderColor: "4472C4",
    chartBorderWidthEmu: 76_200,
    chartBorderCompound: "dbl",
    chartFill: {
      fillType: "gradient",
      gradType: "linear",
      angle: 90,
      stops: [
        { position: 0, color: "FFFFFF" },
        { position: 1, color: "D9E2F3" },
      ],
    },
    chartAreaStyle: {
      effects: { shadow: { color: "000000", alpha: 0.4, blur: 76_200, dist: 38_100, dir: 45 } },
    },
    legendStyle: { fill: "FFFFFF", borderColor: "A6A6A6" },
    legendTextStyle: { fontSizeHpt: 1200, bold: true, color: "1F3864" },
    series: [
      {
        ...sales,
        fill: undefined,
        dataPointOverrides: [
          { idx: 0, fill: { fillType: "pattern", preset: "wdUpDiag", fg: "4472C4", bg: "DEEBF7" } },
          { idx: 1, lineColor: "C00000", lineWidthEmu: 38_100 },
        ],
      },
    ],
  }),
  chart("", {
    chartType: "doughnut",
    titleRichRuns: [
      { text: "Rich ", fontSizeHpt: 2400, bold: true, color: "C00000" },
      { text: "title beside a moved legend" },
    ],
    title: "Rich title beside a moved legend",
    holeSize: 70,
    legendManualLayout: { xMode: "edge", yMode: "edge", x: 0.36, y: 0.45, w: 0.28, h: 0.28 },
    series: [{ ...sales, seriesDataLabels: { showVal: true } }],
    chartTextBoxes: [
      {
        x: 0.02,
        y: 0.75,
        w: 0.3,
        h: 0.2,
        verticalAnchor: "b",
        paragraphs: [
          { runs: [{ text: "Source: ", bold: true }, { text: "a text box of two lines" }] },
        ],
      },
    ],
  }),
  chart("A sunburst", {
    chartType: "sunburst",
    series: [{ values: [], seriesDataLabels: { showCatName: true } }],
    chartexSunburst: { rows: assortment },
  }),
  chart("A treemap", {
    chartType: "treemap",
    series: [{ values: [], seriesDataLabels: { showCatName: true } }],
    chartexTreemap: { rows: assortment },
  }),
  chart("A treemap with banners", {
    chartType: "treemap",
    series: [{ values: [], seriesDataLabels: { showCatName: true, showVal: true } }],
    chartexTreemap: { rows: assortment, parentLabelLayout: "banner" },
  }),
];
