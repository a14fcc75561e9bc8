/*
 * Reads sections with given margins and print settings, and compares the side margins that
 * sectionOnPage gives for the first two pages. Two pages are enough, since the index counts only
 * as even or odd. Each expected text lists left/right for one page after the other, in points.
 */
import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { buildBodySections } from "./body-sections.ts";
import { sectionOnPage } from "./page-sides.ts";

/**
 * In points: top 10, right 20, bottom 30, left 40, gutter 5. So 45 is the left side with the
 * gutter, and 25 the right side with it.
 */
const margins = `w:top="200" w:right="400" w:bottom="600" w:left="800" w:gutter="100"`;

test.each([
  ["the gutter lies at the left of every page", "", "", "45/20 45/20"],
  ["or on top", "<w:gutterAtTop/>", "", "40/20 40/20"],
  ["mirrored pages have it inside", "<w:mirrorMargins/>", "", "45/20 20/45"],
  ["pages of a booklet swap their sides", "<w:bookFoldPrinting/>", "landscape", "25/40 40/25"],
  [
    "a booklet from back to front the other way",
    "<w:bookFoldRevPrinting/>",
    "landscape",
    "40/25 25/40",
  ],
])("%s", (_name, settings, orient, expected) => {
  const document = readDocument(
    `<w:p/><w:sectPr><w:pgSz w:w="9000" w:h="6000" w:orient="${orient}"/><w:pgMar ${margins}/></w:sectPr>`,
    { settings },
  );
  const sides = buildBodySections(document).flatMap((section) =>
    [0, 1].map((pageIndex) => {
      const { marginLeft, marginRight } = sectionOnPage(section, pageIndex).context.geometry;
      return `${marginLeft}/${marginRight}`;
    }),
  );
  expect(sides.join(" ")).toBe(expected);
});

test("headers of a booklet stand as on any page", () => {
  const document = readDocument(
    `<w:p/><w:sectPr><w:pgSz w:w="9000" w:h="6000" w:orient="landscape"/><w:pgMar ${margins}/></w:sectPr>`,
    { settings: "<w:bookFoldPrinting/>" },
  );
  const [section] = buildBodySections(document);
  // Only the sides of the text swap in a booklet; the bands keep 40 + 5 and 20 on both pages.
  const sides = [0, 1].map((pageIndex) => sectionOnPage(section!, pageIndex).bandSides);
  expect(sides).toEqual([
    { marginLeft: 45, marginRight: 20 },
    { marginLeft: 45, marginRight: 20 },
  ]);
});
