// Where the primary axes stand in the plot, and where their labels are. An axis stands where
// the other one has the value that it crosses at; its labels are on the side on which the
// other one begins, or outside the plot. All places are fractions of the plot from its left
// or its top.

import type { TickLabelPos } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import { clamp } from "../chart-units.ts";
import type { CategoryScale } from "../scales/category-scale.ts";
import type { ValueScale } from "../scales/value-scale.ts";
import type { CartesianData } from "./cartesian-data.ts";
import { isXyChart } from "./series-roles.ts";

export interface AxisPlace {
  readonly line: PlaceAcross;
  readonly labels: PlaceAcross;
}

export interface PlaceAcross {
  readonly at: number;
  /** −1 when what belongs here lies left of it or above it. */
  readonly outward: -1 | 1;
}

/** `start` is where the other axis begins. */
function axisPlace(start: 0 | 1, crossing: number, labelPos: TickLabelPos = "nextTo"): AxisPlace {
  const end = 1 - start;
  const toStart = start === 0 ? -1 : 1;
  const placeAt = (at: number): PlaceAcross => {
    const isAtEnd = Math.abs(at - end) < 1e-9;
    return { at, outward: isAtEnd ? (start === 0 ? 1 : -1) : toStart };
  };
  const line = placeAt(crossing);
  const labels = { high: placeAt(end), low: placeAt(start), nextTo: line, none: line }[labelPos];
  return { line, labels };
}

/** `categories` are asked for only where the place depends on them. */
export function valueAxisPlace(
  { chart, roles: { isHorizontal }, values: { axis } }: CartesianData,
  categories: () => CategoryScale,
): AxisPlace {
  const { catAxis, chartexPrimaryAxisRight } = chart;
  const { crosses } = axis;
  // Between negative and positive x values a scatter chart has its axis at zero by itself.
  const zero = isXyChart(chart) && !crosses ? 0 : undefined;
  const wanted = axis.crossesAt ?? zero;
  const start = isHorizontal !== (catAxis?.orientation === "maxMin") ? 1 : 0;
  const isAtEnd = isHorizontal ? crosses === "max" : chartexPrimaryAxisRight === (start === 0);
  const edge = isAtEnd ? 1 - start : start;
  const crossing = wanted === undefined ? edge : clamp(categories().crossingAt(wanted), 0, 1);
  return axisPlace(start, crossing, axis.tickLabelPos);
}

/** The secondary value axis stands on the side that the primary one leaves free. */
export function secondaryValueAxisPlace(
  { roles: { isHorizontal } }: CartesianData,
  { line }: AxisPlace,
  isMirrored: boolean,
): PlaceAcross {
  const isBefore = isHorizontal ? line.at > 0.5 : isMirrored;
  return isBefore ? { at: 0, outward: -1 } : { at: 1, outward: 1 };
}

export function categoryAxisPlace(
  { chart, roles: { isHorizontal }, categories: { axis }, values: measured }: CartesianData,
  values: ValueScale,
): AxisPlace {
  const fractionOf = (value: number) =>
    clamp(isHorizontal ? values.frac(value) : 1 - values.frac(value), 0, 1);
  const start = fractionOf(values.min) < 0.5 ? 0 : 1;
  const crossing = fractionOf(primaryCrossing(chart, values, measured.isPercent));
  return axisPlace(start, crossing, axis.tickLabelPos);
}

/** The same axis with its labels below the plot, for texts that can stand nowhere else. */
export function belowPlot({ line }: AxisPlace): AxisPlace {
  return { line, labels: { at: 1, outward: 1 } };
}

/** The same for bars that lie on their side. */
export function leftOfPlot({ line }: AxisPlace): AxisPlace {
  return { line, labels: { at: 0, outward: -1 } };
}

/** Percent axes count in per cent, while the chart keeps where they cross as a fraction. */
export function primaryCrossing(
  { catAxis: { crosses, crossesAt } = {} }: ChartModel,
  { min, max }: ValueScale,
  isPercent: boolean,
): number {
  if (crossesAt !== undefined && Number.isFinite(crossesAt)) {
    return clamp(crossesAt * (isPercent ? 100 : 1), min, max);
  }
  if (crosses === "min") return min;
  return crosses === "max" ? max : clamp(0, min, max);
}

/** How far labels that need this much room reach out of a plot of this length. */
export function labelOverflow(
  { at, outward }: PlaceAcross,
  room: number,
  plotLength: number,
): { readonly before: number; readonly after: number } {
  const inside = (outward < 0 ? at : 1 - at) * plotLength;
  const overflow = Math.max(0, room - inside);
  return outward < 0 ? { before: overflow, after: 0 } : { before: 0, after: overflow };
}
