/*
 * Runs small WordprocessingML bodies through reading, preparing and the layout input builder, then
 * checks the sequence that comes out. The fixture turns the markup into a document, so the tests
 * state their input as the XML itself.
 */
import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { buildBodyLayoutInput } from "./body-sequence.ts";
import { prepareBody } from "./prepare-body.ts";

const text = (content: string, properties = "") =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t>${content}</w:t></w:r></w:p>`;
const table = `<w:tbl><w:tblGrid><w:gridCol w:w="1000"/></w:tblGrid><w:tr><w:tc>${text("x")}</w:tc></w:tr></w:tbl>`;
const inputOf = (body: string) => buildBodyLayoutInput(prepareBody(readDocument(body)));

test("breaks, sections and tables come in the order of the text", () => {
  const input = inputOf(
    `${text("a", `<w:sectPr><w:pgSz w:w="4000" w:h="6000"/></w:sectPr>`)}
     ${text("b", "<w:pageBreakBefore/>")}${table}${table}${text("c")}
     <w:sectPr><w:type w:val="continuous"/><w:pgSz w:w="8000" w:h="6000"/><w:cols w:num="2"/></w:sectPr>`,
  );
  // The section properties inside the first paragraph close the first section, so that section is
  // the initial one. Its width is in twentieths of a point: 4000 / 20 = 200.
  expect(input.initialSection.context.geometry.pageWidth).toBe(200);
  const entries = input.sequence.map((entry) => {
    if (entry.kind === "body-block") return entry.block.kind;
    return entry.kind === "authored-break" ? entry.break : entry.kind;
  });
  // The two tables next to each other come out as one "table" entry.
  expect(entries).toEqual([
    "paragraph",
    "begin-section",
    "pageBreakBefore",
    "paragraph",
    "table",
    "paragraph",
  ]);
  expect(input.sequence[1]).toMatchObject({
    section: { startType: "continuous", context: { columns: [{}, {}] } },
  });
});

test("a note that is mentioned twice belongs to the entry of its last mention", () => {
  const mention = (id: number) => `<w:p><w:r><w:footnoteReference w:id="${id}"/></w:r></w:p>`;
  const { repeatedFootnoteLastEntries } = inputOf(`${mention(3)}${mention(2)}${mention(3)}`);
  // Entries count from 0, so note 3 ends at entry 2. Note 2, mentioned once, is not listed.
  expect([...repeatedFootnoteLastEntries]).toEqual([["3", 2]]);
});
