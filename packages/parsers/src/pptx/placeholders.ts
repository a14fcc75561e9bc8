// A placeholder on a slide takes what it does not say itself from the placeholder of the
// same number on its layout, and that one from the placeholder of its kind on the master.

import type { Sourced } from "../drawing/drawing-context.ts";
import { attribute, child, type XmlElement } from "../xml/xml-element.ts";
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

function findPlaceholder(sheet: SheetView, wanted: Placeholder): XmlElement | undefined {
  const all = drawingsOf(child(child(sheet.root, "p:cSld"), "p:spTree"));
  const best = (fits: (candidate: Placeholder) => boolean) =>
    all.find((drawing) => {
      const candidate = placeholderOf(drawing);
      return candidate !== undefined && fits(candidate);
    });
  const isSameKind = ({ type }: Placeholder) => masterKind(type) === masterKind(wanted.type);
  if (sheet.origin === "master") return best(isSameKind);
  return (
    best((candidate) => candidate.index === wanted.index && isSameKind(candidate)) ??
    // Number 0 is what titles have, and whatever states none.
    (wanted.index === "0" ? undefined : best(({ index }) => index === wanted.index)) ??
    best(({ type }) => type === wanted.type) ??
    // Content of different types only shares its style, which the master gives as well.
    (masterKind(wanted.type) === "body" ? undefined : best(isSameKind))
  );
}

function drawingsOf(tree: XmlElement | undefined): XmlElement[] {
  return (
    tree?.children.flatMap((drawing) =>
      drawing.name === "p:grpSp" ? drawingsOf(drawing) : [drawing],
    ) ?? []
  );
}
