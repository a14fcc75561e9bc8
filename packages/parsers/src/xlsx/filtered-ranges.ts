// Filters of a sheet and of its tables. The rows that they hide are marked as those that their
// author hid.

import type { FilteredRange } from "@orvane/core/models/workbook";
import type { OfficePackage } from "../package/office-package.ts";
import {
  attribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { readCellRange } from "./cell-places.ts";

/** Those of filters that hide nothing are left out. */
export function readFilteredRanges(
  file: OfficePackage,
  sheetPart: string,
  sheet: XmlElement = file.readLongXml(sheetPart, "x:sheetData", { item: "row" }).tree,
): FilteredRange[] {
  const tables = file.relationshipsOf(sheetPart).partsOfKind("table");
  return [sheet, ...tables.map((part) => file.readXml(part))].flatMap((element) => {
    const filter = child(element, "x:autoFilter");
    const range = readCellRange(attribute(filter, "ref"));
    const columns = childrenOf(filter, "x:filterColumn").flatMap((column) => {
      const place = numberAttribute(column, "colId");
      return range && place !== undefined ? [range.startCol + place] : [];
    });
    return range && columns.length > 0 ? [{ ...range, columns }] : [];
  });
}
