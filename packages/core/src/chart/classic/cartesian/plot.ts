// Paints charts on a category axis and a value axis: bars, lines, areas and their
// combinations.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import { paintChartNotice } from "../chart-notice.ts";

export interface CartesianPlotOptions {
  readonly gapPolicy?: "chartex" | undefined;
  readonly semanticLineNoStyleFallback?: boolean | undefined;
}

export function paintCartesianPlot(
  context: Context2d,
  _chart: ChartModel,
  rect: Rect,
  _scale: number,
  _options: CartesianPlotOptions = {},
  _rotation = 0,
): void {
  paintChartNotice(context, rect, "Unsupported chart", 11);
}
