/*
 * Builds small decks in memory from XML strings, reads them back and compares the outcome. The
 * first tests pin exact records, Markdown and font bytes, and the table-driven ones after them
 * feed in damaged or oversized input. Those fall into three groups: packages that must be refused
 * with an ordinary error, slides that must come back with a note of what stopped them, and slides
 * that must come back at a bounded size. Their cases are functions, so that a large input is built
 * only when its own case runs.
 */
import { zipSync } from "fflate";
import { expect, test } from "vitest";
import { relationships, zipParts } from "../package/zip-parts.fixture.ts";
import { asSent } from "../source/as-sent.fixture.ts";
import { deck, element, frame, open, paragraph, readOnly, shape, sheet } from "./deck.fixture.ts";
import { writeMarkdown } from "./markdown.ts";

test("tells how a deck is made up, and what is said about its slides", () => {
  const speech = sheet(
    "p:notes",
    shape(2, "", { placeholder: 'type="sldImg"' }) +
      shape(3, "", {
        placeholder: 'type="body"',
        text: `${paragraph("Say")}<a:p><a:r><a:t>this</a:t></a:r></a:p>`,
      }),
  );
  // The id "3:7" of the result joins authorId and idx, and author 3 is looked up as "Ann" in
  // commentAuthors.xml. The position is scaled by 1587.5, so 576 becomes 914400.
  const older = element(
    "p:cmLst",
    '<p:cm authorId="3" dt="2024-01-02T03:04:05" idx="7"><p:pos x="576" y="0"/><p:text>Why?</p:text></p:cm>',
  );
  // The reply has no position of its own and takes the 9 and 8 of its thread, which this newer
  // form states without any scaling. Author 9 is not in the list of authors, so the reply comes
  // out without one. It stands before the text of its thread in the XML, yet follows the thread in
  // the result.
  const newer = `<p188:cmLst xmlns:p188="http://schemas.microsoft.com/office/powerpoint/2018/8/main"
    xmlns:ac="http://schemas.microsoft.com/office/drawing/2013/main/command" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">
    <p188:cm id="{A}" authorId="3" created="2024" status="resolved"><ac:deMkLst><ac:spMk id="4"/></ac:deMkLst>
    <p188:pos x="9" y="8"/><p188:replyLst><p188:reply id="{B}" authorId="9"><p188:txBody><a:p><a:r><a:t>Done</a:t></a:r></a:p></p188:txBody></p188:reply></p188:replyLst>
    <p188:txBody><a:p><a:r><a:t>Fix</a:t></a:r></a:p></p188:txBody></p188:cm></p188:cmLst>`;
  // Relationships are keyed by slide number from 1, whereas readOnly counts from 0. Each string
  // gives id, type and target, and targets are resolved from ppt/slides, so "../notes.xml" means
  // ppt/notes.xml.
  const file = deck(
    [sheet("p:sld", ""), element("p:sld", "", 'show="0"')],
    { 1: ["n notesSlide ../notes.xml", "c comments ../old.xml", "d comments ../new.xml"] },
    {
      "ppt/notes.xml": speech,
      "ppt/old.xml": older,
      "ppt/new.xml": newer,
      "ppt/commentAuthors.xml": element("p:cmAuthorLst", '<p:cmAuthor id="3" name="Ann"/>'),
    },
  );
  expect(asSent(open(file).readFrame())).toEqual({
    slideCount: 2,
    slideWidth: 1000,
    slideHeight: 500,
    majorFont: "Heading",
    minorFont: "Body",
    cjkLanguage: "jp",
    slides: [
      { id: "256", partPath: "ppt/slides/slide1.xml" },
      { id: "257", partPath: "ppt/slides/slide2.xml" },
    ],
  });
  expect(readOnly(file, 1).hidden).toBe(true);
  const { notes, comments } = readOnly(file);
  expect(notes).toBe("Say\nthis");
  const place = { x: 9, y: 8 };
  expect(comments).toEqual([
    { id: "3:7", author: "Ann", date: "2024-01-02T03:04:05", text: "Why?", x: 914400, y: 0 },
    {
      id: "{A}",
      author: "Ann",
      date: "2024",
      text: "Fix",
      status: "resolved",
      ...place,
      anchors: [{ type: "drawingElement", elementId: "4" }],
    },
    { id: "{B}", parentId: "{A}", text: "Done", ...place },
  ]);
});

// Width and height are judged separately: the stated width of 1000 stays, while a height that is
// zero, negative or not a number gives way to 6858000 EMU, which is 7.5 inches.
test.each(["0", "-914400", "NaN"])("slides that are %s high get a surface", (height) => {
  const presentation = element("p:presentation", `<p:sldSz cx="1000" cy="${height}"/>`);
  const { slideWidth, slideHeight } = open(
    deck([], {}, { "ppt/presentation.xml": presentation }),
  ).readFrame();
  expect([slideWidth, slideHeight]).toEqual([1000, 6_858_000]);
});

test("writes the texts of a deck as Markdown", () => {
  const number = '<a:buAutoNum type="alphaLcParenR"/>';
  const point = (mark: string, level: number, text: string, look = "") =>
    `<a:p><a:pPr lvl="${level}">${mark}</a:pPr><a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p>`;
  // The bullet one level down does not interrupt the numbering, so "Two" becomes b). The empty
  // paragraph without a mark does, so "New" starts again at a).
  const body = `<a:bodyPr/>${point(number, 0, "One")}${point('<a:buChar char="-"/>', 1, "1 * 2")}${point(number, 0, "Two", 'strike="sngStrike"')}${point("<a:buNone/>", 0, "")}${point(number, 0, "New")}`;
  // Wingdings draws a check mark for the character ü, so the typeface has to be known before the
  // text can be written.
  const check = '<a:p><a:r><a:rPr><a:latin typeface="Wingdings"/></a:rPr><a:t>ü</a:t></a:r></a:p>';
  const drawings =
    shape(2, frame(0, 0, 1, 1), { text: paragraph("Plan") }) +
    shape(3, frame(0, 0, 1, 1), { text: body }) +
    shape(4, frame(0, 0, 1, 1), { text: check });
  expect([...writeMarkdown(open(deck([sheet("p:sld", drawings)])))]).toEqual([
    "## Slide 5\n\nPlan\n\na) One\n  - 1 \\* 2\nb) ~~Two~~\na) New\n\n✓",
  ]);
});

// The title is drawn after "Oak" here, so the expected order shows that it is moved ahead. Both
// slides share one layout, whose text is told with the first of them and not repeated.
test("writes the title of a slide first, and what a design says once", () => {
  const place = frame(0, 0, 1, 1);
  const title = shape(3, place, { placeholder: 'type="title"', text: paragraph("Plan") });
  const slide = sheet("p:sld", shape(2, place, { text: paragraph("Oak") }) + title);
  const layout = sheet("p:sldLayout", shape(2, place, { text: paragraph("Orvane") }));
  const file = deck([slide, slide], {}, { "ppt/slideLayouts/layout1.xml": layout });
  expect([...writeMarkdown(open(file))]).toEqual([
    "(2 slides)",
    "## Slide 5\n\nPlan\n\nOak\n\n[on all slides of this design: Orvane]",
    "## Slide 6\n\nPlan\n\nOak",
  ]);
});

test("unwraps and unscrambles embedded fonts", () => {
  const font = new Uint8Array([0, 1, 0, 0, 9, 9]);
  const stored = new Uint8Array(40 + font.length);
  const view = new DataView(stored.buffer);
  view.setUint32(4, font.length, true);
  view.setUint32(12, 0x10000000, true);
  view.setUint16(34, 0x504c, true);
  // Each byte is XORed with 0x50, so a 9 is stored as 0x59. The font starts at byte 40, behind a
  // header that holds its length in little-endian order.
  stored.set(
    font.map((byte) => byte ^ 0x50),
    40,
  );
  const source = open(deck([], {}, { "ppt/fonts/font1.fntdata": stored }));
  expect(source.readFont("ppt/fonts/font1.fntdata")).toEqual(font);
});

const empty = sheet("p:sld", "");
/**
 * The frames name the same data part, so a single part in the file can be asked for thousands of
 * times.
 */
const manyFrames = (count: number) =>
  `<p:graphicFrame><p:nvGraphicFramePr/><p:xfrm><a:off x="0" y="0"/></p:xfrm>
    <a:graphic><a:graphicData><dgm:relIds r:dm="data"/></a:graphicData></a:graphic></p:graphicFrame>`.repeat(
    count,
  );
/**
 * Given relationships of its own, this drawing leads back to the part it lies in. Its three frames
 * would become 9, then 27 and so on if diagrams were followed into diagrams.
 */
const selfReference = element(
  "dsp:drawing",
  `<dsp:spTree>${manyFrames(3).replaceAll("p:graphicFrame", "dsp:graphicFrame")}</dsp:spTree>`,
);
/**
 * The relId has to match the id of the second entry in diagramLinks. The filler makes the part
 * larger without changing which drawing it names.
 */
const diagramData = (filler = "") =>
  element(
    "dgm:dataModel",
    `${filler}<dgm:extLst><a:ext><dsp:dataModelExt relId="drawing"/></a:ext></dgm:extLst>`,
  );
const diagramLinks = ["data diagramData ../d/data.xml", "drawing diagramDrawing ../d/drawing.xml"];
const table = (columns: string, rows: string) =>
  `<p:graphicFrame><p:nvGraphicFramePr/><p:xfrm><a:off x="0" y="0"/></p:xfrm><a:graphic><a:graphicData>
    <a:tbl><a:tblGrid>${columns}</a:tblGrid>${rows}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`;

/** Each would crash, hang or fill the memory of a parser that believes its input. */
test.each<[name: string, make: () => Uint8Array]>([
  ["no package", () => new Uint8Array(100)],
  ["another kind of document", () => zipParts({ "word/document.xml": "<a/>" })],
  [
    "a document of another kind under the same relationship",
    () => zipParts({ "_rels/.rels": relationships("r officeDocument a.xml"), "a.xml": "<a/>" }),
  ],
  ["a package without its list of types", () => zipSync({ a: new Uint8Array(1) })],
  [
    "a deck whose main part is damaged",
    () => deck([empty], {}, { "ppt/presentation.xml": "<p:presentation" }),
  ],
  [
    "a deck whose theme is damaged",
    () => deck([empty], {}, { "ppt/theme/theme1.xml": "<a:theme>" }),
  ],
])("refuses %s", (_name, make) => {
  expect(() => open(make()).readFrame()).toThrow(Error);
  // Running out of stack or asking for too large a buffer throws a RangeError, which is also an
  // Error, so the expectation above would accept such a crash.
  expect(() => open(make()).readFrame()).not.toThrow(RangeError);
});

test.each<[name: string, make: () => Uint8Array]>([
  ["elements nested without end", () => deck([element("p:sld", "<a:x>".repeat(200_000))])],
  [
    "a large part that is used again and again",
    () =>
      deck(
        [sheet("p:sld", manyFrames(2000))],
        { 1: diagramLinks },
        {
          "ppt/d/data.xml": diagramData(`<a:x>${" ".repeat(1_000_000)}</a:x>`),
          "ppt/d/drawing.xml": element("dsp:drawing", ""),
        },
      ),
  ],
])("a slide with %s says so itself", (_name, make) => {
  // The limit has to be reported within the slide. An exception from readOnly would fail the test.
  expect(readOnly(make()).parseError).toContain("resource limit exceeded");
});

test.each<[name: string, make: () => Uint8Array]>([
  ["entities that multiply", () => deck([`<!DOCTYPE a [<!ENTITY b "bb">]>${empty}`])],
  [
    "a diagram that holds itself",
    () =>
      deck(
        [sheet("p:sld", manyFrames(3))],
        { 1: diagramLinks },
        {
          "ppt/d/data.xml": diagramData(),
          "ppt/d/drawing.xml": selfReference,
          "ppt/d/_rels/drawing.xml.rels": relationships(
            "data diagramData data.xml",
            "drawing diagramDrawing drawing.xml",
          ),
        },
      ),
  ],
  [
    "a layout that is its own master",
    () =>
      deck(
        [empty],
        {},
        {
          "ppt/slideLayouts/_rels/layout1.xml.rels": relationships("m slideMaster layout1.xml"),
        },
      ),
  ],
  [
    "a table of a few columns and endless rows",
    () => deck([sheet("p:sld", table("<a:gridCol/>".repeat(20_000), "<a:tr/>".repeat(20_000)))]),
  ],
  [
    "cells that all span the whole table",
    () => {
      // Each cell claims nearly 100 million places, and there are 20,000 of them, so spans must
      // not be filled in as they are stated.
      const cells = '<a:tc gridSpan="9999" rowSpan="9999"/>'.repeat(20_000);
      return deck([sheet("p:sld", table("<a:gridCol/>".repeat(20_000), `<a:tr>${cells}</a:tr>`))]);
    },
  ],
  [
    "numbers beyond all bounds",
    () => deck([sheet("p:sld", shape(2, frame(1e300, -1e300, 1e308, Number.NaN, 'rot="1e999"')))]),
  ],
])("survives %s", (_name, make) => {
  const text = JSON.stringify(readOnly(make()));
  // What the slide holds is left open here; it must come back at all, and stay small enough to be
  // sent.
  expect(text.length).toBeLessThan(20_000_000);
});
