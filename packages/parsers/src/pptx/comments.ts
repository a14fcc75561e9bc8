// Comments of a slide. Older files number the comments of each author and measure places
// in 576ths of an inch; newer ones give each comment an identifier, keep its answers
// inside it, and say what it is attached to.

import type { SlideComment } from "@orvane/core/models/slide";
import { emuAttribute } from "../drawing/measures.ts";
import { extensionOf } from "../xml/extensions.ts";
import {
  attribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";
import type { DeckFile } from "./deck-file.ts";
import { bodyWords } from "./notes.ts";

/**
 * Comes to 1587.5 EMU, so a stored place of 10 is 15,875 EMU.
 */
const EMU_PER_OLDER_UNIT = 914_400 / 576;

/**
 * Gives undefined and not an empty list, also when there are comment parts that hold no comment.
 */
export function readSlideComments(deck: DeckFile, slide: string): SlideComment[] | undefined {
  const parts = deck.file.relationshipsOf(slide).partsOfKind("comments");
  const comments = parts.flatMap((part) => readList(deck.file.readXml(part), deck));
  return comments.length > 0 ? comments : undefined;
}

/**
 * Looks for both kinds under the same root; a kind that is absent adds nothing.
 */
function readList(list: XmlElement, deck: DeckFile): SlideComment[] {
  return [
    ...childrenOf(list, "p:cm").map((comment) => readOlder(comment, deck)),
    ...childrenOf(list, "p188:cm").flatMap((comment) => readNewer(comment, deck)),
  ];
}

/**
 * Numbers repeat between authors, so only both together name a comment, such as 2:7. The reference
 * to a parent has the same two attributes, and thus gives the very id under which the parent was
 * read.
 */
function olderId(element: XmlElement): string {
  return `${attribute(element, "authorId") ?? ""}:${attribute(element, "idx") ?? ""}`;
}

function readOlder(comment: XmlElement, deck: DeckFile): SlideComment {
  const place = child(comment, "p:pos");
  const parent = child(extensionOf(comment, "p15:threadingInfo"), "p15:parentCm");
  return {
    id: olderId(comment),
    ...(parent && { parentId: olderId(parent) }),
    author: deck.authors.get(attribute(comment, "authorId") ?? ""),
    date: attribute(comment, "dt"),
    text: child(comment, "p:text")?.text ?? "",
    x: (numberAttribute(place, "x") ?? 0) * EMU_PER_OLDER_UNIT,
    y: (numberAttribute(place, "y") ?? 0) * EMU_PER_OLDER_UNIT,
  };
}

/**
 * Flattens a thread: the opening comment first, then its answers, each pointing back to it.
 */
function readNewer(comment: XmlElement, deck: DeckFile): SlideComment[] {
  const place = child(comment, "p188:pos");
  const position = { x: emuAttribute(place, "x") ?? 0, y: emuAttribute(place, "y") ?? 0 };
  const anchors = readAnchors(comment);
  // Answers get the place of the opening comment, for it is read once, outside. It is taken as
  // EMU, without the factor of the older kind.
  const read = (element: XmlElement): SlideComment => ({
    id: attribute(element, "id") ?? "",
    author: deck.authors.get(attribute(element, "authorId") ?? ""),
    date: attribute(element, "created"),
    text: bodyWords(child(element, "p188:txBody")),
    status: attribute(element, "status"),
    ...position,
  });
  // Only the opening comment carries anchors; answers are tied to it by `parentId` alone.
  const opening = { ...read(comment), ...(anchors.length > 0 && { anchors }) };
  const answers = childrenOf(child(comment, "p188:replyLst"), "p188:reply");
  return [opening, ...answers.map((answer) => ({ ...read(answer), parentId: opening.id }))];
}

type Anchor = NonNullable<SlideComment["anchors"]>[number];

const anchorTypes: ReadonlyMap<string, Anchor["type"]> = new Map([
  ["ac:deMkLst", "drawingElement"],
  ["ac:txMkLst", "textRange"],
  ["pc:sldMkLst", "slide"],
]);

/**
 * Children with names that the map lacks, such as the text or the replies, yield no anchor.
 */
function readAnchors(comment: XmlElement): Anchor[] {
  return comment.children.flatMap((monikers): Anchor[] => {
    const type = anchorTypes.get(monikers.name);
    if (!type) return [];
    // The last id wins, as monikers run from the outer thing to the inner one. Those without an id
    // are passed over, and if none has one the anchor has a type only.
    const elementId = monikers.children
      .filter(({ name }) => name.startsWith("ac:"))
      .map((moniker) => attribute(moniker, "id"))
      .findLast((id) => id !== undefined);
    return [{ type, ...(elementId !== undefined && { elementId }) }];
  });
}
