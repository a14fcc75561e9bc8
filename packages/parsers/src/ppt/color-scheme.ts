// The eight colours of a slide, and the theme that newer decks have in their place.

import { StreamBytes } from "../compound/stream-bytes.ts";
import { hexColor } from "../office-art/art-colors.ts";
import { element, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type PptRecord, pptType } from "./ppt-records.ts";

/** Ground, text, shadows, titles, fills, and three accents, of which two are for links. */
const schemeRoles = ["bg1", "tx1", "bg2", "tx2", "accent1", "accent2", "hlink", "folHlink"];
const themeNames: Readonly<Record<string, string>> = {
  bg1: "lt1",
  tx1: "dk1",
  bg2: "lt2",
  tx2: "dk2",
};
const usualScheme = [
  ...["FFFFFF", "000000", "808080", "000000", "BBE0E3", "333399", "009999", "99CC00"],
];

/** Colours keep their role, as a slide may have another scheme than its master or the deck. */
export function schemeColor(index: number): XmlElement | undefined {
  const role = schemeRoles[index];
  return role === undefined ? undefined : valueElement("a:schemeClr", role);
}

export function schemeReader(sheet: PptRecord | undefined): (index: number) => string | undefined {
  const stored = sheet?.find(pptType.colorScheme, 1);
  if (!stored) return (index) => usualScheme[index];
  const colors = new StreamBytes(stored.data);
  return (index) => {
    const at = index * 4;
    return at + 3 <= colors.length ? hexColor(colors.long(at)) : undefined;
  };
}

export function themeMarkup(scheme: (index: number) => string | undefined): XmlElement {
  const colors = schemeRoles.map((role, index) =>
    element(`a:${themeNames[role] ?? role}`, {}, [element("a:srgbClr", { val: scheme(index) })]),
  );
  return element("a:theme", {}, [
    element("a:themeElements", {}, [element("a:clrScheme", {}, colors)]),
  ]);
}

export const colorMap = element("p:clrMap", themeNames);
