/*
 * Lays out small documents on a page of sixteen lines and checks where paragraphs that are kept
 * with the next come to stand. The builders turn line counts into markup, so that a case is a sum:
 * the lines above, the heading and what follows, against sixteen. The last test also wraps each
 * layout session to count what is asked of it, so a rise in tries fails even if the pages stay
 * right.
 */
import { paragraph, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { inMode, layoutPages, openDocument, pagesOf } from "../document/laid-out-pages.fixture.ts";
import { collectPageRuns } from "../paint/page-runs.ts";

/** 16 lines high, and 52 letters wide. */
const section = `<w:sectPr><w:pgSz w:w="6000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;
const lines = (count: number) => paragraph(run("line")).repeat(count);
const heading = (text: string, more = "") => paragraph(run(text) + more, "<w:keepNext/>");
const table = (rows: readonly string[], place = "") =>
  `<w:tbl><w:tblPr>${place}</w:tblPr><w:tblGrid><w:gridCol w:w="5000"/></w:tblGrid>${rows.map((row) => `<w:tr><w:tc>${row}</w:tc></w:tr>`).join("")}</w:tbl>`;
const mention = '<w:r><w:footnoteReference w:id="2"/></w:r>';
const long = `<w:footnote w:id="2">${lines(14)}</w:footnote>`;
const floating = '<w:tblpPr w:vertAnchor="text" w:tblpXSpec="right"/>';

// The last value is the index of the title's page, from 0. Behind 14 lines and the title one line
// is left. A row of 3 takes the title along, since an empty page holds it whole; a row of 30 would
// be cut there too, so moving gains nothing. Behind 15 lines none of that row has room, and the
// title moves.
test.each([
  ["before a row without room", 14, heading("title") + table([lines(3)]), 1],
  ["before a row that no page can hold", 15, heading("title") + table([lines(30)]), 1],
  ["before a row that is cut on every page", 14, heading("title") + table([lines(30)]), 0],
  ["before text that has room", 14, heading("title") + lines(1), 0],
  ["before text without room", 15, heading("title") + lines(1), 1],
  [
    "before a table that floats, and text",
    15,
    heading("title") + table([lines(1)], floating) + lines(1),
    1,
  ],
  ["whose note leaves no page room for the text", 3, heading("title", mention) + lines(9), 0],
])("a heading %s stands on the right page", (_name, above, body, expected) => {
  const pages = pagesOf(lines(above) + body + section, { footnotes: long });
  // Without a title on any page this is -1, which no case expects.
  const found = pages.findIndex((page) =>
    collectPageRuns(page).some(({ text }) => text.startsWith("title")),
  );
  expect(found).toBe(expected);
});

test("a chain that begins a page with a long note is cut where the page ends", () => {
  const breaking = paragraph('<w:r><w:br w:type="page"/></w:r>');
  // Ten kept lines and eight of the note are more than sixteen, so even a fresh page can't hold
  // the chain whole.
  const chain = heading("kept", mention) + heading("kept").repeat(9);
  const footnotes = `<w:footnote w:id="2">${lines(8)}</w:footnote>`;
  const [, page] = pagesOf(breaking + chain + lines(6) + section, { footnotes });
  const kept = collectPageRuns(page!).filter(({ text }) => text === "kept");
  expect(kept.length).toBeGreaterThan(5);
});

test("a chain that fills pages of two columns, each line with a note, takes few tries", () => {
  const ids = Array.from({ length: 200 }, (_, at) => at + 1);
  const body = ids.map((id) => heading("line", `<w:r><w:footnoteReference w:id="${id}"/></w:r>`));
  const notes = ids.map((id) => `<w:footnote w:id="${id}">${lines(1)}</w:footnote>`);
  const columns = section.replace("</w:sectPr>", '<w:cols w:num="2"/></w:sectPr>');
  const document = readDocument(body.join("") + columns, {
    footnotes: notes.join(""),
    settings: inMode(15),
  });
  const { openPass, pageFields } = openDocument(document);
  let asked = 0;
  const pages = layoutPages({
    pageFields,
    openPass: (...pass) => {
      const session = openPass(...pass);
      return {
        ...session,
        measureParagraph: (...request) => {
          asked += 1;
          return session.measureParagraph(...request);
        },
        layoutStory: (...request) => {
          asked += 1;
          return session.layoutStory(...request);
        },
      };
    },
  });
  // The 200 lines and their 200 notes need at least 13 pages, at two columns of sixteen lines
  // each.
  expect(pages.length).toBeLessThan(16);
  expect(asked / ids.length).toBeLessThan(26);
});
