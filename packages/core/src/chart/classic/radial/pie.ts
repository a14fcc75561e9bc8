// Pies show the shares of one series.

import type { ChartPainting } from "../chart-painting.ts";
import { fitDiscToLabels, measurePieLabels, paintPieDataLabels } from "../labels/pie-labels.ts";
import { paintRadialChart, type RadialPlot } from "./radial-chart.ts";
import {
  chartAngle,
  largestExplosion,
  layoutSlices,
  paintSlices,
  type Ring,
  sliceValues,
} from "./slices.ts";

/**
 * Slices are laid out once as angles, while the disc may still shrink to make room for the labels.
 */
export function paintPieChart(painting: ChartPainting): void {
  const { chart, rect } = painting;
  paintRadialChart(painting, (plot) => {
    const [series] = chart.series;
    if (!series) return;
    // Leaves room for the slice pulled out furthest: with an explosion of 0.25, a radius of 100
    // becomes 80, and 80 * 1.25 is 100 again.
    const ring: Ring = {
      cx: plot.rect.x + plot.rect.w / 2,
      cy: plot.rect.y + plot.rect.h / 2,
      radius: discRadius(plot) / (1 + largestExplosion(series)),
      holeRadius: 0,
    };
    const slices = layoutSlices(sliceValues(series), chartAngle(chart.firstSliceAngle));
    // The last radius stays that of the first ring, whichever disc is tried.
    const measure = (disc: Ring) => measurePieLabels(painting, series, slices, disc, ring.radius);
    // A plot placed by hand keeps its size, and its labels may use the whole chart instead.
    const fitted = plot.isManual
      ? { ring, labels: measure(ring) }
      : fitDiscToLabels(ring, plot.rect, measure);
    paintSlices(painting, series, slices, fitted.ring);
    const room = plot.isManual ? rect : plot.rect;
    paintPieDataLabels(painting, fitted.labels, fitted.ring, room);
  });
}

/** A disc without a size of its own fills this share of its room. */
const AUTOMATIC_SHARE = 0.96;

/**
 * A plot of 200 by 100 gives 50 when placed by hand, otherwise 48.
 */
export function discRadius({ rect, isManual }: RadialPlot): number {
  return (Math.min(rect.w, rect.h) / 2) * (isManual ? 1 : AUTOMATIC_SHARE);
}
