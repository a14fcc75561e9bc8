import { unscrambleFont } from "@orvane/core/fonts/document-font";
import { buildSentinelFont, ROUTE_SENTINELS } from "@orvane/core/fonts/route-sentinels";
import { documentFile } from "@orvane/parsers/docx/document.fixture";
import { relationships } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test } from "vitest";
import { DocxDocument } from "./docx-document.ts";

const ownFaces = () =>
  [...document.fonts].filter(({ family }) => family.includes("embedded")).length;

test("a document's faces leave the page with it, and when it cannot be opened", async () => {
  const key = "{00112233-4455-6677-8899-AABBCCDDEEFF}";
  const { advance, ascent, descent, inkUp, inkDown } = ROUTE_SENTINELS[0];
  const font = buildSentinelFont(advance, ascent, descent, inkUp, inkDown, "x");
  const file = () =>
    documentFile("<w:p><w:r><w:t>x</w:t></w:r></w:p>", {
      fontTable: `<w:font w:name="Own"><w:embedRegular r:id="own" w:fontKey="${key}"/></w:font>`,
      files: {
        "word/_rels/fontTable.xml.rels": relationships("own font own.odttf"),
        "word/own.odttf": unscrambleFont(font, key)!,
      },
    }).slice().buffer;
  const opened = await DocxDocument.load(file());
  expect(ownFaces()).toBe(1);
  opened.destroy();
  expect(ownFaces()).toBe(0);
  await expect(DocxDocument.load(file(), { regionalFormat: "no tag" })).rejects.toThrow();
  await expect.poll(ownFaces).toBe(0);
});
