// The tables of a sheet, as far as they can be seen: which cells they have, and how their
// style looks there.

import { getOrMake } from "@orvane/core/get-or-make";
import type { CellRange, SheetTable, TablePart, TablePartKind } from "@orvane/core/models/workbook";
import { once } from "@orvane/core/once";
import { ifReadable, unlessUnreadable } from "../source/coded-failure.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { builtInPivotStyle, builtInTableStyle } from "./built-in-table-styles.ts";
import type { CellColors } from "./cell-colors.ts";
import { readCellRange } from "./cell-places.ts";
import { readChange, readLine } from "./cell-styles.ts";
import type { WorkbookFile } from "./workbook-file.ts";

/** The tables that sum up others. */
export function pivotsOf({ file }: WorkbookFile, sheetPart: string): readonly XmlElement[] {
  const parts = file.relationshipsOf(sheetPart).partsOfKind("pivotTable");
  return unlessUnreadable(() => parts.map((part) => file.readXml(part)));
}

/** Where they stand. Those for which nothing is chosen yet have nothing to show. */
export function pivotRanges(pivots: readonly XmlElement[]): CellRange[] {
  // A pivot table counts once it has a field in its rows, its columns or its data, and a range
  // that can be read.
  return pivots.flatMap((pivot) => {
    const range = readCellRange(attribute(child(pivot, "x:location"), "ref"));
    const isFilled = ["x:rowFields", "x:colFields", "x:dataFields"].some((name) =>
      child(pivot, name),
    );
    return range && isFilled ? [range] : [];
  });
}

export function readTables(
  workbook: WorkbookFile,
  sheet: XmlElement,
  part: string,
  pivots: readonly XmlElement[],
): SheetTable[] {
  const { file } = workbook;
  const named = childrenOf(child(sheet, "x:tableParts"), "x:tablePart");
  const relationships = file.relationshipsOf(part);
  // Tables and pivot tables share one reader, so a style that both use is worked out once.
  const ownStyleOf = ownStyles(workbook);
  const tables = named.flatMap((element) => {
    const tablePart = relationships.partOf(attribute(element, "r:id") ?? "");
    const table =
      tablePart === undefined
        ? undefined
        : readTable(workbook, file.readXml(tablePart), ownStyleOf);
    return table ? [table] : [];
  });
  // Pivot tables come after the ordinary ones, and those without a range, a style name or any part
  // to show drop out.
  const sums = pivots.flatMap((pivot) => readPivotTable(workbook, pivot, ownStyleOf) ?? []);
  return [...tables, ...sums];
}

/**
 * Gives an empty list for a name that the workbook doesn't define.
 */
type StyleReader = (name: string) => readonly TablePart[];

function readTable(
  workbook: WorkbookFile,
  table: XmlElement,
  ownStyleOf: StyleReader,
): SheetTable | undefined {
  const range = readCellRange(attribute(table, "ref"));
  const info = child(table, "x:tableStyleInfo");
  const name = attribute(info, "name");
  // A table is read for its looks alone, so without a style name there is nothing to tell of it.
  if (!range || !name) return undefined;
  // Built-in styles go first, so a style of the workbook with the same name is not asked for.
  const style = builtInTableStyle(name, workbook.colors) ?? ownStyleOf(name);
  // A table that says nothing has one header row and no total row. A stated 0 is kept, and means
  // that the header is switched off.
  const headerRows = numberAttribute(table, "headerRowCount") ?? 1;
  const totalRows = numberAttribute(table, "totalsRowCount") ?? 0;
  const isOn = (setting: string) => booleanAttribute(info, setting) ?? false;
  // Says which parts the settings let through. Corner cells need both their row and their column:
  // with a `headerRowCount` of 0 and `showFirstColumn` on, the first column is shown but the first
  // header cell is not.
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
    firstRowSubheading: false,
  };
  // The parts come out in the order of the record above, not in that of the style, and the first
  // part of a kind wins.
  const parts = Object.entries(shown).flatMap(([kind, isShown]) => {
    const part = isShown && style.find((one) => one.kind === kind);
    return part ? [part] : [];
  });
  return parts.length > 0 ? { range, headerRows, totalRows, parts } : undefined;
}

/** Their results stand in the cells, if anywhere, but their looks don't. */
function readPivotTable(
  workbook: WorkbookFile,
  pivot: XmlElement,
  ownStyleOf: StyleReader,
): SheetTable | undefined {
  const location = child(pivot, "x:location");
  const range = readCellRange(attribute(location, "ref"));
  const name = attribute(child(pivot, "x:pivotTableStyleInfo"), "name");
  if (!range || !name) return undefined;
  const headerRows = numberAttribute(location, "firstDataRow") ?? 1;
  const rows = childrenOf(child(pivot, "x:rowItems"), "x:i");
  // The total row is told by the last row item, which has the type "grand" if there is one.
  const totalRows = attribute(rows.at(-1), "t") === "grand" ? 1 : 0;
  // With a single field every row would be a group, so subheadings need at least two.
  const hasGroups = childrenOf(child(pivot, "x:rowFields"), "x:field").length > 1;
  const firstRow = range.startRow + headerRows;
  // Row items stand for the rows below the header, one each. For a range from row 3 with one
  // header row, the items at 0 and 3 are rows 4 and 7.
  const groupRows = rows.flatMap((row, at) => (hasGroups && isGroup(row) ? [firstRow + at] : []));
  const style = builtInPivotStyle(name, workbook.colors) ?? ownStyleOf(name);
  const shown: readonly TablePartKind[] = [
    "wholeTable",
    "headerRow",
    "totalRow",
    "firstRowSubheading",
  ];
  // Unlike in `readTable`, the parts keep the order of the style here, and the settings for
  // stripes and for first or last columns play no part.
  const parts = style.filter(({ kind }) => shown.includes(kind));
  return parts.length > 0 ? { range, headerRows, totalRows, groupRows, parts } : undefined;
}

/** Names a member of the first field alone. Others repeat it, or add their own. */
function isGroup(row: XmlElement): boolean {
  // The attribute counts the fields repeated from the row above, and is missing for none. An item
  // with r="1" belongs to a deeper field, and one with two x:x children names two fields at once;
  // neither is a group.
  const repeated = numberAttribute(row, "r") ?? 0;
  return repeated === 0 && childrenOf(row, "x:x").length === 1 && attribute(row, "t") !== "grand";
}

/** The styles that the workbook defines itself. Thousands of tables may ask for them. */
function ownStyles(workbook: WorkbookFile): StyleReader {
  const { colors } = workbook;
  // The styles are read when the first name is asked for that isn't built in, and then kept for
  // all later ones.
  const sources = once(() => styleSources(workbook));
  const known = new Map<string, readonly TablePart[]>();
  return (name) => {
    const { styles, changes } = sources();
    // The parts are kept by name, even when there are none, so an unknown name is looked up just
    // once.
    return getOrMake(known, name, () => styleParts(styles.get(name), changes, colors));
  };
}

interface StyleSources {
  readonly styles: ReadonlyMap<string | undefined, XmlElement>;
  /** The looks to which they refer by place. */
  readonly changes: readonly XmlElement[];
}

/** Tables can be shown without their styles. */
function styleSources(workbook: WorkbookFile): StyleSources {
  const read = () => {
    const root = workbook.readFirst("styles");
    // Of several styles with the same name, the last one stays in the map.
    const styles = childrenOf(child(root, "x:tableStyles"), "x:tableStyle");
    return {
      styles: new Map(styles.map((style) => [attribute(style, "name"), style])),
      changes: childrenOf(child(root, "x:dxfs"), "x:dxf"),
    };
  };
  // With nothing to read, each style of the workbook comes out without parts. Its tables are then
  // left out, while the rest of the sheet can still be read.
  return ifReadable(read) ?? { styles: new Map(), changes: [] };
}

function styleParts(
  style: XmlElement | undefined,
  changes: readonly XmlElement[],
  colors: CellColors,
): TablePart[] {
  return childrenOf(style, "x:tableStyleElement").flatMap((element) => {
    // Looks are numbered from 0 by their order in the file. A missing number becomes -1, which
    // finds nothing, as does one past the end, and the element is then skipped.
    const change = changes[numberAttribute(element, "dxfId") ?? -1];
    const size = numberAttribute(element, "size");
    if (!change) return [];
    const lines = child(change, "x:border");
    // The lines between the cells of a part are read here, beside what `readChange` makes of the
    // same look.
    const horizontal = readLine(child(lines, "x:horizontal"), colors);
    const vertical = readLine(child(lines, "x:vertical"), colors);
    // The type is taken as it is written. One that is unknown does no harm, since both readers of
    // tables pick parts by the kinds they list. A size of 0 is left out like a missing one.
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
