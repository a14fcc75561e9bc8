// A pie whose small points stand together in one slice, and are shown again beside it
// in a second pie or a column.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import { englishWords } from "../../../painted-words.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { measureLabel } from "../labels/label-block.ts";
import { drawDataLabel } from "../labels/label-painter.ts";
import {
  measurePieLabels,
  paintPieDataLabels,
  resolveSliceLabel,
  sliceLabelStyle,
} from "../labels/pie-labels.ts";
import { traceRect } from "../styles/area-fill.ts";
import { paintTouchingPoints } from "../styles/data-point.ts";
import { applyChartLine } from "../styles/line-style.ts";
import { discRadius } from "./pie.ts";
import { paintRadialChart } from "./radial-chart.ts";
import {
  chartAngle,
  layoutSlices,
  paintSlices,
  type Ring,
  sliceColor,
  sliceValues,
  sumOf,
} from "./slices.ts";

const AUTOMATIC_SECOND_SIZE = 75;
const AUTOMATIC_GAP = 100;

/**
 * Splits the values into large and small ones, lays out both plots side by side, and paints the
 * first pie, the joining lines and the second plot in that order. The labels of the first pie are
 * measured early but painted last.
 */
export function paintOfPieChart(painting: ChartPainting): void {
  const { chart, rect } = painting;
  paintRadialChart(painting, (plot) => {
    // Only the first series is shown.
    const [authored] = chart.series;
    if (!authored) return;
    const values = sliceValues(authored);
    const whole = sumOf(values);
    const isSmall = smallPoints(chart, values, whole);
    // Both lists keep their full length, with zeros for the points of the other plot, so that an
    // index means the same point everywhere. Values of 50, 30, 15 and 5 split by default into 50,
    // 30, 0, 0 and 0, 0, 15, 5, with 20 together.
    const small = values.map((value, index) => (isSmall(index) ? value : 0));
    const large = values.map((value, index) => (isSmall(index) ? 0 : value));
    const together = sumOf(small);
    // A copy, because the name of the shared slice is written into it next and the chart must stay
    // as it is.
    const categories = [...(authored.categories ?? chart.categories)];
    // One past the last point, where the sum is also appended to the values of the series.
    categories[values.length] = (chart.words ?? englishWords).otherSlices;
    const series = { ...authored, categories, values: [...authored.values, together] };

    const isColumn = chart.ofPie?.ofPieType === "bar";
    const { secondPieSize = AUTOMATIC_SECOND_SIZE, gapWidth = AUTOMATIC_GAP } = chart.ofPie ?? {};
    const size = secondPieSize / 100;
    // The gap is a percentage of the second plot's radius, not of the first one's.
    const gap = (size * gapWidth) / 100;
    // Measured in radii of the first pie. With the automatic sizes that is 2 + 0.75 + 1.5 = 4.25
    // for two pies, and 3.5 with a column, which is as wide as one radius of the second plot.
    const widthInRadii = 2 + gap + size * (isColumn ? 1 : 2);
    // Whichever runs out first decides, height or width: a plot 425 wide allows two pies a radius
    // of 100 at most.
    const radius = Math.min(discRadius(plot), plot.rect.w / widthInRadii);
    // Centres both plots together, with half of the width left over on each side.
    const left = plot.rect.x + (plot.rect.w - widthInRadii * radius) / 2;
    const cy = plot.rect.y + plot.rect.h / 2;
    const first: Ring = { cx: left + radius, cy, radius, holeRadius: 0 };

    const room = plot.isManual ? rect : plot.rect;
    // Paints the slices at once but hands back the painting of the labels, so that the caller can
    // put something in between. Both discs are laid out against the same whole, not against the
    // sum of what they show.
    const paintDisc = (ring: Ring, shown: readonly number[], startAngle: number) => {
      const slices = layoutSlices(shown, startAngle, whole);
      const labels = measurePieLabels(painting, series, slices, ring, radius);
      paintSlices(painting, series, slices, ring);
      return () => paintPieDataLabels(painting, labels, ring, room);
    };
    // The slice of the small points comes last and looks to the right.
    const half = (together / whole) * Math.PI;
    const paintLabels = paintDisc(first, [...large, together], half);
    // Nothing is small, so there is neither a second plot nor lines to it. The first pie keeps the
    // place that it was given beside the empty room.
    if (together === 0) {
      paintLabels();
      return;
    }

    const secondRadius = size * radius;
    const secondLeft = left + radius * (2 + gap);
    // The lines end where the second plot has its top and bottom: at the left side of a column,
    // but above and below the centre of a pie.
    const edge = isColumn ? secondLeft : secondLeft + secondRadius;
    paintSeriesLines(painting, first, half, { x: edge, height: 2 * secondRadius });
    if (isColumn) {
      const column = { x: secondLeft, y: cy - secondRadius, w: secondRadius, h: 2 * secondRadius };
      paintColumn(painting, series, small, whole, column, radius);
    } else {
      const second = { cx: edge, cy, radius: secondRadius, holeRadius: 0 };
      // The second call paints the labels straight away.
      paintDisc(second, small, chartAngle())();
    }
    // They may reach over the second plot.
    paintLabels();
  });
}

/** Which points go to the second plot; by themselves the last third. */
function smallPoints(
  { ofPie = {} }: ChartModel,
  values: readonly number[],
  whole: number,
): (index: number) => boolean {
  const { splitType, splitPos, customSplitIndices = [] } = ofPie;
  if (splitType === "cust") return (index) => customSplitIndices.includes(index);
  // A value equal to the limit stays in the first pie, and likewise for percentages below.
  if (splitType === "val" && splitPos !== undefined) return (index) => values[index]! < splitPos;
  if (splitType === "percent" && splitPos !== undefined) {
    return (index) => (values[index]! / whole) * 100 < splitPos;
  }
  // Also reached when a split by value or percentage has no position. A third of 4 points is 1.33,
  // rounded up to 2, so points 2 and 3 move.
  const count = splitType === "pos" && splitPos !== undefined ? splitPos : values.length / 3;
  return (index) => index >= values.length - Math.ceil(count);
}

/** Joins the corners of the shared slice with the top and the bottom of the second plot. */
function paintSeriesLines(
  { context, chart, scale }: ChartPainting,
  { cx, cy, radius }: Ring,
  half: number,
  second: { readonly x: number; readonly height: number },
): void {
  // Once the shared slice is more than half of the pie, its corners lie on the far side. The lines
  // then start at the top and bottom of the disc instead of crossing it.
  const angle = Math.min(half, Math.PI / 2);
  const line = chart.barGroupDecorations?.[0]?.seriesLines;
  context.save();
  if (applyChartLine(context, line, scale, { color: "A6A6A6", width: 0.75 * scale })) {
    context.beginPath();
    // Minus one is the upper line, as y grows downwards.
    for (const side of [-1, 1]) {
      context.moveTo(cx + radius * Math.cos(angle), cy + side * radius * Math.sin(angle));
      context.lineTo(second.x, cy + (side * second.height) / 2);
    }
    context.stroke();
  }
  context.restore();
}

function paintColumn(
  painting: ChartPainting,
  series: ChartSeries,
  values: readonly number[],
  whole: number,
  column: Rect,
  fontRadius: number,
): void {
  const { context, chart, rect } = painting;
  // Not zero, since the caller has returned by then if the small points add up to nothing.
  const total = sumOf(values);
  let top = column.y;
  // Each piece starts where the one before ended, so the order of the slices is the order from top
  // to bottom. In a column 150 high, 15 and 5 become 112.5 and 37.5.
  const pieces = layoutSlices(values, 0, whole).map((slice) => {
    const { index } = slice;
    const box = { ...column, y: top, h: (values[index]! / total) * column.h };
    const trace = () => traceRect(context, box);
    top += box.h;
    return { slice, series, index, color: sliceColor(chart, index), box, trace };
  });
  // All pieces come before the labels, which may reach over a neighbour.
  paintTouchingPoints(painting, pieces);
  for (const { slice, index, box } of pieces) {
    const label = resolveSliceLabel(chart, series, slice);
    if (!label) continue;
    const middle = { y: box.y + box.h / 2, bounds: rect, chart: rect };
    const style = sliceLabelStyle(series, index, fontRadius);
    const inside = measureLabel(painting, label, style.inside, rect.w / 3);
    // A label goes inside only if it fits both ways and was not asked to stand outside.
    if (inside.width <= box.w && inside.height <= box.h && label.position !== "outEnd") {
      const anchor = { ...middle, x: box.x + box.w / 2, position: "ctr" } as const;
      drawDataLabel(painting, inside, anchor);
    } else {
      // Measured anew, because the style for outside may give the text another size.
      const outside = measureLabel(painting, label, style.outside, rect.w / 3);
      const anchor = { ...middle, x: box.x + box.w, position: "r" } as const;
      drawDataLabel(painting, outside, anchor);
    }
  }
}
