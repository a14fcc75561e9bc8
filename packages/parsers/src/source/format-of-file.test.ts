/*
 * Gives formatOfFile small packages made here and stored older files. The answer must come from
 * the content: a package by the type of its main part, an older file by its streams, and anything
 * else as undefined.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { relationships, zipParts } from "../package/zip-parts.fixture.ts";
import { formatOfFile } from "./format-of-file.ts";

/**
 * Only the content type varies. The part is called main.xml each time, so its name can't give the
 * format away.
 */
function packageOf(mainType: string): Uint8Array {
  return zipParts({
    "[Content_Types].xml": `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Override PartName="/main.xml" ContentType="application/vnd.${mainType}.main+xml"/></Types>`,
    "_rels/.rels": relationships("r1 officeDocument main.xml"),
    "main.xml": "<a/>",
  });
}
const office = "openxmlformats-officedocument";
const fixture = (name: string) => readFileSync(new URL(`../${name}`, import.meta.url));

// The other ZIP file has a path typical of documents but no relationships, so it stays unknown.
test.each([
  ["a document", packageOf(`${office}.wordprocessingml.document`), "docx"],
  ["slides with macros", packageOf("ms-powerpoint.presentation.macroEnabled"), "pptx"],
  ["a template of workbooks", packageOf(`${office}.spreadsheetml.template`), "xlsx"],
  ["an older document", fixture("doc/fixtures/plan.doc"), "docx"],
  ["older slides", fixture("ppt/fixtures/plans.ppt"), "pptx"],
  ["another ZIP file", zipParts({ "word/document.xml": "<a/>" }), undefined],
  ["nothing", new Uint8Array(), undefined],
])("%s is told by what it holds", (_name, bytes, format) => {
  expect(formatOfFile(bytes)).toBe(format);
});
