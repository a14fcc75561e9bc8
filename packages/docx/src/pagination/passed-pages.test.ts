/*
 * Paginates a three-page document and checks what the generator yields behind the three pages of
 * the first pass. Each case varies one field that depends on the whole document, so what comes
 * next shows which pages are laid out anew, which stay and which only get another footer.
 */
import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { blockText, openDocument } from "../document/laid-out-pages.fixture.ts";
import { paginateDocument } from "./paginate-document.ts";

const field = (instruction: string, shown: string) =>
  `<w:fldSimple w:instr="${instruction}"><w:r><w:t>${shown}</w:t></w:r></w:fldSimple>`;
const onNewPage = (content: string) =>
  `<w:p><w:pPr><w:pageBreakBefore/></w:pPr>${content}<w:r><w:t>text</w:t></w:r></w:p>`;
const place = '<w:bookmarkStart w:id="1" w:name="place"/><w:bookmarkEnd w:id="1"/>';
const withFooter = {
  links: ["foot footer foot.xml"],
  files: {
    "word/foot.xml": `<w:ftr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:p>${field("NUMPAGES", "9")}</w:p></w:ftr>`,
  },
};
const footed = '<w:sectPr><w:footerReference w:type="default" r:id="foot"/></w:sectPr>';

test.each([
  ["a reference that is right leaves all pages as they are", field("PAGEREF place", "3"), "", []],
  ["so does a section whose page count is right", field("SECTIONPAGES", "3"), "", []],
  [
    "a wrong reference changes its own page",
    field("PAGEREF place", "7"),
    "",
    ["new 3text", "same", "same"],
  ],
  [
    "another count in the footer leaves the text as it is",
    "",
    footed,
    Array(3).fill("same with text/3"),
  ],
])("%s", (_name, reference, ending, expected) => {
  // Three paragraphs make three pages, and the bookmark stands on the last: PAGEREF with 3 is
  // therefore right and with 7 wrong.
  const body = [
    `<w:p>${reference}<w:r><w:t>text</w:t></w:r></w:p>`,
    onNewPage(""),
    onNewPage(place),
  ];
  const { openPass, pageFields } = openDocument(readDocument(body.join("") + ending, withFooter));
  const walk = [...paginateDocument(openPass, pageFields)].filter((page) => page !== undefined);
  expect(walk.slice(0, 3).every((page) => "page" in page)).toBe(true);
  // Where no page is found, the old text stays, and layOutAgain gives the blocks to read. In the
  // footer case NUMPAGES shows 9 at first, and all three pages then end in 3.
  const again = walk.slice(3).map((found) => {
    if (!("page" in found) && !found.layOutAgain) return "same";
    const { roots } = "page" in found ? found.page : found.layOutAgain!();
    const text = roots.map(({ node }) => blockText(node)).join("/");
    return "page" in found ? `new ${text}` : `same with ${text}`;
  });
  expect(again).toEqual(expected);
});
