// Everything of a sheet but its cells and what lies over them: widths, merged cells, frozen
// panes, and the like.

import { LAST_COLUMN } from "@orvane/core/formulas/formula-tree";
import type { CellRange, Worksheet } from "@orvane/core/models/workbook";
import { unlessUnreadable } from "../source/coded-failure.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { readCellComments } from "./cell-comments.ts";
import { readCellLinks } from "./cell-links.ts";
import { readCellPlace, readCellRange } from "./cell-places.ts";
import { readConditionalFormats } from "./conditional-formats.ts";
import { readFilteredRanges } from "./filtered-ranges.ts";
import {
  emptyWorksheet,
  frozenPart,
  heightWithin,
  usualColumnWidth,
  widthWithin,
} from "./sheet-measures.ts";
import { pivotRanges, readTables } from "./sheet-tables.ts";
import { readSparklines } from "./sparklines.ts";
import type { WorkbookFile } from "./workbook-file.ts";

/**
 * Rows and objects stay empty here, as SheetContent in worksheet-units.ts expects of its
 * worksheet. Flags and optional lists with nothing to tell leave their key out: showGridLines="0"
 * gives hidesGridLines, while "1" or no attribute gives no key. isChart matters later, as
 * readSheetUnits then doesn't set a broken drawing aside but lets it fail the sheet.
 */
export function readWorksheet(
  workbook: WorkbookFile,
  root: XmlElement,
  part: string,
  name: string,
  pivots: readonly XmlElement[],
): Worksheet {
  const format = child(root, "x:sheetFormatPr");
  const view = child(child(root, "x:sheetViews"), "x:sheetView");
  // A table that can't be read must not cost the sheet its cells, hence the wrapper.
  const tables = unlessUnreadable(() => readTables(workbook, root, part, pivots));
  const pivotPlaces = pivotRanges(pivots);
  const sparklines = readSparklines(root, workbook.colors);
  const links = readCellLinks(workbook, part, root);
  const comments = unlessUnreadable(() => readCellComments(workbook, part));
  const merged = childrenOf(child(root, "x:mergeCells"), "x:mergeCell");
  // A ref of A1:C9 gives 9. This is what the file claims, not a count of its rows.
  const toldLastRow = readCellRange(attribute(child(root, "x:dimension"), "ref"))?.endRow;
  return {
    name,
    rows: [],
    ...readColumns(root),
    defaultColWidth: widthWithin(
      numberAttribute(format, "defaultColWidth") ??
        usualColumnWidth(numberAttribute(format, "baseColWidth")),
    ),
    defaultRowHeight: heightWithin(
      numberAttribute(format, "defaultRowHeight") ?? emptyWorksheet.defaultRowHeight,
    ),
    mergeCells: merged
      .map((cell) => readCellRange(attribute(cell, "ref")))
      .filter((range): range is CellRange => range !== undefined),
    filteredRanges: unlessUnreadable(() => readFilteredRanges(workbook.file, part, root)),
    ...readFrozenPanes(child(view, "x:pane"), attribute(view, "topLeftCell")),
    ...(booleanAttribute(view, "rightToLeft") && { isRightToLeft: true }),
    ...(booleanAttribute(view, "showGridLines") === false && { hidesGridLines: true }),
    ...(booleanAttribute(view, "showZeros") === false && { hidesZeros: true }),
    conditionalFormats: readConditionalFormats(root, workbook.colors),
    ...(tables.length > 0 && { tables }),
    ...(pivotPlaces.length > 0 && { pivotRanges: pivotPlaces }),
    ...(sparklines.length > 0 && { sparklines }),
    ...(links.length > 0 && { links }),
    ...(comments.length > 0 && { comments }),
    ...(toldLastRow && { toldLastRow }),
    ...(root.name === "x:chartsheet" && { isChart: true }),
    objects: [],
  };
}

/**
 * Keys are column numbers from 1. A column without an entry has no width or style of its own.
 */
function readColumns(root: XmlElement): Pick<Worksheet, "colWidths" | "colStyles"> {
  const colWidths: Record<number, number> = {};
  const colStyles: Record<number, number> = {};
  /** Each column is described once at most. */
  let left = LAST_COLUMN;
  for (const column of childrenOf(child(root, "x:cols"), "x:col")) {
    const first = Math.max(1, numberAttribute(column, "min") ?? 1);
    // The columns still left bound the range, so overlapping entries can't make the loops run
    // longer than one full sheet. Once an entry has covered 1 to LAST_COLUMN, left is 0, last
    // falls below first, and later entries do nothing.
    const last = Math.min(LAST_COLUMN, first + left - 1, numberAttribute(column, "max") ?? first);
    // A max below min counts as no columns. Without the floor it would add to what is left.
    left -= Math.max(0, last - first + 1);
    // Hidden wins over a stored width: width="9" with hidden="1" gives 0.
    const width = booleanAttribute(column, "hidden") ? 0 : numberAttribute(column, "width");
    const style = numberAttribute(column, "style");
    for (let index = first; index <= last; index += 1) {
      if (width !== undefined) colWidths[index] = widthWithin(width);
      // Style 0 is passed over like a missing one.
      if (style) colStyles[index] = style;
    }
  }
  return { colWidths, ...(Object.keys(colStyles).length > 0 && { colStyles }) };
}

/**
 * ySplit and xSplit count rows and columns in frozen panes only; in others they are distances, so
 * both are taken as 0. The prefix also admits "frozenSplit". Without a readable top left cell,
 * counting starts at A1.
 */
function readFrozenPanes(pane: XmlElement | undefined, topLeft: string | undefined) {
  const isFrozen = attribute(pane, "state")?.startsWith("frozen") ?? false;
  const count = (name: string) => (isFrozen ? (numberAttribute(pane, name) ?? 0) : 0);
  return frozenPart(readCellPlace(topLeft) ?? { row: 1, col: 1 }, count("ySplit"), count("xSplit"));
}
