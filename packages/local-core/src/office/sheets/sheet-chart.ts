// A column chart of a sheet. Beside a long table, since nobody looks for it below.

import { escapeXml, type Part, relationNames, schemas } from "../package.ts";
import { codeOf } from "./number-looks.ts";
import { columnName, partsOf, readableValue, type Sheet } from "./sheet.ts";

const typePrefix = "application/vnd.openxmlformats-officedocument";
const drawingNames = `xmlns:a="${schemas}/drawingml/2006/main" xmlns:r="${relationNames}"`;
const chartNames = `${schemas}/drawingml/2006/chart`;
const accent = "3C50E0";
/** If the table has more rows, the chart below them would be out of sight. */
const SHORT_TABLE = 16;
/** The width counts digits of the columns, the height counts rows. */
const CHART_WIDTH = 62;
const CHART_HEIGHT = 15;

type Chart = NonNullable<Sheet["chart"]>;

/**
 * The three fixed names hang together: "rId1" is the id that the drawing's XML refers to, and the
 * target is relative to the folder of the drawing. Whoever renames a path or the id has to change
 * both sides. As the paths are fixed, a second chart in the same package would collide with the
 * first.
 */
export function chartParts(sheet: Sheet, chart: Chart, widths: readonly number[]): Part[] {
  return [
    {
      path: "xl/drawings/drawing1.xml",
      contentType: `${typePrefix}.drawing+xml`,
      xml: drawingXml(sheet, widths),
      relations: [{ id: "rId1", type: "chart", target: "../charts/chart1.xml" }],
    },
    {
      path: "xl/charts/chart1.xml",
      contentType: `${typePrefix}.drawingml.chart+xml`,
      xml: chartXml(sheet, chart),
    },
  ];
}

/** The width of columns that the table doesn't use. */
const USUAL_WIDTH = 9;

/** Columns and rows count from 0. */
export interface ChartPlace {
  readonly isBelow: boolean;
  readonly left: number;
  readonly top: number;
  /**
   * Right and bottom are the first column and row that the chart no longer covers.
   */
  readonly right: number;
  readonly bottom: number;
}

export function chartPlace({ rows }: Sheet, widths: readonly number[]): ChartPlace {
  const isBelow = rows.length <= SHORT_TABLE;
  // Row 0 holds the titles, so ten rows fill 1 to 10, row 11 stays empty and the chart starts at
  // 12. Beside a table, one column stays free.
  const [left, top] = isBelow ? [0, rows.length + 2] : [widths.length + 1, 1];
  let right = left;
  // Takes whole columns until their widths reach 62. Past the table each counts 9, so the loop
  // ends: seven columns make 63.
  for (let width = 0; width < CHART_WIDTH; right++) width += widths[right] ?? USUAL_WIDTH;
  return { isBelow, left, top, right, bottom: top + CHART_HEIGHT };
}

function drawingXml(sheet: Sheet, widths: readonly number[]): string {
  const { left, top, right, bottom } = chartPlace(sheet, widths);
  const corner = (name: string, column: number, row: number) =>
    `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`;
  // The zeros in xfrm do no harm, since the two anchor cells set place and size.
  return `<xdr:wsDr xmlns:xdr="${schemas}/drawingml/2006/spreadsheetDrawing" ${drawingNames}><xdr:twoCellAnchor>${corner("from", left, top)}${corner("to", right, bottom)}<xdr:graphicFrame macro=""><xdr:nvGraphicFramePr><xdr:cNvPr id="2" name="Chart"/><xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr><xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm><a:graphic><a:graphicData uri="${chartNames}"><c:chart xmlns:c="${chartNames}" r:id="rId1"/></a:graphicData></a:graphic></xdr:graphicFrame><xdr:clientData/></xdr:twoCellAnchor></xdr:wsDr>`;
}

function chartXml({ name, columns, rows, totals }: Sheet, chart: Chart): string {
  // Rows of totals come last and are left out, as their bars would dwarf the others.
  const drawn = rows.slice(0, rows.length - totals);
  const code = escapeXml(codeOf(columns[chart.column]?.look ?? 0));
  // Formulas count rows from 1 and the titles take the first: ten drawn rows give $2 to $11.
  const range = (column: number) =>
    `'${escapeXml(name)}'!$${columnName(column)}$2:$${columnName(column)}$${drawn.length + 1}`;
  const names = drawn.map(
    (cells, at) =>
      `<c:pt idx="${at}"><c:v>${escapeXml(readableValue(cells[0] ?? null, columns[0]?.look))}</c:v></c:pt>`,
  );
  const values = drawn.map((cells) => partsOf(cells[chart.column] ?? null).value);
  // A cell without a number gets no point, but the later ones keep their index: 5, null, 7 gives
  // points 0 and 2 of a count of 3. Names and bars thus stay aligned.
  const numbers = values.map((value, at) =>
    typeof value === "number" ? `<c:pt idx="${at}"><c:v>${value}</c:v></c:pt>` : "",
  );
  const isLarge = values.some((value) => typeof value === "number" && Math.abs(value) >= 20);
  // From 20 on, the axis drops decimals, so "#,##0.00" becomes "#,##0". Smaller values keep them,
  // or neighbouring steps could show the same label. The cached numbers keep the full code.
  const axisCode = isLarge ? code.replace(/\.0+/, "") : code;
  const count = `<c:ptCount val="${drawn.length}"/>`;
  const title = `<c:tx><c:rich><a:bodyPr/><a:p><a:pPr><a:defRPr sz="1200" b="1"/></a:pPr><a:r><a:rPr sz="1200" b="1"/><a:t>${escapeXml(chart.title)}</a:t></a:r></a:p></c:rich></c:tx>`;
  // Each axis names the other as the one it crosses. The schema fixes the order of elements, so
  // gridlines and number format have to go in at rest, in that order. Low labels stay at the edge,
  // clear of bars below zero.
  const axis = (id: number, other: number, place: string, rest: string) =>
    `<c:axId val="${id}"/><c:scaling><c:orientation val="minMax"/></c:scaling><c:delete val="0"/><c:axPos val="${place}"/>${rest}<c:majorTickMark val="none"/><c:minorTickMark val="none"/><c:tickLblPos val="low"/><c:crossAx val="${other}"/>`;
  const gridline =
    '<c:majorGridlines><c:spPr><a:ln w="9525"><a:solidFill><a:srgbClr val="E4E6F0"/></a:solidFill></a:ln></c:spPr></c:majorGridlines>';
  return `<c:chartSpace xmlns:c="${chartNames}" ${drawingNames}><c:chart><c:title>${title}<c:overlay val="0"/></c:title><c:autoTitleDeleted val="0"/><c:plotArea><c:layout/><c:barChart><c:barDir val="col"/><c:grouping val="clustered"/><c:varyColors val="0"/><c:ser><c:idx val="0"/><c:order val="0"/><c:tx><c:v>${escapeXml(columns[chart.column]?.title ?? "")}</c:v></c:tx><c:spPr><a:solidFill><a:srgbClr val="${accent}"/></a:solidFill></c:spPr><c:invertIfNegative val="0"/><c:cat><c:strRef><c:f>${range(0)}</c:f><c:strCache>${count}${names.join("")}</c:strCache></c:strRef></c:cat><c:val><c:numRef><c:f>${range(chart.column)}</c:f><c:numCache><c:formatCode>${code}</c:formatCode>${count}${numbers.join("")}</c:numCache></c:numRef></c:val></c:ser><c:gapWidth val="60"/><c:axId val="1"/><c:axId val="2"/></c:barChart><c:catAx>${axis(1, 2, "b", "")}</c:catAx><c:valAx>${axis(2, 1, "l", `${gridline}<c:numFmt formatCode="${axisCode}" sourceLinked="0"/>`)}</c:valAx></c:plotArea><c:plotVisOnly val="1"/></c:chart></c:chartSpace>`;
}
