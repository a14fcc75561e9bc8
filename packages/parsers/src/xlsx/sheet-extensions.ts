// What newer programs add to a sheet stands behind it, in elements of their own that are
// built like the older ones. Here they get the older names, so that one reader serves both.

import { entryOf } from "@orvane/core/entry-of";
import { extensionOf } from "../xml/extensions.ts";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";

export function readExtensions(sheet: XmlElement, name: string): XmlElement[] {
  const extensions = childrenOf(child(sheet, "x:extLst"), "x:ext");
  return extensions.flatMap((extension) => childrenOf(extension, `x14:${name}`)).map(asOlder);
}

const olderNames: Readonly<Record<string, string>> = {
  "xm:f": "x:formula",
  "xm:sqref": "x:sqref",
};

function asOlder(element: XmlElement): XmlElement {
  const name = entryOf(olderNames, element.name) ?? element.name.replace(/^x14:/, "x:");
  return { ...element, name, children: element.children.map(asOlder) };
}

/** An older rule names the newer one that says more of it. */
export function extensionId(rule: XmlElement): string | undefined {
  return extensionOf(rule, "x14:id")?.text.trim();
}

/** Ranges are an attribute of older elements, and a text in newer ones. */
export const rangesText = (element: XmlElement): string =>
  attribute(element, "sqref") ?? child(element, "x:sqref")?.text ?? "";
