// Pivot tables without results. Programs that make workbooks may leave it to whoever opens
// them to work these out: an outline stands for what the cells don't say.

import type { SheetObject } from "@orvane/core/models/workbook";
import type { CellReader } from "../chart/cell-points.ts";
import { attribute, child, type XmlElement } from "../xml/xml-element.ts";
import { readCellRange } from "./cell-places.ts";
import type { WorkbookFile } from "./workbook-file.ts";

/** The cells stretch it to their own size. */
const size = { width: 1_000_000, height: 1_000_000 };
const place = { x: 0, y: 0, rotation: 0, flipH: false, flipV: false };

export function readMissingPivots(
  workbook: WorkbookFile,
  sheetPart: string,
  pivots: readonly XmlElement[],
  cells: CellReader,
): readonly SheetObject[] {
  return pivots.flatMap((pivot) => {
    const stated = attribute(child(pivot, "x:location"), "ref") ?? "";
    const range = readCellRange(stated);
    const cellNames = workbook.fullRange(stated, sheetPart);
    // Nobody leaves out the results of so large a sheet.
    if (!range || cells.areOfLongSheet?.(cellNames)) return [];
    if (cells.read(cellNames).some((column) => column.some(({ text }) => text !== undefined)))
      return [];
    const { startCol, startRow, endCol, endRow } = range;
    const anchor = {
      from: { col: startCol - 1, colOff: 0, row: startRow - 1, rowOff: 0 },
      to: { col: endCol, colOff: 0, row: endRow, rowOff: 0 },
    };
    const outline = { type: "shape", ...place, ...size, isUnavailable: true } as const;
    return [{ anchor, elements: [outline], ...size }];
  });
}
