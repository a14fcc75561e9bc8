/*
 * Checks the whole way from WordprocessingML to laid-out pages. Tests write small documents as
 * markup, pagesOf reads, prepares and paginates them, and the results are compared as text for
 * each page or as places in points. Where settings of the layout, single steps or its diagnostics
 * matter, openDocument is called directly and the pages are walked from there. Markup counts in
 * twentieths of a point and drawings in EMU, 12,700 to the point, so most expected numbers follow
 * from dividing what the markup says.
 */
import { part, readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { paginateDocument } from "../pagination/paginate-document.ts";
import { walkPage } from "../paint/walk-page.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import {
  blockText,
  inMode,
  isSeparator,
  layoutPages,
  openDocument,
  pagesOf,
} from "./laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "./pictures.fixture.ts";

/**
 * One list for each page, with a string for each root in the order of the roots: headers, text,
 * notes. The lines that part notes from the text are left out, so that expectations name only what
 * was written.
 */
const texts = (pages: readonly LaidOutPage[]) =>
  pages.map(({ roots }) =>
    roots.flatMap(({ node }) => (isSeparator(node) ? [] : [blockText(node)])),
  );

/** Where the lines above notes begin and end. */
const noteRules = (page: LaidOutPage | undefined) =>
  page?.roots.flatMap(({ node, pointToPage }) =>
    node.kind === "paragraph" && isSeparator(node)
      ? node.lines.flatMap(({ placements }) =>
          placements.flatMap(({ bounds: { xPt, widthPt } }) =>
            widthPt > 0 ? [[xPt + pointToPage.e, xPt + widthPt + pointToPage.e]] : [],
          ),
        )
      : [],
  );

/**
 * Properties go into the paragraph's own pPr, which is how a test ends a section, sets a style or
 * makes a frame. Blanks at the ends of the content are preserved.
 */
const text = (content: string, properties = "") =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t xml:space="preserve">${content}</w:t></w:r></w:p>`;
/**
 * A page of 200 by 120 points with margins of 20 leaves 160 by 80 for text. Lines here are 10
 * points high, so a page holds eight of them, and many tests count on that. The content stands
 * before the size, where references to headers and footers belong.
 */
const page = (content = "") =>
  `<w:sectPr>${content}<w:pgSz w:w="4000" w:h="2400"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400" w:header="100" w:footer="100"/></w:sectPr>`;

test("text is broken into lines and pages", () => {
  const words = Array.from({ length: 60 }, (_, at) => `word${at % 10}`).join(" ");
  const pages = pagesOf(`${text(words)}${page()}`);
  expect(pages.length).toBeGreaterThan(1);
  // Line ends and blanks are taken out on both sides, so this compares the words and their order,
  // and not where the lines break.
  expect(texts(pages).flat().join("_").replaceAll("_", "").replaceAll(" ", "")).toBe(
    words.replaceAll(" ", ""),
  );
});

test.each([
  ["its section ends with the break", text("a", page()), ["a", "b"]],
  ["another paragraph follows", text("a") + text("", page()), ["a", "", "b"]],
])("a page break before a section on a new page: %s", (_name, end, expected) => {
  // Given a string, replace changes the first match only, so the break lands at the end of
  // paragraph a in both cases. In the first that paragraph also ends the section, and the new page
  // of the next section must not add an empty one. In the second the empty paragraph behind the
  // break fills a page of its own.
  const broken = end.replace("</w:p>", '<w:r><w:br w:type="page"/></w:r></w:p>');
  const pages = texts(pagesOf(`${broken}${text("b")}${page()}`));
  expect(pages.map((roots) => roots.join(""))).toEqual(expected);
});

test("a table goes on with its heading on the next page", () => {
  const row = (content: string, properties = "") =>
    `<w:tr><w:trPr>${properties}</w:trPr><w:tc>${text(content)}</w:tc><w:tc>${text("x")}</w:tc></w:tr>`;
  // With the heading, nine rows and the last paragraph there are eleven lines for pages of eight,
  // so the table has to be split.
  const rows = Array.from({ length: 9 }, (_, at) => row(`r${at}`)).join("");
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="1000"/><w:gridCol w:w="1000"/></w:tblGrid>${row("head", "<w:tblHeader/>")}${rows}</w:tbl>`;
  const pages = texts(pagesOf(`${table}${text("end")}${page()}`));
  expect(pages.length).toBe(2);
  expect(pages[1]?.[0]).toMatch(/^\[head\|x;r\d/);
  // The heading is on both pages, but holds no r with a digit. Nine matches mean that no row was
  // lost or repeated at the split.
  expect(pages.flat().join("").match(/r\d/g)).toHaveLength(9);
});

test("a table in a footer shows the number of its page", () => {
  // The stored result is 9, a number that no page here has, so a field that was not worked out
  // would be seen.
  const field = `<w:p><w:fldSimple w:instr="PAGE"><w:r><w:t>9</w:t></w:r></w:fldSimple></w:p>`;
  const footer = `<w:tbl><w:tblGrid><w:gridCol w:w="1000"/></w:tblGrid><w:tr><w:tc>${field}</w:tc></w:tr></w:tbl><w:p/>`;
  const body = `${text("a")}<w:p><w:r><w:br w:type="page"/></w:r></w:p>${text("b")}`;
  const pages = pagesOf(`${body}${page('<w:footerReference w:type="default" r:id="f"/>')}`, {
    links: ["f footer footer1.xml"],
    files: {
      "word/footer1.xml": `<w:ftr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${footer}</w:ftr>`,
    },
  });
  // blockText puts tables in brackets, which tells the footer's table from the paragraphs around
  // it.
  expect(texts(pages).map((roots) => roots.find((root) => root.startsWith("[")))).toEqual([
    "[1]",
    "[2]",
  ]);
});

test("headers count the pages, and footnotes stand below their text", () => {
  // The same field in its long form, with marks for begin, separate and end in runs of their own.
  // Its stored 9 has to give way as well.
  const header = `<w:p><w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>PAGE</w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>9</w:t></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r></w:p>`;
  const body = `<w:p><w:r><w:t>a</w:t></w:r><w:r><w:footnoteReference w:id="2"/></w:r></w:p><w:p><w:r><w:br w:type="page"/></w:r></w:p>${text("b")}`;
  const pages = pagesOf(`${body}${page('<w:headerReference w:type="default" r:id="h"/>')}`, {
    links: ["h header header1.xml"],
    files: {
      "word/header1.xml": `<w:hdr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${header}</w:hdr>`,
    },
    footnotes: `<w:footnote w:id="2"><w:p><w:r><w:t>note</w:t></w:r></w:p></w:footnote>`,
  });
  const shown = texts(pages);
  expect(shown[0]?.[0]).toBe("1");
  expect(shown[0]?.at(-1)).toBe("note");
  // The whole second page is compared, so a note that was repeated there would fail, and so would
  // a trace of the paragraph that holds the break.
  expect(shown[1]).toEqual(["2", "b"]);
});

test("a picture that is lifted above its note covers nothing before that", () => {
  // 635,000 EMU are 50 points, so the picture asks for a place far above the paragraph of its
  // note, where the other note stands.
  const lifted = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>').replace(
    '"paragraph"><wp:posOffset>0',
    '"paragraph"><wp:posOffset>-635000',
  );
  const note = (id: number, content: string) =>
    `<w:footnote w:id="${id}"><w:p><w:r><w:t>${content}</w:t></w:r>${id === 3 ? lifted : ""}</w:p></w:footnote>`;
  const mention = (id: number) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`;
  // The page is made 450 points high, so that both notes and the picture have room on it.
  const [laidOut] = pagesOf(
    `<w:p><w:r><w:t>a</w:t></w:r>${mention(2)}${mention(3)}</w:p>${page().replace("2400", "9000")}`,
    { ...pictureFiles, footnotes: note(2, "before") + note(3, "after") },
  );
  const [before, after] = laidOut!.roots.slice(1).map(({ node, pointToPage }) => {
    const { lines, drawings } = node as ParagraphNode;
    const [line] = lines;
    const toPage = (yPt: number) => yPt + pointToPage.f;
    return {
      endPt: toPage(line!.bounds.yPt + line!.bounds.heightPt),
      picturePt: toPage(drawings[0]?.flowBounds.yPt ?? 0),
    };
  });
  // A hundredth of a point is allowed for rounding.
  expect(after!.picturePt).toBeGreaterThanOrEqual(before!.endPt - 0.01);
});

test.each([
  ["the header and footer", "", [5, 115]],
  ["only the text between them", "Header Footer", [25, 95]],
])("a border around the text surrounds %s", (_name, outside, expected) => {
  // Splitting the empty string gives one empty band, which the check passes on as it is, so the
  // first case has no settings at all.
  const settings = outside
    .split(" ")
    .map((band) => band && `<w:bordersDoNotSurround${band}/>`)
    .join("");
  const band = (name: string) => part(name, text("a") + text("b"));
  // The border gives no distance of its own, so its lines lie right at the edges of what it
  // surrounds.
  const border =
    '<w:pgBorders w:offsetFrom="text"><w:top w:val="single" w:sz="8"/><w:bottom w:val="single" w:sz="8"/></w:pgBorders>';
  const bands =
    '<w:headerReference w:type="default" r:id="h"/><w:footerReference w:type="default" r:id="f"/>';
  const [laidOut] = pagesOf(`${text("a")}${page(bands + border)}`, {
    settings,
    links: ["h header header1.xml", "f footer footer1.xml"],
    files: { "word/header1.xml": band("w:hdr"), "word/footer1.xml": band("w:ftr") },
  });
  // Header and footer stand 5 points from the edges of a page 120 high, which gives 5 and 115.
  // Each has two lines of 10 points, so the header ends at 25, beyond the margin of 20, and pushes
  // the text down to there. The footer begins at 95 in the same way.
  expect(laidOut?.border?.lines.map(({ from }) => from.yPt)).toEqual(expected);
});

test("the first page of a section is counted as its own, behind one with a title page", () => {
  const field = (instruction: string) =>
    `<w:fldSimple w:instr="${instruction}"><w:r><w:t>9</w:t></w:r></w:fldSimple>`;
  const footer = '<w:footerReference w:type="default" r:id="f"/>';
  // The title page asks for a first footer that nobody wrote, so it shows none. Its Roman numbers
  // belong to this section alone.
  const title = page(`${footer}<w:pgNumType w:fmt="lowerRoman"/><w:titlePg/>`);
  const next = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
  const pages = pagesOf(
    `${text("a")}<w:p><w:pPr>${title}</w:pPr></w:p>${text("b")}${next}${text("c")}${page(footer)}`,
    {
      links: ["f footer footer1.xml"],
      files: {
        "word/footer1.xml": `<w:ftr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:p>${["PAGE", "SECTION", "SECTIONPAGES"].map(field).join("<w:r><w:t>:</w:t></w:r>")}</w:p></w:ftr>`,
      },
    },
  );
  // The fields are page, section and pages of the section. The page number goes on from the first
  // section, as 2 and 3, but in the plain numbers of the second, and the section counts only its
  // own two pages.
  expect(texts(pages).map((roots) => roots.find((root) => root.includes(":")))).toEqual([
    undefined,
    "2:2:2",
    "3:2:2",
  ]);
});

test("what a header holds at its outer edge changes sides from page to page", () => {
  const frame = `<w:framePr w:w="600" w:wrap="around" w:hAnchor="page" w:vAnchor="page" w:xAlign="outside" w:y="100"/>`;
  const next = `<w:p><w:r><w:br w:type="page"/></w:r></w:p>`;
  const reference = '<w:headerReference w:type="default" r:id="h"/>';
  const pages = pagesOf(`${text("a")}${next}${text("b")}${next}${text("c")}${page(reference)}`, {
    links: ["h header header1.xml"],
    files: {
      "word/header1.xml": `<w:hdr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${text("x", frame)}${text("y")}</w:hdr>`,
    },
  });
  const left = pages.map(({ roots: [root] }) => root!.pointToPage.e + root!.node.flowBounds.xPt);
  // The frame is 600 twips wide, which is 30 points. On odd pages the outer edge is the right one,
  // so it begins at 200 - 30 = 170, and on the even page it begins at 0.
  expect(left).toEqual([170, 0, 170]);
});

test("notes follow each other as their numbers do, also where text runs from right to left", () => {
  const run = (content: string) => `<w:r><w:rPr><w:rtl/></w:rPr>${content}</w:r>`;
  const mention = (id: number) =>
    run("<w:t>\u0645\u062a\u0646</w:t>") + run(`<w:footnoteReference w:id="${id}"/>`);
  const body = `<w:p><w:pPr><w:bidi/></w:pPr>${mention(2)}${mention(3)}</w:p>${page()}`;
  const note = (id: number) => `<w:footnote w:id="${id}">${text(`note ${id}`)}</w:footnote>`;
  const [shown] = texts(pagesOf(body, { footnotes: note(2) + note(3) }));
  // Notes stand last on the page, so the final two strings are theirs. Taking them in the order in
  // which a line from right to left is painted could turn them around.
  expect(shown?.slice(-2)).toEqual(["note 2", "note 3"]);
});

test("headers tell the chapter that each page belongs to", () => {
  const field = (instruction: string) =>
    `<w:p><w:fldSimple w:instr='STYLEREF ${instruction}'><w:r><w:t>stored</w:t></w:r></w:fldSimple></w:p>`;
  const heading = (content: string) =>
    text(content, '<w:pStyle w:val="H1"/><w:numPr><w:numId w:val="1"/></w:numPr>');
  const next = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
  // The second page has no heading and must look back for one. The third has two, so that the
  // first and the last on a page can be told apart.
  const body = [heading("One"), next, text("more"), next, heading("Two"), heading("Three")];
  const pages = pagesOf(
    `${body.join("")}${page('<w:headerReference w:type="default" r:id="h"/>')}`,
    {
      links: ["h header header1.xml"],
      files: {
        "word/header1.xml": `<w:hdr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${field('"Heading 1"')}${field("1 \\l")}${field("1 \\n")}${field("1 \\t \\n")}${field("Nowhere")}</w:hdr>`,
      },
      styles:
        '<w:style w:type="paragraph" w:styleId="H1"><w:name w:val="heading 1"/><w:rPr><w:caps/></w:rPr></w:style>',
      numbering: `<w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:lvlText w:val="Part %1."/></w:lvl></w:abstractNum>
      <w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`,
    },
  );
  // The columns are the fields in their order. By name or by level, the first heading of the page
  // is found; with \l it is the last, hence Two and Three. \n gives the number without its closing
  // period, and \t with it leaves just the digits. A style that no paragraph has keeps the stored
  // text. Capitals are a matter of looks, so the words come as they were typed.
  expect(texts(pages).map((roots) => roots.slice(0, 5))).toEqual([
    ["One", "One", "Part 1", "1", "stored"],
    ["One", "One", "Part 1", "1", "stored"],
    ["Two", "Three", "Part 2", "2", "stored"],
  ]);
});

test.each(["", "<w:caps/>"])("headers repeat no deleted words of a heading with %j", (look) => {
  const run = (content: string) => `<w:r>${content}</w:r>`;
  const deleted = `<w:del w:author="Ann">${run("<w:delText>Old</w:delText>")}</w:del>`;
  const words = run("<w:t>New</w:t><w:br/><w:t>plans</w:t>");
  const body = `<w:p><w:pPr><w:pStyle w:val="H1"/></w:pPr>${deleted}${words}</w:p>`;
  const field = `<w:p><w:fldSimple w:instr="STYLEREF 1">${run("<w:t>stored</w:t>")}</w:fldSimple></w:p>`;
  const pages = pagesOf(`${body}${page('<w:headerReference w:type="default" r:id="h"/>')}`, {
    links: ["h header header1.xml"],
    files: { "word/header1.xml": part("w:hdr", field) },
    styles: `<w:style w:type="paragraph" w:styleId="H1"><w:name w:val="heading 1"/><w:rPr>${look}</w:rPr></w:style>`,
  });
  // The deleted word is gone, and the line break inside the heading has become a blank. In the
  // body the same heading would read New_plans, so this is surely the header.
  expect(texts(pages)[0]?.[0]).toBe("New plans");
});

test("headers work out what hangs on page numbers, wherever these stand in the field", () => {
  const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
  const code = (text: string) =>
    `<w:r><w:instrText xml:space="preserve">${text}</w:instrText></w:r>`;
  // Parts may hold whole fields of their own, as PAGE within a formula. These are nested in the
  // code, before the mark that separates it from the stored result.
  const field = (parts: string, stored: string) =>
    `${mark("begin")}${parts}${mark("separate")}<w:r><w:t>${stored}</w:t></w:r>${mark("end")}`;
  const number = (name: string) => field(code(name), "7");
  // This paragraph stands in the header and in the body, to compare the two.
  const before = `<w:p>${field(code("= ") + number("PAGE") + code(" - 1"), "6")}</w:p>`;
  // The first half of an IF field: true on the page whose number is also the count of pages.
  const isLast = `${code("IF ")}${number("PAGE")}${code(" = ")}${number("NUMPAGES")}`;
  const nextPage = field(code("= ") + number("PAGE") + code(" + 1"), "9");
  const more = `<w:p>${field(`${isLast}${code(' "end" "on ')}${nextPage}${code('"')}`, "end")}</w:p>`;
  // A tab has no place in a text that is worked out.
  const tabbed = `<w:p>${field(`${isLast}${code(' "" "')}<w:r><w:tab/></w:r>${code('"')}`, "kept")}</w:p>`;
  const next = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
  const pages = pagesOf(
    `${before}${next}${text("b")}${page('<w:headerReference w:type="default" r:id="h"/>')}`,
    {
      links: ["h header header1.xml"],
      files: {
        "word/header1.xml": `<w:hdr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${before}${more}${tabbed}</w:hdr>`,
      },
    },
  );
  // On page 1 of 2 the header works out 1 - 1 = 0, and IF takes its second text, with 1 + 1
  // inside: on 2. On page 2 these are 1 and end. The field with a tab keeps its stored text on
  // both, even where the tab is not chosen. In the body the formula keeps its stored 6.
  expect(texts(pages).map((roots) => roots.slice(0, 4))).toEqual([
    ["0", "on 2", "kept", "6"],
    ["1", "end", "kept", "b"],
  ]);
});

test("pages that count within chapters show the chapter's number wherever theirs stands", () => {
  const field = (instruction: string) =>
    `<w:p><w:fldSimple w:instr="${instruction}"><w:r><w:t>stored</w:t></w:r></w:fldSimple></w:p>`;
  const heading = (name: string) =>
    `<w:p><w:pPr><w:pStyle w:val="H1"/><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr><w:bookmarkStart w:id="1" w:name="${name}"/><w:r><w:t>${name}</w:t></w:r></w:p>`;
  const next = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
  const numbers = (separator: string) =>
    page(
      `<w:footerReference w:type="default" r:id="f"/><w:pgNumType w:chapStyle="1"${separator}/>`,
    );
  // The reference comes first and points to a heading three pages on, so its text depends on pages
  // that are laid out later, and on the separator of another section.
  const body = [
    ...[field("PAGEREF second"), next, heading("first"), next, text("more")],
    `<w:p><w:pPr>${numbers("")}</w:pPr></w:p>`,
    ...[heading("second"), field("PAGE"), numbers(' w:chapSep="enDash"')],
  ];
  const pages = pagesOf(body.join(""), {
    links: ["f footer footer1.xml"],
    files: { "word/footer1.xml": part("w:ftr", field("PAGE")) },
    styles: '<w:style w:type="paragraph" w:styleId="H1"><w:name w:val="heading 1"/></w:style>',
    numbering: `<w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="upperLetter"/><w:lvlText w:val="Appendix %1:"/></w:lvl></w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`,
  });
  const shown = texts(pages);
  // The first page comes before any chapter and shows its bare number. From Appendix A: only the
  // letter is used. Without a separator in the markup a hyphen stands between the two, and the
  // second section asks for an en dash.
  expect(shown.map((roots) => roots.at(-1))).toEqual(["1", "A-2", "A-3", "B\u20134"]);
  // A reference to the page and a PAGE field in the text agree with the footer of page 4.
  expect([shown[0]?.[0], shown[3]?.[1]]).toEqual(["B\u20134", "B\u20134"]);
});

test("the line above notes begins where the lines of its section do", () => {
  const mention = `<w:p><w:r><w:footnoteReference w:id="2"/></w:r></w:p>`;
  const footnotes = `<w:footnote w:id="2">${text("note")}</w:footnote>`;
  const rulesOf = (direction: string) =>
    noteRules(pagesOf(`${mention}<w:sectPr>${direction}</w:sectPr>`, { footnotes })[0]);
  // Without a size the page is 612 points wide with margins of 72, so text reaches from 72 to 540.
  // The line is 144 long and begins at the left edge, or at the right one where the section runs
  // from right to left.
  expect(rulesOf("")).toEqual([[72, 72 + 144]]);
  expect(rulesOf("<w:bidi/>")).toEqual([[540 - 144, 540]]);
});

test("a rule across the text is as long as its lines, or its share of them", () => {
  const rule = (share: string, place = "", content = "") =>
    `<w:r><w:pict><v:rect style="width:0;height:2pt;${place}" o:hr="t" ${share}>${content}</v:rect></w:pict></w:r>`;
  const picture = '<v:imagedata r:id="image"/>';
  // Each kind once: full length, a share of 500 tenths of a percent, a rule drawn as a picture,
  // and one that floats.
  const rules = [
    rule(""),
    rule('o:hrpct="500"'),
    rule("", "", picture),
    rule("", "position:absolute"),
  ];
  const indented = rules.map((one) => `<w:p><w:pPr><w:ind w:left="400"/></w:pPr>${one}</w:p>`);
  const cell = `<w:tc><w:tcPr><w:tcW w:w="2000" w:type="dxa"/></w:tcPr>${indented.join("")}</w:tc>`;
  const table = `<w:tbl><w:tblPr><w:tblLayout w:type="fixed"/><w:tblCellMar><w:left w:w="0"/>
    <w:right w:w="0"/></w:tblCellMar></w:tblPr><w:tblGrid><w:gridCol w:w="2000"/></w:tblGrid>
    <w:tr>${cell}</w:tr></w:tbl>`;
  const page = `<w:sectPr><w:pgSz w:w="5000" w:h="9000"/><w:pgMar w:left="500" w:right="500"/></w:sectPr>`;
  const widths: number[] = [];
  const [first] = pagesOf(indented.join("") + table + page, pictureFiles);
  walkPage(first!, { drawing: ({ flowBounds }) => widths.push(flowBounds?.widthPt ?? 0) });
  // The text is 250 - 50 = 200 points wide and the indent takes 20, so rules in lines are 180, or
  // 90 for half. In the cell of 100 they are 80 and 40. The walk comes to the floating ones last,
  // and these ignore the indent: 200 on the page and 100 in the cell.
  expect(widths).toEqual([180, 90, 180, 80, 40, 80, 200, 100]);
});

test("the line above endnotes that go on reaches over all of their columns", () => {
  const mention = `<w:p><w:r><w:endnoteReference w:id="2"/></w:r></w:p>`;
  // 3,000 words are more than one page holds in its two columns, so the endnote must go on to a
  // second.
  const endnotes = `<w:endnote w:id="2">${text("note ".repeat(3000))}</w:endnote>`;
  const columns = '<w:sectPr><w:cols w:num="2"/></w:sectPr>';
  const [, next] = pagesOf(mention + columns, { endnotes, settings: inMode(15) });
  // From margin to margin: neither the width of a column nor the 144 points of the line above
  // notes that begin.
  expect(noteRules(next)).toEqual([[72, 540]]);
});

test("references know the pages of places in text boxes", () => {
  const place = '<w:p><w:bookmarkStart w:id="1" w:name="place"/><w:r><w:t>here</w:t></w:r></w:p>';
  const box = `<w:r><w:pict><v:rect style="width:80pt;height:20pt"><v:textbox><w:txbxContent>${place}</w:txbxContent></v:textbox></v:rect></w:pict></w:r>`;
  const reference = '<w:fldSimple w:instr="PAGEREF place"><w:r><w:t>9</w:t></w:r></w:fldSimple>';
  const pages = pagesOf(
    `<w:p>${reference}</w:p><w:p><w:pPr><w:pageBreakBefore/></w:pPr>${box}</w:p>`,
  );
  // The box is on the second page because its paragraph breaks before itself. Its bookmark is
  // found although it is in a story within the paragraph.
  expect(texts(pages)[0]).toEqual(["2"]);
});

test("rows of a table make room for the footnote of a row above them", () => {
  const row = (content: string) => `<w:tr><w:tc>${content}</w:tc></w:tr>`;
  const mention = `<w:p><w:r><w:t>r0</w:t></w:r><w:r><w:footnoteReference w:id="2"/></w:r></w:p>`;
  const rows = Array.from({ length: 9 }, (_, at) => row(text(`r${at + 1}`))).join("");
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="1000"/></w:tblGrid>${row(mention)}${rows}</w:tbl>`;
  const note = ["one", "two", "three"].map((line) => text(line)).join("");
  const pages = texts(
    pagesOf(`${table}${text("end")}${page()}`, {
      footnotes: `<w:footnote w:id="2">${note}</w:footnote>`,
    }),
  );
  // The three lines of the note take room that rows would otherwise fill, so fewer rows stay on
  // the first page.
  expect(pages[0]?.slice(-3)).toEqual(["one", "two", "three"]);
  // Rows r0 to r9 are there once each, whichever page they went to.
  expect(pages.flat().join("").match(/r\d/g)).toHaveLength(10);
});

test("a row stays on its page when its footnotes have no room on any", () => {
  const mentions = [2, 3].map((id) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`).join("");
  const row = `<w:tr><w:tc><w:p>${mentions}</w:p></w:tc></w:tr>`;
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="1000"/></w:tblGrid>${row}</w:tbl>`;
  // Twelve paragraphs are more than the eight lines of any page, so moving the row on would never
  // help.
  const long = `<w:footnote w:id="2">${text("long").repeat(12)}</w:footnote>`;
  const footnotes = `${long}<w:footnote w:id="3">${text("short")}</w:footnote>`;
  const [first] = texts(pagesOf(`${text("a")}${table}${text("end")}${page()}`, { footnotes }));
  // [12] is the row with the marks of both notes. The long note begins on the same page.
  expect(first?.slice(0, 3)).toEqual(["a", "[12]", "long"]);
});

// Four lines, the mention and the line above the note leave room for two of its lines. So n2 goes
// over in the first case. Kept whole, three lines would need nine in all, one too many, and the
// mention moves with its note. Thirty lines fit on no page and are split after all.
test.each([
  ["begins where it is mentioned", 3, false, ["end", "n2"]],
  ["stays whole where a page can hold it", 3, true, ["here1", "end", "n0", "n1", "n2"]],
  ["goes on where no page can hold it", 30, true, undefined],
])("a footnote without room %s", (_name, count, keepsFootnotesWhole, second) => {
  const mention = `<w:p><w:r><w:t>here</w:t></w:r><w:r><w:footnoteReference w:id="2"/></w:r></w:p>`;
  const lines = Array.from({ length: count }, (_, at) => `n${at}`);
  const document = readDocument(`${text("a").repeat(4)}${mention}${text("end")}${page()}`, {
    footnotes: `<w:footnote w:id="2">${lines.map((line) => text(line)).join("")}</w:footnote>`,
  });
  const pages = texts(layoutPages(openDocument(document, { keepsFootnotesWhole })));
  // In every case each line of the note appears once and in order, which is all that the last case
  // checks.
  expect(pages.flat().filter((line) => line.startsWith("n"))).toEqual(lines);
  if (second) expect(pages[1]).toEqual(second);
});

test("text flows around a drop cap, and not below it", () => {
  const frame = `<w:framePr w:dropCap="drop" w:lines="2" w:wrap="around" w:vAnchor="text" w:hAnchor="text"/><w:spacing w:line="480" w:lineRule="exact"/>`;
  const words = Array.from({ length: 20 }, () => "word").join(" ");
  const [first] = pagesOf(`${text("A", frame)}${text(words)}${page()}`);
  const [cap, flow] = first!.roots.map(({ node }) => node);
  if (cap?.kind !== "paragraph" || flow?.kind !== "paragraph") throw new Error("no paragraphs");
  expect(flow.flowBounds.yPt).toBe(cap.flowBounds.yPt);
  const starts = flow.lines.map(({ placements }) => placements[0]!.bounds.xPt);
  expect(starts[0]).toBeGreaterThan(cap.flowBounds.xPt);
  // The cap is two lines high, so the second line keeps clear of it just as the first does, and
  // the last returns to the margin.
  expect(starts[1]).toBe(starts[0]);
  expect(starts.at(-1)).toBe(cap.flowBounds.xPt);
});

test("layout can be left after each block, and while the cells of long tables are measured", () => {
  const stepsToFirstPage = (body: string) => {
    const { openPass, pageFields } = openDocument(readDocument(`${body}${page()}`));
    // The walk yields nothing at points where it can be left, so the index of the first page is
    // the number of such points before it.
    return [...paginateDocument(openPass, pageFields)].findIndex(Boolean);
  };
  const row = `<w:tr><w:tc>${text("x")}</w:tc></w:tr>`;
  const table = (count: number) =>
    `<w:tbl><w:tblGrid><w:gridCol w:w="1000"/></w:tblGrid>${row.repeat(count)}</w:tbl><w:p/>`;
  expect(stepsToFirstPage(text("a").repeat(5))).toBeGreaterThanOrEqual(5);
  // Both tables reach beyond the first page, so the additional steps come from the rows that are
  // measured ahead of it.
  expect(stepsToFirstPage(table(4000))).toBeGreaterThan(stepsToFirstPage(table(10)));
});

test("a page that is no larger than its margins shows its text all the same", () => {
  // Margins of 150 points on each side are together more than the page of 200 by 120. The name of
  // each side is put back by $1.
  const small = page().replaceAll(/(top|right|bottom|left)="400"/g, '$1="3000"');
  const [first, ...others] = texts(pagesOf(text("seven words that fill a few lines") + small));
  expect(first).toEqual(["seven words that _fill a few lines"]);
  expect(others).toEqual([]);
});

test("a document that is cut off at the limit says so", () => {
  const body = `${text("a")}<w:p><w:r><w:br w:type="page"/></w:r></w:p>`.repeat(4) + page();
  const { openPass, pageFields } = openDocument(readDocument(body));
  const walk = paginateDocument(openPass, pageFields, 3);
  let [step, pages] = [walk.next(), 0];
  // The walk is driven by hand because a for...of loop would drop the value that a generator
  // returns, and the diagnostics are in that value. Steps without a page are not counted.
  for (; !step.done; step = walk.next()) if (step.value) pages += 1;
  expect(pages).toBe(3);
  expect(step.value).toMatchObject([{ severity: "error" }]);
});

test("a picture that is higher than any page stands beside the text that it is anchored behind", () => {
  const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>');
  // From 72 to 216 points, on a page that is 120 high.
  const high = picture.replaceAll('cy="914400"', 'cy="2743200"');
  const body = text("word ".repeat(20)).replace("</w:p>", `${high}</w:p>`);
  const pages = pagesOf(`${body}${page()}`, { ...pictureFiles, settings: inMode(15) });
  const pictures = pages.map(({ roots: [root] }) => (root!.node as ParagraphNode).drawings.length);
  // One entry means one page: the picture did not push the text, or itself, on to further ones.
  expect(pictures).toEqual([1]);
});

test("text goes on below a picture where a line break says so", () => {
  const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>');
  const beside = `<w:r><w:t>beside</w:t><w:br w:type="textWrapping" w:clear="all"/></w:r>`;
  const tall = page().replace("2400", "6000");
  const body = `<w:p>${picture}${beside}<w:r><w:t>below</w:t></w:r></w:p>${tall}`;
  const [{ node } = {}] = pagesOf(body, pictureFiles)[0]!.roots;
  const lines = node?.kind === "paragraph" ? node.lines : [];
  // The picture is 72 points high and begins at the margin of 20 with the first line. The break
  // clears it, so the next line starts at 92 and not at 30.
  expect(lines.map(({ bounds }) => bounds.yPt)).toEqual([20, 92]);
});

test("columns of different widths end at one height, too", () => {
  const cols =
    '<w:cols w:equalWidth="0"><w:col w:w="1440" w:space="0"/><w:col w:w="7200"/></w:cols>';
  const body = text("word ".repeat(20)).repeat(12);
  const end = `<w:p><w:pPr><w:sectPr>${cols}</w:sectPr></w:pPr></w:p>`;
  const next = '<w:sectPr><w:type w:val="continuous"/></w:sectPr>';
  const [first] = pagesOf(`${body}${end}${text("next")}${next}`);
  // Later paragraphs overwrite earlier ones with the same left edge, so what remains for each
  // column is the lower edge of its last paragraph. The text below the columns is left out.
  const ends = new Map<number, number>();
  for (const { node } of first!.roots.slice(0, -1)) {
    const { xPt, yPt, heightPt } = node.flowBounds;
    ends.set(xPt, yPt + heightPt);
  }
  const [narrow = 0, wide = 0] = ends.values();
  // No nearer than a paragraph's last lines.
  expect(Math.abs(narrow - wide)).toBeLessThanOrEqual(20);
});

test("text below columns begins below their empty line", () => {
  const columns = page('<w:type w:val="continuous"/><w:cols w:num="3" w:space="100"/>');
  const section = page('<w:type w:val="continuous"/>');
  const [first] = pagesOf(`<w:p/><w:p><w:pPr>${columns}</w:pPr></w:p>${text("text")}${section}`);
  // The empty line takes 10 points below the margin of 20. Of the two empty paragraphs only one
  // has a root, so the one that ends the section adds no height.
  expect(first!.roots.map(({ node }) => node.flowBounds.yPt)).toEqual([20, 30]);
});

test("paragraphs around a floating table share the space between them, also in a cell", () => {
  const spaced = (content: string) => text(content, '<w:spacing w:before="400" w:after="400"/>');
  const table = (content: string, place = "") =>
    `<w:tbl><w:tblPr>${place}</w:tblPr><w:tblGrid><w:gridCol w:w="1000"/></w:tblGrid><w:tr><w:tc>${content}</w:tc></w:tr></w:tbl>`;
  const floating = table(
    text("x"),
    '<w:tblpPr w:vertAnchor="text" w:horzAnchor="page" w:tblpX="3000"/>',
  );
  // The same three blocks are laid out twice, on the page and in a cell, since both must treat the
  // table between the paragraphs alike.
  const blocks = `${spaced("one")}${floating}${spaced("two")}`;
  const section = page().replace("2400", "6000");
  const [{ roots } = { roots: [] }] = pagesOf(`${blocks}${table(blocks)}<w:p/>${section}`);
  const [one, , two, host] = roots.map(({ node }) => node);
  const inCell = host?.kind === "table" ? host.rows[0]!.cells[0]!.blocks : [];
  const [first, , second] = inCell.map(({ layout }) => layout);
  const apartPt = [one, two, first, second].map((node) => {
    const [line] = node?.kind === "paragraph" ? node.lines : [];
    return line?.bounds.yPt ?? 0;
  });
  // A line of 10 points and 20 points of space. The space after one and the space before two
  // overlap instead of adding up to 40, as if the table were not between them.
  expect([apartPt[1]! - apartPt[0]!, apartPt[3]! - apartPt[2]!]).toEqual([30, 30]);
});

test.each([
  ["a break before it", 1, "<w:pageBreakBefore/>"],
  ["too little room for its lines", 6, "<w:keepLines/>"],
])("a floating table goes with the text behind it to the next page: %s", (_name, count, look) => {
  const floating = `<w:tbl><w:tblPr><w:tblpPr w:vertAnchor="text" w:horzAnchor="page" w:tblpX="3000"/></w:tblPr><w:tblGrid><w:gridCol w:w="500"/></w:tblGrid><w:tr><w:tc>${text("x")}</w:tc></w:tr></w:tbl>`;
  const long = text("word ".repeat(20), look);
  // In the second case six of eight lines are taken. The long text needs more than the two that
  // are left and may not be split, so it moves, and its table must not stay behind.
  const pages = pagesOf(`${text("a").repeat(count)}${floating}${long}${page()}`);
  expect(pages.map(({ roots }) => roots.map(({ node }) => node.kind).join(" "))).toEqual([
    Array(count).fill("paragraph").join(" "),
    "table paragraph",
  ]);
});

test.each([
  ["beside text", "<w:r><w:t>text</w:t></w:r>"],
  ["in an empty paragraph", ""],
])("a footnote of a text box %s stands on its page", (_name, beside) => {
  const mention = (id: number) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`;
  const box = `<w:r><w:pict><v:rect style="position:absolute;width:80pt;height:20pt" stroked="f"><v:textbox><w:txbxContent><w:p>${mention(2)}</w:p></w:txbxContent></v:textbox></v:rect></w:pict></w:r>`;
  const note = (id: number) =>
    `<w:footnote w:id="${id}"><w:p><w:r><w:footnoteRef/></w:r><w:r><w:t>n${id}</w:t></w:r></w:p></w:footnote>`;
  const pages = pagesOf(`<w:p>${box}${beside}</w:p><w:p>${mention(3)}</w:p>${page()}`, {
    footnotes: note(2) + note(3),
  });
  // The note of the box is numbered first, as its paragraph comes first. The text of the box
  // itself is not among the roots, so an empty paragraph around it reads as an empty string.
  expect(texts(pages)).toEqual([[beside && "text", "2", "1n2", "2n3"]]);
});

test("the notes of a text box stand between those of the text before and behind it", () => {
  const mention = (id: number) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`;
  const box = `<w:r><w:pict><v:rect style="position:absolute;width:80pt;height:20pt"><v:textbox><w:txbxContent><w:p>${mention(3)}</w:p></w:txbxContent></v:textbox></v:rect></w:pict></w:r>`;
  const notes = [2, 3, 4].map((id) => `<w:footnote w:id="${id}">${text(`n${id}`)}</w:footnote>`);
  const pages = pagesOf(`<w:p>${mention(2)}${box}${mention(4)}</w:p>${page()}`, {
    footnotes: notes.join(""),
  });
  // 13 are the marks 1 and 3 of the paragraph around the box. The 2 between them was given to the
  // mention inside.
  expect(texts(pages)).toEqual([["13", "n2", "n3", "n4"]]);
});

test("a cell that goes on keeps the whole height of its last line in a grid", () => {
  const cell = `<w:tc>${text("word ".repeat(60))}</w:tc>`;
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="1000"/></w:tblGrid><w:tr>${cell}</w:tr></w:tbl>`;
  // The inserted text takes the place of the closing tag, and $& puts that tag back behind it. The
  // grid has a line every 20 points, twice the height of the text.
  const section = page().replace("</w:sectPr>", '<w:docGrid w:type="lines" w:linePitch="400"/>$&');
  const settings = "<w:compat><w:adjustLineHeightInTable/></w:compat>";
  const [first] = pagesOf(`${table}<w:p/>${section}`, { settings })[0]!.roots;
  // Four grid lines of 20 points fill the page. If the last line before the split counted with its
  // own 10 points, this would be 70.
  expect(first!.node.flowBounds.heightPt).toBe(80);
});
