// The cells that charts name: "'My sheet'!$B$2:$B$9", several of them in brackets, or a
// name that the workbook gives them.

import { builtInFormat } from "@orvane/core/excel-number-format/built-in-formats";
import type { CellRange, CellValue, SheetCell } from "@orvane/core/models/workbook";
import type { CellPoint, CellReader } from "../chart/cell-points.ts";
import { mostPoints } from "../chart/stored-points.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import { lastColumn, readCellRange } from "./cell-places.ts";
import { readStyles } from "./cell-styles.ts";
import { readRows } from "./sheet-cells.ts";
import type { WorkbookFile } from "./workbook-file.ts";

interface SheetCells {
  readonly rows: ReadonlyMap<number, ReadonlyMap<number, SheetCell>>;
  readonly hiddenRows: ReadonlySet<number>;
  readonly hiddenColumns: ReadonlySet<number>;
}

interface Area extends CellRange {
  readonly sheet: string;
}

const emptyPoint = { text: undefined, isNumeric: false, formatCode: "General" } as const;

export function cellReader(workbook: WorkbookFile, sheet: string, root: XmlElement): CellReader {
  const sheets = new Map<string, SheetCells | undefined>();
  const cellsOf = (name: string) => {
    if (!sheets.has(name))
      sheets.set(name, readCells(workbook, name, name === sheet ? root : undefined));
    return sheets.get(name);
  };
  const describe = lazily(() => pointReader(workbook));
  const hiding = new Map<string, boolean>();
  const mayHideCells = (name: string) => {
    const known = hiding.get(name) ?? namesHidden(workbook, name);
    hiding.set(name, known);
    return known;
  };
  const read: CellReader["read"] = (formula) => {
    const columns: CellPoint[][] = [];
    let room = mostPoints;
    for (const area of areasOf(workbook, formula)) {
      const cells = cellsOf(area.sheet);
      if (!cells) continue;
      const isRow = area.startRow === area.endRow;
      for (let col = area.startCol; col <= area.endCol && room > 0; col += 1) {
        const points = columnPoints(cells, area, col, describe());
        room -= Math.max(1, points.length);
        // A single row of cells is one list, as a single column is.
        const last = columns.at(-1);
        if (isRow && last) last.push(...points);
        else columns.push(points);
      }
    }
    return columns;
  };
  const mayHide = (formula: string) =>
    areasOf(workbook, formula).some((area) => mayHideCells(area.sheet));
  return { read, mayHide };
}

/** Whether the sheet's markup hides anything; it isn't taken apart for that. */
function namesHidden(workbook: WorkbookFile, name: string): boolean {
  const part = partOf(workbook, name);
  if (part === undefined) return false;
  return /\shidden=["'](?:1|true)["']/.test(new TextDecoder().decode(workbook.file.read(part)));
}

function partOf(workbook: WorkbookFile, name: string): string | undefined {
  const sheet = workbook.sheets.find((candidate) => candidate.name === name);
  return sheet && workbook.partOfSheet(sheet);
}

function columnPoints(
  { rows, hiddenRows, hiddenColumns }: SheetCells,
  { startRow, endRow }: CellRange,
  col: number,
  pointOf: (cell: SheetCell) => Omit<CellPoint, "isHidden">,
): CellPoint[] {
  const points: CellPoint[] = [];
  const lastRow = Math.min(endRow, startRow + mostPoints);
  for (let index = startRow; index <= lastRow; index += 1) {
    const cell = rows.get(index)?.get(col);
    const isHidden = hiddenRows.has(index) || hiddenColumns.has(col);
    points.push({ ...(cell ? pointOf(cell) : emptyPoint), isHidden });
  }
  return points;
}

function readCells(
  workbook: WorkbookFile,
  name: string,
  known: XmlElement | undefined,
): SheetCells | undefined {
  const part = partOf(workbook, name);
  const root = known ?? (part === undefined ? undefined : workbook.file.readXml(part));
  if (!root) return undefined;
  const rows = new Map<number, ReadonlyMap<number, SheetCell>>();
  const hiddenRows = new Set<number>();
  for (const { index, hidden, cells } of readRows(root, workbook.colors)) {
    rows.set(index, new Map(cells.map((cell) => [cell.col, cell])));
    if (hidden) hiddenRows.add(index);
  }
  const hiddenColumns = new Set<number>();
  for (const column of childrenOf(child(root, "x:cols"), "x:col")) {
    if (!booleanAttribute(column, "hidden")) continue;
    const last = Math.min(lastColumn, numberAttribute(column, "max") ?? 0);
    for (let col = numberAttribute(column, "min") ?? 1; col <= last; col += 1)
      hiddenColumns.add(col);
  }
  return { rows, hiddenRows, hiddenColumns };
}

function pointReader(workbook: WorkbookFile): (cell: SheetCell) => Omit<CellPoint, "isHidden"> {
  const { cellXfs, numFmts } = readStyles(workbook.readFirst("styles"), workbook.colors);
  const strings = lazily(() => workbook.readSharedStrings());
  const textOf = (value: CellValue): string | undefined => {
    switch (value.type) {
      case "text":
        return value.text;
      case "shared":
        return strings()[value.si]?.text;
      case "number":
        return String(value.number);
      case "boolean":
        return value.boolean ? "1" : "0";
      default:
        return undefined;
    }
  };
  return ({ value, styleIndex = 0 }) => {
    const id = cellXfs[styleIndex]?.numFmtId ?? 0;
    const own = numFmts.find(({ numFmtId }) => numFmtId === id)?.formatCode;
    return {
      text: textOf(value),
      isNumeric: value.type === "number" || value.type === "boolean",
      formatCode: own ?? builtInFormat(id),
    };
  };
}

/** Sheet names stand in quotes where they hold more than letters; a quote is doubled. */
const longestFormula = 2000;
const areaText = /(?:'((?:[^']|'')+)'|([^'!,()]+))!([^,()!]+)/g;

function areasOf(workbook: WorkbookFile, formula: string, isNamed = false): Area[] {
  const areas: Area[] = [];
  for (const [, quoted, plain = "", cells] of formula.slice(0, longestFormula).matchAll(areaText)) {
    const range = readCellRange(cells);
    if (range) areas.push({ ...range, sheet: quoted?.replaceAll("''", "'") ?? plain.trim() });
  }
  if (areas.length > 0 || isNamed) return areas;
  const name = formula.slice(formula.lastIndexOf("!") + 1).toLowerCase();
  const definition = childrenOf(child(workbook.root, "x:definedNames"), "x:definedName").find(
    (candidate) => attribute(candidate, "name")?.toLowerCase() === name,
  );
  return definition ? areasOf(workbook, definition.text, true) : [];
}

function lazily<Value>(make: () => Value): () => Value {
  let made: { readonly value: Value } | undefined;
  return () => {
    made ??= { value: make() };
    return made.value;
  };
}
