// Pies that lie aslant. They are laid out as flat ones and then pressed together, which keeps
// labels apart that were apart before.

import type { Rect } from "../../drawingml/drawing-records.ts";
import { radians } from "../../radians.ts";
import type { Point } from "../classic/cartesian/plot-space.ts";
import type { ChartPainting, ChartSurface } from "../classic/chart-painting.ts";
import { clamp } from "../classic/chart-units.ts";
import { paintLabel } from "../classic/labels/label-block.ts";
import { layoutOutsideEndLabels, placeAtRim } from "../classic/labels/outside-labels.ts";
import {
  fitDiscToLabels,
  measurePieLabels,
  paintSliceLeader,
  type SliceLabel,
} from "../classic/labels/pie-labels.ts";
import { resolveManualLayout } from "../classic/manual-layout.ts";
import { paintRadialChart } from "../classic/radial/radial-chart.ts";
import {
  chartAngle,
  explosionOf,
  largestExplosion,
  layoutSlices,
  middleOf,
  pulledRing,
  type Ring,
  type Slice,
  sliceColor,
  sliceValues,
} from "../classic/radial/slices.ts";
import { pointFill } from "../classic/styles/series-colors.ts";
import { paintFace } from "./solids.ts";

/**
 * Paints a pie as a tilted disc with a rim, doing its geometry in flat coordinates where the disc
 * is still a circle. paintSolidPie sets up a pair of opposite mappings: flat stretches canvas
 * rectangles by the tilt, and place presses points back onto the canvas. Slices and labels are
 * laid out in the stretched room and go through place just before painting. Heights that must not
 * be pressed, those of the rim and of the text, are added after place or divided by the tilt
 * beforehand. Slices are painted from back to front, and the labels follow over them.
 */
const USUAL_TILT = 15;
/** The height of the rim, as a share of the radius. */
const THICKNESS = 0.2;
/** The rim is painted in pieces that each span this much of the circle. */
const edgeAngle = Math.PI / 60;

export function paintSolidPie(painting: ChartPainting): void {
  const { chart, rect } = painting;
  const [series] = chart.series;
  // The lower limit of 10 degrees keeps the tilt at about 0.17 or more, so the divisions by it
  // stay bounded. At 90 degrees the tilt is 1 and the rim has no height.
  const tilt = Math.sin(radians(clamp(chart.view3D?.rotX ?? USUAL_TILT, 10, 90)));
  const rise = THICKNESS * Math.sqrt(1 - tilt ** 2) * ((chart.view3D?.heightPercent ?? 100) / 100);
  paintRadialChart(painting, ({ rect: plot, isManual }) => {
    if (!series) return;
    // The disc takes all of the plot's height but what its rim needs.
    const radius = Math.min(plot.w / 2, plot.h / (2 * tilt + rise)) * 0.96;
    // With a tilt of 0.5 and plot.y at 100, a y of 150 becomes 100 and a height of 60 becomes 120.
    // Flat y counts from the top of the plot, and place turns that 100 back into 150.
    const flat = (box: Rect) => ({ ...box, y: (box.y - plot.y) / tilt, h: box.h / tilt });
    const whole = { ...plot, h: plot.h - rise * radius };
    const room = flat(whole);
    // Leaves space for the slice pulled out farthest: at a largest explosion of 0.25, a radius of
    // 192 shrinks to 153.6.
    const largest: Ring = {
      cx: room.x + room.w / 2,
      cy: room.y + room.h / 2,
      radius: radius / (1 + largestExplosion(series)),
      holeRadius: 0,
    };
    const angle = chartAngle(chart.view3D?.rotY ?? chart.firstSliceAngle);
    const slices = layoutSlices(sliceValues(series), angle);
    const flatPainting = { ...painting, rect: flat(rect) };
    // Text is not pressed with the disc, so a label 12 high takes 24 in flat coordinates at a tilt
    // of 0.5. Only label.height is stretched; the height of its block stays in canvas units.
    const measure = (disc: Ring) => {
      const found = measurePieLabels(flatPainting, series, slices, disc, largest.radius, tilt);
      return found.map((label) => ({ ...label, height: label.height / tilt }));
    };
    const { ring, labels } = isManual
      ? { ring: largest, labels: measure(largest) }
      : fitDiscToLabels(largest, room, measure);
    const place = ({ x, y }: Point) => ({ x, y: plot.y + y * tilt });
    // Taken from the final ring, so a disc made smaller for its labels gets a thinner rim too.
    const height = rise * ring.radius;
    // Those at the back first.
    const order = slices.toSorted(
      (one, other) => Math.sin(middleOf(one)) - Math.sin(middleOf(other)),
    );
    for (const slice of order) {
      const fill = pointFill(series, slice.index, sliceColor(chart, slice.index));
      const pulled = explosionOf(series, slice.index);
      paintSolidSlice(painting, slice, pulled, ring, place, height, fill);
    }
    // Those below the disc make way for its rim.
    const labelRoom = isManual ? flat({ ...rect, h: rect.h - height }) : room;
    paintTiltedLabels(painting, labels, ring, labelRoom, place, height, tilt);
  });
}

/**
 * Paints the cut sides first, then the rim and last the top, which covers the upper edges of the
 * walls.
 */
function paintSolidSlice(
  surface: ChartSurface,
  slice: Slice,
  pulled: number,
  whole: Ring,
  place: (point: Point) => Point,
  height: number,
  fill: ReturnType<typeof pointFill>,
): void {
  const { start, sweep } = slice;
  const { cx, cy, radius } = pulledRing(whole, slice, pulled);
  const centre = { x: cx, y: cy };
  // A quarter circle gives 30 pieces and 31 points. The minimum of 1 avoids a division by zero for
  // a slice without any sweep.
  const count = Math.max(1, Math.ceil(sweep / edgeAngle));
  const rim = Array.from({ length: count + 1 }, (_, step) => {
    const angle = start + (sweep * step) / count;
    return { x: centre.x + radius * Math.cos(angle), y: centre.y + radius * Math.sin(angle) };
  });
  const lowered = (points: readonly Point[]) => points.map(({ x, y }) => ({ x, y: y + height }));
  const wall = (points: readonly Point[]) => {
    // The lower edge runs backwards, so that the outline goes round the wall instead of crossing
    // itself.
    const upper = points.map(place);
    paintFace(surface, [...upper, ...lowered(upper).reverse()], fill, "side");
  };
  if (pulled > 0) {
    wall([centre, rim[0]!]);
    wall([centre, rim.at(-1)!]);
  }
  // Only the rim below the middle can be seen; a slice may have two pieces of it.
  let visible: Point[] = [];
  for (const [index, point] of rim.entries()) {
    // Collects runs of points in the front half and paints a wall when a run ends or the rim does.
    // A slice from 90 to 390 degrees gives two, 90 to 180 and 360 to 390. The tolerance keeps
    // points level with the middle, whose sine may round to just below zero.
    if (point.y >= centre.y - 1e-9) visible.push(point);
    if (point.y >= centre.y - 1e-9 && index < rim.length - 1) continue;
    if (visible.length > 1) wall(visible);
    visible = [];
  }
  // A full circle leaves out the centre, which would otherwise add a line from the middle to the
  // rim.
  const isWhole = sweep > 2 * Math.PI - 1e-9;
  paintFace(surface, (isWhole ? rim : [centre, ...rim]).map(place), fill, "front");
}

function paintTiltedLabels(
  painting: ChartPainting,
  labels: readonly SliceLabel[],
  ring: Ring,
  room: Rect,
  place: (point: Point) => Point,
  height: number,
  tilt: number,
): void {
  const outside = labels.filter(({ isOutside }) => isOutside);
  const places = layoutOutsideEndLabels(outside, ring, room);
  const placed = labels.map((label) => {
    const { block, slice } = label;
    const { width: w, height: h } = block;
    const box = label.startsAtRim ? placeAtRim(label, ring) : places.get(label)?.box;
    const angle = middleOf(slice);
    const { cx, cy, radius } = pulledRing(ring, slice, label.pulled);
    // The block's height is halved in flat coordinates: 12 at a tilt of 0.5 moves the corner up by
    // 12, which place presses to 6.
    const inside = {
      x: cx + 0.65 * radius * Math.cos(angle) - w / 2,
      y: cy + 0.65 * radius * Math.sin(angle) - h / tilt / 2,
    };
    const { x, y } = place(box ?? inside);
    // Below the disc there is its rim.
    const rim = Math.sin(angle) > 0 ? height : 0;
    // Labels inside lie on the top face and stay put; only those outside are lowered by the rim.
    const automatic = { x, y: y + (box ? rim : 0), w, h };
    const moved = resolveManualLayout(block.label.manualLayout, painting.rect, automatic);
    const isMoved = moved !== undefined || places.get(label)?.isMoved;
    return { label, rim, box: moved ?? automatic, isMoved };
  });
  for (const { label, rim, box, isMoved } of placed) {
    if (!isMoved || !label.block.label.showLeaderLines) continue;
    // Leaders below the disc start at the lower edge of the rim. Dividing by the tilt cancels the
    // pressing in place, and onRing is the exact inverse, so the leader ends at the painted box.
    const onChart = ({ x, y }: Point) => place({ x, y: y + rim / tilt });
    const top = onChart({ x: 0, y: 0 }).y;
    const onRing = { ...box, y: (box.y - top) / tilt, h: box.h / tilt };
    paintSliceLeader(painting.context, label, ring, onRing, painting.scale, onChart);
  }
  // A loop of its own, so that no leader crosses a text painted before it.
  for (const { label, box } of placed) paintLabel(painting, label.block, box);
}
