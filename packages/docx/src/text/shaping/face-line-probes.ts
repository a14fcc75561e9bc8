// How far apart the lines of a font stand, for fonts whose files nobody can read: the
// page sets a hidden line in it and looks how high that is.

import { familyScripts } from "@orvane/core/fonts/family-class";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import { parseFontFamilyList } from "@orvane/core/fonts/family-list";
import { isFamilyInstalled } from "@orvane/core/fonts/installed-family";
import { FAR_EAST_EXTRA } from "@orvane/core/fonts/line-metrics";
import { routeCanvasFont } from "./font-routes.ts";
import { createGlyphDrawProbe } from "./glyph-draw-probe.ts";
import type { MeasureRequest, TextMeasurer } from "./shaping-records.ts";
import { hasEastAsianCharacter } from "./text-classes.ts";

export type LineRequest = Pick<MeasureRequest, "text" | "fontRoute" | "weight" | "style">;

const SMALL_SIZE = 200;
const LARGE_SIZE = 1000;
/** Fonts that differ more between the sizes have no ratio. */
const SAME_RATIO = 0.012;

export function createLineHeightProbe(document: Document): TextMeasurer["lineHeightRatio"] {
  const known = new Map<string, number | undefined>();
  return (request) => {
    const sample = sampleLine(request);
    if (!sample) return undefined;
    const { key, line } = sample;
    if (!known.has(key)) known.set(key, measureLineHeights(document, [line])[0]);
    return known.get(key);
  };
}

/** Takes samples. The page lays out all of them at once, which is far quicker than one by one. */
export function measureLineHeights(
  document: Document,
  samples: readonly LineRequest[],
): readonly (number | undefined)[] {
  const ratios = measureRatios(document, samples);
  let draws: TextMeasurer["namedFamiliesDraw"] | undefined;
  return samples.map((sample, index) => {
    const ratio = ratios[index];
    const family = ratio && installedFamilyOf(sample);
    if (!family) return (ratio && missingHeightOf(sample)) ?? ratio;
    if (!hasEastAsianCharacter(sample.text)) return ratio;
    // East Asian faces have air above their lines, but not those that merely stand in for one.
    draws ??= createGlyphDrawProbe({});
    return ratio * (leavesToOthers(sample, family, draws) ? 1 : 1 + FAR_EAST_EXTRA);
  });
}

/** A line that stands for all that are as high; there is none for text without ink. */
export function sampleLine({ text, fontRoute, weight, style }: LineRequest) {
  const letter = sampleCharacter(text);
  if (letter === undefined) return undefined;
  // The usual fonts of office documents have Arabic letters of their own, where the machine
  // draws them with those of a much higher font.
  const sample = isArabic(letter) && !isMadeForArabic(fontRoute) ? "x" : letter;
  const line: LineRequest = { text: sample, fontRoute, weight, style };
  return { key: `${fontRoute.familyList}|${weight}|${style}|${sample}`, line };
}

function isArabic(letter: string): boolean {
  return /\p{Script=Arabic}/u.test(letter);
}

function isMadeForArabic({ familyList }: LineRequest["fontRoute"]): boolean {
  const [family] = parseFontFamilyList(familyList) ?? [];
  return family !== undefined && familyScripts(family.name)?.includes("Arabic") === true;
}

/** Families whose lines are higher than those of what stands in for them. */
const missingHeights: ReadonlyMap<string, number> = new Map([
  ["cambria", 1.1724],
  ["palatino linotype", 1.3491],
]);

function missingHeightOf({ text, fontRoute }: LineRequest): number | undefined {
  const [family] = parseFontFamilyList(fontRoute.familyList) ?? [];
  if (!family || hasEastAsianCharacter(text)) return undefined;
  return missingHeights.get(normalizeFamilyKey(family.name));
}

/** Undefined where the machine draws the first family of the list with another one. */
function installedFamilyOf({ fontRoute }: LineRequest): string | undefined {
  const [family] = parseFontFamilyList(fontRoute.familyList) ?? [];
  const isInstalled = family && !family.generic && isFamilyInstalled(family.name);
  return isInstalled ? family.text : undefined;
}

/** Latin fonts have no ideographs. Where nobody can tell, the font has them. */
function leavesToOthers(
  { text, fontRoute, weight, style }: LineRequest,
  familyList: string,
  draws: TextMeasurer["namedFamiliesDraw"],
): boolean {
  const alone = { fontRoute: { ...fontRoute, familyList }, weight, style };
  return draws({ ...alone, text: "x" }) && !draws({ ...alone, text });
}

/** Alphabets that a font has as a whole or not at all, with a letter of each. */
const alphabets: readonly (readonly [letters: RegExp, sample: string])[] = [
  // With the dashes, quotation marks, dots and bullets of usual texts.
  [/[!-\u024f\u2013\u2014\u2018-\u201a\u201c-\u201e\u2022\u2026]/, "x"],
  [/[\u0386-\u03ce]/, "α"],
  [/[\u0401\u0410-\u044f\u0451]/, "а"],
  [/[\u05d0-\u05ea]/, "א"],
  [/[\u0621-\u063a\u0641-\u064a]/, "ب"],
  // Those of Persian and Urdu beside them.
  [/[\u067e\u0686\u0698\u06a9\u06af\u06cc]/, "پ"],
  [/[\u0e01-\u0e2e]/, "ก"],
  [/[\u0905-\u0939]/, "क"],
  [/[\uac00-\ud7ff]/, "가"],
];

/** One character for each font that the text may come from. */
export function sampleCharacter(text: string): string | undefined {
  const [character] = text.trimStart();
  if (character === undefined) return undefined;
  const alphabet = alphabets.find(([letters]) => letters.test(character));
  if (alphabet) return alphabet[1];
  return hasEastAsianCharacter(character) ? "国" : character;
}

function measureRatios(
  document: Document,
  samples: readonly LineRequest[],
): readonly (number | undefined)[] {
  const host = document.createElement("div");
  host.style.cssText = "all:initial;position:fixed;visibility:hidden;contain:strict";
  const root = host.attachShadow({ mode: "closed" });
  const pairs = samples.map(({ text, fontRoute, weight, style }) =>
    [SMALL_SIZE, LARGE_SIZE].map((size) => {
      const line = document.createElement("div");
      line.style.whiteSpace = "pre";
      line.style.font = routeCanvasFont(fontRoute, size, weight, style);
      line.textContent = text;
      root.append(line);
      return line;
    }),
  );
  document.body.append(host);
  const ratios = pairs.map((lines) => {
    const [small = 0, large = 0] = lines.map((line) => line.getBoundingClientRect().height);
    const ratio = large / LARGE_SIZE;
    return ratio > 0 && Math.abs(ratio - small / SMALL_SIZE) <= SAME_RATIO ? ratio : undefined;
  });
  host.remove();
  return ratios;
}
