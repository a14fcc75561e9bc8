// Curves fitted through the points of a series, with their equations if asked for.

import {
  formatGeneralNumber,
  formatNumberText,
} from "../../../excel-number-format/format-number.ts";
import { isGeneralCode } from "../../../excel-number-format/general-section.ts";
import type { TrendLine } from "../../series-model.ts";
import { axisTextColor } from "../axes/value-axis.ts";
import { statedFont } from "../chart-fonts.ts";
import { findLabelRoom } from "../labels/label-room.ts";
import { isLogarithmic } from "../scales/resolve-scale.ts";
import type { Curve } from "../statistics/regression.ts";
import { applyChartLine } from "../styles/line-style.ts";
import { LINE_HEIGHT_RATIO } from "../texts/rich-lines.ts";
import { clipToPlot, type PlotSpace } from "./plot-space.ts";
import type { PlottedSeries } from "./stacking.ts";
import { type Sample, trendPath } from "./trend-paths.ts";

/**
 * Each curve is computed in the units of the axes by `trendPath` and turned into places on the
 * canvas point by point, so it bends rightly on a logarithmic axis too.
 */
export function paintTrendLines(
  space: PlotSpace,
  series: PlottedSeries,
  xOf = space.categories.xOf,
): void {
  const { context, chart, scale, plot } = space;
  const logBase = (series.isSecondary ? chart.secondaryValAxis : chart.valAxis)?.logBase;
  // A logarithmic axis has no place for zero and below, so such points are dropped. The base is
  // that of the axis on which the series is measured.
  const hasPlace = ([, y]: Sample) => y > 0 || !isLogarithmic(logBase);
  for (const trendLine of series.series.trendLines ?? []) {
    const whole = trendPath(series, trendLine, xOf, space.categories.curvePlaces);
    const path = whole.path.filter(hasPlace);
    // A failed fit gives an empty path, and then neither line nor equation is painted.
    if (path.length < 2) continue;
    context.save();
    const automatic = { color: series.color, width: 1.5 * scale };
    if (applyChartLine(context, trendLine.line ?? { dash: "sysDot" }, scale, automatic, plot)) {
      clipToPlot(space, context.lineWidth);
      context.lineJoin = "round";
      context.beginPath();
      // After `beginPath` the first `lineTo` merely sets the starting point, so no `moveTo` is
      // needed.
      for (const [x, y] of path) {
        const point = space.pointAt(x, y);
        context.lineTo(point.x, point.y);
      }
      context.stroke();
    }
    // This lifts the clipping to the plot before the equation is written, which may reach beyond
    // it.
    context.restore();
    // Moving averages have no curve and so no equation. A curve whose line isn't drawn still gets
    // one.
    if (whole.curve) paintEquation(space, whole.curve, trendLine, path);
  }
}

/** The equation stands above the end of the curve, or below it where the plot ends too soon. */
function paintEquation(
  { context, chart, rect, plot, scale, pointAt, labelBoxes }: PlotSpace,
  curve: Curve,
  { displayEquation, displayRSquared, type, formatCode }: TrendLine,
  path: readonly Sample[],
): void {
  const { regionalFormat } = chart;
  // Without a number format of its own a value keeps four significant digits: 0.123456 becomes
  // 0.1235.
  const number = (value: number) =>
    isGeneralCode(formatCode)
      ? formatGeneralNumber(Number(value.toPrecision(4)), regionalFormat)
      : formatNumberText(value, formatCode, false, regionalFormat);
  // Lines that aren't asked for come out as false or undefined, and the filter leaves only text.
  const lines = [
    displayEquation && `y = ${equationOf(curve, type, number, path)}`,
    displayRSquared && `R² = ${number(Number(curve.rSquared.toFixed(6)))}`,
  ].filter((line) => typeof line === "string");
  if (lines.length === 0) return;
  const size = 9 * scale;
  const gap = 6 * scale;
  context.save();
  context.font = statedFont(chart, size);
  const width = Math.max(...lines.map((line) => context.measureText(line).width));
  const height = lines.length * size * LINE_HEIGHT_RATIO;
  const points = path.map(([x, y]) => pointAt(x, y));
  // A curve may end too near the plot's left edge to have the equation before its end.
  const wantedRight = Math.max(Math.min(points.at(-1)!.x, plot.x + plot.w), plot.x + width);
  const right = Math.min(wantedRight, rect.x + rect.w - gap);
  // Just the stretch of the curve that runs under the text matters for its height, along with what
  // lies to the right of it.
  const beside = points.filter(({ x }) => x >= right - width - gap).map(({ y }) => y);
  const above = Math.min(...beside) - gap - height;
  // Since y grows downwards, `above` is the top of the text. With points from 40 to 60, a gap of
  // 6, a height of 24 and a plot that starts at 20 it would be 10, so the text goes to 66 instead.
  const wanted = above >= plot.y ? above : Math.max(...beside) + gap;
  const box = { x: right - width, y: wanted, w: width, h: height };
  // Only the height of the room found is used; the right edge stays as computed.
  const { y: top } = findLabelRoom(box, labelBoxes, plot);
  context.fillStyle = `#${axisTextColor}`;
  context.textAlign = "right";
  context.textBaseline = "top";
  for (const [index, line] of lines.entries()) {
    context.fillText(line, right, top + index * size * LINE_HEIGHT_RATIO);
  }
  context.restore();
}

/**
 * Coefficients stand in order of rising power but are written from the highest down: -4, 1 and 2
 * become "2x² + x − 4".
 */
function equationOf(
  { coefficients }: Curve,
  type: TrendLine["type"],
  number: (value: number) => string,
  path: readonly Sample[],
): string {
  const [constant = 0, slope = 0] = coefficients;
  // These two types are fitted over the logarithm of x, so the reach of x is measured in it too.
  const isBent = type === "log" || type === "power";
  const farthest = Math.max(...path.map(([x]) => Math.abs(isBent ? Math.log(x) : x)));
  const isExponent = type === "exp" || type === "power";
  // In an exponent the slope is weighed against 1, as the size of the values says nothing about it
  // there.
  const highest = isExponent ? 1 : Math.max(...path.map(([, y]) => Math.abs(y)));
  // Fitting leaves tiny factors where there should be none; they don't move the curve.
  const isFelt = (factor: number, power: number) =>
    Math.abs(factor) * farthest ** power > highest * 1e-9;
  if (isExponent) {
    const exponent = number(isFelt(slope, 1) ? slope : 0);
    // The constant was fitted as a logarithm, hence `Math.exp`: coefficients 0 and 0.5 give
    // "1e^(0.5x)" or "1x^0.5".
    return `${number(Math.exp(constant))}${type === "exp" ? `e^(${exponent}x)` : `x^${exponent}`}`;
  }
  const variable = isBent ? "ln(x)" : "x";
  return coefficients
    .map((factor, power) => ({ factor, power }))
    .filter(({ factor, power }) => isFelt(factor, power))
    .reverse()
    .map(({ factor, power }, at) => {
      const sign = factor < 0 ? (at === 0 ? "−" : " − ") : at === 0 ? "" : " + ";
      const size = number(Math.abs(factor));
      // A factor of 1 is left out before a variable but kept as the constant. The rounded text is
      // compared, so 0.99999 may count as 1 as well.
      return sign + (size === "1" && power > 0 ? "" : size) + powerOf(variable, power);
    })
    .join("");
}

/**
 * The position of each character is its digit, which lets a power serve as the index.
 */
const raisedDigits = "⁰¹²³⁴⁵⁶⁷⁸⁹";

function powerOf(variable: string, power: number): string {
  if (power < 2) return power === 0 ? "" : variable;
  return variable + (raisedDigits[power] ?? `^${power}`);
}
