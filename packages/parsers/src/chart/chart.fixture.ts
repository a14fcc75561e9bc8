// Charts for tests: markup in, record out, as it leaves the parser.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { namespaces, testContext } from "../drawing/drawing-markup.fixture.ts";
import { OfficePackage } from "../package/office-package.ts";
import { relationships, zipParts } from "../package/zip-parts.fixture.ts";
import { readChart } from "./read-chart.ts";

const office = "http://schemas.microsoft.com/office/drawing";
const more = `xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart"
  xmlns:cdr="http://schemas.openxmlformats.org/drawingml/2006/chartDrawing"
  xmlns:cx="${office}/2014/chartex" xmlns:c15="${office}/2012/chart" xmlns:cs="${office}/2012/chartStyle"`;

/**
 * Both sets of namespaces are declared on the element itself, so a fragment can use their prefixes
 * and still parse as a whole document. The content goes in unescaped, which lets calls nest but
 * leaves the escaping of plain text to the caller.
 */
export function element(name: string, content: string, attributes = ""): string {
  return `<${name} ${namespaces} ${more} ${attributes}>${content}</${name}>`;
}

export interface ChartFile {
  /** The version of the program that wrote the file. */
  readonly version?: string;
  /** The relationships of the chart's part, each as "id kind target". */
  readonly links?: readonly string[];
  /**
   * Further entries of the package by path. They are spread in last, so a path that equals one of
   * the default entries replaces it.
   */
  readonly parts?: Readonly<Record<string, string | Uint8Array>>;
  readonly folder?: string;
}

/** `root` is a whole `c:chartSpace` or `cx:chartSpace`. */
export function readPart(
  root: string,
  { version = "16.0000", links = [], parts = {}, folder = "ppt/charts" }: ChartFile = {},
): ChartModel | undefined {
  // The smallest package that holds a chart: the root relationships lead to the properties with
  // the version, and the chart's part has its own relationships beside it.
  const bytes = zipParts({
    "_rels/.rels": relationships("app extended-properties docProps/app.xml"),
    "docProps/app.xml": `<Properties xmlns="http://schemas.openxmlformats.org/officeDocument/2006/extended-properties"><AppVersion>${version}</AppVersion></Properties>`,
    [`${folder}/chart1.xml`]: root,
    [`${folder}/_rels/chart1.xml.rels`]: relationships(...links),
    ...parts,
  });
  const file = new OfficePackage(bytes, {
    maxArchiveEntryBytes: 0,
    maxTotalInflatedBytes: 0,
    maxArchiveEntries: 0,
    internalLimitScale: 1,
  });
  const chart = readChart(file, `${folder}/chart1.xml`, testContext);
  // The round trip through JSON drops members that are undefined, so a test can compare whole
  // records without listing them. It also turns NaN into null.
  return chart && JSON.parse(JSON.stringify(chart));
}

/** A chart that shows what its markup says and nothing that it leaves out. */
export function readPlot(plot: string, rest = "", file: ChartFile = {}): ChartModel {
  const chart = `<c:chart><c:plotArea>${plot}</c:plotArea>${rest}</c:chart>`;
  // The version stands before the spread, so a version in `file` wins over this one.
  const model = readPart(element("c:chartSpace", chart), { version: "12.0000", ...file });
  if (!model) throw new Error("The markup holds no chart");
  return model;
}

/**
 * Each value gets its place in the list as its index, from 0 on. Strings are allowed so that a
 * cache can hold something that is no number, such as "#N/A".
 */
export function numbers(values: readonly (number | string)[], formatCode = "General"): string {
  const points = values.map((value, idx) => `<c:pt idx="${idx}"><c:v>${value}</c:v></c:pt>`);
  return `<c:numRef><c:numCache><c:formatCode>${formatCode}</c:formatCode>${points.join("")}</c:numCache></c:numRef>`;
}

export function texts(values: readonly string[]): string {
  const points = values.map((value, idx) => `<c:pt idx="${idx}"><c:v>${value}</c:v></c:pt>`);
  return `<c:strRef><c:strCache>${points.join("")}</c:strCache></c:strRef>`;
}

/**
 * The index serves as both identity and order. `rest` lands before the values, where names and
 * categories of a series belong.
 */
export function series(index: number, values: readonly (number | string)[], rest = ""): string {
  return `<c:ser><c:idx val="${index}"/><c:order val="${index}"/>${rest}<c:val>${numbers(values)}</c:val></c:ser>`;
}
