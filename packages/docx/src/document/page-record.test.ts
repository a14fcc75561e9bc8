/*
 * Compares three views of the same laid-out page: the runs collected from it directly, those read
 * back from `sendPage`, and those read back from `sendText`. The first two must agree down to the
 * places of letters, while text alone must agree in words, order and source but carry no places.
 * Fixed samples cover the special cases, and random documents cover mixtures of them.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { collectPageRuns } from "../paint/page-runs.ts";
import { pagesOf } from "./laid-out-pages.fixture.ts";
import { readSentPage, type SentPage } from "./page-record.ts";
import { randomDocument } from "./random-document.fixture.ts";
import { sendPage, sendText } from "./send-page.ts";

test("what leaves the worker comes to the page whole, down to digits side by side", () => {
  const digits = run("12", '<w:eastAsianLayout w:vert="1"/>');
  const small = run("一二三四", '<w:eastAsianLayout w:combine="1"/>');
  const section = '<w:sectPr><w:textDirection w:val="tbRl"/></w:sectPr>';
  const [page] = pagesOf(paragraph(run("国", "<w:b/>") + digits + small + run("אב ab")) + section);
  const runs = collectPageRuns(page!);
  const places = runs.flatMap(({ clusterBoxes }) => clusterBoxes.map(({ crossPt }) => crossPt));
  // Makes sure that the sample has letters with a `crossPt` at all; otherwise the comparison below
  // could pass without testing them.
  expect(places).toContainEqual(expect.any(Number));
  const read = readSentPage(sendPage(page!, new Map()));
  // Numbers are compared in whole hundredths, so 1.234 and 1.2341 both become 123. Going through
  // JSON also drops keys that are `undefined`, which therefore count as missing on both sides.
  const rounded = (value: unknown) =>
    JSON.parse(
      JSON.stringify(value, (_key, one) => (typeof one === "number" ? Math.round(one * 100) : one)),
    );
  expect(rounded(read.runs)).toEqual(rounded(runs));
});

test("searches and copies get the words alone, with what stands between them", () => {
  const [page] = pagesOf(paragraph(run("One two")) + paragraph(run("three")));
  const runs = sendText(page!).flatMap((part) => readSentPage(part).runs);
  const places = runs.map(({ text, paragraph: { source } }) => [text, source.path]);
  const whole = collectPageRuns(page!);
  expect(places).toEqual(whole.map(({ text, paragraph: { source } }) => [text, source.path]));
  expect(runs.flatMap(({ clusterBoxes }) => clusterBoxes)).toEqual([]);
});

test("who only reads a page gets the same runs as who sees it", () => {
  // An exact row height, here 200 twentieths of a point or 10 points, does not grow with its two
  // paragraphs, so the comparison includes content that is cut off.
  const cut = `<w:tbl><w:tr><w:trPr><w:trHeight w:val="200" w:hRule="exact"/></w:trPr><w:tc>
    ${paragraph(run("seen"))}${paragraph(run("hidden"))}</w:tc></w:tr></w:tbl>`;
  const mixed = paragraph(run("one ") + run("two אב ", "<w:rtl/>") + run("three four", "<w:b/>"));
  const [page] = pagesOf(
    cut + mixed + paragraph("<w:r><w:t>first</w:t><w:br/><w:t>second</w:t></w:r>"),
  );
  const read = sendText(page!).flatMap(wordsOf);
  expect(read).toEqual(wordsOf(sendPage(page!, new Map())));
  // Two empty results would be equal as well, so some known text has to be there.
  expect(read.map(({ text }) => text).join("")).toContain("three four");
});

test.each([2, 3, 5, 8, 11])("also of all that can stand on a page (document %i)", (seed) => {
  const { body, parts } = randomDocument(seed);
  for (const page of pagesOf(body, parts))
    expect(sendText(page).flatMap(wordsOf)).toEqual(wordsOf(sendPage(page, new Map())));
});

test("a word that is broken at an optional hyphen is read as one", () => {
  // Leaves 2000 - 400 - 400 = 1200 twentieths of a point, or 60 points, for text, too narrow for
  // the long word. Its halves come as two runs, without the hyphen character in their text.
  const narrow = `<w:sectPr><w:pgSz w:w="2000" w:h="4000"/><w:pgMar w:left="400" w:right="400"/></w:sectPr>`;
  const [page] = pagesOf(paragraph(run("an extraordi\u00adnary word")) + narrow);
  for (const words of [sendText(page!).flatMap(wordsOf), wordsOf(sendPage(page!, new Map()))])
    expect(words.map(({ text }) => text)).toEqual(["an ", "extraordi", "nary ", "word"]);
});

/** What a search that goes from what was read to what is seen must find unchanged. */
function wordsOf(page: SentPage) {
  // Coordinates are left out because `sendText` gives none to letters; of `visibleBounds` only its
  // presence is compared.
  return readSentPage(page).runs.map(({ text, endsLine, visibleBounds, paragraph }) => {
    const { id, source, layer } = paragraph;
    return { text, endsLine, id, source, layer, isCut: visibleBounds !== undefined };
  });
}
