// Blank points break a line, or they count as zero, or the line goes straight on to the
// next point.

import type { ChartModel } from "../../chart-model.ts";
import type { PlottedSeries } from "./stacking.ts";

export function isBlank({ series }: Pick<PlottedSeries, "series">, index: number): boolean {
  return !Number.isFinite(series.values[index]);
}

/** The points of each unbroken piece, by their index. */
export function pointRuns(
  { dispBlanksAs = "gap" }: Pick<ChartModel, "dispBlanksAs">,
  line: Pick<PlottedSeries, "series" | "ends">,
): number[][] {
  const runs: number[][] = [];
  let run: number[] = [];
  for (const index of line.ends.keys()) {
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
): number[] {
  const isShort = dispBlanksAs === "span" && area.grouping === "clustered";
  return [...area.ends.keys()].filter((index) => !isShort || !isBlank(area, index));
}
