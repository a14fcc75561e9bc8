// Tables of slides. A record holds one cell for each column of each row, covered ones
// included. Where two cells meet, both get the same line: the one that was set directly,
// or else that of the stronger part of the table's style.

import type { Line } from "@orvane/core/drawingml/drawing-records";
import type { SlideCell, TableElement, TextBody } from "@orvane/core/models/slide";
import type { DrawingContext } from "../drawing/drawing-context.ts";
import { readFill } from "../drawing/fills.ts";
import { firstStated } from "../drawing/first-stated.ts";
import type { Frame } from "../drawing/frames.ts";
import { readLine } from "../drawing/lines.ts";
import { emuAttribute } from "../drawing/measures.ts";
import { element } from "../xml/build-element.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { builtInTableStyle } from "./built-in-table-styles.ts";
import { withLook } from "./shape-text.ts";
import type { DrawingScope, SheetView } from "./slide-scope.ts";
import {
  type Area,
  areaFill,
  areaLine,
  areaText,
  type Side,
  type StyledArea,
  styledAreas,
  styleFill,
} from "./table-styles.ts";
import { listLevels } from "./text/list-levels.ts";
import { readTextBody } from "./text/text-body.ts";
import type { TextLook } from "./text/text-look.ts";

/** A row without cells is short in the file but not in the record. */
const MOST_CELLS = 100_000;

/**
 * `strength` is the index of the style part in the cell's own list, `DIRECT` for a line set on the
 * cell, or -1 for nothing stated. A null line with a strength of 0 or more is a statement too: it
 * says that there is no line, and it can win over a weaker one.
 */
interface Border {
  readonly line: Line | null;
  readonly strength: number;
}

/**
 * A plan exists only for a cell that is not covered by another. `area` takes in the whole merged
 * range, while `parts` are those of its top left corner. The entries of `borders` are replaced
 * while shared edges are settled.
 */
interface PlannedCell {
  readonly element: XmlElement;
  readonly area: Area;
  readonly parts: readonly StyledArea[];
  readonly borders: Record<Side, Border>;
}

/** Reads an `a:tbl`. */
export function readTable(
  table: XmlElement,
  frame: Frame,
  view: SheetView,
  scope: DrawingScope,
): Omit<TableElement, "id"> {
  const { context } = view;
  const properties = child(table, "a:tblPr");
  const cols = childrenOf(child(table, "a:tblGrid"), "a:gridCol")
    .slice(0, MOST_CELLS)
    .map((column) => Math.max(0, emuAttribute(column, "w") ?? 0));
  // Limits the product of rows and columns: three columns leave room for 33,333 rows. The
  // `Math.max` keeps a table without columns from dividing by zero.
  const rows = childrenOf(table, "a:tr").slice(0, MOST_CELLS / Math.max(1, cols.length));
  const style = findStyle(properties, scope);
  const parts = styledAreas(style, { rows: rows.length, columns: cols.length, properties });
  // All rows are laid out by column first, because a row span has to look at the rows below.
  const cells = rows.map((row) => cellsByColumn(row, cols.length));
  const grid = cells.map((row, top) =>
    row.map((element, left): PlannedCell | undefined => {
      if (!element || isCovered(element, "hMerge") || isCovered(element, "vMerge"))
        return undefined;
      const area: Area = {
        top,
        left,
        bottom: top + span(element, "rowSpan", (step) => cells[top + step]?.[left]) - 1,
        right: left + span(element, "gridSpan", (step) => row[left + step]) - 1,
      };
      const cellParts = parts(top, left);
      return {
        element,
        area,
        parts: cellParts,
        borders: readBorders(element, area, cellParts, context),
      };
    }),
  );
  // Has to come after the whole grid is planned, since it looks at neighbours, and before
  // `readCell` copies the lines into the record.
  for (const cell of grid.flat()) if (cell) settleSharedBorders(cell, grid);

  return {
    type: "table",
    ...frame,
    cols,
    rows: rows.map((row, top) => ({
      height: Math.max(0, emuAttribute(row, "h") ?? 0),
      cells: cols.map((_width, left) => {
        const cell = grid[top]?.[left];
        // A covered cell has no plan, so its record is made from the written cell and tells just
        // how it is merged.
        return cell ? readCell(cell, view, scope) : coveredCell(cells[top]?.[left]);
      }),
    })),
    background: readFill(properties, context) ?? styleFill(child(style, "a:tblBg"), context),
    ...(booleanAttribute(properties, "rtl") && { rtl: true }),
    ...(booleanAttribute(properties, "firstRow") && { hasHeader: true }),
  };
}

function findStyle(
  properties: XmlElement | undefined,
  scope: DrawingScope,
): XmlElement | undefined {
  // A style written inside the table comes before one named by its id, and the deck's own styles
  // before the built-in ones. Without any style no part covers a cell, and just what is set
  // directly remains.
  const own = child(properties, "a:tableStyle");
  const id = child(properties, "a:tableStyleId")?.text.trim();
  return own ?? (id ? (scope.deck.tableStyles.get(id) ?? builtInTableStyle(id)) : undefined);
}

/**
 * One element stands in for all left out cells. Its `hMerge` makes `span` count it like a written
 * one.
 */
const coveredInRow = element("a:tc", { hMerge: 1 });

/** Some writers leave out the cells that a wide one covers. */
function cellsByColumn(row: XmlElement, columns: number): readonly (XmlElement | undefined)[] {
  const written = childrenOf(row, "a:tc");
  const cells: (XmlElement | undefined)[] = [];
  for (const [index, cell] of written.entries()) {
    if (cells.length >= columns) break;
    cells.push(cell);
    const next = written[index + 1];
    // A row is filled up only if it has too few cells and the next one does not say that it is
    // covered. In three columns, a cell with `gridSpan` 2 followed by "b" gives the wide cell, a
    // covered one and "b", so that "b" lands in the third column.
    const isShort = written.length < columns && !(next && isCovered(next, "hMerge"));
    const left = isShort ? (numberAttribute(cell, "gridSpan") ?? 1) - 1 : 0;
    for (let step = 0; step < left && cells.length < columns; step++) cells.push(coveredInRow);
  }
  // Brings the row to the full number of columns, so that an index in it is a column of the table.
  while (cells.length < columns) cells.push(undefined);
  return cells;
}

function isCovered(cell: XmlElement, direction: "hMerge" | "vMerge"): boolean {
  return booleanAttribute(cell, direction) === true;
}

/** No further than the neighbours in that direction say that they are covered. */
function span(
  cell: XmlElement,
  name: "gridSpan" | "rowSpan",
  neighbour: (step: number) => XmlElement | undefined,
): number {
  // The stated span is just an upper limit. A `rowSpan` of 9 with one covered cell below gives 2,
  // and a value of 0 or less still gives 1.
  const wanted = numberAttribute(cell, name) ?? 1;
  let length = 1;
  for (; length < wanted; length++) {
    const next = neighbour(length);
    if (!next || !isCovered(next, name === "gridSpan" ? "hMerge" : "vMerge")) break;
  }
  return length;
}

function coveredCell(cell: XmlElement | undefined): SlideCell {
  if (!cell) return {};
  return {
    ...(booleanAttribute(cell, "hMerge") && { hMerge: true }),
    ...(booleanAttribute(cell, "vMerge") && { vMerge: true }),
  };
}

const directNames = { left: "a:lnL", right: "a:lnR", top: "a:lnT", bottom: "a:lnB" } as const;
/**
 * Must be above any index in a cell's list of parts; `styledAreas` adds at most eleven, so the
 * highest index is 10.
 */
const DIRECT = 100;

function readBorders(
  cell: XmlElement,
  area: Area,
  parts: readonly StyledArea[],
  context: DrawingContext,
): PlannedCell["borders"] {
  const border = (side: Side): Border => {
    const element = child(child(cell, "a:tcPr"), directNames[side]);
    // A direct element that yields no line still counts as `DIRECT`, which keeps the style's line
    // away.
    if (element) return { line: readLine([{ element, context }]) ?? null, strength: DIRECT };
    // Goes from the strongest part to the weakest and stops at the first that has a line for this
    // side.
    for (let strength = parts.length - 1; strength >= 0; strength--) {
      const part = parts[strength];
      const line = part && areaLine(part, area, side, context);
      if (line) return { line: readLine([line]) ?? null, strength };
    }
    return { line: null, strength: -1 };
  };
  return {
    left: border("left"),
    right: border("right"),
    top: border("top"),
    bottom: border("bottom"),
  };
}

type Grid = readonly (readonly (PlannedCell | undefined)[])[];

/** The cell shares borders with its neighbours below and to the right. */
function settleSharedBorders(cell: PlannedCell, grid: Grid): void {
  const { top, bottom, left, right } = cell.area;
  // Below the last row there is nothing to settle. Covered places in the range are undefined, and
  // `settle` passes over them.
  const below = grid[bottom + 1]?.slice(left, right + 1) ?? [];
  settle(cell, "bottom", below, "top", ["left", "right"]);
  const beside = grid.slice(top, bottom + 1).map((row) => row[right + 1]);
  settle(cell, "right", beside, "left", ["top", "bottom"]);
}

/** A long edge keeps its line beside short ones, but where one of these is stronger. */
function settle(
  cell: PlannedCell,
  side: Side,
  neighbours: readonly (PlannedCell | undefined)[],
  facing: Side,
  [start, end]: readonly [Side, Side],
): void {
  const covers = (one: Area, inner: Area) => one[start] <= inner[start] && one[end] >= inner[end];
  let isWhole = true;
  for (const neighbour of neighbours) {
    if (!neighbour) continue;
    // Read anew for each neighbour, because an earlier one may have replaced the cell's line.
    const [own, other] = [cell.borders[side], neighbour.borders[facing]];
    if (!isStronger(other, own)) {
      // A neighbour that reaches beyond this cell keeps its line, as the cell's line would be
      // wrong for the rest of its edge.
      if (covers(cell.area, neighbour.area)) neighbour.borders[facing] = own;
    } else if (covers(neighbour.area, cell.area)) cell.borders[side] = other;
    else isWhole = false;
  }
  // Each neighbour then tells the line along its own part of the edge.
  const isShared = neighbours.every((neighbour) => neighbour && covers(cell.area, neighbour.area));
  // With a blue line under three columns and a stronger red one on the middle cell below, the long
  // edge becomes null and the cells below carry blue, red, blue. If a neighbour is missing or
  // reaches further, the line stays here, since nobody else would tell it in full.
  if (!isWhole && isShared) cell.borders[side] = { line: null, strength: -1 };
}

/** If two lines were both set directly, the wider one stays in sight. */
function isStronger(one: Border, other: Border): boolean {
  if (one.strength !== other.strength) return one.strength > other.strength;
  // Equal widths are not stronger, so on a tie the line of the upper or left cell goes to both.
  return (one.line?.width ?? 0) > (other.line?.width ?? 0);
}

function readCell(cell: PlannedCell, view: SheetView, scope: DrawingScope): SlideCell {
  const { element, area, parts, borders } = cell;
  const { context } = view;
  const properties = child(element, "a:tcPr");
  // The parts come weakest first, so what a stronger one states replaces what a weaker one said.
  const look: TextLook = Object.assign({}, ...parts.map((part) => areaText(part, context)));
  const textFill = look.fill ?? scope.levels.free(0).text.fill;
  const diagonal = (name: string) => {
    const line = child(properties, name);
    return line && readLine([{ element: line, context }]);
  };
  const [columns, rows] = [area.right - area.left + 1, area.bottom - area.top + 1];
  return {
    ...(columns > 1 && { gridSpan: columns }),
    ...(rows > 1 && { rowSpan: rows }),
    textBody: readCellText(element, look, view, scope),
    fill:
      readFill(properties, context) ??
      firstStated(parts.toReversed(), (part) => areaFill(part, context)) ??
      null,
    textColor: textFill?.fillType === "solid" ? textFill.color : undefined,
    ...(attribute(properties, "horzOverflow") === "overflow" && { horzOverflow: "overflow" }),
    borderL: borders.left.line,
    borderR: borders.right.line,
    borderT: borders.top.line,
    borderB: borders.bottom.line,
    diagonalTl: diagonal("a:lnTlToBr"),
    diagonalTr: diagonal("a:lnBlToTr"),
  };
}

function readCellText(
  cell: XmlElement,
  look: TextLook,
  view: SheetView,
  scope: DrawingScope,
): TextBody | undefined {
  const body = child(cell, "a:txBody");
  if (!body) return undefined;
  const properties = child(cell, "a:tcPr");
  const list = child(body, "a:lstStyle");
  const { context, relationships } = view;
  const readLink = (link: XmlElement) => scope.readLink(link, relationships);
  // The style's text colour stands on the cell; only what the cell says itself may hide it.
  const base = withLook(scope.levels.free, { ...look, fill: undefined });
  const levels = listLevels(list ? [{ element: list, context }] : [], base);
  // The cell's properties go before those of the text body, and `flatMap` drops whichever is
  // missing.
  const frames = [properties, child(body, "a:bodyPr")].flatMap((frame) => frame ?? []);
  return {
    ...readTextBody(body, frames, { context, readLink, levels }),
    lIns: emuAttribute(properties, "marL") ?? 91_440,
    rIns: emuAttribute(properties, "marR") ?? 91_440,
    tIns: emuAttribute(properties, "marT") ?? 45_720,
    bIns: emuAttribute(properties, "marB") ?? 45_720,
  };
}
