// Charts as the parsers deliver them: one of each kind, and what authors do to them.

import type { ChartModel, ChartSeries } from "../../src/chart/chart-model.ts";

/**
 * Three sample models, two pies and a doughnut, each made by a local helper that puts a common
 * look beneath the fields it is given.
 */
const quarters = ["1st Qtr", "2nd Qtr", "3rd Qtr", "4th Qtr"];
/**
 * At 12,700 EMU to the point, this line is 1.5 points wide.
 */
const white = { lineColor: "FFFFFF", lineWidthEmu: 19_050 } as const;

function chart(
  title: string,
  fields: Partial<ChartModel> & Pick<ChartModel, "chartType">,
): ChartModel {
  // The fields come last, so a legendPos of "r" wins over the "b" here.
  return {
    title,
    titleFontColor: "595959",
    titleFontBold: false,
    titleFontSizeHpt: 1600,
    themeMajorFontLatin: "Liberation Sans",
    themeMinorFontLatin: "Liberation Sans",
    categories: quarters,
    categoriesNumeric: false,
    series: [],
    showLegend: true,
    legendPos: "b",
    chartBg: "FFFFFF",
    ...fields,
  };
}

/**
 * The values add up to 14, which gives the first slice about 59 %.
 */
const sales: ChartSeries = { name: "Sales", values: [8.2, 3.2, 1.4, 1.2], ...white };
const regions = [
  "North America",
  "Europe, Middle East and Africa",
  "Asia Pacific",
  "Latin America",
];

export const charts: readonly ChartModel[] = [
  chart("Sales", { chartType: "pie", series: [sales] }),
  chart("A legend on the right, with long names", {
    chartType: "pie",
    legendPos: "r",
    categories: regions,
    series: [{ ...sales, dataPointOverrides: [{ idx: 1, explosion: 15 }] }],
  }),
  chart("Two rings", {
    chartType: "doughnut",
    legendPos: "t",
    series: [sales, { name: "Last year", values: [5, 4, 3, 2], ...white }],
  }),
];
