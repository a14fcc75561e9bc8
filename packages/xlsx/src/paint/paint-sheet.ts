// Paints what a viewer shows of a sheet.

import { type Context2d, clipToRect } from "@orvane/core/canvas/context-2d";
import { columnName } from "@orvane/core/formulas/column-names";
import type { CellRange } from "@orvane/core/models/workbook";
import { areaOfCells, oneCell, wholeCell } from "../sheet/cell-areas.ts";
import type { CellBook } from "../sheet/cell-book.ts";
import type { OpenSheet } from "../sheet/open-sheet.ts";
import {
  chartSheetSize,
  HEADING_HEIGHT,
  HEADING_WIDTH,
  type Pane,
  panesOf,
  type SheetWindow,
} from "../sheet/sheet-window.ts";
import { PanePainter } from "./paint-pane.ts";
import type { SheetObjects } from "./sheet-objects.ts";

/**
 * Must stay a hex colour of six digits, as paintSelection appends two digits of opacity to it.
 */
const selectionColor = "#217346";

/** What stands around the cells follows the page; the cells are paper. */
export interface FrameColors {
  readonly ground: string;
  readonly line: string;
  /** The line below and beside what is frozen. */
  readonly strongLine: string;
  readonly text: string;
  /**
   * Headings of selected rows and columns take this colour, and so do the marks where hidden ones
   * follow.
   */
  readonly picked: string;
}

export const lightFrame: FrameColors = {
  ground: "#f5f5f5",
  line: "#d4d4d4",
  strongLine: "#9a9a9a",
  text: "#5c5c5c",
  picked: selectionColor,
};

export interface SheetPainting {
  readonly sheet: OpenSheet;
  readonly cells: CellBook;
  readonly objects: SheetObjects;
  readonly window: SheetWindow;
  /**
   * Without one, no outline is painted and no heading is picked.
   */
  readonly selection: CellRange | undefined;
  readonly frame: FrameColors;
  /** Device pixels for a CSS pixel at zoom 1. */
  readonly pixelsPerUnit: number;
}

/**
 * Paints one frame from the bottom up: white paper, then each pane, then the headings, whose lines
 * run along the edges of the panes. All lengths here are units that the first transform turns into
 * device pixels. A chart sheet has neither panes nor headings and returns early.
 */
export function paintSheet(context: Context2d, painting: SheetPainting): void {
  const { sheet, window, pixelsPerUnit, objects } = painting;
  context.setTransform(pixelsPerUnit, 0, 0, pixelsPerUnit, 0, 0);
  context.fillStyle = "#ffffff";
  context.fillRect(0, 0, window.width, window.height);
  if (sheet.worksheet.isChart) {
    const { width, height } = chartSheetSize(window);
    // The chart moves against the scrolling: scrolled down by 50, it starts at y = -50.
    const place = { x: -window.scrollX, y: -window.scrollY, w: width, h: height };
    objects.paintChartSheet(context, sheet, place, pixelsPerUnit);
    // This branch needs its own call, since endFrame is what starts preparing a chart that
    // paintChartSheet found missing.
    objects.endFrame(sheet);
    return;
  }
  const panes = panesOf(sheet, window);
  for (const pane of panes) paintPane(context, pane, painting);
  // Has to follow the last pane: it takes the wishes that all panes gathered and starts an empty
  // list for the next frame.
  objects.endFrame(sheet);
  paintHeadings(context, panes, painting);
}

function paintPane(context: Context2d, pane: Pane, painting: SheetPainting): void {
  const { sheet, cells, objects, selection, pixelsPerUnit } = painting;
  const { left, top, width, height, cellsX, cellsY } = pane;
  context.save();
  // The clip is in window coordinates, so it comes before the translation to those of the sheet.
  // The restore at the end undoes both.
  clipToRect(context, left, top, width, height);
  // If cells shared a pixel of the device, the paper would shine through between them.
  const onPixel = (length: number) => Math.round(length * pixelsPerUnit) / pixelsPerUnit;
  // At 1.5 pixels per unit, a shift of 10.5 would be 15.75 device pixels; it becomes 16, which is
  // 10.67 units.
  context.translate(onPixel(left - cellsX), onPixel(top - cellsY));
  new PanePainter(context, sheet, cells, pane, pixelsPerUnit).paint();
  // From here on things lie over the cells: objects first, then the marks, and the selection on
  // top. The rectangle is in sheet coordinates, and objects that don't reach into it are skipped.
  objects.paint(context, sheet, { x: cellsX, y: cellsY, w: width, h: height }, pixelsPerUnit);
  paintFilterMarks(context, sheet);
  paintCommentMarks(context, sheet, pane);
  if (selection) paintSelection(context, sheet, selection);
  context.restore();
}

function paintSelection(context: Context2d, sheet: OpenSheet, range: CellRange): void {
  const { startRow, startCol, endRow, endCol } = range;
  const { x, y, width, height } = areaOfCells(sheet, range);
  // One cell gets just the outline; larger ranges are tinted too, at about a tenth of full opacity
  // (1a is 26 of 255).
  if (startRow !== endRow || startCol !== endCol) {
    context.fillStyle = `${selectionColor}1a`;
    context.fillRect(x, y, width, height);
  }
  context.strokeStyle = selectionColor;
  context.lineWidth = 2;
  // The line is centred on its path. With x = 100 and width = 64, the right side runs at 163 and
  // covers 162 to 164, so it ends with the cell.
  context.strokeRect(x, y, width - 1, height - 1);
}

/** Larger columns and rows have room for every name. */
const WIDEST_NAME = 40;
const NUMBER_HEIGHT = 11;
const GAP_LINE = 2;

function paintHeadings(
  context: Context2d,
  panes: readonly Pane[],
  { sheet, window, selection, frame, pixelsPerUnit }: SheetPainting,
): void {
  const { columns, rows, lastColumn, lastRow } = sheet;
  // One device pixel, whatever the zoom: 0.5 units at 2 pixels per unit.
  const thin = 1 / pixelsPerUnit;
  const { isMirrored } = columns;
  const numbersLeft = isMirrored ? window.width - HEADING_WIDTH : 0;
  context.fillStyle = frame.ground;
  context.fillRect(0, 0, window.width, HEADING_HEIGHT);
  context.fillRect(numbersLeft, 0, HEADING_WIDTH, window.height);
  context.font = "12px system-ui, sans-serif";
  context.textAlign = "center";
  context.textBaseline = "middle";
  const write = (text: string, isPicked: boolean, x: number, y: number) => {
    context.fillStyle = isPicked ? frame.picked : frame.text;
    // The numbers of very long sheets are squeezed.
    context.fillText(text, x, y, HEADING_WIDTH - 4);
  };
  /** Names that run into the one before them are left out, as all would be unreadable. */
  const spaced = (lengthOf: (text: string) => number) => {
    // Infinitely far away, so that the first name of a strip has room.
    let last = { middle: Number.NEGATIVE_INFINITY, length: 0 };
    return (text: string, middle: number, size: number) => {
      const length = size < WIDEST_NAME ? lengthOf(text) : 0;
      // Both are centred, so half of each length must fit between the middles. Rows 8 high have
      // middles at 4, 12 and 20: 12 is only 8 away from 4, less than 11, and is left out; 20 is 16
      // away and is written. A name left out doesn't become the last one, or it would block the
      // next.
      if (Math.abs(middle - last.middle) < (length + last.length) / 2) return false;
      last = { middle, length };
      return true;
    };
  };
  const [first] = panes;
  const inStrip = (x: number, y: number, width: number, height: number, paint: () => void) => {
    context.save();
    clipToRect(context, x, y, width, height);
    paint();
    context.restore();
  };
  // Panes beside each other share their columns' strip, so only those level with the first one
  // paint names. Without panes, nothing matches.
  for (const { left, width, cellsX } of panes.filter(({ top }) => top === first?.top)) {
    inStrip(left, 0, width, HEADING_HEIGHT, () => {
      const [start, end] = columns.placesOnScreen(cellsX, width, lastColumn);
      const hasRoom = spaced((text) => context.measureText(text).width + 2);
      for (let col = start; col <= end; col += 1) {
        const size = columns.size(col);
        // Both edges go in because a mirrored sheet counts from the other side; the result is the
        // left edge on screen, moved from the sheet into the window.
        const x = left + columns.onScreen(columns.start(col), columns.start(col + 1)) - cellsX;
        const isPicked = selection && selection.startCol <= col && col <= selection.endCol;
        const [name, middle] = [columnName(col), x + size / 2];
        // The size is tested first, so that a hidden column takes no room from its neighbours'
        // names.
        if (size > 0 && hasRoom(name, middle, size))
          write(name, isPicked === true, middle, HEADING_HEIGHT / 2);
        if (size === 0) continue;
        // The next ones are hidden.
        const isGap = col < lastColumn && columns.size(col + 1) === 0;
        const thickness = isGap ? GAP_LINE : thin;
        // In a mirrored sheet the next column is on the left, so the mark for hidden ones moves to
        // that edge.
        const edge = isGap && isMirrored ? x : x + size - thickness;
        context.fillStyle = isGap ? frame.picked : frame.line;
        context.fillRect(edge, 0, thickness, HEADING_HEIGHT);
      }
    });
  }
  for (const { top, height, cellsY } of panes.filter(({ left }) => left === first?.left)) {
    inStrip(numbersLeft, top, HEADING_WIDTH, height, () => {
      const hasRoom = spaced(() => NUMBER_HEIGHT);
      // Unlike the loop over columns, this one has no test for size 0; a row of that size would
      // still draw its line.
      for (const row of rows.shownPlaces(...rows.placesOnScreen(cellsY, height, lastRow))) {
        const size = rows.size(row);
        const y = top + rows.start(row) - cellsY;
        const isPicked = selection && selection.startRow <= row && row <= selection.endRow;
        const [name, middle] = [String(row), y + size / 2];
        if (hasRoom(name, middle, size))
          write(name, isPicked === true, numbersLeft + HEADING_WIDTH / 2, middle);
        // The next ones are hidden.
        const isGap = row < lastRow && rows.size(row + 1) === 0;
        const thickness = isGap ? GAP_LINE : thin;
        context.fillStyle = isGap ? frame.picked : frame.line;
        context.fillRect(numbersLeft, y + size - thickness, HEADING_WIDTH, thickness);
      }
    });
  }
  context.fillStyle = frame.ground;
  context.fillRect(numbersLeft, 0, HEADING_WIDTH, HEADING_HEIGHT);
  context.fillStyle = frame.line;
  context.fillRect(0, HEADING_HEIGHT - thin, window.width, thin);
  context.fillRect(isMirrored ? numbersLeft : HEADING_WIDTH - thin, 0, thin, window.height);
  context.fillStyle = frame.strongLine;
  const last = panes.at(-1);
  if (!first || !last) return;
  // The line stands where the pane further right begins, which in either direction is the larger
  // left. Starting at 40 and 240, it ends at 240. A single pane is both first and last and gets no
  // line.
  if (last.left !== first.left)
    context.fillRect(Math.max(first.left, last.left) - thin, 0, thin, window.height);
  if (last.top !== first.top) context.fillRect(0, last.top - thin, window.width, thin);
}

const COMMENT_COLOR = "#d1242f";
const COMMENT_SIZE = 7;

/** The red corners of cells that somebody has remarked on. */
function paintCommentMarks(context: Context2d, sheet: OpenSheet, pane: Pane): void {
  const { rows, columns, worksheet } = sheet;
  const { cellsY, height } = pane;
  context.fillStyle = COMMENT_COLOR;
  for (const { row, col } of worksheet.comments ?? []) {
    const top = rows.start(row);
    // A cheap test by row before the area is worked out. With cellsY = 100, a mark from 92 ends at
    // 99 and is skipped. Columns out of sight are left to the clip.
    if (top + COMMENT_SIZE < cellsY || top > cellsY + height) continue;
    const area = areaOfCells(sheet, wholeCell(sheet, { row, col }));
    if (area.width === 0 || area.height === 0) continue;
    // Where lines of text end, before the line of the grid.
    const corner = columns.isMirrored ? area.x : area.x + area.width - 1;
    // In a cell just 5 high the triangle shrinks to 5, so it doesn't reach into the next row.
    const size = Math.min(COMMENT_SIZE, area.width, area.height);
    context.beginPath();
    context.moveTo(corner, area.y);
    context.lineTo(corner + (columns.isMirrored ? size : -size), area.y);
    context.lineTo(corner, area.y + size);
    context.fill();
  }
}

const FILTER_SIZE = 15;

/**
 * The signs in headings by whose columns a filter hides rows. They stand where other spreadsheets
 * have the button that opens it.
 */
function paintFilterMarks(context: Context2d, sheet: OpenSheet): void {
  for (const { startRow, columns = [] } of sheet.worksheet.filteredRanges) {
    for (const col of columns) {
      const { x, y, width, height } = areaOfCells(sheet, oneCell({ row: startRow, col }));
      if (width === 0 || height === 0) continue;
      const size = Math.min(FILTER_SIZE, width, height);
      // In a cell at x = 100 that is 64 wide and 20 high, the sign is 15 large and starts at 147,
      // two units short of the right edge.
      const left = sheet.columns.isMirrored ? x + 1 : x + width - size - 2;
      const top = y + height - size - 2;
      context.fillStyle = "#ffffff";
      // A white ground hides what the cell shows there, so that the funnel stays readable.
      context.fillRect(left, top, size, size);
      context.strokeStyle = selectionColor;
      context.lineWidth = 1;
      // Moved in by half its width, the line stays inside the square instead of straddling its
      // edge.
      context.strokeRect(left + 0.5, top + 0.5, size - 1, size - 1);
      context.fillStyle = selectionColor;
      paintFunnel(context, left, top, size);
    }
  }
}

/**
 * Points are fractions of the square, so the funnel shrinks with it: 0.22 of 15 is 3.3 from the
 * left. It is filled with the colour that the caller has set.
 */
function paintFunnel(context: Context2d, left: number, top: number, size: number): void {
  const at = (across: number, down: number) => [left + across * size, top + down * size] as const;
  context.beginPath();
  context.moveTo(...at(0.22, 0.25));
  context.lineTo(...at(0.78, 0.25));
  context.lineTo(...at(0.57, 0.52));
  context.lineTo(...at(0.57, 0.82));
  context.lineTo(...at(0.43, 0.72));
  context.lineTo(...at(0.43, 0.52));
  context.fill();
}
