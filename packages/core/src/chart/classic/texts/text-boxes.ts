// Text boxes that the author put anywhere on a chart, painted over everything else.
// Lines break between words only; one that is too long is cut off by the box.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { beginsRtl } from "../../../text/bidi/parts-from-left.ts";
import { wholeCharacters } from "../../../text/grapheme-clusters.ts";
import { breaksWithoutSpaces } from "../../../text/line-breaks.ts";
import { measureText, shownTexts } from "../../../text/shown-texts.ts";
import { cutPieces, textOf } from "../../../text/text-pieces.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartTextBox } from "../../look-model.ts";
import { chartFontFamily, fontText } from "../chart-fonts.ts";
import { emuToUnits, fontSizeToUnits } from "../chart-units.ts";
import { BASELINE_RATIO, LINE_HEIGHT_RATIO, writeFromLeft } from "./rich-lines.ts";

type Paragraph = ChartTextBox["paragraphs"][number];
type Run = Paragraph["runs"][number];

interface Piece {
  readonly text: string;
  readonly font: string;
  readonly size: number;
  readonly color: string;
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
    const isRtl = beginsRtl(textOf(paragraph.runs));
    const texts = wholeCharacters(paragraph.runs.map(({ text }) => text));
    const written = paragraph.runs.map((run, index) => ({ ...run, text: texts[index]! }));
    return splitAtBreaks(written).flatMap((runs) => {
      const pieces = runs.map((run) => pieceOf(chart, run, scale));
      const isWhole = box.wrap === "none" || widthOf(context, pieces) <= innerWidth;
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
    const start = left + (innerWidth - widthOf(context, pieces)) * side;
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

function pieceOf(chart: ChartModel, run: Run, scale: number): Piece {
  const size = Math.max(1, fontSizeToUnits(run.fontSizeHpt ?? AUTOMATIC_SIZE_HPT, scale));
  const family = chartFontFamily(chart, run.fontFace, "minor");
  const font = fontText({ size, family, bold: run.bold });
  return { text: run.text, font, size, color: colorToCss(run.color ?? "000000") };
}

const edgeOfSpace = /(?<=\s)(?=\S)|(?<=\S)(?=\s)/g;

function wrapPieces(context: Context2d, pieces: readonly Piece[], maxWidth: number): Piece[][] {
  let line: Piece[] = [];
  const lines = [line];
  let width = 0;
  const text = textOf(pieces);
  const edges = Array.from(text.matchAll(edgeOfSpace), ({ index }) => index);
  const ends = new Set([...edges, ...breaksWithoutSpaces(text)]);
  for (const word of cutPieces(
    pieces,
    [...ends].sort((left, right) => left - right),
  )) {
    const needed = widthOf(context, word);
    if (line.length > 0 && width + needed > maxWidth) {
      line = [];
      lines.push(line);
      width = 0;
    }
    if (line.length === 0 && textOf(word).trim() === "") continue;
    line.push(...word);
    width += needed;
  }
  return lines;
}

function widthOf(context: Context2d, pieces: readonly Piece[]): number {
  const texts = shownTexts(pieces.map(({ text }) => text));
  return pieces.reduce((width, { font }, index) => {
    context.font = font;
    return width + measureText(context, texts[index]!).width;
  }, 0);
}

function sizeOf(pieces: readonly Piece[]): number {
  return Math.max(0, ...pieces.map(({ size }) => size));
}

function heightOf(pieces: readonly Piece[]): number {
  return Math.max(1, sizeOf(pieces)) * LINE_HEIGHT_RATIO;
}
