// Categories of several levels: beyond the labels of the innermost stand the names of
// groups, each beside its members, with lines between the groups.

import type { Point } from "../../../canvas/affine.ts";
import type { Context2d } from "../../../canvas/context-2d.ts";
import { radians } from "../../../radians.ts";
import type { CategoryAxis } from "../../axis-model.ts";
import { clamp } from "../chart-units.ts";
import type { CategoryScale } from "../scales/category-scale.ts";
import { applyChartLine } from "../styles/line-style.ts";
import { fitLabel, writeLines } from "../texts/label-lines.ts";
import { type CategoryLabels, labelLineHeight } from "./category-labels.ts";
import type { Outward } from "./tick-marks.ts";
import { AXIS_LINE_PT, axisLineColor } from "./value-axis.ts";

/** Points above and below the names of a level. */
const PADDING = 2;
const ROUNDING = 1e-9;

export function levelsHeight(
  levels: readonly unknown[],
  { fontPx }: Pick<CategoryLabels, "fontPx">,
  scale: number,
): number {
  return levels.length * (labelLineHeight(fontPx, scale) + 2 * PADDING * scale);
}

/** A group's name stands at its first member; the others have none. */
function groupsOf(level: readonly string[], count: number) {
  const starts = Array.from({ length: count }, (_, index) => index).filter(
    (index) => index === 0 || level[index],
  );
  return starts.map((start, at) => ({
    name: level[start] ?? "",
    start,
    end: starts[at + 1] ?? count,
  }));
}

/** The strip beside a plot in which the names of groups stand. */
export interface LevelStrip {
  /** Where a share of the axis lies. */
  readonly placeOf: (fraction: number) => Point;
  /** From the axis to the names: down, or to the left where bars lie on their side. */
  readonly outward: Outward;
  readonly distance: number;
}

/** `levels` from the second one outwards. */
export function paintCategoryLevels(
  context: Context2d,
  axis: CategoryAxis,
  levels: readonly (readonly string[])[],
  categories: CategoryScale,
  { font, fontPx, color }: CategoryLabels,
  { placeOf, outward, distance }: LevelStrip,
  scale: number,
): void {
  const rowHeight = levelsHeight([0], { fontPx }, scale);
  const isLeft = outward.dx !== 0;
  /** Halfway from the last member of a group to the first one of the next. */
  const edgeBefore = (index: number) => categories.fractionOf(index + 0.5);
  const beyond = ({ x, y }: Point, reach: number) =>
    [x + outward.dx * reach, y + outward.dy * reach] as const;
  context.save();
  context.font = font;
  context.fillStyle = color;
  context.textAlign = "center";
  context.textBaseline = "middle";
  context.beginPath();
  for (const [row, level] of levels.entries()) {
    const far = distance + (row + 1) * rowHeight;
    for (const { name, start, end } of groupsOf(level, categories.count)) {
      const edges = [edgeBefore(start), edgeBefore(end)] as const;
      const [first, last] = [clamp(edges[0], 0, 1), clamp(edges[1], 0, 1)];
      const [from, to] = [placeOf(first), placeOf(last)];
      const length = Math.abs(isLeft ? to.y - from.y : to.x - from.x);
      const text = fitLabel(context, name, length - 2 * PADDING * scale);
      context.save();
      context.translate(...beyond(placeOf((first + last) / 2), far - rowHeight / 2));
      if (isLeft) context.rotate(radians(-90));
      writeLines(context, [text], 0, 0);
      context.restore();
      for (const edge of edges) {
        // Where points stand on the ends of the axis, a line there would cross out their names.
        if (edge < -ROUNDING || edge > 1 + ROUNDING) continue;
        const place = placeOf(edge);
        context.moveTo(place.x, place.y);
        context.lineTo(...beyond(place, far));
      }
    }
  }
  const line = { color: axis.lineColor, widthEmu: axis.lineWidthEmu, hidden: axis.lineHidden };
  if (applyChartLine(context, line, scale, { color: axisLineColor, width: AXIS_LINE_PT * scale })) {
    context.stroke();
  }
  context.restore();
}
