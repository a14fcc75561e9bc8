// A value axis beside the plot, or below it where bars lie on their side: its line, its
// tick marks and its labels. Labels are measured first, since the plot makes room for them.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { formatNumberText } from "../../../excel-number-format/format-number.ts";
import { isGeneralCode } from "../../../excel-number-format/general-section.ts";
import { numberColor } from "../../../excel-number-format/section-choice.ts";
import type { ValueAxis } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import { statedFont } from "../chart-fonts.ts";
import type { ValueScale } from "../scales/value-scale.ts";
import { crispLines } from "../styles/crisp-lines.ts";
import { applyChartLine } from "../styles/line-style.ts";
import { type Outward, tickExtent, traceTick } from "./tick-marks.ts";
import { sizeOfTurned, writeTurned } from "./turned-text.ts";

export const axisTextColor = "555555";
export const axisLineColor = "BFBFBF";
export const AXIS_LINE_PT = 0.75;
/** Labels below a plot stay this many points apart. */
export const LABEL_SPACING = 2;

export interface ValueLabels {
  readonly axis: ValueAxis;
  readonly values: ValueScale;
  /** One for each major tick; empty when the axis shows none. */
  readonly texts: readonly string[];
  /** By their values, those that the number format colours. */
  readonly colors: ReadonlyMap<number, string>;
  readonly font: string;
  readonly fontPx: number;
  /** The size of the largest text, turned as it is. */
  readonly width: number;
  readonly height: number;
}

export function formatAxisValue(
  chart: ChartModel,
  axis: ValueAxis,
  value: number,
  isPercent: boolean,
): string {
  const { formatCode } = axis;
  const { date1904, regionalFormat } = chart;
  if (isPercent && isGeneralCode(formatCode)) {
    return formatNumberText(value / 100, "0%", date1904, regionalFormat);
  }
  return formatNumberText(shownValue(axis, value, isPercent), formatCode, date1904, regionalFormat);
}

function shownValue({ displayUnits = 1 }: ValueAxis, value: number, isPercent: boolean): number {
  return value / (isPercent ? 100 : displayUnits);
}

export function measureValueLabels(
  context: Context2d,
  chart: ChartModel,
  axis: ValueAxis,
  values: ValueScale,
  fontPx: number,
  isPercent: boolean,
): ValueLabels {
  const font = statedFont(chart, fontPx, axis);
  const isShown = !axis.hidden && axis.tickLabelPos !== "none";
  const texts = isShown
    ? values.majorLines.map((value) => formatAxisValue(chart, axis, value, isPercent))
    : [];
  const colors = new Map<number, string>();
  for (const value of isShown && axis.formatCode ? values.majorLines : []) {
    const color = numberColor(shownValue(axis, value, isPercent), axis.formatCode!);
    if (color) colors.set(value, color);
  }
  context.font = font;
  const turn = axis.labelRotation ?? 0;
  const sizes = texts.map((text) => sizeOfTurned(text, fontPx, font, turn));
  const w = Math.max(0, ...sizes.map((size) => size.w));
  const h = Math.max(0, ...sizes.map((size) => size.h));
  return { axis, values, texts, colors, font, fontPx, width: w, height: texts.length > 0 ? h : 0 };
}

/** The distance from the axis to its labels, or to their middle where they stand below the plot. */
export function valueLabelGap(
  { axis: { fontSizeHpt }, fontPx }: ValueLabels,
  isSecondary: boolean,
  scale: number,
  isBelow = false,
): number {
  if (isSecondary) return 14 * scale;
  if (isBelow) return fontSizeHpt === undefined ? 10 * scale : fontPx;
  return fontSizeHpt === undefined ? 12 * scale : fontPx;
}

/** Every how many ticks there is room for a label: powers of ten may need many zeros. */
function labelSkip(
  { values, width, height }: ValueLabels,
  isFlat: boolean,
  length: number,
  scale: number,
): number {
  const [first = 0, second] = values.majorLines;
  if (second === undefined) return 1;
  const distance = Math.abs(values.frac(second) - values.frac(first)) * length;
  const needed = isFlat ? width + LABEL_SPACING * scale : height;
  return distance > 0 ? Math.max(1, Math.ceil(needed / distance - 1e-6)) : 1;
}

/** A place on the canvas, x of an upright axis and y of a flat one, and the way out from it. */
export interface ValueAxisEdge {
  readonly at: number;
  readonly outward: Outward;
}

/** `labelGap` is from the axis to the texts, or to their middle above or below the plot. */
export function paintValueAxis(
  context: Context2d,
  labels: ValueLabels,
  edges: { readonly line: ValueAxisEdge; readonly labels: ValueAxisEdge },
  plot: Rect,
  labelGap: number,
  scale: number,
  defaultColor = axisTextColor,
): void {
  const { axis, values, texts, colors, font, fontPx } = labels;
  const isFlat = edges.line.outward.dx === 0;
  const place = (value: number, { at }: ValueAxisEdge) => {
    const fraction = values.frac(value);
    return isFlat
      ? { x: plot.x + fraction * plot.w, y: at }
      : { x: at, y: plot.y + plot.h - fraction * plot.h };
  };
  context.save();
  const line = {
    color: axis.lineColor,
    widthEmu: axis.lineWidthEmu,
    dash: axis.lineDash,
    hidden: axis.hidden || axis.lineHidden || !axis.lineColor,
  };
  if (applyChartLine(context, line, scale, { color: axisLineColor, width: AXIS_LINE_PT * scale })) {
    const crisp = crispLines(context);
    context.beginPath();
    const { at } = edges.line;
    if (isFlat) {
      context.moveTo(plot.x, crisp.y(at));
      context.lineTo(plot.x + plot.w, crisp.y(at));
    } else {
      context.moveTo(crisp.x(at), plot.y);
      context.lineTo(crisp.x(at), plot.y + plot.h);
    }
    if (!axis.hidden) {
      const major = tickExtent(axis.majorTickMark, "major", scale);
      const minor = tickExtent(axis.minorTickMark, "minor", scale);
      const trace = (value: number, extent: typeof major) => {
        const { x, y } = place(value, edges.line);
        traceTick(context, crisp.x(x), crisp.y(y), edges.line.outward, extent);
      };
      for (const value of values.majorLines) trace(value, major);
      for (const value of values.minorTicks) trace(value, minor);
    }
    context.stroke();
  }
  context.font = font;
  const color = colorToCss(axis.fontColor ?? defaultColor);
  const { outward } = edges.labels;
  context.textAlign = isFlat ? "center" : outward.dx < 0 ? "right" : "left";
  context.textBaseline = "middle";
  const { labelRotation = 0 } = axis;
  const skip = labelSkip(labels, isFlat, isFlat ? plot.w : plot.h, scale);
  for (const [index, text] of texts.entries()) {
    if (index % skip > 0) continue;
    const value = values.majorLines[index]!;
    context.fillStyle = colors.get(value) ?? color;
    const { x, y } = place(value, edges.labels);
    if (labelRotation) {
      const near = isFlat ? labelGap - fontPx / 2 : labelGap;
      const [left, top] = [x + outward.dx * near, y + outward.dy * near];
      writeTurned(context, text, left, top, outward, fontPx, labelRotation);
    } else {
      context.fillText(text, x + outward.dx * labelGap, y + outward.dy * labelGap);
    }
  }
  context.restore();
}
