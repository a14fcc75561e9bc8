// A workbook of one sheet: a header, rows, totals that keep counting, and a column chart
// beside or below them. On paper, the header stands on each page.

import { isError } from "@orvane/core/formulas/values";
import { coreProperties, escapeXml, officePackage, relationNames, schemas } from "../package.ts";
import { textWidth } from "../text-width.ts";
import { type CellStyle, CellStyles } from "./cell-styles.ts";
import { storedFormula } from "./formulas/stored-formula.ts";
import { type Cell, columnName, partsOf, readableValue, type Sheet } from "./sheet.ts";
import { chartParts, chartPlace } from "./sheet-chart.ts";

const main = `${schemas}/spreadsheetml/2006/main`;
const sheetPrefix = "application/vnd.openxmlformats-officedocument.spreadsheetml";

/**
 * Column widths come first, because both the row heights and the chart's place are worked out from
 * them. rowsXml then fills styles and links as it writes each cell, so styles.xml and the link
 * lists below may only be read after it has run. Calling it later would leave the cells pointing
 * at styles and links that were never written.
 */
export function workbook(sheet: Sheet, author = ""): Uint8Array {
  const styles = new CellStyles();
  const links: { readonly place: string; readonly address: string }[] = [];
  const widths = columnWidths(sheet);
  const cells = rowsXml(sheet, widths, styles, links);
  // Math.max keeps the last column at index 0 when a sheet has no columns, so the ranges still
  // name a real cell. With 3 columns and 10 rows the table is $A$1:$C$11, the extra row being the
  // header.
  const [first, last] = ["A", columnName(Math.max(0, sheet.columns.length - 1))];
  const quoted = `'${escapeXml(sheet.name)}'`;
  const table = `${quoted}!$A$1:$${last}$${sheet.rows.length + 1}`;
  const place = sheet.chart && chartPlace(sheet, widths);
  // A chart beside its table gets a page of its own.
  const printed = place
    ? place.isBelow
      ? [
          `${quoted}!$A$1:$${columnName(Math.max(sheet.columns.length, place.right) - 1)}$${place.bottom + 1}`,
        ]
      : [
          table,
          `${quoted}!$${columnName(place.left)}$${place.top + 1}:$${columnName(place.right)}$${place.bottom + 1}`,
        ]
    : [table];
  // Wide tables are turned sideways, but those of more than 60 rows stay upright for longer. A
  // total width of 120 is landscape with 20 rows and portrait with 61. Either way fitToPage with
  // fitToHeight="0" shrinks the sheet to one page across and lets it run over as many pages down
  // as it needs.
  const isWide =
    widths.reduce((sum, width) => sum + width, 0) > (sheet.rows.length > 60 ? 140 : 95);
  // Without columns this is an empty string, and the cols element is then left out, since it may
  // not stand empty.
  const columns = widths
    .map((width, at) => `<col min="${at + 1}" max="${at + 1}" width="${width}" customWidth="1"/>`)
    .join("");
  // The r:id here and the relation ids further down are both counted from the same list, so link1
  // is the first link in both. Filtering or sorting one of them alone would send cells to wrong
  // addresses.
  const hyperlinks = links.map(
    ({ place }, at) => `<hyperlink ref="${place}" r:id="link${at + 1}"/>`,
  );
  // Relation ids count within their own part: rId1 is the worksheet for the workbook, and the
  // drawing for the worksheet. The format also fixes the order of the elements inside the
  // worksheet, so new ones can't simply be appended at the end.
  return officePackage(
    [
      {
        path: "xl/workbook.xml",
        contentType: `${sheetPrefix}.sheet.main+xml`,
        xml: `<workbook xmlns="${main}" xmlns:r="${relationNames}"><sheets><sheet name="${escapeXml(sheet.name)}" sheetId="1" r:id="rId1"/></sheets><definedNames><definedName name="_xlnm.Print_Area" localSheetId="0">${printed.join(",")}</definedName><definedName name="_xlnm.Print_Titles" localSheetId="0">${quoted}!$1:$1</definedName></definedNames><calcPr calcId="191029" fullCalcOnLoad="1"/></workbook>`,
        relations: [
          { id: "rId1", type: "worksheet", target: "worksheets/sheet1.xml" },
          { id: "rId2", type: "styles", target: "styles.xml" },
        ],
      },
      {
        path: "xl/worksheets/sheet1.xml",
        contentType: `${sheetPrefix}.worksheet+xml`,
        xml: [
          `<worksheet xmlns="${main}" xmlns:r="${relationNames}">`,
          '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>',
          `<dimension ref="${first}1:${last}${sheet.rows.length + 1}"/>`,
          `<sheetViews><sheetView showGridLines="0"${sheet.isRightToLeft ? ' rightToLeft="1"' : ""} workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews>`,
          `<sheetFormatPr defaultRowHeight="${ROW_HEIGHT}"/>`,
          columns && `<cols>${columns}</cols>`,
          `<sheetData>${cells}</sheetData>`,
          hyperlinks.length > 0 ? `<hyperlinks>${hyperlinks.join("")}</hyperlinks>` : "",
          '<pageMargins left="0.6" right="0.6" top="0.7" bottom="0.8" header="0.3" footer="0.4"/>',
          `<pageSetup paperSize="${sheet.paper === "letter" ? 1 : 9}" orientation="${isWide ? "landscape" : "portrait"}" fitToHeight="0"/>`,
          "<headerFooter><oddFooter>&amp;L&amp;A&amp;R&amp;P / &amp;N</oddFooter></headerFooter>",
          sheet.chart ? '<drawing r:id="rId1"/>' : "",
          "</worksheet>",
        ].join(""),
        relations: [
          ...(sheet.chart
            ? [{ id: "rId1", type: "drawing", target: "../drawings/drawing1.xml" }]
            : []),
          ...links.map(({ address }, at) => ({
            id: `link${at + 1}`,
            type: "hyperlink",
            target: address,
            isOutside: true,
          })),
        ],
      },
      { path: "xl/styles.xml", contentType: `${sheetPrefix}.styles+xml`, xml: styles.xml },
      ...(sheet.chart ? chartParts(sheet, sheet.chart, widths) : []),
    ],
    coreProperties(sheet.name, author),
  );
}

/** Cells have a way to write any sign by its number, as in "_x0041_": that isn't meant here. */
const cellText = (text: string) => escapeXml(text.replace(/_(?=x[\da-f]{4}_)/gi, "_x005F_"));

/** Points. */
const ROW_HEIGHT = 18;
/**
 * Points for each line of text. With the 3 added in rowsXml, one line comes to exactly ROW_HEIGHT.
 */
const LINE_HEIGHT = 15;
const WIDEST_TEXT = 48;
/** More than these no cell and no sheet can hold. */
export const MOST_IN_CELL = 32_767;
/**
 * Cells with links past this count still look like links, but get no address.
 */
const MOST_LINKS = 65_000;
/** Some programs show truths as 1 and 0 otherwise. */
const TRUTH_LOOK = '"TRUE";"TRUE";"FALSE"';

/** Widths count digits, with some room at the sides. */
function columnWidths({ columns, rows }: Sheet): readonly number[] {
  // Titles are given a tenth more than their measured width. One of width 12 counts as 13.2, and
  // the column becomes 14 + 4 = 18 wide if no cell needs more.
  const widths = columns.map(({ title }) => Math.min(WIDEST_TEXT, textWidth(title) * 1.1));
  for (const cells of rows)
    for (const [column, cell] of cells.entries()) {
      // Only the first 500 characters of a cell are measured, line by line, as its widest line
      // decides and not its whole length.
      const lines = readableValue(cell, columns[column]?.look).slice(0, 500).split("\n");
      for (const line of lines)
        widths[column] = Math.max(widths[column] ?? 0, Math.min(WIDEST_TEXT, textWidth(line)));
    }
  // Columns are from 8 to 52 wide: the 48 of WIDEST_TEXT and 4 for the sides.
  return widths.map((width) => Math.max(8, Math.ceil(width) + 4));
}

/** Numbers stand right, where they are more than the words beside them. */
function sideOf(cells: readonly Cell[]): "left" | "right" {
  // Text without a letter, such as "12-34", counts for neither side, and neither do empty cells or
  // truths. Numbers need a majority: 3 against 2 words go right, 2 against 2 go left, and so does
  // an empty column.
  const values = cells.map((cell) => partsOf(cell).value);
  const words = values.filter((value) => typeof value === "string" && /\p{L}/u.test(value));
  return values.filter((value) => typeof value === "number").length > words.length
    ? "right"
    : "left";
}

/**
 * Estimates how many lines a text takes once it is wrapped. Short text without breaks is let
 * through at once: it would fit even if each character were two units wide.
 */
function linesOf(text: string, width: number): number {
  if (text.length * 2 < width && !text.includes("\n")) return 1;
  // The slack of 0.1 keeps a slight overrun from costing a line: 41 units of Latin text in a width
  // of 20 give 2.05 - 0.1, so 2 lines and not 3. Text averaging more than 1.5 units a character
  // gets 5 percent added instead.
  const lines = text.split("\n").map((line) => {
    const own = textWidth(line);
    // Letters are narrower than they are counted; the signs of Chinese and its like aren't.
    return Math.ceil(own > line.length * 1.5 ? (own * 1.05) / width : own / width - 0.1);
  });
  // An empty line comes out as 0 above, but still takes up a line.
  return lines.reduce((sum, count) => sum + Math.max(1, count), 0);
}

/** The rest of a cell's tag, once its place and look are said. */
function contentXml({ value, formula, filled }: ReturnType<typeof partsOf>): string {
  // The caller has left the c tag open, so each branch has to close it, by ">" and an end tag or
  // by "/>".
  const isText = typeof value === "string";
  if (formula !== undefined) {
    const result = isError(value)
      ? value.error
      : typeof value === "boolean"
        ? Number(value)
        : value;
    const type = isError(value) ? "e" : typeof value === "boolean" ? "b" : isText ? "str" : "n";
    // A formula whose result isn't known is written without a value. The workbook asks for a full
    // calculation on load, which supplies it.
    const known = result === null ? "" : `<v>${cellText(String(result))}</v>`;
    const array = filled === undefined ? "" : ` t="array" ref="${filled}"`;
    return ` t="${type}"><f${array}>${escapeXml(storedFormula(formula))}</f>${known}</c>`;
  }
  // Empty text falls through to the last line, which writes a cell with its style and no content.
  if (isText && value !== "")
    return ` t="inlineStr"><is><t xml:space="preserve">${cellText(value)}</t></is></c>`;
  if (typeof value === "boolean") return ` t="b"><v>${Number(value)}</v></c>`;
  return typeof value === "number" ? `><v>${value}</v></c>` : "/>";
}

type RowLook = Pick<CellStyle, "line" | "isTall">;

function rowsXml(
  { columns, rows, totals }: Sheet,
  widths: readonly number[],
  styles: CellStyles,
  links: { readonly place: string; readonly address: string }[],
): string {
  // The side is chosen from all rows of a column, totals included, and its header follows it.
  const sides = columns.map((_, column) => sideOf(rows.map((cells) => cells[column] ?? null)));
  // Three of the four units of padding are taken off again, so text in a column of width 18 is
  // wrapped at 15.
  const linesIn = (text: string, column: number) => linesOf(text, (widths[column] ?? 9) - 3);

  const cellXml = (cell: Cell, column: number, row: number, around: RowLook) => {
    const parts = partsOf(cell);
    // A cell's own look goes before that of its column.
    const { value, link, look = columns[column]?.look ?? 0 } = parts;
    const place = `${columnName(column)}${row}`;
    if (link !== undefined && links.length < MOST_LINKS) links.push({ place, address: link });
    const isText = typeof value === "string";
    // Text takes look 0, whatever its column says, and is wrapped. A link keeps its font even
    // among the totals, where other cells are bold.
    const style = styles.indexOf({
      look: isText ? 0 : typeof value === "boolean" ? TRUTH_LOOK : look,
      font: link === undefined ? (around.line === "row" ? "plain" : "bold") : "link",
      side: typeof value === "boolean" ? "center" : (sides[column] ?? "left"),
      ...(isText && { isWrapped: true }),
      ...around,
    });
    return `<c r="${place}" s="${style}"${contentXml(parts)}`;
  };

  const header = columns.map(({ title }, column) => {
    const style = styles.indexOf({
      look: 0,
      font: "header",
      isWrapped: true,
      line: "none",
      side: sides[column] ?? "left",
    });
    return `<c r="${columnName(column)}1" s="${style}" t="inlineStr"><is><t xml:space="preserve">${cellText(title.slice(0, MOST_IN_CELL))}</t></is></c>`;
  });
  const headerLines = columns.reduce(
    (most, { title }, column) => Math.max(most, linesIn(title, column)),
    1,
  );
  const body = rows.map((cells, index) => {
    // With 10 rows and 2 totals, indexes 0 to 7 are "row", 8 is "total" and 9 is "none", so just
    // the first of the totals is marked. Without totals no index reaches the second case.
    const line =
      index < rows.length - totals ? "row" : index === rows.length - totals ? "total" : "none";
    const row = index + 2;
    // Only text makes a row taller. Numbers and truths count as one line.
    const lines = cells.reduce<number>((most, cell, column) => {
      const { value } = partsOf(cell);
      return typeof value === "string" ? Math.max(most, linesIn(value, column)) : most;
    }, 1);
    // No row is taller than this.
    const height = Math.min(409, Math.max(ROW_HEIGHT, lines * LINE_HEIGHT + 3));
    const around: RowLook = { line, ...(lines > 1 && { isTall: true }) };
    // Going by the columns, not the cells, gives short rows styled empty cells up to the last
    // column.
    const written = columns.map((_, column) => cellXml(cells[column] ?? null, column, row, around));
    return `<row r="${row}" ht="${height}">${written.join("")}</row>`;
  });
  // One line of titles makes 22 points, two make 37. customHeight holds the header to that height.
  const height = Math.min(409, 7 + headerLines * LINE_HEIGHT);
  return `<row r="1" ht="${height}" customHeight="1">${header.join("")}</row>${body.join("")}`;
}
