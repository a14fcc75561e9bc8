// The lines around a cell, and those across it.

import { type Context2d, strokeLine } from "@orvane/core/canvas/context-2d";
import { entryOf } from "@orvane/core/entry-of";
import type { CellBorder } from "@orvane/core/models/workbook";

const dashesOfStyles: Readonly<Record<string, number[]>> = {
  hair: [1, 1],
  dotted: [2, 2],
  dashed: [4, 2],
  mediumDashed: [4, 2],
  dashDot: [8, 3, 3, 3],
  mediumDashDot: [8, 3, 3, 3],
  slantDashDot: [8, 3, 3, 3],
  dashDotDot: [8, 3, 3, 3, 3, 3],
  mediumDashDotDot: [8, 3, 3, 3, 3, 3],
};

/** A line from one point to another. */
export interface CellLine {
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

const widthOf = ({ style }: CellBorder) =>
  style.startsWith("medium") ? 2 : style === "thick" ? 3 : 1;
const colorOf = ({ color }: CellBorder) => `#${color ?? "000000"}`;

export interface EdgePainting {
  /** Where a length meets the pixels of the device. */
  readonly sharp: (length: number) => number;
  /** What shows between double lines. */
  readonly ground: string | null;
  /** There is no room for a line before the first cells. */
  readonly isOutermost: boolean;
}

/** Paints a border along one edge, which is level or upright. */
export function paintEdge(
  context: Context2d,
  border: CellBorder,
  { x1, y1, x2, y2 }: CellLine,
  { sharp, ground, isOutermost }: EdgePainting,
): void {
  const width = widthOf(border);
  const isLevel = y1 === y2;
  // The line lies before the edge, where the grid's line does.
  const isDouble = border.style === "double";
  const edge = sharp(isLevel ? y1 : x1) - (isOutermost ? (isDouble ? -1 : 0) : width);
  const draw = (start: number, color: string) => {
    context.fillStyle = color;
    if (isLevel) context.fillRect(x1, start, x2 - x1, width);
    else context.fillRect(start, y1, width, y2 - y1);
  };
  if (entryOf(dashesOfStyles, border.style)) {
    const middle = edge + width / 2;
    const line = isLevel ? { x1, x2, y1: middle, y2: middle } : { y1, y2, x1: middle, x2: middle };
    stroke(context, border, line);
  } else if (isDouble) {
    // The neighbour may have a single line there, which would fill the gap.
    if (ground) draw(edge, `#${ground}`);
    draw(edge - 1, colorOf(border));
    draw(edge + 1, colorOf(border));
  } else draw(width === 3 && !isOutermost ? edge + 1 : edge, colorOf(border));
}

/** The line runs from corner to corner. */
export function paintDiagonal(context: Context2d, border: CellBorder, line: CellLine): void {
  if (border.style !== "double") {
    stroke(context, border, line);
    return;
  }
  for (const shift of [-1, 1]) {
    stroke(context, border, { ...line, y1: line.y1 + shift, y2: line.y2 + shift });
  }
}

function stroke(context: Context2d, border: CellBorder, { x1, y1, x2, y2 }: CellLine): void {
  context.strokeStyle = colorOf(border);
  context.lineWidth = widthOf(border);
  context.setLineDash(entryOf(dashesOfStyles, border.style) ?? []);
  strokeLine(context, x1, y1, x2, y2);
  context.setLineDash([]);
}
