// Surfaces over categories and series, coloured by height: each colour is one step of the
// value axis, and the legend lists the steps.

import { colorToCss } from "../../drawingml/colours.ts";
import type { ChartModel } from "../chart-model.ts";
import { formatAxisValue } from "../classic/axes/value-axis.ts";
import { cartesianData } from "../classic/cartesian/cartesian-data.ts";
import { plotInsets } from "../classic/cartesian/plot-insets.ts";
import { scaleOfAxis } from "../classic/cartesian/value-extents.ts";
import type { ChartPainting } from "../classic/chart-painting.ts";
import { seriesNames } from "../classic/legend/legend-entries.ts";
import { measureLegend } from "../classic/legend/legend-layout.ts";
import { paletteColor } from "../classic/styles/series-colors.ts";
import type { ChartSeries } from "../series-model.ts";
import { paintInRoom, type SolidFrame } from "./solid-plot.ts";
import { traceFace } from "./solids.ts";

/** A surface whose view the file doesn't name is seen from above, as a map of heights. */
const fromAbove = { rotX: 90, rotY: 0, perspective: 0, rightAngleAxes: false };

/**
 * x and z are fractions of the room, but value stays in the units of the axis, so that it can be
 * cut at the limits of the steps. It becomes a height only when projected.
 */
interface GridPoint {
  readonly x: number;
  readonly z: number;
  readonly value: number;
}

export function paintSurface(painting: ChartPainting): boolean {
  const { context, chart: model, rect, scale } = painting;
  const chart: ChartModel = {
    ...model,
    view3D: model.view3D ?? fromAbove,
    valAxis: { ...model.valAxis, crossBetween: "midCat" },
    series: model.series.map((series): ChartSeries => ({ ...series, seriesType: "line" })),
  };
  const data = cartesianData(chart);
  // A cell needs two neighbours each way. Two series also keep last above 0, by which gridOf
  // divides.
  if (!data || data.categories.source.texts.length < 2 || data.series.length < 2) return false;
  const { axis, extent } = data.values;
  // The height is an estimate: the insets need the legend, and the legend needs the steps that
  // come from this scale.
  const { majorLines, max } = scaleOfAxis(axis, extent, (0.7 * rect.h) / scale, false, false);
  const steps = majorLines.slice(0, -1).map((low, at) => [low, majorLines[at + 1] ?? max] as const);
  const textOf = (value: number) => formatAxisValue(chart, axis, value, false);
  // A series lends its colour to the step of the same index, not to its own row of points.
  const colors = steps.map((_, at) => chart.series[at]?.color ?? paletteColor(at));
  const names = steps.map(([low, high]) => `${textOf(low)}–${textOf(high)}`);
  const legend = measureLegend(context, listOf(chart, names, colors), rect.w, rect.h, scale);
  const insets = plotInsets(context, data, rect, scale, legend);
  const depthNames = seriesNames({ ...chart, series: data.series.map(({ series }) => series) });
  // The axis must have the steps that the legend lists.
  const fixed = { ...data, values: { ...data.values, axis: { ...axis, ...boundsOf(majorLines) } } };
  paintInRoom(painting, fixed, insets, depthNames, (frame) => {
    const paint = chart.isWireframe ? paintWires : paintCells;
    paint(frame, steps, colors);
  });
  return true;
}

/**
 * The unit is the gap between the first two lines, so the lines must be evenly spaced: 0, 10, 20
 * gives min 0, max 20 and unit 10.
 */
function boundsOf(lines: readonly number[]) {
  return { min: lines[0], max: lines.at(-1), majorUnit: (lines[1] ?? 0) - (lines[0] ?? 0) };
}

/** A legend lists the points of a pie, each with its colour. */
function listOf(
  chart: ChartModel,
  categories: readonly string[],
  dataPointColors: readonly string[],
): ChartModel {
  const values = categories.map(() => 1);
  const series = [{ values, dataPointColors }];
  return { ...chart, chartType: "pie", categories, categoriesNumeric: false, series };
}

/**
 * Columns are categories and rows are series, the first at the front: three series lie at z 0, 0.5
 * and 1.
 */
function gridOf({ data, space: { categories } }: SolidFrame) {
  const last = data.series.length - 1;
  return {
    count: data.categories.source.texts.length,
    last,
    pointAt: (column: number, row: number): GridPoint => ({
      x: categories.fractionOf(categories.xOf(column)),
      z: row / last,
      value: data.series[row]!.ends[column]!,
    }),
  };
}

type Steps = readonly (readonly [low: number, high: number])[];

/** The grid alone, coloured by height like the surface. */
function paintWires(frame: SolidFrame, steps: Steps, colors: readonly string[]): void {
  const { room, space } = frame;
  const { context, scale } = space;
  const { count, last, pointAt } = gridOf(frame);
  // Each point links only to the next column and the next row, so no wire comes twice: 3 columns
  // and 2 rows give 7.
  const wires: (readonly [GridPoint, GridPoint])[] = [];
  for (let row = 0; row <= last; row++) {
    for (let column = 0; column < count; column++) {
      const point = pointAt(column, row);
      if (column + 1 < count) wires.push([point, pointAt(column + 1, row)]);
      if (row < last) wires.push([point, pointAt(column, row + 1)]);
    }
  }
  context.save();
  context.lineWidth = scale;
  for (const [at, [low, high]] of steps.entries()) {
    context.beginPath();
    for (const wire of wires) {
      // cut treats the wire as a closed ring, so points can repeat, but the first two bound the
      // part to draw: 5 to 25 in the step 10 to 20 gives 10, 20, 20, 10. A wire outside the step
      // leaves nothing.
      const [start, end] = cutBelow(cutAbove(wire, high), low);
      if (!start || !end) continue;
      for (const [trace, { x, z, value }] of [
        ["moveTo", start],
        ["lineTo", end],
      ] as const) {
        const point = room.view.project(x, space.values.frac(value), z);
        context[trace](point.x, point.y);
      }
    }
    context.strokeStyle = colorToCss(colors[at]!);
    context.stroke();
  }
  context.restore();
}

function paintCells(frame: SolidFrame, steps: Steps, colors: readonly string[]): void {
  const { room, space } = frame;
  const { view } = room;
  const { context, scale, values } = space;
  const { count, last, pointAt } = gridOf(frame);
  const columns = Array.from({ length: count - 1 }, (_, column) => column);
  const rows = Array.from({ length: last }, (_, row) => row);
  // Far cells must come first, as nearer ones paint over them. Low columns are farthest when the
  // right side is nearer, high rows when the front is.
  if (!view.isRightNearer) columns.reverse();
  if (view.isFrontNearer) rows.reverse();
  context.save();
  context.lineWidth = 0.5 * scale;
  context.lineJoin = "round";
  for (const row of rows) {
    for (const column of columns) {
      const cell = [
        pointAt(column, row),
        pointAt(column + 1, row),
        pointAt(column + 1, row + 1),
        pointAt(column, row + 1),
      ];
      const lowest = Math.min(...cell.map(({ value }) => value));
      const highest = Math.max(...cell.map(({ value }) => value));
      for (const [at, [low, high]] of steps.entries()) {
        // A flat cell at 10 passes for both 0 to 10 and 10 to 20; the higher step comes later and
        // paints over the lower.
        if (high < lowest || low > highest) continue;
        // Corners at 5, 15, 25 and 15 become six in the step 10 to 20: 10, 15, 20, 20, 15, 10.
        // Fewer than three enclose no area.
        const band = cutBelow(cutAbove(cell, high), low);
        if (band.length < 3) continue;
        traceFace(
          context,
          band.map(({ x, z, value }) => view.project(x, values.frac(value), z)),
        );
        const color = colorToCss(colors[at]!);
        context.fillStyle = color;
        // A line in the colour of the fill covers the thin seams between neighbouring bands.
        context.strokeStyle = color;
        context.fill();
        context.stroke();
      }
      // Outlined before the next cell is filled, so that nearer cells hide the edges of those
      // behind.
      traceFace(
        context,
        cell.map(({ x, z, value }) => view.project(x, values.frac(value), z)),
      );
      context.strokeStyle = "rgba(0, 0, 0, 0.35)";
      context.stroke();
    }
  }
  context.restore();
}

function cutAbove(shape: readonly GridPoint[], limit: number): GridPoint[] {
  return cut(shape, (value) => limit - value);
}

function cutBelow(shape: readonly GridPoint[], limit: number): GridPoint[] {
  return cut(shape, (value) => value - limit);
}

/** What of a shape lies where `inside` is not negative. */
function cut(shape: readonly GridPoint[], inside: (value: number) => number): GridPoint[] {
  // Walks the closed ring edge by edge and adds a point wherever the limit is crossed, so the
  // order around the shape survives.
  return shape.flatMap((point, index) => {
    const next = shape[(index + 1) % shape.length]!;
    const [here, there] = [inside(point.value), inside(next.value)];
    const kept = here >= 0 ? [point] : [];
    if (here >= 0 === there >= 0) return kept;
    // One side is negative and the other isn't, so the divisor can't be 0. From 5 to 25 with an
    // upper limit of 20, here is 15 and there is -5: the share is 0.75 and the new value 20.
    const share = here / (here - there);
    const between = (one: number, other: number) => one + (other - one) * share;
    return [
      ...kept,
      {
        x: between(point.x, next.x),
        z: between(point.z, next.z),
        value: between(point.value, next.value),
      },
    ];
  });
}
