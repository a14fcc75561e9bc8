// Paints the legend into its side of the chart, or where its author moved it.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import { resolveManualLayout } from "../manual-layout.ts";
import { paintShapeBox } from "../styles/shape-box.ts";
import { fitLabel, wrapLabel } from "../texts/label-lines.ts";
import {
  breakIntoRows,
  type LegendLayout,
  type MeasuredLegendEntry,
  swatchGap,
} from "./legend-layout.ts";
import { paintSwatch } from "./swatch.ts";

/** Widths that differ by rounding only still count as fitting. */
const tolerance = 0.5;

/** `belowTitle` is how far below the chart's top a legend at the top begins. */
export function paintLegend(
  context: Context2d,
  chart: ChartModel,
  layout: LegendLayout | undefined,
  rect: Rect,
  plot: Rect,
  belowTitle: number,
  scale: number,
  rotation = 0,
): void {
  if (!layout) return;
  const automatic = automaticBox(layout, rect, plot, belowTitle);
  const manual = resolveManualLayout(chart.legendManualLayout, rect, automatic);
  const box = manual ?? automatic;
  const isHorizontal = manual ? box.w >= box.h : layout.side === "t" || layout.side === "b";
  paintShapeBox(context, chart.legendStyle, box, scale, rotation);
  drawLegendEntries(context, layout, box, isHorizontal ? "horizontal" : "vertical", scale);
}

function automaticBox(
  { side, reserveW, reserveH, sidePadding }: LegendLayout,
  { x, y, w, h }: Rect,
  plot: Rect,
  belowTitle: number,
): Rect {
  const margin = Math.min(sidePadding, reserveW) / 2;
  const beside = { y: plot.y, w: reserveW - 2 * margin, h: plot.h };
  const across = { x: x + 4, w: w - 8, h: reserveH };
  switch (side) {
    case "r":
      return { x: x + w - reserveW + margin, ...beside };
    case "l":
      return { x: x + margin, ...beside };
    case "t":
      return { y: y + belowTitle, ...across };
    case "b":
      return { y: y + h - reserveH, ...across };
  }
}

export function drawLegendEntries(
  context: Context2d,
  layout: LegendLayout,
  box: Rect,
  orientation: "vertical" | "horizontal",
  scale: number,
): void {
  context.save();
  context.textAlign = "left";
  context.textBaseline = "middle";
  if (orientation === "horizontal") drawRows(context, layout, box, scale);
  else drawColumn(context, layout, box, scale);
  context.restore();
}

function drawRows(
  context: Context2d,
  { entries, itemGap, rowHeight, verticalPadding }: LegendLayout,
  box: Rect,
  scale: number,
): void {
  const fitting = Math.max(0, Math.floor((box.h - verticalPadding + tolerance) / rowHeight));
  const rows = breakIntoRows(entries, box.w + tolerance, itemGap).slice(0, fitting);
  for (const [index, row] of rows.entries()) {
    const widths = row.map(({ itemWidth }) => Math.min(itemWidth, box.w));
    const total = widths.reduce((sum, width) => sum + width, (row.length - 1) * itemGap);
    const middle = box.y + verticalPadding / 2 + (index + 0.5) * rowHeight;
    let x = box.x + (box.w - total) / 2;
    for (const [at, entry] of row.entries()) {
      const width = widths[at]!;
      const textWidth = width - entry.swatchWidth - swatchGap;
      if (textWidth >= 0) {
        paintSwatch(context, entry, x, middle, entry.swatchWidth, scale);
        context.font = entry.font;
        context.fillStyle = colorToCss(entry.color);
        const label = fitLabel(context, entry.label, textWidth + tolerance);
        context.fillText(label, x + entry.swatchWidth + swatchGap, middle);
      }
      x += width + itemGap;
    }
  }
}

function drawColumn(context: Context2d, { entries }: LegendLayout, box: Rect, scale: number): void {
  const widestSwatch = Math.max(...entries.map(({ swatchWidth }) => swatchWidth));
  const textWidth = box.w - widestSwatch - swatchGap + tolerance;
  const shown: { entry: MeasuredLegendEntry; lines: string[]; height: number }[] = [];
  let total = 0;
  for (const entry of entries) {
    context.font = entry.font;
    const lines = wrapLabel(context, entry.label, Math.max(1, textWidth));
    const height = lines.length * entry.fontSize + swatchGap;
    if (total + height > box.h) break;
    total += height;
    shown.push({ entry, lines, height });
  }
  let top = box.y + (shown.length === entries.length ? (box.h - total) / 2 : 0);
  for (const { entry, lines, height } of shown) {
    if (entry.swatchWidth <= box.w) {
      const middle = top + (height - swatchGap) / 2;
      paintSwatch(context, entry, box.x, middle, entry.swatchWidth, scale);
      context.font = entry.font;
      context.fillStyle = colorToCss(entry.color);
      for (const [index, line] of lines.entries()) {
        const x = box.x + entry.swatchWidth + swatchGap;
        context.fillText(line, x, top + entry.fontSize * (index + 0.5));
      }
    }
    top += height;
  }
}
