// Categories of several levels: beyond the labels of the innermost stand the names of
// groups, each beside its members, with lines between the groups.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { radians } from "../../../radians.ts";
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

/** The strip beside a plot in which the names of groups stand. */
export interface LevelStrip {
  /** Where the axis begins, and how long it is. */
  readonly start: number;
  readonly length: number;
  /** Across the axis: where the lines between groups begin, and where the names do. */
  readonly axis: number;
  readonly names: number;
  /** Left of a plot whose bars lie on their side. Otherwise the strip lies below the plot. */
  readonly isLeft: boolean;
}

/** `levels` from the second one outwards. */
export function paintCategoryLevels(
  context: Context2d,
  axis: CategoryAxis,
  levels: readonly (readonly string[])[],
  categories: CategoryScale,
  { font, fontPx, color }: CategoryLabels,
  strip: LevelStrip,
  scale: number,
): void {
  const rowHeight = levelsHeight([0], { fontPx }, scale);
  const placeOf = (edge: number) => strip.start + categories.tick(edge) * strip.length;
  const outward = strip.isLeft ? -1 : 1;
  const at = (along: number, across: number) =>
    strip.isLeft ? ([across, along] as const) : ([along, across] as const);
  context.save();
  context.font = font;
  context.fillStyle = color;
  context.textAlign = "center";
  context.textBaseline = "middle";
  context.beginPath();
  for (const [row, level] of levels.entries()) {
    const far = strip.names + outward * (row + 1) * rowHeight;
    for (const { name, start, end } of groupsOf(level, categories.count)) {
      const [from, to] = [placeOf(start), placeOf(end)];
      const text = fitLabel(context, name, Math.abs(to - from) - 2 * PADDING * scale);
      context.save();
      context.translate(...at((from + to) / 2, far - (outward * rowHeight) / 2));
      if (strip.isLeft) context.rotate(radians(-90));
      writeLines(context, [text], 0, 0);
      context.restore();
      for (const edge of [from, to]) {
        context.moveTo(...at(edge, strip.axis));
        context.lineTo(...at(edge, far));
      }
    }
  }
  const line = { color: axis.lineColor, widthEmu: axis.lineWidthEmu, hidden: axis.lineHidden };
  if (applyChartLine(context, line, scale, { color: axisLineColor, width: AXIS_LINE_PT * scale })) {
    context.stroke();
  }
  context.restore();
}
