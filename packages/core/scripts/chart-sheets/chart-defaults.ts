// What the charts of the sheet have in common.

import type { ChartModel } from "../../src/chart/chart-model.ts";

/**
 * Builds a full chart model from a title and the fields that differ; the quarters label the points
 * of a chart that passes no categories.
 */
const quarters = ["1st Qtr", "2nd Qtr", "3rd Qtr", "4th Qtr"];

export function chart(
  title: string,
  fields: Partial<ChartModel> & Pick<ChartModel, "chartType">,
): ChartModel {
  // Spread last, so a passed field replaces its default, title included.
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
    chartFill: { fillType: "solid", color: "FFFFFF" },
    ...fields,
  };
}
