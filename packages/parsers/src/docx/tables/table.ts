// Tables. What the style, the table, a row and a cell state is weighed here; beside the
// result stand the facts of what was authored where, on which the place of a table hangs.

import type {
  MarginSet,
  Table,
  TableFacts,
  TableRow,
  Width,
} from "@orvane/core/models/word-tables";
import { child, childrenOf, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import { readTableLook, type TableLook } from "../styles/table-look.ts";
import { layTableLooks, type TableStyle } from "../styles/table-style.ts";
import type { TextCascade } from "../styles/text-cascade.ts";
import { twipsAttribute } from "../word-values.ts";
import { readRows, type TablePlace } from "./table-rows.ts";

/** Tables that follow one another without a paragraph between them. */
export function readTables(
  elements: readonly XmlElement[],
  story: Story,
  cascade: TextCascade,
): Table[] {
  const tables = elements.map((element) => readTable(element, story, cascade));
  if (tables.length === 1) return tables;
  const logicalTotalRows = tables.reduce((count, { rows }) => count + rows.length, 0);
  const logicalSequenceId = `tables:${story.nextNumber("tables")}`;
  let logicalRowOffset = 0;
  return tables.map((table) => {
    const sequence = { logicalSequenceId, logicalRowOffset, logicalTotalRows };
    logicalRowOffset += table.rows.length;
    const { rows = [], ...facts } = table.acquisition ?? {};
    return { ...table, acquisition: { ...facts, ...sequence, rows } };
  });
}

const noConditions = {
  firstRow: false,
  lastRow: false,
  firstColumn: false,
  lastColumn: false,
  rowBands: true,
  columnBands: true,
};

function readTable(element: XmlElement, story: Story, cascade: TextCascade): Table {
  const own = readTableLook(child(element, "w:tblPr"), story.part.drawing);
  const style = story.document.styles.tableStyle(own.styleId);
  const look = layTableLooks(style.whole.table, own);
  const place: TablePlace = {
    story,
    cascade,
    style,
    conditions: own.conditions ?? noConditions,
  };
  const rows = readRows(element, place);
  const margins = look.cellMargins ?? {};
  return {
    type: "table",
    rows: rows.map(({ record }) => record),
    colWidths: childrenOf(child(element, "w:tblGrid"), "w:gridCol").map((column) =>
      Math.max(0, twipsAttribute(column, "w:w") ?? 0),
    ),
    layout: look.layout === "fixed" ? "fixed" : undefined,
    ...preferredWidth(look.width),
    jc: look.justification,
    tblInd: pointsOf(look.indent) ?? 0,
    tblIndInherited: (own.indent === undefined && look.indent !== undefined) || undefined,
    bidiVisual: look.isRightToLeft || undefined,
    borders: look.borders,
    cellMarginTop: pointsOf(margins.top) ?? 0,
    cellMarginBottom: pointsOf(margins.bottom) ?? 0,
    cellMarginLeft: pointsOf(margins.start ?? margins.left) ?? defaultSideMargin,
    cellMarginRight: pointsOf(margins.end ?? margins.right) ?? defaultSideMargin,
    styleId: style.id,
    tblpPr: own.position,
    overlap: own.position && own.overlap,
    acquisition: readFacts(own, style, rows),
  };
}

const defaultSideMargin = 5.4;
const defaultMargins: MarginSet = {
  left: { type: "dxa", value: 20 * defaultSideMargin },
  right: { type: "dxa", value: 20 * defaultSideMargin },
};

interface ReadRow {
  readonly record: TableRow;
  readonly facts: TableFacts["rows"][number];
}

function readFacts(own: TableLook, style: TableStyle, rows: readonly ReadRow[]): TableFacts {
  const styled = style.whole.table;
  return {
    ordinaryFlow: own.position === undefined,
    effectiveStyleId: style.id,
    cellSpacing: own.cellSpacing ?? styled.cellSpacing,
    cellMargins: { ...defaultMargins, ...styled.cellMargins, ...own.cellMargins },
    rows: rows.map(({ facts }) => facts),
  };
}

/** Nothing for widths that are no length. */
export function pointsOf(width: Width | undefined): number | undefined {
  return width?.type === "dxa" ? width.value / 20 : undefined;
}

export function preferredWidth(
  width: Width | undefined,
): Pick<Table, "widthPt" | "widthPct"> | undefined {
  if (!width || width.value <= 0) return undefined;
  if (width.type === "pct") return { widthPct: width.value / 5000 };
  return width.type === "dxa" ? { widthPt: width.value / 20 } : undefined;
}
