// Fonts that come with the application: as wide as the usual ones of office documents, for
// machines that lack those, and one with the signs that symbol fonts have. Family lists name
// them right behind what they stand in for; their faces are fetched when a text needs them.

import symbolsSheet from "@fontsource/noto-sans-symbols-2/symbols-400.css?inline";
import { getOrMake } from "../get-or-make.ts";
import type { CjkLanguage } from "./cjk-language.ts";
import { cssString } from "./css-family.ts";
import { waitForFace } from "./face-registry.ts";
import { classifyFamily } from "./family-class.ts";
import { normalizeFamilyKey } from "./family-key.ts";
import { standInWeight } from "./family-weight.ts";
import { defaultFontSet } from "./font-set.ts";
import { isFamilyInstalled } from "./installed-family.ts";
import caladeaSheet from "./shipped-styles/caladea.ts";
import carlitoSheet from "./shipped-styles/carlito.ts";
import { isSymbolFont, mapSymbolFontText } from "./symbol-font.ts";

interface ShippedFont {
  readonly family: string;
  readonly styles: readonly string[];
  /** A stylesheet that tells the font's faces; each is fetched for the characters that it has. */
  readonly sheet: string;
  /**
   * The face is made this high, whatever its own height. The sum is how far apart it keeps
   * the lines.
   */
  readonly height?: Pick<
    FontFaceDescriptors,
    "ascentOverride" | "descentOverride" | "lineGapOverride"
  >;
  /** How large its letters are made, for a family whose own are smaller or larger. */
  readonly scale?: { readonly sizeAdjust: string };
}

const everyStyle = ["", "italic ", "bold ", "italic bold "];

const carlito: ShippedFont = {
  family: "Carlito",
  styles: everyStyle,
  sheet: carlitoSheet,
};
const caladea: ShippedFont = {
  family: "Caladea",
  styles: everyStyle,
  sheet: caladeaSheet,
};
const symbols: ShippedFont = {
  family: "Noto Sans Symbols 2",
  styles: [""],
  sheet: symbolsSheet,
  // These are the heights of the usual symbol fonts. Its own is half as much again as that of a
  // text, so each line with a check box would stand apart.
  height: { ascentOverride: "89.9%", descentOverride: "21%" },
};

const naskhFaces = [
  ["Regular", 400],
  ["Bold", 700],
].map(
  ([name, weight]) =>
    `@font-face{font-weight:${weight};unicode-range:U+600-6FF,U+750-77F,U+8A0-8FF,U+FB50-FDFF,U+FE70-FEFF;` +
    `src:local("Noto Naskh Arabic ${name}"),local("NotoNaskhArabic-${name}")}`,
);
/** The machine's own font, in the width of Traditional Arabic. */
const smallNaskh: ShippedFont = {
  family: "Small Naskh",
  styles: ["", "bold "],
  sheet: naskhFaces.join(""),
  scale: { sizeAdjust: "75%" },
};

/** A font that most machines have, in the width and height of another one. */
function resized(
  family: string,
  machineFamily: string,
  size: number,
  [ascent, descent]: readonly [ascent: number, descent: number],
): ShippedFont {
  const faces = everyStyle.map((style) => {
    const words = [style.includes("bold") && "Bold", style.includes("italic") && "Italic"];
    const named = words.filter((word) => word !== false);
    const fullName = [machineFamily, ...named].join(" ");
    const postScriptName = [machineFamily.replaceAll(" ", ""), named.join("")].filter(Boolean);
    return (
      `@font-face{font-weight:${named.includes("Bold") ? 700 : 400};` +
      `font-style:${named.includes("Italic") ? "italic" : "normal"};` +
      `src:local("${fullName}"),local("${postScriptName.join("-")}")}`
    );
  });
  const percent = (share: number) => `${(100 * share).toFixed(2)}%`;
  return {
    family,
    styles: everyStyle,
    sheet: faces.join(""),
    scale: { sizeAdjust: percent(size) },
    // These shares are of the letters as they are resized.
    height: {
      ascentOverride: percent(ascent / size),
      descentOverride: percent(descent / size),
      lineGapOverride: "0%",
    },
  };
}

const standIns: ReadonlyMap<string, ShippedFont> = new Map([
  ["consolas", resized("Narrow Mono", "Liberation Mono", 0.916, [0.9199, 0.251])],
  ["georgia", resized("Wide Serif", "Liberation Serif", 1.08, [0.917, 0.2192])],
  ["calibri", carlito],
  ["calibri light", carlito],
  ["aptos narrow", carlito],
  ["carlito", carlito],
  ["cambria", caladea],
  ["cambria math", caladea],
  ["caladea", caladea],
  ["traditional arabic", smallNaskh],
]);

/** Fonts as wide as the usual ones that some machines have under a name of their own. */
const systemStandIns: ReadonlyMap<string, string> = new Map([
  ["arial narrow", "Liberation Sans Narrow"],
  ["impact", "Liberation Sans Narrow"],
  ["haettenschweiler", "Liberation Sans Narrow"],
  ["verdana", "DejaVu Sans"],
  ["franklin gothic book", "Libre Franklin"],
  ["franklin gothic medium", "Libre Franklin"],
  ["century gothic", "URW Gothic"],
  ["book antiqua", "P052"],
  ["palatino linotype", "P052"],
  ["bookman old style", "URW Bookman"],
  ["century schoolbook", "C059"],
  ["monotype corsiva", "Z003"],
]);

/** This family has signs that few machines have. It belongs at the end of family lists. */
export const symbolFamily = symbols.family;

/**
 * The family for signs in place of those of a symbol font: bullets and ticks of text fonts
 * are much smaller. Nothing where any font will do.
 */
export function familyOfSigns(text: string): string | undefined {
  return /^[•✓]\ufe0e?$/u.test(text) ? symbolFamily : undefined;
}

/** Lists name these right behind the family. */
export function standInFamilies(family: string): readonly string[] {
  const key = normalizeFamilyKey(family);
  const shipped = standIns.get(key);
  if (shipped) return [shipped.family];
  const ofSystem = systemStandIns.get(key);
  if (ofSystem) return isFamilyInstalled(ofSystem) ? [ofSystem] : [];
  const whole = wholeFamilyOf(family);
  if (whole) return [whole, ...standInFamilies(whole)];
  const saysNarrow = narrowWords.test(key) || narrowSign.test(family);
  const isNarrow = saysNarrow && classifyFamily(family) === "sans";
  return isNarrow ? [usualNarrow, ...standInFamilies(usualNarrow)] : [];
}

/**
 * Letters of usual width would need a fifth more room. Files that were made from PDFs write such
 * names as one word.
 */
const narrowWords = /narrow|condensed|(?:\b|bold)cond\b/;
/** In capitals it names a country: "Source Han Sans CN". */
const narrowSign = /\bCn\b/;
const usualNarrow = "Arial Narrow";

const LONGEST_NAME = 100;
const faceWords =
  /(?:[\s,-]+(?:thin|light|regular|normal|medium|(?:(?:extra|ultra|semi|demi)[ -]?)?bold|black|heavy|italic|oblique)+(?:mt)?)+$|\s*\((?:body|headings)[^()]*\)$/i;

const wholeFamilies = new Map<string, string | undefined>();

/** Some name a face, or the use of a font, as if it were a family: "Verdana Bold", "Calibri (Body)". */
function wholeFamilyOf(family: string): string | undefined {
  if (family.length > LONGEST_NAME) return undefined;
  if (!wholeFamilies.has(family)) {
    const name = family.trim();
    const whole = name.replace(faceWords, "");
    wholeFamilies.set(family, whole === name ? undefined : whole);
  }
  return wholeFamilies.get(family);
}

function shippedFontFor(family: string): ShippedFont | undefined {
  return (
    standIns.get(normalizeFamilyKey(family)) ??
    standIns.get(normalizeFamilyKey(wholeFamilyOf(family) ?? ""))
  );
}

export interface FontNeed {
  readonly families: readonly (string | null | undefined)[];
  readonly text: string;
  /** How the text is set. Any face of the families may be needed where it isn't said. */
  readonly bold?: boolean;
  readonly italic?: boolean;
  /** The language of its ideographs, where the text says it. */
  readonly cjkLanguage?: CjkLanguage | undefined;
}

/** Opening a document waits no longer; faces that come later are used from then on. */
const MOST_MS = 3000;
/** Arrows, technical signs, shapes, dingbats and pictures. */
const signs = /[\u2190-\u21ff\u2300-\u23ff\u2460-\u27bf\u2900-\u2bff\u{1f000}-\u{1fbff}]/gu;
/** What symbol fonts become, in one sign for each part of the font. */
const usualSigns = "☐✓➔\u{1f5f9}";

/** Ends when the texts can be measured as they will be shown. */
export async function loadStandInFonts(needs: Iterable<FontNeed>): Promise<void> {
  const fontSet = defaultFontSet();
  if (!fontSet) return;
  const wanted = new Map<ShippedFont, Map<string, Set<string>>>();
  const ask = (font: ShippedFont, text: readonly string[], style?: string) => {
    const faces = getOrMake(wanted, font, () => new Map());
    for (const face of style === undefined ? font.styles : [style]) {
      const known = getOrMake(faces, face, () => new Set(font === symbols ? "" : "a"));
      for (const character of text) known.add(character);
    }
  };
  for (const { families, text, bold, italic } of needs) {
    const isSaid = bold !== undefined && italic !== undefined;
    // "Calibri Bold" is drawn as heavy as it says, also where the text isn't set in bold.
    const isHeavy = bold || families.some((family) => family && standInWeight(family));
    const style = isSaid ? `${italic ? "italic " : ""}${isHeavy ? "bold " : ""}` : undefined;
    for (const family of families) {
      if (!family) continue;
      const font = shippedFontFor(family);
      if (font && !isFamilyInstalled(family)) ask(font, text.match(/[^\x20-\x7e]/gu) ?? [], style);
      if (isSymbolFont(family) && !isFamilyInstalled(family)) ask(symbols, [...usualSigns]);
    }
    const shown = text.match(signs);
    if (shown) ask(symbols, shown);
  }
  await Promise.all(Array.from(wanted, ([font, faces]) => loadFaces(font, faces, fontSet)));
}

/** The same signs in ordinary characters, where the machine lacks the symbol font. */
export function withoutSymbolFont(text: string, family: string): string {
  if (!isSymbolFont(family) || isFamilyInstalled(family)) return text;
  return mapSymbolFontText(text, family, { native: () => false, monochrome: () => true });
}

/** Some pages have texts that are measured elsewhere. Each face is fetched once a text shows it. */
export function declareStandInFonts(): void {
  const fontSet = defaultFontSet();
  if (fontSet) for (const font of [carlito, caladea, symbols]) declareFaces(font, fontSet);
}

async function loadFaces(
  font: ShippedFont,
  faces: ReadonlyMap<string, ReadonlySet<string>>,
  fontSet: FontFaceSet,
): Promise<void> {
  declareFaces(font, fontSet);
  const family = cssString(font.family);
  const load = Promise.all(
    Array.from(faces, ([style, characters]) =>
      fontSet.load(`${style}16px ${family}`, [...characters].join("")),
    ),
  );
  const outcome = await waitForFace(load, { ms: MOST_MS });
  if (outcome !== "failed") return;
  declared.delete(font);
  console.warn(`[ooxml] ${font.family} cannot be had; texts may be of another width`);
}

const declared = new Set<ShippedFont>();

/** Stylesheets are for pages alone; so that workers have the same faces, they are read here. */
function declareFaces(font: ShippedFont, fontSet: FontFaceSet): void {
  if (declared.has(font)) return;
  declared.add(font);
  for (const [, rule = ""] of font.sheet.matchAll(/@font-face\s*{([^}]*)}/g)) {
    const value = (name: string) => rule.match(new RegExp(`\\b${name}:\\s*([^;]+)`))?.[1]?.trim();
    const descriptors = {
      weight: value("font-weight"),
      style: value("font-style"),
      unicodeRange: value("unicode-range"),
      ...font.height,
      ...font.scale,
    };
    fontSet.add(new FontFace(font.family, value("src") ?? "", descriptors));
  }
}
