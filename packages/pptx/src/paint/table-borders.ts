// The lines between and around the cells of a table. Where two cells meet, one line is
// drawn for both: that of the upper or left one, or else the other's.

import type { Point } from "@orvane/core/canvas/affine";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Line } from "@orvane/core/drawingml/drawing-records";
import type { SlideCell, TableElement } from "@orvane/core/models/slide";
import { applyStroke, strokeStraightLine } from "./line-stroke.ts";
import type { SlidePainting } from "./slide-painting.ts";
import type { PlacedCell, TableGrid } from "./table-grid.ts";

/**
 * Draws the borders of a table cell by cell, from a grid that is already laid out. Each cell sees
 * to its bottom and right sides and its diagonals, and to its top and left sides only at the edge
 * of the table, so a shared side is not drawn twice. Sides along several neighbours are first cut
 * into runs, and each run picks its own line before it is stroked.
 */
export function paintBorders(
  context: Context2d,
  { rtl = false, rotation }: TableElement,
  grid: TableGrid,
  { scale, paint }: SlidePainting,
): void {
  const { columnEdges, rowEdges } = grid;
  // From here on sides are named by where they show: in a right-to-left table borderR is the line
  // on the left.
  const leftOf = ({ borderL, borderR }: SlideCell) => (rtl ? borderR : borderL);
  const rightOf = ({ borderL, borderR }: SlideCell) => (rtl ? borderL : borderR);
  const draw = (line: Line | null | undefined, from: Point, to: Point) => {
    if (line) drawBorder(context, line, from, to, scale, rotation, paint.dpr);
  };
  for (const placed of grid.cells) {
    const { cell, top, bottom, left, right, box } = placed;
    const [boxRight, boxBottom] = [box.x + box.w, box.y + box.h];
    if (top === 0) draw(cell.borderT, { x: box.x, y: box.y }, { x: boxRight, y: box.y });
    if (left === 0) draw(leftOf(cell), { x: box.x, y: box.y }, { x: box.x, y: boxBottom });
    // A cell over columns 0 to 2, above one cell over 0 and 1 and another in 2, gives two runs:
    // from edge 0 to edge 2, and from edge 2 to edge 3. Edge i is where column i begins, hence
    // last + 1.
    for (const run of neighbours(left, right, (column) => grid.at(bottom + 1, column))) {
      const line = cell.borderB ?? run.neighbour?.cell.borderT;
      const [from, to] = [columnEdges[run.first]!, columnEdges[run.last + 1]!];
      draw(line, { x: from, y: boxBottom }, { x: to, y: boxBottom });
    }
    for (const run of neighbours(top, bottom, (row) => grid.at(row, right + 1))) {
      const line = rightOf(cell) ?? (run.neighbour && leftOf(run.neighbour.cell));
      const [from, to] = [rowEdges[run.first]!, rowEdges[run.last + 1]!];
      draw(line, { x: boxRight, y: from }, { x: boxRight, y: to });
    }
    draw(cell.diagonalTl, { x: box.x, y: box.y }, { x: boxRight, y: boxBottom });
    draw(cell.diagonalTr, { x: boxRight, y: box.y }, { x: box.x, y: boxBottom });
  }
}

interface NeighbourRun {
  readonly neighbour: PlacedCell | undefined;
  readonly first: number;
  /**
   * Grows while the run is being gathered.
   */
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
    // Compared as objects, so a merged neighbour stays one run; places without a neighbour join in
    // the same way.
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
  // Level and upright borders have no thickness as a box, so each side is at least 1. The smaller
  // coordinate is taken because one diagonal runs from right to left.
  const box = {
    x: Math.min(from.x, to.x),
    y: Math.min(from.y, to.y),
    w: Math.max(1, Math.abs(to.x - from.x)),
    h: Math.max(1, Math.abs(to.y - from.y)),
  };
  applyStroke(context, line, scale, box, rotation);
  strokeStraightLine(context, from, to, line, dpr);
}
