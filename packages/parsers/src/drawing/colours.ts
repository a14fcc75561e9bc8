// Colours of drawing markup: six ways to name one, and a list of transforms behind each.
// Channels run from 0 to 255 with fractions until the end, since a theme's colour is
// often transformed twice.

import { parseColor, type Rgba } from "@orvane/core/drawingml/colours";
import { hsl, rgb } from "d3-color";
import { attribute, type XmlElement } from "../xml/xml-element.ts";
import { angleAttribute, clamp, fractionAttribute } from "./measures.ts";

export interface ColorContext {
  /** Colours go by their names in the theme: "dk1", "accent3" … */
  readonly scheme: ReadonlyMap<string, Rgba>;
  /** What the roles on a slide stand for: "tx1" is "dk1" or "lt1". */
  readonly colorMap: ReadonlyMap<string, string>;
  /** The colour that a style's user chose for the style to build on. */
  readonly placeholder?: Rgba;
}

/** Some files leave out the value that their system had. These stand in for it. */
const systemColors: ReadonlyMap<string, string> = new Map([
  ["window", "FFFFFF"],
  ["highlight", "0078D7"],
  ["highlightText", "FFFFFF"],
  ["btnFace", "F0F0F0"],
  ["3dFace", "F0F0F0"],
  ["3dLight", "E3E3E3"],
  ["btnHighlight", "FFFFFF"],
  ["btnShadow", "A0A0A0"],
  ["grayText", "6D6D6D"],
  ["infoBk", "FFFFE1"],
  ["hotLight", "0066CC"],
]);

/** The first colour among the element's children. */
export function readColor(parent: XmlElement | undefined, context: ColorContext): Rgba | undefined {
  for (const element of parent?.children ?? []) {
    const color = colorOf(element, context);
    if (color) return color;
  }
  return undefined;
}

/** Nothing when the element names no colour. */
export function colorOf(element: XmlElement, context: ColorContext): Rgba | undefined {
  const color = namedColor(element, context);
  return color && element.children.reduce(transformColor, color);
}

function namedColor(element: XmlElement, context: ColorContext): Rgba | undefined {
  const value = attribute(element, "val") ?? "";
  switch (element.name) {
    case "a:srgbClr":
      return colorOfHex(value);
    case "a:schemeClr":
      if (value === "phClr") return context.placeholder;
      return context.scheme.get(context.colorMap.get(value) ?? value);
    case "a:sysClr":
      return colorOfHex(attribute(element, "lastClr") ?? systemColors.get(value) ?? "000000");
    case "a:prstClr": {
      const name = value
        .replace(/^dk/, "dark")
        .replace(/^lt/, "light")
        .replace(/^med(?!ium)/, "medium");
      const { r, g, b } = rgb(name);
      return Number.isNaN(r) ? undefined : { r, g, b, alpha: 1 };
    }
    case "a:scrgbClr": {
      const channel = (name: string) => fromLinear(fractionAttribute(element, name) ?? 0);
      return { r: channel("r"), g: channel("g"), b: channel("b"), alpha: 1 };
    }
    case "a:hslClr":
      return colorOfHsl(
        angleAttribute(element, "hue") ?? 0,
        fractionAttribute(element, "sat") ?? 0,
        fractionAttribute(element, "lum") ?? 0,
        1,
      );
    default:
      return undefined;
  }
}

export function colorOfHex(hex: string): Rgba | undefined {
  return /^[0-9a-f]{6}$/i.test(hex) ? parseColor(hex) : undefined;
}

function colorOfHsl(hue: number, saturation: number, luminance: number, alpha: number): Rgba {
  const { r, g, b } = hsl(hue, clamp(saturation, 0, 1), clamp(luminance, 0, 1)).rgb();
  return { r, g, b, alpha };
}

function toLinear(channel: number): number {
  const value = clamp(channel / 255, 0, 1);
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
}

function fromLinear(linear: number): number {
  const value = clamp(linear, 0, 1);
  return 255 * (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055);
}

function mapChannels({ r, g, b, alpha }: Rgba, change: (channel: number) => number): Rgba {
  return { r: change(r), g: change(g), b: change(b), alpha };
}

/** Towards white; 1 leaves the colour as it is. */
export function tintColor(color: Rgba, amount: number): Rgba {
  return mapChannels(color, (channel) => fromLinear(1 - amount * (1 - toLinear(channel))));
}

/** Towards black; 1 leaves the colour as it is. */
export function shadeColor(color: Rgba, amount: number): Rgba {
  return mapChannels(color, (channel) => fromLinear(amount * toLinear(channel)));
}

function transformColor(color: Rgba, transform: XmlElement): Rgba {
  const amount = clamp(fractionAttribute(transform, "val") ?? 1, 0, 1);
  switch (transform.name) {
    case "a:tint":
      return tintColor(color, amount);
    case "a:shade":
      return shadeColor(color, amount);
    case "a:inv":
      return mapChannels(color, (channel) => 255 - channel);
    case "a:gray": {
      const gray = 0.22 * color.r + 0.72 * color.g + 0.06 * color.b;
      return mapChannels(color, () => gray);
    }
    case "a:gamma":
      return mapChannels(color, (channel) => fromLinear(channel / 255));
    case "a:invGamma":
      return mapChannels(color, (channel) => 255 * toLinear(channel));
    case "a:comp": {
      const { h, s, l } = hslOf(color);
      return colorOfHsl(h + 180, s, l, color.alpha);
    }
    default:
      return changeChannel(color, transform);
  }
}

function hslOf({ r, g, b }: Rgba): { h: number; s: number; l: number } {
  const { h, s, l } = hsl(rgb(r, g, b));
  // A gray has neither hue nor saturation.
  return { h: Number.isNaN(h) ? 0 : h, s: Number.isNaN(s) ? 0 : s, l };
}

/** Transforms that set, scale or shift one channel: "lum", "lumMod", "lumOff" and their like. */
function changeChannel(color: Rgba, transform: XmlElement): Rgba {
  const [, channel, mode] =
    /^a:(alpha|hue|sat|lum|red|green|blue)(Mod|Off)?$/.exec(transform.name) ?? [];
  const isAngle = channel === "hue" && mode !== "Mod";
  const value = isAngle ? angleAttribute(transform, "val") : fractionAttribute(transform, "val");
  if (channel === undefined || value === undefined) return color;
  const change = (old: number) =>
    mode === "Mod" ? old * value : mode === "Off" ? old + value : value;
  switch (channel) {
    case "alpha":
      return { ...color, alpha: clamp(change(color.alpha), 0, 1) };
    case "red":
      return { ...color, r: fromLinear(change(toLinear(color.r))) };
    case "green":
      return { ...color, g: fromLinear(change(toLinear(color.g))) };
    case "blue":
      return { ...color, b: fromLinear(change(toLinear(color.b))) };
    default: {
      const { h, s, l } = hslOf(color);
      return colorOfHsl(
        channel === "hue" ? change(h) : h,
        channel === "sat" ? change(s) : s,
        channel === "lum" ? change(l) : l,
        color.alpha,
      );
    }
  }
}

/** Two digits. */
export function hexByte(value: number): string {
  return clamp(Math.round(value), 0, 255).toString(16).padStart(2, "0").toUpperCase();
}

/** RRGGBB, whatever the opacity. */
export function opaqueHex({ r, g, b }: Rgba): string {
  return hexByte(r) + hexByte(g) + hexByte(b);
}

/** RRGGBB, or RRGGBBAA for what lets something through. */
export function colorHex(color: Rgba): string {
  const alpha = hexByte(255 * color.alpha);
  return alpha === "FF" ? opaqueHex(color) : opaqueHex(color) + alpha;
}

/** The colour among the element's children as a record has it. */
export function readHex(parent: XmlElement | undefined, context: ColorContext): string | undefined {
  const color = readColor(parent, context);
  return color && colorHex(color);
}

/** What the theme has for a role, such as that of links. */
export function colorOfRole(
  role: string,
  { scheme, colorMap }: Pick<ColorContext, "scheme" | "colorMap">,
): string | undefined {
  const value = scheme.get(colorMap.get(role) ?? role);
  return value && opaqueHex(value);
}
