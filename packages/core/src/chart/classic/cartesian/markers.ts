// The symbols that stand on the points of lines, scatter and radar charts and in
// front of their names in the legend.

import type { Context2d } from "../../../canvas/context-2d.ts";
import type { Fill } from "../../../drawingml/drawing-records.ts";
import { squareAround } from "../../../drawingml/rect-bounds.ts";
import type { ChartLine } from "../../look-model.ts";
import type { ChartSeries, MarkerSymbol, PointOverride } from "../../series-model.ts";
import { fillArea, fillOrColor } from "../styles/area-fill.ts";
import { applyChartLine } from "../styles/line-style.ts";

export interface Marker {
  readonly symbol: Exclude<MarkerSymbol, "none">;
  /** Points, from side to side. */
  readonly size: number;
  readonly fill: Fill;
  /** Absent: no outline, or for symbols made of lines and for thin ones the automatic one. */
  readonly line?: ChartLine | undefined;
}

const AUTOMATIC_SIZE = 5;

/** Nothing where the point has no marker. */
export function resolveMarker(
  series: ChartSeries,
  override: PointOverride | undefined,
  color: string,
): Marker | undefined {
  const symbol = override?.markerSymbol ?? series.markerSymbol ?? "circle";
  const isHidden = series.showMarker === false && !override?.markerSymbol;
  if (symbol === "none" || isHidden) return undefined;
  return {
    symbol,
    size: override?.markerSize ?? series.markerSize ?? AUTOMATIC_SIZE,
    fill: fillOrColor(override?.markerFill ?? series.markerFill, color),
    line: override?.markerLine ?? series.markerLine,
  };
}

export function paintMarker(
  context: Context2d,
  { symbol, size, fill, line }: Marker,
  x: number,
  y: number,
  scale: number,
): void {
  const isThin = thinSymbols.has(symbol);
  const half = (Math.max(size, isThin ? LEAST_THIN_SIZE : 0) * scale) / 2;
  const box = squareAround({ x, y }, half);
  const trace = () => traceSymbol(context, symbol, x, y, half);
  const isCross = crosses.has(symbol);
  if (!isCross) fillArea({ context, scale, rotation: 0 }, fill, box, trace);
  if (!isCross && !line && !isThin) return;
  const color = fill.fillType === "solid" ? fill.color : "404040";
  context.save();
  if (applyChartLine(context, line, scale, { color, width: scale }, box)) {
    trace();
    context.stroke();
  }
  context.restore();
}

/** Corners as x, y, x, y … in half sizes around the middle. The circle alone has none. */
const polygons: ReadonlyMap<MarkerSymbol, readonly number[]> = new Map([
  ["diamond", [0, -1, 1, 0, 0, 1, -1, 0]],
  ["triangle", [0, -1, 1, 1, -1, 1]],
  ["square", [-1, -1, 1, -1, 1, 1, -1, 1]],
  ["picture", [-1, -1, 1, -1, 1, 1, -1, 1]],
  ["dash", [-1, -0.25, 1, -0.25, 1, 0.25, -1, 0.25]],
  ["dot", [0, -0.25, 1, -0.25, 1, 0.25, 0, 0.25]],
]);

/** Small ones without an outline could hardly be seen, though they mark prices. */
const thinSymbols: ReadonlySet<MarkerSymbol> = new Set(["dash", "dot"]);
const LEAST_THIN_SIZE = 7;

/** The ends of strokes that run through the middle. */
const crosses: ReadonlyMap<MarkerSymbol, readonly number[]> = new Map([
  ["plus", [0, 1, 1, 0]],
  ["x", [1, 1, 1, -1]],
  ["star", [0, 1, 1, 1, 1, -1]],
]);

function traceSymbol(
  context: Context2d,
  symbol: Marker["symbol"],
  x: number,
  y: number,
  half: number,
): void {
  context.beginPath();
  const [cross, polygon] = [crosses.get(symbol), polygons.get(symbol)];
  const points = cross ?? polygon ?? [];
  for (let at = 0; at < points.length; at += 2) {
    const [dx, dy] = [points[at]! * half, points[at + 1]! * half];
    if (cross) context.moveTo(x - dx, y - dy);
    context.lineTo(x + dx, y + dy);
  }
  if (!cross && !polygon) context.arc(x, y, half, 0, 2 * Math.PI);
  if (!cross) context.closePath();
}
