// Small documents for tests, written as markup and read as the worker reads them.

import { DocumentBody } from "@orvane/core/models/document-pieces";
import type { DocModel } from "@orvane/core/models/word-document";
import type { Paragraph, TextRun } from "@orvane/core/models/word-text";
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { prepareCharts } from "../chart/late-charts.ts";
import { themeMarkup } from "../drawing/drawing-markup.fixture.ts";
import { OfficePackage } from "../package/office-package.ts";
import { relationships, zipParts } from "../package/zip-parts.fixture.ts";
import { asSent } from "../source/as-sent.fixture.ts";
import { DocxSource } from "./docx-source.ts";
import * as drawingRuns from "./drawings/drawing-runs.ts";
import { prepareReaders } from "./late-readers.ts";

// Files are read at once here.
await Promise.all([prepareCharts({}), prepareReaders(async () => drawingRuns)]);

const openXml = "http://schemas.openxmlformats.org";
const office = "http://schemas.microsoft.com/office";

/**
 * Declared on the root that `part` writes, so snippets in tests can use these prefixes without
 * declaring them. A prefix that is missing here has to be declared in the snippet itself.
 */
const namespaces = Object.entries({
  w: `${openXml}/wordprocessingml/2006/main`,
  r: `${openXml}/officeDocument/2006/relationships`,
  a: `${openXml}/drawingml/2006/main`,
  m: `${openXml}/officeDocument/2006/math`,
  c: `${openXml}/drawingml/2006/chart`,
  dgm: `${openXml}/drawingml/2006/diagram`,
  dsp: `${office}/drawing/2008/diagram`,
  pic: `${openXml}/drawingml/2006/picture`,
  wp: `${openXml}/drawingml/2006/wordprocessingDrawing`,
  wp14: `${office}/word/2010/wordprocessingDrawing`,
  mc: `${openXml}/markup-compatibility/2006`,
  wps: `${office}/word/2010/wordprocessingShape`,
  wpg: `${office}/word/2010/wordprocessingGroup`,
  wpc: `${office}/word/2010/wordprocessingCanvas`,
  w14: `${office}/word/2010/wordml`,
  w15: `${office}/word/2012/wordml`,
  v: "urn:schemas-microsoft-com:vml",
  o: "urn:schemas-microsoft-com:office:office",
  w10: "urn:schemas-microsoft-com:office:word",
})
  .map(([prefix, namespace]) => `xmlns:${prefix}="${namespace}"`)
  .join(" ");

/**
 * The content goes in as it stands, so it must be well-formed markup, with "&" and "<" in text
 * already escaped.
 */
export function part(name: string, content: string): string {
  return `<${name} ${namespaces}>${content}</${name}>`;
}

/**
 * A key serves as relationship id, relationship kind and file name at once, and its value is the
 * root element. So `styles` gives the link "styles styles styles.xml" and the part
 * `word/styles.xml` with the root `w:styles`.
 */
const partKinds = {
  styles: "w:styles",
  numbering: "w:numbering",
  settings: "w:settings",
  footnotes: "w:footnotes",
  endnotes: "w:endnotes",
  comments: "w:comments",
  fontTable: "w:fonts",
} as const;

export interface DocumentParts extends Partial<Record<keyof typeof partKinds, string>> {
  /** The links of the main part, as "id kind target". */
  readonly links?: readonly string[];
  /**
   * Contents by their full path in the package. No relationship is made for them, so a part that
   * the document should find needs an entry in `links` too.
   */
  readonly files?: Readonly<Record<string, string | Uint8Array>>;
}

/** A package around the content of `w:body` and of the other parts' roots. */
export function documentFile(body: string, parts: DocumentParts = {}): Uint8Array {
  const { links = [], files = {} } = parts;
  // The presence of a key decides, not its value: an empty string still gives a part, with an
  // empty root.
  const kinds = Object.entries(partKinds).filter(([kind]) => kind in parts);
  const contents = new Map(Object.entries(parts));
  // Link targets are relative to `word/`, and the theme is linked in every package. `files` is
  // spread last, so an entry under a path that is also generated replaces that part.
  return zipParts({
    "_rels/.rels": relationships("r1 officeDocument word/document.xml"),
    "word/document.xml": part("w:document", `<w:body>${body}</w:body>`),
    "word/_rels/document.xml.rels": relationships(
      "theme theme theme.xml",
      ...kinds.map(([kind]) => `${kind} ${kind} ${kind}.xml`),
      ...links,
    ),
    "word/theme.xml": themeMarkup,
    ...Object.fromEntries(
      kinds.map(([kind, root]) => [`word/${kind}.xml`, part(root, String(contents.get(kind)))]),
    ),
    ...files,
  });
}

export function open(bytes: Uint8Array): DocxSource {
  return new DocxSource(new OfficePackage(bytes, defaultResourcePolicy));
}

/** The pieces of a document, put together again. */
export function readAll(bytes: Uint8Array): DocModel {
  // The frame is read before the pieces, and its own `body` gives way to the blocks gathered from
  // them.
  const source = open(bytes);
  const { document } = source.readFrame();
  const body = new DocumentBody();
  for (const piece of source.readPieces()) body.add(piece);
  return asSent({ ...document, body: body.blocks });
}

export function readDocument(body: string, parts?: DocumentParts): DocModel {
  return readAll(documentFile(body, parts));
}

/**
 * Looks at the top level only: paragraphs inside table cells are not found.
 */
export function paragraphsOf({ body }: Pick<DocModel, "body">): Paragraph[] {
  return body.filter((block) => block.type === "paragraph");
}

export function textRuns({ runs }: Pick<Paragraph, "runs">): TextRun[] {
  return runs.filter((run) => run.type === "text");
}

/** The letters of a paragraph, whatever they look like. */
export function paragraphText(paragraph: Pick<Paragraph, "runs">): string {
  // Runs are joined without a separator, so "ab" and "c" give "abc". A run of another type between
  // them leaves no trace.
  return textRuns(paragraph)
    .map(({ text }) => text)
    .join("");
}

/**
 * `properties` is markup for `w:rPr`, not a style name. Without `xml:space`, blanks at either end
 * of the text could be dropped.
 */
export const run = (text: string, properties = "") =>
  `<w:r><w:rPr>${properties}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;

/**
 * `content` is markup such as that of `run`; bare letters would stand outside any run.
 */
export const paragraph = (content: string, properties = "") =>
  `<w:p><w:pPr>${properties}</w:pPr>${content}</w:p>`;

/**
 * The id "Normal" makes a style the default of its type, whichever type is given. `w:basedOn` is
 * left out without a parent, and a `w:name` is there only if `content` brings it.
 */
export const style = (id: string, content: string, type = "paragraph", basedOn?: string) =>
  `<w:style w:type="${type}" w:styleId="${id}"${id === "Normal" ? ' w:default="1"' : ""}>
    ${basedOn === undefined ? "" : `<w:basedOn w:val="${basedOn}"/>`}${content}</w:style>`;
