/*
 * Reads small bodies of WordprocessingML, prepares them and checks the sequence that
 * `buildBodyLayoutInput` makes of them. The first test follows sections, page breaks and tables
 * through one body. The table of cases then writes each sequence as a string of letters, to show
 * when an empty section mark or a hidden paragraph leaves a line, a page break or nothing but its
 * source.
 */
import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { finish } from "../flow/steps.ts";
import { buildBodyLayoutInput } from "./body-sequence.ts";
import { prepareBody } from "./prepare-body.ts";

const text = (content: string, properties = "") =>
  `<w:p><w:pPr>${properties}</w:pPr>${content && `<w:r><w:t>${content}</w:t></w:r>`}</w:p>`;
const table = `<w:tbl><w:tblGrid><w:gridCol w:w="1000"/></w:tblGrid><w:tr><w:tc>${text("x")}</w:tc></w:tr></w:tbl>`;
/**
 * Both steps are generators, so `finish` has to run each to its end. Preparation comes first
 * because the builder expects a prepared document.
 */
const inputOf = (body: string) =>
  finish(buildBodyLayoutInput(finish(prepareBody(readDocument(body), false))));

test("breaks, sections and tables come in the order of the text", () => {
  const input = inputOf(
    `${text("a", `<w:sectPr><w:pgSz w:w="4000" w:h="6000"/></w:sectPr>`)}
     ${text("b", "<w:pageBreakBefore/>")}${table}${table}${text("c")}
     <w:sectPr><w:type w:val="continuous"/><w:pgSz w:w="8000" w:h="6000"/><w:cols w:num="2"/></w:sectPr>`,
  );
  // The width is given in twentieths of a point: 4000 / 20 = 200 pt. It belongs to the first
  // section, which is handed over apart from the sequence and has no `begin-section` entry.
  expect(input.initialSection.context.geometry.pageWidth).toBe(200);
  const entries = input.sequence.map((entry) => {
    if (entry.kind === "body-block") return entry.block.kind;
    return entry.kind === "authored-break" ? entry.break : entry.kind;
  });
  // The two tables that touch in the source come out as a single entry.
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

/**
 * The type says how the section that ends here begins, not how the next one does.
 */
const end = (start: string) => `<w:sectPr><w:type w:val="${start}"/></w:sectPr>`;
const hidden = `<w:rPr><w:vanish/></w:rPr>`;

test.each([
  [
    "an empty mark between sections on one page takes no line",
    text("a") + text("", end("nextPage")),
    "continuous",
    "pcS",
  ],
  ["a section of nothing but its mark keeps a line", text("", end("nextPage")), "continuous", "pS"],
  ["a mark at the end of a page stays", text("a") + text("", end("nextPage")), "nextPage", "ppS"],
  [
    "a hidden paragraph leaves its page break to the text that it runs into",
    text("", `<w:pageBreakBefore/>${hidden}`) + text("a"),
    "",
    "cp",
  ],
  ["but keeps it before a table", text("", `<w:pageBreakBefore/>${hidden}`) + table, "", "Bt"],
])("%s", (_name, body, start, expected) => {
  // With a start given, "z" belongs to a second section that begins in that way. Without one, the
  // body has a single section.
  const rest = start ? text("z") + end(start) : text("z");
  // Paragraphs and tables take the first letter of their kind, so "pcS" reads as a paragraph, a
  // source that is passed over and a new section.
  const letters = inputOf(body + rest).sequence.map((entry) => {
    if (entry.kind === "body-block") return entry.block.kind.charAt(0);
    return { "begin-section": "S", "consume-source": "c", "authored-break": "B", note: "n" }[
      entry.kind
    ];
  });
  // The last "p" is the paragraph "z", which follows in each case.
  expect(letters.join("")).toBe(`${expected}p`);
});
