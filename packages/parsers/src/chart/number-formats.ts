// Format codes of axes and labels. Many follow the format of the data that they show.

import { attribute, booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";

/** Reads the format code of an axis or a label; nothing when it follows the data. */
export function readFormatCode(owner: XmlElement | undefined): string | undefined {
  const format = child(owner, "c:numFmt");
  return booleanAttribute(format, "sourceLinked") ? undefined : attribute(format, "formatCode");
}
