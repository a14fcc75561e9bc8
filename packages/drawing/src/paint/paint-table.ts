// Paints a table: its ground, the fills and texts of its cells, and then all borders.

import { invert, isFiniteAffine, transformPoint } from "@orvane/core/canvas/affine";
import { type Context2d, clipToRect, currentTransform } from "@orvane/core/canvas/context-2d";
import { centreOf } from "@orvane/core/drawingml/rect-bounds";
import { shownImage } from "@orvane/core/image/shown-pictures";
import type { TableElement } from "@orvane/core/models/slide";
import { SharedParagraphLayouts } from "../text/paragraph-layouts.ts";
import { paintTextBody } from "../text/text-body.ts";
import { fillBox } from "./box-fill.ts";
import { turnTextBox } from "./element-text-run.ts";
import { picturesForFills } from "./shape-geometry.ts";
import { enterElement, frameOf, type SlidePainting } from "./slide-painting.ts";
import { paintBorders } from "./table-borders.ts";
import { type PlacedCell, placeCells } from "./table-grid.ts";
import { cellText, cellTextOptions, isHorizontalText, layOutRows } from "./table-rows.ts";

/** The size that a table has taken, in EMU; its rows grow with their text. */
export interface TableExtent {
  readonly width: number;
  readonly height: number;
}

/**
 * Leaves the context as it was and returns the size that the table really took. Row heights must
 * be known before cells can be placed, so the texts are laid out first, and `layouts` carries that
 * work on to the painting of each cell.
 */
export function paintTable(
  context: Context2d,
  table: TableElement,
  painting: SlidePainting,
): TableExtent {
  const { scale } = painting;
  const frame = frameOf(table, scale);
  const layouts = new SharedParagraphLayouts();
  context.save();
  // Only the rotation is entered here; the flips reach the fills through `turn`.
  enterElement(context, { rotation: table.rotation }, frame);
  const heights = layOutRows(context, table, painting, layouts);
  const grid = placeCells(table, heights, frame.x, frame.y, scale, painting.paint.dpr);
  const width = table.cols.reduce((sum, own) => sum + own, 0);
  const height = heights.reduce((sum, own) => sum + own, 0);
  // Column widths are still EMU and need the scale, while the row heights are in the units of the
  // canvas already. The ground takes the height of the grown rows, not that of the frame.
  const ground = { ...frame, w: width * scale, h: height };
  const turn = { rotationDeg: table.rotation, flipH: table.flipH, flipV: table.flipV };
  fillBox(context, table.background, turn, ground, painting);
  for (const placed of grid.cells) {
    fillBox(context, placed.cell.fill, turn, placed.ground, painting);
    paintCellText(context, placed, table, painting, layouts);
  }
  // Borders lie astride the edges of cells, so they wait until the last fill is down; a neighbour
  // painted later would cover half of a line.
  paintBorders(context, table, grid, painting);
  context.restore();
  return { width, height: Math.round(height / scale) };
}

function paintCellText(
  context: Context2d,
  { cell, top: row, column, box }: PlacedCell,
  table: TableElement,
  painting: SlidePainting,
  layouts: SharedParagraphLayouts,
): void {
  const text = cellText(cell, painting);
  if (!text) return;
  const { body, growsRow } = text;
  const { pictures, onTextRun } = painting;
  const frame = frameOf(table, painting.scale);
  // The middle of the frame as the table states it, even if rows have grown, because `paintTable`
  // enters the element with that same frame.
  const centre = centreOf(frame);
  // A missing value counts as "clip". For text that is not horizontal it stays undefined: such
  // text is not clipped to its column, and its reports say nothing of overflow.
  const horzOverflow = isHorizontalText(body.vert) ? (cell.horzOverflow ?? "clip") : undefined;
  context.save();
  if (horzOverflow === "clip") clipToColumn(context, box.x, box.w);
  paintTextBody(context, body, box, {
    ...cellTextOptions(cell, painting, layouts),
    paintedLineBox: growsRow && !body.shrinkOnOverflow,
    bulletImage: (path) => shownImage(pictures, path),
    ...picturesForFills(painting),
    onTextRun:
      onTextRun &&
      ((run) =>
        onTextRun({
          ...turnTextBox(run, centre, table.rotation),
          shapeId: table.id,
          tableCell: { row, column },
          cellHorzOverflow: horzOverflow,
        })),
  });
  context.restore();
  // Measuring and painting are both done for this cell, so its layouts need not be kept while the
  // rest of the table is painted.
  layouts.evict(body.paragraphs);
}

/** Keeps what is painted within a column of the slide, from its top edge to its bottom. */
function clipToColumn(context: Context2d, x: number, width: number): void {
  const transform = currentTransform(context);
  const deviceToUser = transform && isFiniteAffine(transform) ? invert(transform) : undefined;
  // Without a transform that can be inverted the edges of the canvas cannot be found, and the text
  // is painted unclipped.
  if (!deviceToUser) return;
  const { width: right, height: bottom } = context.canvas;
  // On a turned table the column runs aslant over the canvas, so all four corners are taken back
  // into the table's own coordinates. On a canvas 200 wide and 100 high, turned by 90 degrees
  // about its origin, their y runs from -200 to 0, which gives a top of -200 and a height of 200.
  const heights = [
    { x: 0, y: 0 },
    { x: right, y: 0 },
    { x: 0, y: bottom },
    { x: right, y: bottom },
  ].map((corner) => transformPoint(deviceToUser, corner).y);
  const top = Math.min(...heights);
  clipToRect(context, x, top, width, Math.max(...heights) - top);
}
