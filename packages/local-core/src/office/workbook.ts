// A workbook of one sheet: a header, rows, totals that keep counting, and a column
// chart beside them.

import { escapeXml, officePackage, type Part, relationNames, schemas } from "./package.ts";

/**
 * The type of the finished file as a whole. The parts inside carry types of their own, which end
 * in "+xml".
 */
export const WORKBOOK_TYPE = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

export interface Column {
  readonly title: string;
  /** In characters. */
  readonly width: number;
  /**
   * Applies to numbers and formulas. A string takes the text style whatever stands here, and a
   * column without a format shows its numbers as General.
   */
  readonly format?: "number" | "percent" | "money";
}

/**
 * The formula goes into its element as it stands, so it is written without a leading equals sign.
 */
export interface Formula {
  readonly formula: string;
  /** What the formula gives, for those who don't calculate. */
  readonly result: number;
}

/**
 * Cells belong to columns by their position alone. The header takes row 1, so rows[0] stands in
 * row 2 of the sheet.
 */
export interface Sheet {
  readonly name: string;
  readonly columns: readonly Column[];
  readonly rows: readonly (readonly (string | number | Formula)[])[];
  /** Below the rows; without any there is no such line. */
  readonly totals: readonly (string | number | Formula)[];
  /** Draws this column over the first one. */
  readonly chart?: { readonly title: string; readonly column: number };
}

const main = `${schemas}/spreadsheetml/2006/main`;
const typePrefix = "application/vnd.openxmlformats-officedocument";
const sheetPrefix = `${typePrefix}.spreadsheetml`;
/**
 * Six digits without opacity, as the chart takes them; the styles put FF in front.
 */
const accent = "3C50E0";

/**
 * Lists the parts and how they point to each other: workbook to sheet, sheet to drawing, drawing
 * to chart. Relation ids count within their own part, so several parts can have an rId1, and
 * targets are relative to the folder of the part that names them. Without a chart, the drawing,
 * the chart and the relation to them are all missing together.
 */
export function workbook(sheet: Sheet): Uint8Array {
  return officePackage([
    {
      path: "xl/workbook.xml",
      contentType: `${sheetPrefix}.sheet.main+xml`,
      xml: `<workbook xmlns="${main}" xmlns:r="${relationNames}"><sheets><sheet name="${escapeXml(sheet.name)}" sheetId="1" r:id="rId1"/></sheets></workbook>`,
      relations: [
        { id: "rId1", type: "worksheet", target: "worksheets/sheet1.xml" },
        { id: "rId2", type: "styles", target: "styles.xml" },
      ],
    },
    {
      path: "xl/worksheets/sheet1.xml",
      contentType: `${sheetPrefix}.worksheet+xml`,
      xml: sheetXml(sheet),
      relations: sheet.chart
        ? [{ id: "rId1", type: "drawing", target: "../drawings/drawing1.xml" }]
        : [],
    },
    { path: "xl/styles.xml", contentType: `${sheetPrefix}.styles+xml`, xml: styles },
    ...(sheet.chart ? chartParts(sheet, sheet.chart) : []),
  ]);
}

/**
 * With 3 rows of data, which end in row 4, drawingXml gets 5: the row of the totals, or the first
 * free one if there are none.
 */
function chartParts(sheet: Sheet, chart: NonNullable<Sheet["chart"]>): Part[] {
  return [
    {
      path: "xl/drawings/drawing1.xml",
      contentType: `${typePrefix}.drawing+xml`,
      xml: drawingXml(sheet.rows.length + 2),
      relations: [{ id: "rId1", type: "chart", target: "../charts/chart1.xml" }],
    },
    {
      path: "xl/charts/chart1.xml",
      contentType: `${typePrefix}.drawingml.chart+xml`,
      xml: chartXml(sheet, chart),
    },
  ];
}

/** A to Z, then AA, AB and so on; columns count from 0. */
export const columnName = (column: number): string =>
  (column >= 26 ? columnName(Math.floor(column / 26) - 1) : "") +
  String.fromCharCode(65 + (column % 26));

/** Styles of the table below: plain cells, then the same for totals. */
const formats = { text: 1, number: 2, percent: 3, money: 4 };
/**
 * Added to a plain style to get the same format for totals: money is 4, and 8 among the totals.
 */
const TOTAL_STYLES = 4;
/**
 * The last of the ten entries in cellXfs; a style added before it there moves this number.
 */
const HEADER_STYLE = 9;

function sheetXml({ columns, rows, totals, chart }: Sheet): string {
  // Columns count from 0 and rows from 1 here. The last argument is 0 for plain rows and
  // TOTAL_STYLES for totals.
  const cell = (value: string | number | Formula, column: number, row: number, styles: number) => {
    const place = `r="${columnName(column)}${row}"`;
    // A cell beyond the last column has no format to look up and falls back to text.
    const style = formats[columns[column]?.format ?? "text"] + styles;
    // Strings stand in the cell itself, so the package needs no table of shared strings.
    if (typeof value === "string")
      return `<c ${place} s="${styles === 0 ? formats.text : formats.text + styles}" t="inlineStr"><is><t>${escapeXml(value)}</t></is></c>`;
    if (typeof value === "number") return `<c ${place} s="${style}"><v>${value}</v></c>`;
    return `<c ${place} s="${style}"><f>${escapeXml(value.formula)}</f><v>${value.result}</v></c>`;
  };
  const header = columns
    .map(
      ({ title }, column) =>
        `<c r="${columnName(column)}1" s="${HEADER_STYLE}" t="inlineStr"><is><t>${escapeXml(title)}</t></is></c>`,
    )
    .join("");
  const line = (cells: Sheet["totals"], row: number, styles: number) =>
    `<row r="${row}">${cells.map((value, column) => cell(value, column, row, styles)).join("")}</row>`;
  // These positions count from 1, unlike the index.
  const widths = columns
    .map(
      ({ width }, index) =>
        `<col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>`,
    )
    .join("");
  // With 3 rows, the data fills rows 2 to 4 and the totals row 5. The chart's ranges and its place
  // rest on the same count, so a line put in between has to be counted there too.
  const body = [
    ...rows.map((cells, index) => line(cells, index + 2, 0)),
    ...(totals.length > 0 ? [line(totals, rows.length + 2, TOTAL_STYLES)] : []),
  ].join("");
  // The format prescribes the order of these elements, with the drawing after the page setup. A
  // fitToHeight of 0 fits the width to one page and lets the length run over as many as it takes.
  // The drawing's rId1 is the relation that workbook adds under the same condition.
  return `<worksheet xmlns="${main}" xmlns:r="${relationNames}"><sheetPr><pageSetUpPr fitToPage="1"/></sheetPr><sheetViews><sheetView showGridLines="0" workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews><sheetFormatPr defaultRowHeight="18" customHeight="1"/><cols>${widths}</cols><sheetData><row r="1" ht="22" customHeight="1">${header}</row>${body}</sheetData><pageSetup orientation="landscape" fitToHeight="0"/>${chart ? '<drawing r:id="rId1"/>' : ""}</worksheet>`;
}

/**
 * In the order of formats, less one: money is style 4 and the fourth code here. Ids start at 164,
 * as lower ones belong to built-in formats.
 */
const numberFormats = ["General", "#,##0", "0.0%", "$#,##0"];
const font = (rest: string) => `<font>${rest}<sz val="11"/><name val="Calibri"/></font>`;
/**
 * The last three numbers are positions in the lists of fonts, fills and borders in styles.
 */
const cellStyle = (format: number, fontId: number, fillId: number, borderId: number) =>
  `<xf numFmtId="${164 + format}" fontId="${fontId}" fillId="${fillId}" borderId="${borderId}" xfId="0" applyNumberFormat="1" applyFont="1" applyFill="1" applyBorder="1"/>`;
/**
 * The order of cellXfs is what formats, TOTAL_STYLES and HEADER_STYLE count on: 0 is the default,
 * 1 to 4 are plain, 5 to 8 totals, 9 the header. Spreadsheet programs keep the first two fills for
 * none and gray125, so the accent has to be the third. The counts are written by hand and change
 * with the lists.
 */
const styles = `<styleSheet xmlns="${main}"><numFmts count="4">${numberFormats
  .map((code, index) => `<numFmt numFmtId="${164 + index}" formatCode="${escapeXml(code)}"/>`)
  .join(
    "",
  )}</numFmts><fonts count="3">${font("")}${font("<b/>")}${font('<b/><color rgb="FFFFFFFF"/>')}</fonts><fills count="3"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill><fill><patternFill patternType="solid"><fgColor rgb="FF${accent}"/></patternFill></fill></fills><borders count="3"><border/><border><bottom style="thin"><color rgb="FFE4E6F0"/></bottom></border><border><top style="medium"><color rgb="FF${accent}"/></top></border></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="10">${[
  cellStyle(0, 0, 0, 0),
  ...[0, 1, 2, 3].map((format) => cellStyle(format, 0, 0, 1)),
  ...[0, 1, 2, 3].map((format) => cellStyle(format, 1, 0, 2)),
  cellStyle(0, 2, 2, 0),
].join("")}</cellXfs></styleSheet>`;

const drawingNames = `xmlns:a="${schemas}/drawingml/2006/main" xmlns:r="${relationNames}"`;

/** Below the table, so that both show side by side with a conversation. */
function drawingXml(firstFree: number): string {
  const chart = `${schemas}/drawingml/2006/chart`;
  // Columns and rows count from 0 here, unlike in cell names.
  const corner = (name: string, column: number, row: number) =>
    `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`;
  // For 3 rows firstFree is 5, so the upper edge has index 6, which is row 7: row 5 is for totals
  // and row 6 stays blank. The chart covers columns A to E and 14 rows. The zero sizes in xfrm
  // don't matter, as the two corners place the frame.
  return `<xdr:wsDr xmlns:xdr="${schemas}/drawingml/2006/spreadsheetDrawing" ${drawingNames}><xdr:twoCellAnchor>${corner("from", 0, firstFree + 1)}${corner("to", 5, firstFree + 15)}<xdr:graphicFrame macro=""><xdr:nvGraphicFramePr><xdr:cNvPr id="2" name="Chart"/><xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr><xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm><a:graphic><a:graphicData uri="${chart}"><c:chart xmlns:c="${chart}" r:id="rId1"/></a:graphicData></a:graphic></xdr:graphicFrame><xdr:clientData/></xdr:twoCellAnchor></xdr:wsDr>`;
}

/**
 * Gives the values twice: as ranges, by which the chart follows later changes to the cells, and as
 * a copy for programs that draw without reading them.
 */
function chartXml({ name, columns, rows }: Sheet, chart: NonNullable<Sheet["chart"]>): string {
  // Ends at the last row of data, so that totals get no bar: 3 rows and column 1 give $B$2:$B$4.
  const range = (column: number) =>
    `'${name}'!$${columnName(column)}$2:$${columnName(column)}$${rows.length + 1}`;
  const points = (column: number) =>
    rows
      .map((cells, index) => {
        const value = cells[column] ?? "";
        // The copy holds what a formula gave, not the formula.
        const shown = typeof value === "object" ? value.result : value;
        return `<c:pt idx="${index}"><c:v>${escapeXml(String(shown))}</c:v></c:pt>`;
      })
      .join("");
  // Sizes are in hundredths of a point, so 1200 is 12 points.
  const text = (words: string) =>
    `<c:tx><c:rich><a:bodyPr/><a:p><a:pPr><a:defRPr sz="1200" b="1"/></a:pPr><a:r><a:rPr lang="en-US" sz="1200" b="1"/><a:t>${escapeXml(words)}</a:t></a:r></a:p></c:rich></c:tx>`;
  // Both axes name each other by id, and the series lists the same two ids. What comes as rest has
  // its prescribed place right after the position.
  const axis = (id: number, other: number, place: string, rest: string) =>
    `<c:axId val="${id}"/><c:scaling><c:orientation val="minMax"/></c:scaling><c:delete val="0"/><c:axPos val="${place}"/>${rest}<c:majorTickMark val="none"/><c:minorTickMark val="none"/><c:tickLblPos val="nextTo"/><c:crossAx val="${other}"/>`;
  const gridline =
    '<c:majorGridlines><c:spPr><a:ln w="9525"><a:solidFill><a:srgbClr val="E4E6F0"/></a:solidFill></a:ln></c:spPr></c:majorGridlines>';
  return `<c:chartSpace xmlns:c="${schemas}/drawingml/2006/chart" ${drawingNames}><c:chart><c:title>${text(chart.title)}<c:overlay val="0"/></c:title><c:autoTitleDeleted val="0"/><c:plotArea><c:layout/><c:barChart><c:barDir val="col"/><c:grouping val="clustered"/><c:varyColors val="0"/><c:ser><c:idx val="0"/><c:order val="0"/><c:tx><c:v>${escapeXml(columns[chart.column]?.title ?? "")}</c:v></c:tx><c:spPr><a:solidFill><a:srgbClr val="${accent}"/></a:solidFill></c:spPr><c:cat><c:strRef><c:f>${range(0)}</c:f><c:strCache><c:ptCount val="${rows.length}"/>${points(0)}</c:strCache></c:strRef></c:cat><c:val><c:numRef><c:f>${range(chart.column)}</c:f><c:numCache><c:formatCode>#,##0</c:formatCode><c:ptCount val="${rows.length}"/>${points(chart.column)}</c:numCache></c:numRef></c:val></c:ser><c:gapWidth val="60"/><c:axId val="1"/><c:axId val="2"/></c:barChart><c:catAx>${axis(1, 2, "b", "")}</c:catAx><c:valAx>${axis(2, 1, "l", `${gridline}<c:numFmt formatCode="#,##0" sourceLinked="0"/>`)}</c:valAx></c:plotArea><c:plotVisOnly val="1"/></c:chart></c:chartSpace>`;
}
