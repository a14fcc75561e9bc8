// The line of a category axis with its tick marks, across the plot or up its left side.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { CategoryAxis } from "../../axis-model.ts";
import type { CategoryScale } from "../scales/category-scale.ts";
import { crispLines } from "../styles/crisp-lines.ts";
import { applyChartLine } from "../styles/line-style.ts";
import { type Outward, tickExtent, traceTick } from "./tick-marks.ts";
import { AXIS_LINE_PT, axisLineColor } from "./value-axis.ts";

export interface CategoryAxisPlace {
  readonly plot: Rect;
  /** The axis's y, or its x where bars lie on their side. */
  readonly position: number;
  /** The side of the labels. */
  readonly outward: Outward;
  /** How many categories go by between two labels, which ticks then do too. */
  readonly labelSkip: number;
}

export function paintCategoryAxisLine(
  context: Context2d,
  axis: CategoryAxis,
  categories: CategoryScale,
  { plot, position, outward, labelSkip }: CategoryAxisPlace,
  scale: number,
): void {
  const line = {
    color: axis.lineColor,
    widthEmu: axis.lineWidthEmu,
    dash: axis.lineDash,
    hidden: axis.hidden || axis.lineHidden,
  };
  const isSideways = outward.dx !== 0;
  context.save();
  if (applyChartLine(context, line, scale, { color: axisLineColor, width: AXIS_LINE_PT * scale })) {
    const crisp = crispLines(context);
    const place = (fraction: number) =>
      isSideways
        ? { x: crisp.x(position), y: crisp.y(plot.y + fraction * plot.h) }
        : { x: crisp.x(plot.x + fraction * plot.w), y: crisp.y(position) };
    const [start, end] = [place(0), place(1)];
    context.beginPath();
    context.moveTo(start.x, start.y);
    context.lineTo(end.x, end.y);
    const trace = (fraction: number, extent: ReturnType<typeof tickExtent>) => {
      const { x, y } = place(fraction);
      traceTick(context, x, y, outward, extent);
    };
    const skip = Math.max(1, Math.floor(axis.tickMarkSkip ?? labelSkip));
    const major = tickExtent(axis.majorTickMark, "major", scale);
    for (let index = 0; index < categories.tickCount; index += skip) {
      trace(categories.tick(index), major);
    }
    const minor = tickExtent(axis.minorTickMark, "minor", scale);
    if (skip === 1 && minor.inside + minor.outside > 0) {
      for (const fraction of categories.minorTicks()) trace(fraction, minor);
    }
    context.stroke();
  }
  context.restore();
}
