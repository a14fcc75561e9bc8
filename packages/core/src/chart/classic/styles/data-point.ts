// The body of one data point, a slice, a bar or a bubble: its fill and its border.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartSeries } from "../../series-model.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { pointOverride } from "../point-overrides.ts";
import { fillArea } from "./area-fill.ts";
import { resolveDataPointLineStyle } from "./data-point-line.ts";
import { applyLineStyle } from "./line-style.ts";
import { pointFill } from "./series-colors.ts";
import { castEffects, paintWithEffects } from "./shape-effects.ts";

export interface TouchingPoint {
  readonly series: ChartSeries;
  readonly index: number;
  readonly color: string;
  readonly box: Rect;
  readonly trace: () => void;
}

/** No shadow of one falls on another. */
export function paintTouchingPoints(
  painting: ChartPainting,
  points: readonly TouchingPoint[],
): void {
  const withoutEffects: typeof castEffects = (_context, _effects, _scale, paint) => paint();
  for (const paintBody of [castEffects, withoutEffects])
    for (const { series, index, color, box, trace } of points)
      paintPoint(painting, series, index, color, box, trace, paintBody);
}

/** `color` is what the point has when nobody gave it or its series one. */
export function paintPoint(
  painting: ChartPainting,
  series: ChartSeries,
  index: number,
  color: string,
  box: Rect,
  trace: () => void,
  paintBody = paintWithEffects,
): void {
  if (series.sourceHidden?.[index]) return;
  const { context, chart, scale, rotation } = painting;
  const override = pointOverride(series.dataPointOverrides, index);
  const line = resolveDataPointLineStyle(chart, series, override, index, color);
  paintBody(context, override?.effects ?? series.effects, scale, () => {
    fillArea(painting, pointFill(series, index, color), box, trace);
    // A border is there only when someone asked for it.
    if (line.semanticFallback) return;
    context.save();
    if (applyLineStyle(context, line, scale, box, rotation)) {
      context.lineJoin = "round";
      trace();
      context.stroke();
    }
    context.restore();
  });
}
