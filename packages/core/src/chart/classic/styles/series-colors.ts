// The colours of series and points that have none of their own: six accents, and
// for every further round of them a darker or lighter kind.

import { parseColor } from "../../../drawingml/colours.ts";
import type { Fill } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { pointOverride } from "../point-overrides.ts";
import { fillOrColor } from "./area-fill.ts";

const accents = ["4472C4", "ED7D31", "A5A5A5", "FFC000", "5B9BD5", "70AD47"];
/** Numbers below 1 darken the accents, numbers above 1 lighten them. */
const rounds = [1, 0.6, 1.4, 0.8, 1.6, 0.5, 1.2];

/** Six hexadecimal digits. */
export function paletteColor(position: number): string {
  const accent = accents[position % accents.length]!;
  const brightness = rounds[Math.floor(position / accents.length) % rounds.length]!;
  const { r, g, b } = parseColor(accent);
  return [r, g, b]
    .map((channel) =>
      brightness <= 1 ? channel * brightness : 255 - (255 - channel) * (2 - brightness),
    )
    .map((channel) => Math.round(channel).toString(16).padStart(2, "0"))
    .join("")
    .toUpperCase();
}

export function seriesColor(series: Pick<ChartSeries, "color">, position: number): string {
  return series.color ?? paletteColor(position);
}

/** Whether the points of a single series are told apart by colour. */
export function variesByPoint(chart: Pick<ChartModel, "varyColors" | "series">): boolean {
  return chart.varyColors !== false && chart.series.length === 1;
}

/** The point's own fill, else its series', else a plain colour. */
export function pointFill(series: ChartSeries, pointIndex: number, automaticColor: string): Fill {
  const override = pointOverride(series.dataPointOverrides, pointIndex);
  const color = override?.color ?? series.dataPointColors?.[pointIndex];
  const fill = override?.fill ?? (color ? undefined : series.fill);
  return fillOrColor(fill, color ?? series.color ?? automaticColor);
}
