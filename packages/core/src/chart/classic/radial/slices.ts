// Slices of a disc or a ring. Each is as wide as its share of the whole; values
// below zero count by their size. Angles are the canvas's, clockwise from the right.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { squareAround } from "../../../drawingml/rect-bounds.ts";
import { radians } from "../../../radians.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { pointOverride } from "../point-overrides.ts";
import { paintTouchingPoints, type TouchingPoint } from "../styles/data-point.ts";
import { paletteColor } from "../styles/series-colors.ts";

export interface Ring {
  readonly cx: number;
  readonly cy: number;
  readonly radius: number;
  readonly holeRadius: number;
}

export interface Slice {
  /** The place of the slice's point in its series. */
  readonly index: number;
  readonly start: number;
  readonly sweep: number;
  /** The slice's part of the whole, from 0 to 1. */
  readonly share: number;
}

export function sliceValues({ values }: Pick<ChartSeries, "values">): number[] {
  return values.map((value) => (Number.isFinite(value) ? Math.abs(value ?? 0) : 0));
}

export function sumOf(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0);
}

/** Degrees clockwise from the top, as charts store them. */
export function chartAngle(degrees = 0): number {
  return radians(degrees - 90);
}

/** Points without a value have no slice. The whole may be more than what is shown here. */
export function layoutSlices(
  values: readonly number[],
  startAngle: number,
  whole = sumOf(values),
): Slice[] {
  const total = sumOf(values);
  let start = startAngle;
  return values.flatMap((value, index) => {
    if (value === 0) return [];
    const slice = { index, start, sweep: (value / total) * 2 * Math.PI, share: value / whole };
    start += slice.sweep;
    return [slice];
  });
}

/** How far the slice is pulled out, as a share of the radius. */
export function explosionOf(series: ChartSeries, index: number): number {
  const override = pointOverride(series.dataPointOverrides, index);
  return Math.max(0, override?.explosion ?? 0) / 100;
}

export function middleOf({ start, sweep }: Pick<Slice, "start" | "sweep">): number {
  return start + sweep / 2;
}

/** The ring that a slice belongs to once it is pulled out by this share of the radius. */
export function pulledRing(ring: Ring, slice: Slice, pulled = 0): Ring {
  const angle = middleOf(slice);
  const distance = pulled * ring.radius;
  return {
    ...ring,
    cx: ring.cx + distance * Math.cos(angle),
    cy: ring.cy + distance * Math.sin(angle),
  };
}

export function largestExplosion(series: ChartSeries): number {
  return Math.max(0, ...series.values.map((_, index) => explosionOf(series, index)));
}

export function paintSlices(
  painting: ChartPainting,
  ...disc: readonly [series: ChartSeries, slices: readonly Slice[], ring: Ring]
): void {
  paintTouchingPoints(painting, pointsOfSlices(painting, ...disc));
}

export function pointsOfSlices(
  { context, chart }: ChartPainting,
  series: ChartSeries,
  slices: readonly Slice[],
  whole: Ring,
): TouchingPoint[] {
  return slices.map((slice) => {
    const { index, start, sweep } = slice;
    const ring = pulledRing(whole, slice, explosionOf(series, index));
    const { cx, cy, radius } = ring;
    const box = squareAround({ x: cx, y: cy }, radius);
    const trace = () => traceSlice(context, ring, start, start + sweep);
    return { series, index, color: sliceColor(chart, index), box, trace };
  });
}

export function sliceColor({ varyColors }: ChartModel, index: number): string {
  return paletteColor(varyColors === false ? 0 : index);
}

export function traceSlice(
  context: Context2d,
  { cx, cy, radius, holeRadius }: Ring,
  start: number,
  end: number,
): void {
  // A whole disc or ring has no cut from its rim to its middle.
  const isWhole = end - start > 2 * Math.PI - 1e-9;
  context.beginPath();
  context.arc(cx, cy, radius, start, end);
  if (holeRadius > 0) {
    if (isWhole) {
      context.moveTo(cx + holeRadius * Math.cos(end), cy + holeRadius * Math.sin(end));
    }
    context.arc(cx, cy, holeRadius, end, start, true);
  } else if (!isWhole) {
    context.lineTo(cx, cy);
  }
  context.closePath();
}
