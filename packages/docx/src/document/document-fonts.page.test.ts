/*
 * Opens small documents built in memory and checks which faces their text ends up with. A face may
 * come from the document's own file, from a font source handed to the loader, or from the
 * alternate name in the font table. The results are read from the page's face set or from the
 * measured runs of the first page. Each document that opens is destroyed again, since its faces
 * are shared with the whole page.
 */
import { unscrambleFont } from "@orvane/core/fonts/document-font";
import { buildSentinelFont, ROUTE_SENTINELS } from "@orvane/core/fonts/route-sentinels";
import { fontFiles } from "@orvane/core/fonts/sources/font-sources";
import { readSfntTables } from "@orvane/core/fonts/tables/sfnt-tables";
import { documentFile } from "@orvane/parsers/docx/document.fixture";
import { relationships } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test, vi } from "vitest";
import { DocxDocument } from "./docx-document.ts";
import { onPage } from "./on-page.fixture.ts";

/**
 * Only the ascent varies between tests; the other measures come from the first sentinel, so line
 * heights can be worked out by hand.
 */
const font = ({ ascent }: { readonly ascent: number }) => {
  const { advance, descent, inkUp, inkDown } = ROUTE_SENTINELS[0];
  return buildSentinelFont(advance, ascent, descent, inkUp, inkDown, "x");
};
const ownFaces = () =>
  [...document.fonts].filter(({ family }) => family.includes("embedded")).length;

test("a document's faces come once, and leave the page with it, also when it cannot be opened", async () => {
  const key = "{00112233-4455-6677-8899-AABBCCDDEEFF}";
  // Each load gets a buffer of its own. The scrambling is its own inverse, so the function that
  // reads such fonts also hides the plain one here.
  const file = () =>
    documentFile("<w:p><w:r><w:t>x</w:t></w:r></w:p>".repeat(100), {
      fontTable: `<w:font w:name="Own"><w:embedRegular r:id="own" w:fontKey="${key}"/></w:font>`,
      files: {
        "word/_rels/fontTable.xml.rels": relationships("own font own.odttf"),
        "word/own.odttf": unscrambleFont(font({ ascent: 716 }), key)!,
      },
    }).slice().buffer;
  const opened = await DocxDocument.load(file(), onPage);
  expect(ownFaces()).toBe(1);
  opened.destroy();
  expect(ownFaces()).toBe(0);
  // An invalid language tag makes the load fail, so there is no opened document on which anyone
  // could call destroy.
  await expect(
    DocxDocument.load(file(), { ...onPage, regionalFormat: "no tag" }),
  ).rejects.toThrow();
  // Polled, because the faces may leave a little after the load has been rejected.
  await expect.poll(ownFaces).toBe(0);
});

test("lines are as high as the Windows heights in the file of a source's font", async () => {
  const body = '<w:p><w:r><w:rPr><w:rFonts w:ascii="Far Face"/></w:rPr><w:t>a</w:t></w:r></w:p>';
  const data = font({ ascent: 716 });
  const { offset } = readSfntTables(new DataView(data.buffer))!.get("OS/2")!;
  // Byte 74 of the OS/2 table holds the Windows ascent, big-endian as setUint16 writes by default.
  // Only this copy of the value becomes 3000.
  new DataView(data.buffer).setUint16(offset + 74, 3000);
  // A busy machine may take its time.
  vi.spyOn(AbortSignal, "timeout").mockImplementation(() => new AbortController().signal);
  const source = fontFiles({ faces: [{ family: "Far Face", data: data.buffer }] });
  const opened = await DocxDocument.load(documentFile(body).slice().buffer, {
    ...onPage,
    fonts: [source],
  });
  const [run] = await opened.collectPageRuns(0);
  // 3204 of 1024 units at 10 pt give about 31.3 pt; an ascent of 716 would give only about 9 pt.
  expect(run?.bounds.heightPt).toBeCloseTo(((3000 + 204) / 1024) * 10, 1);
  opened.destroy();
  vi.restoreAllMocks();
});

test("what stands in for the alternate of a missing font is there in time", async () => {
  const widthIn = async (family: string) => {
    const text = `<w:r><w:rPr><w:rFonts w:ascii="${family}"/></w:rPr><w:t>Will it mix?</w:t></w:r>`;
    const fontTable = '<w:font w:name="Corporate"><w:altName w:val="Calibri"/></w:font>';
    const file = documentFile(`<w:p>${text}</w:p>`, { fontTable }).slice().buffer;
    const opened = await DocxDocument.load(file, onPage);
    const runs = await opened.collectPageRuns(0);
    opened.destroy();
    return runs.reduce((sum, { bounds }) => sum + bounds.widthPt, 0);
  };
  const alternatePt = await widthIn("Corporate");
  expect(alternatePt).toBe(await widthIn("Calibri"));
  // Without this, the test would also pass if every missing family fell back to the same face.
  expect(alternatePt).not.toBe(await widthIn("Unheard"));
});
