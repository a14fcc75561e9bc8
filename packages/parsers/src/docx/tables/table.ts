// Tables. What the style, the table, a row and a cell state is weighed here.

import type { Table } from "@orvane/core/models/word-tables";
import { child, childrenOf, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import { readTableLook, type TableLook } from "../styles/table-look.ts";
import { layTableLooks } from "../styles/table-style.ts";
import type { TextCascade } from "../styles/text-cascade.ts";
// biome-ignore lint/suspicious/noImportCycles: cells hold blocks, which can be tables
import { blockElements } from "../text/blocks.ts";
import { twipsAttribute } from "../word-values.ts";
import { marginOf } from "./cell-margins.ts";
import { pointsOf, preferredWidth } from "./preferred-width.ts";
// biome-ignore lint/suspicious/noImportCycles: cells hold blocks, which can be tables
import { readRows } from "./table-rows.ts";

/**
 * Stands in when a table states no conditions: no first or last row or column stands out, yet both
 * kinds of bands apply.
 */
const noConditions = {
  firstRow: false,
  lastRow: false,
  firstColumn: false,
  lastColumn: false,
  rowBands: true,
  columnBands: true,
};

/**
 * In points, for left and right only; top and bottom fall back to 0.
 */
const DEFAULT_SIDE_MARGIN = 5.4;

export function readTable(element: XmlElement, story: Story, cascade: TextCascade): Table {
  const own = readTableLook(child(element, "w:tblPr"), story.part.drawing);
  const style = story.document.styles.tableStyle(own.styleId);
  const styled = style.whole.table;
  // Weighs the style, the table and its first row: an indent of 200 on that row beats 60 in the
  // style.
  const look = layTableLooks(styled, own, placeOfFirstRow(element, story));
  const { isRightToLeft } = look;
  // The table comes before its style, as `marginOf` returns the first length that it finds.
  const margins = [own.cellMargins, styled.cellMargins];
  // Built before the rows, since reading them needs the column count and `bidiVisual` from it.
  // Position and overlap come from the table alone, and an overlap counts only with a position.
  const table: Omit<Table, "rows"> = {
    type: "table",
    colWidths: childrenOf(child(element, "w:tblGrid"), "w:gridCol").map((column) =>
      Math.max(0, twipsAttribute(column, "w:w") ?? 0),
    ),
    layout: look.layout === "fixed" ? "fixed" : undefined,
    ...preferredWidth(look.width),
    jc: look.justification,
    tblInd: pointsOf(look.indent),
    bidiVisual: isRightToLeft || undefined,
    borders: look.borders,
    cellMarginTop: marginOf("top", margins) ?? 0,
    cellMarginBottom: marginOf("bottom", margins) ?? 0,
    cellMarginLeft: marginOf("left", margins, isRightToLeft) ?? DEFAULT_SIDE_MARGIN,
    cellMarginRight: marginOf("right", margins, isRightToLeft) ?? DEFAULT_SIDE_MARGIN,
    cellSpacingPt: pointsOf(look.cellSpacing ?? style.whole.row.cellSpacing) || undefined,
    styleId: style.id,
    tblpPr: own.position,
    overlap: own.position && own.overlap,
  };
  const conditions = own.conditions ?? noConditions;
  // `margins` holds only what the table itself states, so that `readCell` can set it above the
  // cell margins of the style.
  const place = { story, cascade, style, conditions, table, margins: own.cellMargins };
  return { ...table, rows: readRows(element, place) };
}

/** The table stands where its first row does, and is as wide. */
function placeOfFirstRow(table: XmlElement, { part }: Story): TableLook {
  const first = blockElements(table).find(({ name }) => name === "w:tr");
  const exceptions = readTableLook(child(first, "w:tblPrEx"), part.drawing);
  // Only these three are handed on to the table; the justification and margins of the exception
  // stay with the row.
  const { layout, width, indent } = exceptions;
  return { layout, width, indent };
}
