// A placeholder on a slide takes what it does not say itself from the placeholder of the
// same number on its layout, and that one from the placeholder of its kind on the master.

import type { Sourced } from "../drawing/drawing-context.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { masterKind, type Placeholder, placeholderOf } from "./placeholder-index.ts";
import type { SheetView, TextKind } from "./slide-scope.ts";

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
