// Pies show the shares of one series.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import { paintRadialChart, type RadialPlot } from "./radial-chart.ts";
import {
  chartAngle,
  explosionOf,
  layoutSlices,
  paintSlices,
  type Ring,
  sliceValues,
} from "./slices.ts";

export function paintPieChart(
  context: Context2d,
  chart: ChartModel,
  rect: Rect,
  scale: number,
  rotation: number,
): void {
  paintRadialChart(context, chart, rect, scale, rotation, (plot) => {
    const [series] = chart.series;
    if (!series) return;
    const values = sliceValues(series);
    const farthest = Math.max(0, ...values.map((_, index) => explosionOf(series, index)));
    const ring: Ring = {
      cx: plot.rect.x + plot.rect.w / 2,
      cy: plot.rect.y + plot.rect.h / 2,
      radius: discRadius(plot) / (1 + farthest),
      holeRadius: 0,
      startAngle: chartAngle(chart.firstSliceAngle),
    };
    const slices = layoutSlices(values, ring.startAngle);
    paintSlices(context, chart, series, slices, ring, scale, rotation);
  });
}

/** Of the room, that a disc without a size of its own fills. */
const automaticShare = 0.92;

export function discRadius({ rect, isManual }: RadialPlot): number {
  return (Math.min(rect.w, rect.h) / 2) * (isManual ? 1 : automaticShare);
}
