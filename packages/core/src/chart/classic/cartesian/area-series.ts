// Areas between a series and what it stands on: the layer below in a stack, else zero.

import { clamp } from "../chart-units.ts";
import { fillArea, fillOrColor } from "../styles/area-fill.ts";
import { applyLineStyle, resolveLineStyle } from "../styles/line-style.ts";
import { clipToPlot, type PlotSpace } from "./plot-space.ts";
import { areaPoints } from "./point-runs.ts";
import type { PlottedSeries } from "./stacking.ts";

/**
 * The outline runs along the ends of the points and back along what they stand on, as one closed
 * shape that serves both the fill and the border.
 */
export function paintArea(space: PlotSpace, area: PlottedSeries): void {
  const { context, chart, plot, scale, rotation, categories, base } = space;
  const { series, starts, ends, grouping, color } = area;
  const isStacked = grouping !== "clustered";
  const points = areaPoints(chart, area, categories.xOf);
  const pointOf = (index: number, value: number) => {
    const { x, y } = space.pointAt(categories.xOf(index), value);
    // Values beyond the axis run flat along the edge of the plot.
    return { x, y: clamp(y, plot.y, plot.y + plot.h) };
  };
  const trace = () => {
    context.beginPath();
    const top = points.map((index) => pointOf(index, ends[index]!));
    const bottom = points.map((index) => pointOf(index, isStacked ? starts[index]! : base));
    // The lower side is walked backwards, or the outline would cross itself: points 0, 1, 2 above
    // are followed by 2, 1, 0 below.
    for (const [index, { x, y }] of [...top, ...bottom.reverse()].entries()) {
      if (index === 0) context.moveTo(x, y);
      else context.lineTo(x, y);
    }
    context.closePath();
  };
  context.save();
  clipToPlot(space, scale / 2);
  fillArea(space, fillOrColor(series.fill, color), plot, trace);
  const line = resolveLineStyle(chart.chartexDataPointStyle, series, 0, color);
  if (!line.semanticFallback && applyLineStyle(context, line, scale, plot, rotation)) {
    context.lineJoin = "round";
    // `trace` begins a new path by itself, so it can be run again here whatever path the fill has
    // left behind.
    trace();
    context.stroke();
  }
  context.restore();
}
