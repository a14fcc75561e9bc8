// The lines between and around the cells of a slide's table. Where two cells meet, one line
// is drawn for both: that of the upper or left one, or else the other's.

import type { Point } from "@orvane/core/canvas/affine";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { applyShapeStrokeStyle } from "@orvane/core/drawingml/draw-shape";
import type { Line, Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { resolveStroke } from "@orvane/core/drawingml/stroke";
import { strokeStraightLine } from "@orvane/core/drawingml/stroke-side-by-side";
import type { SlideCell, TableElement } from "@orvane/core/models/slide";
import type { SlidePainting } from "./slide-painting.ts";
import type { PlacedCell, TableGrid } from "./table-grid.ts";

export function paintBorders(
  context: Context2d,
  { rtl = false, rotation }: TableElement,
  grid: TableGrid,
  { scale, paint }: SlidePainting,
): void {
  const { columnEdges, rowEdges } = grid;
  const draw = (line: Line | null | undefined, from: Point, to: Point) => {
    if (line) drawBorder(context, line, from, to, scale, rotation, paint.dpr);
  };
  for (const placed of grid.cells) {
    const { cell, top, bottom, left, right, ground } = placed;
    const { x, y } = ground;
    const [boxRight, boxBottom] = [x + ground.w, y + ground.h];
    const [leftLine, rightLine] = [sideLine(cell, "left", rtl), sideLine(cell, "right", rtl)];
    if (left === 0) draw(leftLine, { x, y }, { x, y: boxBottom });
    for (const run of neighbours(top, bottom, (row) => grid.at(row, right + 1))) {
      const line = rightLine ?? (run.neighbour && sideLine(run.neighbour.cell, "left", rtl));
      const [from, to] = [rowEdges[run.first]!, rowEdges[run.last + 1]!];
      draw(line, { x: boxRight, y: from }, { x: boxRight, y: to });
    }
    // Level lines reach to the far sides of the upright ones, which closes the corners.
    const reach = (line: Line | null | undefined) => ((line?.width ?? 0) * scale) / 2;
    const [start, end] = [x - reach(leftLine), boxRight + reach(rightLine)];
    if (top === 0) draw(cell.borderT, { x: start, y }, { x: end, y });
    for (const run of neighbours(left, right, (column) => grid.at(bottom + 1, column))) {
      const line = cell.borderB ?? run.neighbour?.cell.borderT;
      const from = run.first === left ? start : columnEdges[run.first]!;
      const to = run.last === right ? end : columnEdges[run.last + 1]!;
      draw(line, { x: from, y: boxBottom }, { x: to, y: boxBottom });
    }
    draw(cell.diagonalTl, { x, y }, { x: boxRight, y: boxBottom });
    draw(cell.diagonalTr, { x: boxRight, y }, { x, y: boxBottom });
  }
}

/** In a table from right to left, the file's left is where lines begin. */
function sideLine({ borderL, borderR }: SlideCell, side: "left" | "right", rtl: boolean) {
  return (side === "left") === rtl ? borderR : borderL;
}

interface NeighbourRun {
  readonly neighbour: PlacedCell | undefined;
  readonly first: number;
  last: number;
}

/** A merged cell may have several neighbours along one of its sides. */
function neighbours(
  first: number,
  last: number,
  neighbourAt: (index: number) => PlacedCell | undefined,
): NeighbourRun[] {
  const runs: NeighbourRun[] = [];
  for (let index = first; index <= last; index++) {
    const neighbour = neighbourAt(index);
    const run = runs.at(-1);
    if (run && run.neighbour === neighbour) run.last = index;
    else runs.push({ neighbour, first: index, last: index });
  }
  return runs;
}

function drawBorder(
  context: Context2d,
  line: Line,
  from: Point,
  to: Point,
  scale: number,
  rotation: number,
  dpr: number,
): void {
  const box = {
    x: Math.min(from.x, to.x),
    y: Math.min(from.y, to.y),
    w: Math.max(1, Math.abs(to.x - from.x)),
    h: Math.max(1, Math.abs(to.y - from.y)),
  };
  applyStroke(context, line, scale, box, rotation);
  strokeStraightLine(context, from, to, line.cmpd, dpr);
}

/** The colours of the line are laid over the box, which is turned by so many degrees. */
function applyStroke(
  context: Context2d,
  line: Line,
  scale: number,
  box: Rect,
  rotation: number,
): void {
  const stroke = resolveStroke(line, scale);
  const place = { rect: box, rotation, patternScale: EMU_PER_POINT * scale };
  applyShapeStrokeStyle(context, line, stroke, place);
}
