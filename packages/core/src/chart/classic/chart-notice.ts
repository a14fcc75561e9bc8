// What stands in place of a chart that has nothing to show, or that cannot be shown.

import type { Context2d } from "../../canvas/context-2d.ts";
import type { Rect } from "../../drawingml/drawing-records.ts";
import { englishWords } from "../../painted-words.ts";
import type { ChartModel } from "../chart-model.ts";

export function paintChartNotice(
  context: Context2d,
  { x, y, w, h }: Rect,
  text: string,
  size: number,
): void {
  context.save();
  context.fillStyle = "#888";
  context.font = `${size}px sans-serif`;
  context.textAlign = "center";
  context.textBaseline = "middle";
  context.fillText(text, x + w / 2, y + h / 2);
  context.restore();
}

export function paintOverBudgetNotice(
  context: Context2d,
  { words = englishWords }: Pick<ChartModel, "words">,
  rect: Rect,
): void {
  paintChartNotice(context, rect, words.crowdedChart, 11);
}
