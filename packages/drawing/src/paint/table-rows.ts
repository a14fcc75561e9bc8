// How high the rows of a table become. A row is as high as the file says, or as its
// text needs. Some text leaves the rows as they are: it only grows into rows without a
// height of their own, and into a table that is higher than its rows together.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { colorToCss } from "@orvane/core/drawingml/colours";
import { textWarpOf } from "@orvane/core/drawingml/text-warp-presets";
import type { SlideCell, TableElement, TextBody } from "@orvane/core/models/slide";
import type { SharedParagraphLayouts } from "../text/paragraph-layouts.ts";
import { equationsOf } from "../text/slide-equations.ts";
import { measureTextBody } from "../text/text-body.ts";
import type { SlidePainting } from "./slide-painting.ts";
import { isCovered, lastRowOf } from "./table-grid.ts";

export interface CellText {
  readonly body: TextBody;
  readonly growsRow: boolean;
}

export function isHorizontalText(vert: TextBody["vert"]): boolean {
  return (vert ?? "horz") === "horz";
}

export function cellText(
  { textBody }: SlideCell,
  { tableRowHeightRule, tableCellTextColumns }: SlidePainting,
): CellText | undefined {
  if (!textBody) return undefined;
  const { vert, numCol = 1, textWarp } = textBody;
  const columns = tableCellTextColumns === "single" ? 1 : numCol;
  return {
    body: { ...textBody, numCol: columns, spcFirstLastPara: false },
    growsRow:
      tableRowHeightRule !== "fixedUnlessSlack" &&
      isHorizontalText(vert) &&
      columns === 1 &&
      !(textWarp && textWarpOf(textWarp.preset, textWarp.adj)) &&
      equationsOf(textBody).length === 0,
  };
}

export function cellTextOptions(
  { textColor }: SlideCell,
  painting: SlidePainting,
  layouts: SharedParagraphLayouts,
) {
  const { scale, paint, slideNumber } = painting;
  const color = textColor ? colorToCss(textColor) : painting.textColor;
  return { scale, paint, slideNumber, color, layouts };
}

interface RowDemand {
  readonly first: number;
  readonly last: number;
  readonly needed: number;
  readonly growsRow: boolean;
}

/** Finds the height of each row, in pixels. */
export function layOutRows(
  context: Context2d,
  table: TableElement,
  painting: SlidePainting,
  layouts: SharedParagraphLayouts,
): number[] {
  const { cols, rows } = table;
  const { scale } = painting;
  const heights = rows.map(({ height }) => height * scale);
  const hasRoom = table.height > sum(rows.map(({ height }) => height));
  const demands: RowDemand[] = [];
  for (const [row, { cells }] of rows.entries()) {
    for (const [column, cell] of cells.entries()) {
      const text = isCovered(cell) ? undefined : cellText(cell, painting);
      if (!text || text.body.shrinkOnOverflow) continue;
      const { body, growsRow } = text;
      const last = lastRowOf(cell, row, rows.length);
      const hasOpenRow = rows.slice(row, last + 1).some(({ height }) => height === 0);
      // Text that runs down or up wraps at the height that its row has.
      const takesRoom = hasRoom && isHorizontalText(body.vert);
      if (!growsRow && !hasOpenRow && !takesRoom) continue;
      const width = sum(cols.slice(column, column + (cell.gridSpan ?? 1))) * scale;
      const needed = measureTextBody(context, body, width, {
        ...cellTextOptions(cell, painting, layouts),
        paintedLineBox: growsRow,
        sizeOnly: !growsRow && !hasOpenRow,
      });
      if (last === row) heights[row] = Math.max(heights[row]!, needed);
      else demands.push({ first: row, last, needed, growsRow });
    }
  }
  for (const demand of inOrder(demands)) growRows(heights, demand);
  return heights;
}

/** A row that grows for one cell may already do for those that reach beyond it. */
function inOrder(demands: readonly RowDemand[]): RowDemand[] {
  const growing = demands.filter(({ growsRow }) => growsRow);
  return [
    ...growing.sort((one, other) => one.last - other.last),
    ...demands.filter(({ growsRow }) => !growsRow),
  ];
}

function growRows(heights: number[], { first, last, needed, growsRow }: RowDemand): void {
  const missing = needed - sum(heights.slice(first, last + 1));
  if (missing <= 0) return;
  const growing = growsRow ? last : first;
  for (let row = growing; row <= last; row++) heights[row]! += missing / (last + 1 - growing);
}

function sum(lengths: readonly number[]): number {
  return lengths.reduce((total, length) => total + length, 0);
}
