// Where an author moved a title, a legend, a label or the plot to. Values are
// fractions of the chart's box: "edge" counts from the box's own corner, "factor"
// from where the thing would stand by itself.

import type { Rect } from "../../drawingml/drawing-records.ts";
import type { ManualLayout } from "../look-model.ts";

/** Nothing when the layout says nothing, or leaves no area. */
export function resolveManualLayout(
  layout: ManualLayout | undefined,
  chart: Rect,
  automatic: Rect,
): Rect | undefined {
  if (!layout) return undefined;
  const { x, y, w, h } = layout;
  if (x === undefined && y === undefined && w === undefined && h === undefined) return undefined;
  const left = (layout.xMode === "edge" ? chart.x : automatic.x) + (x ?? 0) * chart.w;
  const top = (layout.yMode === "edge" ? chart.y : automatic.y) + (y ?? 0) * chart.h;
  const box = {
    x: x === undefined ? automatic.x : left,
    y: y === undefined ? automatic.y : top,
    w: automatic.w,
    h: automatic.h,
  };
  // As a size, "edge" is where the far side stands.
  if (w !== undefined) box.w = w * chart.w - (layout.wMode === "edge" ? box.x - chart.x : 0);
  if (h !== undefined) box.h = h * chart.h - (layout.hMode === "edge" ? box.y - chart.y : 0);
  const isArea = Object.values(box).every(Number.isFinite) && box.w > 0 && box.h > 0;
  return isArea ? box : undefined;
}
