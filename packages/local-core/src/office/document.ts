// A letter-sized text document: headings, paragraphs, bullets and tables.

import { escapeXml, officePackage, schemas } from "./package.ts";

/**
 * Writes a Word document as XML strings and hands them to officePackage, which returns the bytes.
 * Each block becomes paragraphs or a table, and text passes through `paragraph`, where it is
 * escaped and split into bold and plain runs. The three parts hang together by ids: paragraphs
 * name styles defined in `styles`, and the bullet style names the list in `numbering`.
 */
export const DOCUMENT_TYPE =
  "application/vnd.openxmlformats-officedocument.wordprocessingml.document";

/**
 * Kinds are told apart by the key that is present, so a block should have just one of them.
 */
export type DocumentBlock =
  | { readonly heading: string }
  | { readonly text: string }
  | { readonly bullets: readonly string[] }
  /** The first row is the header. */
  | { readonly table: readonly (readonly string[])[] };

const main = `${schemas}/wordprocessingml/2006/main`;
const typePrefix = "application/vnd.openxmlformats-officedocument.wordprocessingml";
const accent = "3C50E0";
const ink = "1D2433";
const soft = "5A6478";

export function textDocument(
  title: string,
  subtitle: string,
  blocks: readonly DocumentBlock[],
): Uint8Array {
  const body = [
    paragraph(title, "Title"),
    paragraph(subtitle, "Subtitle"),
    ...blocks.map(blockXml),
  ].join("");
  // Styles and numbering take effect through the relations of the main part; their targets must
  // match the paths of the two parts below. The section properties close the body and set the page
  // for all of it.
  return officePackage([
    {
      path: "word/document.xml",
      contentType: `${typePrefix}.document.main+xml`,
      xml: `<w:document xmlns:w="${main}"><w:body>${body}<w:sectPr><w:pgSz w:w="12240" w:h="15840"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720" w:gutter="0"/></w:sectPr></w:body></w:document>`,
      relations: [
        { id: "rId1", type: "styles", target: "styles.xml" },
        { id: "rId2", type: "numbering", target: "numbering.xml" },
      ],
    },
    { path: "word/styles.xml", contentType: `${typePrefix}.styles+xml`, xml: styles },
    { path: "word/numbering.xml", contentType: `${typePrefix}.numbering+xml`, xml: numbering },
  ]);
}

function blockXml(block: DocumentBlock): string {
  if ("heading" in block) return paragraph(block.heading, "Heading1");
  if ("text" in block) return paragraph(block.text);
  if ("bullets" in block) {
    return block.bullets.map((text) => paragraph(text, "ListBullet")).join("");
  }
  return tableXml(block.table);
}

/** Words between double asterisks are bold. */
function paragraph(text: string, style?: string): string {
  const properties = style ? `<w:pPr><w:pStyle w:val="${style}"/></w:pPr>` : "";
  // Splitting puts bold text at odd places: "a **b** c" gives "a ", "b" and " c", and index 1 is
  // bold.
  const runs = text
    .split("**")
    .map((part, index) => {
      const bold = index % 2 === 1 ? "<w:rPr><w:b/></w:rPr>" : "";
      // Empty parts, as before a leading "**", make no run. Word would drop the spaces at the
      // edges of a run without `xml:space`.
      return part && `<w:r>${bold}<w:t xml:space="preserve">${escapeXml(part)}</w:t></w:r>`;
    })
    .join("");
  return `<w:p>${properties}${runs}</w:p>`;
}

/**
 * The page is 12240 wide, in twentieths of a point, and has margins of 1440 on both sides, which
 * leaves 9360. It has to change along with them.
 */
const PAGE_WIDTH = 9360;

function tableXml(rows: readonly (readonly string[])[]): string {
  // The first row sets the number of columns, which are all equally wide: three get 3120 each,
  // seven get 1337, rounded down.
  const width = Math.floor(PAGE_WIDTH / (rows[0]?.length ?? 1));
  const border = (side: string, color: string) =>
    `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="${color}"/>`;
  const cell = (text: string, isHeader: boolean) => {
    const shade = isHeader ? '<w:shd w:val="clear" w:color="auto" w:fill="EEF0FD"/>' : "";
    // The header becomes bold through the same asterisks that a cell's own text may use.
    const content = paragraph(isHeader ? `**${text}**` : text, "TableText");
    return `<w:tc><w:tcPr><w:tcW w:w="${width}" w:type="dxa"/>${shade}</w:tcPr>${content}</w:tc>`;
  };
  const grid = `<w:gridCol w:w="${width}"/>`.repeat(rows[0]?.length ?? 0);
  const lines = rows.map(
    (cells, index) => `<w:tr>${cells.map((text) => cell(text, index === 0)).join("")}</w:tr>`,
  );
  // The empty paragraph at the end keeps two tables in a row apart, which Word would otherwise
  // join into one.
  return `<w:tbl><w:tblPr><w:tblW w:w="${PAGE_WIDTH}" w:type="dxa"/><w:tblBorders>${border("top", "D9DCE8")}${border("bottom", "D9DCE8")}${border("insideH", "D9DCE8")}</w:tblBorders><w:tblLayout w:type="fixed"/><w:tblCellMar><w:left w:w="115" w:type="dxa"/><w:right w:w="115" w:type="dxa"/></w:tblCellMar></w:tblPr><w:tblGrid>${grid}</w:tblGrid>${lines.join("")}</w:tbl>${paragraph("")}`;
}

interface Style {
  readonly id: string;
  readonly name: string;
  /**
   * In points. Word counts half points, so `style` doubles it: 13 is written as 26.
   */
  readonly size: number;
  readonly color: string;
  /**
   * This and `after` are in twentieths of a point: 320 is 16 points.
   */
  readonly before?: number;
  readonly after: number;
  readonly bold?: boolean;
  /**
   * Goes before the spacing, because the format fixes the order of paragraph properties, and both
   * keepNext and numPr precede it.
   */
  readonly extra?: string;
}

function style({ id, name, size, color, before = 0, after, bold, extra = "" }: Style): string {
  return `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/><w:basedOn w:val="Normal"/><w:pPr>${extra}<w:spacing w:before="${before}" w:after="${after}"/></w:pPr><w:rPr>${bold ? "<w:b/>" : ""}<w:color w:val="${color}"/><w:sz w:val="${size * 2}"/></w:rPr></w:style>`;
}

/**
 * The defaults hold for whatever a style leaves open: size 22 is 11 points, and a line of 288 is
 * 1.2 times the single 240.
 */
const styles = `<w:styles xmlns:w="${main}"><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="Calibri" w:cs="Calibri"/><w:color w:val="${ink}"/><w:sz w:val="22"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr><w:spacing w:after="140" w:line="288" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style>${[
  style({ id: "Title", name: "Title", size: 26, color: ink, after: 40, bold: true }),
  style({ id: "Subtitle", name: "Subtitle", size: 13, color: soft, after: 360 }),
  style({
    id: "Heading1",
    name: "heading 1",
    size: 15,
    color: accent,
    before: 320,
    after: 100,
    bold: true,
    extra: "<w:keepNext/>",
  }),
  style({
    id: "ListBullet",
    name: "List Bullet",
    size: 11,
    color: ink,
    after: 60,
    extra: '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>',
  }),
  style({ id: "TableText", name: "Table Text", size: 10, color: ink, before: 60, after: 60 }),
].join("")}</w:styles>`;

/**
 * ListBullet asks for list 1, which points to the abstract list 0. The text starts at 360 and the
 * bullet hangs 260 before it, at 100.
 */
const numbering = `<w:numbering xmlns:w="${main}"><w:abstractNum w:abstractNumId="0"><w:multiLevelType w:val="singleLevel"/><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="bullet"/><w:lvlText w:val="•"/><w:lvlJc w:val="left"/><w:pPr><w:ind w:left="360" w:hanging="260"/></w:pPr></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`;
