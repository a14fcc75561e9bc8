// How the bars of a group share the room of their category. All lengths are fractions of
// the category axis.

import type { ChartModel } from "../../chart-model.ts";
import type { SeriesRole } from "../cartesian/series-roles.ts";
import { clamp } from "../chart-units.ts";

export interface BarLayout {
  readonly barWidth: number;
  /** How far each bar begins behind the one before; 0 when they are stacked. */
  readonly step: number;
  /** The free space between the category's edge and its first bar. */
  readonly margin: number;
}

/** The gap between categories that name none, in per cent of a bar's width. */
const AUTOMATIC_GAP = 150;

export function barLayout(
  chart: Pick<ChartModel, "barOverlap" | "barGapWidth" | "chartType">,
  group: readonly Pick<SeriesRole, "grouping" | "series">[],
  band: number,
): BarLayout {
  const [first] = group;
  const isStacked = first?.grouping !== "clustered";
  const bars = isStacked ? 1 : group.length;
  const wanted = first?.series.barGroupOverlap ?? chart.barOverlap ?? 0;
  const overlap = isStacked || !Number.isFinite(wanted) ? 0 : clamp(wanted, -100, 100);
  // Bins and their like touch unless their author parts them.
  const isExtended = chart.chartType === "histogram" || chart.chartType === "pareto";
  const gap =
    first?.series.barGroupGapWidth ?? chart.barGapWidth ?? (isExtended ? 0 : AUTOMATIC_GAP);
  const stepShare = 1 - overlap / 100;
  const barWidth = band / (1 + (bars - 1) * stepShare + Math.max(0, gap) / 100);
  const step = isStacked ? 0 : barWidth * stepShare;
  return { barWidth, step, margin: (band - barWidth - (bars - 1) * step) / 2 };
}
