// The numbers of a chart in a grid under its plot: a column for every category, a
// row for every series, the names of the series left of the plot.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { formatNumberText } from "../../../excel-number-format/format-number.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { categoryText, seriesWithFormats } from "../category-text.ts";
import { statedFont } from "../chart-fonts.ts";
import { fontSizeToUnits } from "../chart-units.ts";
import { seriesColor } from "../styles/series-colors.ts";
import { fitLabel, wrapLabelWithin, writeLines } from "../texts/label-lines.ts";
import { seriesNames } from "./legend-entries.ts";
import { paintSwatch, seriesSwatch, swatchWidth } from "./swatch.ts";

export interface DataTableLayout {
  readonly fontPx: number;
  readonly lineHeight: number;
  /** The lines of each category's name. */
  readonly headerLines: readonly (readonly string[])[];
  readonly headerHeight: number;
  readonly rowHeight: number;
  /** The lines of each series' name. */
  readonly nameLines: readonly (readonly string[])[];
  /** How much higher each series' row is than one line. */
  readonly rowExtraHeights: readonly number[];
  readonly totalHeight: number;
}

/** What the plot keeps free before the width of the columns is known. */
export interface DataTableRoom {
  readonly height: number;
  /** How much higher texts of several lines may make it. */
  readonly spareHeight: number;
  readonly leftWidth: number;
}

const AUTOMATIC_SIZE_PT = 9;
/** The names of the series take at most this share of the chart's width. */
const MOST_NAMES_SHARE = 0.3;
/** A table that needs more of the chart's height would leave no plot, and is left out. */
const MOST_HEIGHT_SHARE = 0.7;
/** So is one that leaves the plot and its labels less than this beside titles and legend. */
const LEAST_PLOT_HEIGHT_PT = 40;
const gridColor = "#d9d9d9";
const textColor = "555555";

function measureFont(context: Context2d, { dataTable, ...chart }: ChartModel, scale: number) {
  const sizeHpt = dataTable?.fontSizeHpt;
  const fontPx =
    sizeHpt === undefined ? AUTOMATIC_SIZE_PT * scale : fontSizeToUnits(sizeHpt, scale);
  context.font = statedFont(chart, fontPx, dataTable);
  const lineHeight = Math.max(1, 1.2 * fontPx);
  return { fontPx, lineHeight, rowHeight: lineHeight + 4 * scale };
}

export function dataTableRoom(
  context: Context2d,
  chart: ChartModel,
  { w, h }: Pick<Rect, "w" | "h">,
  freeHeight: number,
  scale: number,
): DataTableRoom | undefined {
  if (!chart.dataTable) return undefined;
  const { fontPx, rowHeight } = measureFont(context, chart, scale);
  const height = (chart.series.length + 1) * rowHeight;
  const most = Math.min(h * MOST_HEIGHT_SHARE, freeHeight - LEAST_PLOT_HEIGHT_PT * scale);
  const spareHeight = most - height;
  if (spareHeight < 0) return undefined;
  const names = seriesNames(chart).map((name) => context.measureText(name).width);
  return {
    height,
    spareHeight,
    leftWidth: Math.min(
      Math.max(0, ...names) + nameMargin(chart, fontPx, scale),
      w * MOST_NAMES_SHARE,
    ),
  };
}

function keyWidth({ dataTable }: ChartModel, fontPx: number): number {
  return dataTable?.showKeys ? fontPx * 2.8 : 0;
}

/** What a name leaves free beside it, for its key too. */
function nameMargin(chart: ChartModel, fontPx: number, scale: number): number {
  return keyWidth(chart, fontPx) + 8 * scale;
}

export function measureDataTable(
  context: Context2d,
  chart: ChartModel,
  room: DataTableRoom | undefined,
  columnWidth: number,
  scale: number,
): DataTableLayout | undefined {
  if (!room) return undefined;
  const { fontPx, lineHeight, rowHeight } = measureFont(context, chart, scale);
  const format = seriesWithFormats(chart);
  const headerWidth = Math.max(1, columnWidth - 4 * scale);
  const mostHeaderLines = 1 + Math.floor(room.spareHeight / lineHeight);
  const headerLines = chart.categories.map((_, index) =>
    wrapLabelWithin(context, categoryText(chart, format, index), headerWidth, mostHeaderLines),
  );
  const headerHeight =
    Math.max(1, ...headerLines.map((lines) => lines.length)) * lineHeight + 4 * scale;
  const spareForNames = room.spareHeight + rowHeight - headerHeight;
  const extraNameLines = Math.floor(spareForNames / (chart.series.length * lineHeight));
  const nameWidth = Math.max(1, room.leftWidth - nameMargin(chart, fontPx, scale));
  // A hair more than was measured, so that no name wraps for the sake of rounding.
  const nameLines = seriesNames(chart).map((name) =>
    wrapLabelWithin(context, name, nameWidth + 0.01, 1 + Math.max(0, extraNameLines)),
  );
  const rowExtraHeights = chart.series.map((series, row) => {
    const cells = series.values.map((_, at) => linesOf(cellText(chart, series, at)).length);
    return (Math.max(nameLines[row]!.length, ...cells) - 1) * lineHeight;
  });
  const rows = rowExtraHeights.reduce((sum, extra) => sum + rowHeight + extra, 0);
  const totalHeight = headerHeight + rows;
  return {
    fontPx,
    lineHeight,
    headerLines,
    headerHeight,
    nameLines,
    rowHeight,
    rowExtraHeights,
    totalHeight,
  };
}

function cellText(chart: ChartModel, { values, valFormatCode }: ChartSeries, at: number): string {
  const value = values[at];
  if (value === null || value === undefined) return "";
  return formatNumberText(value, valFormatCode, chart.date1904, chart.regionalFormat);
}

function linesOf(text: string): string[] {
  return text.split(/\r\n|\r|\n/);
}

export interface DataTablePlace {
  /** Where the columns begin, which stand below the categories of the plot. */
  readonly x: number;
  readonly y: number;
  readonly width: number;
  /** Where the names of the series begin. */
  readonly namesX: number;
}

export function paintDataTable(
  context: Context2d,
  chart: ChartModel,
  layout: DataTableLayout,
  { x, y, width, namesX }: DataTablePlace,
  scale: number,
): void {
  const { headerLines, headerHeight, rowHeight, rowExtraHeights, lineHeight } = layout;
  const columnWidth = width / Math.max(1, headerLines.length);
  context.save();
  const { fontPx } = measureFont(context, chart, scale);
  context.textBaseline = "middle";
  context.fillStyle = colorToCss(chart.dataTable?.fontColor ?? textColor);

  // Columns stand below their categories, unless these run up the side.
  const isReversed = chart.catAxis?.orientation === "maxMin" && !/H(?:Pct)?$/.test(chart.chartType);
  const writeCentred = (lines: readonly string[], column: number, top: number, height: number) => {
    context.textAlign = "center";
    const place = isReversed ? headerLines.length - 1 - column : column;
    // Half a number would be another number, so that it becomes smaller instead.
    const widest = Math.max(...lines.map((line) => context.measureText(line).width));
    const size = Math.min(1, (columnWidth - 2 * scale) / widest);
    if (size <= 0) return;
    context.save();
    context.translate(x + (place + 0.5) * columnWidth, top + height / 2);
    context.scale(size, size);
    writeLines(context, lines, 0, (-(lines.length - 1) * lineHeight) / 2, lineHeight);
    context.restore();
  };
  for (const [column, lines] of headerLines.entries()) writeCentred(lines, column, y, headerHeight);

  const rowTops = [y + headerHeight];
  for (const [row, series] of chart.series.entries()) {
    const top = rowTops.at(-1)!;
    const height = rowHeight + rowExtraHeights[row]!;
    for (const column of headerLines.keys()) {
      writeCentred(linesOf(cellText(chart, series, column)), column, top, height);
    }
    if (chart.dataTable?.showKeys) {
      const swatch = seriesSwatch(chart, series, seriesColor(series, row));
      const keyX = namesX + 4 * scale;
      paintSwatch(context, swatch, keyX, top + height / 2, swatchWidth(swatch, fontPx), scale);
    }
    context.textAlign = "left";
    const nameX = namesX + 4 * scale + keyWidth(chart, fontPx);
    const lines = layout.nameLines[row]!.map((line) => fitLabel(context, line, x - nameX));
    const firstLine = top + (height - (lines.length - 1) * lineHeight) / 2;
    writeLines(context, lines, nameX, firstLine, lineHeight);
    rowTops.push(top + height);
  }
  paintGrid(context, chart, { x, y, width, namesX }, rowTops, headerLines.length, scale);
  context.restore();
}

/** Left of the header row there is nothing, so its lines begin with the columns. */
function paintGrid(
  context: Context2d,
  { dataTable }: ChartModel,
  { x, y, width, namesX }: DataTablePlace,
  rowTops: readonly number[],
  columns: number,
  scale: number,
): void {
  const [firstRow = y, bottom = y] = [rowTops[0], rowTops.at(-1)];
  const right = x + width;
  context.beginPath();
  const line = (x1: number, y1: number, x2: number, y2: number) => {
    context.moveTo(x1, y1);
    context.lineTo(x2, y2);
  };
  if (dataTable?.showHorzBorder !== false) {
    for (const top of rowTops.slice(0, -1)) line(namesX, top, right, top);
  }
  if (dataTable?.showVertBorder !== false) {
    for (let column = 1; column < columns; column++) {
      const at = x + (column * width) / columns;
      line(at, y, at, bottom);
    }
  }
  if (dataTable?.showOutline !== false) {
    line(x, y, right, y);
    line(right, y, right, bottom);
    line(right, bottom, namesX, bottom);
    line(namesX, bottom, namesX, firstRow);
    line(namesX, firstRow, x, firstRow);
    line(x, y, x, bottom);
  }
  context.strokeStyle = gridColor;
  context.lineWidth = 0.75 * scale;
  context.setLineDash([]);
  context.stroke();
}
