// The titles of axes: how they are turned, how much room they take beside the plot, and
// how they are painted.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { AxisCommon, ChartModel } from "../../chart-model.ts";
import { type ChartFont, chartFontFamily, fontText } from "../chart-fonts.ts";
import { fontSizeToUnits } from "../chart-units.ts";
import { resolveManualLayout } from "../manual-layout.ts";
import { boxStyleWithRole, paintShapeBox } from "../styles/shape-box.ts";
import { fitLabel } from "../texts/label-lines.ts";
import { lineHeightRatio } from "../texts/rich-lines.ts";
import { textWidth } from "../texts/text-width.ts";

/** Where the axis is: a "left" title is read upwards, a "right" one downwards. */
export type AxisTitleOrientation = "horizontal" | "left" | "right";

export interface AxisTitle {
  readonly axis: AxisCommon;
  readonly lines: readonly string[];
  readonly font: ChartFont;
  readonly orientation: AxisTitleOrientation;
  /** Across the axis, from side to side. */
  readonly reach: number;
}

const automaticSizeHpt = 1000;
const automaticColor = "555555";

/** Between the title and what it stands beside; larger charts have more air. */
function axisTitleGap(chartLength: number): number {
  return chartLength * 0.01;
}

/** Radians, clockwise. */
function axisTitleAngle(
  orientation: AxisTitleOrientation,
  { titleRotation, titleVerticalMode }: AxisCommon,
): number {
  if (titleVerticalMode === "vert270") return -Math.PI / 2;
  if (titleVerticalMode !== undefined && titleVerticalMode !== "horz") return Math.PI / 2;
  if (titleRotation !== undefined) return (titleRotation * Math.PI) / 180;
  return { horizontal: 0, left: -Math.PI / 2, right: Math.PI / 2 }[orientation];
}

function heightOf({ lines, font }: Pick<AxisTitle, "lines" | "font">): number {
  return font.size * (1 + (lines.length - 1) * lineHeightRatio);
}

export function measureAxisTitle(
  chart: ChartModel,
  axis: AxisCommon,
  orientation: AxisTitleOrientation,
  scale: number,
): AxisTitle | undefined {
  if (!axis.title) return undefined;
  const font = {
    size: fontSizeToUnits(axis.titleFontSizeHpt ?? automaticSizeHpt, scale),
    family: chartFontFamily(chart, axis.titleFontFace, "major"),
    bold: axis.titleFontBold !== false,
    italic: axis.titleFontItalic === true,
  };
  const lines = axis.title.split(/\r\n|\r|\n/);
  const width = Math.max(...lines.map((line) => textWidth(line, fontText(font))));
  const angle = axisTitleAngle(orientation, axis);
  const [along, across] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const height = heightOf({ lines, font });
  const reach =
    orientation === "horizontal"
      ? height * along + width * across
      : height * across + width * along;
  return { axis, lines, font, orientation, reach: Math.max(font.size, reach) };
}

/** The room beside the plot; `chartLength` is the chart's size across the axis. */
export function axisTitleBand(title: AxisTitle | undefined, chartLength: number): number {
  return title ? title.reach + axisTitleGap(chartLength) + 4 : 0;
}

/** Centred on a point, and no longer than its axis unless its author moved it. */
export function paintAxisTitleText(
  context: Context2d,
  chart: ChartModel,
  title: AxisTitle,
  x: number,
  y: number,
  maxWidth: number,
  rect: Rect,
  scale: number,
): void {
  const { axis, font, orientation } = title;
  context.save();
  context.font = fontText(font);
  const lines = axis.titleManualLayout
    ? title.lines
    : title.lines.map((line) => fitLabel(context, line, maxWidth));
  const w = Math.max(...lines.map((line) => context.measureText(line).width));
  const h = heightOf(title);
  const angle = axisTitleAngle(orientation, axis);
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const turned = { w: w * cos + h * sin, h: w * sin + h * cos };
  const around = { x: x - turned.w / 2, y: y - turned.h / 2, ...turned };
  const layout = axis.titleManualLayout;
  const moved = layout && { ...layout, w: undefined, h: undefined };
  const box = resolveManualLayout(moved, rect, around) ?? around;

  context.translate(box.x + box.w / 2, box.y + box.h / 2);
  context.rotate(angle);
  const style = boxStyleWithRole(axis.titleStyle, chart.chartStyleRoles?.axisTitle);
  paintShapeBox(context, style, { x: -w / 2, y: -h / 2, w, h }, scale);
  context.fillStyle = colorToCss(axis.titleFontColor ?? automaticColor);
  context.textAlign = "center";
  context.textBaseline = "middle";
  for (const [index, line] of lines.entries()) {
    context.fillText(line, 0, (index - (lines.length - 1) / 2) * font.size * lineHeightRatio);
  }
  context.restore();
}
