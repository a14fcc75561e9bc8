// Values as word-processing markup writes them: an element for each property, its value
// in `w:val`. Lengths become points, whether a file gives twentieths of a point, half
// points, or a number with a unit.

import { lengthOf } from "../vml/style-text.ts";
import { attribute, booleanAttribute, child, type XmlElement } from "../xml/xml-element.ts";

export function valueIn(element: XmlElement | undefined): string | undefined {
  return attribute(element, "w:val");
}

/** The value of a property element among the children of `parent`. */
export function propertyValue(parent: XmlElement | undefined, name: string): string | undefined {
  return valueIn(child(parent, name));
}

/** Whether a property that is on by its mere presence is on; nothing when it is not stated. */
export function isOn(element: XmlElement | undefined): boolean | undefined {
  return element && (booleanAttribute(element, "w:val") ?? true);
}

export function switchOf(parent: XmlElement | undefined, name: string): boolean | undefined {
  return isOn(child(parent, name));
}

/** Reads a length in twentieths of a point. */
export function twipsAttribute(element: XmlElement | undefined, name: string): number | undefined {
  return lengthOf(attribute(element, name), 1 / 20);
}

export function halfPointsAttribute(
  element: XmlElement | undefined,
  name: string,
): number | undefined {
  return lengthOf(attribute(element, name), 1 / 2);
}

/** Reads a width of borders, which files give in eighths of a point. */
export function eighthsAttribute(
  element: XmlElement | undefined,
  name: string,
): number | undefined {
  return lengthOf(attribute(element, name), 1 / 8);
}

export function wholeAttribute(element: XmlElement | undefined, name: string): number | undefined {
  const text = attribute(element, name)?.trim() ?? "";
  const value = /^[+-]?\d+(\.\d+)?$/.test(text) ? Math.trunc(Number(text)) : Number.NaN;
  return Number.isSafeInteger(value) ? value : undefined;
}
