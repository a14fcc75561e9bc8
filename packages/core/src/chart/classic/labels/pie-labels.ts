// Labels of slices: inside the slice where they fit, else outside the rim, where
// they make room for one another. The disc is told first how much room they need.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import type { Point } from "../cartesian/plot-space.ts";
import { categoryText } from "../category-text.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { clamp } from "../chart-units.ts";
import { pointSwatch } from "../legend/swatch.ts";
import { resolveManualLayout } from "../manual-layout.ts";
import { explosionOf, middleOf, pulledRing, type Ring, type Slice } from "../radial/slices.ts";
import { paletteColor } from "../styles/series-colors.ts";
import { type LabelBlock, measureLabel, paintLabel } from "./label-block.ts";
import { paintLeaderLine } from "./label-painter.ts";
import {
  layoutOutsideEndLabels,
  placeAtRim,
  type RimLabel,
  radiusForLabel,
  smallestRadius,
} from "./outside-labels.ts";
import { type PointLabel, resolvePointLabel } from "./point-label.ts";

export interface SliceLabel extends RimLabel {
  readonly slice: Slice;
  readonly block: LabelBlock;
  readonly isOutside: boolean;
  /** Moved by its author, from where it would stand outside. Others make no room for it. */
  readonly startsAtRim?: boolean;
}

/** A label farther from the rim than this, in canvas units, needs a line to be found. */
const LEADER_DISTANCE = 12;

export function resolveSliceLabel(
  chart: ChartModel,
  series: ChartSeries,
  { index, share }: Slice,
): PointLabel | undefined {
  if (series.sourceHidden?.[index]) return undefined;
  const category = categoryText(chart, series, index);
  const value = series.values[index] ?? undefined;
  return resolvePointLabel(chart, series, index, category, value, { visible: false }, share);
}

/** Inside, labels lie on the colour of their slice, outside on that of the chart. */
export function sliceLabelStyle(series: ChartSeries, index: number, radius: number) {
  const key = pointSwatch(series, index, paletteColor(index));
  const fontSize = Math.max(8, radius * 0.1);
  return {
    inside: { fontSize, key, color: "#ffffff" },
    outside: { fontSize, key, color: "#333333" },
  };
}

/**
 * The labels as they are on this ring, which outside labels may then make smaller. Texts
 * without a size of their own go by the radius of the chart's main disc. A disc that leans back
 * is as high as this share of its width, which leaves less room on its slices.
 */
export function measurePieLabels(
  painting: ChartPainting,
  series: ChartSeries,
  slices: readonly Slice[],
  ring: Ring,
  fontRadius = ring.radius,
  tilt = 1,
): SliceLabel[] {
  const { chart, rect } = painting;
  const fits = (block: LabelBlock, slice: Slice) =>
    fitsSlice({ ...block, height: block.height / tilt }, slice, ring);
  return slices.flatMap((slice): SliceLabel[] => {
    const label = resolveSliceLabel(chart, series, slice);
    if (!label) return [];
    const { inside, outside } = sliceLabelStyle(series, slice.index, fontRadius);
    const { position = "bestFit", manualLayout } = label;
    const onSlice = () => measureLabel(painting, label, inside, ring.radius * 0.9);
    const besideDisc = () => measureLabel(painting, label, outside, rect.w / 5);
    const pulled = explosionOf(series, slice.index);
    const place = (block: LabelBlock, isOutside: boolean): SliceLabel => {
      const { width, height } = block;
      return { slice, block, isOutside, angle: middleOf(slice), width, height, pulled };
    };
    // Outside an inner ring there is the next one, so labels of rings stay or go.
    const isRing = ring.holeRadius > 0;
    if (manualLayout) {
      const inner = place(onSlice(), false);
      const outer = place(besideDisc(), false);
      const isTooLarge = position === "bestFit" && !fits(inner.block, slice);
      const startsAtRim = !isRing && (position === "outEnd" || isTooLarge);
      const start = startsAtRim ? placeAtRim(outer, ring) : insideBox(inner, ring);
      const box = resolveManualLayout(manualLayout, rect, start) ?? start;
      const isInside = isOnDisc(box, pulledRing(ring, slice, pulled));
      return [{ ...(isInside ? inner : outer), startsAtRim }];
    }
    if (isRing || (position !== "outEnd" && position !== "bestFit")) {
      const isShown = position === "ctr" || hasRoom(slice, ring, inside.fontSize);
      return isShown ? [place(onSlice(), false)] : [];
    }
    const block = position === "bestFit" ? onSlice() : undefined;
    return block && fits(block, slice) ? [place(block, false)] : [place(besideDisc(), true)];
  });
}

function isOnDisc({ x, y, w, h }: Rect, { cx, cy, radius }: Ring): boolean {
  return Math.hypot(x + w / 2 - cx, y + h / 2 - cy) <= radius;
}

function insideBox(
  { block, slice, pulled }: Pick<SliceLabel, "block" | "slice" | "pulled">,
  ring: Ring,
): Rect {
  const { width, height, label } = block;
  const { cx, cy, radius, holeRadius } = pulledRing(ring, slice, pulled);
  const angle = middleOf(slice);
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const reach = (Math.abs(cos) * width + Math.abs(sin) * height) / 2;
  const centred = holeRadius > 0 ? (radius + holeRadius) / 2 : radius * 0.6;
  const isCentred = label.position === "ctr" || holeRadius > 0;
  const distance = isCentred ? centred : radius * 0.95 - reach;
  return {
    x: cx + distance * cos - width / 2,
    y: cy + distance * sin - height / 2,
    w: width,
    h: height,
  };
}

/** Whether a line of text has any room, across the slice and along it. */
function hasRoom({ sweep }: Slice, { radius, holeRadius }: Ring, fontSize: number): boolean {
  const along = (radius + holeRadius) * Math.sin(Math.min(Math.PI, sweep) / 2);
  return along > fontSize && radius - holeRadius > fontSize;
}

/** Whether all corners of the label lie on the slice. */
function fitsSlice(block: LabelBlock, slice: Slice, ring: Ring): boolean {
  const { x, y, w, h } = insideBox({ block, slice }, ring);
  const corners = [
    [x, y],
    [x + w, y],
    [x, y + h],
    [x + w, y + h],
  ] as const;
  return corners.every(([left, top]) => {
    const [dx, dy] = [left - ring.cx, top - ring.cy];
    const distance = Math.hypot(dx, dy);
    const turned = (Math.atan2(dy, dx) - slice.start) % (2 * Math.PI);
    const angle = turned < 0 ? turned + 2 * Math.PI : turned;
    return distance <= ring.radius && distance >= ring.holeRadius && angle <= slice.sweep;
  });
}

/** After so many tries the disc becomes as small as it can, where all labels have their place. */
const MOST_TRIES = 4;
/** The disc shrinks by this factor while labels lie on it for lack of room beside it. */
const SMALLER = 0.9;

interface FittedDisc<Label> {
  readonly ring: Ring;
  readonly labels: readonly Label[];
}

/**
 * The disc that leaves the labels outside it their room in the plot. A smaller one holds fewer
 * labels, so that more of them may have to go outside.
 */
export function fitDiscToLabels<Label extends RimLabel & { readonly isOutside: boolean }>(
  largest: Ring,
  plot: Rect,
  measure: (ring: Ring) => readonly Label[],
): FittedDisc<Label> {
  let ring = largest;
  let best: (FittedDisc<Label> & { readonly covering: number }) | undefined;
  for (let tries = 1; ; tries += 1) {
    const labels = measure(ring);
    const wanted = labels
      .filter(({ isOutside }) => isOutside)
      .map((label) => radiusForLabel(label, plot, largest.radius));
    const smallest = smallestRadius(largest.radius);
    const radius = Math.min(ring.radius, ...wanted);
    if (radius < ring.radius) {
      ring = { ...ring, radius: tries < MOST_TRIES ? radius : smallest };
      continue;
    }
    // Labels that moved apart may have been pushed against the edge of the plot.
    const outside = labels.filter(({ isOutside }) => isOutside);
    const places = [...layoutOutsideEndLabels(outside, ring, plot).values()];
    const covering = places.reduce((sum, place) => sum + place.covering, 0);
    if (!best || covering < best.covering) best = { ring, labels, covering };
    if (covering === 0 || radius <= smallest) return best;
    ring = { ...ring, radius: Math.max(smallest, radius * SMALLER) };
  }
}

export function paintPieDataLabels(
  painting: ChartPainting,
  labels: readonly SliceLabel[],
  ring: Ring,
  room = painting.rect,
): void {
  const { context, rect, scale } = painting;
  const outside = labels.filter(({ isOutside }) => isOutside);
  const places = layoutOutsideEndLabels(outside, ring, room);
  const placed = labels.map((label) => {
    const { box, isMoved } = places.get(label) ?? {
      box: label.startsAtRim ? placeAtRim(label, ring) : insideBox(label, ring),
      isMoved: false,
    };
    const moved = resolveManualLayout(label.block.label.manualLayout, rect, box);
    return { ...label, box: moved ?? box, isMoved: isMoved || moved !== undefined };
  });
  for (const label of placed) {
    if (label.isMoved && label.block.label.showLeaderLines) {
      paintSliceLeader(context, label, ring, label.box, scale);
    }
  }
  // Filled boxes come first, since they would cover the texts of their neighbours.
  const isFilled = ({ label: { labelBox } }: LabelBlock) =>
    Boolean(labelBox?.fill ?? labelBox?.fillPaint);
  for (const isFirst of [true, false]) {
    for (const { block, box } of placed) {
      if (isFilled(block) === isFirst) paintLabel(painting, block, box);
    }
  }
}

/**
 * Only where the label has left the rim of its slice. Where the disc leans back, `place` tells
 * where its points are painted.
 */
export function paintSliceLeader(
  context: Context2d,
  { slice, pulled }: SliceLabel,
  ring: Ring,
  box: Rect,
  scale: number,
  place = (point: Point) => point,
): void {
  const { cx, cy, radius } = pulledRing(ring, slice, pulled);
  const angle = middleOf(slice);
  const rim = { x: cx + radius * Math.cos(angle), y: cy + radius * Math.sin(angle) };
  const near = { x: clamp(rim.x, box.x, box.x + box.w), y: clamp(rim.y, box.y, box.y + box.h) };
  const isOutside = Math.hypot(near.x - cx, near.y - cy) > radius;
  const [start, end] = [place(rim), place(near)];
  const isAway = Math.hypot(end.x - start.x, end.y - start.y) > LEADER_DISTANCE;
  if (isOutside && isAway) paintLeaderLine(context, start, { ...end, w: 0, h: 0 }, scale);
}
