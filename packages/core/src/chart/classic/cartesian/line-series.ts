// Lines from point to point, straight or smoothed, and the markers on them. A point may
// change the piece of line that leads to it.

import type { PointOverride } from "../../series-model.ts";
import { pointOverride } from "../point-overrides.ts";
import { controlPoints } from "../scales/smoothed-extent.ts";
import { resolveDataPointLineStyle } from "../styles/data-point-line.ts";
import { applyLineStyle, type ResolvedLineStyle, resolveLineStyle } from "../styles/line-style.ts";
import { paintWithEffects, styleEffects } from "../styles/shape-effects.ts";
import { type Marker, paintMarker, resolveMarker } from "./markers.ts";
import { clipToPlot, isInSight, isOnAxis, type PlotSpace, type Point } from "./plot-space.ts";
import { isBlank, pointRuns } from "./point-runs.ts";
import type { PlottedSeries } from "./stacking.ts";

/** Two points, for lines that nobody styled. */
const AUTOMATIC_WIDTH_EMU = 25_400;

export interface LineOptions {
  /** The x value of each point. When absent, points stand at their categories. */
  readonly xOf?: ((index: number) => number) | undefined;
  readonly isSmooth?: boolean | undefined;
}

export function paintLine(space: PlotSpace, line: PlottedSeries, options: LineOptions = {}): void {
  const { context, chart, plot, scale, rotation, categories } = space;
  const { series, ends } = line;
  const { xOf = categories.xOf, isSmooth = series.smooth } = options;
  // Where points have an x of their own, the line goes from one to the next, even back.
  const runs = pointRuns(chart, line, options.xOf ? (index) => index : xOf).map((indexes) => ({
    indexes,
    points: indexes.map((index) => space.pointAt(xOf(index), ends[index]!)),
  }));
  const effects = styleEffects(series, chart.chartStyleRoles?.dataPointLine);
  const stroke = (style: ResolvedLineStyle, trace: () => void) => {
    const widthEmu = style.widthEmu ?? (style.semanticFallback ? AUTOMATIC_WIDTH_EMU : undefined);
    context.save();
    if (applyLineStyle(context, { ...style, widthEmu }, scale, plot, rotation)) {
      context.lineJoin = style.join ?? "round";
      // Shadows fall from outside of the plot.
      clipToPlot(space, context.lineWidth);
      paintWithEffects(context, effects, scale, () => {
        context.beginPath();
        trace();
        context.stroke();
      });
    }
    context.restore();
  };
  if (series.dataPointOverrides?.some(changesLine)) {
    for (const { indexes, points } of runs) {
      for (let at = 1; at < points.length; at++) {
        const style = pointLineStyle(space, line, indexes[at]!);
        stroke(style, () => tracePieces(context, points, isSmooth, at, at + 1));
      }
    }
    return;
  }
  stroke(resolveLineStyle(chart.chartexDataPointLineStyle, series, 0, line.color), () => {
    for (const { points } of runs) tracePieces(context, points, isSmooth);
  });
}

function changesLine({ lineColor, lineHidden, lineWidthEmu, chartexStyle }: PointOverride) {
  return [lineColor, lineHidden, lineWidthEmu, chartexStyle].some((member) => member !== undefined);
}

function pointLineStyle({ chart }: PlotSpace, { series, color }: PlottedSeries, index: number) {
  const override = pointOverride(series.dataPointOverrides, index);
  const role = chart.chartexDataPointLineStyle;
  return resolveDataPointLineStyle(chart, series, override, index, color, role);
}

/** The pieces that lead to the points from the first to before the last. */
function tracePieces(
  context: PlotSpace["context"],
  points: readonly Point[],
  isSmooth = false,
  first = 1,
  last = points.length,
): void {
  const start = points[first - 1];
  if (!start) return;
  context.moveTo(start.x, start.y);
  for (let at = first; at < last; at++) {
    const [from, to] = [points[at - 1]!, points[at]!];
    if (isSmooth && points.length > 2) {
      const [before, after] = [points[at - 2] ?? from, points[at + 1] ?? to];
      const [x1, x2] = controlPoints(before.x, from.x, to.x, after.x);
      const [y1, y2] = controlPoints(before.y, from.y, to.y, after.y);
      context.bezierCurveTo(x1, y1, x2, y2, to.x, to.y);
    } else {
      context.lineTo(to.x, to.y);
    }
  }
}

/** The marker of a point, or nothing where none is to be seen. */
export function markerAt(space: PlotSpace, line: PlottedSeries, index: number): Marker | undefined {
  const { series, ends, color } = line;
  const isShown = !isBlank(line, index) && !series.sourceHidden?.[index];
  if (!isShown || !isOnAxis(space, ends[index]!)) return undefined;
  return resolveMarker(series, pointOverride(series.dataPointOverrides, index), color);
}

export function paintMarkers(
  space: PlotSpace,
  line: PlottedSeries,
  xOf = space.categories.xOf,
): void {
  if (line.series.showMarker === false && !line.series.dataPointOverrides) return;
  for (const [index, end] of line.ends.entries()) {
    const marker = markerAt(space, line, index);
    if (!marker || !isInSight(space, xOf(index))) continue;
    const { x, y } = space.pointAt(xOf(index), end);
    paintMarker(space.context, marker, x, y, space.scale);
  }
}
