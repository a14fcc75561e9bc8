/*
 * Builds a small deck in memory, reads it back from its bytes and checks the text body of the
 * first element on a slide. Markup goes from `readParagraph`, which wraps it in a body, to
 * `readBody`, so a test runs the whole way through the reader and not just the text functions.
 * Links and picture bullets need the relationships in `links`, which the deck attaches under slide
 * number 1. Expected values that the markup doesn't state, such as the language `ja-JP` or the
 * fonts of the theme, come from outside the tested paragraph.
 */
import type { SlideParagraph, TextBody } from "@orvane/core/models/slide";
import { expect, test } from "vitest";
import { deck, frame, ownElements, readOnly, shape, sheet } from "../deck.fixture.ts";

/**
 * An entry begins with the id that the markup names in `r:id` or `r:embed`, followed by the kind
 * of relationship and its target.
 */
const links = [
  "web hyperlink https://example.com/a",
  "script hyperlink javascript:alert(1)",
  "file hyperlink file:///notes.doc",
  "next slide slide2.xml",
  "bullet image ../media/dot.png",
];

function readBody(text: string): TextBody {
  // The second slide is empty and serves as the target of the `next` relationship.
  const slides = [sheet("p:sld", shape(2, frame(0, 0, 9, 9), { text })), sheet("p:sld", "")];
  const bytes = deck(slides, { 1: links }, { "ppt/media/dot.png": "" });
  const [drawing] = ownElements(readOnly(bytes));
  const body = drawing?.type === "shape" ? drawing.textBody : undefined;
  // Stops with a message of its own when the element is no shape or has no text, before an
  // assertion fails in a less telling way.
  if (!body) throw new Error("no text");
  return body;
}

/**
 * The markup lands directly inside `a:p`, so it may hold `a:pPr`, runs and `a:endParaRPr`.
 */
function readParagraph(paragraph: string): SlideParagraph {
  return readBody(`<a:bodyPr/><a:p>${paragraph}</a:p>`).paragraphs[0]!;
}

test("an empty list of effects ends the shadow that letters have from their paragraph", () => {
  const effects = '<a:effectLst><a:outerShdw dist="9"/></a:effectLst>';
  // The paragraph's shadow is the same in both calls; what differs is whether the run has a list
  // of effects itself.
  const shadowOf = (own: string) =>
    readParagraph(
      `<a:pPr><a:defRPr>${effects}</a:defRPr></a:pPr><a:r><a:rPr>${own}</a:rPr><a:t>x</a:t></a:r>`,
    ).runs[0];
  expect(shadowOf("")).toHaveProperty("shadow.dist", 9);
  // Asks for the inner `dist`, because the key `shadow` is still set on the run once it has a list
  // of its own.
  expect(shadowOf("<a:effectLst/>")).not.toHaveProperty("shadow.dist");
});

/**
 * Runs with a link get this fill of their own, which shows what a link does to it: a target within
 * reach drops it, a file out of reach puts the links' colour in its place, and a refused script or
 * macro leaves it red.
 */
const red = '<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>';
const link = (attributes: string) =>
  `<a:r><a:rPr>${red}<a:hlinkClick ${attributes}/></a:rPr><a:t>x</a:t></a:r>`;

// A case holds a name, the markup of one run and the members expected besides type, text and
// language. Sizes and letter spacing are in hundredths of a point: `sz` 1250 gives 12.5 and `spc`
// -150 gives -1.5.
test.each([
  [
    "a colour",
    `<a:r><a:rPr b="1" sz="1250">${red}</a:rPr><a:t>x</a:t></a:r>`,
    { bold: true, fontSize: 12.5, color: "FF0000" },
  ],
  [
    "a face that names its style",
    '<a:r><a:rPr b="0"><a:latin typeface="Arial,BoldItalic"/></a:rPr><a:t>x</a:t></a:r>',
    { fontFamily: "Arial", bold: true, italic: true },
  ],
  [
    "the inner name of a face",
    '<a:r><a:rPr><a:latin typeface="Arial-BoldItalicMT"/></a:rPr><a:t>x</a:t></a:r>',
    { fontFamily: "Arial-BoldItalicMT", italic: true },
  ],
  [
    "a list of faces",
    '<a:r><a:rPr b="0"><a:latin typeface="Arial, Bold Script"/></a:rPr><a:t>x</a:t></a:r>',
    { fontFamily: "Arial, Bold Script", bold: false },
  ],
  [
    "letters without fill",
    '<a:r><a:rPr><a:ln w="12700"><a:solidFill><a:srgbClr val="00FF00"/></a:solidFill><a:prstDash val="dash"/></a:ln><a:noFill/></a:rPr><a:t>x</a:t></a:r>',
    {
      noFill: true,
      outline: expect.objectContaining({ width: 12700, color: "00FF00", dashStyle: "dash" }),
    },
  ],
  [
    "decorations",
    '<a:r><a:rPr u="wavy" strike="dblStrike" baseline="30000" spc="-150" cap="small"><a:uFill><a:solidFill><a:srgbClr val="0000FF"/></a:solidFill></a:uFill></a:rPr><a:t>x</a:t></a:r>',
    {
      underline: true,
      underlineStyle: "wavy",
      underlineColor: "0000FF",
      strikethrough: true,
      strikeDouble: true,
      baseline: 30000,
      letterSpacing: -1.5,
      caps: "small",
    },
  ],
  [
    "a font of the theme for the language",
    '<a:r><a:rPr><a:latin typeface="+mj-lt"/><a:ea typeface="+mj-ea"/></a:rPr><a:t>x</a:t></a:r>',
    { fontFamily: "Heading", fontFamilyEa: "Kanji" },
  ],
  ["a slide number", '<a:fld type="slidenum"><a:t>x</a:t></a:fld>', { fieldType: "slidenum" }],
  [
    "an address, in the colour of links",
    link('r:id="web"'),
    { hyperlink: { kind: "external", url: "https://example.com/a" } },
  ],
  [
    "a slide as target",
    link('r:id="next" action="ppaction://hlinksldjump"'),
    { hyperlink: { kind: "internal", ref: "ppt/slides/slide2.xml" } },
  ],
  [
    "a way through the deck",
    link('action="ppaction://hlinkshowjump?jump=nextslide"'),
    { hyperlink: { kind: "internal", ref: "ppaction://hlinkshowjump?jump=nextslide" } },
  ],
  [
    "the name of a file, which nobody can open from here, in the colour of links",
    link('r:id="file" action="ppaction://hlinkfile"'),
    { color: "0000EE", underline: true },
  ],
  ["a script as plain text", link('r:id="script"'), { color: "FF0000" }],
  ["a macro as plain text", link('action="ppaction://macro?name=x"'), { color: "FF0000" }],
])("reads %s", (_name, run, members) => {
  // `toEqual` passes over undefined members, so a case needn't list them, but an unexpected member
  // that has a value fails it.
  expect(readParagraph(run).runs).toEqual([{ type: "text", text: "x", lang: "ja-JP", ...members }]);
});

// A size of 75000 is a share of 0.75 and is recorded as 75, while 1200 hundredths are 12 points.
// The doubled emoji and the letter with a combining accent would fail if the sign were cut by code
// units instead of clusters.
test.each([
  ["<a:buNone/>", { type: "none" }],
  [
    '<a:buClr><a:srgbClr val="00FF00"/></a:buClr><a:buSzPct val="75000"/><a:buFont typeface="Wingdings"/><a:buChar char="§"/>',
    { type: "char", char: "§", fontFamily: "Wingdings", color: "00FF00", sizePct: 75 },
  ],
  ['<a:buChar char="••"/>', { type: "char", char: "•" }],
  ['<a:buChar char="😀😀"/>', { type: "char", char: "😀" }],
  ['<a:buChar char="e\u0301-"/>', { type: "char", char: "e\u0301" }],
  [
    '<a:buSzPts val="1200"/><a:buAutoNum type="romanUcPeriod" startAt="3"/>',
    { type: "autoNum", numType: "romanUcPeriod", startAt: 3, sizePts: 12 },
  ],
  [
    '<a:buBlip><a:blip r:embed="bullet"/></a:buBlip>',
    { type: "blip", imagePath: "ppt/media/dot.png", mimeType: "image/png" },
  ],
])("reads the bullet %s", (bullet, record) => {
  expect(readParagraph(`<a:pPr>${bullet}</a:pPr><a:r><a:t>x</a:t></a:r>`).bullet).toEqual(record);
});

test("neither columns nor Roman numbers grow beyond what office applications write", () => {
  // The largest signed 32-bit number, far above both limits.
  const most = 2 ** 31 - 1;
  const { numCol, paragraphs } = readBody(`<a:bodyPr numCol="${most}"/><a:p><a:pPr>
    <a:buAutoNum type="romanUcPeriod" startAt="${most}"/></a:pPr><a:r><a:t>x</a:t></a:r></a:p>`);
  expect([numCol, paragraphs[0]?.bullet]).toMatchObject([16, { startAt: 32_767 }]);
});

// Both spellings of a per cent are covered: `90%` and `50000` are shares of 0.9 and 0.5, recorded
// as 90000 and 50000. The tabs are given out of order to show the sorting.
test("reads indents, spacing and tabs, and makes line ends breaks", () => {
  const paragraph =
    readParagraph(`<a:pPr marL="100" indent="-50" algn="just"><a:lnSpc><a:spcPct val="90%"/></a:lnSpc>
    <a:spcBef><a:spcPts val="600"/></a:spcBef><a:spcAft><a:spcPct val="50000"/></a:spcAft>
    <a:tabLst><a:tab pos="9" algn="r"/><a:tab pos="3"/></a:tabLst></a:pPr>
    <a:r><a:t>one_x000B_two</a:t></a:r><a:br><a:rPr sz="900"/></a:br><a:endParaRPr sz="700"/>`);
  expect(paragraph).toMatchObject({
    marL: 100,
    indent: -50,
    alignment: "just",
    spaceBefore: 600,
    spaceAfterPct: 50000,
    spaceLine: { type: "pct", val: 90000 },
    tabStops: [
      { pos: 3, algn: "l" },
      { pos: 9, algn: "r" },
      // A line that hangs out has a stop where the others begin.
      { pos: 100, algn: "l" },
    ],
    runs: [{ text: "one" }, { type: "break" }, { text: "two" }, { type: "break", fontSize: 9 }],
    endRunProperties: { fontSize: 7 },
  });
});

// The markup states an indent of -200 in both cases; the third value is what should be left of it.
test.each([
  ["reaches no further than the edge of its box", 100, -100],
  ["hangs out as far as its list wants where there is room", 300, -200],
])("a first line %s", (_name, marL, indent) => {
  const paragraph = `<a:pPr marL="${marL}" indent="-200"/><a:r><a:t>x</a:t></a:r>`;
  expect(readParagraph(paragraph)).toMatchObject({ marL, indent });
});
