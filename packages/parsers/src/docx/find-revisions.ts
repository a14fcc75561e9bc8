// Whether a text holds tracked changes that a reader could see, which has to be known before its
// first page is laid out. The markup is looked through, since reading all of it takes longer.

import { decodeXml } from "../xml/decode-xml.ts";
import type { DocumentFile } from "./document-file.ts";

const stories = ["header", "footer", "footnotes", "endnotes"];

/**
 * An insertion shows by the text in it. New ends of paragraphs, which hold none, look like others;
 * so do ends whose look was changed, while text follows behind the look of its own run.
 */
const shownChange =
  /<(?:[^\s<>/:]+:)?(?:(?:ins|moveTo)(?:\s[^<>]*)?(?<!\/)>|(?:del|moveFrom|cellDel|pPrChange)[\s/>])|<\/(?:[^\s<>/:]+:)?rPrChange>\s*<\/(?:[^\s<>/:]+:)?rPr>\s*<[^/]/;

export function showsChange(markup: string): boolean {
  return shownChange.test(markup);
}

export function holdsRevisions({ file, body }: Pick<DocumentFile, "file" | "body">): boolean {
  if (file.hasRevisions !== undefined) return file.hasRevisions;
  const main = file.relationshipsOf("").firstPart("officeDocument");
  if (main === undefined) return false;
  const parts = new Set(file.relationshipsOf(main).partsOfKind(...stories));
  const isChanged = (part: string) => showsChange(decodeXml(file.read(part)));
  return (body.isChanged ?? isChanged(main)) || [...parts].some(isChanged);
}
