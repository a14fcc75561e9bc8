// Paints the cells of one pane: grid, fills, texts, borders, and what lies over them. The
// context stands at the first cell's corner, and one unit is a CSS pixel at zoom 1.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { entryOf } from "@orvane/core/entry-of";
import { covers } from "@orvane/core/models/cell-ranges";
import type {
  CellBorder,
  CellBorders,
  CellFill,
  CellRange,
  SheetCell,
} from "@orvane/core/models/workbook";
import type { CellAddress } from "@orvane/parsers/xlsx/cell-places";
import {
  areaOfCells,
  type CellArea,
  FARTHEST_RUN,
  isEmpty,
  oneCell,
  roomBeside,
} from "../sheet/cell-areas.ts";
import type { CellBook, CellText } from "../sheet/cell-book.ts";
import { PIXELS_PER_POINT } from "../sheet/cell-lines.ts";
import type { ShownLook } from "../sheet/conditional-looks.ts";
import { cellsOfRow, type OpenSheet, shownLook, shownText } from "../sheet/open-sheet.ts";
import type { Pane } from "../sheet/sheet-window.ts";
import { paintDiagonal, paintEdge } from "./cell-borders.ts";
import { paintCellFill } from "./cell-fill.ts";
import { paintCellText, slopeOf } from "./cell-text.ts";
import { paintIcon } from "./condition-icons.ts";
import { paintDataBar } from "./data-bar.ts";
import { paintSparkline } from "./sparkline.ts";

const gridColor = "#e2e2e2";

/**
 * The constructor works out what is in sight, and paint lays it down in layers. The view and the
 * lists kept by row are never renewed, so a painter serves one pane at one scroll position.
 */
export class PanePainter {
  readonly #context: Context2d;
  readonly #sheet: OpenSheet;
  readonly #cells: CellBook;
  /** The width of a device pixel. */
  readonly #hairline: number;
  /**
   * Both ends are included. Columns without width may lie within, so loops over columns check the
   * size.
   */
  readonly #shown: CellRange;
  readonly #shownRows: readonly number[];
  /**
   * Only those that reach into view, though their first cell may lie outside of it.
   */
  readonly #merged: readonly CellRange[];
  /** Each place asks for its own, and a sheet may have thousands. */
  readonly #mergedOfRows = new Map<number, readonly CellRange[]>();
  /** What texts are centred across has no lines inside, either. */
  readonly #centredOfRows = new Map<number, CellRange[]>();

  constructor(
    context: Context2d,
    sheet: OpenSheet,
    cells: CellBook,
    { cellsX, cellsY, width, height }: Pane,
    pixelsPerUnit: number,
  ) {
    this.#context = context;
    this.#sheet = sheet;
    this.#cells = cells;
    // With 2 device pixels to a unit this is 0.5.
    this.#hairline = 1 / pixelsPerUnit;
    const { columns, rows, lastColumn, lastRow, worksheet } = sheet;
    const [startRow, endRow] = rows.placesOnScreen(cellsY, height, lastRow);
    const [startCol, endCol] = columns.placesOnScreen(cellsX, width, lastColumn);
    const shown = { startRow, endRow, startCol, endCol };
    this.#shown = shown;
    this.#shownRows = rows.shownPlaces(startRow, endRow);
    // Two ranges meet when each begins no later than the other ends, in rows and in columns.
    this.#merged = worksheet.mergeCells.filter(
      (one) =>
        one.startRow <= endRow &&
        one.endRow >= startRow &&
        one.startCol <= endCol &&
        one.endCol >= startCol,
    );
  }

  /**
   * The order matters. Fills cover the grid, and the ground of merged cells covers the fills and
   * lines of the cells beneath. Borders come last so that no fill or text hides them, and because
   * #paintTexts first has to note the centred ranges that #paintBorders reads.
   */
  paint(): void {
    if (!this.#sheet.worksheet.hidesGridLines) this.#paintGrid();
    this.#eachPlace((row, col, cell) => this.#paintFill(row, col, cell));
    for (const range of this.#merged) this.#paintMergedGround(range);
    for (const row of this.#shownRows) this.#paintTexts(row);
    for (const range of this.#merged) this.#paintMergedText(range);
    this.#eachPlace((row, col, cell) => {
      this.#lean(row, col, cell, () => this.#paintBorders(row, col, cell));
    });
  }

  /**
   * Goes row by row and passes undefined for a place without a cell, since such a place can still
   * have a look of its own.
   */
  #eachPlace(paint: (row: number, col: number, cell: SheetCell | undefined) => void): void {
    const { startCol, endCol } = this.#shown;
    for (const row of this.#shownRows) {
      const own = cellsOfRow(this.#sheet, row);
      for (let col = startCol; col <= endCol; col += 1) {
        if (this.#sheet.columns.size(col) > 0) paint(row, col, own.get(col));
      }
    }
  }

  #areaOf(range: CellRange): CellArea {
    return areaOfCells(this.#sheet, range);
  }

  #areaOfCell(row: number, col: number): CellArea {
    return this.#areaOf(oneCell({ row, col }));
  }

  /**
   * The merged ranges of a row are filtered once and kept, even when there are none. After that, a
   * place searches only its row's list.
   */
  #mergeAt(row: number, col: number): CellRange | undefined {
    let merged = this.#mergedOfRows.get(row);
    if (!merged) {
      merged = this.#merged.filter(({ startRow, endRow }) => startRow <= row && row <= endRow);
      this.#mergedOfRows.set(row, merged);
    }
    return merged.find((range) => covers(range, row, col));
  }

  #lookAt(row: number, col: number, cell: SheetCell | undefined): ShownLook {
    return shownLook(this.#sheet, this.#cells, row, col, cell);
  }

  #paintGrid(): void {
    const context = this.#context;
    const { x, y, width, height } = this.#areaOf(this.#shown);
    const { columns, rows } = this.#sheet;
    const thin = this.#hairline;
    context.fillStyle = gridColor;
    for (let col = this.#shown.startCol; col <= this.#shown.endCol; col += 1) {
      // The line after a column is the last device pixel before its edge, so it belongs to the
      // column that it closes.
      const edge = columns.onScreen(columns.start(col + 1));
      context.fillRect(this.#sharp(edge) - thin, y, thin, height);
    }
    for (const row of this.#shownRows) {
      context.fillRect(x, this.#sharp(rows.start(row + 1)) - thin, width, thin);
    }
  }

  /** Lines lie on whole device pixels as far as the scrolling does. */
  #sharp(length: number): number {
    // With a hairline of 0.5, a length of 10.3 is 20.6 device pixels, which rounds to 21 and gives
    // 10.5.
    return Math.round(length / this.#hairline) * this.#hairline;
  }

  #paintFill(row: number, col: number, cell: SheetCell | undefined): void {
    this.#lean(row, col, cell, () => this.#paintGround(this.#areaOfCell(row, col), row, col, cell));
  }

  /** Lines beside a leaning heading lean with it, and so does its ground. */
  #lean(row: number, col: number, cell: SheetCell | undefined, paint: () => void): void {
    const { borders, format } = this.#lookAt(row, col, cell);
    // Without a line at its left or right a cell stays upright, whatever its text does.
    const slope = borders.left || borders.right ? slopeOf(format.textRotation) : 0;
    if (slope === 0) {
      paint();
      return;
    }
    const context = this.#context;
    context.save();
    // Moves each point sideways by slope times its height above the row's lower edge, so that edge
    // stays in place. With a slope of 0.5 and a row 40 high, the upper edge moves 20 to the right.
    context.transform(1, 0, -slope, 1, slope * this.#sheet.rows.start(row + 1), 0);
    paint();
    context.restore();
  }

  /** What lies behind the text of a cell. */
  #paintGround(area: CellArea, row: number, col: number, cell: SheetCell | undefined): void {
    // Each layer covers the one before: fill, icon, bar, sparkline. Merged ranges come here too,
    // with the area of the whole range and the look of their first cell.
    const look = this.#lookAt(row, col, cell);
    const sparkline = this.#sheet.sparklines.at(row, col);
    this.#fill(area, look.fill);
    this.#paintIcon(area, look);
    if (look.bar) paintDataBar(this.#context, area, look.bar);
    if (sparkline) paintSparkline(this.#context, area, sparkline);
  }

  /** Where the text stands when it takes its place, or else before it. */
  #paintIcon({ x, y, width, height }: CellArea, look: ShownLook): void {
    const { icon, format, hidesValue } = look;
    if (!icon) return;
    const side = iconSideOf(look);
    // The room left over once the icon and a gap at both sides are taken. In a cell 64 wide, a
    // side of 14 leaves 48, and centring puts the icon 1 + 24 from the cell's x.
    const [across, down] = [width - side - 2 * ICON_GAP, height - side - 2 * ICON_GAP];
    // It begins the cell, where rows do.
    const start = this.#sheet.columns.isMirrored ? 1 : 0;
    // The alignment moves the icon only when the value is hidden; otherwise the text needs that
    // room. Alignments that parts doesn't list fall back to the start.
    const part = hidesValue ? (entryOf(parts, format.alignH) ?? start) : start;
    // In a cell too narrow for the icon, across is negative and counts as 0, so the icon begins at
    // the gap and runs over the other side.
    const left = x + ICON_GAP + Math.max(0, across * part);
    // A vertical alignment that parts doesn't list puts the icon at the bottom.
    const top = y + ICON_GAP + down * (entryOf(parts, format.alignV) ?? 1);
    paintIcon(this.#context, icon, left, top, side);
  }

  #besideIcon(area: CellArea, look: ShownLook): CellArea {
    if (!look.icon) return area;
    // Never more than the cell has, so the width left for the text can't go below 0.
    const taken = Math.min(area.width, iconSideOf(look) + ICON_GAP);
    // In a mirrored sheet the icon stands at the right, so the area only gets narrower and keeps
    // its x.
    const x = this.#sheet.columns.isMirrored ? area.x : area.x + taken;
    return { ...area, x, width: area.width - taken };
  }

  #fill({ x, y, width, height }: CellArea, fill: CellFill): void {
    if (fill.patternType === "none") return;
    // Rounds the edges and takes the size from them. Rounding the size itself could leave gaps or
    // overlaps between neighbouring fills.
    const [left, top] = [this.#sharp(x), this.#sharp(y)];
    const size = { width: this.#sharp(x + width) - left, height: this.#sharp(y + height) - top };
    paintCellFill(this.#context, { x: left, y: top, ...size }, fill);
  }

  #paintMergedGround(range: CellRange): void {
    const { startRow, startCol } = range;
    const area = this.#areaOf(range);
    const thin = this.#hairline;
    this.#context.fillStyle = "#ffffff";
    // White hides what single cells painted here. The last device pixel at the right and at the
    // bottom stays free for the grid lines that close the range.
    this.#context.fillRect(area.x, area.y, area.width - thin, area.height - thin);
    // The first cell speaks for the whole range, even when it is out of sight.
    const cell = cellsOfRow(this.#sheet, startRow).get(startCol);
    this.#paintGround(area, startRow, startCol, cell);
  }

  #paintMergedText({ startRow, startCol, ...end }: CellRange): void {
    const cell = cellsOfRow(this.#sheet, startRow).get(startCol);
    const text = this.#textOf(cell);
    if (!cell || !text) return;
    const area = this.#areaOf({ startRow, startCol, ...end });
    const look = this.#lookAt(startRow, startCol, cell);
    // Text in merged cells gets no room beyond their area.
    const room = { ...this.#besideIcon(area, look), roomLeft: 0, roomRight: 0 };
    paintCellText(this.#context, text, look, room);
  }

  #textOf(cell: SheetCell | undefined): CellText | undefined {
    if (!cell) return undefined;
    // Hidden values and empty texts both come back as undefined, so callers need only one check.
    const look = this.#lookAt(cell.row, cell.col, cell);
    const text = look.hidesValue
      ? undefined
      : shownText(this.#sheet, this.#cells.painted, cell, look);
    return text?.text ? text : undefined;
  }

  /** Texts may run into view from the nearest cells outside of it. */
  #paintTexts(row: number): void {
    const { startCol, endCol } = this.#shown;
    const own = cellsOfRow(this.#sheet, row);
    // If the view begins at column 10 and the nearest filled cell before it is in 7, the loop
    // begins at 7. With none in reach it begins at the view's own edge.
    const from = this.#nextText(own, startCol, -1) ?? startCol;
    const to = this.#nextText(own, endCol, 1) ?? endCol;
    const mergedAt = (col: number) => this.#mergeAt(row, col);
    for (let col = from; col <= to; col += 1) {
      const cell = own.get(col);
      const text = this.#textOf(cell);
      // Texts of merged cells wait for #paintMergedText, which knows the whole area.
      if (!cell || !text || this.#mergeAt(row, col)) continue;
      if (this.#sheet.columns.size(col) === 0) continue;
      const look = this.#lookAt(row, col, cell);
      // Hides the endCol of the view from here on: this one is where the centred text ends, and
      // equals col for other texts.
      const endCol = this.#centringEnd(own, row, col, look);
      const area = this.#areaOf({ startRow: row, endRow: row, startCol: col, endCol });
      if (endCol > col) {
        const thin = this.#hairline;
        // A hairline is left out at both ends, so the lines around the centred range aren't
        // counted as inside it.
        this.#clearGrid(row, area.x + thin, area.x + area.width - thin);
        const centred = this.#centredOfRows.get(row) ?? [];
        this.#centredOfRows.set(row, centred);
        // Noted for #paintBorders, which leaves out the lines between these columns.
        centred.push({ startRow: row, endRow: row, startCol: col, endCol });
      }
      // These follow the order of columns, not left and right, so a mirrored sheet swaps them
      // below.
      const [before, behind] = [
        roomBeside(this.#sheet, row, col, -1, mergedAt),
        roomBeside(this.#sheet, row, endCol, 1, mergedAt),
      ];
      const { isMirrored } = this.#sheet.columns;
      paintCellText(this.#context, text, look, {
        ...this.#besideIcon(area, look),
        roomLeft: isMirrored ? behind : before,
        roomRight: isMirrored ? before : behind,
        // Lets paintCellText wipe the grid lines of this row between two places of its choice.
        clearGrid: (left, right) => this.#clearGrid(row, left, right),
      });
    }
  }

  /** The last column over which a text is centred: empty cells with its alignment follow it. */
  #centringEnd(
    own: ReadonlyMap<number, SheetCell>,
    row: number,
    col: number,
    { format }: ShownLook,
  ): number {
    if (format.alignH !== "centerContinuous") return col;
    let end = col;
    // Stops at a filled cell, another alignment or a merged range. With text in column 2, empty
    // cells of the same alignment in 3 and 4 and text in 5, the end is 4.
    while (end < col + FARTHEST_RUN) {
      const next = own.get(end + 1);
      const { alignH } = this.#lookAt(row, end + 1, next).format;
      if (!isEmpty(next) || alignH !== format.alignH || this.#mergeAt(row, end + 1)) break;
      end += 1;
    }
    return end;
  }

  #nextText(own: ReadonlyMap<number, SheetCell>, col: number, step: 1 | -1): number | undefined {
    // Columns count from 1, so a search to the left ends there. The limit on tries keeps a search
    // through an empty row short.
    for (let at = col + step, tries = 0; at > 0 && tries < FARTHEST_RUN; at += step, tries += 1) {
      if (!isEmpty(own.get(at))) return at;
    }
    return undefined;
  }

  /** The lines between the columns of a row that a text runs over. */
  #clearGrid(row: number, left: number, right: number): void {
    const { columns, rows, lastColumn, worksheet } = this.#sheet;
    if (worksheet.hidesGridLines) return;
    const own = cellsOfRow(this.#sheet, row);
    const thin = this.#hairline;
    const top = this.#sharp(rows.start(row));
    // Stops a hairline early to keep the grid line below the row.
    const height = this.#sharp(rows.start(row + 1)) - thin - top;
    const [first, end] = columns.placesOnScreen(left, right - left, lastColumn);
    // This also runs in the midst of paintCellText, whose colour must be the same afterwards.
    const ink = this.#context.fillStyle;
    this.#context.fillStyle = "#ffffff";
    // The line after the last column is left alone, as it lies at or beyond the end of the
    // stretch.
    for (let col = first; col < end; col += 1) {
      // A fill already covers the grid line, and white would cut a stripe into it.
      if (this.#lookAt(row, col, own.get(col)).fill.patternType !== "none") continue;
      const edge = columns.onScreen(columns.start(col + 1));
      this.#context.fillRect(this.#sharp(edge) - thin, top, thin, height);
    }
    this.#context.fillStyle = ink;
  }

  #paintBorders(row: number, col: number, cell: SheetCell | undefined): void {
    const { borders, fill } = this.#lookAt(row, col, cell);
    const { left, right, top, bottom, falling, rising } = borders;
    if (!left && !right && !top && !bottom && !falling && !rising) return;
    const centred = this.#centredOfRows.get(row)?.find((range) => covers(range, row, col));
    const merged = this.#mergeAt(row, col);
    // At most one of the two exists: #paintTexts skips merged cells, and #centringEnd stops before
    // them.
    const merge = centred ?? merged;
    const { x, y, width, height } = this.#areaOfCell(row, col);
    // A line is inside when the cell belongs to a range but doesn't lie at that edge of it.
    // Centred ranges have a single row, so their upper and lower lines are always painted.
    const isInside = (edge: boolean) => merge !== undefined && !edge;
    // What is left in the file is where a cell begins.
    const { isMirrored } = this.#sheet.columns;
    const [start, end] = isMirrored ? [x + width, x] : [x, x + width];
    const painting = {
      sharp: (length: number) => this.#sharp(length),
      ground: fill.patternType === "none" ? "ffffff" : fill.fgColor,
    };
    const line = (border: CellBorder | null, x1: number, y1: number, x2: number, y2: number) => {
      // Tells paintEdge that a line lies at 0, where the first cell begins. In a mirrored sheet
      // this doesn't hold for upright lines.
      const isOutermost = y1 === y2 ? y1 === 0 : x1 === 0 && !isMirrored;
      if (border)
        paintEdge(this.#context, border, { x1, y1, x2, y2 }, { ...painting, isOutermost });
    };
    if (!isInside(col === merge?.startCol)) line(left, start, y, start, y + height);
    if (!isInside(col === merge?.endCol)) line(right, end, y, end, y + height);
    if (!isInside(row === merge?.startRow)) line(top, x, y, x + width, y);
    if (!isInside(row === merge?.endRow)) line(bottom, x, y + height, x + width, y + height);
    // Diagonals cross a merged range once, from its first cell. This asks for merged and not
    // merge, so centred cells keep their own.
    const isFirst = !merged || (merged.startRow === row && merged.startCol === col);
    if ((falling || rising) && isFirst) this.#paintDiagonals(borders, merged ?? { row, col });
  }

  #paintDiagonals({ falling, rising }: CellBorders, place: CellRange | CellAddress): void {
    // Only an address has a row; a range has startRow instead.
    const { x, y, width, height } =
      "row" in place ? this.#areaOfCell(place.row, place.col) : this.#areaOf(place);
    const [x2, y2] = [x + width, y + height];
    if (falling) paintDiagonal(this.#context, falling, { x1: x, y1: y, x2, y2 });
    if (rising) paintDiagonal(this.#context, rising, { x1: x, y1: y2, x2, y2: y });
  }
}

const ICON_GAP = 1;
/** So much of the free room lies before an icon. */
const parts: Readonly<Record<string, number>> = { left: 0, top: 0, center: 0.5, right: 1 };

/**
 * An icon is as high as the font's size, turned from points into the units of the context, so it
 * grows with the text beside it.
 */
function iconSideOf({ font }: ShownLook): number {
  return font.size * PIXELS_PER_POINT;
}
