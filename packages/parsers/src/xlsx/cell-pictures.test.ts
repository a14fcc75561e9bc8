/*
 * Checks that pictures and texts which a workbook keeps in separate parts end up in the cells that
 * refer to them. Each test writes the markup of a sheet and its extra parts, has sheetWith pack
 * them into a workbook and read it back, and then compares the values of the cells with the
 * pictures laid over the sheet. Both tests also have a cell that leads to no such part and must
 * keep what it stores.
 */
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import { OfficePackage } from "../package/office-package.ts";
import { relationships } from "../package/zip-parts.fixture.ts";
import { elementsOn, readSheet, workbookFile } from "./workbook.fixture.ts";
import { XlsxSource } from "./xlsx-source.ts";

const rich = "http://schemas.microsoft.com/office/spreadsheetml/2017/richdata";
const main = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";

const text = (markup: string) => new TextEncoder().encode(markup);

/** Reads a sheet of a workbook that has more parts than usual. */
function sheetWith(cells: string, added: string, parts: Record<string, Uint8Array<ArrayBuffer>>) {
  // An ordinary workbook is unpacked and packed again with the added parts, which replace usual
  // ones of the same path. The relationships of the workbook are written last, so they hold the
  // old entries as well as the new. From the added list everything up to its opening tag is cut;
  // the rest, with its closing tag, takes the place of the old closing tag.
  const usual = unzipSync(workbookFile({ sheets: [cells] }));
  const names = new TextDecoder().decode(usual["xl/_rels/workbook.xml.rels"]);
  const file = zipSync({
    ...usual,
    ...parts,
    "xl/_rels/workbook.xml.rels": text(
      names.replace("</Relationships>", added.replace(/^.*?<Relationships[^>]*>/s, "")),
    ),
  });
  return readSheet(
    new XlsxSource(new OfficePackage(file, defaultResourcePolicy), defaultResourcePolicy),
  );
}

test("a picture stands in its cell in place of the formula that names it", () => {
  const cell = (name: string) =>
    `<c t="str"><f>_xlfn.DISPIMG("${name}",1)</f><v>=DISPIMG("${name}",1)</v></c>`;
  // Only ID_A has a picture in the added part. ID_B has none, so its stored text has to stay.
  const sheet = sheetWith(
    `<sheetData><row>${cell("ID_A")}${cell("ID_B")}</row></sheetData>`,
    relationships("p cellImage pictures.xml"),
    {
      "xl/pictures.xml": text(`<own:cellImages xmlns:own="urn:own"
        xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing"
        xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"
        xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><own:cellImage><xdr:pic>
        <xdr:nvPicPr><xdr:cNvPr id="2" name="ID_A"/></xdr:nvPicPr>
        <xdr:blipFill><a:blip r:embed="i"/></xdr:blipFill></xdr:pic></own:cellImage></own:cellImages>`),
      "xl/_rels/pictures.xml.rels": text(relationships("i image image.png")),
      "xl/image.png": new Uint8Array(),
    },
  );
  expect(sheet.rows[0]?.cells.map(({ value }) => value)).toEqual([
    { type: "text", text: "" },
    { type: "text", text: '=DISPIMG("ID_B",1)' },
  ]);
  expect(elementsOn(sheet, "picture")).toMatchObject([{ imagePath: "xl/image.png" }]);
});

test("a picture or a text stands in its cell in place of the error", () => {
  // The number in vm, which counts from 1, is all that tells these errors apart. The middle cell
  // has none and remains an error.
  const error = (more: string) => `<c t="e" ${more}><v>#VALUE!</v></c>`;
  const cells = `<sheetData><row ht="30">${error('vm="1"')}${error("")}${error('vm="2"')}</row></sheetData><mergeCells><mergeCell ref="A1:A2"/></mergeCells>`;
  const added = relationships(
    "m sheetMetadata metadata.xml",
    "v rdRichValue values.xml",
    "s rdRichValueStructure structure.xml",
    "p richValueRel pictures.xml",
  );
  // For vm="1" the way leads through the first valueMetadata entry to the first rich value. Its
  // structure 0 names the second of its values, 0, as the place of the picture in the list of
  // relationships, where "i" stands for image.png. For vm="2" it leads to the second rich value,
  // whose structure names "Peru" as the text to show. The type XLDAPR comes first so that t="2"
  // has to pick the right one.
  const sheet = sheetWith(cells, added, {
    "xl/metadata.xml": text(`<metadata xmlns="${main}" xmlns:xlrd="${rich}">
      <metadataTypes><metadataType name="XLDAPR"/><metadataType name="XLRICHVALUE"/></metadataTypes>
      <futureMetadata name="XLRICHVALUE"><bk><extLst><ext><xlrd:rvb i="0"/></ext></extLst></bk>
      <bk><extLst><ext><xlrd:rvb i="1"/></ext></extLst></bk></futureMetadata>
      <valueMetadata><bk><rc t="2" v="0"/></bk><bk><rc t="2" v="1"/></bk></valueMetadata></metadata>`),
    "xl/values.xml": text(
      `<rvData xmlns="${rich}"><rv s="0"><v>5</v><v>0</v></rv><rv s="1"><v>Peru</v></rv></rvData>`,
    ),
    "xl/structure.xml": text(
      `<rvStructures xmlns="${rich}"><s t="_localImage"><k n="CalcOrigin"/><k n="_rvRel:LocalImageIdentifier"/></s><s t="_linkedentity2"><k n="_DisplayString"/></s></rvStructures>`,
    ),
    "xl/pictures.xml":
      text(`<richValueRels xmlns="http://schemas.microsoft.com/office/spreadsheetml/2022/richvaluerel"
      xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><rel r:id="i"/></richValueRels>`),
    "xl/_rels/pictures.xml.rels": text(relationships("i image image.png")),
    "xl/image.png": new Uint8Array(),
  });
  expect(sheet.rows[0]?.cells.map(({ value }) => value)).toEqual([
    { type: "text", text: "" },
    { type: "error", error: "#VALUE!" },
    { type: "text", text: "Peru" },
  ]);
  // The picture has left an empty text in its cell, and there is just one: "Peru" brings none
  // along.
  expect(elementsOn(sheet, "picture")).toMatchObject([
    { imagePath: "xl/image.png", mimeType: "image/png", keepsShape: true },
  ]);
  // The cell is merged with the one below.
  expect(sheet.objects[0]?.anchor).toMatchObject({
    from: { col: 0, row: 0 },
    to: { col: 1, row: 2 },
  });
});
