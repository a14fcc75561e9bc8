/*
 * Checks what the text layer of a page tells those who listen instead of look: roles, names,
 * reading order, links and language. Each test writes a small document as WordprocessingML, loads
 * it into a scroll viewer with text selection turned on, and reads the result from the elements of
 * the text overlay. The container is attached to the page and has a fixed size, and is taken away
 * again at the end together with its viewer.
 */
import { heard } from "@orvane/core/viewer/heard.fixture";
import { documentFile, paragraph, run, style } from "@orvane/parsers/docx/document.fixture";
import { expect, test, vi } from "vitest";
import { onPage } from "../document/on-page.fixture.ts";
import { anchoredPicture, pictureFiles, pictureInText } from "../document/pictures.fixture.ts";
import { DocxScrollViewer } from "./docx-scroll-viewer.ts";

/**
 * The number 1 refers to the w:num in numbering below, which has to be passed along for items to
 * be listed.
 */
const item = (text: string, level: number) =>
  paragraph(run(text), `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="1"/></w:numPr>`);
/**
 * Each level shows only its own number, "%1." or "%2.", so the nested item is heard as "1." and
 * not as "1.1.".
 */
const numbering = `<w:abstractNum w:abstractNumId="0">${[0, 1]
  .map(
    (level) => `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="decimal"/>
    <w:lvlText w:val="%${level + 1}."/></w:lvl>`,
  )
  .join("")}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>`;
/**
 * An empty text makes a paragraph without any run, which still has to be heard as a cell.
 */
const row = (cells: readonly string[], look = "") =>
  `<w:tr><w:trPr>${look}</w:trPr>${cells
    .map((text) => `<w:tc>${paragraph(text && run(text))}</w:tc>`)
    .join("")}</w:tr>`;
const described = (picture: string, description: string) =>
  picture.replace("<wp:docPr ", `<wp:docPr descr="${description}" `);

test("what a document is made of is heard, and its links are followed with Enter", async () => {
  // The headings come about in two ways: the first by its style, the second by an outline level,
  // which counts from 0, so that 1 is heard as heading 2. The last paragraph links to a bookmark
  // in itself, and its picture has no description.
  const body = [
    paragraph(run("Plan"), '<w:pStyle w:val="Kop"/>'),
    paragraph(run("Costs"), '<w:outlineLvl w:val="1"/>'),
    item("Bread", 0),
    item("White", 1),
    `<w:tbl><w:tblGrid>${"<w:gridCol/>".repeat(3)}</w:tblGrid>${row(["Day", "", "Sum"], "<w:tblHeader/>")}${row(["", "", "151"])}</w:tbl>`,
    paragraph(run("Before ") + described(pictureInText(1), "A tower") + run("after")),
    paragraph(described(anchoredPicture("<wp:wrapNone/>"), "A bridge")),
    `<w:p><w:bookmarkStart w:id="1" w:name="end"/><w:hyperlink w:anchor="end">${run("Go on")}${pictureInText(1)}</w:hyperlink></w:p>`,
  ];
  // The identifier says nothing about headings; the name does.
  const styles = style("Kop", '<w:name w:val="heading 1"/>');
  const file = documentFile(body.join(""), { styles, numbering, ...pictureFiles });
  const container = document.createElement("div");
  container.style.cssText = "width:632px;height:900px";
  document.body.append(container);
  const onHyperlinkClick = vi.fn();
  const options = { ...onPage, enableTextSelection: true, dpr: 1, onHyperlinkClick };
  const viewer = new DocxScrollViewer(container, options);
  await viewer.load(file.slice().buffer);

  // The empty cell in the heading row is a plain cell, not a column header. The linked picture,
  // having no description, is heard by the name of its target, "end".
  expect(heard(container.querySelector('[data-overlay="text"]')!)).toEqual([
    "heading 1",
    "  Plan",
    "heading 2",
    "  Costs",
    "list",
    "  listitem 1",
    "    1.",
    "    Bread",
    "  listitem 2",
    "    1.",
    "    White",
    "table",
    "  row",
    "    columnheader",
    "      Day",
    "    cell",
    "    columnheader",
    "      Sum",
    "  row",
    "    cell",
    "    cell",
    "    cell",
    "      151",
    "paragraph",
    "  Before",
    "  img A tower",
    "  after",
    "paragraph",
    "  img A bridge",
    "paragraph",
    "  link Go on",
    "  link end",
  ]);
  const link = container.querySelector<HTMLElement>("[role=link]")!;
  link.focus();
  // Shows that the link can take the focus, without which the keyboard would not reach it.
  expect(document.activeElement).toBe(link);
  link.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  expect(onHyperlinkClick).toHaveBeenCalledWith({ kind: "internal", ref: "end" });
  viewer.destroy();
  container.remove();
});

test("paragraphs are read out in the language of most of their letters", async () => {
  // Each run names three languages, and the script of its letters decides which one counts.
  const lang = (own: string) => `<w:lang w:val="${own}" w:eastAsia="ja-JP" w:bidi="he-IL"/>`;
  // In the first paragraph German has more letters than English. In the second, five Japanese
  // letters outweigh the two of "OK", although both runs say en-GB. The third is right-to-left and
  // takes the bidi language.
  const body = [
    paragraph(run("Auf Wiedersehen", lang("de-DE")) + run(" or bye", lang("en-GB"))),
    paragraph(run("OK ", lang("en-GB")) + run("そうですね", lang("en-GB"))),
    paragraph(run("שלום", `<w:rtl/>${lang("en-GB")}`)),
  ];
  const container = document.createElement("div");
  container.style.cssText = "width:632px;height:900px";
  document.body.append(container);
  const options = { ...onPage, enableTextSelection: true, dpr: 1 };
  const viewer = new DocxScrollViewer(container, options);
  await viewer.load(documentFile(body.join("")).slice().buffer);
  const spans = container.querySelectorAll<HTMLElement>('[data-overlay="text"] [data-path]');
  const languages = Array.from(spans, ({ dataset, lang: own }) => `${dataset.path} ${own}`);
  // A paragraph may have several spans. Were one of them in another language, the set would hold
  // an extra entry and the comparison would fail.
  expect([...new Set(languages)]).toEqual(["0 de-DE", "1 ja-JP", "2 he-IL"]);
  viewer.destroy();
  container.remove();
});
