// Borders of paragraphs, runs, tables and pages.

import type { Border } from "@orvane/core/models/word-text";
import type { ColorContext } from "../../drawing/colours.ts";
import { attribute, child, numberAttribute, type XmlElement } from "../../xml/xml-element.ts";
import { eighthsAttribute } from "../word-values.ts";
import { lineColor, plainColor, readWordColor } from "./word-colours.ts";

/** The thinnest line there is, for those that say no width, or 0. */
const USUAL_WIDTH_PT = 0.25;

export function readBorder(element: XmlElement, context: ColorContext): Border {
  const color = plainColor(readWordColor(element, lineColor, context));
  const space = numberAttribute(element, "w:space");
  const style = attribute(element, "w:val") ?? "none";
  const usualWidth = style === "none" || style === "nil" ? 0 : USUAL_WIDTH_PT;
  return {
    style,
    width: Math.max(0, eighthsAttribute(element, "w:sz") || usualWidth),
    ...(space !== undefined && { space }),
    ...(color !== undefined && { color }),
  };
}

/** The sides that the element states, by the names of the records. */
export function readSides<Side extends string>(
  element: XmlElement | undefined,
  names: Readonly<Record<Side, readonly string[]>>,
  context: ColorContext,
): Partial<Record<Side, Border>> {
  const sides: Partial<Record<Side, Border>> = {};
  if (!element) return sides;
  for (const side in names) {
    for (const name of names[side]) {
      const border = child(element, name);
      if (border) sides[side] = readBorder(border, context);
    }
  }
  return sides;
}
