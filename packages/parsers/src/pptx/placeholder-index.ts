// Finds the placeholders of a layout or master, which slides refer to by kind and number.

import { attribute, child, descendant, type XmlElement } from "../xml/xml-element.ts";

export interface Placeholder {
  readonly type: string;
  readonly index: string;
}

/** Any drawing on a sheet may be a placeholder. */
export function placeholderOf(drawing: XmlElement): Placeholder | undefined {
  const owner = drawing.children.find(({ name }) => /^p:nv\w+Pr$/.test(name));
  const element = child(child(owner, "p:nvPr"), "p:ph");
  return (
    element && {
      type: attribute(element, "type") ?? "obj",
      index: attribute(element, "idx") ?? "0",
    }
  );
}

/** The kind that a master knows: it has one placeholder each for titles and for all content. */
export function masterKind(type: string): string {
  switch (type) {
    case "title":
    case "ctrTitle":
      return "title";
    case "dt":
    case "ftr":
    case "sldNum":
    case "hdr":
      return type;
    default:
      return "body";
  }
}

/** The placeholders of a layout or master by the ways in which they are looked for. */
export type PlaceholderIndex = ReadonlyMap<string, XmlElement>;

export function indexPlaceholders(sheet: XmlElement): PlaceholderIndex {
  const index = new Map<string, XmlElement>();
  const add = (key: string, drawing: XmlElement) => {
    if (!index.has(key)) index.set(key, drawing);
  };
  for (const drawing of drawingsOf(descendant(sheet, "p:cSld", "p:spTree"))) {
    const placeholder = placeholderOf(drawing);
    if (!placeholder) continue;
    const kind = masterKind(placeholder.type);
    add(`kind ${kind} ${placeholder.index}`, drawing);
    add(`number ${placeholder.index}`, drawing);
    add(`type ${placeholder.type}`, drawing);
    add(`kind ${kind}`, drawing);
  }
  return index;
}

function drawingsOf(tree: XmlElement | undefined): XmlElement[] {
  return (
    tree?.children.flatMap((drawing) =>
      drawing.name === "p:grpSp" ? drawingsOf(drawing) : [drawing],
    ) ?? []
  );
}
