// The chart's title and the band that it takes at the top. A plain title is a rich
// one with a single run, so both wrap and paint alike.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import { clamp, fontSizeToUnits } from "../chart-units.ts";
import { resolveManualLayout } from "../manual-layout.ts";
import { boxStyleWithRole, paintShapeBox } from "../styles/shape-box.ts";
import { LINE_HEIGHT_RATIO, layoutRichLines, paintRichLine, type RichLine } from "./rich-lines.ts";

export interface TitleBand {
  /** Padding included; without a title there is no more than padding. */
  readonly bandH: number;
  /** The distance from the chart's top to the title's. */
  readonly topPad: number;
  readonly fontPx: number;
}

const AUTOMATIC_SIZE_HPT = 1400;
const automaticColor = "#333333";
/** Points above and below the title, beside the fractions that a caller asks for. */
const PADDING_PT = 5;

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

export function measureTitleBand(chart: ChartModel, width: number, scale: number): TitleBand {
  const fontPx = Math.max(1, fontSizeToUnits(chart.titleFontSizeHpt ?? AUTOMATIC_SIZE_HPT, scale));
  const topPad = PADDING_PT * scale;
  if (!chart.title) return { bandH: topPad, topPad, fontPx };
  const bandH = topPad + heightOf(titleLines(chart, width, fontPx)) + topPad;
  return { bandH, topPad, fontPx };
}

/** The band that a title is centred in. */
export interface TitlePlace {
  readonly x: number;
  readonly top: number;
  readonly width: number;
}

/** Rich titles stand over the plot, others over the whole chart, or where their author put them. */
export function placeChartTitle(
  chart: ChartModel,
  rect: Rect,
  plot: { readonly px0: number; readonly pw: number },
  { topPad, fontPx }: TitleBand,
): TitlePlace {
  const top = rect.y + topPad;
  const { titleManualLayout, titleRichRuns } = chart;
  if (!titleManualLayout && titleRichRuns?.length) return { x: plot.px0, top, width: plot.pw };
  const place = { x: rect.x, top, width: rect.w };
  if (!titleManualLayout) return place;

  const lines = titleLines(chart, rect.w, fontPx);
  // A pixel more than the text needs, so that rounding does not wrap it anew.
  const w = Math.min(rect.w, widthOf(lines) + 1);
  const automatic = { x: rect.x + (rect.w - w) / 2, y: top, w, h: heightOf(lines) };
  const moved = resolveManualLayout(
    { ...titleManualLayout, w: undefined, h: undefined },
    rect,
    automatic,
  );
  if (!moved) return place;
  // What would go over the edge moves back: all of its words are to be read.
  const x = clamp(moved.x, rect.x, rect.x + rect.w - w);
  return { x, top: moved.y, width: w };
}

export function paintChartTitle(
  context: Context2d,
  chart: ChartModel,
  x: number,
  top: number,
  width: number,
  fontPx: number,
): void {
  if (!chart.title) return;
  const lines = titleLines(chart, width, fontPx);
  const boxWidth = Math.min(width, widthOf(lines));
  const middle = x + width / 2;
  const box = { x: middle - boxWidth / 2, y: top, w: boxWidth, h: heightOf(lines) };
  const sizePt = Math.max(1, (chart.titleFontSizeHpt ?? AUTOMATIC_SIZE_HPT) / 100);
  const style = boxStyleWithRole(chart.titleStyle, chart.chartStyleRoles?.title);
  paintShapeBox(context, style, box, fontPx / sizePt);
  let lineTop = top;
  for (const line of lines) {
    paintRichLine(context, line, middle - line.width / 2, lineTop);
    lineTop += line.size * LINE_HEIGHT_RATIO;
  }
}
