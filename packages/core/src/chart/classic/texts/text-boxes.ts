// Text boxes and shapes that the author put anywhere on a chart, painted over everything else.
// Lines break between words only; one that is too long is cut off by the box.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { drawShape } from "../../../drawingml/draw-shape.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartTextBox } from "../../look-model.ts";
import { emuToUnits, fontSizeToUnits } from "../chart-units.ts";
import { LINE_HEIGHT_RATIO, layoutRichLines, paintRichLine, type RichLine } from "./rich-lines.ts";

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
  if (box.shape) {
    const { rotation: rotationDeg, flipH, flipV } = box.shape;
    const transform = { rotationDeg, flipH, flipV };
    drawShape(context, { ...box.shape, transform, rect: { x, y, w, h } }, scale);
  }
  const left = x + emuToUnits(box.lIns ?? SIDE_INSET_EMU, scale);
  const top = y + emuToUnits(box.tIns ?? TOP_INSET_EMU, scale);
  const innerWidth = x + w - emuToUnits(box.rIns ?? SIDE_INSET_EMU, scale) - left;
  const innerHeight = y + h - emuToUnits(box.bIns ?? TOP_INSET_EMU, scale) - top;
  if (!(w > 0 && h > 0 && innerWidth > 0 && innerHeight > 0)) return;

  const maxWidth = box.wrap === "none" ? Number.POSITIVE_INFINITY : innerWidth;
  const lines = box.paragraphs.flatMap(({ runs, align }) =>
    layoutRichLines(chart, runs, maxWidth, scale, {
      // A paragraph without text takes next to no room.
      size: runs.length > 0 ? fontSizeToUnits(AUTOMATIC_SIZE_HPT, scale) : 1,
      role: "minor",
      color: "#000000",
      keepsWords: true,
    }).map((line) => ({ line, align })),
  );
  const free = innerHeight - lines.reduce((sum, { line }) => sum + heightOf(line), 0);
  const share = { t: 0, ctr: 0.5, b: 1 }[box.verticalAnchor ?? "t"];

  context.save();
  context.beginPath();
  context.rect(x, y, w, h);
  context.clip();
  let lineTop = top + free * share;
  for (const { line, align } of lines) {
    const side = { l: 0, ctr: 0.5, r: 1 }[align ?? "l"];
    paintRichLine(context, line, left + (innerWidth - line.width) * side, lineTop);
    lineTop += heightOf(line);
  }
  context.restore();
}

function heightOf({ size }: RichLine): number {
  return Math.max(1, size) * LINE_HEIGHT_RATIO;
}
