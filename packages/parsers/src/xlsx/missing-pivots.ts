// Pivot tables without results. Programs that make workbooks may leave it to whoever opens
// them to work these out: an outline stands for what the cells don't say.

import type { SheetObject } from "@orvane/core/models/workbook";
import type { CellReader } from "../chart/cell-points.ts";
import { attribute, child } from "../xml/xml-element.ts";
import { readCellRange } from "./cell-places.ts";
import type { WorkbookFile } from "./workbook-file.ts";

const outline = {
  x: 0,
  y: 0,
  width: 1_000_000,
  height: 1_000_000,
  rotation: 0,
  flipH: false,
  flipV: false,
};

export function readMissingPivots(
  workbook: WorkbookFile,
  sheetPart: string,
  cells: CellReader,
): readonly SheetObject[] {
  const { file } = workbook;
  return file.relationshipsOf(sheetPart).all.flatMap(({ kind, part }) => {
    if (kind !== "pivotTable" || part === undefined) return [];
    const stated = attribute(child(file.readXml(part), "x:location"), "ref") ?? "";
    const range = readCellRange(stated);
    const place = workbook.fullRange(stated, sheetPart);
    // Nobody leaves out the results of so large a sheet.
    if (!range || cells.areOfLongSheet?.(place)) return [];
    if (cells.read(place).some((column) => column.some(({ text }) => text !== undefined)))
      return [];
    const { startCol, startRow, endCol, endRow } = range;
    const anchor = {
      from: { col: startCol - 1, colOff: 0, row: startRow - 1, rowOff: 0 },
      to: { col: endCol, colOff: 0, row: endRow, rowOff: 0 },
    };
    return [{ anchor, elements: [{ type: "shape", ...outline, isUnavailable: true }] }];
  });
}
