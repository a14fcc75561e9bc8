// Comments, which a later version of the program has added to slides.

import { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { PptRecord, pptType, taggedData } from "./ppt-records.ts";

/** A `p:cmLst`, where authors go by their names; undefined for a slide without comments. */
export function commentsMarkup(slide: PptRecord): XmlElement | undefined {
  const stored = taggedData(slide, "___PPT10")?.all(pptType.comment) ?? [];
  if (stored.length === 0) return undefined;
  const comments = stored.map((record) => {
    const comment = new PptRecord(record);
    const facts = new StreamBytes(comment.find(pptType.commentFacts)?.data ?? new Uint8Array());
    const attributes = { authorId: comment.text(0), idx: facts.long(0), dt: dateOf(facts) };
    return element("p:cm", attributes, [
      element("p:pos", { x: facts.signedLong(20), y: facts.signedLong(24) }),
      element("p:text", {}, comment.text(1) ?? ""),
    ]);
  });
  return element("p:cmLst", {}, comments);
}

/** Year, month, weekday, day, hour, minute and second. */
function dateOf(facts: StreamBytes): string {
  const part = (index: number) => String(facts.word(4 + index * 2)).padStart(2, "0");
  return `${part(0)}-${part(1)}-${part(3)}T${part(4)}:${part(5)}:${part(6)}`;
}

/** Those who commented, under the names that comments know them by. */
export function authorsMarkup(lists: readonly XmlElement[]): XmlElement {
  const names = new Set(
    lists.flatMap((list) => list.children.map((comment) => comment.attributes.get("authorId"))),
  );
  return element(
    "p:cmAuthorLst",
    {},
    [...names].map((name) => element("p:cmAuthor", { id: name, name })),
  );
}
