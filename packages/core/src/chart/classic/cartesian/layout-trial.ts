// One try at a layout: what a guess about the plot's size makes of the value axes, and
// the plot that follows from its distances to the sides of the chart.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { CategoryLabels } from "../axes/category-labels.ts";
import { measureValueLabels, type ValueLabels } from "../axes/value-axis.ts";
import { type ChartFrame, computeChartFrame, type Sides } from "../chart-frame.ts";
import { clamp, fontSizeToUnits } from "../chart-units.ts";
import { padForLegend } from "../legend/legend-layout.ts";
import { measureTitleBand } from "../texts/chart-title.ts";
import type { CartesianData, MeasuredAxis } from "./cartesian-data.ts";
import type { PlotInsets } from "./plot-insets.ts";
import { scaleOfAxis } from "./value-extents.ts";

export interface LayoutGuess {
  /** How long the value axes are. `categoryLength` is the plot's size across them. */
  readonly valueLength: number;
  /** Across them. */
  readonly categoryLength: number;
  readonly labelOverhang: CategoryLabels["overhang"];
}

export interface LayoutTrial {
  readonly context: Context2d;
  readonly data: CartesianData;
  readonly insets: PlotInsets;
  readonly rect: Rect;
  readonly scale: number;
  readonly guess: LayoutGuess;
  readonly values: ValueLabels;
  readonly secondaryValues: ValueLabels | undefined;
}

/** This share of the chart's width stays free beside a plot. */
export const MARGIN_SHARE = 0.03;
/** Points between the outermost texts and the chart's edge. */
export const EDGE_MARGIN = 4;

export function prepareTrial(
  context: Context2d,
  data: CartesianData,
  insets: PlotInsets,
  rect: Rect,
  scale: number,
  guess: LayoutGuess,
): LayoutTrial {
  const { chart, roles } = data;
  const labelsOf = ({ axis, extent, isPercent }: MeasuredAxis) => {
    const lengthPt = guess.valueLength / scale;
    const { isHorizontal } = roles;
    const values = scaleOfAxis(axis, extent, lengthPt, isPercent, isHorizontal);
    const fontPx =
      axis.fontSizeHpt === undefined
        ? clamp(guess.valueLength / 20, 8 * scale, 11 * scale)
        : fontSizeToUnits(axis.fontSizeHpt, scale);
    return measureValueLabels(context, chart, axis, values, fontPx, isPercent);
  };
  return {
    context,
    data,
    insets,
    rect,
    scale,
    guess,
    values: labelsOf(data.values),
    secondaryValues: data.secondaryValues && labelsOf(data.secondaryValues),
  };
}

/** `pad` leaves out title and legend; `outer` is what a manual layout may count to the plot. */
export function frameTrial(
  { data, insets, rect, scale }: LayoutTrial,
  pad: Sides,
  outer: Sides,
): ChartFrame {
  const { chart } = data;
  const { legend, legendBands } = insets;
  const { legLeftW, legRightW, legTopH, legBottomH } = legendBands;
  const [l, r] = [pad.l + legLeftW, pad.r + legRightW];
  // Rich titles stand over the plot, and wrap where it ends.
  const isOverPlot = chart.titleRichRuns?.length && !chart.titleManualLayout;
  const titleWidth = isOverPlot ? Math.max(1, rect.w - l - r) : rect.w;
  const titleBand = measureTitleBand(chart, { ...rect, w: titleWidth }, scale);
  return computeChartFrame(chart, rect.x, rect.y, rect.w, rect.h, scale, {
    titleBand,
    legendReserve: legend,
    pad: {
      t: padForLegend(pad.t + titleBand.bandH + legTopH, "t", legend, scale),
      r,
      b: padForLegend(pad.b + legBottomH, "b", legend, scale),
      l,
    },
    honorPlotAreaManualLayout: true,
    manualOuterInsets: outer,
  });
}

/** Labels and tables take their room from the plot, unless its author fixed its height. */
export function shrinkPlot(
  { data }: Pick<LayoutTrial, "data">,
  { plotRect, plotAreaManualLayoutApplied }: ChartFrame,
  below: number,
  above = 0,
): Rect {
  const { layoutTarget, h } = data.chart.plotAreaManualLayout ?? {};
  const isFixed = plotAreaManualLayoutApplied && layoutTarget === "inner" && h !== undefined;
  const { px0, py0, pw, ph } = plotRect;
  if (ph <= 0 || isFixed) return { x: px0, y: py0, w: pw, h: ph };
  return { x: px0, y: py0 + above, w: pw, h: Math.max(1, ph - above - below) };
}
