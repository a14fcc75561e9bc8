/*
 * Checks that a content control bound to XML stored beside the text shows the stored value instead
 * of its saved text. `order` and `files` supply that stored data, `control` writes a control
 * pointing into it, and `documentFile` joins both into a document to read. The first test compares
 * only the letters of one paragraph, and expects the saved "older" wherever the stored value can't
 * be used. The second checks looks and structure when controls wrap paragraphs or a cell, then the
 * Markdown written from the same file.
 */
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { expect, test } from "vitest";
import { OfficePackage } from "../../package/office-package.ts";
import { relationships } from "../../package/zip-parts.fixture.ts";
import {
  documentFile,
  paragraph,
  paragraphsOf,
  readAll,
  run,
  textRuns,
} from "../document.fixture.ts";
import { writeMarkdown } from "../markdown.ts";

/**
 * The line break in the second item has to come out as one blank. `o:gone` is present but empty,
 * unlike a third `o:item`, which doesn't exist, and `o:rich` holds an element instead of plain
 * text.
 */
const order = `<o:order xmlns:o="urn:orders"><o:item>Tea</o:item><o:item>Salt &amp;
pepper</o:item><o:sent>2024-03-05T00:00:00</o:sent><o:way>2</o:way><o:paid>true</o:paid>
<o:gone/><o:rich><o:b>x</o:b></o:rich></o:order>`;
const files = {
  "_rels/.rels": relationships(
    "r1 officeDocument word/document.xml",
    "r2 core-properties docProps/core.xml",
  ),
  "docProps/core.xml": `<core xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:title>Plans</dc:title></core>`,
  "customXml/item1.xml": order,
  "customXml/_rels/item1.xml.rels": relationships("r customXmlProps props.xml"),
  "customXml/props.xml": `<i:datastoreItem i:itemID="{AB-1}"
    xmlns:i="http://schemas.openxmlformats.org/officeDocument/2006/customXml"/>`,
};

/**
 * The default id differs in case from the `{AB-1}` in props.xml, so ids must match regardless of
 * case. The italic in the control's own properties is the look to fall back on.
 */
const control = (path: string, kind: string, content: string, id = "{ab-1}") =>
  `<w:sdt><w:sdtPr><w:rPr><w:i/></w:rPr><w:dataBinding w:storeItemID="${id}" w:xpath="${path}"/>
    ${kind}</w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`;
const text = "<w:text/>";
const date = `<w:date><w:dateFormat w:val="d MMMM yyyy"/><w:lid w:val="en-GB"/></w:date>`;
const list = `<w:comboBox><w:listItem w:displayText="By air" w:value="2"/></w:comboBox>`;
/**
 * No part in `files` states this id, yet the title is expected from docProps/core.xml under it.
 */
const title = "{6C3C8BC8-F283-45AE-878A-BAB7291924A1}";
/**
 * Saved text in two looks: a replacement takes the bold of the first run, and "older" in a result
 * means that nothing was replaced.
 */
const old = run("old", "<w:b/>") + run("er");

test.each<[name: string, control: string, shown: string]>([
  ["a text", control("/o:order[1]/o:item[1]", text, old), "Tea"],
  ["a property", control("/core[1]/dc:title[1]", text, old, title), "Plans"],
  ["one of several", control("/o:order/o:item[2]", text, old), "Salt & pepper"],
  ["a date", control("/o:order/o:sent", date, old), "5 March 2024"],
  ["a choice", control("/o:order/o:way", list, old), "By air"],
  ["a box", control("/o:order/o:paid", "<w14:checkbox/>", run("☐")), "☒"],
  ["what was emptied", control("/o:order/o:gone", text, old), ""],
  ["a prompt", control("/o:order/o:gone", `<w:showingPlcHdr/>${text}`, run("Name?")), "Name?"],
  ["a missing value", control("/o:order/o:item[3]", text, old), "older"],
  ["a path with conditions", control("/o:order/o:item[.='Tea']", text, old), "older"],
  ["more than a text", control("/o:order/o:rich", text, old), "older"],
  ["a picture", control("/o:order/o:item", "<w:picture/>", old), "older"],
])("a control shows what is stored for it: %s", (_name, content, shown) => {
  // The runs on both sides show that a replacement leaves the control's neighbours alone, even
  // when the value is empty.
  const file = documentFile(paragraph(`${run("a ")}${content}${run(" z")}`), {
    links: ["data customXml ../customXml/item1.xml"],
    files,
  });
  const [line] = paragraphsOf(readAll(file));
  expect(
    textRuns(line!)
      .map(({ text }) => text)
      .join(""),
  ).toBe(`a ${shown} z`);
});

test("a stored value looks as the control did, around paragraphs and cells too", () => {
  const path = "/o:order[1]/o:item[1]";
  const cell = `<w:tc>${paragraph(old)}</w:tc>`;
  const file = documentFile(
    control(path, text, paragraph(old, '<w:jc w:val="center"/>')) +
      control(path, `<w:showingPlcHdr/>${text}`, paragraph(run("Name?"))) +
      control(path, text, paragraph("")) +
      paragraph(run("Next")) +
      `<w:tbl><w:tr>${control(path, text, cell)}</w:tr></w:tbl>`,
    { links: ["data customXml ../customXml/item1.xml"], files },
  );
  const { body } = readAll(file);
  // The first control keeps its paragraph's alignment and the bold of its first run. The next two
  // turn italic from the control's properties, one because a prompt's look doesn't count, the
  // other because its paragraph has no run.
  const look = { alignment: "center", runs: [{ text: "Tea", bold: true }] };
  expect(body).toMatchObject([
    look,
    { runs: [{ text: "Tea", italic: true }] },
    { runs: [{ text: "Tea", italic: true }] },
    { runs: [{ text: "Next" }] },
    { rows: [{ cells: [{ content: [{ runs: [{ text: "Tea", bold: true }] }] }] }] },
  ]);
  const words = [...writeMarkdown(new OfficePackage(file, defaultResourcePolicy))].join("\n");
  expect(words).not.toContain("old");
});
