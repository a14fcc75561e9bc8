// Comments. Which comment answers which, and whether a talk is settled, stands in a part
// of its own that refers to the last paragraph of each comment.

import { type Comment, DRAWING_IN_COMMENT } from "@orvane/core/models/word-document";
import { attribute, booleanAttribute, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import type { DocumentFile } from "./document-file.ts";
import { blockElements } from "./text/blocks.ts";

export function readComments(document: DocumentFile): Comment[] | undefined {
  const comments = childrenOf(document.readFirst("comments"), "w:comment");
  if (comments.length === 0) return undefined;
  const threads = new Map(
    childrenOf(document.readFirst("commentsExtended"), "w15:commentEx").map((entry) => [
      attribute(entry, "w15:paraId"),
      entry,
    ]),
  );
  const ids = new Map(
    comments.map((comment) => [lastParagraphId(comment), document.idOf(comment)]),
  );
  return comments.map((comment) => {
    const thread = threads.get(lastParagraphId(comment));
    const parent = attribute(thread, "w15:paraIdParent");
    return {
      id: document.idOf(comment),
      parentId: parent === undefined ? undefined : ids.get(parent),
      author: attribute(comment, "w:author"),
      // It is what the author's clock showed. Word puts a "Z" behind it in every country.
      date: attribute(comment, "w:date")?.replace(/(Z|[+-]\d\d:\d\d)$/, ""),
      paragraphs: paragraphsOf(comment).map(plainText),
      resolved: booleanAttribute(thread, "w15:done") || undefined,
    };
  });
}

function paragraphsOf(comment: XmlElement): XmlElement[] {
  return blockElements(comment).filter(({ name }) => name === "w:p");
}

function lastParagraphId(comment: XmlElement): string | undefined {
  return attribute(paragraphsOf(comment).at(-1), "w14:paraId");
}

function plainText(element: XmlElement): string {
  switch (element.name) {
    case "w:t":
      return element.text;
    case "w:tab":
      return "\t";
    case "w:br":
    case "w:cr":
      return "\n";
    case "w:drawing":
    case "w:pict":
    case "w:object":
      return DRAWING_IN_COMMENT;
    case "w:pPr":
    case "w:rPr":
      return "";
    default:
      return element.children.map(plainText).join("");
  }
}
