// Fills, outlines and shadows of letters. They are written as those of drawings, with names of their
// own.

import type { Shadow } from "@orvane/core/drawingml/effect-records";
import { type ColorContext, opaqueHex, readColor } from "../../drawing/colours.ts";
import { readShadow } from "../../drawing/effects.ts";
import { emuAttribute } from "../../drawing/measures.ts";
import { attribute, child, type XmlElement } from "../../xml/xml-element.ts";

export interface LetterOutline {
  readonly widthPt: number;
  readonly color: string;
  readonly dashStyle?: string;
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
  const dashStyle = attribute(child(line, "a:prstDash"), "val");
  return {
    widthPt: Math.max(0, emuAttribute(line, "w") ?? 0) / 12_700,
    color: opaqueHex(color),
    ...(dashStyle && dashStyle !== "solid" && { dashStyle }),
  };
}

/**
 * Reads the one colour of a `w14:textFill`. What shines through it is taken for white. Letters of
 * several colours have none here: their run names the one that stands for all.
 */
export function readLetterFill(element: XmlElement, context: ColorContext): string | undefined {
  const color = readColor(child(asDrawing(element), "a:solidFill"), context);
  if (!color) return undefined;
  const share = opacityOf(color.alpha);
  const mix = (channel: number) => channel * share + 255 * (1 - share);
  return opaqueHex({ r: mix(color.r), g: mix(color.g), b: mix(color.b), alpha: 1 });
}

/** Here the file says how much is let through. */
function opacityOf(alpha: number): number {
  return alpha === 1 ? 1 : 1 - alpha;
}

/** Reads a `w14:shadow`. */
export function readLetterShadow(element: XmlElement, context: ColorContext): Shadow | "none" {
  if (element.children.length === 0) return "none";
  const shadow = readShadow(asDrawing(element), context);
  return { ...shadow, alpha: opacityOf(shadow.alpha) };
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
