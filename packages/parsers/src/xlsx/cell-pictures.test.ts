import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import { OfficePackage } from "../package/office-package.ts";
import { relationships } from "../package/zip-parts.fixture.ts";
import { elementsOn, readSheet, workbookFile } from "./workbook.fixture.ts";
import { XlsxSource } from "./xlsx-source.ts";

const rich = "http://schemas.microsoft.com/office/spreadsheetml/2017/richdata";
const main = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";

test("a picture stands in its cell in place of the error", () => {
  const error = (more: string) => `<c t="e" ${more}><v>#VALUE!</v></c>`;
  const cells = `<sheetData><row ht="30">${error('vm="1"')}${error("")}</row></sheetData><mergeCells><mergeCell ref="A1:A2"/></mergeCells>`;
  const parts = unzipSync(workbookFile({ sheets: [cells] }));
  const text = (markup: string) => new TextEncoder().encode(markup);
  const names = new TextDecoder().decode(parts["xl/_rels/workbook.xml.rels"]);
  const added = relationships(
    "m sheetMetadata metadata.xml",
    "v rdRichValue values.xml",
    "s rdRichValueStructure structure.xml",
    "p richValueRel pictures.xml",
  );
  const file = zipSync({
    ...parts,
    "xl/_rels/workbook.xml.rels": text(
      names.replace("</Relationships>", added.replace(/^.*?<Relationships[^>]*>/s, "")),
    ),
    "xl/metadata.xml": text(`<metadata xmlns="${main}" xmlns:xlrd="${rich}">
      <metadataTypes><metadataType name="XLDAPR"/><metadataType name="XLRICHVALUE"/></metadataTypes>
      <futureMetadata name="XLRICHVALUE"><bk><extLst><ext><xlrd:rvb i="0"/></ext></extLst></bk></futureMetadata>
      <valueMetadata><bk><rc t="2" v="0"/></bk></valueMetadata></metadata>`),
    "xl/values.xml": text(`<rvData xmlns="${rich}"><rv s="0"><v>5</v><v>0</v></rv></rvData>`),
    "xl/structure.xml": text(
      `<rvStructures xmlns="${rich}"><s t="_localImage"><k n="CalcOrigin"/><k n="_rvRel:LocalImageIdentifier"/></s></rvStructures>`,
    ),
    "xl/pictures.xml":
      text(`<richValueRels xmlns="http://schemas.microsoft.com/office/spreadsheetml/2022/richvaluerel"
      xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><rel r:id="i"/></richValueRels>`),
    "xl/_rels/pictures.xml.rels": text(relationships("i image image.png")),
    "xl/image.png": new Uint8Array(),
  });
  const sheet = readSheet(
    new XlsxSource(new OfficePackage(file, defaultResourcePolicy), defaultResourcePolicy),
  );
  expect(sheet.rows[0]?.cells.map(({ value }) => value)).toEqual([
    { type: "text", text: "" },
    { type: "error", error: "#VALUE!" },
  ]);
  expect(elementsOn(sheet, "picture")).toMatchObject([
    { imagePath: "xl/image.png", mimeType: "image/png", keepsShape: true },
  ]);
  // The cell is merged with the one below.
  expect(sheet.objects[0]?.anchor).toMatchObject({
    from: { col: 0, row: 0 },
    to: { col: 1, row: 2 },
  });
});
