// Bars, with the lines that join the layers of a stack from one category to the next.

import { paintPictureStack } from "../bars/picture-stack.ts";
import { paintMeanLines, paintSpread } from "../bars/spread-box.ts";
import type { BarBody } from "../bars/visible-bodies.ts";
import { traceRect } from "../styles/area-fill.ts";
import { paintPoint } from "../styles/data-point.ts";
import { applyChartLine } from "../styles/line-style.ts";
import { paletteColor, variesByPoint } from "../styles/series-colors.ts";
import type { PlotSpace } from "./plot-space.ts";
import type { PlottedSeries } from "./stacking.ts";

/** In pixels. Hundreds of bars side by side would be pale if they were any thinner. */
const THINNEST = 1;

/** The bodies of each series. */
export function paintBarGroup(
  space: PlotSpace,
  group: readonly PlottedSeries[],
  all: readonly (readonly BarBody[])[],
): void {
  // Dropping flat bars can leave gaps, so neighbours in these lists need not be neighbouring
  // categories.
  const bodies = all.map((own) => own.filter(({ isFlat }) => !isFlat));
  // Lines come before the bars, which cover them where they meet; the mean lines come last and lie
  // on top.
  paintSeriesLines(space, group, bodies);
  paintConnectors(space, bodies);
  const isVaried = variesByPoint(space.chart);
  for (const body of bodies.flat()) {
    // Both return false when the bar is not theirs, and only then is it painted as a plain one. A
    // bar with a spread never gets as far as the picture.
    if (paintSpread(space, body) || paintPictureStack(space, body)) continue;
    const { bar, look, index } = body;
    // Only the thickness is raised. The length stands for the value and stays as it is.
    const box = bar.isHorizontal
      ? { ...body.box, h: Math.max(body.box.h, THINNEST) }
      : { ...body.box, w: Math.max(body.box.w, THINNEST) };
    const color = isVaried ? paletteColor(index) : bar.color;
    const trace = () => traceRect(space.context, box);
    paintPoint(space, look, index, color, box, trace);
  }
  paintMeanLines(space, bodies);
}

/** Joins the end of each step of a waterfall with the start of the next. */
function paintConnectors(
  { context, chart, scale }: PlotSpace,
  bodies: readonly (readonly BarBody[])[],
): void {
  if (!chart.chartexWaterfall || chart.chartexWaterfall.hidesConnectors) return;
  // Steps may be spread over several series, so they are put in the order of their categories.
  // `flat` has made a new array, so sorting leaves `bodies` alone.
  const steps = bodies.flat().sort((one, other) => one.index - other.index);
  context.save();
  context.strokeStyle = "#808080";
  context.lineWidth = 0.75 * scale;
  context.beginPath();
  for (const [at, { box, isBackward }] of steps.entries()) {
    const next = steps[at + 1];
    if (!next) break;
    // A falling step ends at its lower edge: with y 40 and a height of 60 the connector runs at
    // 100, while a rising one would have it at 40.
    const end = isBackward ? box.y + box.h : box.y;
    context.moveTo(box.x + box.w, end);
    context.lineTo(next.box.x, end);
  }
  context.stroke();
  context.restore();
}

function paintSeriesLines(
  { context, chart, scale }: PlotSpace,
  group: readonly PlottedSeries[],
  bodies: readonly (readonly BarBody[])[],
): void {
  const groupIndex = group[0]?.series.barGroupIndex;
  // A decoration that names no group fits whichever group is asked for, and the first match wins.
  const line = chart.barGroupDecorations?.find(
    (decoration) => (decoration.barGroupIndex ?? groupIndex) === groupIndex,
  )?.seriesLines;
  if (!line || group[0]?.grouping === "clustered") return;
  context.save();
  if (applyChartLine(context, line, scale, { color: "808080", width: 0.75 * scale })) {
    context.beginPath();
    for (const series of bodies) {
      for (const [at, { box, index, bar, isBackward }] of series.entries()) {
        const next = series[at + 1];
        // Joins only direct neighbours that point the same way: after index 0 a bar at index 2 is
        // left unjoined. This also ends the row, as the last bar has no `next`.
        if (next?.index !== index + 1 || next.isBackward !== isBackward) continue;
        // On a reversed axis the next bar comes earlier on the canvas. Swapping them keeps the
        // line in the gap between the bars instead of running across both.
        const isInOrder = bar.isHorizontal ? box.y < next.box.y : box.x < next.box.x;
        const [one, other] = isInOrder ? [box, next.box] : [next.box, box];
        if (bar.isHorizontal) {
          const end = ({ x, w }: typeof box) => (isBackward ? x : x + w);
          context.moveTo(end(one), one.y + one.h);
          context.lineTo(end(other), other.y);
        } else {
          const end = ({ y, h }: typeof box) => (isBackward ? y + h : y);
          context.moveTo(one.x + one.w, end(one));
          context.lineTo(other.x, end(other));
        }
      }
    }
    context.stroke();
  }
  context.restore();
}
