// A document that says nothing, for whoever wants the code that reads documents to have run.

import { strToU8, zipSync } from "fflate";

const openXml = "http://schemas.openxmlformats.org";
const word = `xmlns:w="${openXml}/wordprocessingml/2006/main"
  xmlns:r="${openXml}/officeDocument/2006/relationships"`;

const relationships = (...parts: readonly (readonly [kind: string, target: string])[]) => {
  const type = `${openXml}/officeDocument/2006/relationships`;
  const list = parts.map(
    ([kind, target], at) => `<Relationship Id="r${at}" Type="${type}/${kind}" Target="${target}"/>`,
  );
  return `<Relationships xmlns="${openXml}/package/2006/relationships">${list.join("")}</Relationships>`;
};

const styles = `<w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri"/>
  <w:sz w:val="22"/><w:lang w:val="en-US"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr>
  <w:spacing w:after="160" w:line="259" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults>
  <w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style>
  <w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/>
  <w:basedOn w:val="Normal"/><w:pPr><w:keepNext/><w:outlineLvl w:val="0"/></w:pPr>
  <w:rPr><w:b/><w:color w:val="2F5496"/><w:sz w:val="32"/></w:rPr></w:style>`;

const words = "Somebody will soon read a document here. ";

/** Each stands a little differently in the markup, as in documents that people have written. */
function paragraph(at: number): string {
  const style = at % 10 === 0 ? "Heading1" : "Normal";
  const font = ["Arial", "Times New Roman", "Cambria"][at % 5];
  return `<w:p w:rsidR="00${at}"><w:pPr><w:pStyle w:val="${style}"/><w:jc w:val="both"/></w:pPr>
    <w:bookmarkStart w:id="${at}" w:name="b${at}"/><w:r><w:rPr><w:sz w:val="${20 + (at % 4)}"/>
    ${font ? `<w:rFonts w:ascii="${font}" w:hAnsi="${font}"/>` : ""}
    </w:rPr><w:t xml:space="preserve">${words.repeat(1 + (at % 4))}</w:t></w:r>
    <w:bookmarkEnd w:id="${at}"/><w:r><w:rPr><w:b/><w:i/></w:rPr><w:tab/><w:t>${at}</w:t></w:r>
    <w:r><w:rPr><w:rFonts w:ascii="Symbol" w:hAnsi="Symbol"/></w:rPr><w:t>•</w:t></w:r></w:p>`;
}

function table(at: number): string {
  const sides = ["top", "left", "bottom", "right", "insideH", "insideV"];
  const borders = sides.map((side) => `<w:${side} w:val="single" w:sz="4" w:color="auto"/>`);
  const cell = `<w:tc><w:tcPr><w:tcW w:w="3000" w:type="dxa"/><w:shd w:val="clear" w:fill="EEEEEE"/>
    </w:tcPr>${paragraph(at)}</w:tc>`;
  return `<w:tbl><w:tblPr><w:tblBorders>${borders.join("")}</w:tblBorders></w:tblPr><w:tblGrid>
    ${'<w:gridCol w:w="3000"/>'.repeat(3)}</w:tblGrid>${`<w:tr>${cell.repeat(3)}</w:tr>`.repeat(3)}</w:tbl>`;
}

const edge = `<w:p><w:pPr><w:tabs><w:tab w:val="right" w:pos="9000"/></w:tabs></w:pPr><w:r>
  <w:t>${words}</w:t></w:r><w:r><w:tab/></w:r><w:fldSimple w:instr=" PAGE "><w:r><w:t>1</w:t></w:r>
  </w:fldSimple></w:p>`;
const section = `<w:sectPr><w:headerReference w:type="default" r:id="r1"/>
  <w:footerReference w:type="default" r:id="r2"/></w:sectPr>`;

export function plainDocument(paragraphs: number): ArrayBuffer {
  const blocks = Array.from({ length: paragraphs }, (_, at) =>
    at % 8 === 1 ? table(at) : paragraph(at),
  );
  const parts = {
    "[Content_Types].xml": `<Types xmlns="${openXml}/package/2006/content-types"/>`,
    "_rels/.rels": relationships(["officeDocument", "document.xml"]),
    "_rels/document.xml.rels": relationships(
      ["styles", "styles.xml"],
      ["header", "header.xml"],
      ["footer", "footer.xml"],
    ),
    "styles.xml": `<w:styles ${word}>${styles}</w:styles>`,
    "header.xml": `<w:hdr ${word}>${edge}</w:hdr>`,
    "footer.xml": `<w:ftr ${word}>${edge}</w:ftr>`,
    "document.xml": `<w:document ${word}><w:body>${blocks.join("")}${section}</w:body></w:document>`,
  };
  const files = Object.entries(parts).map(([name, text]) => [name, strToU8(text)] as const);
  return zipSync(Object.fromEntries(files)).buffer;
}
