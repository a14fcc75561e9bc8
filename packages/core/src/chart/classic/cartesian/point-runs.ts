// The order in which lines and areas join their points: that of the file, but from day to day
// on an axis of dates. Blank points break a line, or they count as zero, or the line goes
// straight on to the next point.

import type { ChartModel } from "../../chart-model.ts";
import type { PlottedSeries } from "./stacking.ts";

export function isBlank({ series }: Pick<PlottedSeries, "series">, index: number): boolean {
  return !Number.isFinite(series.values[index]);
}

/** A row without a date has no place on an axis of dates. */
function pointsAlong({ ends }: Pick<PlottedSeries, "ends">, xOf: PlaceOf): number[] {
  return [...ends.keys()]
    .filter((index) => !Number.isNaN(xOf(index)))
    .sort((one, other) => xOf(one) - xOf(other));
}

type PlaceOf = (index: number) => number;

/** The points of each unbroken piece, by their index. `xOf` tells their places on the axis. */
export function pointRuns(
  { dispBlanksAs = "gap" }: Pick<ChartModel, "dispBlanksAs">,
  line: Pick<PlottedSeries, "series" | "ends">,
  xOf: PlaceOf,
): number[][] {
  const runs: number[][] = [];
  let run: number[] = [];
  for (const index of pointsAlong(line, xOf)) {
    if (dispBlanksAs === "zero" || !isBlank(line, index)) {
      run.push(index);
    } else if (dispBlanksAs === "gap" && run.length > 0) {
      runs.push(run);
      run = [];
    }
  }
  if (run.length > 0) runs.push(run);
  return runs;
}

/**
 * The points of an area, which no gap breaks: it comes down to zero there, so that a point
 * between two gaps still shows. In a stack, layers above go on where this one has no value.
 */
export function areaPoints(
  { dispBlanksAs }: Pick<ChartModel, "dispBlanksAs">,
  area: Pick<PlottedSeries, "series" | "ends" | "grouping">,
  xOf: PlaceOf,
): number[] {
  const isShort = dispBlanksAs === "span" && area.grouping === "clustered";
  return pointsAlong(area, xOf).filter((index) => !isShort || !isBlank(area, index));
}
