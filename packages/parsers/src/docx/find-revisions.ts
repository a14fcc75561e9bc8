// Whether a text holds tracked changes that a reader could see, which has to be known before its
// first page is laid out. The markup is looked through, since reading all of it takes longer.

import type { OfficeParts } from "../package/office-package.ts";
import { decodeXml } from "../xml/decode-xml.ts";

const stories: ReadonlySet<string> = new Set(["header", "footer", "footnotes", "endnotes"]);

/**
 * An insertion shows by the text in it. New ends of paragraphs, which hold none, look like others;
 * so do ends whose look was changed, while text follows behind the look of its own run.
 */
const shownChange =
  /<(?:[^\s<>/:]+:)?(?:(?:ins|moveTo)(?:\s[^<>]*)?(?<!\/)>|(?:del|moveFrom|cellDel|pPrChange)[\s/>])|<\/(?:[^\s<>/:]+:)?rPrChange>\s*<\/(?:[^\s<>/:]+:)?rPr>\s*<[^/]/;

export function holdsRevisions(file: OfficeParts): boolean {
  if (file.hasRevisions !== undefined) return file.hasRevisions;
  const main = file.relationshipsOf("").firstPart("officeDocument");
  if (main === undefined) return false;
  const parts = file
    .relationshipsOf(main)
    .all.flatMap(({ kind, part }) => (part !== undefined && stories.has(kind) ? part : []));
  return [main, ...new Set(parts)].some((part) => shownChange.test(decodeXml(file.read(part))));
}
