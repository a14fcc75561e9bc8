// A theme: twelve colours, two font sets, and lists of fills, lines and effects that
// shapes pick from by number. The lists stay as markup, because each user of a style
// fills in a colour of its own. Files may override parts of a theme for one slide or chart.

import type { Rgba } from "@orvane/core/drawingml/colours";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import { type ColorContext, colorOfHex, readColor } from "./colours.ts";

interface ThemeFont {
  readonly latin?: string;
  readonly ea?: string;
  readonly cs?: string;
  /** Families by script: "Jpan", "Arab" … */
  readonly scripts: ReadonlyMap<string, string>;
}

export interface Theme {
  readonly colors: ReadonlyMap<string, Rgba>;
  readonly majorFont: ThemeFont;
  readonly minorFont: ThemeFont;
  readonly fills: readonly XmlElement[];
  readonly lines: readonly XmlElement[];
  /** `a:effectStyle` elements. */
  readonly effects: readonly XmlElement[];
  readonly backgroundFills: readonly XmlElement[];
}

const noFont: ThemeFont = { scripts: new Map() };

const officeColors = {
  dk1: "000000",
  lt1: "FFFFFF",
  dk2: "44546A",
  lt2: "E7E6E6",
  accent1: "4472C4",
  accent2: "ED7D31",
  accent3: "A5A5A5",
  accent4: "FFC000",
  accent5: "5B9BD5",
  accent6: "70AD47",
  hlink: "0563C1",
  folHlink: "954F72",
};

export function schemeOf(colors: Readonly<Record<string, string>>): ReadonlyMap<string, Rgba> {
  return new Map(Object.entries(colors).map(([name, hex]) => [name, colorOfHex(hex)!]));
}

/** Stands in where a file has no theme. */
export const plainTheme: Theme = {
  colors: schemeOf(officeColors),
  majorFont: noFont,
  minorFont: noFont,
  fills: [],
  lines: [],
  effects: [],
  backgroundFills: [],
};

/** Reads an `a:theme` or `a:themeOverride`. What it leaves out comes from `base`. */
export function readTheme(root: XmlElement, base: Theme = plainTheme): Theme {
  const elements = child(root, "a:themeElements") ?? root;
  const colors = child(elements, "a:clrScheme");
  const fonts = child(elements, "a:fontScheme");
  const formats = child(elements, "a:fmtScheme");
  const list = (name: string) => child(formats, name)?.children;
  return {
    colors: colors ? readScheme(colors, base) : base.colors,
    majorFont: fonts ? readFont(child(fonts, "a:majorFont")) : base.majorFont,
    minorFont: fonts ? readFont(child(fonts, "a:minorFont")) : base.minorFont,
    fills: list("a:fillStyleLst") ?? base.fills,
    lines: list("a:lnStyleLst") ?? base.lines,
    effects: list("a:effectStyleLst") ?? base.effects,
    backgroundFills: list("a:bgFillStyleLst") ?? base.backgroundFills,
  };
}

function readScheme(scheme: XmlElement, base: Theme): ReadonlyMap<string, Rgba> {
  const colors = new Map(base.colors);
  const context: ColorContext = { scheme: new Map(), colorMap: new Map() };
  for (const entry of scheme.children) {
    const color = readColor(entry, context);
    if (color) colors.set(entry.name.replace("a:", ""), color);
  }
  return colors;
}

function readFont(font: XmlElement | undefined): ThemeFont {
  const typeface = (name: string) => attribute(child(font, name), "typeface") || undefined;
  return {
    latin: typeface("a:latin"),
    ea: typeface("a:ea"),
    cs: typeface("a:cs"),
    scripts: new Map(
      childrenOf(font, "a:font").map((entry) => [
        attribute(entry, "script") ?? "",
        attribute(entry, "typeface") ?? "",
      ]),
    ),
  };
}

/** The script whose font a language uses when the theme names none for its whole group. */
function scriptOf(language: string): string | undefined {
  const [primary = "", region = ""] = language.toLowerCase().split(/[-_]/);
  switch (primary) {
    case "ja":
      return "Jpan";
    case "ko":
      return "Hang";
    case "zh":
      return ["tw", "hk", "mo", "hant"].includes(region) ? "Hant" : "Hans";
    case "ar":
    case "ur":
    case "fa":
      return "Arab";
    case "he":
      return "Hebr";
    case "th":
      return "Thai";
    case "hi":
    case "mr":
    case "ne":
      return "Deva";
    default:
      return undefined;
  }
}

/** A font's name as written, or the one that a reference like "+mn-lt" stands for. */
export function resolveTypeface(
  theme: Theme,
  typeface: string | undefined,
  language = "",
): string | undefined {
  const [, set, group] = /^\+(mj|mn)-(lt|ea|cs)$/.exec(typeface ?? "") ?? [];
  if (!set) return typeface?.trim() || undefined;
  const font = set === "mj" ? theme.majorFont : theme.minorFont;
  if (group === "lt") return font.latin;
  const named = group === "ea" ? font.ea : font.cs;
  return named ?? (font.scripts.get(scriptOf(language) ?? "") || undefined);
}

/** Reads a `p:clrMap`, an `a:overrideClrMapping` and their like. */
export function readColorMap(element: XmlElement | undefined): ReadonlyMap<string, string> {
  return element?.attributes ?? standardColorMap;
}

export const standardColorMap: ReadonlyMap<string, string> = new Map([
  ["bg1", "lt1"],
  ["tx1", "dk1"],
  ["bg2", "lt2"],
  ["tx2", "dk2"],
]);
