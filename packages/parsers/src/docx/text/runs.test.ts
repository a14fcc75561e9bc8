/*
 * Feeds small pieces of WordprocessingML through the DOCX reader and compares the runs, or the
 * Markdown, that come out. Builders put together the XML of runs, field marks and instructions; a
 * paragraph and a document are wrapped around it, and the runs come back in reading order.
 * Expectations made with toMatchObject are partial, so a property that must be absent needs a
 * check of its own. The cases go from fields, revisions and ruby text to equations, and then to
 * Markdown, where numbering, notes and tables meet.
 */
import type { Run } from "@orvane/core/models/word-text";
import { expect, test } from "vitest";
import {
  type DocumentParts,
  documentFile,
  open,
  paragraph,
  paragraphsOf,
  paragraphText,
  readDocument,
  run,
  style,
} from "../document.fixture.ts";
import { writeMarkdown } from "../markdown.ts";

/**
 * The runs of all paragraphs are put in one list, so a case can't tell where a paragraph ends.
 * Tests that need to know call paragraphsOf themselves.
 */
function runsOf(content: string, parts?: DocumentParts): readonly Run[] {
  return paragraphsOf(readDocument(paragraph(content), parts)).flatMap(({ runs }) => runs);
}

/**
 * What is given as rest stands inside w:fldChar, which is where the reader looks for the w:ffData
 * of a form field.
 */
const mark = (type: string, rest = "") =>
  `<w:r><w:fldChar w:fldCharType="${type}">${rest}</w:fldChar></w:r>`;
/**
 * The code is plain text and the result is XML, usually made with run. The blanks around the code
 * must not show up in the instruction that comes out.
 */
const field = (code: string, result: string) =>
  `${mark("begin")}<w:r><w:instrText> ${code} </w:instrText></w:r>${mark("separate")}${result}${mark("end")}`;

// Where a field stands in the instruction of another, its result becomes part of that instruction:
// "=" from QUOTE and "55" from PAGE make "=55". Among the counted numbers, AUTONUM and LISTNUM
// count apart, and "\l 3 \s 4" starts the third level at four, which is iv.
test.each<[name: string, content: string, expected: readonly object[]]>([
  [
    "a field of one look as one run",
    field("PAGE \\* MERGEFORMAT", run("1") + run("2")),
    [{ type: "field", fieldType: "page", instruction: "PAGE \\* MERGEFORMAT", fallbackText: "12" }],
  ],
  [
    "a simple field",
    `<w:fldSimple w:instr="NUMPAGES">${run("9")}</w:fldSimple>`,
    [{ type: "field", fieldType: "numPages", fallbackText: "9" }],
  ],
  [
    "fields in an instruction not at all",
    mark("begin") +
      field("QUOTE", run("=")) +
      `<w:fldSimple w:instr="PAGE">${run("55")}</w:fldSimple>` +
      mark("separate") +
      run("a") +
      mark("end"),
    [{ type: "field", fieldType: "=55", fallbackText: "a" }],
  ],
  [
    "parts of the current date",
    "<w:r><w:dayLong/><w:monthShort/></w:r>",
    [
      { type: "field", fieldType: "date", instruction: 'DATE \\@ "dddd"' },
      { type: "field", fieldType: "date", instruction: 'DATE \\@ "MM"' },
    ],
  ],
  [
    "a locked date as it was written",
    field("DATE", run("1 May")).replace('"begin"', '"begin" w:fldLock="1"') +
      `<w:fldSimple w:instr="TIME" w:fldLock="true">${run("9:00")}</w:fldSimple>`,
    [
      { type: "text", text: "1 May" },
      { type: "text", text: "9:00" },
    ],
  ],
  [
    "a page number without a stored result",
    `${mark("begin")}<w:r><w:instrText>PAGE</w:instrText></w:r>${mark("end")}`,
    [{ type: "field", fieldType: "page", fallbackText: "" }],
  ],
  [
    "a result of several looks as its own text",
    field("REF there \\h", run("a") + run("b", "<w:b/>")),
    [
      { type: "text", text: "a", hyperlinkAnchor: "there" },
      { type: "text", text: "b", bold: true },
    ],
  ],
  [
    "a link that a field makes",
    field('HYPERLINK "https://example.org/a b" \\l "top"', run("go")),
    [{ text: "go", hyperlink: "https://example.org/a b#top" }],
  ],
  [
    "the inner one of nested fields",
    field('HYPERLINK \\l "one"', run("One\t") + field("PAGEREF one", run("4"))),
    [{ text: "One\t" }, { type: "field", fieldType: "pageRef", fallbackText: "4" }],
  ],
  [
    "nothing of a field inside an instruction",
    `${mark("begin")}<w:r><w:instrText>IF </w:instrText></w:r>${field("PAGE", run("1"))}${mark("separate")}${run("yes")}${mark("end")}`,
    [{ type: "field", fieldType: "if", instruction: "IF 1", fallbackText: "yes" }],
  ],
  [
    "nothing of what a field only names",
    field('SET who "Ann"', run("Ann")) + run("b"),
    [{ text: "b" }],
  ],
  [
    "numbers that the engine counts by itself",
    ["AUTONUM", "AUTONUM", "LISTNUM", "LISTNUM", "LISTNUM \\l 2", "LISTNUM \\l 3 \\s 4"]
      .map((code) => `${mark("begin")}<w:r><w:instrText>${code}</w:instrText></w:r>${mark("end")}`)
      .join(""),
    [
      { text: "1." },
      { text: "2." },
      { text: "1)" },
      { text: "2)" },
      { text: "a)" },
      { text: "iv)" },
    ],
  ],
  [
    "a box that is ticked",
    `${mark("begin", "<w:ffData><w:checkBox><w:checked/></w:checkBox></w:ffData>")}<w:r><w:instrText>FORMCHECKBOX</w:instrText></w:r>${mark("end")}`,
    [{ type: "text", text: "☒" }],
  ],
  [
    "the blanks of a form without the ordinary spaces around them",
    "<w:r><w:t> no.\u00a0\n</w:t><w:t>\u2002\u2002</w:t><w:t>\u3000at </w:t><w:t> </w:t></w:r>",
    [{ type: "text", text: "no.\u00a0\u2002\u2002\u3000at" }],
  ],
])("delivers %s", (_name, content, expected) => {
  const runs = runsOf(content);
  // Compares just the properties that a case names; the runs may have more of them.
  expect(runs).toMatchObject(expected);
  // Says outright that no run is left over, such as an empty one from a field mark.
  expect(runs).toHaveLength(expected.length);
});

/**
 * Each piece has its own w:rPr, so that one instruction can be put together from parts of
 * different looks.
 */
const instruction = (text: string, look = "") =>
  `<w:r><w:rPr>${look}</w:rPr><w:instrText xml:space="preserve">${text}</w:instrText></w:r>`;
/**
 * Nothing stands between the separate mark and the end mark, so the field has no result and the
 * reader has to make something of the instruction.
 */
const unstored = (...parts: readonly string[]) =>
  `${mark("begin")}${parts.join("")}${mark("separate")}${mark("end")}`;
/**
 * A piece of an equation as the reader delivers it for plain letters, with the style "p".
 */
const upright = (text: string) => ({ kind: "run", text, style: "p" });

test.each([
  [
    "guide text over its word",
    unstored(
      instruction('EQ \\* jc2 \\* "Font:MS Mincho" \\* hps10 \\o\\ad(\\s\\up 9('),
      ...[instruction("かん", '<w:sz w:val="10"/>'), instruction("),漢字)", "<w:b/>")],
    ),
    [
      {
        text: "漢字",
        bold: true,
        ruby: { text: "かん", fontSizePt: 5, hpsRaisePt: 9, align: "distributeSpace" },
      },
    ],
  ],
  [
    "a page number whose last one was replaced",
    `${mark("begin")}${instruction("PAGE")}${mark("separate")}<w:del><w:r><w:delText>10</w:delText></w:r></w:del><w:ins>${run("9")}</w:ins>${mark("end")}`,
    [{ fieldType: "page", fallbackText: "9", revision: { kind: "insertion" } }],
  ],
  [
    "a number in a circle, and a word that has no such sign",
    unstored(instruction("eq \\o\\ac(○,12)")) + unstored(instruction("eq \\o\\ac(○,no)")),
    [{ fallbackText: "⑫" }, { fallbackText: "no" }],
  ],
  [
    "a letter in a square, and one in a triangle",
    unstored(instruction("eq \\o\\ac(□,字)")) + unstored(instruction("eq \\o\\ac(△,字)")),
    [{ fallbackText: "字", border: { style: "single" } }, { fallbackText: "字" }],
  ],
  [
    "a letter under a line, and two that have no such sign",
    unstored(instruction("EQ \\o(x,¯)")) + unstored(instruction("EQ \\o(a,b)")),
    [{ fallbackText: "x\u0305" }, { fallbackText: "ab" }],
  ],
  [
    "raised and lowered letters",
    unstored(instruction("EQ H\\s\\do 3(2)O")),
    [{ text: "H" }, { text: "2", position: -3 }, { text: "O" }],
  ],
  [
    "a fraction with decimals, in braces",
    unstored(instruction("EQ \\b\\lc\\{(\\f(1,5;\\r(3;x)))")),
    [
      {
        type: "math",
        nodes: [
          {
            kind: "delimiter",
            begChar: "{",
            endChar: "",
            items: [
              [
                {
                  kind: "fraction",
                  num: [upright("1,5")],
                  den: [{ kind: "radical", index: [upright("3")], radicand: [upright("x")] }],
                },
              ],
            ],
          },
        ],
      },
    ],
  ],
  [
    "brackets in a fraction, and behind it",
    unstored(instruction("EQ \\f(f(x,y),(\\r(2)+1))(z)")),
    [
      {
        type: "math",
        nodes: [
          {
            kind: "fraction",
            num: [upright("f(x,y)")],
            den: [upright("("), { kind: "radical", radicand: [upright("2")] }, upright("+1)")],
          },
          upright("(z)"),
        ],
      },
    ],
  ],
  [
    "the letters of an equation that would take too long to typeset",
    unstored(instruction(`EQ ${"\\f(".repeat(5000)}x`)),
    [{ type: "field", fallbackText: expect.stringMatching(/x$/) }],
  ],
  [
    "the words of a button, in their looks",
    `${mark("begin")}${instruction("MACROBUTTON NoMacro [Click ")}${instruction("here", "<w:b/>")}${instruction("] ")}${mark("end")}`,
    [{ text: "[Click " }, { text: "here", bold: true }, { text: "]" }],
  ],
  [
    "a sign of a symbol font, and one of an ordinary font",
    unstored(instruction('SYMBOL 183 \\f "Symbol" \\s 14')) +
      '<w:fldSimple w:instr="SYMBOL 0xe9 \\f Arial"/>',
    [
      { fallbackText: "\uf0b7", fontFamily: "Symbol", fontSize: 14 },
      { text: "é", fontFamily: "Arial" },
    ],
  ],
])("shows what stands only in a field's instruction: %s", (_name, content, expected) => {
  const runs = runsOf(content);
  expect(runs).toMatchObject(expected);
  // Two unstored fields in a row must give two runs and not melt into one.
  expect(runs).toHaveLength(expected.length);
});

test("entries of a table of contents don't look like links", () => {
  // The id is Link and the name is Hyperlink, so the test fails if the reader goes by the id.
  const look = '<w:name w:val="Hyperlink"/><w:rPr><w:u w:val="single"/></w:rPr>';
  const styles = style("Link", look, "character");
  const entry = run("One", '<w:rStyle w:val="Link"/><w:i/>');
  // The same entry stands once outside and once inside a TOC field, so the field alone makes the
  // difference.
  const body =
    paragraph(entry) +
    paragraph(`${mark("begin")}${instruction("TOC \\h")}${mark("separate")}${entry}${mark("end")}`);
  const looks = paragraphsOf(readDocument(body, { styles })).map(({ runs }) => runs[0]);
  // Italics are set at the run itself and stay in both. The underline comes from the style and
  // goes with it.
  expect(looks).toMatchObject([{ underline: true, italic: true }, { italic: true }]);
  // The partial match above would let an underline pass, so its absence is checked here.
  expect(looks[1]).not.toHaveProperty("underline");
});

// The field begins in one paragraph and ends in the next, so its marks are spread over the two.
test("marks where fields begin and end that stay as they are written", () => {
  const [first, second] = paragraphsOf(
    readDocument(
      paragraph(
        `${mark("begin")}<w:r><w:instrText>TOC \\o</w:instrText></w:r>${mark("separate")}${run("One")}`,
      ) + paragraph(run("Two") + mark("end")),
    ),
  );
  // Cut down to three values, because toEqual below is exact and would stumble over other
  // properties.
  const marks = [first, second].map((one) =>
    one?.__complexFieldBoundaries?.map(({ boundary, runIndex, fieldType }) => [
      boundary,
      runIndex,
      fieldType,
    ]),
  );
  // runIndex counts the runs before the mark. Nothing stands before the first two, so both have 0.
  // "Two" comes before the end mark, which has 1; it would be 0 if the letters were not flushed
  // first.
  expect(marks).toEqual([
    [
      ["begin", 0, "toc"],
      ["separate", 0, "toc"],
    ],
    [["end", 1, "toc"]],
  ]);
});

test("tells apart what stands between letters", () => {
  // The first text is preserved and keeps its blank, the second is not and loses it. The line
  // break between the elements is no text of the run.
  const content = `<w:r><w:t xml:space="preserve">a </w:t><w:tab/><w:t> b</w:t><w:noBreakHyphen/><w:softHyphen/>
    <w:br/><w:sym w:font="Wingdings" w:char="F04A"/><w:ptab w:alignment="right" w:relativeTo="margin" w:leader="dot"/></w:r>`;
  // "a", the blank, the tab, "b" and the hyphen are five letters, so the offset behind the hyphen
  // is 5. The tab and the no-break hyphen part nothing, but the soft hyphen ends the run.
  expect(runsOf(content)).toMatchObject([
    { text: "a \tb-", __noBreakHyphenOffsets: [5] },
    { text: "", __optionalHyphen: true },
    { type: "break", breakType: "line" },
    { text: "\uf04a", fontFamily: "Wingdings" },
    { type: "ptab", alignment: "right", relativeTo: "margin", leader: "dot" },
  ]);
});

test("names who changed what, and leaves out hidden text", () => {
  // The second change has no date, and the hidden run stands outside both changes.
  const content = `<w:ins w:author="Ann" w:date="2024-01-02T03:04:05Z">${run("new")}</w:ins>
    <w:del w:author="Bob"><w:r><w:delText>old</w:delText></w:r></w:del>${run("secret", "<w:vanish/>")}`;
  // Two entries for three runs: the hidden one leaves nothing behind, not even an empty run.
  expect(runsOf(content)).toMatchObject([
    { text: "new", revision: { kind: "insertion", author: "Ann", date: "2024-01-02T03:04:05Z" } },
    { text: "old", revision: { kind: "deletion", author: "Bob" } },
  ]);
});

test("puts guide text over the first run of its base", () => {
  // Both sizes are half points: 10 gives 5 pt for the guide text, and 18 raises it by 9 pt.
  const ruby = `<w:r><w:ruby><w:rubyPr><w:rubyAlign w:val="center"/><w:hps w:val="10"/><w:hpsRaise w:val="18"/></w:rubyPr>
    <w:rt>${run("かん")}</w:rt><w:rubyBase>${run("漢")}${run("字")}</w:rubyBase></w:ruby></w:r>`;
  // The guide text hangs on the first run alone. The second is marked as going on with the same
  // base, so that the text isn't shown twice.
  expect(runsOf(ruby)).toMatchObject([
    { text: "漢", ruby: { text: "かん", fontSizePt: 5, hpsRaisePt: 9, align: "center" } },
    { text: "字", __rubyBaseContinuation: true },
  ]);
});

test("reads equations in the line and on lines of their own", () => {
  const equation = "<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>";
  const display = `<m:oMathPara><m:oMathParaPr><m:jc m:val="left"/></m:oMathParaPr>${equation}</m:oMathPara>`;
  // Two equations in one m:oMathPara, which need a line break between them.
  const two = `<m:oMathPara>${equation}${equation}</m:oMathPara>`;
  // The last three entries come from the pair. No break is expected between the equations before
  // it, though the second of them is a display equation.
  expect(runsOf(equation + display + two)).toMatchObject([
    { type: "math", display: false, nodes: [{ kind: "run", text: "x" }] },
    { type: "math", display: true, jc: "left" },
    { type: "math", display: true },
    { type: "break", breakType: "line" },
    { type: "math", display: true },
  ]);
});

// The third case closes the first equation right behind its break and opens another. The break
// that was written and the one between two equations must then count as one.
test.each([
  ["before letters", "<m:r><m:t>x</m:t></m:r><m:r><w:br/><m:t>y</m:t></m:r>"],
  ["behind letters", "<m:r><m:t>x</m:t><w:br/></m:r><m:r><m:t>y</m:t></m:r>"],
  ["once", "<m:r><m:t>x</m:t></m:r><m:r><w:br/></m:r></m:oMath><m:oMath><m:r><m:t>y</m:t></m:r>"],
])("an equation is broken where its author broke it, %s", (_name, letters) => {
  expect(runsOf(`<m:oMathPara><m:oMath>${letters}</m:oMath></m:oMathPara>`)).toMatchObject([
    { nodes: [{ text: "x" }] },
    { type: "break", breakType: "line" },
    { nodes: [{ text: "y" }] },
  ]);
});

test("a long equation may go on in the next line before its signs, and is one in Markdown", () => {
  // The count makes both the bracket and the row of cosines longer. With 1 it is
  // y(a+b+c+d+e+f)=-a-(x+z)+cos x.
  const sum = (count: number) =>
    `<m:oMath><m:r><m:t>y(a+b+c+d+e+f)=-a-(${"x+".repeat(count)}z)${"+cos x".repeat(count)}</m:t></m:r></m:oMath>`;
  // The pieces of an equation are joined with a bar, so a bar at the start stands for an empty
  // piece before the sign.
  const partsOf = (count: number) =>
    runsOf(sum(count)).map((run) =>
      run.type === "math"
        ? run.nodes.map((node) => node.kind === "run" && node.text).join("|")
        : "",
    );
  // The short one may break before its equals sign, but not at the signs inside brackets, nor
  // before -a, which follows the equals sign directly.
  expect(partsOf(1)).toEqual(["y(a+b+c+d+e+f)", "|=-a-(x+z)+cos x"]);
  // With 4 the cosines are long enough to be parted, two to a line.
  expect(partsOf(4)).toEqual([
    "y(a+b+c+d+e+f)",
    "|=-a-(x+x+x+x+z)",
    "|+cos x+cos x",
    "|+cos x+cos x",
  ]);
  // At this length the equation is left in one piece.
  expect(partsOf(1000)).toHaveLength(1);
  const [text] = writeMarkdown(open(documentFile(paragraph(sum(4)))).file);
  // No dollar sign may stand between the first and the last, so the four parts have to be joined
  // again.
  expect(text).toMatch(/^\$[^$]+\$$/);
});

test("the signs that align the rows of an equation are no text of theirs", () => {
  const row = (text: string) => `<m:e><m:r><m:t>${text}</m:t></m:r></m:e>`;
  // The entity is an ampersand once the XML is read. It stands between two cells in the first row
  // and at the start of the second.
  const array = `<m:eqArr>${row("x&amp;=1")}${row("&amp;=2")}</m:eqArr>`;
  const [equation] = runsOf(`<m:oMath>${array}</m:oMath>`);
  const cell = (text: string) => [{ kind: "run", text }];
  // The ampersand is gone from the cells. In the second row nothing stands before it, so the first
  // cell is empty but still there, which keeps "=2" below "=1".
  const rows = [
    [cell("x"), cell("=1")],
    [[], cell("=2")],
  ];
  expect(equation).toMatchObject({ nodes: [{ kind: "array", isAligned: true, rows }] });
});

test("equations that are aligned at a sign are the rows of one", () => {
  // Here m:aln in the properties of a letter run tells where to align, instead of an ampersand in
  // the text.
  const equation = (start: string, sign: string) =>
    `<m:oMath><m:r><m:t>${start}</m:t></m:r><m:r><m:rPr><m:aln/></m:rPr><m:t>${sign}</m:t></m:r></m:oMath>`;
  // The starts differ in length, "a" and "bc", and the signs still belong to the second cell of
  // their rows.
  const runs = runsOf(`<m:oMathPara>${equation("a", "=1")}${equation("bc", "=2")}</m:oMathPara>`);
  const cell = (text: string) => [{ kind: "run", text }];
  const rows = [
    [cell("a"), cell("=1")],
    [cell("bc"), cell("=2")],
  ];
  // One run for two equations, without the line break that two unaligned ones would get.
  expect(runs).toMatchObject([{ display: true, nodes: [{ isAligned: true, rows }] }]);
});

test("the number of an equation stands at the margin, without the sign before it", () => {
  const row = (text: string) => `<m:e><m:r><m:t>${text}</m:t></m:r></m:e>`;
  // The rows are given as plain text, in which "#" parts an equation from its number.
  const runsWith = (...rows: string[]) =>
    runsOf(
      `<m:oMathPara><m:oMath><m:eqArr><m:eqArrPr><m:maxDist m:val="1"/></m:eqArrPr>${rows.map(row).join("")}</m:eqArr></m:oMath></m:oMathPara>`,
    );
  const letters = (text: string) => ({ kind: "run", text });
  // One tab puts the equation in the middle and another puts the number at the right margin. "#"
  // shows up in neither.
  expect(runsWith("a=b#(1)")).toMatchObject([
    { type: "ptab", alignment: "center" },
    { nodes: [letters("a=b")] },
    { type: "ptab", alignment: "right" },
    { nodes: [letters("(1)")] },
  ]);
  // Three levels: the rows, the cells of a row and the letters of a cell. Both rows have a single
  // cell.
  const rows = [[[letters("a")]], [[letters("b")]]];
  // The empty objects match whatever stands there, since the tabs are checked above. The number is
  // that of the second row but is set behind the whole equation.
  expect(runsWith("a", "b#2")).toMatchObject([
    {},
    { nodes: [{ rows }] },
    {},
    { nodes: [letters("2")] },
  ]);
  // Without a number there are no tabs either, and the equation is the only run.
  expect(runsWith("a", "b")).toMatchObject([{ nodes: [{ rows }] }]);
});

test("the letters of an equation keep their colours, and the columns of a matrix their sides", () => {
  const letter = (text: string, color: string) =>
    `<m:r><w:rPr><w:color w:val="${color}"/></w:rPr><m:t>${text}</m:t></m:r>`;
  const column = (side: string, count: number) =>
    `<m:mc><m:mcPr><m:count m:val="${count}"/><m:mcJc m:val="${side}"/></m:mcPr></m:mc>`;
  // The second column claims to stand for a billion. The reader has to stop at the columns that
  // the cells need, or the list would be huge.
  const columns = `<m:mPr><m:mcs>${column("left", 1)}${column("right", 1e9)}</m:mcs></m:mPr>`;
  const cells = `<m:e>${letter("a", "FF0000")}</m:e><m:e>${letter("b", "0000FF")}</m:e>`;
  // The root has no letters, so its colour comes from the properties of its control characters.
  const root = `<m:rad><m:radPr><m:ctrlPr><w:rPr><w:color w:val="0000FF"/></w:rPr></m:ctrlPr></m:radPr></m:rad>`;
  const [equation] = runsOf(`<m:oMath><m:m>${columns}<m:mr>${cells}</m:mr></m:m>${root}</m:oMath>`);
  const rows = [[[{ text: "a", color: "FF0000" }], [{ text: "b" }]]];
  // The equation as a whole is 0000FF. "a" differs and names its own colour, and the sides are cut
  // to the two columns that exist.
  expect(equation).toMatchObject({
    color: "0000FF",
    nodes: [{ kind: "array", rows, columns: ["left", "right"] }, { kind: "radical" }],
  });
  // The path leads to the first row, its second cell and the first piece in it. "b" has the colour
  // of the equation and doesn't repeat it.
  expect(equation).not.toHaveProperty("nodes.0.rows.0.1.0.color");
});

test("a term that is struck out in an equation keeps the line, and only the sides it shows", () => {
  // Without a value the switch is on, as it is with 1, so top and left are hidden. With 0 the
  // right side stays.
  const hidden = '<m:hideTop/><m:hideLeft m:val="1"/><m:hideRight m:val="0"/>';
  const look = `<m:borderBoxPr>${hidden}<m:strikeBLTR/></m:borderBoxPr>`;
  const [equation] = runsOf(`<m:oMath><m:borderBox>${look}<m:e/></m:borderBox></m:oMath>`);
  // The stroke from bottom left to top right is "rising". Two sides and the stroke remain, and the
  // empty term is no obstacle.
  expect(equation).toMatchObject({ nodes: [{ lines: ["bottom", "right", "rising"] }] });
});

test("writes a document as Markdown", () => {
  // One level that starts at 1 and shows the number with a dot, shared by the numbered paragraphs
  // of the body.
  const numbering = `<w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>`;
  const numbered = '<w:numPr><w:numId w:val="1"/></w:numPr>';
  // The look goes to the properties of the paragraph in the cell, which is how an empty cell can
  // have a number.
  const cell = (text: string, look = "") => `<w:tc>${paragraph(run(text), look)}</w:tc>`;
  // The paragraphs depend on each other. The deleted one must use up no number, the next is 1, and
  // the empty cell near the end goes on with 2. The drop caps O and Most are paragraphs of their
  // own that join the text behind them.
  const body =
    paragraph(run("Plan *A*"), '<w:pStyle w:val="Heading2"/>') +
    paragraph(run("Aims"), '<w:pStyle w:val="Aims"/>') +
    paragraph(
      "<m:oMath><m:f><m:num><m:r><m:t>a</m:t></m:r></m:num><m:den><m:r><m:t>2</m:t></m:r></m:den></m:f></m:oMath>",
    ) +
    paragraph(
      '<w:del w:author="Ann"><w:r><w:delText>Zero</w:delText></w:r></w:del>',
      `${numbered}<w:rPr><w:del w:author="Ann"/></w:rPr>`,
    ) +
    paragraph(run("First"), numbered) +
    paragraph('<w:r><w:sym w:font="Wingdings" w:char="F0FC"/></w:r>') +
    paragraph(
      '<w:r><w:pict><v:shape type="#_x0000_t136"><v:textpath string="DRAFT"/></v:shape></w:pict></w:r>',
    ) +
    paragraph(run("O"), '<w:framePr w:dropCap="drop" w:lines="3"/>') +
    paragraph(run("nce")) +
    paragraph(run("Most"), '<w:framePr w:dropCap="margin" w:lines="3"/>') +
    paragraph(run(" of it")) +
    paragraph(
      `${run("Why")}<w:r><w:footnoteReference w:id="3"/></w:r>${run("5", "<w:strike/>")}<w:del w:author="Ann"><w:r><w:delText>gone</w:delText></w:r></w:del>`,
    ) +
    `<w:tbl><w:tr>${cell("a")}${cell("b")}</w:tr><w:tr>${cell("", numbered)}${cell("d")}</w:tr></w:tbl>`;
  const footnotes = `<w:footnote w:id="3">${paragraph(run("Because"))}</w:footnote>`;
  // Outline levels count from zero, so 2 is a heading of the third level and gets three signs.
  const ownHeading = style("Aims", '<w:pPr><w:outlineLvl w:val="2"/></w:pPr>');
  const styles = style("Heading2", "") + ownHeading;
  const file = documentFile(body, { styles, numbering, footnotes });
  // The note has the id 3 but is the first to be referred to, so it is [^1]. Asterisks in the text
  // are escaped, since Markdown would read them as emphasis.
  expect([...writeMarkdown(open(file).file)]).toEqual([
    "## Plan \\*A\\*",
    "### Aims",
    "$\\frac{a}{2}$",
    "- [deleted by Ann: Zero]",
    "1. First",
    "✓",
    "DRAFT",
    "Once",
    "Most of it",
    "Why[^1]~~5~~[deleted by Ann: gone]",
    "| a | b |\n| --- | --- |\n| 2. | d |",
    "[^1]: Because",
  ]);
});

test("cells stand below their columns in Markdown, and tables in cells are part of their text", () => {
  // An empty paragraph closes the cell behind whatever it holds, and it must not leave a trace in
  // the Markdown.
  const cell = (content: string, span = 1, merge = "") =>
    `<w:tc><w:tcPr><w:gridSpan w:val="${span}"/>${merge}</w:tcPr>${content}${paragraph("")}</w:tc>`;
  const named = (text: string, span?: number, merge?: string) =>
    cell(paragraph(run(text)), span, merge);
  const inner = `<w:tbl><w:tr>${named("x")}${named("y")}</w:tr></w:tbl>`;
  // The grid has four columns, but no cell begins at the fourth, so Markdown gets three. The third
  // row skips two columns of the grid, which puts "e" below "b".
  const body = `<w:tbl><w:tr>${named("a", 2)}${named("b", 2)}</w:tr><w:tr>${named("c")}${cell(inner)}${named("d", 2)}</w:tr>
    <w:tr><w:trPr><w:gridBefore w:val="2"/></w:trPr>${named("e", 2, '<w:vMerge w:val="restart"/>')}</w:tr>
    <w:tr>${named("f", 2)}${named("covered", 2, "<w:vMerge/>")}</w:tr></w:tbl>`;
  // A cell over two columns is followed by an empty one, as "a" is. The nested table becomes "x /
  // y". The text of the cell covered by the vertical merge is dropped, but its place is kept.
  expect([...writeMarkdown(open(documentFile(body)).file)]).toEqual([
    "| a |  | b |\n| --- | --- | --- |\n| c | x / y | d |\n|  |  | e |\n| f |  |  |",
  ]);
});

test("tells in Markdown that pages show another date than the file", () => {
  // The field isn't locked, so its stored result can differ from the date that pages show.
  const body = paragraph(field("DATE", run("1 May")) + run(", Bern"));
  // The stored date stays in the text, and the note stands right behind it, before the comma.
  expect([...writeMarkdown(open(documentFile(body)).file)]).toEqual([
    "1 May [pages show the current date here], Bern",
  ]);
});

test("counts the marks of notes and keeps those that an author chose", () => {
  const reference = (attributes: string) => `<w:r><w:footnoteReference ${attributes}/></w:r>`;
  // The sign that the author chose is ordinary text in the run behind the reference.
  const custom = reference('w:id="2" w:customMarkFollows="1"') + run("*");
  const [text] = paragraphsOf(
    readDocument(paragraph(reference('w:id="1"') + custom + reference('w:id="3"'))),
  );
  // The note with the id 3 is marked 2, because the one before it has its own sign and isn't
  // counted.
  expect(text && paragraphText(text)).toBe("1*2");
  // The reference keeps its id and its place though it has no letters, so the note can still be
  // found.
  expect(text?.runs[1]).toMatchObject({ text: "", noteRef: { id: "2", customMarkFollows: true } });
});
