// A radar has a spoke for each category and a value axis on the first of them. Values
// grow from the middle to the rim; a series is a line around, or the area in it.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import { squareAround } from "../../../drawingml/rect-bounds.ts";
import { formatNumberText } from "../../../excel-number-format/format-number.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { paintMarker, resolveMarker } from "../cartesian/markers.ts";
import { categoryText } from "../category-text.ts";
import { statedFont } from "../chart-fonts.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { fontSizeToUnits } from "../chart-units.ts";
import { measureLabel } from "../labels/label-block.ts";
import { drawDataLabel } from "../labels/label-painter.ts";
import { placeAtRim, radiusForLabel } from "../labels/outside-labels.ts";
import { resolvePointLabel } from "../labels/point-label.ts";
import { pointOverride } from "../point-overrides.ts";
import { type ValueScale, valueAxisScale } from "../scales/value-scale.ts";
import { fillArea, fillOrColor } from "../styles/area-fill.ts";
import { applyChartLine, resolveLineStyle } from "../styles/line-style.ts";
import { seriesColor } from "../styles/series-colors.ts";
import { wrapLabel, writeLines } from "../texts/label-lines.ts";
import { discRadius } from "./pie.ts";
import { paintRadialChart } from "./radial-chart.ts";
import { chartAngle } from "./slices.ts";

/**
 * The frame that gridlines, series and words all measure from. It is built once, when the radius
 * is known, and `pointAt` turns a spoke and a fraction of the scale into a place on it.
 */
interface Web {
  readonly cx: number;
  readonly cy: number;
  readonly radius: number;
  readonly spokes: number;
  readonly scale: ValueScale;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

const AUTOMATIC_SIZE_HPT = 900;
/** Names take at most this share of the plot's width. */
const WIDEST_NAME = 0.3;
/**
 * Handed to `applyChartLine` without a hash, as series colours are. `textColor` goes straight to
 * `fillStyle`, and a canvas ignores a hex colour that lacks its hash.
 */
const gridColor = "D9D9D9";
const textColor = "#555555";

/**
 * Names are measured first because they limit the radius, and the radius goes into the value
 * scale. What is painted later lies on top: web, series, axis values, category names, data labels.
 */
export function paintRadarChart(painting: ChartPainting): void {
  const { context, chart, scale } = painting;
  paintRadialChart(painting, (plot) => {
    // The longest list wins: five categories and a series of seven values make seven spokes. With
    // none the painter stops, since `spokeAngle` divides by this count.
    const spokes = Math.max(
      chart.categories.length,
      ...chart.series.map((own) => own.values.length),
    );
    if (spokes === 0) return;
    const labels = measureCategories(painting, spokes, plot.rect.w * WIDEST_NAME);
    const largest = discRadius(plot);
    // The name that needs most room sets the radius for all, except in a plot of stated size.
    // Without names the disc keeps its largest radius.
    const radius = plot.isManual
      ? largest
      : Math.min(largest, ...labels.map((label) => radiusForLabel(label, plot.rect, largest)));
    const values = chart.series.flatMap((series) => series.values.map((value) => value ?? 0));
    // Zero is in the range whatever the values: 3 and 8 give 0 to 8, -4 and -2 give -4 to 0. When
    // all are zero or blank both ends are 0, and the upper one becomes 1 so that the scale has a
    // length.
    const [low, high] = [Math.min(0, ...values), Math.max(0, ...values)];
    const web: Web = {
      cx: plot.rect.x + plot.rect.w / 2,
      cy: plot.rect.y + plot.rect.h / 2,
      radius,
      spokes,
      scale: valueAxisScale(chart.valAxis ?? {}, low, low === high ? 1 : high, radius / scale),
    };
    paintWeb(painting, web);
    for (const [index, series] of chart.series.entries()) {
      paintSeries(painting, series, seriesColor(series, index), web);
    }
    if (!chart.valAxis?.hidden) paintValues(painting, web);
    for (const label of labels) {
      const { x, y, w, h } = placeAtRim(label, web);
      context.font = label.font;
      context.fillStyle = label.color;
      context.textAlign = "center";
      context.textBaseline = "middle";
      const first = y + h / 2 - ((label.lines.length - 1) / 2) * label.lineHeight;
      writeLines(context, label.lines, x + w / 2, first, label.lineHeight);
    }
    for (const series of chart.series) paintLabels(painting, series, web);
  });
}

/**
 * Spoke 0 points up and the others follow clockwise: of four, spoke 1 is at 90 degrees, which
 * `chartAngle` turns into the canvas's 0, to the right.
 */
function spokeAngle(index: number, spokes: number): number {
  return chartAngle((index * 360) / spokes);
}

/**
 * A fraction of 0 is the middle and 1 the rim. Negative ones are held at the middle, or they would
 * come out on the opposite side; one above 1 is not held back.
 */
function pointAt({ cx, cy, radius, spokes }: Web, index: number, fraction: number): Point {
  const angle = spokeAngle(index, spokes);
  const distance = Math.max(0, fraction) * radius;
  return { x: cx + distance * Math.cos(angle), y: cy + distance * Math.sin(angle) };
}

function measureCategories(
  { context, chart, scale }: ChartPainting,
  spokes: number,
  maxWidth: number,
) {
  const { catAxis: axis = {} } = chart;
  if (axis.hidden || axis.tickLabelPos === "none") return [];
  const size = fontSizeToUnits(axis.fontSizeHpt ?? AUTOMATIC_SIZE_HPT, scale);
  const font = statedFont(chart, size, axis);
  const color = axis.fontColor ? colorToCss(axis.fontColor) : textColor;
  // `measureText` goes by the context's current font, so this must come before the lines are
  // measured.
  context.font = font;
  return Array.from({ length: spokes }, (_, index) => {
    const lines = wrapLabel(context, categoryText(chart, chart.series[0], index), maxWidth);
    const width = Math.max(...lines.map((line) => context.measureText(line).width));
    // At a size of 10 two lines stand 12 apart, and their block is 2 * 12 + 5 = 29 high.
    const lineHeight = size * 1.2;
    // Higher than the text, which leaves the values on the first spoke their place.
    const height = lines.length * lineHeight + size / 2;
    return { lines, lineHeight, font, color, width, height, angle: spokeAngle(index, spokes) };
  });
}

/** Gridlines run from spoke to spoke. */
function paintWeb({ context, chart, scale }: ChartPainting, web: Web): void {
  const { cx, cy, radius, spokes } = web;
  const box = squareAround({ x: cx, y: cy }, radius);
  const automatic = { color: gridColor, width: 0.75 * scale };
  context.save();
  const { valAxis: axis = {}, catAxis = {} } = chart;
  const { majorGridlineStyle: gridline, lineColor: color, lineWidthEmu: widthEmu } = axis;
  if (axis.majorGridlines && applyChartLine(context, gridline, scale, automatic, box)) {
    for (const value of web.scale.majorLines) {
      const fraction = web.scale.frac(value);
      context.beginPath();
      // The first `lineTo` of an empty path only sets its start, so no `moveTo` is needed;
      // `closePath` joins the last spoke to the first.
      for (let index = 0; index < spokes; index++) {
        const { x, y } = pointAt(web, index, fraction);
        context.lineTo(x, y);
      }
      context.closePath();
      context.stroke();
    }
  }
  // The spokes take the value axis's own line if it has a colour and is not hidden. Otherwise they
  // are the category axis's major gridlines, and without those there are none.
  const hasLine = color && !axis.lineHidden;
  const line = hasLine ? { color, widthEmu } : catAxis.majorGridlineStyle;
  if ((hasLine || catAxis.majorGridlines) && applyChartLine(context, line, scale, automatic, box)) {
    context.beginPath();
    for (let index = 0; index < spokes; index++) {
      const { x, y } = pointAt(web, index, 1);
      context.moveTo(cx, cy);
      context.lineTo(x, y);
    }
    context.stroke();
  }
  context.restore();
}

function paintValues({ context, chart, scale }: ChartPainting, web: Web): void {
  const { valAxis: axis = {}, date1904, regionalFormat } = chart;
  if (axis.tickLabelPos === "none") return;
  const size = fontSizeToUnits(axis.fontSizeHpt ?? AUTOMATIC_SIZE_HPT, scale);
  context.font = statedFont(chart, size, axis);
  context.fillStyle = axis.fontColor ? colorToCss(axis.fontColor) : textColor;
  context.textAlign = "right";
  context.textBaseline = "middle";
  for (const value of web.scale.majorLines) {
    const { x, y } = pointAt(web, 0, web.scale.frac(value));
    // Only the text is divided: with display units of 1000 the line at 5000 reads 5 but keeps its
    // place.
    const shown = value / (axis.displayUnits ?? 1);
    const text = formatNumberText(shown, axis.formatCode, date1904, regionalFormat);
    context.fillText(text, x - size / 2, y);
  }
}

/** Where the series meets each spoke. Blanks are missing, or lie where zero does. */
function seriesPoints({ dispBlanksAs }: ChartModel, series: ChartSeries, web: Web) {
  return Array.from({ length: web.spokes }, (_, index) => {
    // Also covers a series that ends before the last spoke. Missing points stay in the list as
    // undefined, so that an index still names its spoke.
    const value = series.values[index] ?? (dispBlanksAs === "zero" ? 0 : undefined);
    return value === undefined ? undefined : pointAt(web, index, web.scale.frac(value));
  });
}

function paintSeries(painting: ChartPainting, series: ChartSeries, color: string, web: Web): void {
  const { context, chart, scale } = painting;
  const { cx, cy, radius } = web;
  const points = seriesPoints(chart, series, web);
  const box = squareAround({ x: cx, y: cy }, radius);
  const isFilled = chart.radarStyle === "filled";
  // An area joins the points beside a blank whatever the setting; a line does so only under
  // `span`. Once blanks are filtered out, `traceAround` sees no gap and closes the shape.
  const spans = isFilled || chart.dispBlanksAs === "span";
  const trace = () => {
    context.beginPath();
    traceAround(context, spans ? points.filter((point) => point !== undefined) : points);
  };
  if (isFilled) fillArea(painting, fillOrColor(series.fill, color), box, trace);
  const hasLine = !series.lineHidden && (!isFilled || series.lineColor !== undefined);
  context.save();
  const role = chart.chartexDataPointLineStyle;
  const { widthEmu, dash, customDash, cap } = resolveLineStyle(role, series, 0, color);
  const line = { color: series.lineColor ?? color, widthEmu, dash, customDash, cap };
  if (hasLine && applyChartLine(context, line, scale, { color, width: 2 * scale }, box)) {
    context.lineJoin = "round";
    trace();
    context.stroke();
  }
  context.restore();
  if (chart.radarStyle !== "marker") return;
  for (const [index, point] of points.entries()) {
    const override = pointOverride(series.dataPointOverrides, index);
    const marker = resolveMarker(series, override, color);
    if (point && marker) paintMarker(context, marker, point.x, point.y, scale);
  }
}

/** A closed line that is open where points are missing. */
function traceAround(context: Context2d, points: readonly (Point | undefined)[]): void {
  // Each point draws the stretch to its successor, the last one back to the first. With A, a
  // blank, C and D, A draws nothing, C starts a piece and runs to D, and D runs on to A. A point
  // between two blanks leaves no line.
  for (const [index, point] of points.entries()) {
    const next = points[(index + 1) % points.length];
    if (!point || !next) continue;
    if (index === 0 || !points[index - 1]) context.moveTo(point.x, point.y);
    // Closing gives the first point a proper join instead of two line ends, but is right only if
    // the path is one piece.
    if (index === points.length - 1 && points.every(Boolean)) context.closePath();
    else context.lineTo(next.x, next.y);
  }
}

function paintLabels(painting: ChartPainting, series: ChartSeries, web: Web): void {
  const { chart, rect, scale } = painting;
  const defaults = { visible: false };
  const style = { fontSize: fontSizeToUnits(AUTOMATIC_SIZE_HPT, scale), color: textColor };
  for (const [index, point] of seriesPoints(chart, series, web).entries()) {
    const value = series.values[index];
    // A blank that is drawn at zero has a point, yet gets no label.
    if (!point || value === null || value === undefined) continue;
    const category = categoryText(chart, series, index);
    const label = resolvePointLabel(chart, series, index, category, value, defaults);
    if (!label) continue;
    const block = measureLabel(painting, label, style, rect.w / 3);
    const anchor = { ...point, position: label.position ?? "t", bounds: rect, chart: rect };
    drawDataLabel(painting, block, anchor);
  }
}
