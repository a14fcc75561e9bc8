// Categories of several levels: below the labels of the innermost stand the names of
// groups, each under its members, with lines between the groups.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { CategoryScale } from "../scales/category-scale.ts";
import { applyChartLine } from "../styles/line-style.ts";
import { fitLabel, writeLines } from "../texts/label-lines.ts";
import type { CategoryAxis } from "./axis-records.ts";
import { type CategoryLabels, labelLineHeight } from "./category-labels.ts";
import { AXIS_LINE_PT, axisLineColor } from "./value-axis.ts";

/** Points above and below the names of a level. */
const PADDING = 2;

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

/** `levels` from the second one outwards; `axisY` is where the lines between groups begin. */
export function paintCategoryLevels(
  context: Context2d,
  axis: CategoryAxis,
  levels: readonly (readonly string[])[],
  categories: CategoryScale,
  { font, fontPx, color }: CategoryLabels,
  { x, w }: Pick<Rect, "x" | "w">,
  axisY: number,
  top: number,
  scale: number,
): void {
  const rowHeight = levelsHeight([0], { fontPx }, scale);
  const placeOf = (edge: number) => x + categories.tick(edge) * w;
  context.save();
  context.font = font;
  context.fillStyle = color;
  context.textAlign = "center";
  context.textBaseline = "middle";
  context.beginPath();
  for (const [row, level] of levels.entries()) {
    const bottom = top + (row + 1) * rowHeight;
    for (const { name, start, end } of groupsOf(level, categories.count)) {
      const [from, to] = [placeOf(start), placeOf(end)];
      const text = fitLabel(context, name, Math.abs(to - from) - 2 * PADDING * scale);
      writeLines(context, [text], (from + to) / 2, bottom - rowHeight / 2);
      for (const edge of [from, to]) {
        context.moveTo(edge, axisY);
        context.lineTo(edge, bottom);
      }
    }
  }
  const line = { color: axis.lineColor, widthEmu: axis.lineWidthEmu, hidden: axis.lineHidden };
  if (applyChartLine(context, line, scale, { color: axisLineColor, width: AXIS_LINE_PT * scale })) {
    context.stroke();
  }
  context.restore();
}
