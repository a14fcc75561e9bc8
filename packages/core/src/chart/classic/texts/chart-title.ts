// The chart's title and the band that it takes at the top. A plain title is a rich
// one with a single run, so both wrap and paint alike.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { radians } from "../../../radians.ts";
import type { ChartModel } from "../../chart-model.ts";
import { turnedSize } from "../axes/turned-text.ts";
import { clamp, fontSizeToUnits } from "../chart-units.ts";
import { resolveManualLayout } from "../manual-layout.ts";
import { boxStyleWithRole, paintShapeBox } from "../styles/shape-box.ts";
import { LINE_HEIGHT_RATIO, layoutRichLines, paintRichLine, type RichLine } from "./rich-lines.ts";
import { paintStackedText, runsOfLines, type StackedText, stackText } from "./stacked-text.ts";

export interface TitleBand {
  /** Padding included; without a title there is no more than padding. */
  readonly bandH: number;
  /** The distance from the chart's top to the title's. */
  readonly topPad: number;
  readonly fontPx: number;
  /** How long the lines of a title may be that doesn't lie flat. */
  readonly longest: number;
}

const AUTOMATIC_SIZE_HPT = 1400;
const automaticColor = "#333333";
/** Points above and below the title, beside the fractions that a caller asks for. */
const PADDING_PT = 5;

/** A title that doesn't lie flat takes at most this share of the chart's height. */
const LARGEST_SHARE = 0.4;
const LARGEST_STACK_SHARE = 0.5;
const LARGEST_SHARE_BESIDE = 0.9;

interface TitleBody {
  readonly lines: readonly RichLine[];
  /** In place of lines, where the title runs from top to bottom. */
  readonly stacked?: StackedText;
  /** The size before it turns. */
  readonly own: { readonly w: number; readonly h: number };
  /** The room that it takes. */
  readonly w: number;
  readonly h: number;
}

function layOutTitle(chart: ChartModel, longest: number, fontPx: number): TitleBody {
  const { titleRotation: turn = 0 } = chart;
  if (typeof turn === "string") {
    const runs = runsOfLines(titleLines(chart, Number.POSITIVE_INFINITY, fontPx));
    const stacked = stackText(runs, turn, longest, "ctr");
    const { w, h } = stacked;
    return { lines: [], stacked, own: { w, h }, w, h };
  }
  const lines = titleLines(chart, longest, fontPx);
  const own = { w: widthOf(lines), h: heightOf(lines) };
  return { lines, own, ...turnedSize(own.w, own.h, turn) };
}

/** A title that was turned and moved mostly stands beside the plot, which leaves it more room. */
function isBesidePlot({ titleRotation, titleManualLayout }: ChartModel): boolean {
  return titleRotation !== undefined && titleManualLayout !== undefined;
}

/** Rich titles stand over the plot, others over the whole chart, or where their author put them. */
function standsOverPlot({ titleManualLayout, titleRichRuns }: ChartModel): boolean {
  return !titleManualLayout && Boolean(titleRichRuns?.length);
}

function longestLine(chart: ChartModel, w: number, h: number): number {
  const { titleRotation: turn = 0 } = chart;
  const beside = isBesidePlot(chart) ? LARGEST_SHARE_BESIDE : undefined;
  if (typeof turn === "string") return h * (beside ?? LARGEST_STACK_SHARE);
  const angle = radians(turn);
  const down = h * (beside ?? LARGEST_SHARE);
  return Math.min(w / Math.abs(Math.cos(angle)), down / Math.abs(Math.sin(angle)));
}

function titleLines(chart: ChartModel, width: number, fontPx: number): RichLine[] {
  const { titleFontSizeHpt = AUTOMATIC_SIZE_HPT, title = "", titleRichRuns } = chart;
  const runs = titleRichRuns?.length ? titleRichRuns : [{ text: title }];
  return layoutRichLines(chart, runs, Math.max(1, width), (fontPx / titleFontSizeHpt) * 100, {
    size: fontPx,
    role: "major",
    face: chart.titleFontFace,
    bold: chart.titleFontBold !== false,
    italic: chart.titleFontItalic,
    color: chart.titleFontColor ? colorToCss(chart.titleFontColor) : automaticColor,
  });
}

function heightOf(lines: readonly RichLine[]): number {
  return lines.reduce((sum, { size }) => sum + size * LINE_HEIGHT_RATIO, 0);
}

function widthOf(lines: readonly RichLine[]): number {
  return Math.max(0, ...lines.map(({ width }) => width));
}

export function measureTitleBand(
  chart: ChartModel,
  { w, h }: Pick<Rect, "w" | "h">,
  scale: number,
): TitleBand {
  const fontPx = Math.max(1, fontSizeToUnits(chart.titleFontSizeHpt ?? AUTOMATIC_SIZE_HPT, scale));
  const topPad = PADDING_PT * scale;
  const longest = longestLine(chart, standsOverPlot(chart) ? w : w - 2 * topPad, h);
  const common = { topPad, fontPx, longest };
  if (!chart.title || isBesidePlot(chart)) return { bandH: topPad, ...common };
  return { bandH: topPad + layOutTitle(chart, longest, fontPx).h + topPad, ...common };
}

/** The band that a title is centred in. */
interface TitlePlace {
  readonly x: number;
  readonly top: number;
  readonly width: number;
}

function placeTitle(
  chart: ChartModel,
  rect: Rect,
  plot: { readonly px0: number; readonly pw: number },
  { topPad, fontPx, longest }: TitleBand,
): TitlePlace {
  const top = rect.y + topPad;
  if (standsOverPlot(chart)) return { x: plot.px0, top, width: plot.pw };
  const { titleManualLayout } = chart;
  const place = { x: rect.x + topPad, top, width: rect.w - 2 * topPad };
  if (!titleManualLayout) return place;

  const body = layOutTitle(chart, longest, fontPx);
  // A pixel more than the text needs, so that rounding does not wrap it anew.
  const w = Math.min(place.width, body.w + 1);
  const automatic = { x: rect.x + (rect.w - w) / 2, y: top, w, h: body.h };
  const moved = resolveManualLayout(
    { ...titleManualLayout, w: undefined, h: undefined },
    rect,
    automatic,
  );
  if (!moved) return place;
  // What would go over the edge moves back: all of its words are to be read.
  const isOver = moved.x + w > rect.x + rect.w;
  const x = isOver ? place.x + place.width - w : Math.max(rect.x, moved.x);
  const y = clamp(moved.y, rect.y, Math.max(rect.y, rect.y + rect.h - body.h));
  return { x, top: y, width: w };
}

export function paintChartTitle(
  context: Context2d,
  chart: ChartModel,
  rect: Rect,
  plot: { readonly px0: number; readonly pw: number },
  band: TitleBand,
): void {
  if (!chart.title) return;
  const { x, top, width } = placeTitle(chart, rect, plot, band);
  const { fontPx, longest } = band;
  const { titleRotation: turn = 0 } = chart;
  const isFlat = turn === 0;
  const { lines, stacked, own, h } = layOutTitle(chart, isFlat ? width : longest, fontPx);
  const boxWidth = isFlat ? Math.min(width, own.w) : own.w;
  context.save();
  let [middle, boxTop] = [x + width / 2, top];
  if (!isFlat && !stacked) {
    context.translate(middle, top + h / 2);
    context.rotate(radians(Number(turn)));
    [middle, boxTop] = [0, -own.h / 2];
  }
  const box = { x: middle - boxWidth / 2, y: boxTop, w: boxWidth, h: own.h };
  const sizePt = Math.max(1, (chart.titleFontSizeHpt ?? AUTOMATIC_SIZE_HPT) / 100);
  const style = boxStyleWithRole(chart.titleStyle, chart.chartStyleRoles?.title);
  paintShapeBox(context, style, box, fontPx / sizePt);
  if (stacked) paintStackedText(context, stacked, box.x, box.y);
  let lineTop = boxTop;
  for (const line of lines) {
    paintRichLine(context, line, middle - line.width / 2, lineTop);
    lineTop += line.size * LINE_HEIGHT_RATIO;
  }
  context.restore();
}
