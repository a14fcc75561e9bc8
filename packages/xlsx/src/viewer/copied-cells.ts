// Picked cells as other programs take them: as text, with tabs between columns and lines for
// rows, and as a table with their looks, links and the numbers behind what is shown. What is hidden,
// such as the rows that a filter took away, is not copied.

import { entryOf } from "@orvane/core/entry-of";
import { getOrMake } from "@orvane/core/get-or-make";
import type { CellFont, CellRange, SheetCell } from "@orvane/core/models/workbook";
import { markupText } from "@orvane/core/text/markup-text";
import type { CellBook, CellLook, CellText } from "../sheet/cell-book.ts";
import type { ShownLook } from "../sheet/conditional-looks.ts";
import { MergedBeside } from "../sheet/merged-beside.ts";
import { cellsOfRow, type OpenSheet, shownLook, shownText } from "../sheet/open-sheet.ts";
import type { SheetLinks } from "../sheet/sheet-links.ts";
import { usualFormat } from "./usual-formats.ts";

interface CopiedCell {
  readonly row: number;
  readonly col: number;
  readonly cell: SheetCell | undefined;
  /** The merged cells that this is one of. */
  readonly spans: Spans | undefined;
}

/** What of merged cells is copied, from the first place that is shown. */
interface Spans {
  readonly row: number | undefined;
  readonly col: number | undefined;
  readonly rows: number;
  readonly columns: number;
}

export interface CopiedCells {
  readonly text: string;
  /**
   * Markup, in which each spreadsheet finds the numbers and their formats in its own way. Very many
   * cells have none: it takes ten times the room of their text, and minutes to be read.
   */
  readonly table?: string;
  /** The rows behind this one are missing: a text can't be as long as all of them. */
  readonly lastRow?: number;
}

const MANY_CELLS = 300_000;
/** Cells may also be few and long. Two million of usual ones stay far below this. */
const MOST_LETTERS = 64 * 1024 * 1024;
const MOST_LETTERS_OF_TABLE = 16 * 1024 * 1024;

/** So many that the page can't wait for them. */
export function areMany({ rows, columns }: OpenSheet, range: CellRange): boolean {
  const { startRow, endRow, startCol, endCol } = range;
  return rows.countShown(startRow, endRow) * columns.countShown(startCol, endCol) > MANY_CELLS;
}

/**
 * Both at once, and in steps: there may be millions of cells. Each row is joined when it is read,
 * since text that grows by additions keeps all of its pieces.
 */
export function* copyCells(
  sheet: OpenSheet,
  cells: CellBook,
  links: SheetLinks,
  range: CellRange,
): Generator<void, CopiedCells> {
  const usual = cells.lookOf().font;
  const namespace = 'xmlns:x="urn:schemas-microsoft-com:office:excel"';
  const style = `border-collapse:collapse;white-space:pre;font:${cssFont(usual)}`;
  const direction = sheet.columns.isMirrored ? ' dir="rtl"' : "";
  let hasTable = !areMany(sheet, range);
  let letters = 0;
  const lines: string[] = [];
  let table = [
    `<meta charset="utf-8"><table ${namespace}${direction} style="${markupText(style)}">`,
  ];
  const copied = (rest?: Pick<CopiedCells, "lastRow">): CopiedCells => ({
    text: lines.join("\n"),
    ...(hasTable && { table: [...table, "</table>"].join("") }),
    ...rest,
  });
  for (const places of copiedRows(sheet, range)) {
    const line: string[] = [];
    const written: string[] = [];
    for (const place of places) {
      const { row, col, cell } = place;
      const look = shownLook(sheet, cells, row, col, cell);
      // Other programs know truths, but no ticks in check boxes.
      const plainLook = { numberFormat: look.numberFormat };
      const text = cell && shownText(sheet, cells, cell, plainLook);
      line.push(quoted(text?.text ?? ""));
      letters += text?.text.length ?? 0;
      if (letters > MOST_LETTERS) return copied({ lastRow: row - 1 });
      if (hasTable && letters > MOST_LETTERS_OF_TABLE) {
        hasTable = false;
        table = [];
      }
      if (!hasTable) continue;
      const shown = look.hidesValue ? undefined : text;
      const address = cell && shown && links.sharedAddress(cell);
      // A number that its format hides would go along unseen.
      const told = text?.text ? place : { ...place, cell: undefined };
      written.push(tableCell(told, look, shown, address, cells, usual));
    }
    lines.push(line.join("\t"));
    if (hasTable) table.push(["<tr>", ...written, "</tr>"].join(""));
    yield;
  }
  return copied();
}

/** Only where the text would be taken for several cells, or its first quote for one of these. */
function quoted(text: string): string {
  return /^"|[\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

function* copiedRows(sheet: OpenSheet, range: CellRange): Generator<CopiedCell[]> {
  const columns = sheet.columns.shownPlaces(range.startCol, range.endCol);
  const moved = movedCells(sheet);
  const merged = new MergedBeside(
    sheet.worksheet.mergeCells
      .filter(({ startRow, endRow }) => startRow <= range.endRow && endRow >= range.startRow)
      .map((one) => ({ ...one, spans: spansOf(sheet, one, range) })),
  );
  for (const row of sheet.rows.shownPlaces(range.startRow, range.endRow)) {
    // Rows in sight keep their cells by columns. These are seen once.
    const { cells = [] } = sheet.rowsByIndex.get(row) ?? {};
    const own = new Map(cells.map((cell) => [cell.col, cell]));
    const beside = merged.at(row);
    yield columns.map((col) => ({
      row,
      col,
      cell: (moved.size > 0 ? moved.get(`${row} ${col}`) : undefined) ?? own.get(col),
      spans: beside.find(({ startCol, endCol }) => startCol <= col && col <= endCol)?.spans,
    }));
  }
}

/** Merged cells show their text even where the first of them are hidden. */
function movedCells(sheet: OpenSheet): ReadonlyMap<string, SheetCell> {
  const { columns, rows, worksheet } = sheet;
  const moved = new Map<string, SheetCell>();
  for (const { startRow, startCol, endRow, endCol } of worksheet.mergeCells) {
    if (rows.size(startRow) > 0 && columns.size(startCol) > 0) continue;
    const row = rows.firstShown(startRow, endRow);
    const col = columns.firstShown(startCol, endCol);
    const cell = cellsOfRow(sheet, startRow).get(startCol);
    if (cell) moved.set(`${row} ${col}`, cell);
  }
  return moved;
}

function tableCell(
  { row, col, cell, spans }: CopiedCell,
  look: ShownLook,
  text: CellText | undefined,
  address: string | undefined,
  { usesDate1904, regionalFormat }: CellBook,
  usual: CellFont,
): string {
  if (spans && (spans.row !== row || spans.col !== col)) return "";
  // Days that count from another one would be taken for others.
  const isForeign = usesDate1904 && /[ymdhs]/i.test(look.numberFormat);
  const format = isForeign ? undefined : formatOf(cell, text, look);
  const number = cell?.value.type === "number" && !isForeign ? cell.value.number : undefined;
  const across = spans && spans.columns > 1 ? ` colspan="${spans.columns}"` : "";
  const down = spans && spans.rows > 1 ? ` rowspan="${spans.rows}"` : "";
  const value = number === undefined ? "" : ` x:num="${number}" sdval="${number}"`;
  const attributes = `${across}${down}${value}${lookAttributes(look, text?.side, format, usual, regionalFormat)}`;
  const written = text ? letters(text, look.font) : "";
  const linked = address ? `<a href="${markupText(address)}">${written}</a>` : written;
  return `<td${attributes}>${linked}</td>`;
}

/** Nearly all cells share theirs with others. */
const knownAttributes = new WeakMap<CellLook, Map<string, string>>();

function lookAttributes(
  look: CellLook,
  side: CellText["side"] | undefined,
  format: string | undefined,
  usual: CellFont,
  region: string,
): string {
  const known = getOrMake(knownAttributes, look, () => new Map());
  const key = `${side} ${format}`;
  return getOrMake(known, key, () => {
    const { patternType, fgColor, bgColor } = look.fill;
    const ground = patternType === "none" ? undefined : (fgColor ?? bgColor);
    const ownFormat = format && format !== "General" && `mso-number-format:${cssText(format)}`;
    const style = [styleOf(look, side, usual), ownFormat];
    const attributes = {
      // The first number is the language in which the value is written. Without it, some read the text.
      sdnum: format && `1033;${usualFormat(format, region)}`,
      bgcolor: ground && `#${ground}`,
      style: style.filter(Boolean).join(";"),
    };
    return Object.entries(attributes)
      .map(([name, value]) => (value ? ` ${name}="${markupText(value)}"` : ""))
      .join("");
  });
}

/** Some spreadsheets know these elements, but no styles. */
function letters({ text, color }: CellText, font: CellFont): string {
  const written = markupText(text).replaceAll("\n", "<br>");
  const ink = color ?? (font.color && font.color !== "000000" ? `#${font.color}` : undefined);
  const colored = ink ? `<font color="${markupText(ink)}">${written}</font>` : written;
  const kinds = [font.bold && "b", font.italic && "i", font.underline && "u", font.strike && "s"];
  return kinds.reduce<string>(
    (inner, kind) => (kind ? `<${kind}>${inner}</${kind}>` : inner),
    colored,
  );
}

function spansOf({ rows, columns }: OpenSheet, merged: CellRange, range: CellRange): Spans {
  const across = [
    Math.max(merged.startCol, range.startCol),
    Math.min(merged.endCol, range.endCol),
  ] as const;
  const down = [
    Math.max(merged.startRow, range.startRow),
    Math.min(merged.endRow, range.endRow),
  ] as const;
  return {
    row: rows.firstShown(...down),
    col: columns.firstShown(...across),
    rows: rows.countShown(...down),
    columns: columns.countShown(...across),
  };
}

/** Texts such as "007" or "=1+1" stay texts. */
function formatOf(
  cell: SheetCell | undefined,
  text: CellText | undefined,
  { numberFormat }: CellLook,
): string | undefined {
  const type = cell?.value.type;
  if (type === "number") return numberFormat;
  const isText = type === "text" || type === "shared";
  return isText && /^\s*[-+=@(.]*\d|^\s*[-+=@]/.test(text?.text ?? "") ? "@" : undefined;
}

const lineWidths: Readonly<Record<string, number>> = { thick: 3, double: 3 };

/** Most cells say nothing that their table doesn't. */
function styleOf(
  { font, borders, format }: CellLook,
  textSide: CellText["side"] | undefined,
  usual: CellFont,
): string {
  const lines = (["left", "right", "top", "bottom"] as const).flatMap((side) => {
    const border = borders[side];
    if (!border) return [];
    const { style, color } = border;
    const width = style.startsWith("medium") ? 2 : (entryOf(lineWidths, style) ?? 1);
    const kind = style === "double" ? "double" : /dash/i.test(style) ? "dashed" : "solid";
    return [`border-${side}:${width}px ${kind} #${color ?? "000000"}`];
  });
  const isAligned = /^(?:left|center|right|justify)$/.test(format.alignH ?? "");
  const side = isAligned ? format.alignH : textSide;
  const upright = format.alignV === "center" ? "middle" : format.alignV;
  return [
    (font.name !== usual.name || font.size !== usual.size) && `font:${cssFont(font)}`,
    side && side !== "left" && `text-align:${side}`,
    upright && `vertical-align:${upright}`,
    format.wrapText && "white-space:pre-wrap",
    ...lines,
  ]
    .filter(Boolean)
    .join(";");
}

function cssFont({ size, name }: CellFont): string {
  return `${size}pt ${cssText(name)}`;
}

function cssText(text: string): string {
  return `"${text.replace(/["\\\n]/g, (sign) => `\\${sign.charCodeAt(0).toString(16).padStart(4, "0")}`)}"`;
}
