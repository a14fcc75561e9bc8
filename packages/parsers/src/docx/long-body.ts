// The main part for those who may want only the beginning of its text: the body is read as
// far as they ask, and once. What tells of the whole document, its sections, is found first.

import type { OfficeParts } from "../package/office-package.ts";
import { isDamage } from "../source/coded-failure.ts";
import { type MainXml, readWhole } from "./document-file.ts";
import { showsChange } from "./find-revisions.ts";
import { wrappers } from "./text/blocks.ts";
import { isBinding } from "./text/bound-controls.ts";

export function readLongBody(file: OfficeParts, part: string): MainXml {
  // To read the part a second time takes longer than to look through it.
  let isChanged: boolean | undefined;
  try {
    const long = file.readLongXml?.(part, "w:body", {
      wrappers,
      staysWhole: isBinding,
      keep(body, prefix) {
        isChanged = showsChange(body);
        return sectionEnds(body, prefix);
      },
    });
    return long ? { ...long, isChanged, children: begun(long.children) } : readWhole(file, part);
  } catch (failure) {
    if (!isDamage(failure)) throw failure;
    // The end of a section may rely on a prefix that its paragraph declares.
    return readWhole(file, part);
  }
}

/** A text that is damaged near its beginning fails here, before anybody has seen any of it. */
function begun<Item>(items: Iterable<Item>): Iterable<Item> {
  const rest = items[Symbol.iterator]();
  const first = rest.next();
  return (function* () {
    for (let next = first; !next.done; next = rest.next()) yield next.value;
  })();
}

/** An empty paragraph for each section that ends with one, and the last section. */
function sectionEnds(body: string, prefix: string): string {
  const [paragraph, properties] = [`${prefix}p`, `${prefix}pPr`];
  // Some programs add paragraphs behind the last section, and mean them to belong to it.
  const blocks = "p|tbl|sdt|altChunk|bookmarkStart|bookmarkEnd";
  const behindLast = new RegExp(`\\s*(?:$|<${prefix}(?:${blocks})[\\s/>])`, "y");
  let ends = "";
  let last = "";
  let depth = 0;
  let start = 0;
  const tags = new RegExp(`</?${prefix}sectPr(?:\\s[^<>]*)?/?>`, "g");
  for (const { 0: tag, index } of body.matchAll(tags)) {
    const isEnd = tag.startsWith("</");
    // A section that was changed holds its earlier self.
    if (!isEnd && depth++ === 0) start = index;
    if ((!isEnd && !tag.endsWith("/>")) || --depth !== 0) continue;
    const end = index + tag.length;
    const section = body.slice(start, end);
    behindLast.lastIndex = end;
    if (behindLast.test(body)) last = section;
    else ends += `<${paragraph}><${properties}>${section}</${properties}></${paragraph}>`;
  }
  return ends + last;
}
