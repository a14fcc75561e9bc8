/*
 * Lays out small documents written as markup and checks the lines of their paragraphs: heights,
 * labels, tabs, room beside and below objects, and where lines break. Most tests go through
 * paragraphsOf and compare a paragraph with a plainer one on the same page, so that they don't
 * depend on the height of a font. The break tests count characters instead. They rest on an
 * advance of 5 pt for a character at 10 pt, with which 93 characters fill a line of the page.
 */
import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { inMode, pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles, pictureInText } from "../document/pictures.fixture.ts";
import type { ParagraphNode } from "./paragraph-node.ts";

/**
 * Each number points to the abstract list with the same id. List 1 has a label of 20 pt, as sizes
 * are given in half points, 2 and 4 are bullets from symbol fonts, 3 counts in ideographs, and 5
 * and 6 differ in how their labels show capitals.
 */
const numbering = `
  <w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0">
    <w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/>
    <w:pPr><w:ind w:left="720" w:hanging="360"/></w:pPr><w:rPr><w:sz w:val="40"/></w:rPr>
  </w:lvl></w:abstractNum>
  <w:abstractNum w:abstractNumId="2"><w:lvl w:ilvl="0">
    <w:numFmt w:val="bullet"/><w:lvlText w:val="\uf0a7"/>
    <w:rPr><w:rFonts w:ascii="Arial" w:hAnsi="Wingdings"/></w:rPr>
  </w:lvl></w:abstractNum>
  <w:abstractNum w:abstractNumId="3"><w:lvl w:ilvl="0">
    <w:start w:val="1"/><w:numFmt w:val="japaneseCounting"/><w:lvlText w:val="%1"/>
  </w:lvl></w:abstractNum>
  <w:abstractNum w:abstractNumId="4"><w:lvl w:ilvl="0">
    <w:numFmt w:val="bullet"/><w:lvlText w:val="\uf0b7"/>
    <w:rPr><w:rFonts w:ascii="Symbol" w:hAnsi="Symbol"/></w:rPr>
  </w:lvl></w:abstractNum>
  <w:abstractNum w:abstractNumId="5"><w:lvl w:ilvl="0">
    <w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="Part %1"/>
    <w:rPr><w:caps/><w:u w:val="double"/><w:highlight w:val="yellow"/></w:rPr>
  </w:lvl></w:abstractNum>
  <w:abstractNum w:abstractNumId="6"><w:lvl w:ilvl="0">
    <w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="Part %1"/>
    <w:rPr><w:smallCaps/></w:rPr>
  </w:lvl></w:abstractNum>
  <w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>
  <w:num w:numId="6"><w:abstractNumId w:val="6"/></w:num>
  <w:num w:numId="5"><w:abstractNumId w:val="5"/></w:num>
  <w:num w:numId="2"><w:abstractNumId w:val="2"/></w:num>
  <w:num w:numId="3"><w:abstractNumId w:val="3"/></w:num>
  <w:num w:numId="4"><w:abstractNumId w:val="4"/></w:num>`;
const listed = '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>';
/**
 * All blocks go into one document and follow each other, so an object in one can push the next
 * aside. A paragraph that spans pages comes back as one node for each page. Paragraphs inside text
 * boxes are not in the list, as only the roots of the pages are looked at.
 */
function paragraphsOf(...blocks: readonly string[]): readonly ParagraphNode[] {
  const pages = pagesOf(blocks.join(""), {
    numbering,
    settings: inMode(15),
    ...pictureFiles,
  });
  const nodes = pages.flatMap(({ roots }) => roots.map(({ node }) => node));
  return nodes.filter((node) => node.kind === "paragraph");
}

/**
 * With the "auto" rule the value counts in 240ths of a line, so 2 becomes 480.
 */
const multiple = (value: number) => `<w:spacing w:line="${value * 240}" w:lineRule="auto"/>`;

test("a multiple of the line adds to a picture what it adds to text", () => {
  const [text, single, double] = paragraphsOf(
    paragraph(run("text")),
    paragraph(pictureInText(1)),
    paragraph(pictureInText(1), multiple(2)),
  );
  expect(single?.advancePt).toBeCloseTo(72);
  // Double spacing adds one line of text to the 72 of the picture. Doubling the picture itself
  // would give 144.
  expect(double?.advancePt).toBeCloseTo(72 + (text?.advancePt ?? 0));
});

test("a picture beside ruby makes its own line higher, and no other", () => {
  const ruby = `<w:r><w:ruby><w:rt>${run("とう")}</w:rt><w:rubyBase>${run("東")}</w:rubyBase></w:ruby></w:r>`;
  const text = run("漢".repeat(100));
  const [plain, pictured] = paragraphsOf(
    paragraph(ruby + text),
    paragraph(ruby + text + pictureInText(1) + text),
  );
  const ownPt = plain?.lines[0]?.advancePt ?? 0;
  const heights = pictured?.lines.map(({ advancePt }) => advancePt) ?? [];
  // The middle height is compared with itself, so this line checks that there are three lines and
  // that the outer two keep the plain height. The next one checks the middle.
  expect(heights).toEqual([ownPt, heights[1], ownPt]);
  expect(heights[1]).toBeGreaterThanOrEqual(72);
});

test("a high label raises the first line of its paragraph only", () => {
  const long = run("word ".repeat(60));
  const [plain, item] = paragraphsOf(paragraph(long), paragraph(long, listed));
  const linePt = plain?.lines[0]?.advancePt ?? 0;
  const [first, ...others] = item?.lines.map(({ advancePt }) => advancePt) ?? [];
  // The label is twice as large as the text, so a rise of more than 4 pt leaves no doubt that it
  // counts. The later lines must match the plain ones but for rounding.
  expect(first).toBeGreaterThan(linePt + 4);
  expect(others.every((advancePt) => Math.abs(advancePt - linePt) < 1e-6)).toBe(true);
});

test("a label is underlined, highlighted and in capitals where its list says so", () => {
  // The paragraph mark asks for a strike and a thick underline, the list for a double one. The
  // list wins where both speak, and the strike of the mark remains.
  const mark =
    '<w:numPr><w:numId w:val="5"/></w:numPr><w:rPr><w:strike/><w:u w:val="thick"/></w:rPr>';
  const [item] = paragraphsOf(paragraph(run("item"), mark));
  const [label] = item?.lines[0]?.placements ?? [];
  expect(label).toMatchObject({ text: "PART 1", highlight: "#FFFF00" });
  const lines = label?.kind === "text" ? label.decorations : [];
  // A double underline is two separate lines, hence two entries before the strike.
  expect(lines.map(({ kind, authoredStyle }) => authoredStyle ?? kind)).toEqual([
    "double",
    "double",
    "strikethrough",
  ]);
  expect(lines.every(({ from, to }) => to.xPt - from.xPt === label?.bounds.widthPt)).toBe(true);
});

test("the small capitals of a label are smaller than its capitals", () => {
  const mark = '<w:numPr><w:numId w:val="6"/></w:numPr>';
  const [item] = paragraphsOf(paragraph(run("item"), mark));
  const label = item?.lines[0]?.placements.slice(0, 3);
  // The ranges of a label are negative and end at 0, where the text begins: six characters run
  // from -6 to 0. At half the font size for each character, the four of "ART " take 4 * 4 = 16 at
  // 8 pt, and "P" and "1" take 5 each at 10 pt. The digit isn't made smaller.
  expect(label).toMatchObject([
    { text: "P", fontSizePt: 10, range: { start: -6, end: -5 }, bounds: { widthPt: 5 } },
    { text: "ART ", fontSizePt: 8, range: { start: -5, end: -1 }, bounds: { widthPt: 16 } },
    { text: "1", fontSizePt: 10, range: { start: -1, end: 0 }, bounds: { widthPt: 5 } },
  ]);
});

// The right indent leaves little room. In the first case each word of 25 pt fills a line, in the
// second eight characters of 40 pt fit. Either way the label keeps the first line to itself.
test.each([
  ["as wide as its line", 1, 8100, ["1.", "words ", "go on ", "below"]],
  ["that leaves no room to a word", 6, 7720, ["PART 1", "words go ", "on below"]],
])("a label %s leaves the text to the next one", (_name, list, right, expected) => {
  const mark = `<w:numPr><w:numId w:val="${list}"/></w:numPr>`;
  const wide = `${mark}<w:ind w:left="720" w:hanging="360" w:right="${right}"/>`;
  const [item] = paragraphsOf(paragraph(run("words go on below"), wide));
  const texts = item?.lines.map(({ placements }) =>
    placements.flatMap((placement) => (placement.kind === "text" ? placement.text : [])).join(""),
  );
  expect(texts).toEqual(expected);
  // A line that holds only the label must still have a height.
  expect(item?.lines[0]?.advancePt).toBeGreaterThanOrEqual(10);
});

test("a bullet shows its sign where only one of its fonts has symbols", () => {
  const [item] = paragraphsOf(paragraph(run("item"), '<w:numPr><w:numId w:val="2"/></w:numPr>'));
  expect(item?.lines[0]?.placements[0]).toMatchObject({ text: "\u25aa\ufe0e" });
});

// The same sign is set once as the label and once as a symbol in the text. Both must lead to the
// same font family.
test("a bullet is as large as in its own font, which that of a text font isn't", () => {
  const symbol = '<w:r><w:sym w:font="Symbol" w:char="F0B7"/></w:r>';
  const [item] = paragraphsOf(paragraph(symbol, '<w:numPr><w:numId w:val="4"/></w:numPr>'));
  const bullets = item?.lines[0]?.placements.filter((it) => it.kind === "text") ?? [];
  const families = bullets.map(({ fontRoute }) => fontRoute?.familyList.split(",")[0]);
  expect(families).toEqual(['"Noto Sans Symbols 2"', '"Noto Sans Symbols 2"']);
});

test("a label stands in a vertical line as its text does", () => {
  // The text is long enough for a second line, which has no label and serves as the measure for
  // the height of the first.
  const [item] = paragraphsOf(
    paragraph(run("漢".repeat(200)), '<w:numPr><w:numId w:val="3"/></w:numPr>'),
    '<w:sectPr><w:textDirection w:val="tbRl"/></w:sectPr>',
  );
  const [first, second] = item?.lines ?? [];
  const [label, text] = first?.placements.filter((it) => it.kind === "text") ?? [];
  expect(label?.paintOps[0]).toMatchObject({ text: "一", glyphOrientation: "upright" });
  expect(label?.highlightBounds.yPt).toBeCloseTo(text!.highlightBounds.yPt);
  expect(first?.advancePt).toBeCloseTo(second!.advancePt);
});

test("beside a float a list item keeps its text behind its number", () => {
  const [, item] = paragraphsOf(
    paragraph(anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>') + run("text")),
    paragraph(run("item"), listed),
  );
  const [label, text] = item?.lines[0]?.placements.filter((it) => it.kind === "text") ?? [];
  // The label must begin to the right of the picture, and the text beyond the whole advance of the
  // label.
  expect(label?.origin.xPt).toBeGreaterThanOrEqual(72 + 72);
  expect(text?.origin.xPt).toBeGreaterThan((label?.origin.xPt ?? 0) + (label?.advancePt ?? 0));
});

test("text goes below an object that holds the whole width", () => {
  const [host, after] = paragraphsOf(
    paragraph(anchoredPicture("<wp:wrapTopAndBottom/>") + run("text")),
    paragraph(run("after")),
  );
  const objectTop = host?.drawings[0]?.flowBounds.yPt ?? 0;
  // The two fallbacks differ, 0 and -1, so a missing paragraph fails here and doesn't pass as two
  // equal zeros.
  expect(objectTop).toBeCloseTo(host?.flowBounds.yPt ?? -1);
  expect(host?.lines[0]?.bounds.yPt).toBeCloseTo(objectTop + 72);
  expect(after?.flowBounds.yPt).toBeCloseTo(objectTop + 72 + (host?.lines[0]?.advancePt ?? 0));
});

test("a line with nothing but a break is as high as one with text", () => {
  const line = "<w:r><w:br/></w:r>";
  // The breaks end three lines, the second of them empty, and the last break opens a fourth with
  // nothing on it.
  const [text, broken] = paragraphsOf(
    paragraph(run("text")),
    paragraph(run("text") + line + line + run("text") + line),
  );
  expect(broken?.lines.length).toBe(4);
  expect(broken?.advancePt).toBeCloseTo(4 * (text?.advancePt ?? 0));
});

// A hanging indent of 2000 twentieths of a point is 100 pt. The tab must stop there and not at the
// later stop at 4000. With a left indent of 0 the first line begins left of the margin, and the
// distance stays the same.
test.each([0, 2000])("the first tab of hanging text leads to its other lines, at %d", (left) => {
  const tab = "<w:r><w:tab/></w:r>";
  const later = '<w:tabs><w:tab w:val="left" w:pos="4000"/></w:tabs>';
  const indents = `${later}<w:ind w:left="${left}" w:hanging="2000"/>`;
  const [hanging] = paragraphsOf(paragraph(run("a") + tab + run("b"), indents));
  const texts = hanging?.lines[0]?.placements.filter((item) => item.kind === "text");
  expect(texts?.[1]?.origin.xPt).toBeCloseTo((texts?.[0]?.origin.xPt ?? 0) + 100);
});

test("an object that hangs on a line stays where it pushes the line away", () => {
  const object = anchoredPicture("<wp:wrapTopAndBottom/>").replace(
    'relativeFrom="paragraph"',
    'relativeFrom="line"',
  );
  const [host] = paragraphsOf(paragraph(run("word ".repeat(60)) + object + run("text")));
  const tops = host?.lines.map(({ bounds }) => bounds.yPt) ?? [];
  const objectTop = host?.drawings[0]?.flowBounds.yPt ?? 0;
  // The last two lines are those on either side of the object. It stays where the last line would
  // have begun, one line height below the one before, and that line moves 72 further down.
  const [before, after] = tops.slice(-2);
  expect(objectTop).toBeCloseTo((before ?? 0) + (host?.lines[0]?.advancePt ?? 0));
  expect(after).toBeCloseTo(objectTop + 72);
});

test("lines without letters are as high as those with them", () => {
  const tabs = "<w:r><w:tab/><w:tab/></w:r>";
  const lineBreak = "<w:r><w:br/></w:r>";
  const heights = paragraphsOf(
    paragraph(run("text")),
    paragraph(tabs),
    paragraph(lineBreak),
    paragraph(""),
  ).map(({ advancePt }) => advancePt);
  const [text = 0] = heights;
  // A break alone makes two lines, the one that it ends and the one behind it. Tabs alone and an
  // empty paragraph make one each.
  expect(heights).toEqual([text, text, 2 * text, text]);
});

test("the space behind the last word of a right-to-left line needs no room", () => {
  const word = "א".repeat(46);
  const [hebrew] = paragraphsOf(paragraph(run(`${word} ${word} ב`, "<w:rtl/>"), "<w:bidi/>"));
  // Two words of 46 and the space between them are 93 characters and fill the line. The space
  // behind them is the 94th: it belongs to the range of the line but hangs over its end.
  expect(hebrew?.lines.map(({ range }) => range.end - range.start)).toEqual([94, 1]);
});

test("a paragraph may switch off what no line may begin with", () => {
  const text = run(`${"漢".repeat(93)}。漢`);
  // With hanging punctuation off, the full stop can't stay past the end of the line. As it may not
  // begin the next one either, it takes an ideograph along, and the break moves from 93 to 92.
  const properties = '<w:overflowPunct w:val="0"/>';
  const startsOf = (own: string) =>
    paragraphsOf(paragraph(text, own + properties))[0]?.lines.map(({ range }) => range.start);
  expect(startsOf("")).toEqual([0, 92]);
  expect(startsOf('<w:kinsoku w:val="0"/>')).toEqual([0, 93]);
});

test.each([
  ["no Chinese line", "zh-CN", 92],
  ["a Japanese line", "ja-JP", 93],
])("%s begins with the dot that parts two names", (_name, language, start) => {
  const settings = `<w:themeFontLang w:val="en-US" w:eastAsia="${language}"/>`;
  // The hint has the dot treated as East Asian. The settings here name the language, so the page
  // is laid out directly and not through paragraphsOf, which brings settings of its own.
  const text = run(`${"漢".repeat(93)}·漢`, '<w:rFonts w:hint="eastAsia"/>');
  const [page] = pagesOf(paragraph(text, '<w:overflowPunct w:val="0"/>'), { settings });
  const [node] = page!.roots.map((root) => root.node);
  expect(node?.kind === "paragraph" && node.lines[1]?.range.start).toBe(start);
});

test("closing marks hang past the lines of text boxes, and not past those of the page", () => {
  // The box is 160 pt wide, which 32 characters of 5 pt fill. There the full stop hangs as the
  // 33rd, so the next line starts at 33. On the page 93 fill the line, the full stop finds no
  // room, and the break falls back to 92.
  const text = (count: number) => paragraph(run(`${"漢".repeat(count)}。漢`));
  const box = `<w:r><w:pict><v:rect style="position:absolute;width:160pt;height:60pt"><v:textbox inset="0,0,0,0"><w:txbxContent>${text(32)}</w:txbxContent></v:textbox></v:rect></w:pict></w:r>`;
  const [host, onPage] = paragraphsOf(paragraph(box), text(93));
  const [inBox] = host?.textBoxes[0]?.story.blocks ?? [];
  const startsOf = (node: typeof inBox | typeof onPage) =>
    node?.kind === "paragraph" ? node.lines.map(({ range }) => range.start) : [];
  expect(startsOf(inBox)).toEqual([0, 33]);
  expect(startsOf(onPage)).toEqual([0, 92]);
});

test.each([
  ["words", "the quick brown fox jumps ", ""],
  ["letters without a space", "abcdefghij", ""],
  ["ideographs", "委員会は火曜日に集まり、話し合いました。", ""],
  ["small capitals", "McDonald and Sons ", "<w:smallCaps/>"],
  ["words that may be hyphenated", "ab\u00adcdef ", ""],
  ["words with hyphens that hold them together", "a\u2011b c", ""],
])(
  "a paragraph of many pages shows all of its %s, once and in their order",
  (_name, text, look) => {
    // Repeats the text until it has at least 9000 characters: one of 26 is repeated 347 times,
    // which gives 9022. The bold run at the end makes the ranges go on across a change of run.
    const whole = text.repeat(Math.ceil(9000 / text.length));
    const parts = paragraphsOf(paragraph(run(whole, look) + run("end", "<w:b/>")));
    expect(parts.length).toBeGreaterThan(1);
    const lines = parts.flatMap((part) => part.lines);
    const starts = lines.map(({ range }) => range.start);
    // Every line must start where the one before it ended, also from one page to the next. A gap
    // would be lost text, an overlap text shown twice.
    expect(starts).toEqual([0, ...lines.slice(0, -1).map(({ range }) => range.end)]);
    // Soft hyphens are taken out of the expected text, and the hyphens shown at line ends out of
    // the found one. Both are compared in lower case, as small capitals may be placed as capital
    // letters.
    const shown = lines.flatMap(({ placements }) =>
      placements.map((item) =>
        item.kind === "text" && !item.optionalHyphenGlyph ? item.text : "",
      ),
    );
    expect(shown.join("").toLowerCase()).toBe(`${whole.replaceAll("\u00ad", "")}end`.toLowerCase());
  },
);
