// Later editions put what the first one had no element for into a list at the end.

import { child, childrenOf, type XmlElement } from "../xml/xml-element.ts";

export function extensionOf(owner: XmlElement, name: string): XmlElement | undefined {
  for (const extension of childrenOf(child(owner, "c:extLst"), "c:ext")) {
    const element = child(extension, name);
    if (element) return element;
  }
  return undefined;
}
