/*
 * Runs small made-up Word files through the docx reader and checks the model that comes out.
 * Markup is put together from strings by the fixture helpers, wrapped in a package, and read
 * either whole, with `readDocument` or `readAll`, or step by step, with `open` and then
 * `readFrame` or `readPieces`. Most checks reduce the body to a list of short strings with
 * `outline`, so that text, order and cuts are compared at once. The later cases feed damaged, huge
 * or deeply nested input, where the point is a coded failure or a bounded result rather than exact
 * content.
 */
import { noResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { Block } from "@orvane/core/models/word-document";
import { expect, test } from "vitest";
import { relationships, zipParts } from "../package/zip-parts.fixture.ts";
import { codedFailure } from "../source/coded-failure.ts";
import {
  documentFile,
  open,
  paragraph,
  paragraphsOf,
  paragraphText,
  part,
  readAll,
  readDocument,
  run,
} from "./document.fixture.ts";

/**
 * A run of its own, so that it can be joined before, between or after text runs as a plain string.
 */
const pageBreak = '<w:r><w:br w:type="page"/></w:r>';
const columnBreak = '<w:r><w:br w:type="column"/></w:r>';

/**
 * Paragraphs become their text and other blocks their type in angle brackets, so a break shows up
 * in the list as `<pageBreak>`.
 */
function outline(body: readonly Block[]): string[] {
  return body.map((block) =>
    block.type === "paragraph" ? paragraphText(block) : `<${block.type}>`,
  );
}

// The two kinds of break differ at the start of a paragraph: a page break leaves an empty piece
// before it, a column break leaves none. A break inside a deletion does not cut at all, so "a" and
// "b" stay one paragraph.
test.each([
  ["in the middle", run("a") + pageBreak + run("b"), ["a", "<pageBreak>", "b"]],
  ["at the end", run("a") + pageBreak, ["a", "<pageBreak>"]],
  ["at the start", pageBreak + run("b"), ["", "<pageBreak>", "b"]],
  ["of a column", run("a") + columnBreak + run("b"), ["a", "<columnBreak>", "b"]],
  ["of a column at the start", columnBreak + run("b"), ["<columnBreak>", "b"]],
  ["that was deleted", `${run("a")}<w:del>${pageBreak}</w:del>${run("b")}`, ["ab"]],
])("cuts a paragraph at a break %s", (_name, content, expected) => {
  // The paragraph behind shows that a break at the end adds no empty piece: "next" follows the
  // break directly.
  const { body } = readDocument(paragraph(content) + paragraph(run("next")));
  expect(outline(body)).toEqual([...expected, "next"]);
});

test("carries each property of a cut paragraph to the piece that it belongs to", () => {
  // Lengths are in twentieths of a point, so 100 before and 200 after become 5 and 10 points
  // below.
  const look =
    '<w:pageBreakBefore/><w:spacing w:before="100" w:after="200"/><w:ind w:firstLine="40"/>';
  const { body } = readDocument(paragraph(run("a") + pageBreak + run("b"), look));
  const [first, second] = paragraphsOf({ body });
  expect(first).toMatchObject({ pageBreakBefore: true, spaceBefore: 5, endsAtHardBreak: true });
  // The space after belongs to the end of the paragraph, and that end is now in the second piece.
  expect(first).not.toHaveProperty("spaceAfter");
  expect(second).toMatchObject({ spaceAfter: 10 });
  // The second piece begins in the middle of the original paragraph, so its first line must not be
  // indented again.
  expect(second).not.toHaveProperty("indentFirst");
});

test("goes on in the next paragraph where a mark is hidden", () => {
  // As the second argument of `paragraph` this describes the paragraph's mark, not its text; given
  // to `run`, as for "secret", the same element hides letters.
  const hidden = "<w:rPr><w:vanish/></w:rPr>";
  const body =
    paragraph(run("Heading. "), hidden) +
    paragraph(run("Text"), '<w:jc w:val="both"/>') +
    paragraph(run("secret", "<w:vanish/>"), hidden);
  // Three paragraphs go in and two come out: the first is joined to the second, and the third has
  // nothing behind it to be joined to.
  const [first, second] = paragraphsOf(readDocument(body));
  expect(first && paragraphText(first)).toBe("Heading. Text");
  // The joined paragraph takes its look from the paragraph whose mark is visible, here the second.
  expect(first?.alignment).toBe("both");
  // The last one stays as an empty paragraph with a hidden mark, and its hidden text is gone from
  // the runs.
  expect(second).toMatchObject({ runs: [], markVanish: true });
});

/**
 * A field is a row of marks, "begin", "separate" and "end", with the instruction before the
 * separator and the visible result behind it. `mark` and `code` build these parts singly, so that
 * a case can spread them over paragraphs or leave one out.
 */
const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
const code = (text: string) => `<w:r><w:instrText>${text}</w:instrText></w:r>`;

/**
 * The cell holds only instruction text, so the table must vanish together with the instruction
 * around it.
 */
const tableInCode = `<w:tbl><w:tr><w:tc>${paragraph(code("cell"))}</w:tc></w:tr></w:tbl>`;

// An instruction that spans paragraphs swallows their ends: "a " and "b" come from the first and
// third paragraph and are shown as one. Where a field lacks an end, or has two beginnings for one
// end, the paragraphs keep apart, so that a broken field does not run the rest of the text
// together.
test.each([
  [
    "goes on behind an instruction of several paragraphs",
    [run("a ") + mark("begin") + code("IF"), code("yes"), mark("separate") + run("b"), mark("end")],
    ["a b", ""],
  ],
  [
    "goes on behind an instruction with a table",
    [mark("begin") + code("IF"), tableInCode, mark("separate") + run("b") + mark("end")],
    ["b"],
  ],
  [
    "stays behind a field without end",
    [mark("begin") + code("IF"), run("b"), run("c")],
    ["b", "c"],
  ],
  [
    "stays where a field begins twice",
    [
      mark("begin") + mark("begin") + code("TOC") + mark("separate") + run("a") + mark("end"),
      run("b"),
    ],
    ["a", "b"],
  ],
])("text %s", (_name, contents, expected) => {
  // A table stands beside paragraphs, not in one, so it is the one entry that is not wrapped.
  const { body } = readDocument(
    contents.map((one) => (one === tableInCode ? one : paragraph(one))).join(""),
  );
  // Paragraphs with a hidden mark may remain in the body; they are left out here because the
  // expected lists name only what a reader sees.
  const seen = body.filter((block) => block.type !== "paragraph" || !block.markVanish);
  expect(outline(seen)).toEqual(expected);
});

test("gives a section whose page has no size the usual one", () => {
  // Both a zero and a negative length count as no size, and the page becomes 612 by 792 points,
  // which is US Letter.
  const { section } = readDocument('<w:sectPr><w:pgSz w:w="0" w:h="-5"/></w:sectPr>');
  expect(section).toMatchObject({ pageWidth: 612, pageHeight: 792 });
});

test("believes no font class that LibreOffice guessed", () => {
  const font = (name: string, charset: string, family: string) =>
    `<w:font w:name="${name}"><w:charset w:val="${charset}"/><w:family w:val="${family}"/></w:font>`;
  // Only the pair of charset "01" and "roman" is dropped. The same class is kept with charset
  // "00", and the same charset is kept with "swiss", so neither value alone decides.
  const fontTable =
    font("Frutiger", "01", "roman") + font("Sabon", "00", "roman") + font("Inter", "01", "swiss");
  const { fontFamilyClasses } = readDocument("", { fontTable });
  expect(fontFamilyClasses).toEqual({ Sabon: "roman", Inter: "swiss" });
});

test("gives text behind the last section its page", () => {
  // The section stands before the paragraph instead of at the end of the body, and must still
  // apply: 10000 and 20000 twentieths are 500 and 1000 points.
  const { section } = readDocument(
    `<w:sectPr><w:pgSz w:w="10000" w:h="20000"/></w:sectPr>${paragraph(run("a"))}`,
  );
  expect(section).toMatchObject({ pageWidth: 500, pageHeight: 1000 });
});

test("gives sections their page and the headers that they inherit", () => {
  const header = (text: string) => part("w:hdr", paragraph(run(text)));
  const reference = (kind: string, type: string, id: string) =>
    `<w:${kind}Reference w:type="${type}" r:id="${id}"/>`;
  // Passed as a paragraph's properties, this ends the first section with the paragraph "a". The
  // other one stands directly in the body and describes the last section.
  const first = `<w:sectPr>${reference("header", "default", "h1")}${reference("header", "first", "h2")}
    <w:type w:val="continuous"/><w:pgSz w:w="12240" w:h="15840"/><w:cols w:num="2" w:space="400"/><w:titlePg/></w:sectPr>`;
  // This section names only a default header, and no left margin or place for its borders, so the
  // checks below also cover what is inherited or filled in.
  const last = `<w:sectPr>${reference("header", "default", "h2")}<w:pgSz w:w="15840" w:h="12240" w:orient="landscape"/>
    <w:pgMar w:top="-1440" w:gutter="200"/><w:pgBorders><w:top w:val="single" w:sz="8"/></w:pgBorders></w:sectPr>`;
  const { body, section, headers, settings } = readDocument(
    paragraph(run("a"), first) + paragraph(run("b")) + last,
    {
      links: ["h1 header header1.xml", "h2 header header2.xml"],
      files: { "word/header1.xml": header("One"), "word/header2.xml": header("Two") },
      settings:
        '<w:evenAndOddHeaders/><w:compat><w:compatSetting w:name="compatibilityMode" w:val="15"/></w:compat>',
    },
  );
  // The body is the paragraph "a", the break that closes its section, and then "b".
  const [, end] = body;
  // A missing header passes through as null or undefined and is not turned into an empty text.
  const headerText = (story: { readonly body: readonly Block[] } | null | undefined) =>
    story && outline(story.body).join();
  // The break carries the page and columns of the section that it ends: 12240 twentieths are 612
  // points, and a column space of 400 is 20.
  expect(end).toMatchObject({
    type: "sectionBreak",
    kind: "continuous",
    titlePage: true,
    columns: { count: 2, spacePt: 20 },
    __sectionPlacement: { pageGeometry: { pageWidth: 612, pageHeight: 792 } },
  });
  expect(end?.type === "sectionBreak" && headerText(end.headers?.default)).toBe("One");
  // A negative top margin is kept, -1440 becoming -72. The left margin of 72 and the offset from
  // the text are not in the markup. Border widths count in eighths of a point, so 8 is 1.
  expect(section).toMatchObject({
    pageWidth: 792,
    marginTop: -72,
    marginLeft: 72,
    evenAndOddHeaders: true,
    pageBorders: { offsetFrom: "text", top: { style: "single", width: 1 } },
    __sectionPlacement: { gutterPt: 10, pageOrient: "landscape" },
  });
  // The default header is replaced by the section's own, the first-page header comes from the
  // section before, and the even one is null because no section has it, although the settings ask
  // for even headers.
  expect([headerText(headers?.default), headerText(headers?.first), headers?.even]).toEqual([
    "Two",
    "Two",
    null,
  ]);
  // The comparison is exact: the switch for even and odd headers goes to the section and does not
  // appear here too.
  expect(settings).toEqual({ compatibilityMode: 15 });
});

test("reads notes, the line above them, and comments with their answers", () => {
  const model = readDocument(
    paragraph(`<w:commentRangeStart w:id="4"/>${run("a")}<w:commentRangeEnd w:id="4"/>
      <w:r><w:footnoteReference w:id="2"/></w:r>`),
    {
      footnotes: `<w:footnote w:type="separator" w:id="0"><w:p><w:r><w:separator/></w:r></w:p></w:footnote>
        <w:footnote w:id="2">${paragraph(`<w:r><w:footnoteRef/></w:r>${run(" why")}`)}</w:footnote>`,
      settings:
        '<w:footnotePr><w:numFmt w:val="lowerRoman"/><w:numStart w:val="3"/></w:footnotePr>',
      comments: `<w:comment w:id="4" w:author="Ann" w:date="2021-05-20T17:57:00Z"><w:p w14:paraId="A">${run("Really?")}</w:p></w:comment>
        <w:comment w:id="5" w:date="2021-05-20T23:57:00+02:00"><w:p w14:paraId="B">${run("Yes")}<w:r><w:pict/></w:r></w:p></w:comment>`,
      links: ["x commentsExtended extended.xml"],
      files: {
        "word/extended.xml": part(
          "w15:commentsEx",
          '<w15:commentEx w15:paraId="A" w15:done="1"/><w15:commentEx w15:paraId="B" w15:paraIdParent="A"/>',
        ),
      },
    },
  );
  // The index of a comment mark counts the runs before it, so a range around the first run goes
  // from 0 to 1.
  const [text] = paragraphsOf(model);
  expect(text?.commentMarks).toEqual([
    { id: "4", kind: "rangeStart", runIndex: 0 },
    { id: "4", kind: "rangeEnd", runIndex: 1 },
  ]);
  // The run says "1" although the settings ask for Roman numbers from 3; format and start are
  // handed on separately in the note layout settings checked below.
  expect(text?.runs[1]).toMatchObject({ text: "1", noteRef: { kind: "footnote", id: "2" } });
  // The list has one entry, so the separator is not taken for a note. The note's sign for itself
  // has an empty id, unlike the reference in the text.
  expect(model.footnotes).toMatchObject([
    { id: "2", content: [{ runs: [{ noteRef: { kind: "footnote", id: "" } }, { text: " why" }] }] },
  ]);
  expect(model.__noteLayoutSettings).toMatchObject({
    footnoteNumberFormat: "lowerRoman",
    footnoteNumberStart: 3,
    footnoteSeparator: "short",
    footnoteSeparatorStory: [{ runs: [{ text: "", __noteSeparatorMarker: true }] }],
  });
  // Answers are linked by paragraph: "B" names "A" as its parent, "A" belongs to comment 4, and so
  // comment 5 gets 4 as its parent. Dates lose their zone without being converted, so 23:57 at
  // +02:00 stays 23:57. The picture in the answer leaves the object replacement character.
  expect(model.comments).toEqual([
    {
      id: "4",
      author: "Ann",
      date: "2021-05-20T17:57:00",
      paragraphs: ["Really?"],
      resolved: true,
    },
    { id: "5", parentId: "4", date: "2021-05-20T23:57:00", paragraphs: ["Yes\ufffc"] },
  ]);
});

test("a long table comes a few rows at a time, and is put together again", () => {
  // Each cell holds the number of its row, so a lost, doubled or misplaced row would show.
  const rows = Array.from({ length: 1200 }, (_, at) => {
    return `<w:tr><w:tc>${paragraph(run(`${at}`))}</w:tc></w:tr>`;
  });
  const file = documentFile(`<w:tbl>${rows.join("")}</w:tbl>${paragraph(run("end"))}`);
  const pieces = [...open(file).readPieces()];
  // The first piece holds the table itself with 500 rows, counted as one block. The next two carry
  // only further rows, 500 and 200, and the paragraph behind comes in a piece of its own.
  expect(pieces.map(({ rows = [], body }) => [rows.length, body.length])).toEqual([
    [0, 1],
    [500, 0],
    [200, 0],
    [0, 1],
  ]);
  const [table, end] = readAll(file).body;
  const texts =
    table?.type === "table" ? table.rows.map(({ cells }) => outline(cells[0]!.content)) : [];
  expect(texts).toEqual(rows.map((_, at) => [`${at}`]));
  expect(end?.type).toBe("paragraph");
});

test("shows a text whose comments are damaged, and says so", () => {
  const { comments, diagnostics, body } = readDocument(paragraph(run("a")), {
    comments: "<w:comment>",
  });
  // Damage in the comments costs only the comments; the text is still read.
  expect([comments, outline(body)]).toEqual([undefined, ["a"]]);
  expect(diagnostics).toMatchObject([{ code: "damaged-part", severity: "warning" }]);
});

test("a long text whose end is damaged has a beginning all the same", () => {
  // With 4000 paragraphs before the unclosed one, the first piece is full long before the damage
  // is reached.
  const pieces = open(documentFile(`${paragraph(run("a")).repeat(4000)}<w:p>`)).readPieces();
  expect(outline(pieces.next().value.body)[0]).toBe("a");
  // Spreading goes on with the same generator, so the failure comes from the pieces behind the
  // first.
  expect(() => [...pieces]).toThrow("not well-formed");
});

/**
 * All openings come first and then all closings, so 80 tables really lie inside each other.
 */
const nested = (opening: string, closing: string, depth: number) =>
  opening.repeat(depth) + closing.repeat(depth);
const fieldMark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;

/** Each would crash, hang or fill the memory of a parser that believes its input. */
test.each<[name: string, make: () => Uint8Array, code: string]>([
  ["no package", () => new Uint8Array(100), "not-ooxml"],
  [
    "another kind of document",
    () => zipParts({ "_rels/.rels": relationships("r officeDocument a.xml"), "a.xml": "<a/>" }),
    "not-ooxml",
  ],
  ["a damaged style sheet", () => documentFile("", { styles: "<w:style" }), "not-ooxml"],
  [
    "elements nested without end",
    () => documentFile("<w:sdt>".repeat(100_000)),
    "ooxml-resource-limit",
  ],
  [
    "fields nested without end",
    () => documentFile(paragraph((fieldMark("begin") + code("IF")).repeat(1000))),
    "ooxml-resource-limit",
  ],
])("refuses %s with a code", (_name, make, code) => {
  let failure: unknown;
  try {
    // The file is built here and not in the table of cases, so the large inputs exist only while
    // their own test runs.
    readAll(make());
  } catch (thrown) {
    failure = thrown;
  }
  // If nothing was thrown, `failure` is still undefined and the test stops here, before a code is
  // looked up.
  expect(failure).toBeInstanceOf(Error);
  const operation = { format: "docx", operation: "open", isOpening: true } as const;
  expect(codedFailure(failure, { ...operation, usage: noResourceUsage })).toMatchObject({ code });
});

test.each<[name: string, body: string]>([
  ["tables in tables", nested("<w:tbl><w:tr><w:tc>", "</w:tc></w:tr></w:tbl>", 80)],
  ["fields without an end", paragraph(fieldMark("begin") + fieldMark("separate")).repeat(30)],
  ["ends of fields without a beginning", paragraph(fieldMark("end").repeat(50_000))],
  [
    "many fields and comments in one paragraph",
    paragraph(
      `${fieldMark("begin")}<w:r><w:instrText>HYPERLINK "a"</w:instrText></w:r>${fieldMark("separate")}<w:commentRangeStart w:id="1"/>${run("x")}${fieldMark("end")}`.repeat(
        20_000,
      ),
    ),
  ],
  ["breaks without end", paragraph(pageBreak.repeat(20_000))],
  [
    "numbers beyond all bounds",
    paragraph(
      run("x", '<w:sz w:val="1e999"/>'),
      '<w:ind w:left="9e99"/><w:spacing w:line="99999999999999999999"/>',
    ),
  ],
  [
    "cells that span everything",
    `<w:tbl><w:tr>${'<w:tc><w:tcPr><w:gridSpan w:val="999999999"/></w:tcPr></w:tc>'.repeat(1000)}</w:tr></w:tbl>`,
  ],
])("survives %s", (_name, body) => {
  // Finishing is not enough: a model that grew with the stated numbers, such as a span of
  // 999999999 in each of 1000 cells, would pass this bound.
  expect(JSON.stringify(readDocument(body)).length).toBeLessThan(100_000_000);
});

test.each([
  ["an insertion", '<w:ins w:id="1"><w:r><w:t>a</w:t></w:r></w:ins>', true],
  ["a deletion under another prefix", '<x:del xmlns:x="urn:x"/>', true],
  ["another look of a paragraph", "<w:pPr><w:pPrChange/></w:pPr>", true],
  [
    "another look of letters",
    "<w:r><w:rPr><w:rPrChange><w:rPr/></w:rPrChange></w:rPr><w:t>a</w:t></w:r>",
    true,
  ],
  [
    "another look of the paragraph's end",
    "<w:pPr><w:rPr><w:rPrChange><w:rPr/></w:rPrChange></w:rPr></w:pPr>",
    false,
  ],
  ["a new paragraph, which looks like all others", '<w:rPr><w:ins w:id="1" /></w:rPr>', false],
  ["a word that only begins alike", "<w:instrText>del</w:instrText><w:delta>1</w:delta>", false],
])("tells of changes before the text is read: %s", (_name, markup, isChange) => {
  // Only the frame is asked for, so the answer has to be there without reading the body's blocks.
  const source = open(documentFile(`<w:p>${markup}</w:p>`));
  expect(source.readFrame().hasRevisions).toBe(isChange);
});
