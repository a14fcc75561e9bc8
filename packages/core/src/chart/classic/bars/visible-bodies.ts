// The boxes of bars, as far as they lie inside the plot.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartSeries } from "../../series-model.ts";
import { isOnAxis, type PlotSpace } from "../cartesian/plot-space.ts";
import { isBlank } from "../cartesian/point-runs.ts";
import type { PlottedSeries } from "../cartesian/stacking.ts";
import { clamp } from "../chart-units.ts";
import { barLayout } from "./bar-layout.ts";

export interface BarBody {
  readonly bar: PlottedSeries;
  /** The look of its series, which may be another one below zero. */
  readonly look: ChartSeries;
  readonly index: number;
  readonly box: Rect;
  /** Whether its value lies below or left of where it begins. */
  readonly isBackward: boolean;
  /** Nothing is painted of a bar of zero, but labels and error bars may stand on it. */
  readonly isFlat: boolean;
}

/**
 * The bars of each series, in the order of `group`: the series that stand side by side or
 * on top of each other.
 */
export function visibleBarBodies(space: PlotSpace, group: readonly PlottedSeries[]): BarBody[][] {
  const { chart, plot, categories, values, base } = space;
  const bodies = group.map((): BarBody[] => []);
  const inverted = group.map(invertedLook);
  const pointCount = group[0]?.ends.length ?? 0;
  // Along the axis, which may run from right to left or from the bottom up.
  const direction = categories.isFlipped ? -1 : 1;
  for (let index = 0; index < pointCount; index++) {
    const band = categories.bandOf(index);
    const { barWidth, step, margin } = barLayout(chart, group, band);
    const first = categories.fractionOf(categories.xOf(index)) + direction * (margin - band / 2);
    for (const [place, bar] of group.entries()) {
      const [start, end] = [bar.starts[index]!, bar.ends[index]!];
      const isBox = bar.series.spreads?.[index] !== undefined;
      if ((!isBox && isBlank(bar, index)) || bar.series.sourceHidden?.[index]) continue;
      const near = first + direction * place * step;
      const along = interval(near, near + direction * barWidth);
      const beginsAtAxis = bar.grouping === "clustered" && !bar.series.starts;
      const foot = values.frac(beginsAtAxis ? base : start);
      const head = values.frac(end);
      const up = interval(foot, head);
      const isFlat = !isBox && up.size <= 0;
      if (along.size <= 0 || (isFlat && !isOnAxis(space, end))) continue;
      const box = bar.isHorizontal
        ? {
            x: plot.x + up.from * plot.w,
            y: plot.y + along.from * plot.h,
            w: up.size * plot.w,
            h: along.size * plot.h,
          }
        : {
            x: plot.x + along.from * plot.w,
            y: plot.y + (1 - up.from - up.size) * plot.h,
            w: along.size * plot.w,
            h: up.size * plot.h,
          };
      const look = end < start ? inverted[place]! : bar.series;
      bodies[place]!.push({ bar, look, index, box, isBackward: head < foot, isFlat });
    }
  }
  return bodies;
}

/** White, with a border that keeps it visible, unless the author chose a colour. */
function invertedLook({ series, color }: PlottedSeries): ChartSeries {
  const { invertIfNegative, invertedFill } = series;
  if (!invertIfNegative) return series;
  if (invertedFill) return { ...series, fill: invertedFill };
  return { ...series, fill: { fillType: "solid", color: "FFFFFF" }, lineColor: color };
}

/** The part between 0 and 1. */
function interval(one: number, other: number): { readonly from: number; readonly size: number } {
  const from = clamp(Math.min(one, other), 0, 1);
  return { from, size: clamp(Math.max(one, other), 0, 1) - from };
}
