// Divides a chart's box into the bands around the plot and the plot itself. Radial
// charts take what title and legend leave; cartesian ones say how far the plot
// stands from each side, because their labels decide it.

import type { Rect } from "../../drawingml/drawing-records.ts";
import type { ChartModel } from "../chart-model.ts";
import { type LegendBands, type LegendReserve, legendBands } from "./legend/legend-layout.ts";
import { resolveManualLayout } from "./manual-layout.ts";
import { measureTitleBand, type TitleBand } from "./texts/chart-title.ts";

export interface Sides {
  readonly t: number;
  readonly r: number;
  readonly b: number;
  readonly l: number;
}

export interface ChartFrameParams {
  /** Measured here when absent. */
  readonly titleBand?: TitleBand | undefined;
  readonly legendReserve?: LegendReserve | undefined;
  /** Makes a radial frame: the gap above the plot as a fraction of the chart's height. */
  readonly radialGapFrac?: number | undefined;
  /** The distance from each side of the chart to the plot. A cartesian frame needs it. */
  readonly pad?: Sides | undefined;
  readonly honorPlotAreaManualLayout?: boolean | undefined;
  /** Room for labels and titles that an "outer" manual layout includes. */
  readonly manualOuterInsets?: Sides | undefined;
}

export interface ChartFrame {
  readonly title: TitleBand;
  readonly legend: LegendReserve | undefined;
  readonly legendBands: LegendBands;
  readonly plotRect: {
    readonly px0: number;
    readonly py0: number;
    readonly pw: number;
    readonly ph: number;
  };
  readonly plotAreaManualLayoutApplied: boolean;
  readonly center: { readonly cx: number; readonly cy: number };
}

const noInsets: Sides = { t: 0, r: 0, b: 0, l: 0 };

export function computeChartFrame(
  chart: ChartModel,
  x: number,
  y: number,
  w: number,
  h: number,
  scale: number,
  params: ChartFrameParams,
): ChartFrame {
  const { legendReserve: legend, titleBand: title = measureTitleBand(chart, { w, h }, scale) } =
    params;
  const bands = legendBands(legend, chart.legendOverlay);
  const box = { x, y, w, h };
  const automatic = automaticPlot(box, title, bands, params);
  const manual = params.honorPlotAreaManualLayout
    ? manualPlot(chart, box, automatic, params.manualOuterInsets ?? noInsets)
    : undefined;
  const plot = manual ?? automatic;
  return {
    title,
    legend,
    legendBands: bands,
    plotRect: { px0: plot.x, py0: plot.y, pw: plot.w, ph: plot.h },
    plotAreaManualLayoutApplied: manual !== undefined,
    center: { cx: plot.x + plot.w / 2, cy: plot.y + plot.h / 2 },
  };
}

function automaticPlot(
  { x, y, w, h }: Rect,
  { bandH }: TitleBand,
  { legLeftW, legRightW, legTopH, legBottomH }: LegendBands,
  { radialGapFrac, pad }: ChartFrameParams,
): Rect {
  if (radialGapFrac !== undefined) {
    const above = bandH + legTopH + h * radialGapFrac;
    return {
      x: x + legLeftW,
      y: y + above,
      w: w - legLeftW - legRightW,
      h: h - above - legBottomH,
    };
  }
  if (!pad) throw new Error("computeChartFrame: cartesian frame requires params.pad");
  return { x: x + pad.l, y: y + pad.t, w: w - pad.l - pad.r, h: h - pad.t - pad.b };
}

function manualPlot(
  { plotAreaManualLayout: layout }: ChartModel,
  chart: Rect,
  plot: Rect,
  outerInsets: Sides,
): Rect | undefined {
  const { t, r, b, l } = layout?.layoutTarget === "inner" ? noInsets : outerInsets;
  const outer = { x: plot.x - l, y: plot.y - t, w: plot.w + l + r, h: plot.h + t + b };
  const box = resolveManualLayout(layout, chart, outer);
  if (!box || box.w <= l + r || box.h <= t + b) return undefined;
  return { x: box.x + l, y: box.y + t, w: box.w - l - r, h: box.h - t - b };
}
