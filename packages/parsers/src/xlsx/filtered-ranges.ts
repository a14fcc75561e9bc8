// Filters of a sheet and of its tables. The rows that they hide are marked as those that their
// author hid.

import type { CellRange } from "@orvane/core/models/workbook";
import type { OfficePackage } from "../package/office-package.ts";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { readCellRange } from "./cell-places.ts";

/** Those of filters that hide nothing are left out. */
export function readFilteredRanges(
  file: OfficePackage,
  sheetPart: string,
  sheet: XmlElement = file.readLongXml(sheetPart, "x:sheetData").tree,
): CellRange[] {
  const tables = file
    .relationshipsOf(sheetPart)
    .all.flatMap(({ kind, part }) =>
      kind === "table" && part !== undefined ? [file.readXml(part)] : [],
    );
  return [sheet, ...tables].flatMap((element) => {
    const filter = child(element, "x:autoFilter");
    const range = readCellRange(attribute(filter, "ref"));
    return range && childrenOf(filter, "x:filterColumn").length > 0 ? [range] : [];
  });
}
