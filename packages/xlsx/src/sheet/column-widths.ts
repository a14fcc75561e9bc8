import { createSurface } from "@orvane/core/canvas/surfaces";
import type { Worksheet } from "@orvane/core/models/workbook";
import type { CellBook } from "./cell-book.ts";
import { widthOf } from "./cell-lines.ts";
import { SheetAxis } from "./sheet-axis.ts";

/** Wide as a digit of the usual font. */
const USUAL_DIGIT_PIXELS = 7;
const MOST_DIGIT_PIXELS = 4096;

export function columnsOf(
  { colWidths, defaultColWidth, isRightToLeft }: Worksheet,
  cells: CellBook,
): SheetAxis {
  const digitPixels = digitWidth(cells);
  const pixels = (width: number) => Math.round(width * digitPixels);
  const widths = Object.entries(colWidths).map(
    ([column, width]) => [Number(column), pixels(width)] as const,
  );
  return new SheetAxis(pixels(defaultColWidth), new Map(widths), isRightToLeft);
}

/** Columns are measured in the widest digit of the font that cells have of themselves. */
function digitWidth(cells: CellBook): number {
  const context = createSurface(1, 1)?.context;
  if (!context) return USUAL_DIGIT_PIXELS;
  const { font } = cells.lookOf();
  const widths = Array.from("0123456789", (text) => widthOf(context, [{ text, font }]));
  const widest = Math.round(Math.max(...widths));
  return widest >= 1 && widest <= MOST_DIGIT_PIXELS ? widest : USUAL_DIGIT_PIXELS;
}
