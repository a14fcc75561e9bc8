// A placeholder on a slide takes what it does not say itself from the placeholder of the
// same number on its layout, and that one from the placeholder of its kind on the master.

import type { Sourced } from "../drawing/drawing-context.ts";
import { attribute, child, descendant, type XmlElement } from "../xml/xml-element.ts";
import type { SheetView, TextKind } from "./slide-scope.ts";

interface Placeholder {
  readonly type: string;
  readonly index: string;
}

/** Of any drawing on a sheet. */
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
function masterKind(type: string): string {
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

export function textKind(placeholder: Placeholder | undefined): TextKind {
  if (!placeholder) return "free";
  const kind = masterKind(placeholder.type);
  return kind === "title" || kind === "body" ? kind : "other";
}

/** The drawing itself, then the placeholders that it stands for, nearest first. */
export function placeholderLayers(
  drawing: XmlElement,
  view: SheetView,
  below: readonly SheetView[],
): readonly [Sourced, ...Sourced[]] {
  const layers: [Sourced, ...Sourced[]] = [{ element: drawing, context: view.context }];
  let wanted = placeholderOf(drawing);
  for (const sheet of below) {
    const found = wanted && findPlaceholder(sheet, wanted);
    if (!found) continue;
    layers.push({ element: found, context: sheet.context });
    wanted = placeholderOf(found);
  }
  return layers;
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

function findPlaceholder({ origin, placeholders }: SheetView, wanted: Placeholder) {
  const kind = masterKind(wanted.type);
  if (origin === "master") return placeholders.get(`kind ${kind}`);
  return (
    placeholders.get(`kind ${kind} ${wanted.index}`) ??
    // Number 0 is what titles have, and whatever states none.
    (wanted.index === "0" ? undefined : placeholders.get(`number ${wanted.index}`)) ??
    placeholders.get(`type ${wanted.type}`) ??
    // Content of different types only shares its style, which the master gives as well.
    (kind === "body" ? undefined : placeholders.get(`kind ${kind}`))
  );
}

function drawingsOf(tree: XmlElement | undefined): XmlElement[] {
  return (
    tree?.children.flatMap((drawing) =>
      drawing.name === "p:grpSp" ? drawingsOf(drawing) : [drawing],
    ) ?? []
  );
}
