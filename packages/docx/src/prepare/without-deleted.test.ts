/*
 * Small pieces of WordprocessingML are put together into bodies with tracked deletions, to check
 * what is left of them. Some tests lay the parsed document out and compare the text found on its
 * pages, which covers numbers, notes and page sizes as well. Others call withoutDeleted on the
 * parsed body and look at the blocks themselves, for what the text doesn't tell: alignment, column
 * widths, and labels where paragraphs were joined. The builders at the top are shared by both
 * kinds.
 */
import { paragraph, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import {
  blockText,
  isSeparator,
  layoutPages,
  openDocument,
} from "../document/laid-out-pages.fixture.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { withoutDeleted } from "./without-deleted.ts";

/**
 * The same mark deletes different things by where it stands: the end of a paragraph in the
 * properties of its mark, a whole row in those of the row.
 */
const gone = '<w:del w:author="Ann"/>';
const endGone = `<w:rPr>${gone}</w:rPr>`;
const deleted = (text: string) =>
  `<w:del w:author="Ann"><w:r><w:delText>${text}</w:delText></w:r></w:del>`;
const row = (content: string, properties = "") =>
  `<w:tr><w:trPr>${properties}</w:trPr><w:tc>${content}</w:tc></w:tr>`;
const table = (...rows: string[]) =>
  `<w:tbl><w:tblGrid><w:gridCol w:w="2000"/></w:tblGrid>${rows.join("")}</w:tbl>`;
const [before, after] = [paragraph(run("before")), paragraph(run("after"))];

const numbering = `<w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`;
const item = (content: string, properties = "") =>
  paragraph(content, `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>${properties}`);

const noted = (kind: string, id: number) => `<w:r><w:${kind}Reference w:id="${id}"/></w:r>`;
/**
 * Each note names its id in its text, so that an expected text tells which note is shown, whatever
 * number it was given.
 */
const notes = (kind: string) =>
  [2, 3].map((id) => `<w:${kind} w:id="${id}">${paragraph(run(`${kind} ${id}`))}</w:${kind}>`);
const parts = {
  numbering,
  footnotes: notes("footnote").join(""),
  endnotes: notes("endnote").join(""),
};

const textsOn = ({ roots }: LaidOutPage) =>
  roots.flatMap(({ node }) => (isSeparator(node) ? [] : [blockText(node)]));

function texts(body: string): readonly string[] {
  const pages = layoutPages(openDocument(readDocument(body, parts)));
  return pages.flatMap(textsOn);
}

// In the expected texts a table stands in brackets, with a semicolon between its rows, and a label
// stands right before its item. A deleted paragraph before a table stays open behind it and joins
// what comes next, while one that still shows text is closed before the table. A cell that lost
// all its text keeps one empty paragraph, hence "[]". Of the two notes the second takes the first
// number, 1 or i.
test.each<[name: string, body: string, shown: readonly string[]]>([
  [
    "a deleted paragraph",
    before + paragraph(deleted("gone"), endGone) + after,
    ["before", "after"],
  ],
  ["the last paragraph of the text", before + paragraph(deleted("gone"), endGone), ["before"]],
  [
    "the end between two paragraphs",
    paragraph(run("one "), endGone) + paragraph(run("two "), endGone) + after,
    ["one two after"],
  ],
  [
    "a paragraph before a table, but not the text that it still has",
    paragraph(deleted("gone"), endGone) +
      table(row(before)) +
      paragraph(run("kept"), endGone) +
      table(row(after)) +
      after,
    ["[before]", "kept", "[after]", "after"],
  ],
  [
    "rows, and tables without any other",
    table(row(before), row(before, gone), row(after)) + after + table(row(before, gone)) + after,
    ["[before;after]", "after", "after"],
  ],
  [
    "all text of a cell",
    table(row(paragraph(deleted("a"), endGone) + paragraph(deleted("b"), endGone))) + after,
    ["[]", "after"],
  ],
  [
    "an item of a list, so that later ones move up",
    item(run("a")) + item(deleted("b"), endGone) + item(run("c")),
    ["1.a", "2.c"],
  ],
  [
    "an item and the end of the next one, which a table keeps from going on",
    item(deleted("a"), endGone) + item(run("b"), endGone) + table(row(before)) + item(run("c")),
    ["1.b", "[before]", "2.c"],
  ],
  ...["footnote", "endnote"].map((kind): [string, string, readonly string[]] => [
    `a ${kind} and its number`,
    paragraph(`<w:del w:author="Ann">${noted(kind, 2)}</w:del>${run("text")}${noted(kind, 3)}`),
    [`text${kind === "footnote" ? "1" : "i"}`, `${kind} 3`],
  ]),
])("nothing is left of %s once it was deleted", (_name, body, shown) => {
  expect(texts(body)).toEqual(shown);
});

test.each([
  ["an empty paragraph", "", "both"],
  ["more text", run("after"), "center"],
])("text that goes on in %s has the look of its last words", (_name, rest, alignment) => {
  const first = paragraph(run("before"), `<w:jc w:val="both"/>${endGone}`);
  // The table loses its only row and so vanishes without closing the open paragraph, which then
  // joins the one behind it. The pattern has one entry, so exactly one block must be left. An
  // empty second paragraph leaves the look to the first one, "both"; with text of its own it gives
  // "center".
  const body = first + table(row(before, gone)) + paragraph(rest, '<w:jc w:val="center"/>');
  expect(withoutDeleted(readDocument(body).body)).toMatchObject([{ alignment }]);
});

test("a column whose cells were deleted leaves its width to none of the others", () => {
  const cell = (content: string, properties = "") =>
    `<w:tc><w:tcPr>${properties}</w:tcPr>${paragraph(run(content))}</w:tc>`;
  const cellGone = '<w:cellDel w:author="Ann"/>';
  const grid = [1000, 2000, 3000].map((width) => `<w:gridCol w:w="${width}"/>`).join("");
  const tableOf = (...rows: string[]) =>
    `<w:tbl><w:tblGrid>${grid}</w:tblGrid>${rows.map((cells) => `<w:tr>${cells}</w:tr>`).join("")}</w:tbl>`;
  const row = cell("a") + cell("gone", cellGone) + cell("c");
  // The last row has nothing but a deleted cell, and no trace of it is left in the text.
  expect(texts(tableOf(row, row, cell("gone", cellGone)) + after)).toEqual(["[a|c;a|c]", "after"]);
  const shown = (...rows: string[]) => withoutDeleted(readDocument(tableOf(...rows)).body);
  // Widths are read in twentieths of a point: 1000, 2000 and 3000 become 50, 100 and 150. The
  // second column holds only deleted cells, so its 100 goes.
  expect(shown(row, row)).toMatchObject([{ colWidths: [50, 150] }]);
  // Here the second row still has "b" in the second column, so all three widths stay, though the
  // first row has one cell less.
  expect(shown(row, cell("a") + cell("b"))).toMatchObject([{ colWidths: [50, 100, 150] }]);
});

test("a section whose end was deleted goes on in the next one, with its page and its notes", () => {
  const section = (width: number, numbers: string) =>
    `<w:sectPr><w:footnotePr><w:numFmt w:val="${numbers}"/></w:footnotePr><w:pgSz w:w="${width}" w:h="9000"/></w:sectPr>`;
  // The section break follows a paragraph whose end was deleted, so it is dropped and its 6000
  // wide page and Roman numbers with it. The text stands in the last section: 8000 twentieths make
  // 400 points, and the note is "A", not "I".
  const first = paragraph(deleted("gone"), `${endGone}${section(6000, "upperRoman")}`);
  const last = paragraph(run("after") + noted("footnote", 2));
  const document = readDocument(before + first + last + section(8000, "upperLetter"), parts);
  const [page, ...others] = layoutPages(openDocument(document));
  expect([page!.widthPt, others]).toEqual([400, []]);
  expect(textsOn(page!)).toEqual(["before", "afterA", "footnote 2"]);
});

test.each([
  ["an empty paragraph", paragraph("")],
  ["an empty one of the list", item("")],
  ["several empty ones", item("", endGone) + paragraph("", endGone) + item("")],
  ["more text of the list, behind a deleted table", table(row(before, gone)) + item(run("more"))],
])("text that goes on in %s has one number", (_name, rest) => {
  // "x" is deleted with its end and must not count, so "a" is 1 and "b" is 2. Since the end of "b"
  // is deleted too, whatever follows joins it under that number, and "c" has to be 3 in each case.
  const begun = item(deleted("x"), endGone) + item(run("a")) + item(run("b"), endGone);
  const body = begun + rest + item(run("c"));
  const shown = withoutDeleted(readDocument(body, { numbering }).body);
  const labels = shown.map((block) => block.type === "paragraph" && block.numbering?.text);
  expect(labels).toEqual(["1.", "2.", "3."]);
});

test.each([
  deleted("x"),
  `<w:ins>${deleted("x")}</w:ins>`,
  `<w:hyperlink>${deleted("x")}</w:hyperlink>`,
])("an item has no number that was deleted before an empty paragraph: %s", (content) => {
  const body = item(content, endGone) + paragraph("") + item(run("a"));
  const shown = withoutDeleted(readDocument(body, { numbering }).body);
  // The empty object matches any block, so the first entry only asks that one be there. That the
  // deleted item took no number shows in the next one, which is 1 and not 2.
  expect(shown).toMatchObject([{}, { numbering: { text: "1." } }]);
});
