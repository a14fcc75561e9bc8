// Paints the legend into its side of the chart, or where its author moved it. By
// itself its box is no larger than its entries.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import { clamp } from "../chart-units.ts";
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
  /**
   * The centre of the whole text block, not of its first line; the swatch is centred on it too.
   */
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
  // Worked out even for a legend that was moved, since resolveManualLayout takes it as an
  // argument.
  const automatic = automaticBox(layout, rect, plot, belowTitle);
  const manual = resolveManualLayout(chart.legendManualLayout, rect, automatic);
  const box = manual ?? automatic;
  // A moved legend runs by the shape of its box and no longer by its side: 200 by 50 gives rows,
  // 50 by 200 a column, and a square gives rows.
  const isHorizontal = manual ? box.w >= box.h : layout.side === "t" || layout.side === "b";
  const placed = isHorizontal ? placeRows(context, layout, box) : placeColumn(context, layout, box);
  // The box is painted before the entries so that its fill lies behind them. A moved legend fills
  // the whole box it was given.
  paintShapeBox(context, chart.legendStyle, manual ?? placed.content, scale, rotation);
  drawLegendEntries(context, placed.entries, scale);
}

function automaticBox(
  { side, isInCorner, reserveW, reserveH, sidePadding }: LegendLayout,
  { x, y, w, h }: Rect,
  plot: Rect,
  belowTitle: number,
): Rect {
  // Half the side padding goes to each side: a reserve of 100 with a padding of 12 leaves 6 + 88 +
  // 6. The minimum keeps the width from falling below zero when the reserve is smaller than the
  // padding.
  const margin = Math.min(sidePadding, reserveW) / 2;
  // In the corner the legend may begin above the plot, but not below the plot's top. The height
  // then reaches down to the plot's bottom either way.
  const top = isInCorner ? Math.min(plot.y, y + belowTitle + margin) : plot.y;
  const beside = { y: top, w: reserveW - 2 * margin, h: plot.y + plot.h - top };
  // The 8 taken off here matches the `width - 8` in measureLegend, which counted the rows for the
  // reserve. Change both together, or the columns found here may differ from those measured.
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

/** Rows can be this much lower before one of them is left out. */
const TIGHTEST_ROW = 0.75;

/** Rows that do not fit are left out, but for the first one. */
function placeRows(
  context: Context2d,
  { entries, itemGap, rowHeight: usualHeight, verticalPadding: usualPadding }: LegendLayout,
  box: Rect,
): PlacedLegend {
  const grid = legendGrid(entries, box.w + TOLERANCE, itemGap);
  const { columnWidths } = grid;
  // Three rows of 15 with a padding of 6 need 51. In a box 40 high the padding goes and the rows
  // shrink to 13.3. At 30 they stop at 11.25, and two of the three remain.
  const isTight = grid.rows.length * usualHeight + usualPadding > box.h + TOLERANCE;
  const verticalPadding = isTight ? 0 : usualPadding;
  const rowHeight = isTight
    ? clamp(box.h / grid.rows.length, TIGHTEST_ROW * usualHeight, usualHeight)
    : usualHeight;
  const rows = grid.rows.slice(0, Math.max(1, Math.floor((box.h + TOLERANCE) / rowHeight)));
  // Starts at minus one gap because every column adds a gap, the last one too.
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
      // A negative width means that the column cannot even hold the swatch, so the entry is
      // skipped; `x` still moves on to the next column.
      if (textWidth >= 0) placed.push({ entry, x, middle, lines });
      x += width + itemGap;
    }
  }
  const w = Math.min(box.w, total + verticalPadding);
  const h = rows.length * rowHeight + verticalPadding;
  return { entries: placed, content: { x: box.x + (box.w - w) / 2, y: box.y, w, h } };
}

/**
 * The entries stand in the middle of the box when all fit, those of a corner at its top.
 * Otherwise they begin there, close together, and the last ones are left out.
 */
function placeColumn(
  context: Context2d,
  { entries, isInCorner, sidePadding }: LegendLayout,
  box: Rect,
): PlacedLegend {
  const widestSwatch = Math.max(...entries.map(({ swatchWidth }) => swatchWidth));
  // Reckons with the widest swatch, so that all labels wrap at the same width. It stays at 1 or
  // more even when the swatch fills the box.
  const textWidth = Math.max(1, box.w - widestSwatch - SWATCH_GAP + TOLERANCE);
  const measured = entries.map((entry) => {
    context.font = entry.font;
    const lines = wrapLabel(context, entry.label, textWidth);
    return { entry, lines, textHeight: lines.length * entry.fontSize };
  });
  const textHeight = measured.reduce((sum, entry) => sum + entry.textHeight, 0);
  // Spare height is shared out, up to SWATCH_GAP each: five entries with 50 of text get 2 each in
  // a box of 60, and 4 in a box of 100. Text taller than the box leaves no gap.
  const gap = clamp((box.h - textHeight) / entries.length, 0, SWATCH_GAP);
  const fitting: ((typeof measured)[number] & { readonly height: number })[] = [];
  let total = 0;
  for (const entry of measured) {
    const height = entry.textHeight + gap;
    // The check on `total` lets the first entry in even if it alone is taller than the box.
    if (total + height > box.h + TOLERANCE && total > 0) break;
    total += height;
    fitting.push({ ...entry, height });
  }
  const isCentred = fitting.length === entries.length && !isInCorner;
  let top = box.y + (isCentred ? (box.h - total) / 2 : 0);
  const padding = sidePadding / 3;
  // `total` holds a gap after the last entry as well, which is taken off here.
  const content = {
    x: box.x - padding,
    y: top - padding,
    w: box.w + 2 * padding,
    h: total - gap + 2 * padding,
  };
  const placed: PlacedEntry[] = [];
  for (const { entry, lines, height } of fitting) {
    const middle = top + (height - gap) / 2;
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
    // Set anew for each entry, as a text override can give entries different fonts.
    context.font = entry.font;
    context.fillStyle = colorToCss(entry.color);
    // Moves up by half the lines between first and last: three lines of size 10 around 50 begin at
    // 40.
    const first = middle - ((lines.length - 1) / 2) * fontSize;
    writeLines(context, lines, x + swatchWidth + SWATCH_GAP, first, fontSize);
  }
  context.restore();
}
