// Later editions put what the first one had no element for into a list at the end.

import { child, type XmlElement } from "./xml-element.ts";

export function extensionOf(owner: XmlElement | undefined, name: string): XmlElement | undefined {
  const list = owner?.children.find((element) => element.name.endsWith(":extLst"));
  return list?.children.map((extension) => child(extension, name)).find(Boolean);
}
