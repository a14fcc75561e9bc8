// The lines of a table. Where two cells meet, both may ask for a border, and one of them
// is drawn. A line between rows takes its room from the row below it; the last one from
// the row above.

import { parseColor } from "@orvane/core/drawingml/colours";
import type { Table, TableBorders, TableCell } from "@orvane/core/models/word-tables";
import type { Border } from "@orvane/core/models/word-text";
import {
  type BorderLine,
  borderLineOf,
  borderWidthByStyle,
  hasRails,
  isDrawn,
} from "../text/placement/border-lines.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import { mostOf } from "./column-limits.ts";
import type { GridCell } from "./table-grid.ts";
import type { TableRowNode } from "./table-node.ts";

export type Side = "top" | "right" | "bottom" | "left";

/** Rows are counted in what stands on the page; the ends lie behind the cell. */
export interface RuledCell {
  readonly borders?: TableBorders;
  /** The table that the row came from. */
  readonly around: Pick<Table, "borders">;
  readonly rowStart: number;
  readonly rowEnd: number;
  readonly columnStart: number;
  readonly columnEnd: number;
  /** The first or last cell of its row, which may be shorter than others. */
  readonly startsRow: boolean;
  readonly endsRow: boolean;
  /** What stands above or below it came from another table. */
  readonly opensTable: boolean;
  readonly closesTable: boolean;
}

export interface TableRules {
  /** Lists of borders, by the row below them, and in these by column. */
  readonly horizontal: readonly (readonly (Border | undefined)[])[];
  /** Lists of borders, by row, and in these by the column behind them. */
  readonly vertical: readonly (readonly (Border | undefined)[])[];
}

/** Tables that were joined keep their own borders. */
export function bordersAround({ rows, borders }: Table, rowIndex: number): Pick<Table, "borders"> {
  return rows[rowIndex]?.borders ? rows[rowIndex] : { borders };
}

function opensTable({ rows }: Table, rowIndex: number): boolean {
  return rows[rowIndex - 1]?.borders !== rows[rowIndex]?.borders;
}

/** Below cells that are merged, the last of them decides, if it states anything. */
function bordersOf({ cell, lastCovered }: GridCell): TableBorders | undefined {
  const bottom = lastCovered?.borders?.bottom;
  return bottom === undefined ? cell.borders : { ...cell.borders, bottom };
}

export function ruledCell(
  table: Table,
  place: GridCell,
  rowStart: number,
  rowEnd: number,
): RuledCell {
  const { cellIndex, rowIndex, rowSpan, columnStart, columnSpan } = place;
  const borders = bordersOf(place);
  return {
    borders,
    around: bordersAround(table, rowIndex),
    rowStart,
    rowEnd,
    columnStart,
    columnEnd: columnStart + columnSpan,
    startsRow: cellIndex === 0,
    endsRow: cellIndex === (table.rows[rowIndex]?.cells.length ?? 0) - 1,
    opensTable: opensTable(table, rowIndex),
    closesTable: opensTable(table, rowIndex + rowSpan),
  };
}

export function borderOf(
  own: TableBorders | undefined,
  { borders: table }: Pick<Table, "borders">,
  side: Side,
  isOuter: boolean,
): Border | undefined {
  const authored = own?.[side];
  const inner = side === "top" || side === "bottom" ? "insideH" : "insideV";
  // Null says no to what the table would draw.
  const border = authored === undefined ? table?.[isOuter ? side : inner] : authored;
  return border && isDrawn(border) ? border : undefined;
}

export function borderWidthPt(border: Border | undefined): number {
  return border ? borderWidthByStyle(border.style, border.width) : 0;
}

export function tableRules(
  cells: readonly RuledCell[],
  rowCount: number,
  columnCount: number,
): TableRules {
  const linesOf = (count: number, length: number) =>
    Array.from({ length: count }, () => new Array<Border | undefined>(length).fill(undefined));
  const horizontal = linesOf(rowCount + 1, columnCount);
  const vertical = linesOf(rowCount, columnCount + 1);
  const ask = (line: (Border | undefined)[] | undefined, at: number, border: Border) => {
    if (line && prevails(border, line[at])) line[at] = border;
  };
  for (const { borders, around, rowStart, rowEnd, columnStart, columnEnd, ...ends } of cells) {
    const top = borderOf(borders, around, "top", rowStart === 0 || ends.opensTable);
    const bottom = borderOf(borders, around, "bottom", rowEnd === rowCount || ends.closesTable);
    const left = borderOf(borders, around, "left", ends.startsRow);
    const right = borderOf(borders, around, "right", ends.endsRow);
    for (let column = columnStart; column < columnEnd; column += 1) {
      if (top) ask(horizontal[rowStart], column, top);
      if (bottom) ask(horizontal[rowEnd], column, bottom);
    }
    for (let row = rowStart; row < rowEnd; row += 1) {
      if (left) ask(vertical[row], columnStart, left);
      if (right) ask(vertical[row], columnEnd, right);
    }
  }
  return { horizontal, vertical };
}

const byStrength = ["dotted", "dashed", "single", "double"];

/**
 * The wider, then the stronger, then the darker; among equals the first. That the widest one is drawn
 * is taken for granted where room is made for it: in `ruleAbovePt`, `ruleBelowPt`, and `sideRulePt` of
 * `cell-margins.ts`.
 */
function prevails(border: Border, known: Border | undefined): boolean {
  if (!known || border === known) return !known;
  const widthPt = borderWidthPt(border) - borderWidthPt(known);
  if (widthPt !== 0) return widthPt > 0;
  const strength = byStrength.indexOf(border.style) - byStrength.indexOf(known.style);
  if (strength !== 0) return strength > 0;
  return lightness(border) < lightness(known);
}

function lightness({ color = "000000" }: Border): number {
  const { r, g, b } = parseColor(`#${color}`);
  return r + b + 2 * g;
}

/** The room that the line above a row takes, or that below the last one. */
export function ruleRoomPt({ horizontal }: TableRules, row: number): number {
  return mostOf(horizontal[row] ?? [], borderWidthPt);
}

/** The thickness of the line above the first row, or below the last one. */
export function outerRulePt(table: Table, side: "top" | "bottom"): number {
  const rowIndex = side === "top" ? 0 : table.rows.length - 1;
  const around = bordersAround(table, rowIndex);
  return mostOf(table.rows[rowIndex]?.cells ?? [], ({ borders }) =>
    borderWidthPt(borderOf(borders, around, side, true)),
  );
}

/** The same for a row of the whole table, of which only the cells beside the line matter. */
export function ruleAbovePt(
  table: Table,
  grid: readonly (readonly GridCell[])[],
  row: number,
): number {
  const isOuter = row === 0 || opensTable(table, row);
  const above = mostOf(grid[row - 1] ?? [], (place) => {
    const whole = place.mergedInto ?? place;
    const { rowIndex, rowSpan } = whole;
    if (rowIndex + rowSpan !== row) return 0;
    const around = bordersAround(table, rowIndex);
    return borderWidthPt(borderOf(bordersOf(whole), around, "bottom", isOuter));
  });
  const around = bordersAround(table, row);
  const below = mostOf(grid[row] ?? [], ({ cell, mergedInto }) =>
    mergedInto ? 0 : borderWidthPt(borderOf(cell.borders, around, "top", isOuter)),
  );
  return Math.max(above, below);
}

/** The line below a row that is the last one of its page. */
export function ruleBelowPt(table: Table, cells: readonly GridCell[]): number {
  return mostOf(cells, (place) => {
    const whole = place.mergedInto ?? place;
    const around = bordersAround(table, whole.rowIndex);
    return borderWidthPt(borderOf(bordersOf(whole), around, "bottom", true));
  });
}

/** `columnsOf`: the edges of the columns in a row, which may be aligned by itself. */
export function ruleLines(
  { horizontal, vertical }: TableRules,
  columnsOf: (row: number) => readonly number[],
  rowsPt: readonly number[],
): readonly BorderLine[] {
  const lines: BorderLine[] = [];
  const add = (line: BorderLine | undefined) => line && lines.push(line);
  const lastRow = rowsPt.length - 1;
  const yOf = (row: number, widthPt: number) =>
    (rowsPt[row] ?? 0) + (row === lastRow ? -widthPt / 2 : widthPt / 2);
  // Upright lines end in the middle of the lines that they meet.
  const meetingPt = (row: number, column: number) => {
    const beside = horizontal[row]?.slice(Math.max(0, column - 1), column + 1) ?? [];
    return yOf(row, mostOf(beside, borderWidthPt));
  };
  for (const [row, borders] of horizontal.entries()) {
    const beside = new Set([Math.max(0, row - 1), Math.min(row, lastRow - 1)].map(columnsOf));
    const isCrossed = (column: number) =>
      opensInto(borders[column], vertical[row - 1]?.[column], vertical[row]?.[column]);
    for (const { border, start, end } of stretches(borders, (column) => !isCrossed(column))) {
      const yPt = yOf(row, borderWidthPt(border));
      const edge = row === lastRow ? "bottom" : "top";
      for (const columnsPt of beside) {
        const [from, to] = [columnsPt[start] ?? 0, columnsPt[end] ?? 0];
        add(borderLineOf(border, { xPt: from, yPt }, { xPt: to, yPt }, edge));
      }
    }
  }
  const lastColumn = (vertical[0]?.length ?? 1) - 1;
  for (let column = 0; column <= lastColumn; column += 1) {
    const borders = vertical.map((row) => row[column]);
    const goesOn = (row: number) =>
      columnsOf(row) === columnsOf(row - 1) &&
      !opensInto(borders[row], horizontal[row]?.[column - 1], horizontal[row]?.[column]);
    for (const { border, start, end } of stretches(borders, goesOn)) {
      const [from, to] = [meetingPt(start, column), meetingPt(end, column)];
      const xPt = columnsOf(start)[column] ?? 0;
      const edge = column === lastColumn ? "right" : "left";
      add(borderLineOf(border, { xPt, yPt: from }, { xPt, yPt: to }, edge));
    }
  }
  return lines;
}

/** Cells that stand apart have borders of their own, inside those of the table. */
export function spacedLines(
  table: Table,
  bounds: RectPt,
  rows: readonly TableRowNode[],
): readonly BorderLine[] {
  const cells = rows.flatMap((row) =>
    row.cells.flatMap(({ cellIndex, flowBounds }) => {
      const own = table.rows[row.logicalRowIndex]?.cells[cellIndex]?.borders;
      const around = bordersAround(table, row.logicalRowIndex);
      return boxLines(flowBounds, (side) => borderOf(own, around, side, false));
    }),
  );
  const outerAt = (side: Side) => borderOf(undefined, table, side, true);
  const [leftPt, rightPt] = [borderWidthPt(outerAt("left")), borderWidthPt(outerAt("right"))];
  // The sides of the table's own box lie on its edges, as those of other tables do.
  const box = {
    ...bounds,
    xPt: bounds.xPt - leftPt / 2,
    widthPt: bounds.widthPt + (leftPt + rightPt) / 2,
  };
  return [...boxLines(box, outerAt), ...cells];
}

/** The lines along the inner edges of the box. */
function boxLines(
  { xPt, yPt, widthPt, heightPt }: RectPt,
  borderAt: (side: Side) => Border | undefined,
): readonly BorderLine[] {
  const halfOf = (side: Side) => borderWidthPt(borderAt(side)) / 2;
  const [left, right] = [xPt + halfOf("left"), xPt + widthPt - halfOf("right")];
  const [top, bottom] = [yPt + halfOf("top"), yPt + heightPt - halfOf("bottom")];
  const sides: readonly [Side, PointPt, PointPt][] = [
    ["top", { xPt: left, yPt: top }, { xPt: right, yPt: top }],
    ["bottom", { xPt: left, yPt: bottom }, { xPt: right, yPt: bottom }],
    ["left", { xPt: left, yPt: top }, { xPt: left, yPt: bottom }],
    ["right", { xPt: right, yPt: top }, { xPt: right, yPt: bottom }],
  ];
  return sides.flatMap(([side, from, to]) => {
    const border = borderAt(side);
    return (border && borderLineOf(border, from, to, side)) ?? [];
  });
}

/** The lines through a cell. */
export function diagonalLines(
  { tl2br, tr2bl }: TableCell,
  { xPt, yPt, widthPt, heightPt }: RectPt,
): readonly BorderLine[] {
  const [left, right, bottom] = [xPt, xPt + widthPt, yPt + heightPt];
  const falling = tl2br && borderLineOf(tl2br, { xPt: left, yPt }, { xPt: right, yPt: bottom });
  const rising = tr2bl && borderLineOf(tr2bl, { xPt: right, yPt }, { xPt: left, yPt: bottom });
  return [falling, rising].filter((line) => line !== null && line !== undefined);
}

/** Where borders of several lines cross, each ends, so that their lines can meet. */
function opensInto(border: Border | undefined, ...crossing: (Border | undefined)[]): boolean {
  const met = crossing.filter((other) => other !== undefined);
  return met.length > 0 && [border, ...met].some((one) => one !== undefined && hasRails(one));
}

interface Stretch {
  readonly border: Border;
  readonly start: number;
  readonly end: number;
}

function stretches(
  borders: readonly (Border | undefined)[],
  goesOn: (index: number) => boolean = () => true,
): readonly Stretch[] {
  const found: Stretch[] = [];
  for (let start = 0, end = 0; start < borders.length; start = end) {
    const border = borders[start];
    end = start + 1;
    if (!border) continue;
    while (end < borders.length && isSameBorder(border, borders[end]) && goesOn(end)) end += 1;
    found.push({ border, start, end });
  }
  return found;
}

function isSameBorder(one: Border, other: Border | undefined): boolean {
  return (
    other !== undefined &&
    one.style === other.style &&
    one.width === other.width &&
    one.color === other.color
  );
}
