// Text boxes that the author put anywhere on a chart, painted over everything else.
// Lines break at white space only; a word that is too long is cut off by the box.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { beginsRtl } from "../../../text/bidi/parts-from-left.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartTextBox } from "../../look-model.ts";
import { chartFontFamily, fontText } from "../chart-fonts.ts";
import { emuToUnits } from "../chart-units.ts";
import { BASELINE_RATIO, LINE_HEIGHT_RATIO, writeFromLeft } from "./rich-lines.ts";

type Paragraph = ChartTextBox["paragraphs"][number];
type Run = Paragraph["runs"][number];

interface Piece {
  readonly text: string;
  readonly font: string;
  readonly size: number;
  readonly color: string;
  readonly width: number;
}

interface Line {
  readonly pieces: readonly Piece[];
  readonly align: Paragraph["align"];
  readonly isRtl: boolean;
}

const AUTOMATIC_SIZE_HPT = 1000;
const SIDE_INSET_EMU = 91_440;
const TOP_INSET_EMU = 45_720;

export function paintChartTextBoxes(
  context: Context2d,
  chart: ChartModel,
  rect: Rect,
  scale: number,
): void {
  for (const box of chart.chartTextBoxes ?? []) paintTextBox(context, chart, box, rect, scale);
}

function paintTextBox(
  context: Context2d,
  chart: ChartModel,
  box: ChartTextBox,
  rect: Rect,
  scale: number,
): void {
  const [x, y] = [rect.x + box.x * rect.w, rect.y + box.y * rect.h];
  const [w, h] = [box.w * rect.w, box.h * rect.h];
  const left = x + emuToUnits(box.lIns ?? SIDE_INSET_EMU, scale);
  const top = y + emuToUnits(box.tIns ?? TOP_INSET_EMU, scale);
  const innerWidth = x + w - emuToUnits(box.rIns ?? SIDE_INSET_EMU, scale) - left;
  const innerHeight = y + h - emuToUnits(box.bIns ?? TOP_INSET_EMU, scale) - top;
  if (!(w > 0 && h > 0 && innerWidth > 0 && innerHeight > 0)) return;

  const lines = box.paragraphs.flatMap((paragraph) => {
    const isRtl = beginsRtl(paragraph.runs.map(({ text }) => text).join(""));
    return splitAtBreaks(paragraph.runs).flatMap((runs) => {
      const pieces = runs.map((run) => measureRun(context, chart, run, scale));
      const isWhole = box.wrap === "none" || widthOf(pieces) <= innerWidth;
      const wrapped = isWhole ? [pieces] : wrapPieces(context, pieces, innerWidth);
      return wrapped.map((line): Line => ({ pieces: line, align: paragraph.align, isRtl }));
    });
  });
  const free = innerHeight - lines.reduce((sum, { pieces }) => sum + heightOf(pieces), 0);
  const share = { t: 0, ctr: 0.5, b: 1 }[box.verticalAnchor ?? "t"];

  context.save();
  context.beginPath();
  context.rect(x, y, w, h);
  context.clip();
  context.textAlign = "left";
  context.textBaseline = "alphabetic";
  let lineTop = top + free * share;
  for (const { pieces, align, isRtl } of lines) {
    const side = { l: 0, ctr: 0.5, r: 1 }[align ?? "l"];
    const start = left + (innerWidth - widthOf(pieces)) * side;
    const baseline = lineTop + sizeOf(pieces) * BASELINE_RATIO;
    writeFromLeft(context, pieces, isRtl, start, baseline);
    lineTop += heightOf(pieces);
  }
  context.restore();
}

/** An empty line keeps a run, so that it is as high as the text around it. */
function splitAtBreaks(runs: readonly Run[]): Run[][] {
  const lines: Run[][] = [[]];
  for (const run of runs) {
    for (const [index, text] of run.text.split(/\r\n|\r|\n/).entries()) {
      if (index > 0) lines.push([]);
      const line = lines.at(-1)!;
      if (text !== "" && line[0]?.text === "") line.pop();
      if (text !== "" || line.length === 0) line.push({ ...run, text });
    }
  }
  return lines;
}

function measureRun(context: Context2d, chart: ChartModel, run: Run, scale: number): Piece {
  const size = Math.max(1, ((run.fontSizeHpt ?? AUTOMATIC_SIZE_HPT) / 100) * scale);
  const family = chartFontFamily(chart, run.fontFace, "minor");
  const font = fontText({ size, family, bold: run.bold });
  return resized(context, {
    text: run.text,
    font,
    size,
    color: colorToCss(run.color ?? "000000"),
    width: 0,
  });
}

function resized(context: Context2d, piece: Piece): Piece {
  context.font = piece.font;
  return { ...piece, width: context.measureText(piece.text).width };
}

function wrapPieces(context: Context2d, pieces: readonly Piece[], maxWidth: number): Piece[][] {
  let line: Piece[] = [];
  const lines = [line];
  let width = 0;
  for (const piece of pieces) {
    for (const text of piece.text.match(/\s+|\S+/g) ?? []) {
      const part = resized(context, { ...piece, text });
      if (line.length > 0 && width + part.width > maxWidth) {
        line = [];
        lines.push(line);
        width = 0;
      }
      if (line.length === 0 && /^\s/.test(text)) continue;
      line.push(part);
      width += part.width;
    }
  }
  return lines;
}

function widthOf(pieces: readonly Piece[]): number {
  return pieces.reduce((sum, { width }) => sum + width, 0);
}

function sizeOf(pieces: readonly Piece[]): number {
  return Math.max(0, ...pieces.map(({ size }) => size));
}

function heightOf(pieces: readonly Piece[]): number {
  return Math.max(1, sizeOf(pieces)) * LINE_HEIGHT_RATIO;
}
