// Paints everything that stands on axes: bars, lines, areas, points and their
// combinations. Layout comes first; the rest is the order of painting.

import { chartexColumnGeometry } from "../bars/column-geometry.ts";
import { paintOverBudgetNotice } from "../chart-notice.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { paintDataTable } from "../legend/data-table.ts";
import { paintLegend } from "../legend/legend-painter.ts";
import { paintShapeBox } from "../styles/shape-box.ts";
import { paintChartTitle } from "../texts/chart-title.ts";
import {
  paintAxisTitles,
  paintCategoryAxes,
  paintSecondaryCategoryAxis,
  paintValueAxes,
} from "./axes-painter.ts";
import { cartesianData } from "./cartesian-data.ts";
import { paintGridlines } from "./gridlines.ts";
import { layoutCartesianPlot } from "./plot-layout.ts";
import { seriesSpaces } from "./plot-space.ts";
import { paintBodies, paintLines } from "./series-painter.ts";
import { isXyChart } from "./series-roles.ts";

/**
 * Each painter draws over what is already there, so the order of the calls decides what covers
 * what. Labels are handed back as functions by the two series painters and called near the end.
 * Until the title is done, an early return leaves the rest of the chart unpainted.
 */
export function paintCartesianPlot(painting: ChartPainting): void {
  const { context, chart: model, rect, scale, rotation } = painting;
  const columns = chartexColumnGeometry(model);
  // From here on the delegate chart stands in for the model; only the notice still gets the model
  // itself.
  const chart = columns?.kind === "columns" ? columns.delegateChart : model;
  const data = columns?.kind === "tooManyInputPoints" ? undefined : cartesianData(chart);
  if (!data) {
    paintOverBudgetNotice(context, model, rect);
    return;
  }
  // Without category texts nothing is painted, not even the title. Charts of x and y values pass,
  // since their points need no category names.
  if (data.categories.source.texts.length === 0 && !isXyChart(chart)) return;
  const layout = layoutCartesianPlot(context, data, rect, scale);
  const { frame, plot, insets, dataTable } = layout;
  paintChartTitle(context, chart, rect, frame.plotRect, frame.title);
  // The title is already painted here, so a chart too small for a plot still shows it. The negated
  // test also stops on NaN.
  if (!(plot.w > 0 && plot.h > 0)) return;

  const spaceOf = seriesSpaces(painting, data, layout);
  const { isHorizontal } = data.roles;
  // This space of the primary axes serves gridlines, axes and axis titles. Series ask `spaceOf`
  // for their own.
  const space = spaceOf({ isHorizontal, isSecondary: false, hasSecondaryCategories: false });
  paintShapeBox(context, chart.plotAreaStyle, plot, scale, rotation);
  paintGridlines(space, data, layout);
  const bodyLabels = paintBodies(data, spaceOf);
  paintValueAxes(space, data, layout);
  const { above, below } = paintCategoryAxes(space, data, layout);
  const lineLabels = paintLines(data, spaceOf);
  // The second category axis has to clear the data table as well: with `below` at 300 and a table
  // 60 high, it gets 360.
  const belowTable = below + (dataTable?.totalHeight ?? 0);
  paintSecondaryCategoryAxis(space, data, layout, { above, below: belowTable });
  // Labels come last, so that nothing hides them.
  for (const paintLabels of [...bodyLabels, ...lineLabels]) paintLabels();

  if (dataTable) {
    // The table shares the plot's left edge and width, while its names start right of the legend's
    // left band.
    const place = {
      x: plot.x,
      y: below,
      width: plot.w,
      namesX: rect.x + insets.legendBands.legLeftW,
    };
    paintDataTable(context, chart, dataTable, place, scale);
  }
  const belowTitle = frame.title.bandH + 2;
  paintLegend(context, chart, insets.legend, rect, plot, belowTitle, scale, rotation);
  paintAxisTitles(space, layout);
}
