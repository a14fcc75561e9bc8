import type { DocModel } from "@orvane/core/models/word-document";
import { expect, test, vi } from "vitest";
import { countSteps } from "../../../../../scripts/count-steps.ts";
import {
  type DocumentParts,
  documentFile,
  open,
  readAll,
  readDocument,
} from "../document.fixture.ts";
import { instructionWords } from "../text/fields.ts";

const text = (content: string, properties = "") =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t>${content}</w:t></w:r></w:p>`;
const chunk = '<w:altChunk r:id="c"/>';

function holding(name: string, content: string | Uint8Array): DocumentParts {
  return { links: [`c aFChunk ${name}`], files: { [`word/${name}`]: content } };
}

function linesOf({ body }: DocModel): readonly string[] {
  return body.map((block) => {
    if (block.type !== "paragraph") return block.type;
    const label = block.numbering?.text ?? "";
    return label + block.runs.map((run) => (run.type === "text" ? run.text : run.type)).join("");
  });
}

test("a merged document stands in its place, with its own styles, lists and notes", () => {
  const styles = (size: number) =>
    `<w:style w:type="paragraph" w:styleId="S"><w:name w:val="S"/><w:rPr><w:sz w:val="${size}"/></w:rPr></w:style>`;
  const list = (label: string) =>
    `<w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:lvlText w:val="${label}"/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`;
  const numbered = '<w:pStyle w:val="S"/><w:numPr><w:numId w:val="1"/></w:numPr>';
  const mention = `<w:p><w:r><w:footnoteReference w:id="2"/></w:r></w:p>`;
  const note = (content: string) => `<w:footnote w:id="2">${text(content)}</w:footnote>`;
  const sectionEnd = "<w:p><w:pPr><w:sectPr/></w:pPr></w:p>";
  const inner = documentFile(
    `${text("inner", numbered)}${sectionEnd}${mention}${sectionEnd}<w:sectPr><w:type w:val="continuous"/></w:sectPr>`,
    { styles: styles(60), numbering: list("%1) "), footnotes: note("inner note") },
  );
  const document = readDocument(
    `${text("one", numbered)}${mention}${chunk}${text("two", numbered)}<w:sectPr/>`,
    {
      ...holding("inner.docx", inner),
      styles: styles(20),
      numbering: list("%1. "),
      footnotes: note("outer note"),
    },
  );
  expect(linesOf(document)).toEqual([
    "1. one",
    "1",
    "1) inner",
    "",
    "pageBreak",
    "2",
    "",
    "2. two",
  ]);
  const runs = document.body.flatMap((block) => (block.type === "paragraph" ? block.runs : []));
  const sizes = runs.flatMap((run) =>
    run.type === "text" && run.text.length > 1 ? run.fontSize : [],
  );
  expect(sizes).toEqual([10, 30, 10]);
  const mentioned = runs.flatMap((run) => (run.type === "text" ? (run.noteRef?.id ?? []) : []));
  const notes = document.footnotes ?? [];
  expect(mentioned).toEqual(notes.map(({ id }) => id));
  expect(new Set(mentioned).size).toBe(2);
});

test("the beginning of a document is shown before what is merged behind it", () => {
  const source = open(documentFile(chunk, holding("a.txt", "line\n".repeat(100))));
  expect([...source.readPieces()][0]).toMatchObject({ isFollowed: true });
});

test("pictures of merged documents are found by the names that they go by", () => {
  const inner = documentFile(text("inner"), { files: { "word/media/a.png": "picture" } });
  const middle = documentFile(chunk, holding("inner.docx", inner));
  const source = open(documentFile(chunk, holding("middle.docx", middle)));
  const name = "word/middle.docx!/word/inner.docx!/word/media/a.png";
  expect(new TextDecoder().decode(source.file.read(name))).toBe("picture");
});

const mail = [
  "MIME-Version: 1.0",
  'Content-Type: multipart/related; boundary="next"',
  "",
  "--next",
  'Content-Type: text/html; charset="utf-8"',
  "Content-Transfer-Encoding: quoted-printable",
  "",
  "<html><p>Gr=C3=BC=\r\n=C3=9Fe</p></html>",
  "--next--",
].join("\r\n");

const nestedMail = [
  'MIME-Version: 1.0\r\nContent-Type: multipart/related; boundary="outer"\r\n',
  '--outer\r\nContent-Type: multipart/alternative; boundary="inner"\r\n',
  `--inner\r\nContent-Type: text/html\r\nContent-Transfer-Encoding: base64\r\n\r\n${btoa("<p>Hello")}`,
  "--inner--\r\n--outer--",
].join("\r\n");

test.each([
  [
    "a.html",
    "<html><head><title>no</title><style>p{}</style></head><body><!-- <p>no</p> --><H1>A &amp;\n <b>B</b></H1><p>1 < 2&#8217;s<br>&uuml;</p><table><tr><td>x</td><td>y</td></tr></table>",
    ["A & B", "1 < 2\u2019sbreak\u00fc", "table"],
  ],
  ["a.mht", mail, ["Gr\u00fc\u00dfe"]],
  ["nested.mht", nestedMail, ["Hello"]],
  ["part.html", "<ul><li>one<li>two</ul>", ["\u2022\tone", "\u2022\ttwo"]],
  ["list.html", "<ol type=A start=2><li>one<li value=5>two</ol>", ["B.\tone", "E.\ttwo"]],
  [
    "styled.html",
    `<ol style="list-style-type: lower-alpha"><li>a<ul><li>b<li style="list-style: square inside">c</ul></ol>
     <ul style="list-style: none"><li><input type="checkbox" checked disabled>d<li><input type=checkbox>e</ul>`,
    ["a.\ta", "\u25e6\tb", "\u25aa\tc", "\u2612d", "\u2610e"],
  ],
  ["prefixed.html", '<xml:namespace prefix="o" /><p>a<o:p></o:p><p:x>b</p:x>', ["ab"]],
  ["quoted.html", '<p title="a > b">x</p><pre>\na\n  b</pre>', ["x", "abreak  b"]],
  [
    "hidden.html",
    '<ul><li style="display:none">a<hr><br><li>b</ul><table style="display:none"><tr><td>c</table>',
    ["\u2022\tb"],
  ],
  ["tables.html", "<table><tr><td>a</table><table><tr><td>b</table>", ["table", "", "table"]],
  ["signs.html", "<p>&alpha;&Omega;&le;&copy &none;", ["\u03b1\u03a9\u2264\u00a9 &none;"]],
  [
    "long.html",
    `<html>${"<hr>".repeat(600_000)}`,
    ["[A part of this document can\u2019t be shown]"],
  ],
  [
    "letter.rtf",
    String.raw`{\rtf1{\fonttbl{\f0 Arial;}{\f3\fcharset2 Symbol;}{\f4\fcharset204 Arial;}}
{\listtext\f3 \'b7\tab}\f4 \'c4\'e0\par{\listtext\u-3913\'b7\tab}\f0 b{\*\footnote c}\par
\trowd\cellx900\cellx1800 d\cell e\cell\row{\shp{\*\shpinst{\sp{\sn a}{\sv 1}}{\shptxt f\par}}{\shprslt f}}}`,
    ["\u2022\t\u0414\u0430", "\u2022\tb [c]", "d\te", "f"],
  ],
  [
    "picture.rtf",
    "{\\rtf1 a{\\*\\shppict{\\pict 00}}{\\nonshppict{\\pict 00}}b\\par}",
    ["ab", "[A part of this document can\u2019t be shown]"],
  ],
  ["hidden.rtf", "{\\rtf1 a{\\v b}{\\deleted c}\\v d\\v0 e}", ["ae"]],
  ["compared.txt", "a <b and c> d", ["a <b and c> d"]],
  ["a.txt", "first\r\n\r\nsecond\r\n", ["first", "", "second"]],
  [
    "a.rtf",
    "{\\rtf1\\ansi\\ansicpg1252{\\fonttbl{\\f0 Arial;}}{\\*\\generator x;}\\bin One \\b two\\b0\\par\r\nGr\\'fc\\u223?e \\{\\}\\par}",
    ["One two", "Gr\u00fc\u00dfe {}"],
  ],
  [
    "b.rtf",
    "{\\rtf1 a\\par{\\fonttbl{\\f0 A;} b\\par}",
    ["a", "[A part of this document can\u2019t be shown]"],
  ],
  ["c.rtf", "{\\rtf1 a\\par{\\info b", ["a", "[A part of this document can\u2019t be shown]"]],
  ["pasted.html", "<p>a\u0001b</p>", ["ab"]],
  ["page.bin", "<p>a\u0000b</p>", ["[A part of this document can\u2019t be shown]"]],
  ["a.bin", "\u0001\u0002", ["[A part of this document can\u2019t be shown]"]],
  ["a.docx", "PK\u0003\u0004 broken", ["[A part of this document can\u2019t be shown]"]],
])("the words of %s are shown paragraph by paragraph", (name, content, lines) => {
  const document = readDocument(
    `${text("before")}${chunk}${text("behind")}`,
    holding(name, content),
  );
  expect(linesOf(document)).toEqual(["before", ...lines, "behind"]);
});

const picture = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, ...Array.from({ length: 40 }, (_, at) => at));
const base64 = btoa(String.fromCharCode(...picture));

test.each([
  [
    "a.html",
    `<h2>Title</h2><p>a<b>b</b> <img width=96 height=48 src="data:image/png;base64,${base64.slice(0, 20)}\r\n${base64.slice(20)}"></p>
     <table border=1><tr><td rowspan=2>c<td>d<tr><td>e</table>`,
  ],
  [
    "a.mht",
    `MIME-Version: 1.0\nContent-Type: multipart/related; boundary="next"\n
--next\nContent-Type: text/html\n
<h2>Title</h2>a<b>b</b> <img width=96 height=48 src="cid:x"><table><tr><td rowspan=2>c<td>d<tr><td>e</table>
--next\nContent-Type: image/png\nContent-ID: <x>\nContent-Transfer-Encoding: base64\n\n${base64}\n--next--`,
  ],
])("headings, letters, pictures and tables of %s look as they did there", (name, content) => {
  const file = documentFile(chunk, holding(name, content));
  const [heading, line, table] = readAll(file).body;
  expect(heading).toMatchObject({ outlineLevel: 1 });
  const runs = line?.type === "paragraph" ? line.runs : [];
  expect(runs[1]).toMatchObject({ text: "b", bold: true });
  const shown = runs.find((run) => run.type === "image");
  expect(shown).toMatchObject({ widthPt: 72, heightPt: 36 });
  expect(open(file).file.read(shown?.imagePath ?? "")).toEqual(picture);
  const cells = table?.type === "table" ? table.rows.map((row) => row.cells) : [];
  expect(cells.map((row) => row.map(({ vMerge }) => vMerge))).toEqual([
    [true, undefined],
    [false, undefined],
  ]);
});

test("photos of turned cameras stand upright in merged web pages", () => {
  const exif = "Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0";
  const frame = "\xff\xc0\0\x11\x08\0\x20\0\x40\x03";
  const photo = `\xff\xd8\xff\xe1\0${String.fromCharCode(exif.length + 2)}${exif}${frame}${"\0".repeat(20)}`;
  const source = `src="data:image/jpeg;base64,${btoa(photo)}"`;
  const page = `<p><img ${source}><img width=32 height=64 ${source}>`;
  const { body } = readDocument(chunk, holding("a.html", page));
  const shown = { type: "image", widthPt: 48, heightPt: 24, rotation: 90 };
  expect(body).toMatchObject([{ runs: [shown, shown] }]);
});

test("a web page may state lines and widths for the cells of a table", () => {
  const page = '<table><tr><td width="96" style="border: 1px solid #000000">a</table>';
  const { body } = readDocument(chunk, holding("a.html", page));
  expect(body).toMatchObject([
    { rows: [{ cells: [{ borders: { top: { style: "single" } }, widthPt: 72 }] }] },
  ]);
});

test("cells of a web page are as wide as their columns, and have the room of their table", () => {
  const page = `<table cellpadding=4><colgroup><col span=2 width=96><col style="width:50%">
    <tr><td>a<td width=48>b<td>c<tr><td colspan=2>d<td>e</table>`;
  const { body } = readDocument(chunk, holding("a.html", page));
  const [first, second] = body[0]?.type === "table" ? body[0].rows : [];
  expect(first?.cells).toMatchObject([{ widthPt: 72 }, { widthPt: 36 }, { widthPct: 0.5 }]);
  expect(second?.cells[0]).not.toHaveProperty("widthPt", 72);
  expect(body[0]).toMatchObject({ cellMarginTop: 3, cellMarginLeft: 3 });
});

test.each([
  ['<small style="color:red">', 10],
  ['<span style="font-size:x-large">', 18],
  ['<sup style="font-size:75%">', 12],
  ['<span style="vertical-align:super;font-size:0.6em">', 12],
  ['<sup><a style="font-size:57%"><sup>', 12],
])("letters in %s are as large as there", (mark, size) => {
  const page = `<div style="font-size:12pt">${mark}a`;
  const { body } = readDocument(chunk, holding("a.html", page));
  expect(body).toMatchObject([{ runs: [{ text: "a", fontSize: size }] }]);
});

test("the letters of a web page follow its style sheets", () => {
  const sheet = `<style><!-- @import "a.css"; @font-face { font-family: x }
    /* p { color: red } */ p.Note, li { color: #00FF00; margin: 0 0 6pt 36pt }
    @media (max-width: 400px) { p { font-size: 30pt } b { color: red } }
    @media print { #one { font-size: 150% } }
    body { font-size: 10pt; background: #eeeeee } div > p b { color: blue !important }
    b { color: gray; font-weight: normal } p:hover { font-size: 99pt } --></style>`;
  const page = `<html>${sheet}<body><p class="big note">a<b>b</b><div style="font-size:20pt"><p id=One>c<b>d`;
  const { body } = readDocument(chunk, holding("a.html", page));
  expect(body).toMatchObject([
    {
      indentLeft: 36,
      spaceAfter: 6,
      runs: [
        { text: "a", color: "00FF00", fontSize: 10 },
        { text: "b", color: "808080" },
      ],
    },
    {
      runs: [
        { text: "c", fontSize: 30 },
        { text: "d", color: "0000FF" },
      ],
    },
  ]);
  const run = body[0]?.type === "paragraph" ? body[0].runs[0] : undefined;
  expect(run).not.toHaveProperty("background");
});

test("a web page ends its pages, draws its lines and places its numbers as it says", () => {
  const page = `<style>td { text-align: general; border-style: solid; border-width: 2px }</style>
    <p style="font: bold 20px Arial">a<div style="page-break-after: always"><b></b></div><xml>x</xml>
    <p>b<table><tr><td align=right style="border-color: red">c</table>`;
  const { body } = readDocument(chunk, holding("a.html", page));
  const top = { style: "single", width: 1.5, color: "FF0000" };
  const cell = { borders: { top }, content: [{ alignment: "right" }] };
  expect(body).toMatchObject([
    { runs: [{ text: "a", bold: true, fontSize: 15 }] },
    { pageBreakBefore: true, runs: [{ text: "b" }] },
    { rows: [{ cells: [cell] }] },
  ]);
});

test.each([
  ["border-style: none none solid; border-width: medium medium 1pt", ["bottom"]],
  ["border: 1px solid red; border-style: solid none", ["top", "bottom"]],
  ["border-style: solid; border-width: 0 0 1px 2px", ["bottom", "left"]],
])("a cell of a web page with %s has lines there alone", (style, sides) => {
  const page = `<table><tr><td style="${style}">a</table>`;
  const [table] = readDocument(chunk, holding("a.html", page)).body;
  const borders = (table?.type === "table" && table.rows[0]?.cells[0]?.borders) || {};
  const drawn = Object.entries(borders).filter(([, line]) => line?.style === "single");
  expect(drawn.map(([side]) => side).sort()).toEqual(sides.sort());
});

test("tables of a page that runs from right to left begin on the right", () => {
  const page = `<html dir="rtl"><p>a<table><tr><td>b</table><table dir="ltr"><tr><td>c</table>`;
  const { body } = readDocument(chunk, holding("a.html", page));
  const tables = body.filter((block) => block.type === "table");
  const cell = (bidi: boolean) => ({ content: [{ runs: [{}], ...(bidi && { bidi }) }] });
  expect(tables).toMatchObject([
    { bidiVisual: true, rows: [{ cells: [cell(true)] }] },
    { rows: [{ cells: [cell(false)] }] },
  ]);
  expect(tables[1]).not.toHaveProperty("bidiVisual", true);
});

test("capitals of a web page stay, and so does the room beside its lines", () => {
  const page = `<style>h6 { text-transform: uppercase }</style><h6>a<i style="text-transform: none">b</i></h6>
    <div style="border-left: 4px solid #08c; padding-left: 8px">b <i style="font-variant: small-caps">c`;
  const { body } = readDocument(chunk, holding("a.html", page));
  expect(body).toMatchObject([
    { runs: [{ text: "a", allCaps: true }, { text: "b" }] },
    { borders: { left: { space: 6, width: 3 } }, runs: [{}, { text: "c", smallCaps: true }] },
  ]);
  expect(body[0]).not.toHaveProperty("runs.1.allCaps");
});

test("letters that each end their page stand on pages of their own", () => {
  const letter = '<p>a</p><div style="page-break-after: always"></div>';
  const { body } = readDocument(chunk.repeat(2) + text("b"), holding("a.html", letter));
  const kinds = body.map(({ type }) => type);
  expect(kinds).toEqual(["paragraph", "pageBreak", "paragraph", "pageBreak", "paragraph"]);
  const { body: lettersOnly } = readDocument(chunk.repeat(2), holding("a.html", letter));
  expect(lettersOnly.map(({ type }) => type)).toEqual(kinds.slice(0, 3));
});

test("the head of a web page's table stands on each of its pages", () => {
  const page = `<table><thead style="background: red"><tr><th>a<tr><th>b<tbody><tr><td>c</table>`;
  const { body } = readDocument(chunk, holding("a.html", page));
  const rows = body[0]?.type === "table" ? body[0].rows : [];
  expect(rows[0]?.cells).toMatchObject([{ background: "FF0000" }]);
  expect(rows.map(({ isHeader = false }) => isHeader)).toEqual([true, true, false]);
});

test("the ground of a row fills its cells, and the last of equal rules counts", () => {
  const sheet = "<style>.a { background: red } .b { background: #0000FF url(a.png) 0 0 }</style>";
  const page = `<html>${sheet}<table><tr class="b a"><th>c<td bgcolor=lime>d</table>`;
  const { body } = readDocument(chunk, holding("a.html", page));
  const head = { background: "0000FF", content: [{ alignment: "center" }] };
  expect(body).toMatchObject([{ rows: [{ cells: [head, { background: "00FF00" }] }] }]);
});

test("paragraphs of a web page stand apart, and its tables are as wide as they say", () => {
  const page = `<style>p { line-height: 150%; font-family: -apple-system, "Segoe UI" }
    td { border: 1px solid #CCC; border-left: none; padding: 4px 8px }</style><p>a<div>b</div>
    <table width="100%"><tr><td style="width:30%">c</table><p>d<table width="900"><tr><td>e</table>`;
  const { body } = readDocument(chunk, holding("a.html", page));
  const lineSpacing = { rule: "auto", value: 1.5 };
  const borders = { top: { style: "single", color: "CCCCCC", width: 0.75 } };
  expect(body).toMatchObject([
    {
      beforeAutospacing: true,
      afterAutospacing: true,
      lineSpacing,
      runs: [{ fontFamily: "segoe ui" }],
    },
    { runs: [{ text: "b" }] },
    { widthPct: 1, rows: [{ cells: [{ widthPct: 0.3, marginTop: 3, marginLeft: 6, borders }] }] },
    { runs: [{ text: "d" }] },
    // The page has no room for more.
    { widthPct: 1 },
  ]);
  expect(body[1]).not.toHaveProperty("beforeAutospacing", true);
});

test.each([
  ["<center><table>", "center"],
  ['<table align="right">', "right"],
  ['<table style="margin: 0 auto">', "center"],
  ['<table style="text-align: center">', undefined],
  ['<div dir="rtl"><table align="right">', undefined],
  ['<table dir="rtl" align="left">', "right"],
])("a table of a web page stands where %s says", (opening, jc) => {
  const { body } = readDocument(chunk, holding("a.html", `<p>a${opening}<tr><td>b</table>`));
  expect(body.map((block) => block.type === "table" && block.jc)).toEqual([false, jc]);
});

test("pages of many marks and many rules cost no more than their length", async () => {
  const stepsFor = (count: number) => {
    const rules = Array.from({ length: count }, (_, at) => `b i p { color: #${100_000 + at} }`);
    const page = `<html><style>${rules.join("")}/*</style>${"<p>a".repeat(count)}`;
    const parts = holding("a.html", page);
    return countSteps(() => expect(readDocument(chunk, parts).body).toHaveLength(count));
  };
  const once = await stepsFor(500);
  expect((await stepsFor(2000)) / once).toBeLessThan(5);
});

test("rows and cells of a web page are as high, and their text as low, as there", () => {
  const page = "<table><tr height=40><td style='vertical-align:bottom'>a<td>b";
  const { body } = readDocument(chunk, holding("a.html", page));
  const cells = [{ vAlign: "bottom" }, { vAlign: "center" }];
  expect(body).toMatchObject([{ rows: [{ height: 30, heightRule: "atLeast", cells }] }]);
});

test("photos whose page doesn't state their size have their own", () => {
  const thumbnail = new Uint8Array(65_000);
  const segments = [0xff, 0xd8, 0xff, 0xe2, thumbnail.length >> 8, thumbnail.length & 0xff];
  const frame = [0xff, 0xc0, 0, 11, 8, 0, 20, 0, 40, 1, 1, 0x11, 0];
  const bytes = Uint8Array.of(...segments, ...thumbnail.slice(2), ...frame);
  const photo = Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
  const page = `<html><img alt=x src="data:image/jpeg;base64,${btoa(photo)}">`;
  const { body } = readDocument(chunk, holding("a.html", page));
  expect(body).toMatchObject([{ runs: [{ type: "image", widthPt: 30, heightPt: 15 }] }]);
});

test("the gap behind a bullet isn't in the font of the bullet", () => {
  const gap = `<span style='font:7.0pt "Times New Roman"'>&nbsp;</span>`;
  const page = `<p><span style="font-family:Symbol">\u00b7${gap}</span>a</p>`;
  const { body } = readDocument(chunk, holding("a.html", page));
  const look = { fontFamily: "times new roman", fontSize: 7 };
  expect(body).toMatchObject([{ runs: [{ fontFamily: "symbol" }, look, { text: "a" }] }]);
});

test("pictures are found beside the page that names them", () => {
  const page = `MIME-Version: 1.0\nContent-Type: multipart/related; boundary="next"\n
--next\nContent-Type: text/html\nContent-Location: file:///C:/a/b.htm\n
<img width=9 height=9 src="b_files/1.png">
--next\nContent-Type: image/png\nContent-Location: file:///C:/a/b_files/1.png\nContent-Transfer-Encoding: base64\n\n${base64}\n--next--`;
  const file = documentFile(chunk, holding("a.mht", page));
  const [line] = readAll(file).body;
  const [shown] = line?.type === "paragraph" ? line.runs : [];
  expect(shown?.type === "image" && open(file).file.read(shown.imagePath)).toEqual(picture);
});

test("pages of many pictures that aren't there cost no more than their length", async () => {
  const stepsFor = (count: number) => {
    const images = '<img alt="x" src="data:image/png;base64,\u00e9">'.repeat(count);
    const parts = holding("a.html", `<html>${images}`);
    return countSteps(() =>
      expect(linesOf(readDocument(chunk, parts))).toEqual(["x".repeat(count)]),
    );
  };
  const once = await stepsFor(500);
  expect((await stepsFor(2000)) / once).toBeLessThan(5);
});

test("signs of two numbers, and letters that join, are one text", () => {
  const rich = "{\\rtf1 \\u-10179?\\u-8704?\\u1587?\\u1604?\\par}";
  const { body } = readDocument(chunk, holding("a.rtf", rich));
  expect(body).toMatchObject([{ runs: [{ text: "\u{1f600}\u0633\u0644" }] }]);
});

test("the sides that a web page names are those of the page", () => {
  const page = '<p dir=rtl align=right>a</p><p style="text-align:right">b';
  const { body } = readDocument(chunk, holding("a.html", page));
  expect(body).toMatchObject([
    { bidi: true, alignment: "left", runs: [{ rtl: true }] },
    { alignment: "right" },
  ]);
});

test("only the line with its label begins before the others of an item", () => {
  const { body } = readDocument(chunk, holding("a.html", "<ul><li><p>a</p><p>b</p></ul>"));
  expect(body).toMatchObject([{ indentFirst: -18 }, { indentLeft: 36 }]);
  expect(body[1]).not.toHaveProperty("indentFirst");
});

test("cells of tables show what is merged into them", () => {
  const table = `<w:tbl><w:tr><w:tc>${chunk}<w:p/></w:tc></w:tr></w:tbl>`;
  const [block] = readDocument(table, holding("inner.docx", documentFile(text("inner")))).body;
  const [content] = block?.type === "table" ? block.rows.flatMap(({ cells }) => cells) : [];
  expect(content?.content[0]).toMatchObject({ runs: [{ text: "inner" }] });
});

test("bookmarks of the same name stay apart, and so do the references to them", () => {
  const place = (content: string) =>
    `<w:p><w:bookmarkStart w:id="1" w:name="a"/>${content}<w:fldSimple w:instr="PAGEREF a \\h"><w:r><w:t>1</w:t></w:r></w:fldSimple></w:p>`;
  const { body } = readDocument(place("") + chunk, holding("inner.docx", documentFile(place(""))));
  const [outer, inner] = body.flatMap((block) => {
    if (block.type !== "paragraph") return [];
    const [field] = block.runs;
    const named = field?.type === "field" ? instructionWords(field.instruction)[1] : undefined;
    return [[...(block.bookmarkStarts ?? []), named]];
  });
  expect(outer).toEqual(["a", "a"]);
  expect(inner?.[0]).not.toBe("a");
  expect(inner?.[1]).toBe(inner?.[0]);
});

test("text boxes that are linked in one document have nothing to do with those in another", () => {
  const box = `<w:p><w:r><w:pict><v:rect id="a" style="width:90pt;height:40pt"><v:textbox style="mso-next-textbox:#b"><w:txbxContent>${text("x")}</w:txbxContent></v:textbox></v:rect></w:pict></w:r></w:p>`;
  const { body } = readDocument(box + chunk, holding("inner.docx", documentFile(box)));
  const runs = body.flatMap((block) => (block.type === "paragraph" ? block.runs : []));
  const names = runs.flatMap((run) => (run.type === "shape" ? (run.linkedText ?? []) : []));
  expect(names.length).toBe(2);
  expect(new Set(names).size).toBe(2);
});

test("documents hold one another only so deep, and only so much is shown", () => {
  let inner = documentFile(text("deepest"));
  for (let depth = 0; depth < 5; depth++)
    inner = documentFile(text(`level`) + chunk, holding("inner.docx", inner));
  expect(linesOf(open(inner) && readDocument(chunk, holding("inner.docx", inner)))).toEqual([
    ...Array.from({ length: 4 }, () => "level"),
    "[A part of this document can\u2019t be shown]",
  ]);

  // Each of them shows the next one thirty times.
  let wide = documentFile(text("x"));
  for (let depth = 0; depth < 3; depth++)
    wide = documentFile(chunk.repeat(30), holding("inner.docx", wide));
  expect(readDocument(chunk, holding("inner.docx", wide)).body.length).toBeLessThan(10_000);
});

test("parts aren't read any more once too much was merged", () => {
  const large = "x".repeat(8_000_000);
  const page = holding("a.html", `<html><!--${large}-->`);
  const source = open(documentFile(chunk.repeat(100), page));
  const read = vi.spyOn(source.file, "read");
  expect([...source.readPieces()].length).toBeGreaterThan(0);
  expect(read.mock.calls.length).toBeLessThan(25);

  const inner = documentFile(text(large), {
    footnotes: `<w:footnote w:id="2">${text("note")}</w:footnote>`,
  });
  const names = Array.from({ length: 30 }, (_, index) => `a${index}.docx`);
  const { footnotes = [] } = readDocument("", {
    links: names.map((name) => `${name} aFChunk ${name}`),
    files: Object.fromEntries(names.map((name) => [`word/${name}`, inner])),
  });
  expect(footnotes.length).toBeGreaterThan(0);
  expect(footnotes.length).toBeLessThan(20);
});
