// Bars, lines and areas as bodies with a depth, painted from the farthest to the nearest.

import type { Fill } from "../../drawingml/drawing-records.ts";
import type { BarBody } from "../classic/bars/visible-bodies.ts";
import type { PlotSpace } from "../classic/cartesian/plot-space.ts";
import { areaPoints, pointRuns } from "../classic/cartesian/point-runs.ts";
import type { PlottedSeries } from "../classic/cartesian/stacking.ts";
import { clamp } from "../classic/chart-units.ts";
import { fillOrColor } from "../classic/styles/area-fill.ts";
import { paletteColor, pointFill, variesByPoint } from "../classic/styles/series-colors.ts";
import type { BarShape } from "../series-model.ts";
import type { BoxView } from "./box-view.ts";
import { paintPictureSolid } from "./picture-solids.ts";
import { type Cuboid, isFacing, paintCuboid, paintFace } from "./solids.ts";
import { paintTaperedSolid } from "./tapered-solids.ts";

/**
 * Turns bars, line series and areas into faces of a projected box and paints them so that later
 * pieces cover earlier ones, as nothing here compares depths. Places are fractions of the plot: x
 * to the right, y upwards, z from front to back. Bars are sorted as whole bodies before a painter
 * for their shape takes over. Ribbons and areas share stepsOf and pairsOf, which give neighbouring
 * points from the far side to the near one.
 */
type Depth = readonly [front: number, back: number];

/** `space` has a plot of the size 1, so that its places are fractions. */
export function paintSolidBars(
  space: PlotSpace,
  view: BoxView,
  bars: readonly BarBody[],
  depth: Depth,
): void {
  const isVaried = variesByPoint(space.chart);
  const isHorizontal = bars[0]?.bar.isHorizontal === true;
  const direction = view.isRightNearer ? 1 : -1;
  const acrossOrder = (one: BarBody, other: BarBody) => direction * (one.box.x - other.box.x);
  const upwardOrder = (one: BarBody, other: BarBody) => other.box.y - one.box.y;
  // Filtering makes a new array, so the sort leaves the caller's list alone. Upright bars go
  // column by column and upwards within one; lying bars go row by row from the lowest. The second
  // order counts only where the first gives 0, as in a stack.
  const bodies = bars
    .filter(({ isFlat }) => !isFlat)
    .sort((one, other) =>
      isHorizontal
        ? upwardOrder(one, other) || acrossOrder(one, other)
        : acrossOrder(one, other) || upwardOrder(one, other),
    );
  // Needs all bodies before the first is painted, because the lowest piece of a stack already
  // narrows towards the end of the farthest one.
  const tips = tipsOfColumns(bodies, space);
  for (const body of bodies) {
    const { bar, look, index, box } = body;
    const { barShape = "box" } = bar.series;
    const fill = pointFill(look, index, isVaried ? paletteColor(index) : bar.color);
    // The box measures y downwards from the top, the room upwards from the floor: y 0.2 with h 0.3
    // becomes 0.5 to 0.8.
    const room: Cuboid = {
      x: [box.x, box.x + box.w],
      y: [1 - box.y - box.h, 1 - box.y],
      z: depth,
    };
    if (barShape === "box") {
      if (!paintPictureSolid(space, view, body, room, fill)) {
        paintCuboid(space, view, room, fill);
      }
      continue;
    }
    const isRound = barShape === "cylinder" || barShape.startsWith("cone");
    const breadths = breadthsOf(body, barShape, isHorizontal ? room.x : room.y, space, tips);
    paintTaperedSolid(space, view, { room, isHorizontal, isRound, breadths }, fill);
  }
}

/** Bars on top of each other share a column, and taper to one point together. */
function columnOf({ bar, box, isBackward }: BarBody): string {
  // The direction is part of the key, so forward and backward bars at one place keep separate
  // tips.
  return `${bar.isHorizontal ? box.y : box.x} ${isBackward}`;
}

function tipsOfColumns(bodies: readonly BarBody[], { values }: PlotSpace): Map<string, number> {
  const tips = new Map<string, number>();
  for (const body of bodies) {
    const column = columnOf(body);
    const end = values.frac(body.bar.ends[body.index]!);
    // Ends at 0.3 and 0.7 give the tip 0.7; for backward bars the smallest counts, so 0.4 and 0.1
    // give 0.1.
    const farthest = body.isBackward ? Math.min : Math.max;
    tips.set(column, farthest(end, tips.get(column) ?? end));
  }
  return tips;
}

/**
 * How broad a tapered bar is at each of its ends, as a share of its breadth where it stands
 * on the axis.
 */
function breadthsOf(
  body: BarBody,
  shape: BarShape,
  [low, high]: readonly [number, number],
  { values, base }: PlotSpace,
  tips: ReadonlyMap<string, number>,
): readonly [number, number] {
  if (shape === "cylinder") return [1, 1];
  const foot = clamp(values.frac(base), 0, 1);
  const axisEnd = body.isBackward ? 0 : 1;
  const tip = shape.endsWith("ToMax") ? axisEnd : (tips.get(columnOf(body)) ?? axisEnd);
  // Falls evenly from 1 at the foot to 0 at the tip: with foot 0 and tip 0.8, a piece from 0.2 to
  // 0.6 gets 0.75 and 0.25. Where tip and foot coincide, the divisor becomes 1 instead of 0.
  const breadthAt = (place: number) => clamp((tip - place) / (tip - foot || 1), 0, 1);
  return [breadthAt(low), breadthAt(high)];
}

interface Step {
  readonly x: number;
  readonly start: number;
  readonly end: number;
}

function stepsOf(
  { categories, values }: PlotSpace,
  series: PlottedSeries,
  points: readonly number[],
): Step[] {
  return points.map((index) => ({
    x: categories.fractionOf(categories.xOf(index)),
    start: values.frac(series.starts[index]!),
    end: values.frac(series.ends[index]!),
  }));
}

/** From the far side to the near one. */
function pairsOf(run: readonly Step[], { isRightNearer }: BoxView): (readonly [Step, Step])[] {
  const sorted = run.toSorted((one, other) => one.x - other.x);
  const pairs = sorted.slice(1).map((step, index) => [sorted[index]!, step] as const);
  // Only the order of the pairs turns round. Within a pair the smaller x stays first, since
  // isFacing depends on the way the corners run.
  return isRightNearer ? pairs : pairs.reverse();
}

function fillOf({ series, color }: PlottedSeries): Fill {
  return fillOrColor(series.fill, series.color ?? color);
}

/** Bands that are seen from above or from below. */
export function paintRibbon(
  space: PlotSpace,
  view: BoxView,
  series: PlottedSeries,
  [front, back]: Depth,
): void {
  const { project } = view;
  const fill = fillOf(series);
  for (const points of pointRuns(space.chart, series, space.categories.xOf)) {
    for (const [one, other] of pairsOf(stepsOf(space, series, points), view)) {
      const corners = [
        project(one.x, one.end, front),
        project(other.x, other.end, front),
        project(other.x, other.end, back),
        project(one.x, one.end, back),
      ];
      // A band has no inside, so neither side is skipped: from above it keeps its plain colour,
      // from below it takes the shade of a side.
      paintFace(space, corners, fill, isFacing(corners) ? "front" : "side");
    }
  }
}

export function paintSolidArea(
  space: PlotSpace,
  view: BoxView,
  series: PlottedSeries,
  [front, back]: Depth,
): void {
  const { project, isRightNearer, isFrontNearer } = view;
  const fill = fillOf(series);
  const run = stepsOf(space, series, areaPoints(space.chart, series, space.categories.xOf));
  if (run.length < 2) return;
  for (const [one, other] of pairsOf(run, view)) {
    const top = [
      project(one.x, one.end, front),
      project(other.x, other.end, front),
      project(other.x, other.end, back),
      project(one.x, one.end, back),
    ];
    if (isFacing(top)) paintFace(space, top, fill, "top");
  }
  const sorted = run.toSorted((one, other) => one.x - other.x);
  const near = isRightNearer ? sorted.at(-1)! : sorted[0]!;
  const end = [
    project(near.x, near.start, front),
    project(near.x, near.start, back),
    project(near.x, near.end, back),
    project(near.x, near.end, front),
  ];
  paintFace(space, end, fill, "side");
  const face = isFrontNearer ? front : back;
  // Runs along the ends by rising x and back along the starts, which makes one closed ring. It is
  // painted last, over the tops and the end.
  const outline = [
    ...sorted.map(({ x, end: height }) => project(x, height, face)),
    ...sorted.toReversed().map(({ x, start }) => project(x, start, face)),
  ];
  paintFace(space, outline, fill, "front");
}
