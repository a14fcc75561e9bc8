// The tables of a sheet, as far as they can be seen: which cells they have, and how their
// style looks there.

import type { SheetTable, TablePart, TablePartKind } from "@orvane/core/models/workbook";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { builtInTableStyle } from "./built-in-table-styles.ts";
import { readCellRange } from "./cell-places.ts";
import { readChange, readLine } from "./cell-styles.ts";
import type { WorkbookFile } from "./workbook-file.ts";

export function readTables(workbook: WorkbookFile, sheet: XmlElement, part: string): SheetTable[] {
  const { file } = workbook;
  const named = childrenOf(child(sheet, "x:tableParts"), "x:tablePart");
  const relationships = file.relationshipsOf(part);
  return named.flatMap((element) => {
    const tablePart = relationships.partOf(attribute(element, "r:id") ?? "");
    const table =
      tablePart === undefined ? undefined : readTable(workbook, file.readXml(tablePart));
    return table ? [table] : [];
  });
}

function readTable(workbook: WorkbookFile, table: XmlElement): SheetTable | undefined {
  const range = readCellRange(attribute(table, "ref"));
  const info = child(table, "x:tableStyleInfo");
  const name = attribute(info, "name");
  if (!range || !name) return undefined;
  const style = builtInTableStyle(name, workbook.colors) ?? ownStyle(workbook, name);
  const headerRows = numberAttribute(table, "headerRowCount") ?? 1;
  const totalRows = numberAttribute(table, "totalsRowCount") ?? 0;
  const isOn = (setting: string) => booleanAttribute(info, setting) ?? false;
  const shown: Readonly<Record<TablePartKind, boolean>> = {
    wholeTable: true,
    firstColumnStripe: isOn("showColumnStripes"),
    secondColumnStripe: isOn("showColumnStripes"),
    firstRowStripe: isOn("showRowStripes"),
    secondRowStripe: isOn("showRowStripes"),
    lastColumn: isOn("showLastColumn"),
    firstColumn: isOn("showFirstColumn"),
    headerRow: headerRows > 0,
    totalRow: totalRows > 0,
    firstHeaderCell: headerRows > 0 && isOn("showFirstColumn"),
    lastHeaderCell: headerRows > 0 && isOn("showLastColumn"),
    firstTotalCell: totalRows > 0 && isOn("showFirstColumn"),
    lastTotalCell: totalRows > 0 && isOn("showLastColumn"),
  };
  const parts = Object.entries(shown).flatMap(([kind, isShown]) => {
    const part = isShown && style.find((one) => one.kind === kind);
    return part ? [part] : [];
  });
  return parts.length > 0 ? { range, headerRows, totalRows, parts } : undefined;
}

/** One that the workbook defines itself. */
function ownStyle(workbook: WorkbookFile, name: string): TablePart[] {
  const { colors } = workbook;
  const styles = workbook.readFirst("styles");
  const style = childrenOf(child(styles, "x:tableStyles"), "x:tableStyle").find(
    (candidate) => attribute(candidate, "name") === name,
  );
  const changes = childrenOf(child(styles, "x:dxfs"), "x:dxf");
  return childrenOf(style, "x:tableStyleElement").flatMap((element) => {
    const change = changes[numberAttribute(element, "dxfId") ?? -1];
    const size = numberAttribute(element, "size");
    if (!change) return [];
    const lines = child(change, "x:border");
    const horizontal = readLine(child(lines, "x:horizontal"), colors);
    const vertical = readLine(child(lines, "x:vertical"), colors);
    return [
      {
        kind: attribute(element, "type") as TablePartKind,
        ...readChange(change, colors),
        ...(horizontal && { horizontal }),
        ...(vertical && { vertical }),
        ...(size && { size }),
      },
    ];
  });
}
