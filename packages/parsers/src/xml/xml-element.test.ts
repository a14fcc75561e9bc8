/*
 * Checks the tree that parseXml makes of small parts: names that do not depend on a file's
 * prefixes, text and attribute values after decoding, and the choice among alternate contents. The
 * later tests turn to refusals, by malformed markup and by limits on depth, tree size and tag
 * size. Most go through one helper that encodes a string as UTF-8 and takes default limits unless
 * given others.
 */
import { expect, test } from "vitest";
import { attribute, child, childrenOf, parseXml, xmlLimits } from "./xml-element.ts";

const drawing = "http://schemas.openxmlformats.org/drawingml/2006/main";
const strictDrawing = "http://purl.oclc.org/ooxml/drawingml/main";
/**
 * The namespace bound to a14 is in the table of known ones and urn:unknown is not, which decides
 * the choices below.
 */
const compatibility =
  'xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006" xmlns:a14="http://schemas.microsoft.com/office/drawing/2010/main" xmlns:new="urn:unknown"';

function parse(text: string, limits = xmlLimits()) {
  return parseXml(new TextEncoder().encode(text), limits, "part.xml");
}

test.each([
  ["another prefix", `<d:ln xmlns:d="${drawing}" w="1"><d:noFill/></d:ln>`],
  ["the default namespace", `<ln xmlns="${drawing}" w="1"><noFill/></ln>`],
  ["the strict edition", `<a:ln xmlns:a="${strictDrawing}" w="1"><a:noFill/></a:ln>`],
])("gives elements one name in %s", (_name, text) => {
  const line = parse(text);
  expect(line.name).toBe("a:ln");
  expect(attribute(line, "w")).toBe("1");
  expect(child(line, "a:noFill")).toBeDefined();
});

// The same string stands three times. Inside i the prefix is bound anew, so a result remembered by
// the tag's spelling alone would be wrong there, and again after i has closed.
test("tags that are written alike mean what their place gives them", () => {
  const tag = '<a:b c="1"/>';
  const root = parse(`<r xmlns:a="${drawing}">${tag}<i xmlns:a="urn:unknown">${tag}</i>${tag}</r>`);
  const names = root.children.map(({ name, children }) => [
    name,
    ...children.map((one) => one.name),
  ]);
  expect(names).toEqual([["a:b"], ["i", "?:b"], ["a:b"]]);
  // A line end of two characters becomes one space in an attribute but one line feed in text. A
  // ">" within quotes does not end the tag.
  const signs = parse('<r a="1>2&#x41;\r\n&lt;"><b a="1>3"/>x&amp;<![CDATA[<&]]>\r\n</r >');
  expect([signs.text, attribute(signs, "a")]).toEqual(["x&<&\n", "1>2A <"]);
  expect(attribute(signs.children[0], "a")).toBe("1>3");
});

// The first block skips the choice that needs the unknown namespace, takes the a14 one and keeps
// the old element as its fallback. The second has no usable choice, so its fallback becomes the
// child itself.
test("puts the first usable choice in the place of alternate content", () => {
  const root = parse(
    `<r ${compatibility}><first/><mc:AlternateContent>
      <mc:Choice Requires="new"><unknown/></mc:Choice>
      <mc:Choice Requires="a14"><known/></mc:Choice>
      <mc:Fallback><old/></mc:Fallback></mc:AlternateContent>
      <mc:AlternateContent><mc:Choice Requires="new"/><mc:Fallback><old/></mc:Fallback></mc:AlternateContent></r>`,
  );
  expect(root.children.map(({ name }) => name)).toEqual(["first", "known", "old"]);
  expect(child(root, "known")?.fallback?.map(({ name }) => name)).toEqual(["old"]);
});

test("reads UTF-16 parts and drops characters that XML does not allow", () => {
  const text = "\ufeff<t>a\u0001é</t>";
  // One 16-bit unit for each character, which holds as none here lies beyond U+FFFF. The bytes
  // follow the machine's order, and the leading mark tells the decoder which it is.
  const bytes = new Uint8Array(new Uint16Array([...text].map((c) => c.charCodeAt(0))).buffer);
  expect(parseXml(bytes, xmlLimits(), "part.xml").text).toBe("aé");
});

// Messages are matched as parts of the error's text. In the value without an end, the quote after
// c= closes the value, and the 1 behind it breaks the tag. Of the 100,000 nested elements, the
// 257th is refused.
test.each([
  ["a document type", "<!DOCTYPE r [<!ENTITY a 'aa'>]><r>&a;</r>", "document type"],
  ["an unknown entity", "<r>&a;</r>", "not well-formed"],
  ["an open end", "<r><a></r>", "not well-formed"],
  ["an unknown prefix", "<a:r/>", "not well-formed"],
  ["an attribute that is given twice", '<r a="" a=""/>', "not well-formed"],
  ["a second element", "<r/><r/>", "not well-formed"],
  ["a value without an end", '<r a="><b c="1"/></r>', "not well-formed"],
  ["nothing", "", "not well-formed"],
  ["deep nesting", "<a>".repeat(100_000), "xml-tree:depth 257 > 256"],
])("refuses %s", (_name, text, message) => {
  expect(() => parse(text)).toThrow(message);
});

// Under the same 10,000 bytes, 1,000 empty elements are too many and 100 fit, so the limit
// measures the tree and not just its depth.
test("refuses a tree that outgrows its memory", () => {
  const limits = { ...xmlLimits(), maxTreeBytes: 10_000 };
  expect(() => parse(`<r>${"<a/>".repeat(1000)}</r>`, limits)).toThrow("xml-context:bytes");
  expect(childrenOf(parse(`<r>${"<a/>".repeat(100)}</r>`, limits), "a")).toHaveLength(100);
});

// The tag is left open, so the limit has to strike while attributes are still being gathered. Its
// text is under 700 characters, so the 5,000 bytes count more than the characters. Closed and
// under default limits, the same attributes are read.
test("refuses a tag of too many attributes before it ends", () => {
  const attributes = Array.from({ length: 100 }, (_, index) => `a${index}=""`).join(" ");
  const limits = { ...xmlLimits(), maxEventBytes: 5000 };
  expect(() => parse(`<r ${attributes} `, limits)).toThrow("xml-event:bytes");
  expect(parse(`<r ${attributes}/>`).attributes.size).toBe(100);
});
