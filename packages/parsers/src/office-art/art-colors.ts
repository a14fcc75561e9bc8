// Colours of a shape as markup. A number holds red, green and blue from its lowest byte on.
// Marks in its highest byte make it a place in the scheme, or a shade of another colour of
// the same shape.

import { element, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type ArtProperties, artProperty } from "./art-properties.ts";
import { FULL_SHARE } from "./outline-markup.ts";

/** What a place in the scheme or palette is called in markup. */
export type SchemeColor = (index: number) => XmlElement | undefined;

const IS_SCHEME_COLOR = 0x08;
const IS_SYSTEM_COLOR = 0x10;

/** The colour as RRGGBB, whatever the marks in its highest byte say. */
export function hexColor(value: number): string {
  const red = (value & 0xff) << 16;
  const blue = (value >> 16) & 0xff;
  return (red | (value & 0xff00) | blue).toString(16).padStart(6, "0").toUpperCase();
}

/**
 * The colour as RRGGBB; nothing for a number that stands for a colour of the scheme or the
 * system.
 */
export function plainColor(value: number): string | undefined {
  return (value >>> 24) & (IS_SCHEME_COLOR | IS_SYSTEM_COLOR) ? undefined : hexColor(value);
}

export function rgbMarkup(val: string): XmlElement {
  return element("a:srgbClr", { val });
}

const WHITE = 0xffffff;
const BLACK = 0;

/** The colours of the shape that others may refer to, and what they are where it states none. */
const owners: Readonly<Record<number, readonly [property: number, usual: number]>> = {
  240: [artProperty.fillColor, WHITE],
  241: [artProperty.lineColor, BLACK],
  242: [artProperty.lineColor, BLACK],
  243: [artProperty.shadowColor, 0x808080],
  245: [artProperty.fillBackColor, WHITE],
  247: [artProperty.fillColor, WHITE],
};
/** Towards black or white, by shares of 255. */
const changes = [undefined, "a:shade", "a:tint"];

export function colorMarkup(
  value: number,
  properties: ArtProperties,
  schemeColor: SchemeColor,
): XmlElement | undefined {
  const marks = value >>> 24;
  if (marks & IS_SCHEME_COLOR) return schemeColor(value & 0xff);
  const plain = plainColor(value);
  if (plain !== undefined) return rgbMarkup(plain);
  const [property, usual] = owners[value & 0xff] ?? [];
  if (property === undefined || usual === undefined) return undefined;
  const stated = properties.number(property) ?? usual;
  // A shade of a shade could lead back to itself.
  if ((stated >>> 24) & IS_SYSTEM_COLOR) return undefined;
  const color = colorMarkup(stated, properties, schemeColor);
  const change = changes[(value >>> 8) & 0xf];
  if (!color || change === undefined) return color;
  const share = Math.round((((value >>> 16) & 0xff) / 255) * FULL_SHARE);
  // These shades count in the values as they are stored, not in amounts of light.
  const shade = [element("a:gamma"), valueElement(change, share), element("a:invGamma")];
  return { ...color, children: [...color.children, ...shade] };
}
