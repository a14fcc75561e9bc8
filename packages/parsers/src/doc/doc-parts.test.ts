// A file that another program saved, read as its viewer reads it.

import { readFileSync } from "node:fs";
import type { DocModel } from "@orvane/core/models/word-document";
import { expect, test } from "vitest";
import { CompoundFile } from "../compound/compound-file.ts";
import { paragraphsOf, paragraphText, textRuns } from "../docx/document.fixture.ts";
import { DocumentReader } from "../docx/document.ts";
import { DocumentFile } from "../docx/document-file.ts";
import { child, childrenOf, numberAttribute } from "../xml/xml-element.ts";
import { DocParts } from "./doc-parts.ts";
import { storedList } from "./file-header.ts";
import { readSection } from "./section-markup.ts";
import type { StoredFile } from "./stored-document.ts";
import { long, writtenDocument } from "./written-doc.fixture.ts";

const fileOf = (name: string) =>
  new Uint8Array(readFileSync(new URL(`fixtures/${name}.doc`, import.meta.url)));
const file = fileOf("plan");

/**
 * Runs the stored file through the DocumentReader of the newer format, with DocParts as its
 * package. The body is spread into an array at once, so the main text has been read before a test
 * looks at `parts`, and the pictures found on the way can be asked for.
 */
function read(stored: StoredFile): DocModel & { readonly parts: DocParts } {
  const parts = new DocParts(stored, 1);
  const reader = new DocumentReader(new DocumentFile(parts));
  const frame = reader.readFrame();
  return { ...frame, body: [...reader.readBody()], parts };
}

/**
 * Read once when the module loads and shared by several tests, so none of them may change it.
 * `paragraphWith` takes the first paragraph that contains the text.
 */
const plan = read(CompoundFile.open(file)!);
const paragraphs = paragraphsOf(plan);
const paragraphWith = (text: string) =>
  paragraphs.find((one) => paragraphText(one).includes(text))!;

test("reads text with its styles and looks", () => {
  expect(paragraphs[0]).toMatchObject({
    bookmarkStarts: ["top"],
    defaultFontSize: 16,
    runs: [{ text: "Quarterly plan", color: "2E74B5" }],
  });
  // The first run is cut off, and the rest must match run for run: `toMatchObject` wants arrays of
  // equal length, so a run split in two or joined to its neighbour fails here even if its looks
  // are right.
  const looks = textRuns(paragraphs[1]!).slice(1);
  expect(looks).toMatchObject([
    { text: "bold ", bold: true },
    { text: "italic ", italic: true },
    { text: "both ", bold: true, italic: true, color: "CC0000" },
    { text: "under", underlineStyle: "double", underlineColor: "00AA00" },
    { text: " big", fontSize: 18 },
    { text: "H" },
    { text: "2", vertAlign: "subscript" },
    { text: "O, E=mc" },
    { text: "2", vertAlign: "superscript" },
    { text: " marked", highlight: "FFFF00" },
    { text: " code", fontFamily: "Liberation Mono", fontSize: 9 },
    { text: " small caps", smallCaps: true },
    { text: " struck", strikethrough: true },
    { text: " Grüße, 東京 и мир" },
  ]);
});

test("reads lists, links, notes, comments and changes", () => {
  const labels = ["Two", "Inner b", "Deep", "Three", "Dot"].map(
    (text) => paragraphWith(text).numbering?.text,
  );
  expect(labels).toEqual(["1.", "1.b)", "(I)", "2.", "\uf0b7"]);
  expect(paragraphWith("a link").runs).toMatchObject([
    { text: "a link", hyperlink: "https://example.org/a?b=1" },
    { text: " and " },
    { text: "back to the top", hyperlinkAnchor: "top" },
    { text: " with a note" },
    { text: "1", noteRef: { kind: "footnote", id: "0" } },
    { text: " and another" },
    { text: "2", noteRef: { kind: "footnote", id: "1" } },
    { text: "." },
  ]);
  expect(plan.footnotes).toMatchObject([
    { content: [{ runs: [{ noteRef: {} }, { text: "First note with some text." }] }] },
    { content: [{ runs: [{ noteRef: {} }, { text: "Second note." }] }] },
  ]);
  const commented = paragraphWith("commented words");
  expect(commented.commentMarks?.map(({ kind }) => kind)).toEqual([
    "rangeStart",
    "rangeEnd",
    "reference",
  ]);
  expect(plan.comments).toMatchObject([
    { author: "Ann Lee", date: "2024-03-05T10:20:00", paragraphs: ["Is this right?"] },
  ]);
  expect(textRuns(commented).map(({ text, revision }) => [text, revision?.kind])).toEqual([
    ["commented words", undefined],
    [" then ", undefined],
    ["inserted ", "insertion"],
    ["deleted ", "deletion"],
    ["end", undefined],
  ]);
  expect(plan.parts.hasRevisions).toBe(true);
});

test("reads tables with joined cells, and tables within them", () => {
  const table = plan.body.find((block) => block.type === "table");
  expect(table?.colWidths).toEqual([150, 150, 150]);
  expect(table?.rows).toMatchObject([
    { isHeader: true, cells: [{ colSpan: 2, background: "DDEEFF" }, { background: "DDEEFF" }] },
    { cells: [{ vMerge: true, vAlign: "center" }, {}, {}] },
    { cells: [{ vMerge: false }, {}, { content: [{}, { type: "table" }, {}] }] },
    { height: 40, heightRule: "exact", cells: [{ vAlign: "bottom" }, {}, {}] },
  ]);
  expect(table?.rows[0]?.cells[0]?.borders?.top).toMatchObject({ width: 1, color: "336699" });
});

test("reads pictures in the text and beside it", () => {
  const pictures = paragraphs.flatMap(({ runs }) => runs.filter(({ type }) => type === "image"));
  expect(pictures).toMatchObject([
    { widthPt: 135, heightPt: 90, mimeType: "image/png" },
    {
      widthPt: 112.45,
      heightPt: 74.95,
      mimeType: "image/png",
      __anchorAcquisition: {
        horizontal: { relativeFrom: "column" },
        wrap: { kind: "square", side: "bothSides" },
      },
    },
  ]);
  // Bytes 1 to 3 of a PNG file are the letters P, N and G, or 80, 78 and 71. Finding them shows
  // that the picture was cut out at the right byte, which the MIME type alone would not.
  const signature = pictures.map((picture) =>
    picture.type === "image" ? [...plan.parts.read(picture.imagePath)].slice(1, 4) : [],
  );
  expect(signature).toEqual([
    [80, 78, 71],
    [80, 78, 71],
  ]);
});

test("reads shapes with their text, groups, and the room that they take in a line", () => {
  const drawn = paragraphsOf(read(CompoundFile.open(fileOf("shapes"))!)).flatMap(({ runs }) =>
    runs.filter((run) => run.type === "shape"),
  );
  const shapeOf = (geometry: string) =>
    drawn.find(({ presetGeometry }) => presetGeometry === geometry);
  const textsOf = ({ textBoxContent = [] }: Partial<(typeof drawn)[number]> = {}) =>
    paragraphsOf({ body: textBoxContent }).map(paragraphText);
  expect(shapeOf("roundRect")).toMatchObject({ widthPt: 140, fill: { color: "CCFFCC" } });
  expect(shapeOf("triangle")).toMatchObject({ widthPt: 120, heightPt: 40, rotation: 90 });
  expect(shapeOf("line")).toMatchObject({ stroke: "008000", tailEnd: { type: "triangle" } });
  const members = drawn.filter((run) => run.__anchorAcquisition?.group);
  expect(members.map(textsOf)).toEqual([[], ["in group", "second line"]]);
  expect(drawn.find((run) => textsOf(run).includes("Turned text"))?.textVert).toBe("vert270");
  const rooms = drawn.filter(({ inline }) => inline);
  expect(rooms.map(({ heightPt, fill }) => [heightPt, fill])).toEqual([
    [30.05, undefined],
    [1.55, undefined],
  ]);
});

test("shows lines and metafiles that stand in the text, as the oldest programs left them", () => {
  const short = (value: number) => [value & 0xff, value >> 8];
  /** 100 by 2 points, of which the header itself tells some cuts. */
  const inline = (kind: number, content: readonly number[], cuts = [0, 0, 0, 0]) => {
    const [left = 0, top = 0, right = 0, bottom = 0] = cuts;
    // The cuts are added to the stored size, so with [100, 30, 60, 10] it says 2160 by 80
    // twentieths of a point. Taking them off again leaves 2000 by 40, the same 100 by 2 points as
    // without cuts.
    const size = [2000 + left + right, 40 + top + bottom, 1000, 1000, ...cuts].flatMap(short);
    const header = [...short(68), ...short(kind), ...Array(20).fill(0), ...size];
    // The length field takes 4 bytes and the header so far 40, so 24 zeros fill the room up to
    // byte 68, where the content has to begin.
    const room = Array(68 - 4 - header.length).fill(0);
    return [...long(68 + content.length), ...header, ...room, ...content];
  };
  // The first short has the instance in its upper twelve bits and a version in the lower four: 15
  // for the container 0xf004, 2 for the others here. Instance 3 thus gives 0x32. The long counts
  // the content without these eight bytes.
  const record = (type: number, instance: number, content: readonly number[]) => [
    ...short((instance << 4) | (type === 0xf004 ? 15 : 2)),
    ...[...short(type), ...long(content.length), ...content],
  ];
  const color = [...short(0x181), ...long(0x0000ff)];
  const leftHalfCut = [...short(0x102), ...long(0x8000)];
  // The top bit of 0x8381 says that the value is a length: four bytes of text lie behind the last
  // property. The instance 3 of the record below counts the properties, not those letters.
  const description = [...short(0x8381), ...long(4)];
  const letters = [0x48, 0, 0x69, 0];
  const look = record(0xf00b, 3, [...leftHalfCut, ...color, ...description, ...letters]);
  const line = inline(0x64, record(0xf004, 0, [...record(0xf00a, 1, Array(8).fill(0)), ...look]));
  const metafile = [1, 0, 9, 0, 0, 3];
  // Both pictures lie in one stream, the first at 0 and the second at `line.length`. `at` writes
  // that offset into the run of the letter that stands for the picture.
  const data = Uint8Array.from([...line, ...inline(8, metafile, [100, 30, 60, 10])]);
  const at = (place: number) => [0x03, 0x6a, ...long(place), 0x55, 0x08, 1];
  const stored = writtenDocument([
    { text: "\u0001\r", run: at(0) },
    { text: "\u0001\r", run: at(line.length) },
  ]);
  const { body, parts } = read({
    ...stored,
    read: (name) => (name === "Data" ? data : stored.read(name)),
  });
  const [drawn, picture] = paragraphsOf({ body }).map(({ runs }) => runs[0]);
  const size = { widthPt: 100, heightPt: 2 };
  expect(drawn).toMatchObject({
    ...size,
    type: "shape",
    inline: true,
    fill: { color: "FF0000" },
    description: "Hi",
  });
  expect(picture).toMatchObject({ ...size, type: "image", mimeType: "image/x-wmf" });
  expect(picture?.type === "image" && [...parts.read(picture.imagePath)]).toEqual(metafile);
});

test("reads sections with their headers and footers", () => {
  const first = plan.body.find((block) => block.type === "sectionBreak");
  // The last section has no break behind it, so its headers are on the model itself, while those
  // of the first are on the section break. An empty string is a header that exists but has no
  // text.
  const headers = [first?.headers, plan.headers].map((set) =>
    [set?.first, set?.default].map((story) => story && paragraphText(paragraphsOf(story)[0]!)),
  );
  expect(first?.titlePage).toBe(true);
  expect(headers).toEqual([
    ["First header", "Running header"],
    ["", "Second section"],
  ]);
  expect(plan.section).toMatchObject({ pageWidth: 841.9, columns: { count: 2, sep: true } });
  expect(plan.footers?.default?.body).toMatchObject([
    {
      runs: [{ text: "Page " }, { fieldType: "page" }, { text: " of " }, { fieldType: "numPages" }],
    },
  ]);
});

test("tells documents that are too old from damaged ones", () => {
  const main = CompoundFile.open(file)!.read("WordDocument")!;
  // Works on copies, since `file` and `main` serve both cases: one byte is replaced, the stream is
  // written back into `changed`, and that is opened anew. The constructor runs inside the returned
  // function, because `toThrow` can catch an error only from a call that it makes itself.
  const open = (place: number, value: number) => {
    const changed = file.slice();
    const stream = main.slice();
    stream[place] = value;
    CompoundFile.open(changed)!.overwrite("WordDocument", stream);
    return () => new DocParts(CompoundFile.open(changed)!, 1);
  };
  // 1995 in the place of the version, and then no document at all.
  expect(open(3, 0)).toThrow(expect.objectContaining({ code: "legacy-binary-format" }));
  expect(open(1, 0)).toThrow("The stream holds no text document");
});

test("reads text in both widths, with what a hurried program left on its pieces", () => {
  const bold = [0x35, 0x08, 1];
  // Narrow text has one byte a letter, and 0x92 is the curly apostrophe of Windows code page 1252.
  // The modifiers of a piece go over those of the run, so the 0 behind 0x35, 0x08 undoes the bold
  // that the run sets.
  const { body } = read(
    writtenDocument([
      { text: "caf\u00e9\x92s\r", isNarrow: true, run: bold },
      // Centred, and not bold any more.
      { text: "\u0436\r", run: bold, piece: [0x03, 0x24, 1, 0x35, 0x08, 0] },
    ]),
  );
  expect(body).toMatchObject([
    { runs: [{ text: "café’s", bold: true }] },
    { runs: [{ text: "\u0436" }], alignment: "center" },
  ]);
  expect(paragraphsOf({ body })[1]?.runs[0]).not.toHaveProperty("bold");
});

test("a letter that a drawing hangs on makes its line no higher", () => {
  // The half points are 52 for the letter with the drawing, 30 for the text and 21 for the
  // paragraph mark. The drawing's run must come out with the 21 of the mark, so that its own 52
  // cannot stretch the line.
  const size = (halfPoints: number) => [0x43, 0x4a, halfPoints, 0];
  const { parts } = read(
    writtenDocument([
      { text: "\u0008", run: [...size(52), 0x55, 0x08, 1] },
      { text: "a", run: size(30) },
      { text: "\r", run: size(21) },
    ]),
  );
  const paragraph = child(child(parts.readXml("document"), "w:body"), "w:p");
  const sizes = childrenOf(paragraph, "w:r").map((run) =>
    numberAttribute(child(child(run, "w:rPr"), "w:sz"), "w:val"),
  );
  expect(sizes).toEqual([21, 30]);
});

test("knows fields by their numbers where their names are in another language", () => {
  const text = "\u0013 NBPAGES \\* ARABIC \u00149\u0015 \u0013 SEITE \u00142\u0015\r";
  // A list of places has one place more than entries. Here the places are 0, 24 and 36, the
  // beginnings of both fields and the end of the text, followed by two entries of two bytes. The
  // second byte of an entry is the field's number, 26 for NUMPAGES and 33 for PAGE, and it decides
  // over the names NBPAGES and SEITE. The switches behind the name are kept.
  const begins = [0, text.indexOf("\u0013", 1)];
  const fields = [...[...begins, text.length].flatMap(long), 0x13, 26, 0x93, 33];
  const { body } = read(writtenDocument([{ text }], { [storedList.fields]: fields }));
  expect(body[0]).toMatchObject({
    runs: [
      { fieldType: "numPages", instruction: "NUMPAGES \\* ARABIC" },
      { text: " " },
      { fieldType: "page" },
    ],
  });
});

test("a locked date stays as it was written", () => {
  const text = "\u0013 DATE \u00141 May\u0015\r";
  // The second entry belongs to the sign that ends the field, at place 13, and not to another
  // field: the lock is told there. The stored result then comes out as plain text instead of a
  // date field.
  const places = [0, text.indexOf("\u0015"), text.length].flatMap(long);
  const fields = [...places, 0x13, 31, 0x95, 0x90];
  const { body } = read(writtenDocument([{ text }], { [storedList.fields]: fields }));
  expect(body[0]).toMatchObject({ runs: [{ type: "text", text: "1 May" }] });
});

test("dates are written as in the country of their text", () => {
  const british = [0x6d, 0x48, 0x09, 0x08];
  const { body } = read(writtenDocument([{ text: "\u0013 DATE \u0014\u0015\r", run: british }]));
  expect(body[0]).toMatchObject({ runs: [{ fieldType: "date", lang: "en-GB" }] });
});

/** `paragraph` has an even number of bytes. */
function storedStyle(name: string, run: readonly number[], paragraph: readonly number[] = []) {
  // Ten bytes of fixed facts, then the name as a count of 1, one letter and a closing zero, two
  // bytes each. Just the first letter of `name` is used. Lengths are written as one byte with a
  // zero behind it, so the content must stay below 256 bytes.
  const facts = [0, 0, 1, 0xff, 2, 0, 0, 0, 0, 0, 1, 0, name.charCodeAt(0), 0, 0, 0];
  const stated = [2 + paragraph.length, 0, 0, 0, ...paragraph];
  const content = [...facts, ...stated, run.length, 0, ...run];
  return [content.length, 0, ...content];
}

/**
 * The leading 18 counts the bytes behind it: 2 for the number of styles, 2 for the 10, and 14
 * zeros. The 10 is the length of the fixed facts with which `storedStyle` begins.
 */
const styleFacts = (count: number) => [18, 0, count, 0, 10, 0, ...Array(14).fill(0)];

test("takes the style that a hurried program laid over a paragraph", () => {
  const bigger = storedStyle("b", [0x43, 0x4a, 44, 0]);
  const styles = [...styleFacts(2), ...storedStyle("a", []), ...bigger];
  const { body } = read(
    writtenDocument([{ text: "a\r" }, { text: "b\r", piece: [0x00, 0x46, 1, 0] }], {
      [storedList.styles]: styles,
    }),
  );
  expect(paragraphsOf({ body }).map(({ runs }) => textRuns({ runs })[0]?.fontSize)).toEqual([
    10, 22,
  ]);
});

test("paragraphs whose style runs to the left begin at the paper's right", () => {
  // These name sides of the paper, whereas `alignment` counts from where the text begins. In text
  // that runs to the left, the paper's right therefore comes out as "left", its left as "right",
  // and an indent of 200 twentieths at the paper's left as `indentRight` 10. The last paragraph
  // turns the direction off, and left stays left.
  const [toTheLeft, paperRight, paperLeft] = [
    [0x41, 0x24, 1],
    [0x03, 0x24, 2],
    [0x03, 0x24, 0],
  ] as const;
  const indentedAtLeft = [0x0f, 0x84, 200, 0];
  const styles = [...styleFacts(1), ...storedStyle("a", [], [...toTheLeft, ...paperRight])];
  const stated = [[], paperRight, [...paperLeft, ...indentedAtLeft], [0x41, 0x24, 0, ...paperLeft]];
  const texts = stated.map((paragraph) => ({ text: "a\r", paragraph }));
  const { body } = read(writtenDocument(texts, { [storedList.styles]: styles }));
  expect(body).toMatchObject([
    { alignment: "left", bidi: true },
    { alignment: "left", bidi: true },
    { alignment: "right", bidi: true, indentRight: 10 },
    { alignment: "left" },
  ]);
});

// The wide row has edges at 0, 2000 and 4000. The narrow one, aligned right, lies from 2000 to
// 4000 and leaves one column before it. Centred, it lies from 1000 to 3000, which adds two edges
// to the grid: one column stays free on either side, and its cell covers the two between.
test.each([
  ["right", 2, { gridBefore: 1, cells: [{}] }],
  ["center", 1, { gridBefore: 1, gridAfter: 1, cells: [{ colSpan: 2 }] }],
])("aligns each row of a table by itself: %s", (_name, side, narrow) => {
  const inTable = [0x16, 0x24, 1];
  const row = (edges: readonly number[]) => {
    const places = edges.flatMap((edge) => [edge & 0xff, edge >> 8]);
    // The length is one more than the bytes behind its two: for the edges 0 and 2000 it says 6,
    // though the count of cells and the places take 5. A row has one edge more than it has cells.
    const cells = [0x08, 0xd6, places.length + 2, 0, edges.length - 1, ...places];
    return {
      text: "\u0007",
      paragraph: [...inTable, 0x17, 0x24, 1, 0x00, 0x54, side, 0, ...cells],
    };
  };
  const cell = { text: "a\u0007", paragraph: inTable };
  const { body } = read(
    writtenDocument([cell, row([0, 2000]), cell, cell, row([0, 2000, 4000]), { text: "b\r" }]),
  );
  expect(body[0]).toMatchObject({ rows: [narrow, { cells: [{}, {}] }] });
});

test("shows the text of a table as paragraphs where no row says how wide its cells are", () => {
  const inTable = [0x16, 0x24, 1];
  const texts = ["a\u0007", "b\u0007"].map((text) => ({ text, paragraph: inTable }));
  const rowEnd = { text: "\u0007", paragraph: [...inTable, 0x17, 0x24, 1] };
  const { body } = read(writtenDocument([...texts, rowEnd, { text: "c\r" }]));
  expect(body).toMatchObject(["a", "b", "c"].map((text) => ({ runs: [{ text }] })));
});

test("counts lists whose paragraphs only keep the looks of their labels", () => {
  const label = new Uint8Array(84);
  // Small letters with a bracket behind them, from the third on.
  label.set([4, 0, 1]);
  label[10] = 3;
  label[20] = 0x29;
  const paragraph = [0x3e, 0xc6, label.length, ...label];
  // The plain paragraph ends the list, so the one behind it begins with c) again and does not go
  // on with e).
  const texts = ["a\r", "b\r", "plain\r", "c\r"];
  const { body } = read(
    writtenDocument(texts.map((text) => (text === "plain\r" ? { text } : { text, paragraph }))),
  );
  const labels = paragraphsOf({ body }).map(({ numbering }) => numbering?.text);
  expect(labels).toEqual(["c)", "d)", undefined, "c)"]);
});

test("tells whose changes of looks wait for an answer", () => {
  const change = [7, 1, 0, 0, 0, 0, 0, 0];
  const { body, parts } = read(
    writtenDocument([
      { text: "a\r", run: [0x57, 0xca, ...change] },
      { text: "b\r", paragraph: [0x3f, 0xc6, ...change] },
    ]),
  );
  expect(body).toMatchObject([
    { runs: [{ revision: { kind: "formatting" } }] },
    { runs: [{ text: "b" }], lookRevision: { kind: "formatting" } },
  ]);
  expect(parts.hasRevisions).toBe(true);
});

test("shows an embedded formula by the picture that lies with it, and its place without one", () => {
  // The size lies at byte 20 as 1320 and 280 twentieths of a point, the scale at byte 44 as 1000
  // and 500 thousandths. The height is therefore 14 * 500 / 1000 = 7 points.
  const facts = new Uint8Array(52);
  // 66 by 14 points, the second at half its height.
  facts.set([0x28, 5, 0, 0, 0x18, 1], 20);
  facts.set([0xe8, 3, 0, 0, 0xf4, 1], 44);
  const streams: Readonly<Record<string, Uint8Array>> = {
    "\x03PIC": facts,
    "\x03META": Uint8Array.of(...Array(8).fill(0), 1, 0, 9),
  };
  const formula = { read: (name: string) => streams[name], inside: () => undefined };
  const pool = {
    read: () => undefined,
    inside: (name: string) => (name === "_7" ? formula : undefined),
  };
  // The number in the run leads to the storage of that name in the pool, with an underscore before
  // it: 7 to `_7`. The pool has nothing for 8, so a picture of 72 by 36 points keeps its place.
  const object = (id: number) => [0x0a, 0x08, 1, 0x03, 0x6a, ...long(id)];
  const texts = [7, 8].map((id) => ({ text: "\u0001\r", run: object(id) }));
  const { body, parts } = read(writtenDocument(texts, {}, 0, { ObjectPool: pool }));
  const [known, lost] = paragraphsOf({ body }).flatMap(({ runs }) => runs);
  expect(known).toMatchObject({ type: "image", widthPt: 66, heightPt: 7, mimeType: "image/x-wmf" });
  expect(known?.type === "image" && [...parts.read(known.imagePath)]).toEqual([1, 0, 9]);
  expect(lost).toMatchObject({ type: "image", widthPt: 72, heightPt: 36 });
});

test("keeps the headers of a section that has no text", () => {
  const section = [0, 0, ...long(0xffffffff), 0, 0, 0, 0, 0, 0];
  const header = "Above\r\r";
  // The places 0, 0 and 2 give a first section without letters and a second with the whole text.
  // In the list of headers, place 7 is 0 and place 8 is 7, so the one story with text is the
  // second after the six lines: the default header of the empty first section. It has to reach the
  // second section.
  const { headers } = read(
    writtenDocument(
      [{ text: "a\r" }, { text: header }],
      {
        [storedList.sections]: [...[0, 0, 2].flatMap(long), ...section, ...section],
        // Six lines above notes, the header of even pages, and then this one.
        [storedList.headers]: [...Array(8).fill(0), header.length, header.length].flatMap(long),
      },
      header.length,
    ),
  );
  expect(headers?.default?.body).toMatchObject([{ runs: [{ text: "Above" }] }]);
});

test("tells whether borders of the page surround the header and the footer", () => {
  const stored = new Uint8Array(500);
  // Only the header.
  stored[411] = 0x10;
  const { settings } = read(
    writtenDocument([{ text: "a\r" }], { [storedList.settings]: [...stored] }),
  );
  expect(settings).not.toHaveProperty("bordersDoNotSurroundHeader");
  expect(settings).toHaveProperty("bordersDoNotSurroundFooter", true);
});

test("reads how pages count within chapters", () => {
  const modifiers = Uint8Array.of(0x01, 0x30, 1, 0x00, 0x30, 4);
  const numbers = readSection(modifiers).find(({ name }) => name === "w:pgNumType");
  expect(Object.fromEntries(numbers?.attributes ?? [])).toEqual({
    "w:chapStyle": "1",
    "w:chapSep": "enDash",
  });
});

test.each([0xa5dc, 0xa699])("a document older than 1997 is told as such, begun with %i", (mark) => {
  const header = new Uint8Array(1000);
  new DataView(header.buffer).setUint32(0, mark + 0x68_0000, true);
  expect(() => read({ read: () => header, inside: () => undefined })).toThrow("older than 1997");
});

test.each([
  ["page", "\f"],
  ["column", "\x0e"],
])("a %s break can end a paragraph by itself", (kind, sign) => {
  // No paragraph mark follows the break, so the sign itself closes the first paragraph, together
  // with the modifiers on it. The centring must not spread to the text behind.
  const centered = [0x61, 0x24, 1];
  const { body } = read(
    writtenDocument([{ text: `a${sign}`, paragraph: centered }, { text: "b\r" }]),
  );
  expect(body).toMatchObject([
    { alignment: "center", runs: [{ text: "a" }] },
    { type: `${kind}Break` },
    { runs: [{ text: "b" }] },
  ]);
  expect(body[2]).not.toHaveProperty("alignment", "center");
});

test.each([
  ["of 2003 begins the next page", 616, 0, 4],
  ["since 2007 ends the page", 674, 0, 3],
  ["since 2007 that is told to begins the next page", 674, 8, 4],
])("the mark behind a page break in a document %s", (_name, length, switches, blocks) => {
  // The length of the settings tells the age of the file, and the bit 8 in byte 513 brings the
  // older way back. Three blocks are `a`, the break and `b`; the fourth is the empty paragraph
  // that the mark makes when it begins the next page.
  const settings = Array(length).fill(0);
  settings[513] = switches;
  const { body } = read(
    writtenDocument([{ text: "a\f\r" }, { text: "b\r" }], { [storedList.settings]: settings }),
  );
  expect(body).toHaveLength(blocks);
});

test("text that was inserted and then deleted is deleted", () => {
  const run = [0x01, 0x08, 1, 0x00, 0x08, 1];
  const { body } = read(writtenDocument([{ text: "a\r", run }]));
  expect(body).toMatchObject([{ runs: [{ text: "a", revision: { kind: "deletion" } }] }]);
});

test.each([
  ["in two lines with brackets", [2, 3], { eastAsianCombine: { brackets: "angle" } }],
  ["upright", [1, 0], { eastAsianVert: true, eastAsianVertCompress: undefined }],
  ["upright and squeezed", [1, 0x10], { eastAsianVert: true, eastAsianVertCompress: true }],
])("text that stands %s", (_name, layout, looks) => {
  const run = [0x78, 0xca, 6, ...layout, 0, 0, 0, 0];
  const [paragraph] = paragraphsOf(read(writtenDocument([{ text: "a\r", run }])));
  const [text] = textRuns(paragraph!);
  // Some expected looks hold `eastAsianVertCompress: undefined`, which `toMatchObject` matches
  // only against a property that exists. So one is put in first, and a value from the run
  // overrides it.
  expect({ eastAsianVertCompress: undefined, ...text }).toMatchObject(looks);
});

test.each([
  ["shown on paper, too", 0x80, { color: "FFCC99", fills: [] }],
  ["only seen as a web page", 0, undefined],
])("the ground of the pages is that which is %s", (_name, shown, expected) => {
  const short = (value: number) => [value & 0xff, value >> 8];
  const record = (kind: number, type: number, content: readonly number[]) => [
    ...[...short(kind), ...short(type), ...long(content.length), ...content],
  ];
  const isBackground = 0x400;
  // Red is in the lowest byte, so 0x99ccff comes out as FFCC99. The kind 0x23 of the record below
  // holds the count of these two properties above its lower four bits.
  const properties = [
    ...[...short(0x181), ...long(0x99ccff)],
    ...[...short(0x1bf), ...long(0x100010)],
  ];
  const ground = record(15, 0xf004, [
    ...record(0x12, 0xf00a, [...long(1025), ...long(isBackground)]),
    ...record(0x23, 0xf00b, properties),
  ]);
  const settings = Array(599).fill(0);
  settings[598] = shown;
  const { __pageBackground: found } = read(
    writtenDocument([{ text: "a\r" }], {
      [storedList.settings]: settings,
      [storedList.drawings]: [...record(15, 0xf000, []), 0, ...record(15, 0xf002, ground)],
    }),
  );
  // `toEqual` compares the whole object, so an empty `fills` is put in for a ground that has none.
  // Without a ground the value stays undefined.
  expect(found && { fills: [], ...found }).toEqual(expected);
});
