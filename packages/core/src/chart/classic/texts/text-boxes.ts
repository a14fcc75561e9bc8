// Text boxes and shapes that the author put anywhere on a chart, painted over everything else.
// Lines break between words only; one that is too long is cut off by the box.

import { type Context2d, clipToRect } from "../../../canvas/context-2d.ts";
import { drawShape } from "../../../drawingml/draw-shape.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { liesOnSide } from "../../../drawingml/lies-on-side.ts";
import { radians } from "../../../radians.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartTextBox } from "../../look-model.ts";
import { emuToUnits, fontSizeToUnits } from "../chart-units.ts";
import { LINE_HEIGHT_RATIO, layoutRichLines, paintRichLine, type RichLine } from "./rich-lines.ts";
import { beginsRight, paintStackedText, runsOfLines, stackText } from "./stacked-text.ts";

/** So much of the free room lies before a line. */
const sides = { l: 0, ctr: 0.5, r: 1 } as const;
const AUTOMATIC_SIZE_HPT = 1000;
/**
 * These insets are a tenth and a twentieth of an inch, at 914,400 EMU to the inch, and apply to
 * the sides for which a box names none.
 */
const SIDE_INSET_EMU = 91_440;
const TOP_INSET_EMU = 45_720;

export function paintChartTextBoxes(
  context: Context2d,
  chart: ChartModel,
  rect: Rect,
  scale: number,
): void {
  // Painted in list order, so a later box covers an earlier one where they overlap.
  for (const box of chart.chartTextBoxes ?? []) paintTextBox(context, chart, box, rect, scale);
}

function paintTextBox(
  context: Context2d,
  chart: ChartModel,
  box: ChartTextBox,
  rect: Rect,
  scale: number,
): void {
  const { rotation = 0, flipH = false, flipV = false, isTextUpright, textRotation = 0 } = box;
  // The box's place and size are fractions of the chart's rectangle: a width of 0.5 in a chart 700
  // wide gives 350.
  const [w, h] = [box.w * rect.w, box.h * rect.h];
  const covered = { x: rect.x + box.x * rect.w, y: rect.y + box.y * rect.h, w, h };
  // The covered room is what the box takes up after its rotation; the turn itself has to start
  // from the rectangle before it.
  const own = liesOnSide(rotation) ? onSide(covered) : covered;
  if (box.shape) {
    const transform = { rotationDeg: rotation, flipH, flipV };
    drawShape(context, { ...box.shape, transform, rect: own }, scale);
  }
  context.save();
  // A text that stands on its head follows its shape, one in a mirror can still be read.
  const room = isTextUpright ? covered : own;
  turnAbout(context, room, isTextUpright ? 0 : rotation + (flipV ? 180 : 0));
  const turn = typeof textRotation === "number" ? textRotation : 0;
  turnAbout(context, room, turn);
  // A text on its side is laid out in the swapped rectangle, so that the quarter turn above brings
  // it back onto the room.
  paintText(context, chart, box, liesOnSide(turn) ? onSide(room) : room, scale);
  context.restore();
}

/** What the rectangle covers after a quarter turn. */
function onSide({ x, y, w, h }: Rect): Rect {
  // The middle stays in place: 100 by 40 at (0, 0) becomes 40 by 100 at (30, −30), and both have
  // their middle at (50, 20).
  return { x: x + (w - h) / 2, y: y + (h - w) / 2, w: h, h: w };
}

function turnAbout(context: Context2d, { x, y, w, h }: Rect, degrees: number): void {
  if (degrees % 360 === 0) return;
  const [middleX, middleY] = [x + w / 2, y + h / 2];
  context.translate(middleX, middleY);
  context.rotate(radians(degrees));
  context.translate(-middleX, -middleY);
}

function paintText(
  context: Context2d,
  chart: ChartModel,
  box: ChartTextBox,
  { x, y, w, h }: Rect,
  scale: number,
): void {
  const left = x + emuToUnits(box.lIns ?? SIDE_INSET_EMU, scale);
  const top = y + emuToUnits(box.tIns ?? TOP_INSET_EMU, scale);
  const innerWidth = x + w - emuToUnits(box.rIns ?? SIDE_INSET_EMU, scale) - left;
  const innerHeight = y + h - emuToUnits(box.bIns ?? TOP_INSET_EMU, scale) - top;
  // Written as a negated test so that NaN ends here too, as do insets that eat up the whole box.
  if (!(w > 0 && h > 0 && innerWidth > 0 && innerHeight > 0)) return;

  const { textRotation: mode } = box;
  const isStacked = typeof mode === "string";
  // Stacked text gets no width limit here, as its columns run down the box; stackText breaks them
  // by the inner height further on.
  const maxWidth = isStacked || box.wrap === "none" ? Number.POSITIVE_INFINITY : innerWidth;
  const lines = box.paragraphs.flatMap(({ runs, align }) =>
    layoutRichLines(chart, runs, maxWidth, scale, {
      // A paragraph without text takes next to no room.
      size: runs.length > 0 ? fontSizeToUnits(AUTOMATIC_SIZE_HPT, scale) : 1,
      role: "minor",
      color: "#000000",
      keepsWords: true,
    }).map((line) => ({ line, align })),
  );
  // This is negative for text that is too high: 120 of lines in 100 gives −20, so a centred text
  // begins 10 above the inner top, and one anchored at the bottom 20 above.
  const free = innerHeight - lines.reduce((sum, { line }) => sum + heightOf(line), 0);
  const share = { t: 0, ctr: 0.5, b: 1 }[box.verticalAnchor ?? "t"];

  clipToRect(context, x, y, w, h);
  if (isStacked) {
    const runs = runsOfLines(lines.map(({ line }) => line));
    const longest = box.wrap === "none" ? Number.POSITIVE_INFINITY : innerHeight;
    const stacked = stackText(runs, mode, longest);
    // The first column stands where the first line would.
    const before = (innerWidth - stacked.w) * (beginsRight(mode) ? 1 - share : share);
    // Down a column, left means top and right means bottom, and the first paragraph's alignment
    // counts for all columns.
    const above = (innerHeight - stacked.h) * sides[box.paragraphs[0]?.align ?? "l"];
    paintStackedText(context, stacked, left + before, top + above);
    return;
  }
  let lineTop = top + free * share;
  for (const { line, align } of lines) {
    paintRichLine(context, line, left + (innerWidth - line.width) * sides[align ?? "l"], lineTop);
    lineTop += heightOf(line);
  }
}

function heightOf({ size }: RichLine): number {
  return Math.max(1, size) * LINE_HEIGHT_RATIO;
}
