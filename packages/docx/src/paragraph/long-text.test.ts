/*
 * Lays out paragraphs that run over many small pages and checks both the cost and the result. Cost
 * is counted in lookups on the text service, not in time, so the outcome does not hang on the
 * machine. The cost tests lay out the same content at two sizes, four times apart, and allow less
 * than six times the lookups: linear work passes, while quadratic work would need about sixteen.
 * The other tests look at the parts of a paragraph on its pages, to see that objects and lines end
 * up where they belong.
 */
import { paragraph, part, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { layoutPages, openDocument, pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { createLayoutServices } from "../text/shaping/create-layout-services.ts";
import type { TextLayoutService } from "../text/shaping/shaping-records.ts";
import type { ParagraphNode } from "./paragraph-node.ts";

/**
 * Sizes are in twentieths of a point: a page of 300 by 200 points with margins of 20. So little
 * room makes a paragraph break over pages early.
 */
const section = `<w:sectPr><w:pgSz w:w="6000" w:h="4000"/>
  <w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400" w:header="0" w:footer="0"/></w:sectPr>`;
const words = (count: number) => run("word ".repeat(count));
/**
 * Brings the picture down from 72 points to 18, so that several lines of text still fit on a page
 * beside it.
 */
const square = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>').replaceAll(
  "914400",
  "228600",
);

const partsOn = ({ roots }: LaidOutPage) =>
  roots.flatMap(({ node }): ParagraphNode[] => (node.kind === "paragraph" ? [node] : []));

/** The parts of one paragraph on its pages, and how often they asked this about text. */
function layOut(content: string, question: keyof TextLayoutService) {
  let asked = 0;
  const plain = createLayoutServices({});
  // Counts each time the named method is looked up on the service, and hands on the real one. The
  // other members pass uncounted.
  const text = new Proxy(plain.text, {
    get(target, name) {
      if (name === question) asked += 1;
      return Reflect.get(target, name);
    },
  });
  const document = readDocument(paragraph(content) + section, pictureFiles);
  const pages = layoutPages(openDocument(document, {}, { ...plain, text }));
  return { asked, parts: pages.flatMap(partsOn) };
}

test.each([
  ["its paragraph", 'relativeFrom="paragraph"'],
  ["its line", 'relativeFrom="line"'],
  ["the page", 'relativeFrom="page"'],
])("a long paragraph costs as much as its pages, with objects placed by %s", (_name, frame) => {
  // The replacement touches the first match alone, and for the paragraph's own frame it changes
  // nothing.
  const part = words(30) + square.replace('relativeFrom="paragraph"', frame);
  const { asked, parts } = layOut(part.repeat(200), "shape");
  // 200 repeats against 50 is four times the content.
  expect(asked).toBeLessThan(6 * layOut(part.repeat(50), "shape").asked);
  // Every picture has to turn up once, neither lost nor doubled where the paragraph breaks.
  expect(parts.flatMap(({ drawings }) => drawings)).toHaveLength(200);
  // Nothing makes room for what stands on other pages.
  for (const { drawings, exclusions } of parts)
    expect(exclusions.map(({ anchorOccurrenceId }) => anchorOccurrenceId)).toEqual(
      drawings.map(({ anchorLayer }) => anchorLayer?.occurrenceId),
    );
});

test("a long paragraph costs as much as its pages, behind a box as high as its text", () => {
  const box = `<w:r><w:drawing><wp:inline><wp:extent cx="914400" cy="914400"/>
    <wp:docPr id="1" name="b"/><a:graphic><a:graphicData
    uri="http://schemas.microsoft.com/office/word/2010/wordprocessingShape"><wps:wsp><wps:cNvSpPr/>
    <wps:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="914400" cy="914400"/></a:xfrm>
    <a:prstGeom prst="rect"><a:avLst/></a:prstGeom></wps:spPr><wps:txbx><w:txbxContent>
    ${paragraph(words(1))}</w:txbxContent></wps:txbx><wps:bodyPr><a:spAutoFit/></wps:bodyPr>
    </wps:wsp></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`;
  // Counts `resolve` here instead of `shape`, with the box once at the front and just the words
  // growing.
  const costOf = (count: number) => layOut(box + words(count), "resolve").asked;
  expect(costOf(32_000)).toBeLessThan(6 * costOf(8000));
});

test("text flows around an object behind a thousand others of its paragraph", () => {
  const others = anchoredPicture("<wp:wrapNone/>").repeat(1000);
  const body = paragraph(others + words(300) + square + words(300)) + section;
  const parts = pagesOf(body, pictureFiles).flatMap(partsOn);
  // The thousand pictures without wrapping all come first, so the last part with a drawing is the
  // one that holds the square one.
  const host = parts.findLast(({ drawings }) => drawings.length > 0);
  expect(host?.drawings).toHaveLength(1);
  // Wrap bounds on a line show that the text made room for the object.
  expect(host?.lines.some(({ wrapBounds }) => wrapBounds)).toBe(true);
});

test("long text on both sides of an object fills each of its pages", () => {
  // With one group in the pattern, `$13600000` reads as group 1 followed by 3600000, which
  // replaces the old offset of 0. The picture becomes 720 points high and is placed against the
  // page.
  const high = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', "page")
    .replace(/(relativeFrom="page"><wp:posOffset>)0/, "$13600000")
    .replaceAll('cy="914400"', 'cy="9144000"');
  // Placed in the header, the picture comes back on each page and the text has to flow around it
  // again.
  const sides = '<w:sectPr><w:headerReference w:type="default" r:id="h"/></w:sectPr>';
  const pages = pagesOf(paragraph(words(4000)) + sides, {
    links: [...pictureFiles.links, "h header header1.xml"],
    files: { ...pictureFiles.files, "word/header1.xml": part("w:hdr", paragraph(high)) },
  });
  const counts = pages.map((page) => partsOn(page).at(-1)?.lines.length);
  // The last page holds whatever remains and is left out. The others must agree on one line count,
  // and a single page would fail too, as the set would be empty.
  expect(new Set(counts.slice(0, -1)).size).toBe(1);
});
