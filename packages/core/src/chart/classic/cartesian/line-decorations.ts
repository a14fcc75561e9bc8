// What joins the lines of one group at each category: a stroke from the highest to the
// lowest of them, bars from the first to the last, as stock charts have them, and strokes
// down to the axis. The lines themselves are painted over it.

import type { PlotGroup } from "../../chart-model.ts";
import type { BoxStyle, ChartLine } from "../../look-model.ts";
import { applyChartLine } from "../styles/line-style.ts";
import { paintShapeBox } from "../styles/shape-box.ts";
import type { CartesianData } from "./cartesian-data.ts";
import { clipToPlot, type PlotSpace, type SpaceOf } from "./plot-space.ts";
import { isBlank } from "./point-runs.ts";
import type { PlottedSeries } from "./stacking.ts";

/** The gap between bars that name none, in per cent of a bar's width. */
const AUTOMATIC_GAP = 150;

export function paintLineDecorations(data: CartesianData, spaceOf: SpaceOf): void {
  for (const group of data.chart.plotGroups ?? []) {
    const { seriesStart, seriesCount, highLowLines, dropLines, upDownBars } = group;
    const lines = data.series.slice(seriesStart, seriesStart + seriesCount);
    const [first] = lines;
    if (!first || !(highLowLines || dropLines || upDownBars)) continue;
    const space = spaceOf(first);
    const { context } = space;
    context.save();
    clipToPlot(space, 0);
    const spans = spansOf(lines);
    if (dropLines) strokeSpans(space, dropLines, spans, (span) => [space.base, span.high]);
    if (highLowLines) strokeSpans(space, highLowLines, spans, (span) => [span.low, span.high]);
    if (upDownBars) paintUpDownBars(space, upDownBars, spans);
    context.restore();
  }
}

interface Span {
  readonly index: number;
  readonly low: number;
  readonly high: number;
  /** The values of the first and the last line, where both have a point. */
  readonly change: readonly [from: number, to: number] | undefined;
}

function spansOf(lines: readonly PlottedSeries[]): Span[] {
  const [first, last] = [lines[0]!, lines.at(-1)!];
  return [...first.ends.keys()].flatMap((index) => {
    const ends = lines.flatMap((line) => (isBlank(line, index) ? [] : [line.ends[index]!]));
    if (ends.length === 0) return [];
    const isWhole = !isBlank(first, index) && !isBlank(last, index);
    return [
      {
        index,
        low: Math.min(...ends),
        high: Math.max(...ends),
        change: isWhole ? [first.ends[index]!, last.ends[index]!] : undefined,
      },
    ];
  });
}

function strokeSpans(
  { context, scale, categories, pointAt }: PlotSpace,
  line: ChartLine,
  spans: readonly Span[],
  endsOf: (span: Span) => readonly [number, number],
): void {
  if (!applyChartLine(context, line, scale, { color: "404040", width: 0.75 * scale })) return;
  context.beginPath();
  for (const span of spans) {
    const [from, to] = endsOf(span).map((value) => pointAt(categories.xOf(span.index), value));
    context.moveTo(from!.x, from!.y);
    context.lineTo(to!.x, to!.y);
  }
  context.stroke();
}

function paintUpDownBars(
  { context, scale, plot, categories, pointAt }: PlotSpace,
  { gapWidth = AUTOMATIC_GAP, up, down }: NonNullable<PlotGroup["upDownBars"]>,
  spans: readonly Span[],
): void {
  for (const { index, change } of spans) {
    if (!change) continue;
    const [from, to] = change.map((value) => pointAt(categories.xOf(index), value));
    const w = (categories.bandOf(index) * plot.w) / (1 + gapWidth / 100);
    const style: BoxStyle | undefined = change[1] >= change[0] ? up : down;
    const y = Math.min(from!.y, to!.y);
    const box = { x: from!.x - w / 2, y, w, h: Math.abs(from!.y - to!.y) };
    paintShapeBox(context, style, box, scale);
  }
}
