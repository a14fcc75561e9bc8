// Elements that no file has written: what older formats store as records is told in the
// markup of the newer ones, whose readers then serve both.

import type { XmlElement } from "./xml-element.ts";

type AttributeValue = string | number | boolean | undefined;

/** Attributes without a value are left out. */
export function element(
  name: string,
  attributes: Readonly<Record<string, AttributeValue>> = {},
  content: string | readonly (XmlElement | undefined)[] = [],
): XmlElement {
  const known = Object.entries(attributes).filter(([, value]) => value !== undefined);
  const written = known.map(([key, value]): [string, string] => [
    key,
    typeof value === "boolean" ? (value ? "1" : "0") : String(value),
  ]);
  return {
    name,
    attributes: new Map(written),
    children: typeof content === "string" ? [] : content.filter((child) => child !== undefined),
    text: typeof content === "string" ? content : "",
  };
}

/** The form in which most settings are written: `<c:idx val="1"/>`. */
export function valueElement(name: string, val: AttributeValue): XmlElement {
  return element(name, { val });
}

/** An `a:solidFill`. The colour is RRGGBB. */
export function solidFill(val: string): XmlElement {
  return element("a:solidFill", {}, [element("a:srgbClr", { val })]);
}
