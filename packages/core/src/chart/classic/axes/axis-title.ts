// The titles of axes: how large they are, how they are turned, and how much room
// they take beside the plot.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel, VerticalMode } from "../../chart-model.ts";
import { type ChartFont, chartFontFamily, fontText } from "../chart-fonts.ts";
import { fontSizeToUnits } from "../chart-units.ts";
import { lineHeightRatio } from "../texts/rich-lines.ts";
import { textWidth } from "../texts/text-width.ts";

/** Where the axis is: a "left" title is read upwards, a "right" one downwards. */
export type AxisTitleOrientation = "horizontal" | "left" | "right";

const automaticSizeHpt = 1000;

export function axisTitleFontPx(sizeHpt: number | undefined, scale: number): number {
  return fontSizeToUnits(sizeHpt ?? automaticSizeHpt, scale);
}

/** Between the title and what it stands beside; larger charts have more air. */
export function axisTitleGap(chartLength: number): number {
  return chartLength * 0.01;
}

/** Radians, clockwise. */
export function axisTitleAngle(
  orientation: AxisTitleOrientation,
  rotation: number | undefined,
  verticalMode: VerticalMode | undefined,
): number {
  if (verticalMode === "vert270") return -Math.PI / 2;
  if (verticalMode !== undefined && verticalMode !== "horz") return Math.PI / 2;
  if (rotation !== undefined) return (rotation * Math.PI) / 180;
  return { horizontal: 0, left: -Math.PI / 2, right: Math.PI / 2 }[orientation];
}

/** How far the turned title reaches across the axis beyond one line of text. */
export function axisTitleExtent(
  title: string,
  font: ChartFont,
  orientation: AxisTitleOrientation,
  rotation: number | undefined,
  verticalMode: VerticalMode | undefined,
): number {
  const lines = title.split(/\r\n|\r|\n/);
  const width = Math.max(...lines.map((line) => textWidth(line, fontText(font))));
  const height = font.size * (1 + (lines.length - 1) * lineHeightRatio);
  const angle = axisTitleAngle(orientation, rotation, verticalMode);
  const [along, across] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const reach =
    orientation === "horizontal"
      ? height * along + width * across
      : height * across + width * along;
  return Math.max(0, reach - font.size);
}

/**
 * The room that the title of a primary axis takes beside the plot; 0 without a title.
 * `chartLength` is the chart's size across the axis.
 */
export function axisTitleBand(
  chart: ChartModel,
  axis: "cat" | "val",
  orientation: AxisTitleOrientation,
  chartLength: number,
  scale: number,
): number {
  const [title, style, rotation, verticalMode] =
    axis === "cat"
      ? [
          chart.catAxisTitle,
          chart.catAxisTitleTextStyle,
          chart.catAxisTitleRotation,
          chart.catAxisTitleVerticalMode,
        ]
      : [
          chart.valAxisTitle,
          chart.valAxisTitleTextStyle,
          chart.valAxisTitleRotation,
          chart.valAxisTitleVerticalMode,
        ];
  if (!title) return 0;
  const size = axisTitleFontPx(style?.fontSizeHpt, scale);
  const family = chartFontFamily(chart, style?.fontFace, "major");
  const font = { size, family, bold: style?.bold !== false };
  const extent = axisTitleExtent(title, font, orientation, rotation, verticalMode);
  return size + axisTitleGap(chartLength) + 4 + extent;
}

export interface AxisTitleBands {
  readonly catFontPx: number;
  readonly valFontPx: number;
  /** Below the plot. */
  readonly catBandH: number;
  /** Beside the plot. */
  readonly valBandW: number;
}

/** For charts whose categories run from left to right. */
export function axisTitleBands(chart: ChartModel, { w, h }: Rect, scale: number): AxisTitleBands {
  return {
    catFontPx: axisTitleFontPx(chart.catAxisTitleTextStyle?.fontSizeHpt, scale),
    valFontPx: axisTitleFontPx(chart.valAxisTitleTextStyle?.fontSizeHpt, scale),
    catBandH: axisTitleBand(chart, "cat", "horizontal", h, scale),
    valBandW: axisTitleBand(chart, "val", "left", w, scale),
  };
}
