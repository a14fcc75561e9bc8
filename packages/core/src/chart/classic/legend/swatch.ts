// The small sign that stands for a series or a point in the legend, in a data table
// and in labels that show their key.

import { type Context2d, strokeLine } from "../../../canvas/context-2d.ts";
import type { Fill } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartLine } from "../../look-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { type Marker, paintMarker, resolveMarker } from "../cartesian/markers.ts";
import { fillArea, fillOrColor, traceRect } from "../styles/area-fill.ts";
import { applyChartLine, resolveLineStyle } from "../styles/line-style.ts";
import { pointFill } from "../styles/series-colors.ts";

/**
 * LegendEntry extends this, so the painter of the legend hands its entries straight to
 * paintSwatch.
 */
export interface Swatch {
  /** "area" is a filled square; a "line" has its marker in the middle. */
  readonly swatchStyle: "area" | "line" | "marker";
  /**
   * For a line this is its colour as a solid fill, which paintSwatch uses as the fallback colour
   * of the stroke.
   */
  readonly fillPaint: Fill;
  /** The border of an area, or the line itself. */
  readonly outline?: ChartLine | undefined;
  readonly marker?: Marker | undefined;
}

export function pointSwatch(series: ChartSeries, index: number, automaticColor: string): Swatch {
  const fillPaint = pointFill(series, index, automaticColor);
  return { swatchStyle: "area", fillPaint, outline: areaOutline(series) };
}

/**
 * Bubbles are settled first, with a circle of fixed size. Scatter series, unfilled radars and flat
 * line series get a line; whatever remains gets a square.
 */
export function seriesSwatch(chart: ChartModel, series: ChartSeries, color: string): Swatch {
  const fillPaint = fillOrColor(series.fill, color);
  if (chart.chartType === "bubble") {
    const marker: Marker = { symbol: "circle", size: 7, fill: fillPaint };
    return { swatchStyle: "marker", fillPaint, marker };
  }
  const isScatter = chart.chartType === "scatter" || series.seriesType === "scatter";
  const isRadarLine = chart.chartType === "radar" && chart.radarStyle !== "filled";
  // A line series in a 3D chart gets a filled square instead.
  const isLine = series.seriesType === "line" && !chart.view3D;
  if (!isScatter && !isRadarLine && !isLine) {
    return { swatchStyle: "area", fillPaint, outline: areaOutline(series) };
  }
  // Reached by radars whose style is neither "filled" nor "marker": their swatch is a bare line.
  const isPlain = isRadarLine && chart.radarStyle !== "marker";
  const role = chart.chartexDataPointLineStyle;
  const { widthEmu, dash, customDash, cap } = resolveLineStyle(role, series, 0, color);
  // A hidden line leaves its marker alone in a narrower swatch. The outline is still handed over,
  // but paintSwatch does not stroke it for this style.
  return {
    swatchStyle: series.lineHidden ? "marker" : "line",
    fillPaint: { fillType: "solid", color },
    outline: { color: series.lineColor ?? color, widthEmu, dash, customDash, cap },
    marker: isPlain ? undefined : resolveMarker(series, undefined, color),
  };
}

/**
 * Without a line colour of its own, or with its line hidden, a series has no outline here, and
 * paintSwatch leaves the square without a border.
 */
function areaOutline({ lineColor, lineHidden, lineWidthEmu }: ChartSeries): ChartLine | undefined {
  return lineColor && !lineHidden ? { color: lineColor, widthEmu: lineWidthEmu } : undefined;
}

export function swatchWidth({ swatchStyle }: Swatch, fontSize: number): number {
  return fontSize * { area: 0.65, marker: 0.8, line: 2.4 }[swatchStyle];
}

/** Paints the swatch from `x` on, centred on the height `middle`. */
export function paintSwatch(
  context: Context2d,
  { swatchStyle, fillPaint, outline, marker }: Swatch,
  x: number,
  middle: number,
  width: number,
  scale: number,
): void {
  // A square even for a line, whose stroke runs along its middle.
  const box = { x, y: middle - width / 2, w: width, h: width };
  const color = fillPaint.fillType === "solid" ? fillPaint.color : "555555";
  context.save();
  if (swatchStyle === "area") {
    fillArea({ context, scale, rotation: 0 }, fillPaint, box, () => traceRect(context, box));
    // The stroke depends on the result of applyChartLine, which also has to come before the width
    // is limited below.
    if (outline && applyChartLine(context, outline, scale, { color, width: scale }, box)) {
      // The border of a large shape would hide a small square.
      context.lineWidth = Math.min(context.lineWidth, width / 6);
      context.strokeRect(box.x, box.y, box.w, box.h);
    }
  } else if (swatchStyle === "line") {
    if (applyChartLine(context, outline, scale, { color, width: 2 * scale }, box)) {
      strokeLine(context, x, middle, x + width, middle);
    }
  }
  // Comes last so that the marker lies over the line.
  if (marker) paintMarker(context, marker, x + width / 2, middle, scale);
  context.restore();
}
