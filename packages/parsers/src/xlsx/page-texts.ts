// What stands above and below a sheet on paper: "&L&"Arial"Confidential&R&P" is a text at the
// left, and the number of the page at the right.

import { child } from "../xml/xml-element.ts";
import type { WorkbookFile } from "./workbook-file.ts";

export interface PageTexts {
  readonly header: string;
  readonly footer: string;
}

export function readPageTexts({ file }: WorkbookFile, sheetPart: string): PageTexts {
  const { tree } = file.readLongXml(sheetPart, "x:sheetData", { item: "row" });
  const texts = child(tree, "x:headerFooter");
  return pageTexts(
    child(texts, "x:oddHeader")?.text ?? "",
    child(texts, "x:oddFooter")?.text ?? "",
  );
}

export const pageTexts = (header: string, footer: string): PageTexts => ({
  header: plainText(header),
  footer: plainText(footer),
});

/** No text of a file holds it. */
const AMPERSAND = "\0";

/** Page numbers, dates and names, which everybody sees anyhow. */
const computed = /&[PNDTAFZ]/gi;

const look = /&(?:"[^"]*"|\d+|K[\dA-F]{6}|K\d\d[+-]\d{3}|[BIUESXYG])/gi;

/** Parts that hold nothing of their own are left out. */
const plainText = (written: string): string =>
  written
    // A sign that stands for itself begins no code.
    .replaceAll("&&", AMPERSAND)
    .split(/&[LCR]/)
    .map((part) => part.replace(look, "").replace(computed, "…"))
    .filter((part) => /[^\s…/-]/.test(part))
    .map((part) => part.replaceAll(AMPERSAND, "&").replace(/\s+/g, " ").trim())
    .join(" / ");
