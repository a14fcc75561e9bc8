// A doughnut has a ring for each series, the first one innermost.

import type { ChartPainting } from "../chart-painting.ts";
import { clamp } from "../chart-units.ts";
import { measurePieLabels, paintPieDataLabels } from "../labels/pie-labels.ts";
import { paintTouchingPoints } from "../styles/data-point.ts";
import { discRadius } from "./pie.ts";
import { paintRadialChart } from "./radial-chart.ts";
import {
  chartAngle,
  largestExplosion,
  layoutSlices,
  pointsOfSlices,
  sliceValues,
} from "./slices.ts";

const AUTOMATIC_HOLE_PERCENT = 50;

export function paintDoughnutChart(painting: ChartPainting): void {
  const { chart } = painting;
  paintRadialChart(painting, (plot) => {
    // The hole takes between 1 and 90 percent of the radius, so some width is left for the rings.
    // With a hole of 50 percent and two series, each ring gets 0.25 of the radius.
    const holeShare = clamp(chart.holeSize ?? AUTOMATIC_HOLE_PERCENT, 1, 90) / 100;
    const ringShare = (1 - holeShare) / chart.series.length;
    // Slices that are pulled out need room as well.
    const reaches = chart.series.map(
      (series, index) => (holeShare + (index + 1) * ringShare) * (1 + largestExplosion(series)),
    );
    // In that example, an explosion of 0.2 makes the outer ring reach 1.2, and the radius is
    // divided by that. The same explosion on the inner ring reaches only 0.75 * 1.2 = 0.9 and
    // changes nothing, as the 1 keeps the disc from growing.
    const radius = discRadius(plot) / Math.max(1, ...reaches);
    const [hole, width] = [holeShare * radius, ringShare * radius];
    // The outer radius of one ring is the hole of the next, so the rings touch without gaps.
    const discs = chart.series.map((series, index) => {
      const ring = {
        cx: plot.rect.x + plot.rect.w / 2,
        cy: plot.rect.y + plot.rect.h / 2,
        radius: hole + (index + 1) * width,
        holeRadius: hole + index * width,
      };
      const slices = layoutSlices(sliceValues(series), chartAngle(chart.firstSliceAngle));
      return { series, slices, ring };
    });
    // The points of all rings are painted in one go and before any label, so that no ring covers
    // the labels of another.
    const points = discs.flatMap(({ series, slices, ring }) =>
      pointsOfSlices(painting, series, slices, ring),
    );
    paintTouchingPoints(painting, points);
    for (const { series, slices, ring } of discs) {
      const labels = measurePieLabels(painting, series, slices, ring, radius);
      paintPieDataLabels(painting, labels, ring);
    }
  });
}
