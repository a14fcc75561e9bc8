// What pies, doughnuts and radars share: title and legend around a round plot, which
// stands in the middle of the room that they leave.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import { computeChartFrame } from "../chart-frame.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { measureLegend } from "../legend/legend-layout.ts";
import { paintLegend } from "../legend/legend-painter.ts";
import { paintShapeBox } from "../styles/shape-box.ts";
import { measureTitleBand, paintChartTitle } from "../texts/chart-title.ts";

export interface RadialPlot {
  readonly rect: Rect;
  /** Whether the author gave the plot its size, which labels then must not shrink. */
  readonly isManual: boolean;
}

/** This share of the chart's height stays free around a plot without a size of its own. */
const GAP_FRACTION = 0.03;

export function paintRadialChart(
  painting: ChartPainting,
  paintPlot: (plot: RadialPlot) => void,
): void {
  const { context, chart, rect, scale, rotation } = painting;
  const { x, y, w, h } = rect;
  const legend = measureLegend(context, chart, w, h, scale);
  const titleBand = measureTitleBand(chart, rect, scale);
  const { plotRect, plotAreaManualLayoutApplied } = computeChartFrame(chart, x, y, w, h, scale, {
    titleBand,
    legendReserve: legend,
    radialGapFrac: GAP_FRACTION,
    honorPlotAreaManualLayout: true,
  });
  const gap = plotAreaManualLayoutApplied ? 0 : GAP_FRACTION * h;
  const plot = {
    x: plotRect.px0 + gap,
    y: plotRect.py0,
    w: plotRect.pw - 2 * gap,
    h: plotRect.ph - gap,
  };
  paintChartTitle(context, chart, rect, { px0: x, pw: w }, titleBand);
  if (plot.w > 0 && plot.h > 0) {
    paintShapeBox(context, chart.plotAreaStyle, plot, scale, rotation);
    paintPlot({ rect: plot, isManual: plotAreaManualLayoutApplied });
  }
  paintLegend(context, chart, legend, rect, plot, titleBand.bandH + 2, scale, rotation);
}
