// Small workbooks for tests, written as markup and read as the worker reads them.

import type { SlideElement } from "@orvane/core/models/slide";
import type {
  SheetRow,
  WorkbookModel,
  Worksheet,
  WorksheetUnit,
} from "@orvane/core/models/workbook";
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import {
  normalizeWorksheetLimits,
  type WorksheetLimits,
} from "@orvane/core/worker/worksheet-policy";
import { prepareCharts } from "../chart/late-charts.ts";
import { themeMarkup } from "../drawing/drawing-markup.fixture.ts";
import { OfficePackage } from "../package/office-package.ts";
import { relationships, zipParts } from "../package/zip-parts.fixture.ts";
import { asSent } from "../source/as-sent.fixture.ts";
import type { DocumentSource } from "../source/document-source.ts";
import { prepareObjects } from "./late-objects.ts";
import { XlsxSource } from "./xlsx-source.ts";

// Files are read at once here.
await Promise.all([prepareCharts({}), prepareObjects()]);

const openXml = "http://schemas.openxmlformats.org";
const namespaces = `xmlns="${openXml}/spreadsheetml/2006/main" xmlns:r="${openXml}/officeDocument/2006/relationships"`;

const drawingNames = `xmlns:r="${openXml}/officeDocument/2006/relationships" xmlns:c="${openXml}/drawingml/2006/chart"
  xmlns:a="${openXml}/drawingml/2006/main" xmlns:xdr="${openXml}/drawingml/2006/spreadsheetDrawing"
  xmlns:cx="http://schemas.microsoft.com/office/drawing/2014/chartex"`;

export interface WorkbookParts {
  /** Contents of `worksheet`. */
  readonly sheets: readonly string[];
  /** The first sheet has no tab. */
  readonly hidesFirstSheet?: boolean;
  readonly activeTab?: number;
  /** Formulas by their names. "1!Rate" is one of the second sheet alone. */
  readonly names?: Readonly<Record<string, string>>;
  readonly usesDate1904?: boolean;
  /** Whoever opens it is to compute the formulas; or nothing is said of that. */
  readonly wantsResults?: boolean | "unsaid";
  /** The version of the program that wrote the file. */
  readonly version?: string;
  /** Contents of `styleSheet` and `sst`. */
  readonly styles?: string;
  readonly strings?: string;
  /** The first sheet is one of these charts alone. */
  readonly isChartSheet?: boolean;
  /** Charts that lie over the first sheet: contents of `chartSpace`. */
  readonly charts?: readonly string[];
  /** The comments of the first sheet: contents of `comments`. */
  readonly comments?: string;
  /** Contents of `ThreadedComments`. */
  readonly talks?: string;
  /** The first sheet's cells lead to these, by the names "l0", "l1" … */
  readonly addresses?: readonly string[];
  /** The pivot table of the first sheet: contents of `pivotTableDefinition`. */
  readonly pivot?: string;
  /** The table of the first sheet, which has to name it as "t": `table`. */
  readonly table?: string;
  /** A text box lies over the first sheet. These are its paragraphs. */
  readonly textBox?: string;
  /**
   * Anchors with their drawings, which lie over the first sheet, in front of its charts.
   * The link "l" leads to the cell C55.
   */
  readonly drawings?: string;
  /** Controls of the first sheet, whose markup names their part "v": contents of `xml`. */
  readonly controls?: string;
  /** One that lies over the first sheet. */
  readonly picture?: { readonly svg: string; readonly crop: string; readonly transform: string };
}

export function workbookFile({
  sheets,
  styles = "",
  strings = "",
  charts = [],
  picture,
  textBox,
  drawings = "",
  controls,
  comments,
  talks,
  addresses = [],
  table,
  pivot,
  isChartSheet = false,
  hidesFirstSheet = false,
  activeTab,
  names = {},
  usesDate1904 = false,
  wantsResults = false,
  version = "16.0000",
}: WorkbookParts): Uint8Array {
  const hasDrawing = charts.length > 0 || Boolean(picture ?? textBox ?? drawings);
  const list = sheets.map((_, at) => {
    const state = hidesFirstSheet && at === 0 ? 'state="hidden"' : "";
    return `<sheet name="Sheet ${at + 1}" sheetId="${at + 1}" r:id="s${at}" ${state}/>`;
  });
  const views =
    activeTab === undefined
      ? ""
      : `<bookViews><workbookView activeTab="${activeTab}"/></bookViews>`;
  const definitions = Object.entries(names).map(([place, formula]) => {
    const [name = "", sheet] = place.split("!").reverse();
    const scope = sheet ? `localSheetId="${sheet}"` : "";
    return `<definedName name="${name}" ${scope}>${formula}</definedName>`;
  });
  return zipParts({
    "_rels/.rels": relationships(
      "r1 officeDocument xl/workbook.xml",
      "app extended-properties docProps/app.xml",
    ),
    "docProps/app.xml": `<Properties xmlns="${openXml}/officeDocument/2006/extended-properties"><AppVersion>${version}</AppVersion></Properties>`,
    "xl/workbook.xml": `<workbook ${namespaces}>${usesDate1904 ? '<workbookPr date1904="1"/>' : ""}${views}<sheets>${list.join("")}</sheets><definedNames>${definitions.join("")}</definedNames>${wantsResults === "unsaid" ? "" : `<calcPr fullCalcOnLoad="${Number(wantsResults)}"/>`}</workbook>`,
    "xl/_rels/workbook.xml.rels": relationships(
      "theme theme theme.xml",
      "styles styles styles.xml",
      "strings sharedStrings strings.xml",
      ...sheets.map((_, at) => `s${at} worksheet sheet${at}.xml`),
    ),
    "xl/theme.xml": themeMarkup,
    "xl/styles.xml": `<styleSheet ${namespaces}>${styles}</styleSheet>`,
    "xl/strings.xml": `<sst ${namespaces}>${strings}</sst>`,
    ...Object.fromEntries(
      sheets.map((content, at) => {
        const name = isChartSheet && at === 0 ? "chartsheet" : "worksheet";
        return [`xl/sheet${at}.xml`, `<${name} ${namespaces}>${content}</${name}>`];
      }),
    ),
    ...(picture && { "xl/picture.svg": picture.svg }),
    "xl/_rels/sheet0.xml.rels": relationships(
      ...(hasDrawing ? ["d drawing drawing.xml"] : []),
      ...(controls === undefined ? [] : ["v vmlDrawing controls.vml"]),
      ...(comments === undefined ? [] : ["n comments comments.xml"]),
      ...(talks === undefined ? [] : ["k threadedComment talks.xml"]),
      ...addresses.map((address, at) => `l${at} hyperlink ${address}`),
      ...(table === undefined ? [] : ["t table table.xml"]),
      ...(pivot === undefined ? [] : ["q pivotTable pivot.xml"]),
    ),
    ...(table !== undefined && {
      "xl/table.xml": table.replace("<table ", `<table ${namespaces} `),
    }),
    ...(pivot !== undefined && {
      "xl/pivot.xml": `<pivotTableDefinition ${namespaces}>${pivot}</pivotTableDefinition>`,
    }),
    ...(talks !== undefined && {
      "xl/talks.xml": `<ThreadedComments xmlns="http://schemas.microsoft.com/office/spreadsheetml/2018/threadedcomments">${talks}</ThreadedComments>`,
    }),
    ...(controls !== undefined && {
      "xl/controls.vml": `<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:x="urn:schemas-microsoft-com:office:excel">${controls}</xml>`,
    }),
    ...(comments !== undefined && {
      "xl/comments.xml": `<comments ${namespaces}>${comments}</comments>`,
    }),
    ...(hasDrawing && {
      "xl/drawing.xml": `<xdr:wsDr ${drawingNames}>${charts.map(chartFrame).join("")}${drawings}${picture ? pictureFrame(picture) : ""}${textBox ? textFrame(textBox) : ""}</xdr:wsDr>`,
      "xl/_rels/drawing.xml.rels": relationships(
        ...charts.map((_, at) => `c${at} chart chart${at}.xml`),
        ...(picture ? ["p image picture.svg"] : []),
        "l hyperlink #C55",
      ),
    }),
    ...Object.fromEntries(
      charts.map((content, at) => {
        const name = content.startsWith("<cx:") ? "cx:chartSpace" : "c:chartSpace";
        return [`xl/chart${at}.xml`, `<${name} ${drawingNames}>${content}</${name}>`];
      }),
    ),
  });
}

function chartFrame(_: string, at: number): string {
  return `<xdr:oneCellAnchor><xdr:ext cx="3000000" cy="2000000"/><xdr:graphicFrame><a:graphic>
    <a:graphicData><c:chart r:id="c${at}"/></a:graphicData></a:graphic></xdr:graphicFrame></xdr:oneCellAnchor>`;
}

const textFrame = (paragraphs: string) =>
  `<xdr:oneCellAnchor><xdr:ext cx="1905000" cy="952500"/><xdr:grpSp><xdr:sp>
    <xdr:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="1905000" cy="952500"/></a:xfrm><a:prstGeom prst="rect"/></xdr:spPr>
    <xdr:txBody>${paragraphs}</xdr:txBody></xdr:sp></xdr:grpSp></xdr:oneCellAnchor>`;

function pictureFrame({ crop, transform }: NonNullable<WorkbookParts["picture"]>): string {
  return `<xdr:oneCellAnchor><xdr:ext cx="1905000" cy="952500"/><xdr:pic><xdr:blipFill>
    <a:blip r:embed="p"/><a:srcRect ${crop}/></xdr:blipFill><xdr:spPr><a:xfrm ${transform}><a:off/></a:xfrm></xdr:spPr>
    </xdr:pic></xdr:oneCellAnchor>`;
}

export function openWorkbook(parts: WorkbookParts, limits?: Partial<WorksheetLimits>): XlsxSource {
  const worksheets = normalizeWorksheetLimits({ ...(limits && { xlsxWorksheetLimits: limits }) });
  const file = new OfficePackage(workbookFile(parts), defaultResourcePolicy);
  return new XlsxSource(file, { ...defaultResourcePolicy, worksheets });
}

export const readModel = (source: XlsxSource) => asSent(source.readFrame());

/** The elements of one kind, wherever they lie on the sheet. */
export function elementsOn<Type extends SlideElement["type"]>(
  { objects }: Worksheet,
  type: Type,
): Extract<SlideElement, { readonly type: Type }>[] {
  const isWanted = (
    element: SlideElement,
  ): element is Extract<SlideElement, { readonly type: Type }> => element.type === type;
  return objects.flatMap(({ elements }) => elements).filter(isWanted);
}

/** Reads a sheet together with its rows. */
export function readSheet(
  source: DocumentSource<WorkbookModel, number, WorksheetUnit>,
  index = 0,
): Worksheet {
  const rows: SheetRow[] = [];
  let sheet: Worksheet | undefined;
  for (const unit of source.readPieces(index)) {
    if (unit.kind === "begun") sheet = unit.worksheet;
    else if (unit.kind === "rows") rows.push(...unit.rows);
    else if (sheet) return asSent({ ...sheet, ...unit.added, rows });
  }
  throw new Error("The sheet has no end");
}
