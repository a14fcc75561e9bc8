// The box in which a three-dimensional plot stands: its walls with their gridlines, and the
// labels along its edges.

import type { Context2d } from "../../canvas/context-2d.ts";
import { colorToCss } from "../../drawingml/colours.ts";
import type { Rect } from "../../drawingml/drawing-records.ts";
import {
  type CategoryLabels,
  layoutCategoryLabels,
  layoutSideLabels,
  paintCategoryLabels,
  paintSideLabels,
} from "../classic/axes/category-labels.ts";
import {
  type LevelStrip,
  levelsHeight,
  paintCategoryLevels,
} from "../classic/axes/category-levels.ts";
import { writeTurned } from "../classic/axes/turned-text.ts";
import {
  axisTextColor,
  LABEL_SPACING,
  measureValueLabels,
  type ValueLabels,
} from "../classic/axes/value-axis.ts";
import type { CartesianData } from "../classic/cartesian/cartesian-data.ts";
import { scaleOfCategories } from "../classic/cartesian/category-scales.ts";
import { scaleOfAxis } from "../classic/cartesian/value-extents.ts";
import { clamp, fontSizeToUnits } from "../classic/chart-units.ts";
import type { CategoryScale } from "../classic/scales/category-scale.ts";
import { applyChartLine } from "../classic/styles/line-style.ts";
import { fitLabel, writeLines } from "../classic/texts/label-lines.ts";
import { type BoxView, fitBoxView } from "./box-view.ts";

/**
 * Measures the labels first, gives the box what they leave of the area, and later paints walls and
 * labels from that one result. layoutPlotRoom must run before the two painters, since both take
 * their projection and value scale from the PlotRoom it returns. paintRoom belongs before the bars
 * or lines and paintRoomLabels after them, so that the walls lie behind and the text on top. Both
 * painters read the view's flags for the nearer sides to choose which walls and edges to use, so
 * they follow the box however it is turned.
 */
export interface PlotRoom {
  readonly view: BoxView;
  readonly values: ValueLabels;
  readonly categories: CategoryScale;
  readonly categoryLabels: CategoryLabels;
  /** Levels of categories beyond the innermost. */
  readonly outerLevels: readonly (readonly string[])[];
  /** The names of the series that stand one behind the other. */
  readonly depthNames: readonly string[];
}

/** The names of series take at most this share of the chart's width. */
const LARGEST_NAME_SHARE = 0.3;
const DEEPEST = 1.2;
const GAP_PT = 5;

/**
 * `depthNames` is empty where all series stand side by side or on each other. Around a box whose
 * author fixed its own size, labels stand outside of the area.
 */
export function layoutPlotRoom(
  context: Context2d,
  data: CartesianData,
  area: Rect,
  chartHeight: number,
  scale: number,
  depthNames: readonly string[],
  isBoxFixed = false,
): PlotRoom {
  const { chart, roles } = data;
  const { axis, extent, isPercent } = data.values;
  const { isHorizontal } = roles;
  // The box is not fitted yet, so its length along the value axis is taken as 70% of the area's.
  // With an area 300 high and a scale of 1 that is 210, which gives an automatic font of 210 / 20
  // = 10.5, within the limits of 8 and 11.
  const length = 0.7 * (isHorizontal ? area.w : area.h);
  const scaleOf = scaleOfAxis(axis, extent, length / scale, isPercent, isHorizontal);
  const fontPx =
    axis.fontSizeHpt === undefined
      ? clamp(length / 20, 8 * scale, 11 * scale)
      : fontSizeToUnits(axis.fontSizeHpt, scale);
  const values = measureValueLabels(context, chart, axis, scaleOf, fontPx, isPercent);
  const gap = GAP_PT * scale;
  // Names are painted in the font of the values, so they have to be measured in it too. The
  // leading 0 in the maximum covers an empty list, which would otherwise give minus infinity.
  context.font = values.font;
  const widestName = Math.max(0, ...depthNames.map((name) => context.measureText(name).width));
  const nameWidth =
    depthNames.length > 0 ? Math.min(widestName, area.w * LARGEST_NAME_SHARE) + gap : 0;

  // A fixed box has its labels outside of the area, so they take nothing from the length for the
  // categories.
  const beside = isBoxFixed ? 0 : values.width + nameWidth;
  // Another estimate made ahead of the view: the categories need a length to choose their labels,
  // and the size of those labels in turn decides how large the box can be.
  const along = isHorizontal ? area.h * 0.75 : (area.w - beside) * 0.8;
  const categories = scaleOfCategories(context, data, data.categories, along, scale);
  const labels = isHorizontal
    ? layoutSideLabels(context, chart, data.categories.axis, categories, along, area.w / 3, scale)
    : layoutCategoryLabels(
        context,
        chart,
        data.categories.axis,
        categories,
        along,
        chartHeight,
        scale,
      );
  // Outer levels hang below the innermost labels, so they go as well when none of those are shown.
  const isNamed = labels.shown.length > 0 && !chart.catAxis?.noMultiLevelLabels;
  const outerLevels = isNamed ? data.categories.source.levels : [];
  // Measured away from the axis, so for lying bars this height is used as a width on the left.
  const namesHeight = labels.height + levelsHeight(outerLevels, labels, scale);
  const left = (isHorizontal ? namesHeight : values.width) + 2 * gap;
  const bottom = (isHorizontal ? values.fontPx : namesHeight) + 2 * gap;
  // The topmost value label is centred on its line and reaches half a letter above the box, hence
  // the strip kept free at the top. The minimum of 1 keeps the sides positive in a tiny chart,
  // because the fitting of the view divides by them.
  const withinLabels = {
    x: area.x + left,
    y: area.y + values.fontPx / 2,
    w: Math.max(1, area.w - left - nameWidth - gap),
    h: Math.max(1, area.h - bottom - values.fontPx / 2),
  };
  // One row of depth is as deep as one category is wide: 3 names over 4 categories give 0.75, and
  // a depthPercent of 200 makes that 1.5. Without names there is one row, so 10 categories give
  // 0.1, raised to 0.15. The percentage is applied after the first limit and can therefore pass
  // DEEPEST, up to the 3 allowed below.
  const slots = Math.max(1, depthNames.length);
  const { depthPercent = 100 } = chart.view3D ?? {};
  const depth = (clamp(slots / Math.max(1, categories.count), 0.15, DEEPEST) * depthPercent) / 100;
  const room = isBoxFixed ? area : withinLabels;
  return {
    view: fitBoxView(chart.view3D ?? {}, clamp(depth, 0.05, 3), room),
    values,
    categories,
    categoryLabels: labels,
    outerLevels,
    depthNames,
  };
}

/** The walls behind the plot, and its floor. */
export function paintRoom(
  context: Context2d,
  { chart, roles }: CartesianData,
  { view, values }: PlotRoom,
  scale: number,
): void {
  const { project, isRightNearer, isFrontNearer } = view;
  // The walls stand on the far sides, where they do not cover the plot: with the right side
  // nearer, the side wall is at x = 0.
  const side = isRightNearer ? 0 : 1;
  const back = isFrontNearer ? 1 : 0;
  const line = (...points: readonly (readonly [number, number, number])[]) => {
    for (const [index, point] of points.entries()) {
      const { x, y } = project(...point);
      if (index === 0) context.moveTo(x, y);
      else context.lineTo(x, y);
    }
  };
  // Gridlines have a save and restore of their own, so that their line style does not carry over
  // to the edges of the box.
  context.save();
  const { majorGridlines, majorGridlineStyle: style } = chart.valAxis ?? {};
  const automatic = { color: "D9D9D9", width: 0.75 * scale };
  if (majorGridlines && applyChartLine(context, style, scale, automatic)) {
    context.beginPath();
    for (const value of values.values.majorLines) {
      // A gridline bends at the corner between two faces. With side 0 and back 1, an upright
      // chart's line runs from the near edge of the left wall to the back and then across the back
      // wall; for lying bars it crosses the floor and climbs the back wall.
      const at = values.values.frac(value);
      if (roles.isHorizontal) line([at, 0, 1 - back], [at, 0, back], [at, 1, back]);
      else line([side, at, 1 - back], [side, at, back], [1 - side, at, back]);
    }
    context.stroke();
  }
  context.restore();
  context.save();
  context.strokeStyle = "#BFBFBF";
  context.lineWidth = 0.75 * scale;
  context.beginPath();
  line([0, 0, 0], [1, 0, 0], [1, 0, 1], [0, 0, 1], [0, 0, 0]);
  // One stroke goes up the near edge of the side wall, back along its top and across the top of
  // the back wall. The next two add the corner where the walls meet and the free end of the back
  // wall; the near top edges stay open.
  line([side, 0, 1 - back], [side, 1, 1 - back], [side, 1, back], [1 - side, 1, back]);
  line([side, 0, back], [side, 1, back]);
  line([1 - side, 0, back], [1 - side, 1, back]);
  context.stroke();
  context.restore();
}

/**
 * A text with its anchor on the canvas; how the text lies about that anchor depends on the
 * alignment set when it is written.
 */
interface PlacedText {
  readonly text: string;
  readonly x: number;
  readonly y: number;
}

/** Those that would lie on the last one are left out. */
function withoutCrowding(
  texts: readonly PlacedText[],
  width: number,
  height: number,
): PlacedText[] {
  const kept: PlacedText[] = [];
  // Each text is compared with the last one kept, not with its direct neighbour. At a width of 40
  // and the same y, texts at 100, 120 and 145 leave 100 and 145.
  for (const text of texts) {
    const last = kept.at(-1);
    const isApart =
      !last || Math.abs(text.y - last.y) >= height || Math.abs(text.x - last.x) >= width;
    if (isApart) kept.push(text);
  }
  return kept;
}

/**
 * Positions are projected afresh from fractions of the box, while texts and fonts are those
 * measured by layoutPlotRoom.
 */
export function paintRoomLabels(
  context: Context2d,
  data: CartesianData,
  room: PlotRoom,
  chartRight: number,
  scale: number,
): void {
  const { chart, roles } = data;
  const { view, values, categories, categoryLabels, outerLevels, depthNames } = room;
  const { project, isRightNearer, isFrontNearer } = view;
  const front = isFrontNearer ? 0 : 1;
  const gap = GAP_PT * scale;
  // The upright edge that stands farthest to the left.
  const [edge] = [0, 1]
    .flatMap((x) => [0, 1].map((z) => ({ x, z, left: project(x, 0, z).x })))
    .sort((one, other) => one.left - other.left);
  // Four candidates are sorted, so there is always a first. In a slanted view leaning left this is
  // the back left edge, because depth moves points to the left there.
  const { x: edgeX, z: edgeZ } = edge!;
  context.save();
  context.font = values.font;
  context.textBaseline = "middle";
  context.fillStyle = colorToCss(values.axis.fontColor ?? axisTextColor);
  // The texts and majorLines run in parallel, one text for each line.
  const valueLabels = values.texts.map((text, index) => {
    const at = values.values.frac(values.values.majorLines[index]!);
    const point = roles.isHorizontal ? project(at, 0, front) : project(edgeX, at, edgeZ);
    return roles.isHorizontal
      ? { text, x: point.x, y: point.y + gap + values.fontPx / 2 }
      : { text, x: point.x - gap, y: point.y };
  });
  context.textAlign = roles.isHorizontal ? "center" : "right";
  const { labelRotation } = values.axis;
  const outward = roles.isHorizontal ? { dx: 0, dy: 1 } : { dx: -1, dy: 0 };
  // The same test serves both directions: labels beside an upright axis are kept apart by their
  // height, those below a lying one by their width.
  const valueWidth = values.width + LABEL_SPACING * scale;
  const apart = withoutCrowding(valueLabels, valueWidth, values.height);
  // An axis that points at the reader shows nothing of its length.
  for (const { text, x, y } of apart.length > 1 ? apart : []) {
    // Turned text starts from its side towards the axis, so the half letter added for centred text
    // is taken off again. Beside an upright axis dy is 0 and nothing changes.
    const near = y - (outward.dy * values.fontPx) / 2;
    if (labelRotation) writeTurned(context, text, x, near, outward, values.fontPx, labelRotation);
    else context.fillText(text, x, y);
  }
  context.textAlign = "left";
  const last = depthNames.length - 1;
  // Three names stand at 1/6, 1/2 and 5/6, the middles of the depths that paintLayers gives to
  // three layers; for a surface they stand at 0, 1/2 and 1.
  const names = depthNames.map((text, index) => {
    // A surface begins with its first series and ends with its last.
    const depth = chart.chartType === "surface" ? index / last : (index + 0.5) / (last + 1);
    const { x, y } = project(isRightNearer ? 1 : 0, 0, depth);
    return { text, x: x + gap, y: y + values.fontPx / 2 };
  });
  for (const { text, x, y } of withoutCrowding(names, 2 * values.fontPx, values.fontPx))
    writeLines(context, [fitLabel(context, text, chartRight - x)], x, y);
  context.restore();
  for (const label of categoryLabels.shown) {
    // Perspective makes equal fractions unequal distances, so each label is handed over alone, on
    // a strip of no length that starts at its projected place.
    const one = { ...categoryLabels, shown: [{ ...label, fraction: 0 }] };
    if (roles.isHorizontal) {
      // Categories of lying bars count from the top while the box counts upwards: a fraction of
      // 0.25 lies at a height of 0.75.
      const { x, y } = project(edgeX, 1 - label.fraction, edgeZ);
      paintSideLabels(context, one, { y, h: 0 }, x - gap, scale);
    } else {
      const { x, y } = project(label.fraction, 0, front);
      paintCategoryLabels(context, one, { x, w: 0 }, y + gap, false, scale);
    }
  }
  if (outerLevels.length === 0) return;
  const strip: LevelStrip = {
    placeOf: (fraction) =>
      roles.isHorizontal ? project(edgeX, 1 - fraction, edgeZ) : project(fraction, 0, front),
    outward: roles.isHorizontal ? { dx: -1, dy: 0 } : { dx: 0, dy: 1 },
    distance: gap + categoryLabels.height,
  };
  const { axis } = data.categories;
  paintCategoryLevels(context, axis, outerLevels, categories, categoryLabels, strip, scale);
}
