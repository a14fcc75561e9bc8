// Paints a box with its whiskers, where the bar of one value would stand.

import { clipToRect } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { PlotSpace } from "../cartesian/plot-space.ts";
import type { LabelPlace } from "../labels/xy-labels.ts";
import { traceRect } from "../styles/area-fill.ts";
import { paintPoint } from "../styles/data-point.ts";
import type { BarBody } from "./visible-bodies.ts";

/**
 * Across a dot, before scaling; half of it is the radius.
 */
const MARKER_PT = 5;
const LINE_PT = 1;

/** False for bars that stand for a single value. */
export function paintSpread(space: PlotSpace, { bar, index, box }: BarBody): boolean {
  // Returning false before anything is drawn lets the caller go on to paint the bar in another
  // way.
  const spread = bar.series.spreads?.[index];
  if (!spread) return false;
  const { context, plot, values, scale } = space;
  const { low, lowerQuartile, median, upperQuartile, high, mean, points } = spread;
  // Value fractions count from the bottom while canvas y grows downwards, hence the `1 -`. With
  // the plot at y 10 and 200 high, a fraction of 0.25 lands at 160.
  const yOf = (value: number) => plot.y + (1 - values.frac(value)) * plot.h;
  const middle = box.x + box.w / 2;
  // Capped at a quarter of the box, so that dots and the cross stay within half its width: a box 8
  // wide at scale 1 gets 2 instead of 2.5.
  const radius = Math.min((MARKER_PT * scale) / 2, box.w / 4);

  context.save();
  // Taller than the plot by one radius at both ends, or a dot on the highest or lowest value would
  // be cut in half.
  clipToRect(context, plot.x, plot.y - radius, plot.w, plot.h + 2 * radius);
  context.strokeStyle = "#595959";
  context.lineWidth = LINE_PT * scale;
  context.beginPath();
  for (const [end, start] of [
    [low, lowerQuartile],
    [high, upperQuartile],
  ] as const) {
    context.moveTo(middle, yOf(start));
    context.lineTo(middle, yOf(end));
    context.moveTo(middle - box.w / 4, yOf(end));
    context.lineTo(middle + box.w / 4, yOf(end));
  }
  context.stroke();

  const [top, bottom] = [yOf(upperQuartile), yOf(lowerQuartile)];
  // On a reversed axis the upper quartile lies further down, so the smaller y is the top and the
  // height stays positive.
  const body = { x: box.x, y: Math.min(top, bottom), w: box.w, h: Math.abs(bottom - top) };
  const trace = () => traceRect(context, body);
  paintPoint(space, bar.series, index, bar.color, body, trace);
  trace();
  context.moveTo(body.x, yOf(median));
  context.lineTo(body.x + body.w, yOf(median));
  if (mean !== undefined) {
    const y = yOf(mean);
    context.moveTo(middle - radius, y - radius);
    context.lineTo(middle + radius, y + radius);
    context.moveTo(middle + radius, y - radius);
    context.lineTo(middle - radius, y + radius);
  }
  context.stroke();

  context.fillStyle = colorToCss(bar.color);
  for (const value of points) {
    // Each dot needs its own path, as `arc` would otherwise draw a line to it from the dot before.
    context.beginPath();
    context.arc(middle, yOf(value), radius, 0, 2 * Math.PI);
    context.fill();
    context.stroke();
  }
  context.restore();
  return true;
}

/** Beside the box, beside what lies above and below it, or beside the mark in its middle. */
export function spreadLabelPlace(
  { plot, values }: PlotSpace,
  { bar, index, box }: BarBody,
  value: number,
): LabelPlace | undefined {
  const spread = bar.series.spreads?.[index];
  if (!spread) return undefined;
  const { lowerQuartile, upperQuartile, mean } = spread;
  const isInBox = value >= lowerQuartile && value <= upperQuartile;
  // The mean is matched exactly and comes first. For a box at 100 that is 40 wide, its label
  // starts at 120, one for a quartile at 140, and one for a whisker at 130, where the cap ends.
  const x = box.x + box.w * (value === mean ? 0.5 : isInBox ? 1 : 0.75);
  return { x, y: plot.y + (1 - values.frac(value)) * plot.h, position: "r" };
}

/** Joins the means of a series' boxes, if its author wants it. */
export function paintMeanLines(
  { context, chart, plot, values, scale }: PlotSpace,
  bodies: readonly (readonly BarBody[])[],
): void {
  for (const [place, boxes] of bodies.entries()) {
    // Settings are found by position, so a series without boxes must keep its empty place in
    // `bodies`.
    if (!chart.chartexBox?.series[place]?.showsMeanLine) continue;
    context.save();
    context.strokeStyle = colorToCss(boxes[0]?.bar.color ?? "595959");
    context.lineWidth = LINE_PT * scale;
    context.beginPath();
    for (const { bar, index, box } of boxes) {
      const mean = bar.series.spreads?.[index]?.mean;
      if (mean === undefined) continue;
      // On an empty path `lineTo` only sets the start, so no `moveTo` is needed. A box without a
      // mean is passed over, and its neighbours are joined directly.
      context.lineTo(box.x + box.w / 2, plot.y + (1 - values.frac(mean)) * plot.h);
    }
    context.stroke();
    context.restore();
  }
}
