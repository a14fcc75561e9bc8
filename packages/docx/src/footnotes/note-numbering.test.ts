/*
 * Checks which numbers and formats notes receive, using small document bodies written as markup.
 * The helpers build mentions, tables and section ends; numbersOf reads them into a document,
 * derives its note settings and runs computeNoteNumbers on both. Results are compared in counting
 * order, and one test hands them on to numbersOnPage for numbers that depend on the page.
 */
import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { computeNoteNumbers } from "./note-numbering.ts";
import { numbersOnPage } from "./note-numbers.ts";
import { buildNoteLayoutSettingsInput } from "./note-settings.ts";

const mention = (id: number, more = "") =>
  `<w:p><w:r><w:footnoteReference w:id="${id}" ${more}/></w:r></w:p>`;
const cell = (content: string) =>
  `<w:tbl><w:tblGrid><w:gridCol w:w="9"/></w:tblGrid><w:tr><w:tc>${content}</w:tc></w:tr></w:tbl>`;
/**
 * A section's properties stand in its last paragraph, so they govern the mentions before this one,
 * not those after it.
 */
const sectionEnd = (properties: string) =>
  `<w:p><w:pPr><w:sectPr><w:footnotePr>${properties}</w:footnotePr></w:sectPr></w:pPr></w:p>`;

/**
 * Only notes 2, 3 and 4 exist here, so a mention of 9 refers to nothing.
 */
function numbersOf(body: string, footnotePr = "") {
  const document = readDocument(body, {
    settings: `<w:footnotePr>${footnotePr}</w:footnotePr>`,
    footnotes: [2, 3, 4].map((id) => `<w:footnote w:id="${id}"><w:p/></w:footnote>`).join(""),
  });
  return computeNoteNumbers(document, buildNoteLayoutSettingsInput(document));
}

test.each([
  ["by their first mention", mention(3) + cell(mention(2)) + mention(3) + mention(4), "", "1 2 3"],
  [
    "without those that have a mark",
    mention(2, 'w:customMarkFollows="1"') + mention(3),
    "",
    "-1 1",
  ],
  [
    "without those that get their mark at a later mention",
    mention(2) + mention(3) + mention(2, 'w:customMarkFollows="1"'),
    "",
    "-1 1",
  ],
  ["without those that are missing", mention(9) + mention(3), "", "1"],
  ["from a number on", mention(2) + mention(3), '<w:numStart w:val="7"/>', "7 8"],
  ["from 1 where no number can start", mention(2), '<w:numStart w:val="70000"/>', "1"],
  [
    "anew in a section that asks for it",
    mention(2) + sectionEnd("") + mention(3) + sectionEnd('<w:numRestart w:val="eachSect"/>'),
    "",
    "1 1",
  ],
])("notes count %s", (_name, body, footnotePr, expected) => {
  // The map keeps the order of insertion, so this is the order of counting and not that of the
  // ids.
  expect([...numbersOf(body, footnotePr).values.values()].join(" ")).toBe(expected);
});

test("notes count anew on each page, and keep the numbers of earlier ones", () => {
  const body = mention(2) + mention(3) + mention(4);
  const numbers = numbersOf(body, '<w:numRestart w:val="eachPage"/>');
  // Note 4 has no page yet. Asked for page 0, it counts there as the third; asked for page 1, it
  // begins anew with 1, while 2 and 3 keep 1 and 2.
  const pages = new Map([
    ["2", 0],
    ["3", 0],
  ]);
  const shown = [0, 1].map((pageIndex) => {
    const { get } = numbersOnPage(numbers, pages, pageIndex);
    return [2, 3, 4].map((id) => get(`footnote:${id}`));
  });
  expect(shown).toEqual([
    [1, 2, 3],
    [1, 2, 1],
  ]);
});

test("a section's own pattern of numbers takes the place of the document's", () => {
  const own = '<w:numFmt w:val="custom" w:format="A)"/>';
  const { formats } = numbersOf(
    `${mention(2)}${sectionEnd(own)}${mention(3)}`,
    '<w:numFmt w:val="lowerRoman"/>',
  );
  expect([...formats.values()]).toEqual(["custom:A)", "lowerRoman"]);
});
