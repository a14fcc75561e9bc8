/*
 * Sends small pieces of markup through `readDocument` and checks what the styles, the defaults and
 * the text's own properties come to in the model. The helpers write styles, paragraphs and runs as
 * markup, the styles go in beside the body, and `paragraphsOf` and `textRuns` take the laid looks
 * out again. Expected lengths are in points, while the markup mostly has twips, so 2000 becomes
 * 100.
 */
import { expect, test } from "vitest";
import {
  paragraph,
  paragraphsOf,
  readDocument,
  run,
  style,
  textRuns,
} from "../document.fixture.ts";

const bold = "<w:rPr><w:b/></w:rPr>";

// Bold in a paragraph style and bold in a character style cancel each other out, while a run's own
// `w:b` settles the matter alone. Bold that is off is expected as undefined, not as false.
test.each([
  ["a bold style", "Strong", "", "", true],
  ["a bold character style inside a bold style", "Strong", "Loud", "", undefined],
  ["a bold character style inside a plain one", "Normal", "Loud", "", true],
  ["a run that switches it on in a bold style", "Strong", "", "<w:b/>", true],
  ["a run that switches it off in a bold style", "Strong", "", '<w:b w:val="0"/>', undefined],
  ["a style that switches off what it rests on", "Weak", "", "", undefined],
])("toggles: %s", (_name, paragraphStyle, characterStyle, direct, expected) => {
  const styles =
    style("Normal", "") +
    style("Strong", bold) +
    style("Weak", '<w:rPr><w:b w:val="0"/></w:rPr>', "paragraph", "Strong") +
    style("Loud", bold, "character");
  const text = run("x", `<w:rStyle w:val="${characterStyle}"/>${direct}`);
  const model = readDocument(paragraph(text, `<w:pStyle w:val="${paragraphStyle}"/>`), { styles });
  const [first] = paragraphsOf(model).flatMap(textRuns);
  expect(first?.bold).toBe(expected);
});

// The paragraph states only a left indent, so the hanging 360 twips of Quote stay and give -18.
// Its 1cm is 72 / 2.54 = 28.3465 points, and a line of 259 is 259 / 240 = 1.0792. Clearing the tab
// at 100 twips leaves the one at 2000, which is the 100 in points below.
test("lays defaults, styles and a paragraph's own properties over one another", () => {
  const styles = `<w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:asciiTheme="minorHAnsi" w:hAnsiTheme="minorHAnsi" w:eastAsiaTheme="majorEastAsia"/>
      <w:sz w:val="22"/></w:rPr></w:rPrDefault>
      <w:pPrDefault><w:pPr><w:spacing w:after="160" w:line="259" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults>
    ${style("Normal", "")}
    ${style(
      "Quote",
      `<w:pPr><w:ind w:left="720" w:hanging="360"/><w:jc w:val="both"/><w:tabs><w:tab w:val="left" w:pos="100"/><w:tab w:val="right" w:pos="2000" w:leader="dot"/></w:tabs></w:pPr>
      <w:rPr><w:color w:val="123456" w:themeColor="accent1" w:themeShade="80"/></w:rPr>`,
      "paragraph",
      "Normal",
    )}`;
  const properties =
    '<w:pStyle w:val="Quote"/><w:ind w:left="1cm"/><w:tabs><w:tab w:val="clear" w:pos="100"/></w:tabs>';
  const settings = '<w:themeFontLang w:val="en-US" w:eastAsia="ja-JP"/>';
  const model = readDocument(paragraph(run("x"), properties), { styles, settings });
  const [quote] = paragraphsOf(model);
  expect(quote).toMatchObject({
    alignment: "both",
    indentLeft: 28.3465,
    indentFirst: -18,
    spaceAfter: 8,
    lineSpacing: { rule: "auto", value: 1.0792 },
    tabStops: [{ pos: 100, alignment: "right", leader: "dot" }],
  });
  // Only the document's defaults state the line spacing here, neither Quote nor the paragraph.
  expect(quote?.lineSpacing).not.toHaveProperty("explicit");
  // A size counts half points, so 22 gives 11. The colour is the theme's accent1 darkened by its
  // shade; the digits 123456 beside it lose to the role.
  expect(quote?.runs[0]).toMatchObject({
    fontSize: 11,
    fontFamily: "Body",
    fontFamilyEastAsia: "Kanji",
    color: "254062",
  });
});

// A frame is laid value by value: 200 twips replace the style's 20 and give 10 points, while width
// and anchor stay. The place "inline" takes the frame away altogether.
test.each([
  ["an offset alone", 'w:y="200"', { vAnchor: "text", y: 10, xAlign: "center", w: 100 }],
  ["a side", 'w:x="100" w:yAlign="top"', { vAnchor: "text", x: 5, yAlign: "top" }],
  ["its place in the text", 'w:yAlign="inline"', undefined],
])("a frame is as its style has it, but for %s", (_name, own, expected) => {
  const framed =
    '<w:framePr w:w="2000" w:vAnchor="text" w:hAnchor="margin" w:xAlign="center" w:y="20"/>';
  const properties = `<w:pStyle w:val="Box"/><w:framePr ${own}/>`;
  const styles = style("Box", `<w:pPr>${framed}</w:pPr>`);
  const [first] = paragraphsOf(readDocument(paragraph(run("x"), properties), { styles }));
  if (expected) expect(first?.framePr).toMatchObject(expected);
  else expect(first?.framePr).toBeUndefined();
  // An offset and an alignment on the same axis exclude each other, so the paragraph's own `w:x`
  // must drop the centring of the style.
  expect(first?.framePr?.xAlign).toBe(own.includes("w:x=") ? undefined : expected && "center");
});

test("ends chains of styles that bite their tail, and refuses endless ones", () => {
  const loop = style("A", bold, "paragraph", "B") + style("B", "", "paragraph", "A");
  const text = paragraph(run("x"), '<w:pStyle w:val="A"/>');
  expect(paragraphsOf(readDocument(text, { styles: loop })).flatMap(textRuns)[0]?.bold).toBe(true);
  // The first style has to be A, since the text names it. With 70 links the chain passes the limit
  // of 64 before it gets to S70, which does not exist and would end it without an error.
  const chain = Array.from({ length: 70 }, (_value, index) =>
    style(index === 0 ? "A" : `S${index}`, "", "paragraph", `S${index + 1}`),
  );
  expect(() => readDocument(text, { styles: chain.join("") })).toThrow("style-inheritance");
});

// Half of 0000FF over white gives 255 × 0.5, rounded to 80 in hex, for red and green. A gradient
// has no single colour, so that of `w:color` remains.
test.each([
  ["one colour", '<w14:solidFill><w14:srgbClr w14:val="FF0000"/></w14:solidFill>', "FF0000"],
  [
    "one that lets half of the page through",
    '<w14:solidFill><w14:srgbClr w14:val="0000FF"><w14:alpha w14:val="50000"/></w14:srgbClr></w14:solidFill>',
    "8080FF",
  ],
  ["several colours", "<w14:gradFill/>", "123456"],
])("letters that are filled with %s", (_name, fill, color) => {
  const look = `<w:color w:val="123456"/><w14:textFill>${fill}</w14:textFill>`;
  const [first] = paragraphsOf(readDocument(paragraph(run("x", look)))).flatMap(textRuns);
  expect(first?.color).toBe(color);
});

// What follows the underscore names a way of sorting and is cut off.
test("a language is known, however its letters are sorted", () => {
  const look = '<w:lang w:val="es-ES_tradnl" w:eastAsia="ja-JP"/>';
  const [text] = textRuns(paragraphsOf(readDocument(paragraph(run("x", look))))[0]!);
  expect(text).toMatchObject({ lang: "es-ES" });
});
