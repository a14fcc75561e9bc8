/*
 * Lays out one Japanese line on a narrow page, with and without the strict rules for the first and
 * last character.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { blockText, pagesOf } from "../document/laid-out-pages.fixture.ts";

/**
 * The text is 60 pt wide: 2000 / 20 = 100 pt for the page, less 20 pt for each margin.
 */
const narrow = `<w:sectPr><w:pgSz w:w="2000" w:h="4000"/><w:pgMar w:left="400" w:right="400"/></w:sectPr>`;

test.each([
  ["may begin with a small letter", "", "あいうえおかきくけこさニ_ャー"],
  [
    "may not where the strict rules hold",
    "<w:strictFirstAndLastChars/>",
    "あいうえおかきくけこさ_ニャー",
  ],
])("a Japanese line %s", (_name, settings, lines) => {
  const text = paragraph(run("あいうえおかきくけこさニャー"));
  const [page] = pagesOf(text + narrow, { settings });
  // The underscore shows where the line ends. Under the strict rules "ニ" moves down too, so that
  // the small "ャ" does not begin a line.
  expect(page!.roots.map(({ node }) => blockText(node))).toEqual([lines]);
});
