// Colours of word-processing markup: six digits, "auto", or a role of the theme that a
// tint lightens or a shade darkens. A role wins over the digits beside it, which only
// repeat what the theme held when the file was saved.

import { hsl, rgb } from "d3-color";
import { type ColorContext, opaqueHex } from "../../drawing/colours.ts";
import { attribute, type XmlElement } from "../../xml/xml-element.ts";

export type WordColor = string | "auto";

interface ColorAttributes {
  readonly value: string;
  readonly theme: string;
  readonly tint: string;
  readonly shade: string;
}

const attributesOf = (value: string, theme: string): ColorAttributes => ({
  value,
  theme,
  tint: `${theme.replace("Color", "")}Tint`,
  shade: `${theme.replace("Color", "")}Shade`,
});

/** Reads a `w:color`. */
export const textColor = attributesOf("w:val", "w:themeColor");
/** Reads the colour of borders, of underlines, and of the pattern of a shading. */
export const lineColor = attributesOf("w:color", "w:themeColor");
const fillColor = attributesOf("w:fill", "w:themeFill");

const roles: ReadonlyMap<string, string> = new Map([
  ["text1", "tx1"],
  ["text2", "tx2"],
  ["background1", "bg1"],
  ["background2", "bg2"],
  ["dark1", "dk1"],
  ["dark2", "dk2"],
  ["light1", "lt1"],
  ["light2", "lt2"],
  ["hyperlink", "hlink"],
  ["followedHyperlink", "folHlink"],
]);

export function readWordColor(
  element: XmlElement,
  names: ColorAttributes,
  { scheme, colorMap }: ColorContext,
): WordColor | undefined {
  const role = attribute(element, names.theme);
  const name = role && (roles.get(role) ?? role);
  const color = name && scheme.get(colorMap.get(name) ?? name);
  if (color) {
    const tint = hexFraction(attribute(element, names.tint));
    const shade = hexFraction(attribute(element, names.shade));
    if (tint === undefined && shade === undefined) return opaqueHex(color);
    const { h, s, l } = hsl(rgb(color.r, color.g, color.b));
    const lightness = tint === undefined ? l * (shade ?? 1) : l * tint + 1 - tint;
    return opaqueHex({ ...hsl(h, s, lightness).rgb(), alpha: 1 });
  }
  const value = attribute(element, names.value)?.replace("#", "");
  if (value === "auto") return "auto";
  return value !== undefined && /^[0-9a-f]{6}$/i.test(value) ? value.toUpperCase() : undefined;
}

function hexFraction(text: string | undefined): number | undefined {
  return text !== undefined && /^[0-9a-f]{1,2}$/i.test(text)
    ? Number.parseInt(text, 16) / 255
    : undefined;
}

/** The colour of "automatic" is not written as a text in records. */
export function plainColor(color: WordColor | undefined): string | undefined {
  return color === "auto" ? undefined : color;
}

export interface Shading {
  /** Nothing when the shading is switched off. */
  readonly color?: string;
  readonly isAutomatic?: true;
}

/** Reads a `w:shd`. Patterns become the colour that their dots and ground give together. */
export function readShading(element: XmlElement, context: ColorContext): Shading {
  const pattern = attribute(element, "w:val") ?? "clear";
  const ground = readWordColor(element, fillColor, context);
  const ink = readWordColor(element, lineColor, context);
  const share = patternShare(pattern);
  if (pattern === "nil" || (share === 0 && ground === undefined)) return {};
  if (share === 0) return ground === "auto" || !ground ? { isAutomatic: true } : { color: ground };
  return { color: blend(plainColor(ink) ?? "000000", plainColor(ground) ?? "FFFFFF", share) };
}

function patternShare(pattern: string): number {
  if (pattern === "solid") return 1;
  const [, percent] = /^pct(\d+)$/.exec(pattern) ?? [];
  if (percent !== undefined) return Math.min(1, Number(percent) / 100);
  if (/^thin(\w+)(Stripe|Cross)$/.test(pattern)) return 0.25;
  return /(Stripe|Cross)$/.test(pattern) ? 0.5 : 0;
}

function blend(ink: string, ground: string, share: number): string {
  const [front, back] = [rgb(`#${ink}`), rgb(`#${ground}`)];
  const mix = (channel: "r" | "g" | "b") => front[channel] * share + back[channel] * (1 - share);
  return opaqueHex({ r: mix("r"), g: mix("g"), b: mix("b"), alpha: 1 });
}
