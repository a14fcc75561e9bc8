// The objects that lie over a sheet, whatever part of the file they are stored in.

import { readChart } from "../chart/late-charts.ts";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import { unlessUnreadable } from "../source/coded-failure.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readMissingPivots } from "./missing-pivots.ts";
import { readOlderObjects } from "./older-objects.ts";
import { cellReader } from "./referenced-cells.ts";
import { readSheetDrawing } from "./sheet-drawings.ts";
import { withLinkedTexts } from "./text-boxes.ts";
import type { WorkbookFile } from "./workbook-file.ts";
import type { SheetObjects } from "./worksheet-units.ts";

/** `root` is the sheet's own markup. */
export function readObjects(
  workbook: WorkbookFile,
  sheetPart: string,
  root: XmlElement,
  pivots: readonly XmlElement[],
): SheetObjects {
  const { file } = workbook;
  // One reader serves the older objects, the pivots and the charts alike.
  const cells = cellReader(workbook);
  // These have to be read before the drawing, whose anchors may claim them by identifier.
  const older = readOlderObjects(workbook, sheetPart, root, cells);
  const outlines = unlessUnreadable(() => readMissingPivots(workbook, sheetPart, pivots, cells));
  const part = file.relationshipsOf(sheetPart).firstPart("drawing");
  // Without a drawing there are no anchors to order the older objects, so they follow the outlines
  // as they were found.
  if (part === undefined) return { ...older, objects: [...outlines, ...older.objects.values()] };
  // A range may have several cells, of which the first one counts. If there is none, the result is
  // undefined.
  const readCell = (range: string) => cells.read(workbook.fullRange(range, sheetPart))[0]?.[0];
  // The markup is handed over only if linked texts were put into it; otherwise `openDrawing` reads
  // the part itself.
  const drawing = {
    file,
    part,
    ...(workbook.wantsResults && {
      root: withLinkedTexts(file.readXml(part), readCell, workbook.usesDate1904),
    }),
    context: workbook.drawingContextOf(part),
    readChart: (chart: string | undefined, context: DrawingContext) =>
      readChart(file, chart, context, cells),
  };
  // The older objects are among these already, even those that no anchor claimed. Adding them
  // again would show them twice.
  const { objects, partFailures = [] } = readSheetDrawing(drawing, older.objects);
  const failures = [...partFailures, ...(older.partFailures ?? [])];
  return {
    objects: [...outlines, ...objects],
    ...(failures.length > 0 && { partFailures: failures }),
  };
}
