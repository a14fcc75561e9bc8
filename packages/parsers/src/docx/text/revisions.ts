// Who has changed something, and how.

import { entryOf } from "@orvane/core/entry-of";
import type { Revision } from "@orvane/core/models/word-text";
import { attribute, child, type XmlElement } from "../../xml/xml-element.ts";

/**
 * An element name without an entry here is read as an insertion by readRevision.
 */
const kinds: Readonly<Record<string, Revision["kind"]>> = {
  "w:ins": "insertion",
  "w:del": "deletion",
  "w:cellDel": "deletion",
  "w:moveFrom": "moveFrom",
  "w:moveTo": "moveTo",
  "w:rPrChange": "formatting",
  "w:pPrChange": "formatting",
};

/** What properties say of a change. The first of the names counts. */
export function revisionIn(
  properties: XmlElement | undefined,
  ...names: readonly string[]
): Revision | undefined {
  // The order of the arguments decides, not that of the children: the first name that has a child
  // wins.
  const changed = names.map((name) => child(properties, name)).find(Boolean);
  // Without a change this is undefined, and readRun then passes on its outer setting as it is.
  return changed && readRevision(changed);
}

export function readRevision(element: XmlElement): Revision {
  return {
    kind: entryOf(kinds, element.name) ?? "insertion",
    author: attribute(element, "w:author"),
    date: attribute(element, "w:date"),
  };
}
