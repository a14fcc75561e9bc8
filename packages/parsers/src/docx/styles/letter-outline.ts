// Outlines and shadows of letters. They are written as those of drawings, with names of their
// own.

import type { Shadow } from "@orvane/core/drawingml/effect-records";
import { type ColorContext, opaqueHex, readColor } from "../../drawing/colours.ts";
import { readShadow } from "../../drawing/effects.ts";
import { emuAttribute } from "../../drawing/measures.ts";
import { child, type XmlElement } from "../../xml/xml-element.ts";

export interface LetterOutline {
  readonly widthPt: number;
  readonly color: string;
}

/** Reads a `w14:textOutline`. If it has several colours, the first stands for all. */
export function readLetterOutline(
  element: XmlElement,
  context: ColorContext,
): LetterOutline | "none" {
  const line = asDrawing(element);
  const gradient = child(child(line, "a:gradFill"), "a:gsLst")?.children[0];
  const color = readColor(child(line, "a:solidFill") ?? gradient, context);
  if (!color) return "none";
  return { widthPt: Math.max(0, emuAttribute(line, "w") ?? 0) / 12_700, color: opaqueHex(color) };
}

/** Reads a `w14:shadow`. */
export function readLetterShadow(element: XmlElement, context: ColorContext): Shadow | "none" {
  if (element.children.length === 0) return "none";
  const shadow = readShadow(asDrawing(element), context);
  // Here the file says how much is let through.
  return { ...shadow, alpha: shadow.alpha === 1 ? 1 : 1 - shadow.alpha };
}

function asDrawing({ name, attributes, children, text }: XmlElement): XmlElement {
  const plain = (own: string) => own.replace("w14:", "");
  return {
    name: `a:${plain(name)}`,
    attributes: new Map(Array.from(attributes, ([own, value]) => [plain(own), value])),
    children: children.map(asDrawing),
    text,
  };
}
