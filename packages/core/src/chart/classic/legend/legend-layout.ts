// Measures the legend before the plot gets its place. Beside the plot the entries
// stand below one another; above or below it they run in rows.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { TextStyle } from "../../look-model.ts";
import { chartFontFamily, fontText } from "../chart-fonts.ts";
import { fontSizeToUnits } from "../chart-units.ts";
import { buildLegendEntries, type LegendEntry, type LegendEntryStyles } from "./legend-entries.ts";
import { swatchWidth } from "./swatch.ts";

export type LegendSide = "r" | "l" | "t" | "b";

export interface LegendReserve {
  readonly side: LegendSide;
  readonly reserveW: number;
  readonly reserveH: number;
}

/** One entry with everything that was measured of it. */
export interface MeasuredLegendEntry extends LegendEntry {
  readonly font: string;
  readonly fontSize: number;
  readonly color: string;
  readonly swatchWidth: number;
  readonly itemWidth: number;
}

export interface LegendLayout extends LegendReserve {
  /** It stands at the top of its side, not in the middle. */
  readonly isInCorner: boolean;
  readonly entries: readonly MeasuredLegendEntry[];
  readonly itemGap: number;
  readonly rowHeight: number;
  readonly verticalPadding: number;
  readonly sidePadding: number;
}

export interface LegendBands {
  readonly legRightW: number;
  readonly legLeftW: number;
  readonly legTopH: number;
  readonly legBottomH: number;
}

/** The space between a swatch and its text, in canvas units. */
export const SWATCH_GAP = 4;

const defaultStyle = { fontSizeHpt: 1000, color: "555555" } as const satisfies TextStyle;
/** A legend takes at most this share of the chart. */
const LARGEST_SHARE = 0.4;

export function measureLegend(
  context: Context2d,
  chart: ChartModel,
  width: number,
  height: number,
  scale: number,
  entryStyles?: LegendEntryStyles,
): LegendLayout | undefined {
  if (!chart.showLegend) return undefined;
  const entries = buildLegendEntries(chart, entryStyles).map((entry) =>
    measureEntry(context, chart, entry, scale),
  );
  if (entries.length === 0) return undefined;
  const isInCorner = chart.legendPos === "tr";
  const side = isInCorner ? "r" : (chart.legendPos ?? "r");
  const largestFont = Math.max(...entries.map(({ fontSize }) => fontSize));
  const rowHeight = largestFont * 1.5;
  const itemGap = largestFont * 1.2;
  const verticalPadding = 6 * scale;
  const sidePadding = 12 * scale;
  const metrics = { side, isInCorner, entries, itemGap, rowHeight, verticalPadding, sidePadding };
  if (side === "l" || side === "r") {
    // All texts get the room that the widest swatch leaves them.
    const widest =
      Math.max(...entries.map((entry) => entry.swatchWidth)) +
      Math.max(...entries.map((entry) => entry.itemWidth - entry.swatchWidth));
    const reserveW = Math.min(widest + sidePadding, width * LARGEST_SHARE);
    return { ...metrics, reserveW, reserveH: height };
  }
  const { rows } = legendGrid(entries, width - 8, itemGap);
  const reserveH = Math.min(rows.length * rowHeight + verticalPadding, height * LARGEST_SHARE);
  return { ...metrics, reserveW: width, reserveH };
}

function measureEntry(
  context: Context2d,
  chart: ChartModel,
  entry: LegendEntry,
  scale: number,
): MeasuredLegendEntry {
  const style = { ...defaultStyle, ...chart.legendTextStyle, ...entry.textOverride };
  const fontSize = fontSizeToUnits(style.fontSizeHpt, scale);
  const family = chartFontFamily(chart, style.fontFace, "minor");
  const font = fontText({ size: fontSize, family, bold: style.bold, italic: style.italic });
  const width = swatchWidth(entry, fontSize);
  context.font = font;
  const itemWidth = width + SWATCH_GAP + context.measureText(entry.label).width;
  return { ...entry, font, fontSize, color: style.color, swatchWidth: width, itemWidth };
}

export interface LegendGrid<Item> {
  readonly rows: readonly (readonly Item[])[];
  readonly columnWidths: readonly number[];
}

/** Finds the most columns that fit. All rows share them, so that their keys stand in line. */
export function legendGrid<Item extends { readonly itemWidth: number }>(
  items: readonly Item[],
  width: number,
  itemGap: number,
): LegendGrid<Item> {
  const narrowest = Math.min(...items.map(({ itemWidth }) => itemWidth));
  const most = Math.floor((width + itemGap) / (narrowest + itemGap));
  for (let count = Math.min(items.length, most); count > 1; count--) {
    const columnWidths = widestOfEach(items, count);
    const total = columnWidths.reduce((sum, column) => sum + column, (count - 1) * itemGap);
    if (total <= width) return { rows: inRows(items, count), columnWidths };
  }
  const [widest = 0] = widestOfEach(items, 1);
  return { rows: inRows(items, 1), columnWidths: [Math.min(widest, width)] };
}

function widestOfEach(items: readonly { readonly itemWidth: number }[], count: number): number[] {
  const widths = Array<number>(count).fill(0);
  for (const [index, { itemWidth }] of items.entries()) {
    widths[index % count] = Math.max(widths[index % count]!, itemWidth);
  }
  return widths;
}

function inRows<Item>(items: readonly Item[], count: number): Item[][] {
  const length = Math.ceil(items.length / count);
  return Array.from({ length }, (_, row) => items.slice(row * count, (row + 1) * count));
}

/** A legend that lies over the plot takes nothing from it. */
export function legendBands(legend: LegendReserve | undefined, overlay = false): LegendBands {
  const { side, reserveW = 0, reserveH = 0 } = overlay ? {} : (legend ?? {});
  return {
    legRightW: side === "r" ? reserveW : 0,
    legLeftW: side === "l" ? reserveW : 0,
    legTopH: side === "t" ? reserveH : 0,
    legBottomH: side === "b" ? reserveH : 0,
  };
}

/** A plot's distance from the chart's top or bottom, with air between plot and legend there. */
export function padForLegend(
  pad: number,
  side: LegendSide,
  legend: LegendReserve | undefined,
  scale: number,
): number {
  return legend?.side === side ? pad + 4 * scale : pad;
}
