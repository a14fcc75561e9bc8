// Distributes the lines of a text body over its columns and anchors them in its box.
// Lengths are pixels.

import type { Rect } from "@orvane/core/drawingml/drawing-records";
import type { TextBody } from "@orvane/core/models/slide";
import { linesPerColumn, TOLERANCE, tallestColumn } from "./autofit.ts";
import { type BodyLine, type BodyLines, contentHeight } from "./body-lines.ts";

export interface ColumnFrame {
  readonly count: number;
  readonly width: number;
  /** The distance from the left edge of one column to that of the next. */
  readonly step: number;
  /** Insets of the box. */
  readonly left: number;
  readonly top: number;
  readonly bottom: number;
}

export function frameColumns(
  { numCol = 1, spcCol = 0, lIns, rIns, tIns, bIns }: TextBody,
  boxWidth: number,
  scale: number,
): ColumnFrame {
  const count = Math.max(1, numCol);
  const gap = spcCol * scale;
  const width = (boxWidth - (lIns + rIns) * scale - (count - 1) * gap) / count;
  return {
    count,
    width,
    step: width + gap,
    left: lIns * scale,
    top: tIns * scale,
    bottom: bIns * scale,
  };
}

export function availableHeight(boxHeight: number, { top, bottom }: ColumnFrame): number {
  return Math.max(0, boxHeight - top - bottom);
}

export interface ColumnLine {
  readonly line: BodyLine;
  readonly top: number;
  readonly columnLeft: number;
}

export function distributeLines(
  { verticalAnchor, autoFit, rtlCol, isCut }: TextBody,
  box: Rect,
  frame: ColumnFrame,
  laidOut: BodyLines,
): ColumnLine[] {
  const { lines, requiredHeight } = laidOut;
  const { count, step, left, top, bottom } = frame;
  const last = lines.at(-1);
  const textHeight = requiredHeight - (last ? last.linePx - last.lineHeight : 0);
  const isSplit =
    count > 1 && box.h !== 0 && textHeight > availableHeight(box.h, frame) + TOLERANCE;
  const perColumn = isSplit ? linesPerColumn(lines, count) : lines.length;

  // A box without height grows with its text: upwards from its bottom, else downwards.
  const grows = box.h === 0 && (verticalAnchor === "b" || autoFit === "sp");
  const height = grows ? top + requiredHeight + bottom : box.h;
  const boxTop = grows && verticalAnchor === "b" ? box.y - height : box.y;
  const content = isSplit ? tallestColumn(lines, count) : contentHeight(laidOut);
  // Where a text is cut off, its beginning stays.
  const start = isCut ? Math.max(boxTop, anchorText()) : anchorText();

  let pen = start;
  return lines.map((line, index) => {
    if (index % perColumn === 0) pen = start;
    const column = Math.floor(index / perColumn);
    const placed = {
      line,
      top: pen + line.topGapPx,
      columnLeft: box.x + left + (rtlCol ? count - 1 - column : column) * step,
    };
    pen += line.topGapPx + line.linePx;
    return placed;
  });

  /** Text that is too high sticks out where it is not anchored. */
  function anchorText(): number {
    if (verticalAnchor === "b") return boxTop + height - bottom - content;
    if (verticalAnchor !== "ctr") return boxTop + top;
    return boxTop + top + (availableHeight(height, frame) - content) / 2;
  }
}
