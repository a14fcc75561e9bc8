// The rows and cells of a table. A cell's look hangs on its place, since a table style has
// parts for first and last rows and columns, for bands and for corners.

import { isDeletion } from "@orvane/core/models/deleted-revision";
import type { Block } from "@orvane/core/models/word-document";
import type { Table, TableCell, TableRow } from "@orvane/core/models/word-tables";
import { element } from "../../xml/build-element.ts";
import { child, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import { readRunLook } from "../styles/run-look.ts";
import type { ParagraphStyle } from "../styles/style-sheet.ts";
import {
  type CellLook,
  type RowLook,
  readCellLook,
  readRowLook,
  readTableLook,
  type TableConditions,
  type TableLook,
} from "../styles/table-look.ts";
import type { TableStyle } from "../styles/table-style.ts";
import type { TextCascade } from "../styles/text-cascade.ts";
// biome-ignore lint/suspicious/noImportCycles: cells hold blocks, which can be tables
import { blockElements, readBlocks } from "../text/blocks.ts";
import { readParagraph } from "../text/paragraph.ts";
import { revisionIn } from "../text/revisions.ts";
import { propertyValue } from "../word-values.ts";
import { marginOf } from "./cell-margins.ts";
import { type CellStyle, CellStyles } from "./cell-styles.ts";
import { pointsOf, preferredWidth } from "./preferred-width.ts";

/**
 * What stays the same for all rows of one table. `table` has no rows yet, as they are what is
 * being read.
 */
export interface TablePlace {
  readonly story: Story;
  readonly cascade: TextCascade;
  readonly style: TableStyle;
  readonly conditions: TableConditions;
  readonly table: Omit<Table, "rows">;
  /** What the table itself states for its cells. */
  readonly margins: TableLook["cellMargins"];
}

interface StatedCell {
  readonly element: XmlElement;
  readonly look: CellLook;
  readonly span: number;
}

interface StatedRow {
  readonly element: XmlElement;
  readonly look: RowLook;
  readonly cells: readonly StatedCell[];
}

/**
 * States every row before reading one: the last row and the bands are known only once hidden rows
 * are gone, so `index` and `rows.length` count the rows that remain.
 */
export function readRows(table: XmlElement, place: TablePlace): TableRow[] {
  const rows = blockElements(table, place.story.document)
    .filter(({ name }) => name === "w:tr")
    .map((element) => stateRow(element, place))
    .filter(({ element, look }) => !look.isHidden || showsText(element, place));
  // One for the whole table, so that its rows share the looks it keeps.
  const styles = new CellStyles(place.style, place.conditions, place.cascade);
  return rows.map((row, index) => readRow(row, index, rows.length, place, styles));
}

/** Text that isn't hidden keeps its row, though the end of that is. So does an empty paragraph. */
function showsText(element: XmlElement, place: TablePlace, style?: ParagraphStyle): boolean {
  const { story, cascade } = place;
  const { name, children } = element;
  const isShown = (own: ParagraphStyle, format: XmlElement | undefined) =>
    !cascade.run(own, readRunLook(child(format, "w:rPr"), story.part.drawing)).hidden;
  // A run with nothing but its properties holds no text and can't keep the row.
  if (name === "w:r" && style)
    return isShown(style, element) && children.some((one) => one.name !== "w:rPr");
  // Whatever is not a paragraph is searched through, nested tables included; inside a paragraph
  // its style goes along, down to the runs.
  if (name !== "w:p") return children.some((one) => showsText(one, place, style));
  const format = child(element, "w:pPr");
  const own = story.document.styles.paragraphStyle(propertyValue(format, "w:pStyle"));
  // True for a paragraph without children as well as for one with only `w:pPr`; then the look of
  // the paragraph mark decides.
  const isEmpty = children.every((one) => one === format);
  return isEmpty ? isShown(own, format) : children.some((one) => showsText(one, place, own));
}

function stateRow(element: XmlElement, { story, table }: TablePlace): StatedRow {
  const cells = blockElements(element, story.document)
    .filter(({ name }) => name === "w:tc")
    .map((cell) => {
      const look = readCellLook(child(cell, "w:tcPr"), story.part.drawing);
      return { element: cell, look, span: clampSpan(look.columnSpan) };
    });
  const look = readRowLook(child(element, "w:trPr"), story.part.drawing);
  // Cells joined across are one cell by the time the spans are held against the grid; the cap on
  // columns comes last.
  const own = inColumns(joinMerged(cells), table.colWidths.length);
  return { element, look, cells: withinGrid(own, look.gridBefore) };
}

/** Some programs also write what is left of merged cells: without a width, and with no column. */
function inColumns(cells: readonly StatedCell[], columnCount: number): readonly StatedCell[] {
  const spanOf = (some: readonly StatedCell[]) => some.reduce((sum, { span }) => sum + span, 0);
  if (spanOf(cells) <= columnCount) return cells;
  // Only continued cells of a vertical merge with a stated width of zero may go; a missing width
  // gives undefined and keeps the cell.
  const wide = cells.filter(
    ({ look }) => look.verticalMerge !== "continue" || pointsOf(look.width) !== 0,
  );
  // The drop counts only if the row then fits exactly. With two columns and four cells of span 1,
  // two of them such leftovers, the other two remain; if the sum still missed, all four would
  // stay.
  return spanOf(wide) === columnCount ? wide : cells;
}

/** Layout holds a column for each that a row names; only real cells may need more of them. */
const WIDEST_GRID = 1000;

function clampColumns(count = 0): number {
  return Math.min(WIDEST_GRID, Math.max(0, count));
}

function clampSpan(span = 1): number {
  return Math.max(1, clampColumns(span));
}

function withinGrid(cells: readonly StatedCell[], gridBefore: number | undefined): StatedCell[] {
  // Spans of 900, 900 and 900 become 900, 100 and 1: a cell keeps at least one column even when
  // none is left, so the sum can pass the limit.
  let leftCount = WIDEST_GRID - clampColumns(gridBefore);
  return cells.map((cell) => {
    const span = Math.max(1, Math.min(cell.span, leftCount));
    leftCount -= span;
    return span === cell.span ? cell : { ...cell, span };
  });
}

/** Older files keep the cells that a wide cell covers. */
function joinMerged(cells: readonly StatedCell[]): StatedCell[] {
  const joined: StatedCell[] = [];
  for (const cell of cells) {
    // A continued cell with none before it stays a cell of its own. Otherwise the first cell keeps
    // its element and look, only its span grows, and the content of the continued one is dropped.
    const last = joined.at(-1);
    if (cell.look.horizontalMerge === "continue" && last) {
      joined[joined.length - 1] = { ...last, span: clampSpan(last.span + cell.span) };
    } else joined.push(cell);
  }
  return joined;
}

function readRow(
  { element, look, cells }: StatedRow,
  row: number,
  rowCount: number,
  place: TablePlace,
  styles: CellStyles,
): TableRow {
  const { story } = place;
  const revision = revisionIn(child(element, "w:trPr"), "w:del", "w:ins");
  const outerRevision = story.revision;
  // Text further down takes its revision from the story, so the row's mark holds while its cells
  // are read and has to be put back before the next row.
  story.revision = revision ?? outerRevision;
  const exceptions = child(element, "w:tblPrEx");
  const exception = readTableLook(exceptions, story.part.drawing);
  const records = cells.map((cell, column) => {
    // `column` counts cells after joining, so a wide cell is a single step for column bands and
    // the last column.
    const cellPlace = { row, rowCount, column, columnCount: cells.length };
    return readCell(cell, styles.at(cellPlace, exception.borders), exception, place);
  });
  story.revision = outerRevision;
  return {
    cells: records,
    gridBefore: clampColumns(look.gridBefore) || undefined,
    gridAfter: clampColumns(look.gridAfter) || undefined,
    widthBefore: preferredWidth(look.widthBefore),
    widthAfter: preferredWidth(look.widthAfter),
    jc: look.justification ?? exception.justification,
    tblInd: pointsOf(exception.indent),
    cellSpacingPt: pointsOf(look.cellSpacing ?? exception.cellSpacing),
    height: look.height || undefined,
    heightRule: look.height ? look.heightRule : undefined,
    cantSplit: look.cantSplit || undefined,
    isHeader: look.isHeader || undefined,
    revision,
  };
}

function readCell(
  { element, look, span }: StatedCell,
  style: CellStyle,
  exception: TableLook,
  { story, table, margins }: TablePlace,
): TableCell {
  // The cell's own sides win over the style's. Diagonals get fields of their own, and inner lines
  // are dropped, as they have no place in a single cell.
  const { tl2br, tr2bl, ...sides } = { ...style.borders, ...look.borders };
  const { insideH, insideV, ...borders } = sides;
  const shading = look.shading ?? style.shading;
  // Strongest first: cell, row, table, style. The table's own margins join only where the style
  // has cell margins that they must beat; otherwise they stay on the table's record alone.
  const sets = [look.margins, exception.cellMargins, style.margins && margins, style.margins];
  const direction = look.textDirection ?? style.textDirection;
  const alignment = look.verticalAlignment ?? style.verticalAlignment;
  const revision = revisionIn(child(element, "w:tcPr"), "w:cellDel", "w:cellIns");
  const outerRevision = story.revision;
  // Content of a deleted row stays deleted, even if its cell carries an insertion mark.
  story.revision = isDeletion(outerRevision) ? outerRevision : (revision ?? outerRevision);
  const content = readContent(element, story, style.cascade);
  story.revision = outerRevision;
  // `vMerge` is true where a merge starts, false where it goes on and undefined without one.
  // Alignment `top` and direction `lrTb` are left undefined too.
  return {
    content,
    colSpan: span > 1 ? span : undefined,
    vMerge: look.verticalMerge && look.verticalMerge === "restart",
    ...preferredWidth(look.width),
    noWrap: (look.noWrap ?? style.noWrap) || undefined,
    vAlign: alignment === "top" ? undefined : alignment,
    background: shading?.color,
    borders: Object.keys(borders).length > 0 ? borders : undefined,
    tl2br,
    tr2bl,
    marginTop: marginOf("top", sets),
    marginBottom: marginOf("bottom", sets),
    marginLeft: marginOf("left", sets, table.bidiVisual),
    marginRight: marginOf("right", sets, table.bidiVisual),
    textDirection: direction === "lrTb" ? undefined : direction,
    hideMark: look.hideMark || undefined,
    revision,
  };
}

const emptyParagraph = element("w:p");

/** A cell ends with a paragraph, whatever a file says. */
function readContent(cell: XmlElement, story: Story, cascade: TextCascade): Block[] {
  const blocks = [...readBlocks(cell, story, cascade)];
  // Holds for an empty cell as well as for one that ends in a table.
  if (blocks.at(-1)?.type !== "paragraph") {
    blocks.push(readParagraph(emptyParagraph, story, cascade).record);
  }
  return blocks;
}
