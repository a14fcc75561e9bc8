// What stands in place of a chart that has nothing to show, or that cannot be shown.

import type { Context2d } from "../../canvas/context-2d.ts";
import type { Rect } from "../../drawingml/drawing-records.ts";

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

export function paintOverBudgetNotice(context: Context2d, rect: Rect): void {
  paintChartNotice(context, rect, "This chart has too many points to show", 11);
}
