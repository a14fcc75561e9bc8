// The titles of axes: how they are turned, how much room they take beside the plot, and
// how they are painted.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { radians } from "../../../radians.ts";
import type { AxisCommon, UprightMode } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import { type ChartFont, chartFontFamily, fontText } from "../chart-fonts.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { clamp, fontSizeToUnits } from "../chart-units.ts";
import { resolveManualLayout } from "../manual-layout.ts";
import { boxStyleWithRole, paintShapeBox } from "../styles/shape-box.ts";
import { wrapLabel, writeLines } from "../texts/label-lines.ts";
import {
  LINE_HEIGHT_RATIO,
  layoutRichLines,
  paintRichLine,
  type RichLine,
} from "../texts/rich-lines.ts";
import {
  paintStackedText,
  runsOfLines,
  type StackedText,
  stackText,
} from "../texts/stacked-text.ts";

/** Where the axis is. Titles on either side are read upwards. */
export type AxisTitleOrientation = "horizontal" | "left" | "right";

export interface AxisTitle {
  readonly axis: AxisCommon;
  /** Those of a title that looks alike throughout are plain texts. */
  readonly lines: readonly string[] | readonly RichLine[];
  /** In place of lines, where the title runs from top to bottom. */
  readonly stacked?: StackedText;
  readonly width: number;
  readonly font: ChartFont;
  readonly orientation: AxisTitleOrientation;
  /** What else stands around the plot leaves it this. */
  readonly room: Rect;
  /** Across the axis, from side to side. */
  readonly reach: number;
}

const AUTOMATIC_SIZE_HPT = 1000;
const automaticColor = "555555";

/** A title wraps when it would take more than this share of the chart across its axis. */
const LARGEST_SHARE = 0.3;
/** Upright letters need more. */
const LARGEST_STACK_SHARE = 0.4;

/** The space between the title and what it stands beside. Larger charts have more of it. */
function axisTitleGap(chartLength: number): number {
  return chartLength * 0.01;
}

function uprightModeOf({ titleVerticalMode: mode }: AxisCommon): UprightMode | undefined {
  return mode === "horz" || mode === "vert" || mode === "vert270" ? undefined : mode;
}

/** Radians, clockwise. */
function axisTitleAngle(
  orientation: AxisTitleOrientation,
  { titleRotation, titleVerticalMode }: AxisCommon,
): number {
  if (titleVerticalMode === "vert270") return -Math.PI / 2;
  if (titleVerticalMode === "vert") return Math.PI / 2;
  if (titleRotation !== undefined) return radians(titleRotation);
  return orientation === "horizontal" ? 0 : -Math.PI / 2;
}

function heightOf({ lines, font }: Pick<AxisTitle, "lines" | "font">): number {
  return font.size * (1 + (lines.length - 1) * LINE_HEIGHT_RATIO);
}

export function measureAxisTitle(
  context: Context2d,
  chart: ChartModel,
  axis: AxisCommon,
  orientation: AxisTitleOrientation,
  room: Rect,
  scale: number,
): AxisTitle | undefined {
  if (!axis.title) return undefined;
  const font = {
    size: fontSizeToUnits(axis.titleFontSizeHpt ?? AUTOMATIC_SIZE_HPT, scale),
    family: chartFontFamily(chart, axis.titleFontFace, "major"),
    bold: axis.titleFontBold !== false,
    italic: axis.titleFontItalic === true,
  };
  const isFlat = orientation === "horizontal";
  context.font = fontText(font);
  const upright = uprightModeOf(axis);
  if (upright) {
    const { lines } = titleLines(context, chart, axis, font, Number.POSITIVE_INFINITY, scale);
    const color = colorToCss(axis.titleFontColor ?? automaticColor);
    const runs = isRich(lines)
      ? runsOfLines(lines)
      : [{ text: lines.join("\n"), font: fontText(font), color }];
    const stacked = stackText(runs, upright, isFlat ? room.h * LARGEST_STACK_SHARE : room.h, "ctr");
    const { w: width, h } = stacked;
    return { axis, lines, stacked, width, font, orientation, room, reach: isFlat ? h : width };
  }
  const angle = axisTitleAngle(orientation, axis);
  const [along, across] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const longest = Math.min(
    (room.w * (isFlat ? 1 : LARGEST_SHARE)) / along,
    (room.h * (isFlat ? LARGEST_SHARE : 1)) / across,
  );
  const { lines, width } = titleLines(context, chart, axis, font, Math.max(1, longest), scale);
  const height = heightOf({ lines, font });
  const reach = isFlat ? height * along + width * across : height * across + width * along;
  return { axis, lines, width, font, orientation, room, reach: Math.max(font.size, reach) };
}

function titleLines(
  context: Context2d,
  chart: ChartModel,
  { title = "", titleRichRuns, titleFontFace, titleFontColor }: AxisCommon,
  { size, bold, italic }: ChartFont,
  longest: number,
  scale: number,
): Pick<AxisTitle, "lines" | "width"> {
  if (!titleRichRuns) {
    const lines = wrapLabel(context, title.replaceAll(/\r\n?/g, "\n"), longest);
    return { lines, width: Math.max(...lines.map((line) => context.measureText(line).width)) };
  }
  const look = { size, bold, italic, face: titleFontFace, role: "major" } as const;
  const color = colorToCss(titleFontColor ?? automaticColor);
  const lines = layoutRichLines(chart, titleRichRuns, longest, scale, { ...look, color });
  return { lines, width: Math.max(...lines.map((line) => line.width)) };
}

/** The room beside the plot; `chartLength` is the chart's size across the axis. */
export function axisTitleBand(title: AxisTitle | undefined, chartLength: number): number {
  return title ? title.reach + axisTitleGap(chartLength) + 4 : 0;
}

/**
 * A title that was moved along the axis above it stays below the labels: they may need more room
 * here than where its author saw them.
 */
function movedTitle(
  { titleManualLayout: layout }: AxisCommon,
  orientation: AxisTitleOrientation,
  chart: Rect,
  usual: Rect,
): Rect {
  const moved = resolveManualLayout(
    layout && { ...layout, w: undefined, h: undefined },
    chart,
    usual,
  );
  if (!moved) return usual;
  const isBelow = orientation === "horizontal" && Math.abs(moved.y - usual.y) < usual.h;
  return isBelow ? { ...moved, y: usual.y } : moved;
}

/** Centred on a point, as far as the room around the plot allows, or where its author moved it. */
export function paintAxisTitleText(
  { context, chart, rect, scale }: ChartPainting,
  title: AxisTitle,
  x: number,
  y: number,
): void {
  const { axis, font, orientation, lines, stacked, width: w, room } = title;
  context.save();
  context.font = fontText(font);
  const h = stacked ? stacked.h : heightOf(title);
  const angle = stacked ? 0 : axisTitleAngle(orientation, axis);
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const turned = { w: w * cos + h * sin, h: w * sin + h * cos };
  const around = {
    x: clamp(x - turned.w / 2, room.x, Math.max(room.x, room.x + room.w - turned.w)),
    y: clamp(y - turned.h / 2, room.y, Math.max(room.y, room.y + room.h - turned.h)),
    ...turned,
  };
  const box = movedTitle(axis, orientation, rect, around);

  context.translate(box.x + box.w / 2, box.y + box.h / 2);
  context.rotate(angle);
  const style = boxStyleWithRole(axis.titleStyle, chart.chartStyleRoles?.axisTitle);
  paintShapeBox(context, style, { x: -w / 2, y: -h / 2, w, h }, scale);
  const lineHeight = font.size * LINE_HEIGHT_RATIO;
  const middle = (-(lines.length - 1) / 2) * lineHeight;
  if (stacked) {
    paintStackedText(context, stacked, -w / 2, -h / 2);
  } else if (isRich(lines)) {
    for (const [index, line] of lines.entries())
      paintRichLine(context, line, -line.width / 2, middle + (index - 0.5) * lineHeight);
  } else {
    context.fillStyle = colorToCss(axis.titleFontColor ?? automaticColor);
    context.textAlign = "center";
    context.textBaseline = "middle";
    writeLines(context, lines, 0, middle, lineHeight);
  }
  context.restore();
}

const isRich = (lines: AxisTitle["lines"]): lines is readonly RichLine[] =>
  typeof lines[0] === "object";
