// Where the secondary category axis stands: above the plot, below everything that hangs
// from the primary one, or across the plot. Its labels may stand elsewhere.

import type { CategoryAxis } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import { type AxisTitle, axisTitleBand } from "../axes/axis-title.ts";
import type { CategoryLabels } from "../axes/category-labels.ts";
import { labelGap } from "../axes/label-gap.ts";
import { tickExtent } from "../axes/tick-marks.ts";
import { clamp } from "../chart-units.ts";
import type { ValueScale } from "../scales/value-scale.ts";

type Side = "top" | "bottom" | "inside";

export interface SecondaryCategoryBands {
  readonly axisSide: Side;
  readonly labelSide: Side;
  /** The distance to the labels, from the axis or from the plot's edge. */
  readonly gap: number;
  readonly secondaryTopBandH: number;
  readonly secondaryBottomBandH: number;
}

/** The value of the secondary value axis at which its category axis crosses it. */
export function secondaryCrossing(
  { secondaryCatAxis: axis }: Pick<ChartModel, "secondaryCatAxis">,
  { min, max }: ValueScale,
): number {
  if (Number.isFinite(axis?.crossesAt)) return clamp(axis?.crossesAt ?? 0, min, max);
  if (axis?.crosses) return axis.crosses === "max" ? max : min;
  return clamp(0, min, max);
}

function sideOf(fraction: number): Side {
  if (fraction >= 1 - 1e-9) return "top";
  return fraction <= 1e-9 ? "bottom" : "inside";
}

export function secondaryCategoryBands(
  axis: CategoryAxis,
  labels: CategoryLabels,
  title: AxisTitle | undefined,
  crossingFraction: number,
  plotHeight: number,
  chartHeight: number,
  scale: number,
): SecondaryCategoryBands {
  const axisSide = sideOf(crossingFraction);
  const far = { high: "top", low: "bottom", nextTo: axisSide, none: axisSide } as const;
  const labelSide = far[axis.tickLabelPos ?? "nextTo"];
  const ticks = tickExtent(axis.majorTickMark, "major", scale).outside;
  const gap = Math.max(ticks, labelGap(axis, labels.fontPx, scale));
  const band =
    (labels.height > 0 ? gap + labels.height : ticks) + axisTitleBand(title, chartHeight);
  // What hangs from an axis inside the plot may reach out below it.
  const overflow = Math.max(0, band - crossingFraction * plotHeight);
  return {
    axisSide,
    labelSide,
    gap,
    secondaryTopBandH: labelSide === "top" ? band : 0,
    secondaryBottomBandH: { top: 0, bottom: band, inside: overflow }[labelSide],
  };
}
