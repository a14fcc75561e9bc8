/*
 * Reads small documents through `readDocument` and compares the labels, indents and page breaks
 * that their listed paragraphs end up with. The tests share one numbering part, in which several
 * lists count on the same definition, and the last test damages a copy of it. Since counts run on
 * through a body, the order of the paragraphs in a test matters as much as their lists and levels.
 */
import { expect, test } from "vitest";
import {
  paragraph,
  paragraphsOf,
  paragraphText,
  readDocument,
  run,
  style,
} from "../document.fixture.ts";

/**
 * Each level is indented by 720 twentieths of a point more than the one above it and hangs by 360.
 * On level 0 that gives the 36 and -18 points that tests below expect. `rest` stands before
 * `w:lvlText`, where the schema wants such elements.
 */
const level = (index: number, format: string, text: string, rest = "") =>
  `<w:lvl w:ilvl="${index}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${rest}<w:lvlText w:val="${text}"/>
    <w:pPr><w:ind w:left="${720 * (index + 1)}" w:hanging="360"/></w:pPr></w:lvl>`;

/**
 * Definitions 5 and 7 share the name "Clauses" on purpose, for the test of fields. Lists 1, 2, 3,
 * 5 and 8 all count on definition 5: list 3 starts level 0 at 4, list 5 starts its levels at 4 and
 * 3, and list 8 only repeats the usual start of 1.
 */
const numbering = `<w:abstractNum w:abstractNumId="5"><w:name w:val="Clauses"/>
    ${level(0, "upperRoman", "%1.", '<w:pStyle w:val="Chapter"/>')}
    ${level(1, "lowerLetter", "%1.%2)")}
    ${level(2, "decimal", "%1.%2.%3", "<w:isLgl/>")}
    ${level(3, "decimal", "%4", '<w:lvlRestart w:val="0"/>')}</w:abstractNum>
  <w:abstractNum w:abstractNumId="7"><w:name w:val="Clauses"/>${level(0, "upperRoman", "Article %1.")}
    ${level(1, "decimalZero", "Section %1.%2", "<w:isLgl/>")}</w:abstractNum>
  <w:abstractNum w:abstractNumId="6">${level(0, "bullet", "\uf0b7")}</w:abstractNum>
  <w:num w:numId="1"><w:abstractNumId w:val="5"/></w:num>
  <w:num w:numId="2"><w:abstractNumId w:val="5"/></w:num>
  <w:num w:numId="3"><w:abstractNumId w:val="5"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="4"/></w:lvlOverride></w:num>
  <w:num w:numId="4"><w:abstractNumId w:val="6"/></w:num>
  <w:num w:numId="6"><w:abstractNumId w:val="7"/></w:num>
  <w:num w:numId="5"><w:abstractNumId w:val="5"/>
    <w:lvlOverride w:ilvl="0"><w:startOverride w:val="4"/></w:lvlOverride>
    <w:lvlOverride w:ilvl="1"><w:startOverride w:val="3"/></w:lvlOverride></w:num>
  <w:num w:numId="8"><w:abstractNumId w:val="5"/>
    <w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride>
    <w:lvlOverride w:ilvl="1"><w:startOverride w:val="1"/></w:lvlOverride></w:num>`;

const item = (list: number, index: number) =>
  paragraph(run("x"), `<w:numPr><w:ilvl w:val="${index}"/><w:numId w:val="${list}"/></w:numPr>`);

/**
 * One entry for each paragraph, undefined where it has no label.
 */
function labels(body: string, styles = ""): (string | undefined)[] {
  return paragraphsOf(readDocument(body, { numbering, styles })).map(
    (item) => item.numbering?.text,
  );
}

// Where list 5 begins on level 1, its start of 4 differs from the usual 1 and replaces the count
// of level 0, and its own level starts at 3: "IV.c)". The next chapter goes on from 4 to "V.".
// List 8 names the usual start, so level 0 stays at 2 and "II.a)" is followed by "III.". Where
// level 3 comes first, the levels above it use up their first numbers, so the next chapter is
// "II."; level 3 has `w:lvlRestart` 0 and goes on to 2.
test.each<[name: string, items: [list: number, level: number][], expected: string[]]>([
  [
    "starts deeper levels again",
    [
      [1, 0],
      [1, 1],
      [1, 1],
      [1, 0],
      [1, 1],
    ],
    ["I.", "I.a)", "I.b)", "II.", "II.a)"],
  ],
  [
    "shows all numbers as decimals where a level wants it",
    [
      [1, 0],
      [1, 1],
      [1, 2],
    ],
    ["I.", "I.a)", "1.1.1"],
  ],
  [
    "keeps the zeros of numbers that are to be decimal",
    [
      [6, 0],
      [6, 1],
    ],
    ["Article I.", "Section 1.01"],
  ],
  [
    "goes on across lists of one definition",
    [
      [1, 0],
      [2, 0],
      [1, 0],
    ],
    ["I.", "II.", "III."],
  ],
  [
    "begins where a list says so",
    [
      [1, 0],
      [3, 0],
      [3, 0],
    ],
    ["I.", "IV.", "V."],
  ],
  [
    "lets a level count on that never starts again",
    [
      [1, 3],
      [1, 0],
      [1, 3],
    ],
    ["1", "II.", "2"],
  ],
  [
    "counts a level that was passed over",
    [
      [1, 0],
      [1, 2],
      [1, 1],
    ],
    ["I.", "1.1.1", "I.b)"],
  ],
  [
    "begins inside a chapter where a list says so",
    [
      [1, 0],
      [1, 1],
      [5, 1],
      [5, 1],
      [1, 0],
    ],
    ["I.", "I.a)", "IV.c)", "IV.d)", "V."],
  ],
  [
    "goes on behind a list inside it that starts each level as usual",
    [
      [1, 0],
      [1, 0],
      [8, 1],
      [1, 0],
    ],
    ["I.", "II.", "II.a)", "III."],
  ],
  ["shows where a chapter starts that has no paragraph", [[3, 1]], ["IV.a)"]],
  ["keeps the letters of symbol fonts", [[4, 0]], ["\uf0b7"]],
])("%s", (_name, items, expected) => {
  // All items of a row are in one body, so they share their counts; the next row is a new document
  // and starts afresh.
  expect(labels(items.map(([list, index]) => item(list, index)).join(""))).toEqual(expected);
});

// The name is matched whatever its case, and `\l 3` means the third level, which has index 2. The
// third field has no level and stands in a paragraph on level 0: that paragraph takes II, and the
// field the level below, "II.a)". The fourth shows that the paragraph's own list goes before
// another of the same name.
test("fields count in the list that they name", () => {
  const clause = (code: string, properties = "") => {
    // The fields have no stored result, so the text that is read must have been counted.
    const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
    const instruction = `<w:r><w:instrText>LISTNUM ${code}</w:instrText></w:r>`;
    return paragraph(mark("begin") + instruction + mark("end"), properties);
  };
  const inList = (id: number) => `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="${id}"/></w:numPr>`;
  const clauses = [
    clause("CLAUSES \\l 3"),
    clause("Clauses \\l 3"),
    clause("Clauses", inList(1)),
    // Its own list has the same name.
    clause("Clauses", inList(6)),
  ];
  const read = paragraphsOf(readDocument(item(1, 0) + clauses.join(""), { numbering }));
  expect(read.map(paragraphText)).toEqual(["x", "1.1.1", "1.1.2", "II.a)", "Section 1.01"]);
});

// What counts is where the list is named. In the style, the style's left indent of 100 twentieths,
// 5 points, beats that of the level. On the paragraph, the level's 36 points beat the style's. A
// list id of 0 takes the paragraph out of its list, and the hanging indent goes with it.
test("numbers paragraphs by their style, which keeps its own indents", () => {
  const list = '<w:numPr><w:numId w:val="1"/></w:numPr>';
  const styles =
    style("Chapter", `<w:pPr>${list}<w:ind w:left="100"/></w:pPr>`) +
    style("Plain", '<w:pPr><w:ind w:left="100"/></w:pPr>');
  const styled = (name: string, more = "") =>
    paragraph(run("x"), `<w:pStyle w:val="${name}"/>${more}`);
  const off = '<w:numPr><w:numId w:val="0"/></w:numPr>';
  const body = styled("Chapter") + styled("Plain", list) + styled("Chapter", off);
  const [chapter, plain, without] = paragraphsOf(readDocument(body, { numbering, styles }));
  expect(chapter).toMatchObject({ numbering: { text: "I." }, indentLeft: 5, indentFirst: -18 });
  expect(plain).toMatchObject({ numbering: { text: "II." }, indentLeft: 36, indentFirst: -18 });
  expect(without).toMatchObject({ indentLeft: 5 });
  expect(without).not.toHaveProperty("numbering");
  expect(without).not.toHaveProperty("indentFirst");
});

// Indents in letters are in hundredths, and 100 of them come to 10 points here. A 0 in letters
// only undoes the 200 of the style, so the list's -18 shows again unless points are given as well:
// 100 twentieths are 5, and 0 reads as no indent.
test.each([
  [
    "keeps the list's indents where its own are not counted in letters",
    'w:firstLineChars="0"',
    -18,
  ],
  ["has none where it says so in points", 'w:firstLineChars="0" w:firstLine="0"', undefined],
  ["has its own in points beside none in letters", 'w:hangingChars="0" w:firstLine="100"', 5],
  ["has its own in letters", 'w:firstLineChars="100"', 10],
])("a paragraph in a list %s", (_name, indents, expected) => {
  const styles = style("Body", '<w:pPr><w:ind w:firstLineChars="200"/></w:pPr>');
  const list = '<w:pStyle w:val="Body"/><w:numPr><w:numId w:val="1"/></w:numPr>';
  const body = paragraph(run("x"), `${list}<w:ind ${indents}/>`);
  const [read] = paragraphsOf(readDocument(body, { numbering, styles }));
  expect(read?.indentFirst).toBe(expected);
});

test.each([
  ["paragraph", "Heading", '<w:numPr><w:numId w:val="0"/></w:numPr>'],
  ["style", "Unnumbered", ""],
])("a %s that leaves a list has no indents from below it", (_name, name, properties) => {
  const list = (id: number) => `<w:numPr><w:numId w:val="${id}"/></w:numPr>`;
  const noLetters = '<w:ind w:firstLineChars="0"/>';
  // "Body" would give a first line of 400 twentieths, or 20 points. Neither leaving the list on
  // the paragraph nor in a style based on "Heading" may bring that back.
  const styles =
    style("Body", '<w:pPr><w:ind w:firstLineChars="200" w:firstLine="400"/></w:pPr>') +
    style("Heading", `<w:pPr>${list(1)}${noLetters}</w:pPr>`, "paragraph", "Body") +
    style("Unnumbered", `<w:pPr>${list(0)}</w:pPr>`, "paragraph", "Heading");
  const body = paragraph(run("x"), `<w:pStyle w:val="${name}"/>${properties}`);
  const [read] = paragraphsOf(readDocument(body, { numbering, styles }));
  expect(read).not.toHaveProperty("indentFirst");
});

// The hidden paragraph takes number I, so the visible one behind it has to show II.
test("a paragraph that is all hidden counts, and shows no label", () => {
  const hidden = (content: string) =>
    paragraph(content, '<w:numPr><w:numId w:val="1"/></w:numPr><w:rPr><w:vanish/></w:rPr>');
  const cell = `<w:tbl><w:tr><w:tc>${hidden("")}</w:tc></w:tr></w:tbl>`;
  const { body } = readDocument(cell + item(1, 0), { numbering });
  // The quotes are part of what is searched for. Without them "I." would be found inside "II.".
  expect(JSON.stringify(body)).not.toContain('"I."');
  expect(JSON.stringify(body)).toContain('"II."');
});

// Both headings have the same properties and differ only in their text. The empty one must not
// count either, or the next would be "III." and not "II.".
test("a heading that only ends its section has no number, and begins no page", () => {
  const heading = '<w:numPr><w:numId w:val="1"/></w:numPr><w:pageBreakBefore/><w:sectPr/>';
  const body = item(1, 0) + paragraph("", heading) + paragraph(run("x"), heading) + item(1, 0);
  const read = paragraphsOf(readDocument(body, { numbering }));
  expect(read.map((one) => one.numbering?.text)).toEqual(["I.", undefined, "II.", "III."]);
  expect(read.map((one) => one.pageBreakBefore ?? false)).toEqual([false, false, true, false]);
});

// Only the first match is replaced, which is level 1 of definition 5; 12 is beyond the nine levels
// that a list can have. Of the paragraphs, " 0" and "one" are both counted on level 0, and "99"
// gets no label but is still read.
test("a damaged level costs a document nothing but itself", () => {
  const damaged = numbering.replace('w:ilvl="1"', 'w:ilvl="12"');
  const body = [" 0", "one", "99"].map((level) =>
    paragraph(run("x"), `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="1"/></w:numPr>`),
  );
  const shown = paragraphsOf(readDocument(body.join(""), { numbering: damaged }));
  expect(shown.map(({ numbering: own }) => own?.text)).toEqual(["I.", "II.", undefined]);
});
