// Underlines of DrawingML text, in all their styles. Straight ones lie on whole device
// pixels, so that they are as dark under every line of a page.

import type { Context2d } from "../canvas/context-2d.ts";
import { customDashPattern } from "./dash-patterns.ts";
import type { Brush } from "./fill-brush.ts";

/** Thickness of a line under or through text whose font does not say, of the font's size. */
export const decorationThicknessRatio = 0.05;
/** How far above the baseline such a line runs through text. */
export const strikeoutPositionRatio = 0.25;

/**
 * Heavy lines are so many times as thick. A font's own thickness is finer than the one
 * assumed without it.
 */
const heavyFactor = { withMetrics: 1.5, without: 2 };
const DOUBLE_GAP = 2;
const WAVE_LENGTH = 6;
const WAVE_DISTANCE = 3;

/** Lines and the gaps between them, in widths of the line. */
export const underlineDashes: ReadonlyMap<string, readonly number[]> = new Map([
  ["dotted", [1, 2]],
  ["dash", [4, 3]],
  ["dashLong", [8, 3]],
  ["dotDash", [4, 2, 1, 2]],
  ["dotDotDash", [4, 2, 1, 2, 1, 2]],
]);

export interface DecorationMetrics {
  /** The distance below the baseline. */
  readonly topPx: number;
  readonly thicknessPx: number;
}

export interface UnderlinedText {
  readonly x: number;
  readonly baseline: number;
  readonly width: number;
  /** The size of the text's font. */
  readonly size: number;
}

export interface UnderlinePen {
  readonly brush: Brush;
  /** A name of the file format, such as "dbl" or "wavyHeavy". */
  readonly style?: string | undefined;
  readonly devicePixelRatio?: number | undefined;
  readonly lineWidth?: number | undefined;
  readonly metrics?: DecorationMetrics | undefined;
}

export function paintTextDecoration(
  context: Context2d,
  { x, baseline, width, size }: UnderlinedText,
  { brush, style = "sng", devicePixelRatio = 1, lineWidth, metrics }: UnderlinePen,
): void {
  const plain = metrics?.thicknessPx ?? Math.max(1, size * decorationThicknessRatio);
  const base = lineWidth === undefined ? plain : Math.max(0, lineWidth);
  const isHeavy = /heavy$/i.test(style);
  const factor = isHeavy ? heavyFactor[metrics ? "withMetrics" : "without"] : 1;
  const thickness = base * factor;
  // A context would ignore such a width and draw with the one that it had.
  if (thickness === 0) return;
  const y = metrics
    ? baseline + metrics.topPx + base / 2 - (isHeavy ? thickness / 2 : 0)
    : baseline + Math.max(2, thickness);
  context.strokeStyle = brush;
  context.lineWidth = thickness;
  context.setLineDash([]);
  if (style.startsWith("wavy")) {
    strokeWave(context, x, y, width, thickness);
    if (style === "wavyDbl")
      strokeWave(context, x, y + thickness * WAVE_DISTANCE, width, thickness);
    return;
  }
  const half = (thickness * DOUBLE_GAP) / 2;
  context.setLineDash(
    customDashPattern(underlineDashes.get(style.replace("Heavy", "")) ?? [], thickness),
  );
  context.beginPath();
  for (const line of style === "dbl" ? [y - half, y + half] : [y]) {
    const crisp = line + alignLineToPixels(line, thickness, devicePixelRatio);
    context.moveTo(x, crisp);
    context.lineTo(x + width, crisp);
  }
  context.stroke();
  context.setLineDash([]);
}

function strokeWave(
  context: Context2d,
  x: number,
  y: number,
  width: number,
  thickness: number,
): void {
  const step = Math.max(1, thickness / 2);
  context.beginPath();
  context.moveTo(x, y);
  for (let along = 0; along <= width; along += step) {
    const phase = (2 * Math.PI * along) / (thickness * WAVE_LENGTH);
    context.lineTo(x + along, y + thickness * Math.sin(phase));
  }
  context.stroke();
}

/** How far a level or upright line has to move to cover whole device pixels. */
export function alignLineToPixels(
  position: number,
  lineWidth: number,
  devicePixelRatio: number,
): number {
  const half = Math.max(1, Math.round(lineWidth * devicePixelRatio)) / 2;
  const edge = Math.round(position * devicePixelRatio - half);
  return (edge + half) / devicePixelRatio - position;
}
