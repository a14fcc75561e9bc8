// A document that says nothing, for whoever wants the code that reads documents to have run.

import { strToU8, zipSync } from "fflate";

const openXml = "http://schemas.openxmlformats.org";
const word = `xmlns:w="${openXml}/wordprocessingml/2006/main"`;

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
function paragraph(_: unknown, at: number): string {
  const style = at % 10 === 0 ? "Heading1" : "Normal";
  return `<w:p w:rsidR="00${at}"><w:pPr><w:pStyle w:val="${style}"/><w:jc w:val="both"/></w:pPr>
    <w:bookmarkStart w:id="${at}" w:name="b${at}"/><w:r><w:rPr><w:sz w:val="${20 + (at % 4)}"/>
    </w:rPr><w:t xml:space="preserve">${words.repeat(1 + (at % 4))}</w:t></w:r>
    <w:bookmarkEnd w:id="${at}"/><w:r><w:rPr><w:b/><w:i/></w:rPr><w:tab/><w:t>${at}</w:t></w:r>
    <w:r><w:rPr><w:rFonts w:ascii="Symbol" w:hAnsi="Symbol"/></w:rPr><w:t>•</w:t></w:r></w:p>`;
}

export function plainDocument(paragraphs: number): ArrayBuffer {
  const body = Array.from({ length: paragraphs }, paragraph).join("");
  const parts = {
    "[Content_Types].xml": `<Types xmlns="${openXml}/package/2006/content-types"/>`,
    "_rels/.rels": relationships(["officeDocument", "document.xml"]),
    "_rels/document.xml.rels": relationships(["styles", "styles.xml"]),
    "styles.xml": `<w:styles ${word}>${styles}</w:styles>`,
    "document.xml": `<w:document ${word}><w:body>${body}</w:body></w:document>`,
  };
  const files = Object.entries(parts).map(([name, text]) => [name, strToU8(text)] as const);
  return zipSync(Object.fromEntries(files)).buffer;
}
