// A document that says nothing, for whoever wants the code that reads documents to have run. It
// has a little of all that documents mostly consist of: what it lacks runs slowly at first.

import { strToU8, zipSync } from "fflate";

/**
 * Builds a small word-processing document in memory, as strings of markup that are zipped at the
 * end. The constants hold the parts that stay the same, while paragraph, table and textOf derive
 * theirs from an index, so a given number of paragraphs brings the same text each time. The parts
 * find one another by ids that are written out in several places: relationships, styles, lists and
 * notes must change together. Text goes into the markup unescaped.
 */
const openXml = "http://schemas.openxmlformats.org";
const drawingMl = `${openXml}/drawingml/2006`;
const spaces = `xmlns:w="${openXml}/wordprocessingml/2006/main" xmlns:r="${openXml}/officeDocument/2006/relationships"
  xmlns:wp="${drawingMl}/wordprocessingDrawing" xmlns:a="${drawingMl}/main" xmlns:pic="${drawingMl}/picture"`;

/**
 * The root declares all the prefixes, so the content of a part can use them without declaring any
 * itself.
 */
const part = (name: string, content: string) => `<w:${name} ${spaces}>${content}</w:${name}>`;

/**
 * Ids come from the place in the list: the first is r0, the tenth r9. The section asks for r2 and
 * r3 and the picture for r9, so an entry added anywhere but at the end breaks those references.
 */
const relationships = (...parts: readonly (readonly [kind: string, target: string])[]) => {
  const type = `${openXml}/officeDocument/2006/relationships`;
  const list = parts.map(
    ([kind, target], at) => `<Relationship Id="r${at}" Type="${type}/${kind}" Target="${target}"/>`,
  );
  return `<Relationships xmlns="${openXml}/package/2006/relationships">${list.join("")}</Relationships>`;
};

const line = (side: string) => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="808080"/>`;
const fontOf = (name: string) => `<w:rFonts w:ascii="${name}" w:hAnsi="${name}"/>`;
const lines = ["top", "left", "bottom", "right", "insideH", "insideV"].map(line).join("");

/**
 * Normal, Heading1 and Grid are the ids that paragraph and table refer to. Bold in the first row
 * comes from the table style alone, and takes effect through the look that table states.
 */
const styles = `<w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri"/>
  <w:sz w:val="22"/><w:lang w:val="en-US"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr>
  <w:spacing w:after="160" w:line="259" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults>
  <w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style>
  <w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/>
  <w:basedOn w:val="Normal"/><w:pPr><w:keepNext/><w:outlineLvl w:val="0"/></w:pPr>
  <w:rPr><w:b/><w:color w:val="2F5496"/><w:sz w:val="32"/></w:rPr></w:style>
  <w:style w:type="table" w:styleId="Grid"><w:name w:val="Table Grid"/><w:tblPr><w:tblBorders>${lines}
  </w:tblBorders><w:tblCellMar><w:left w:w="108" w:type="dxa"/><w:right w:w="108" w:type="dxa"/>
  </w:tblCellMar></w:tblPr><w:tblStylePr w:type="firstRow"><w:rPr><w:b/></w:rPr></w:tblStylePr></w:style>`;

const hues = ["44546A", "E7E6E6", "4472C4", "ED7D31", "A5A5A5", "FFC000", "5B9BD5", "70AD47"];
const colorNames = "dk2 lt2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink".split(
  " ",
);
/**
 * There are ten names for eight hues, so the last two begin again: hlink at 8 takes hue 0, and
 * folHlink at 9 takes hue 1.
 */
const colors = colorNames.map(
  (name, at) => `<a:${name}><a:srgbClr val="${hues[at % hues.length]}"/></a:${name}>`,
);
const ownFonts = (
  name: string,
) => `<a:latin typeface="${name}"/><a:ea typeface=""/><a:cs typeface=""/>
  <a:font script="Jpan" typeface="Yu Mincho"/><a:font script="Arab" typeface="Arial"/>`;
/**
 * phClr stands for the colour of whatever refers to the theme's style, so this fill has no colour
 * of its own.
 */
const fill =
  '<a:solidFill><a:schemeClr val="phClr"><a:tint val="60000"/></a:schemeClr></a:solidFill>';
const gradient = `<a:gradFill rotWithShape="1"><a:gsLst><a:gs pos="0"><a:schemeClr val="phClr"/></a:gs>
  <a:gs pos="100000"><a:schemeClr val="phClr"><a:shade val="78000"/></a:schemeClr></a:gs></a:gsLst>
  <a:lin ang="5400000" scaled="0"/></a:gradFill>`;
const shadow = `<a:effectStyle><a:effectLst><a:outerShdw blurRad="57150" dist="19050" dir="5400000">
  <a:srgbClr val="000000"><a:alpha val="63000"/></a:srgbClr></a:outerShdw></a:effectLst></a:effectStyle>`;
const outline = `<a:ln w="6350" cap="flat">${fill}<a:prstDash val="solid"/></a:ln>`;
/**
 * Not made with part, since its root belongs to another namespace. Each of the four style lists
 * has three entries, which is the least that the format allows.
 */
const theme = `<a:theme xmlns:a="${drawingMl}/main" name="Plain"><a:themeElements>
  <a:clrScheme name="Plain"><a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1>
  <a:lt1><a:sysClr val="window" lastClr="FFFFFF"/></a:lt1>${colors.join("")}</a:clrScheme>
  <a:fontScheme name="Plain"><a:majorFont>${ownFonts("Cambria")}</a:majorFont>
  <a:minorFont>${ownFonts("Calibri")}</a:minorFont></a:fontScheme><a:fmtScheme name="Plain">
  <a:fillStyleLst>${fill}${gradient}${gradient}</a:fillStyleLst>
  <a:lnStyleLst>${outline.repeat(3)}</a:lnStyleLst><a:effectStyleLst>${shadow.repeat(3)}</a:effectStyleLst>
  <a:bgFillStyleLst>${fill}${fill}${gradient}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`;

/**
 * The two footnotes listed here are the separators, whose ids are 0 and 1.
 */
const settings = `<w:zoom w:percent="100"/><w:defaultTabStop w:val="720"/><w:characterSpacingControl w:val="doNotCompress"/>
  <w:footnotePr><w:footnote w:id="0"/><w:footnote w:id="1"/></w:footnotePr><w:compat>
  <w:compatSetting w:name="compatibilityMode" w:val="15"/></w:compat>
  <w:themeFontLang w:val="en-US"/><w:clrSchemeMapping w:bg1="light1" w:t1="dark1" w:bg2="light2" w:t2="dark2"/>
  <w:decimalSymbol w:val="."/><w:listSeparator w:val=","/>`;

const level = (format: string, text: string, font: string) =>
  `<w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/>
  <w:pPr><w:ind w:left="720" w:hanging="360"/></w:pPr><w:rPr>${fontOf(font)}</w:rPr></w:lvl>`;
// Symbol fonts have their signs where other fonts have none.
const lists = [level("bullet", "\uf0b7", "Symbol"), level("decimal", "%1.", "Calibri")];
/**
 * Definitions are counted from 0 but lists from 1, because a numId of 0 means no list. So numId 1
 * has bullets and numId 2 has numbers. All definitions come before the first list, as the format
 * demands.
 */
const numbering = [
  ...lists.map((own, id) => `<w:abstractNum w:abstractNumId="${id}">${own}</w:abstractNum>`),
  ...lists.map((_, id) => `<w:num w:numId="${id + 1}"><w:abstractNumId w:val="${id}"/></w:num>`),
].join("");

/**
 * None of these needs escaping in markup. The curly quotes, the hyphen and the accented letters
 * bring in text beyond plain ASCII.
 */
const syllables =
  "some bo dy will soon read a do cu ment here and “find” it long-winded, café nő".split(" ");

/** Other words each time: those that are known by now take another way. */
function textOf(count: number, seed: number): string {
  // A word has one to three syllables, picked by the number and its shifted forms. Seed 0 at place
  // 0 gives 7919, whose remainder by 3 is 2, so three are taken: 7919, 494 and 30. By 17 they
  // leave 14, 1 and 13, which makes "long-winded,boit". The shifts work on 32 bits, so the number
  // has to stay below 2^31.
  const words = Array.from({ length: count }, (_, at) => {
    const number = (seed + 1) * 7919 + at * 104_729;
    const own = [number, number >> 4, number >> 8].slice(0, 1 + (number % 3));
    return own.map((one) => syllables[one % syllables.length]).join("");
  });
  return `${words.join(" ")}. `;
}

/**
 * Without xml:space, the blank at the end of what textOf returns could be dropped, and the next
 * run would stick to it.
 */
const run = (text: string, properties = "") =>
  `<w:r w:rsidRPr="00A1"><w:rPr>${properties}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;

/**
 * Serves as both header and footer. The 1 inside the field is its stored result, which a reader
 * may replace with the real page number.
 */
const edge = `<w:p><w:pPr><w:tabs><w:tab w:val="right" w:pos="9000"/></w:tabs></w:pPr>
  ${run("Page")}<w:r><w:tab/></w:r><w:fldSimple w:instr=" PAGE ">${run("1")}</w:fldSimple></w:p>`;

/** It takes a while until the first text in a font is measured. */
const fonts = ["Arial", "Times New Roman", "Cambria", "Tahoma", "Verdana", "Courier New"];

/** Each stands a little differently in the markup, as in documents that people have written. */
function paragraph(at: number): string {
  // The remainders of the index choose the features, so they combine differently from one
  // paragraph to the next. Headings are at 0, 10, 20 and so on.
  const isHeading = at % 10 === 0;
  // Remainders 7, 8 and 9 are list items: 7 and 9 are odd and take the numbered list, 8 takes the
  // bullets.
  const list =
    at % 10 > 6 ? `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="${1 + (at % 2)}"/></w:numPr>` : "";
  // The first two ids belong to the separators, so paragraph 3 refers to note 5. plainDocument
  // gives its notes the same offset.
  const note = at % 8 === 3 ? `<w:r><w:footnoteReference w:id="${at + 2}"/></w:r>` : "";
  // The divisor is twice the number of fonts, so indexes 6 to 11 find none, and those paragraphs
  // keep the font of their style.
  const font = fonts[at % (2 * fonts.length)];
  const ownFont = font ? fontOf(font) : "";
  // Paragraphs 5, 25, 45 and so on are long ones of 300 words. The others, apart from headings,
  // have between 10 and 82.
  const length = isHeading ? 4 : at % 20 === 5 ? 300 : 10 + (at % 7) * 12;
  // The bookmark takes its id and name from the index, which keeps both unique. The second run is
  // seeded like the next paragraph, but is bold and, at odd indexes, italic.
  return `<w:p w:rsidR="00${at}"><w:pPr><w:pStyle w:val="${isHeading ? "Heading1" : "Normal"}"/>${list}
    <w:jc w:val="${at % 3 === 0 ? "both" : "left"}"/></w:pPr>
    <w:bookmarkStart w:id="${at}" w:name="b${at}"/>${run(textOf(length, at), `${ownFont}<w:sz w:val="${20 + (at % 4)}"/>`)}
    <w:bookmarkEnd w:id="${at}"/>${run(textOf(5, at + 1), `${ownFont}<w:b/>${at % 2 ? "<w:i/>" : ""}`)}${note}<w:r><w:tab/><w:t>${at}</w:t></w:r>
    ${run("•", fontOf("Symbol"))}</w:p>`;
}

const pixel =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
/**
 * Used for the extent and again for the shape inside, so that the two sizes agree.
 */
const size = 'cx="914400" cy="457200"';
const picture = `<wp:extent ${size}/><wp:docPr id="1" name="Picture"/><a:graphic><a:graphicData uri="${drawingMl}/picture">
  <pic:pic><pic:blipFill><a:blip r:embed="r9"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr>
  <a:xfrm><a:off x="0" y="0"/><a:ext ${size}/></a:xfrm><a:prstGeom prst="rect"/></pic:spPr></pic:pic></a:graphicData></a:graphic>`;
/**
 * The same picture twice in one paragraph, once in the line and once anchored with text around it,
 * so that both ways of placing are read.
 */
const pictures = `<w:p><w:r><w:drawing><wp:inline>${picture}</wp:inline></w:drawing></w:r>
  <w:r><w:drawing><wp:anchor distL="114300" distR="114300" relativeHeight="2" behindDoc="0" allowOverlap="1">
  <wp:positionH relativeFrom="column"><wp:align>right</wp:align></wp:positionH><wp:positionV relativeFrom="paragraph">
  <wp:posOffset>0</wp:posOffset></wp:positionV><wp:wrapSquare wrapText="bothSides"/>${picture}</wp:anchor></w:drawing></w:r></w:p>`;

function table(seed: number): string {
  // These widths go into the grid as well as into the cells, and add up to 9000.
  const columns = [1200, 3000, 2400, 2400];
  const grid = columns.map((width) => `<w:gridCol w:w="${width}"/>`).join("");
  const rows = Array.from({ length: 12 }, (_, row) => {
    const cells = columns.map((width, column) => {
      // Four columns make row * 4 + column different for each cell, from 0 to 47, so no two cells
      // of a table share a seed. The second column is the wordy one.
      const text = run(textOf(column === 1 ? 12 : 2, seed + row * 4 + column));
      return `<w:tc><w:tcPr><w:tcW w:w="${width}" w:type="dxa"/><w:shd w:val="clear" w:fill="EEEEEE"/></w:tcPr><w:p w:rsidR="00B1">
        <w:pPr><w:spacing w:after="0" w:line="240" w:lineRule="auto"/></w:pPr>${text}</w:p></w:tc>`;
    });
    return `<w:tr>${row === 0 ? "<w:trPr><w:tblHeader/></w:trPr>" : ""}${cells.join("")}</w:tr>`;
  });
  return `<w:tbl><w:tblPr><w:tblStyle w:val="Grid"/><w:tblW w:w="0" w:type="auto"/>
    <w:tblLook w:val="04A0" w:firstRow="1"/></w:tblPr><w:tblGrid>${grid}</w:tblGrid>${rows.join("")}</w:tbl>`;
}

/** The lines above notes are notes themselves. */
const separators = ["separator", "continuationSeparator"].map(
  (kind, at) =>
    `<w:footnote w:type="${kind}" w:id="${at}"><w:p><w:r><w:${kind}/></w:r></w:p></w:footnote>`,
);
const fontTable = fonts.map(
  (
    name,
  ) => `<w:font w:name="${name}"><w:panose1 w:val="020F0502020204030204"/><w:charset w:val="00"/>
  <w:family w:val="swiss"/><w:pitch w:val="variable"/></w:font>`,
);

/**
 * r2 and r3 are the header and the footer by their place in the relationships. The section has to
 * stand last in the body.
 */
const section = `<w:sectPr><w:headerReference w:type="default" r:id="r2"/><w:footerReference w:type="default" r:id="r3"/>
  <w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440"
  w:header="708" w:footer="708" w:gutter="0"/></w:sectPr>`;

export function plainDocument(paragraphs: number): ArrayBuffer {
  const count = Array.from({ length: paragraphs }, (_, at) => at);
  // Tables come at 2, 12, 22 and pictures at 1, 21, 41, each ahead of the paragraph with that
  // index. Three paragraphs are thus enough for both to appear, and a table is always followed by
  // a paragraph.
  const blocks = count.map(
    (at) => (at % 10 === 2 ? table(at) : "") + (at % 20 === 1 ? pictures : "") + paragraph(at),
  );
  // There is a note for each paragraph, though few refer to theirs, so a reference finds its note
  // whichever index it has.
  const notes = count.map(
    (at) => `<w:footnote w:id="${at + 2}"><w:p>${run(textOf(8, at))}</w:p></w:footnote>`,
  );
  const allNotes = [...separators, ...notes].join("");
  // The names are paths in the archive, and the relationships lead from one to the next. Endnotes
  // consist of the separators alone, with their element names changed over from the footnotes.
  const parts = {
    "[Content_Types].xml": `<Types xmlns="${openXml}/package/2006/content-types"/>`,
    "_rels/.rels": relationships(["officeDocument", "document.xml"]),
    "_rels/document.xml.rels": relationships(
      ["styles", "styles.xml"],
      ["numbering", "numbering.xml"],
      ["header", "header.xml"],
      ["footer", "footer.xml"],
      ["footnotes", "footnotes.xml"],
      ["endnotes", "endnotes.xml"],
      ["settings", "settings.xml"],
      ["theme", "theme.xml"],
      ["fontTable", "fontTable.xml"],
      ["image", "pixel.png"],
    ),
    "styles.xml": part("styles", styles),
    "numbering.xml": part("numbering", numbering),
    "header.xml": part("hdr", edge),
    "footer.xml": part("ftr", edge),
    "footnotes.xml": part("footnotes", allNotes),
    "endnotes.xml": part("endnotes", separators.join("").replaceAll("footnote", "endnote")),
    "settings.xml": part("settings", settings),
    "theme.xml": theme,
    "fontTable.xml": part("fonts", fontTable.join("")),
    "document.xml": part("document", `<w:body>${blocks.join("")}${section}</w:body>`),
  };
  const files = Object.entries(parts).map(([name, text]) => [name, strToU8(text)] as const);
  // Kept out of the parts above because strToU8 would write letters beyond ASCII as two bytes and
  // spoil the picture. atob gives one letter for each byte.
  const png = Uint8Array.from(atob(pixel), (byte) => byte.charCodeAt(0));
  return zipSync({ ...Object.fromEntries(files), "pixel.png": png }).buffer;
}
