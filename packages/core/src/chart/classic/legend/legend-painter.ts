// Paints the legend into its side of the chart, or where its author moved it. By
// itself its box is no larger than its entries.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import { resolveManualLayout } from "../manual-layout.ts";
import { paintShapeBox } from "../styles/shape-box.ts";
import { fitLabel, wrapLabel, writeLines } from "../texts/label-lines.ts";
import {
  type LegendLayout,
  legendGrid,
  type MeasuredLegendEntry,
  SWATCH_GAP,
} from "./legend-layout.ts";
import { paintSwatch } from "./swatch.ts";

/** Widths that differ by rounding only still count as fitting. */
const TOLERANCE = 0.5;

interface PlacedEntry {
  readonly entry: MeasuredLegendEntry;
  /** Where the swatch begins; the text follows it. */
  readonly x: number;
  readonly middle: number;
  readonly lines: readonly string[];
}

interface PlacedLegend {
  readonly entries: readonly PlacedEntry[];
  /** The box around all entries. */
  readonly content: Rect;
}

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
  const placed = isHorizontal ? placeRows(context, layout, box) : placeColumn(context, layout, box);
  paintShapeBox(context, chart.legendStyle, manual ?? placed.content, scale, rotation);
  drawLegendEntries(context, placed.entries, scale);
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

/** Rows that do not fit are left out. */
function placeRows(
  context: Context2d,
  { entries, itemGap, rowHeight, verticalPadding }: LegendLayout,
  box: Rect,
): PlacedLegend {
  const fitting = Math.max(0, Math.floor((box.h - verticalPadding + TOLERANCE) / rowHeight));
  const grid = legendGrid(entries, box.w + TOLERANCE, itemGap);
  const { columnWidths } = grid;
  const rows = grid.rows.slice(0, fitting);
  const total = columnWidths.reduce((sum, width) => sum + width + itemGap, -itemGap);
  const placed: PlacedEntry[] = [];
  for (const [index, row] of rows.entries()) {
    const middle = box.y + verticalPadding / 2 + (index + 0.5) * rowHeight;
    let x = box.x + (box.w - total) / 2;
    for (const [at, entry] of row.entries()) {
      const width = columnWidths[at]!;
      const textWidth = width - entry.swatchWidth - SWATCH_GAP;
      context.font = entry.font;
      const lines = [fitLabel(context, entry.label, textWidth + TOLERANCE)];
      if (textWidth >= 0) placed.push({ entry, x, middle, lines });
      x += width + itemGap;
    }
  }
  const w = Math.min(box.w, total + verticalPadding);
  const h = rows.length * rowHeight + verticalPadding;
  return { entries: placed, content: { x: box.x + (box.w - w) / 2, y: box.y, w, h } };
}

/**
 * The entries stand in the middle of the box when all fit. Otherwise they begin at its top,
 * and the last ones are left out.
 */
function placeColumn(
  context: Context2d,
  { entries, sidePadding }: LegendLayout,
  box: Rect,
): PlacedLegend {
  const widestSwatch = Math.max(...entries.map(({ swatchWidth }) => swatchWidth));
  const textWidth = Math.max(1, box.w - widestSwatch - SWATCH_GAP + TOLERANCE);
  const fitting: { entry: MeasuredLegendEntry; lines: string[]; height: number }[] = [];
  let total = 0;
  for (const entry of entries) {
    context.font = entry.font;
    const lines = wrapLabel(context, entry.label, textWidth);
    const height = lines.length * entry.fontSize + SWATCH_GAP;
    if (total + height > box.h) break;
    total += height;
    fitting.push({ entry, lines, height });
  }
  let top = box.y + (fitting.length === entries.length ? (box.h - total) / 2 : 0);
  const padding = sidePadding / 3;
  const content = {
    x: box.x - padding,
    y: top - padding,
    w: box.w + 2 * padding,
    h: total - SWATCH_GAP + 2 * padding,
  };
  const placed: PlacedEntry[] = [];
  for (const { entry, lines, height } of fitting) {
    const middle = top + (height - SWATCH_GAP) / 2;
    if (entry.swatchWidth <= box.w) placed.push({ entry, x: box.x, middle, lines });
    top += height;
  }
  return { entries: placed, content };
}

function drawLegendEntries(
  context: Context2d,
  entries: readonly PlacedEntry[],
  scale: number,
): void {
  context.save();
  context.textAlign = "left";
  context.textBaseline = "middle";
  for (const { entry, x, middle, lines } of entries) {
    const { swatchWidth, fontSize } = entry;
    paintSwatch(context, entry, x, middle, swatchWidth, scale);
    context.font = entry.font;
    context.fillStyle = colorToCss(entry.color);
    const first = middle - ((lines.length - 1) / 2) * fontSize;
    writeLines(context, lines, x + swatchWidth + SWATCH_GAP, first, fontSize);
  }
  context.restore();
}
