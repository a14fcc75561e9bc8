// Slices of a disc or a ring. Each is as wide as its share of the whole; values
// below zero count by their size. Angles are the canvas's, clockwise from the right.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { ChartModel, ChartSeries } from "../../chart-model.ts";
import { fillArea } from "../styles/area-fill.ts";
import { resolveDataPointLineStyle } from "../styles/data-point-line.ts";
import { applyLineStyle } from "../styles/line-style.ts";
import { paletteColor, pointFill } from "../styles/series-colors.ts";

export interface Ring {
  readonly cx: number;
  readonly cy: number;
  readonly radius: number;
  readonly holeRadius: number;
  readonly startAngle: number;
}

export interface Slice {
  readonly index: number;
  readonly start: number;
  readonly sweep: number;
}

export function sliceValues({ values }: Pick<ChartSeries, "values">): number[] {
  return values.map((value) => (Number.isFinite(value) ? Math.abs(value ?? 0) : 0));
}

export function sumOf(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0);
}

/** Degrees clockwise from the top, as charts store them. */
export function chartAngle(degrees = 0): number {
  return ((degrees - 90) * Math.PI) / 180;
}

export function layoutSlices(values: readonly number[], startAngle: number): Slice[] {
  const total = sumOf(values);
  if (total === 0) return [];
  let start = startAngle;
  return values.map((value, index) => {
    const sweep = (value / total) * 2 * Math.PI;
    const slice = { index, start, sweep };
    start += sweep;
    return slice;
  });
}

export function explosionOf(series: ChartSeries, index: number): number {
  const override = series.dataPointOverrides?.find(({ idx }) => idx === index);
  return Math.max(0, override?.explosion ?? 0) / 100;
}

export function paintSlices(
  context: Context2d,
  chart: ChartModel,
  series: ChartSeries,
  slices: readonly Slice[],
  ring: Ring,
  scale: number,
  rotation: number,
): void {
  const { cx, cy, radius, holeRadius } = ring;
  for (const { index, start, sweep } of slices) {
    if (sweep <= 0 || series.sourceHidden?.[index]) continue;
    const middle = start + sweep / 2;
    const pulled = explosionOf(series, index) * radius;
    const [x, y] = [cx + pulled * Math.cos(middle), cy + pulled * Math.sin(middle)];
    const trace = () => traceSlice(context, { x, y, radius, holeRadius }, start, start + sweep);
    const box = { x: x - radius, y: y - radius, w: 2 * radius, h: 2 * radius };
    const color = paletteColor(chart.varyColors === false ? 0 : index);
    fillArea(context, pointFill(series, index, color), box, scale, rotation, trace);

    const override = series.dataPointOverrides?.find(({ idx }) => idx === index);
    const line = resolveDataPointLineStyle(chart, series, override, index, color);
    context.save();
    // Without a line of their own, slices have none.
    if (!line.semanticFallback && applyLineStyle(context, line, scale, box, rotation)) {
      context.lineJoin = "round";
      trace();
      context.stroke();
    }
    context.restore();
  }
}

function traceSlice(
  context: Context2d,
  { x, y, radius, holeRadius }: { x: number; y: number; radius: number; holeRadius: number },
  start: number,
  end: number,
): void {
  const isWhole = end - start >= 2 * Math.PI - 1e-9;
  context.beginPath();
  context.arc(x, y, radius, start, end);
  // A whole disc or ring has no cut from its rim to its middle.
  if (isWhole && holeRadius > 0)
    context.moveTo(x + holeRadius * Math.cos(end), y + holeRadius * Math.sin(end));
  if (holeRadius > 0) context.arc(x, y, holeRadius, end, start, true);
  else if (!isWhole) context.lineTo(x, y);
  context.closePath();
}
