// A file as other programs write it, with all its parts and their usual detours.

import {
  AlignmentType,
  Document,
  ExternalHyperlink,
  Footer,
  FootnoteReferenceRun,
  HeadingLevel,
  ImageRun,
  LevelFormat,
  Packer,
  PageBreak,
  PageNumber,
  Paragraph,
  Table,
  TableCell,
  TableRow,
  TextRun,
} from "docx";
import { expect, test } from "vitest";
import { paragraphsOf, paragraphText, readAll } from "./document.fixture.ts";

/**
 * Two nested list levels. The number in `text` counts from 1 while `level` counts from 0, so the
 * first level is "%1." and the second "%2."; each is indented by a further 720 twentieths of a
 * point.
 */
const levels = [LevelFormat.DECIMAL, LevelFormat.LOWER_LETTER].map((format, level) => ({
  level,
  format,
  text: `%${level + 1}.`,
  alignment: AlignmentType.START,
  style: { paragraph: { indent: { left: 720 * (level + 1), hanging: 360 } } },
}));
/**
 * "steps" must match the reference in the document's numbering configuration, or the paragraph has
 * no list to count in.
 */
const item = (text: string, level: number) =>
  new Paragraph({ text, numbering: { reference: "steps", level } });

// Builds a file in memory with the docx library, packs it to bytes and reads these back, so the
// reader meets markup that it did not write itself.
test("reads a document that another library has written", async () => {
  const file = new Document({
    numbering: { config: [{ reference: "steps", levels }] },
    footnotes: { 1: { children: [new Paragraph("Source")] } },
    sections: [
      {
        footers: {
          default: new Footer({
            children: [
              new Paragraph({ children: [new TextRun({ children: [PageNumber.CURRENT] })] }),
            ],
          }),
        },
        children: [
          new Paragraph({ text: "Plan", heading: HeadingLevel.HEADING_1 }),
          item("One", 0),
          item("Part", 1),
          item("Two", 0),
          new Paragraph({
            children: [
              new ExternalHyperlink({
                link: "https://example.org/",
                children: [new TextRun("there")],
              }),
              new FootnoteReferenceRun(1),
              new ImageRun({
                type: "png",
                data: new Uint8Array(8),
                transformation: { width: 96, height: 48 },
              }),
              new PageBreak(),
            ],
          }),
          new Table({
            rows: [
              new TableRow({ children: [new TableCell({ children: [new Paragraph("Cell")] })] }),
            ],
          }),
        ],
      },
    ],
  });
  const model = readAll(new Uint8Array(await Packer.toBuffer(file)));
  const texts = paragraphsOf(model).map((one) => [one.numbering?.text, paragraphText(one)]);
  // "2." after "a." shows that the inner item does not disturb the outer count. "there1" is the
  // link's text followed by the footnote's number, and the table's "Cell" is not among these
  // paragraphs.
  expect(texts).toEqual([
    [undefined, "Plan"],
    ["1.", "One"],
    ["a.", "Part"],
    ["2.", "Two"],
    [undefined, "there1"],
  ]);
  // The break was written inside the last paragraph but is expected as a block of its own, before
  // the table.
  expect(model.body.map(({ type }) => type).slice(-2)).toEqual(["pageBreak", "table"]);
  const [, , , , last] = paragraphsOf(model);
  // Arrays must match in length too, so the break may not leave a fourth run behind. At 0.75
  // points a pixel, 96 by 48 pixels become 72 by 36 points.
  expect(last?.runs).toMatchObject([
    { hyperlink: "https://example.org/" },
    { noteRef: { kind: "footnote", id: "1" } },
    { type: "image", widthPt: 72, heightPt: 36, mimeType: "image/png" },
  ]);
  expect(model.footers?.default?.body).toMatchObject([{ runs: [{ fieldType: "page" }] }]);
  // The equal length also means that no other note may show up in the list.
  expect(model.footnotes).toMatchObject([{ id: "1" }]);
});
