/*
 * Checks the paragraphs that part notes from the text, first on their own and then on a page. One
 * test asks separatorParagraphs for the drawn rule at two widths; the other lays out a whole
 * document and compares what stands in the separator with the resources collected for painting.
 */
import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { relationships } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test } from "vitest";
import { layoutPages, openDocument } from "../document/laid-out-pages.fixture.ts";
import { pictureFiles, pictureInText } from "../document/pictures.fixture.ts";
import { finish } from "../flow/steps.ts";
import { collectPaintResources } from "../paint/collect-resources.ts";
import { buildNoteLayoutSettingsInput } from "./note-settings.ts";
import { separatorParagraphs } from "./separator-stories.ts";

test("a separator's mark becomes a line of its length", () => {
  const separator = (mark: string) =>
    `<w:footnote w:type="${mark}" w:id="${mark}"><w:p><w:r><w:${mark}/></w:r></w:p></w:footnote>`;
  const document = readDocument("<w:p/>", {
    footnotes: separator("separator") + separator("continuationSeparator"),
  });
  const { separators } = buildNoteLayoutSettingsInput(document);
  const lengthsAt = (widthPt: number) =>
    Object.values(separators.footnote).map((story) => {
      // The rule is put in front of the run that holds the mark, and thus comes first in the
      // paragraph.
      const [rule] = separatorParagraphs(story, widthPt, false)[0]?.runs ?? [];
      return rule?.type === "shape" && rule.widthPt;
    });
  // The short mark gives the smaller of 144 and the width, the full one the width itself, so both
  // are equal on narrow text.
  expect(lengthsAt(400)).toEqual([144, 400]);
  expect(lengthsAt(100)).toEqual([100, 100]);
});

test("words, pictures and lines that part notes from the text are all shown", () => {
  const line = `<w:r><w:pict><v:rect style="width:60pt;height:2pt" o:hr="t"/></w:pict></w:r>`;
  const separator = `<w:p><w:r><w:separator/></w:r>${pictureInText(0.1)}<w:r><w:t>words</w:t></w:r>${line}</w:p>`;
  const document = readDocument('<w:p><w:r><w:footnoteReference w:id="2"/></w:r></w:p>', {
    ...pictureFiles,
    footnotes: `<w:footnote w:type="separator" w:id="0">${separator}</w:footnote><w:footnote w:id="2"><w:p/></w:footnote>`,
    files: {
      ...pictureFiles.files,
      "word/_rels/footnotes.xml.rels": relationships("image image image.png"),
    },
  });
  const [page] = layoutPages(openDocument(document));
  // The first root is the body's paragraph, the second the separator above the note.
  const [, { node } = { node: undefined }] = page?.roots ?? [];
  const items =
    node?.kind === "paragraph" ? node.lines.flatMap(({ placements }) => placements) : [];
  expect(items.map(({ kind }) => kind)).toEqual([
    "drawing",
    "anchor-host",
    "resource",
    "text",
    "drawing",
  ]);
  const keys = items.flatMap((item) => (item.kind === "resource" ? item.resourceKey : []));
  // The picture stands only in the separator, so its key turns up only if collecting goes through
  // separators too.
  expect([...finish(collectPaintResources(document)).keys()]).toEqual(keys);
});
