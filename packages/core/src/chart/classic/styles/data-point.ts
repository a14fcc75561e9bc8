// The body of one data point, a slice, a bar or a bubble: its fill and its border.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { pointOverride } from "../point-overrides.ts";
import { fillArea } from "./area-fill.ts";
import { resolveDataPointLineStyle } from "./data-point-line.ts";
import { applyLineStyle } from "./line-style.ts";
import { pointFill } from "./series-colors.ts";

/** `color` is what the point has when nobody gave it or its series one. */
export function paintPoint(
  context: Context2d,
  chart: ChartModel,
  series: ChartSeries,
  index: number,
  color: string,
  box: Rect,
  trace: () => void,
  scale: number,
  rotation: number,
): void {
  if (series.sourceHidden?.[index]) return;
  fillArea(context, pointFill(series, index, color), box, scale, rotation, trace);
  const override = pointOverride(series.dataPointOverrides, index);
  const line = resolveDataPointLineStyle(chart, series, override, index, color);
  // A border is there only when someone asked for it.
  if (line.semanticFallback) return;
  context.save();
  if (applyLineStyle(context, line, scale, box, rotation)) {
    context.lineJoin = "round";
    trace();
    context.stroke();
  }
  context.restore();
}
