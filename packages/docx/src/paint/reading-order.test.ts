/*
 * Lays out one document over three pages and checks the order in which the texts of each page are
 * collected, with boxes hung on paragraphs, in a table and on content that runs over a page's end.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredBox } from "../document/pictures.fixture.ts";
import { collectPageRuns } from "./page-runs.ts";

test("boxes are read beside what they hang on, and never within a sentence or a table", () => {
  const cell = (content: string) => `<w:tc>${paragraph(content)}</w:tc>`;
  const table = `<w:tbl><w:tr>${cell(run("one") + anchoredBox("in-table"))}${cell(run("two"))}</w:tr></w:tbl>`;
  const row = (more = "") => `<w:tr>${cell(run("row") + more)}</w:tr>`;
  const pages = pagesOf(
    paragraph(run("first") + anchoredBox("behind", 0, true) + anchoredBox("before")) +
      table +
      paragraph(run("long") + anchoredBox("early") + run("-".repeat(9000))) +
      paragraph(run("last")) +
      `<w:tbl>${row(anchoredBox("in-rows"))}${row().repeat(60)}</w:tbl>`,
  );
  const texts = pages.map((page) => {
    const runs = collectPageRuns(page);
    // A text counts where the paragraph changes from one run to the next.
    const begins = runs.filter(({ paragraph: own }, at) => own !== runs[at - 1]?.paragraph);
    // Dashes are cut to one, as their number depends on the line breaks, and the many equal rows
    // count once per page.
    return [...new Set(begins.map(({ text }) => text.replace(/-+/, "-")))];
  });
  expect(texts).toEqual([
    ["first", "behind", "before", "one", "two", "in-table", "early", "long"],
    ["-", "last", "in-rows", "row"],
    ["row"],
  ]);
});
