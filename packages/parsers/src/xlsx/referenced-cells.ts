// The cells that charts name: "'My sheet'!$B$2:$B$9", several of them in brackets, or a
// name that the workbook gives them.

import { builtInFormat } from "@orvane/core/excel-number-format/built-in-formats";
import { columnName } from "@orvane/core/formulas/column-names";
import { LAST_COLUMN, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import { sheetKey } from "@orvane/core/formulas/sheet-names";
import { getOrMake } from "@orvane/core/get-or-make";
import type {
  CellRange,
  CellValue,
  RichText,
  SheetCell,
  WorkbookStyles,
} from "@orvane/core/models/workbook";
import { once } from "@orvane/core/once";
import type { CellPoint, CellReader } from "../chart/cell-points.ts";
import { MOST_POINTS } from "../chart/stored-points.ts";
import { ParserLimitError } from "../package/parser-limits.ts";
import { readCellRange } from "./cell-places.ts";
import { readStyles } from "./cell-styles.ts";
import type { WorkbookFile } from "./workbook-file.ts";

/**
 * Finds the cells that a formula names and tells their points, which of them are hidden, and the
 * number format of the first. A formula is split into areas, those on unknown sheets are dropped,
 * and whole columns are cut to the rows in use before the areas become lists. Points need the
 * parsed rows of a sheet, while hidden marks and formats mostly get by with a search of its
 * markup. Both are kept by sheet for as long as the reader lives, and styles and shared strings
 * are fetched on first use.
 */
type SheetCells = ReadonlyMap<number, ReadonlyMap<number, SheetCell>>;

/** What the markup of a sheet tells at a glance, which costs a tenth of taking it apart. */
interface Glance {
  /**
   * Rows and columns count from one, as in the areas they are compared with.
   */
  readonly hiddenRows: ReadonlySet<number>;
  readonly hiddenColumns: ReadonlySet<number>;
  /** The markup of its first cells. */
  readonly beginning: string;
}

/**
 * A rectangle on one sheet, whose last row and column belong to it.
 */
interface Area extends CellRange {
  /** The key of the sheet's name. */
  readonly sheet: string;
}

/**
 * Stands in for a cell that isn't stored, so that the points after it keep their positions in the
 * list.
 */
export const emptyPoint = { text: undefined, isNumeric: false, formatCode: "General" } as const;

export function cellReader(workbook: WorkbookFile): CellReader {
  const sheets = new Map<string, SheetCells | undefined>();
  const cellsOf = (name: string) => {
    // The map is asked with has because undefined is an answer too: a sheet that couldn't be read
    // isn't tried again.
    if (!sheets.has(name)) sheets.set(name, readCells(workbook, name));
    return sheets.get(name);
  };
  const glances = new Map<string, Glance>();
  const glanceAt = (name: string) => getOrMake(glances, name, () => lookAt(workbook, name));
  const styles = once(() => readStyles(workbook.readFirst("styles"), workbook.colors));
  const describe = once(() => pointReader(styles(), () => workbook.readSharedStrings()));
  const formatCodeOf = once(() => formatReader(styles()));
  const knownAreas = (formula: string) =>
    areasOf(workbook, formula).filter(
      ({ sheet }) => workbook.partOfSheetNamed(sheet) !== undefined,
    );
  /** Whole columns end with the last row that holds anything. */
  const withinSheet = (area: Area): Area => {
    // B:B arrives as B1 to the last possible row; if the sheet's last stored row is 40, it ends
    // there. Without any rows only the first one remains. The rows are reduced rather than spread
    // into one call, which could have too many arguments.
    if (area.endRow < LAST_ROW) return area;
    const rows = [...(cellsOf(area.sheet)?.keys() ?? [])];
    const endRow = rows.reduce((last, row) => Math.max(last, row), area.startRow);
    return { ...area, endRow };
  };
  return {
    hasNewerPoints: workbook.wantsResults,
    areOfLongSheet: (formula) => knownAreas(formula).some(({ sheet }) => workbook.isLong(sheet)),
    usesDate1904: workbook.usesDate1904,
    read: (formula) =>
      columnsOf(knownAreas(formula).map(withinSheet), (area, col) => {
        // Undefined for a sheet that is too large, whose points then all come out empty.
        const rows = cellsOf(area.sheet);
        const pointOf = describe();
        return rowsOf(area).map((row) => {
          const cell = rows?.get(row)?.get(col);
          return cell ? pointOf(cell) : emptyPoint;
        });
      }),
    readHidden: (formula) => {
      const areas = knownAreas(formula);
      // Asked before withinSheet, which would parse the sheet for whole columns. The empty result
      // means that nothing is hidden.
      const hidesNothing = areas.every(({ sheet }) => {
        const { hiddenRows, hiddenColumns } = glanceAt(sheet);
        return hiddenRows.size + hiddenColumns.size === 0;
      });
      if (hidesNothing) return [];
      // The areas are cut and split just as in read, so each mark lies at the index of its point.
      return columnsOf(areas.map(withinSheet), (area, col) => {
        const { hiddenRows, hiddenColumns } = glanceAt(area.sheet);
        return rowsOf(area).map((row) => hiddenColumns.has(col) || hiddenRows.has(row));
      });
    },
    formatOf: (formula) => {
      const [area] = knownAreas(formula);
      if (!area) return undefined;
      // Only the first cell of the first area counts, for example "B2", which is then searched as
      // the r attribute of a cell's tag.
      const place = `${columnName(area.startCol)}${area.startRow}`;
      const cell = new RegExp(`<(?:\\w+:)?c\\s[^<>]*\\br=["']${place}["'][^<>]*>`);
      const [found = ""] = cell.exec(glanceAt(area.sheet).beginning) ?? [];
      // A cell that isn't in the beginning of the markup, or has no style of its own, takes the
      // format of style 0.
      return formatCodeOf()(Number(/\ss=["'](\d+)["']/.exec(found)?.[1] ?? 0));
    },
  };
}

/** A single row of cells is one list, as a single column is. */
export function columnsOf<Range extends CellRange, Point>(
  areas: readonly Range[],
  pointsOf: (area: Range, col: number) => readonly Point[],
): Point[][] {
  const columns: Point[][] = [];
  // Shared by all areas. It is tested before each column, so the last one may go beyond it.
  let room = MOST_POINTS;
  for (const area of areas) {
    const isRow = area.startRow === area.endRow;
    for (let col = area.startCol; col <= area.endCol && room > 0; col += 1) {
      const points = pointsOf(area, col);
      // A column without points costs one as well, which bounds the loop over wide areas.
      room -= Math.max(1, points.length);
      const last = columns.at(-1);
      // B2:D2 gives three columns of one point, which are joined into a list of three. This
      // reaches across areas too: the single cell B9 after B2:B4 becomes the fourth point of that
      // list.
      if (isRow && last) last.push(...points);
      else columns.push([...points]);
    }
  }
  return columns;
}

export function rowsOf({ startRow, endRow }: CellRange): number[] {
  // Both ends count: rows 2 to 9 make 8. The limit keeps a range of whole columns from filling
  // memory.
  const count = Math.min(endRow - startRow, MOST_POINTS) + 1;
  return Array.from({ length: count }, (_, at) => startRow + at);
}

/**
 * After the name a space or the end of the tag must follow, so the cols element around the columns
 * isn't taken for one.
 */
const rowOrColumn = /<(?:\w+:)?(row|col)(\s[^<>]*)?>/g;
const isHidden = /\shidden=["'](?:1|true)["']/;

/** The data of charts begins near the top of its sheet. */
const BYTES_OF_BEGINNING = 256 * 1024;

function lookAt(workbook: WorkbookFile, name: string): Glance {
  const hiddenRows = new Set<number>();
  const hiddenColumns = new Set<number>();
  const part = workbook.partOfSheetNamed(name);
  const bytes = part === undefined ? new Uint8Array() : workbook.file.read(part);
  const markup = new TextDecoder().decode(bytes);
  // A part of a text would keep all of it.
  const beginning = new TextDecoder().decode(bytes.subarray(0, BYTES_OF_BEGINNING));
  const glance = { hiddenRows, hiddenColumns, beginning };
  // Most of the work is spared where the attribute occurs nowhere.
  if (!isHidden.test(markup)) return glance;
  let row = 0;
  // A budget for all col elements together, so many overlapping ones can't repeat the full width
  // each time.
  let columnsLeft = LAST_COLUMN;
  for (const [, kind, attributes = ""] of markup.matchAll(rowOrColumn)) {
    const numberOf = (attribute: string) => {
      const value = new RegExp(`\\s${attribute}=["'](\\d+)["']`).exec(attributes)?.[1];
      return value === undefined ? undefined : Number(value);
    };
    if (kind === "row") {
      // Visible rows are counted too, since a row without a number follows the one before it:
      // after r="5" comes 6.
      row = numberOf("r") ?? row + 1;
      if (isHidden.test(attributes)) hiddenRows.add(row);
    } else if (isHidden.test(attributes)) {
      // Without a max the loop doesn't run. A min of 3 and a max of 5 hide columns 3, 4 and 5.
      const last = Math.min(LAST_COLUMN, numberOf("max") ?? 0);
      for (let col = numberOf("min") ?? 1; col <= last && columnsLeft > 0; col += 1) {
        hiddenColumns.add(col);
        columnsLeft -= 1;
      }
    }
  }
  return glance;
}

/** A chart whose cells are too many goes without them: the sheet around it is still to be seen. */
function readCells(workbook: WorkbookFile, name: string): SheetCells | undefined {
  const rows = new Map<number, ReadonlyMap<number, SheetCell>>();
  try {
    const found = workbook.rowsOf(name);
    if (!found) return undefined;
    for (const { index, cells } of found)
      rows.set(index, new Map(cells.map((cell) => [cell.col, cell])));
    return rows;
  } catch (failure) {
    // Rows gathered up to the limit are given up as well, so no chart shows a part of its data as
    // if it were all.
    if (failure instanceof ParserLimitError) return undefined;
    throw failure;
  }
}

type NumberFormats = Pick<WorkbookStyles, "cellXfs" | "numFmts">;

function formatReader({ cellXfs, numFmts }: NumberFormats): (styleIndex: number) => string {
  const codes = new Map(numFmts.map(({ numFmtId, formatCode }) => [numFmtId, formatCode]));
  return (styleIndex) => {
    // A style that doesn't exist counts as format 0. Codes of the workbook go before the built-in
    // ones.
    const id = cellXfs[styleIndex]?.numFmtId ?? 0;
    return codes.get(id) ?? builtInFormat(id);
  };
}

/**
 * Makes a function that describes one cell after another. The shared strings are read when the
 * first cell refers to them, so a sheet of numbers does without.
 */
export function pointReader(
  styles: NumberFormats,
  readStrings: () => readonly RichText[],
): (cell: SheetCell) => CellPoint {
  const strings = once(readStrings);
  const formatCodeOf = formatReader(styles);
  const textOf = (value: CellValue): string | undefined => {
    switch (value.type) {
      case "text":
        return value.text;
      case "shared":
        return strings()[value.si]?.text;
      case "number":
        return String(value.number);
      // Booleans become "1" and "0" because they are marked as numeric below.
      case "boolean":
        return value.boolean ? "1" : "0";
      default:
        return undefined;
    }
  };
  return ({ value, styleIndex = 0 }) => ({
    text: textOf(value),
    isNumeric: value.type === "number" || value.type === "boolean",
    formatCode: formatCodeOf(styleIndex),
  });
}

/**
 * Areas are searched only in this many letters from the start, which bounds the work on a long
 * formula.
 */
const LONGEST_FORMULA = 2000;
/** Sheet names stand in quotes where they hold more than letters; a quote is doubled. */
const areaText = /(?:'((?:[^']|'')+)'|([^'!,()]+))!([^,()!]+)/g;
/**
 * "$B:$C" is split into "$B" and "$C", to which the first and the last row are added.
 */
const wholeColumns = /^(\$?[a-z]{1,3}):(\$?[a-z]{1,3})$/i;

/**
 * Names are resolved one level deep. With isNamed set, the function returns what it finds in the
 * text, so a name that refers to itself can't loop here.
 */
function areasOf(workbook: WorkbookFile, formula: string, isNamed = false): Area[] {
  const areas: Area[] = [];
  for (const [, quoted, plain = "", cells] of formula
    .slice(0, LONGEST_FORMULA)
    .matchAll(areaText)) {
    const range = readCellRange(
      cells?.replace(wholeColumns, (_, first, last) => `${first}1:${last}${LAST_ROW}`),
    );
    const sheet = quoted?.replaceAll("''", "'") ?? plain.trim();
    if (range) areas.push({ ...range, sheet: sheetKey(sheet) });
  }
  if (areas.length > 0 || isNamed) return areas;
  const end = formula.lastIndexOf("!") + 1;
  const sheet = formula
    .slice(0, end)
    .replace(/^'(.*)'!$/s, "$1!")
    .replaceAll("''", "'");
  // Names of a single sheet are looked up with it: "'My sheet'!Sales" becomes "My sheet!SALES".
  // Without an exclamation mark the sheet's part is empty.
  const definition = workbook.results.names.find(sheet + formula.slice(end).toUpperCase(), "");
  if (definition === undefined) return [];
  const named = areasOf(workbook, definition, true);
  // A call makes the areas mere arguments: in "OFFSET(Data!$A$1,0,0,5)" the cell A1 is not the
  // answer. The bracket around a list of areas follows no letter and doesn't count as a call.
  const isPlain = named.length > 0 && !/[\w.]\(/.test(definition);
  return isPlain ? named : areaFound(workbook, definition, named);
}

/** Names may stand for others, or for ranges that grow: "OFFSET(Data!$A$1,0,0,COUNT(…))". */
function areaFound(workbook: WorkbookFile, formula: string, [named]: readonly Area[]): Area[] {
  // The formula is worked out as seen from the sheet it mentions first, or else from the first of
  // the workbook. That sheet also serves when the range found names none.
  const own = named?.sheet ?? workbook.sheets[0]?.name ?? "";
  const range = workbook.results.rangeFoundBy(formula, own);
  if (!range) return [];
  const { from, to, sheet = own } = range;
  const [startRow, startCol] = [from.row, from.column];
  return [{ startRow, startCol, endRow: to.row, endCol: to.column, sheet: sheetKey(sheet) }];
}
