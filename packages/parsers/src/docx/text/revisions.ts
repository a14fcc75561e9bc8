// Who has changed something, and how.

import type { Revision } from "@orvane/core/models/word-text";
import { attribute, type XmlElement } from "../../xml/xml-element.ts";

export function readRevision(element: XmlElement): Revision {
  const kinds = {
    "w:ins": "insertion",
    "w:del": "deletion",
    "w:cellDel": "deletion",
    "w:moveFrom": "moveFrom",
    "w:moveTo": "moveTo",
    "w:rPrChange": "formatting",
    "w:pPrChange": "formatting",
  } as const;
  const kind = element.name in kinds ? kinds[element.name as keyof typeof kinds] : "insertion";
  return {
    kind,
    author: attribute(element, "w:author"),
    date: attribute(element, "w:date"),
  };
}
