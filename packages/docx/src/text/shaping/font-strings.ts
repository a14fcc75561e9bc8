// The CSS family list for a family that documents name: first the family itself, then
// what comes closest to it on machines that lack it. Text without an East Asian
// language falls back to Japanese fonts there.

import { type CjkLanguage, cjkLanguageOfFamily } from "@orvane/core/fonts/cjk-language";
import {
  arabicFamilyNames,
  arabicSerifFamilyNames,
  regionFallbackFamilies,
} from "@orvane/core/fonts/fallback-families";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import {
  eastAsianFamilies,
  fallbackFamilies,
  familyList,
  type GenericFamily,
  genericFamilyOf as genericFamilyByName,
} from "@orvane/core/fonts/family-stack";
import { standInFamilies } from "@orvane/core/fonts/stand-in-fonts";
import type { DocModel } from "@orvane/core/models/word-document";

/** What a document says of the fonts it names, by family key. */
export interface FontTable {
  readonly classes: ReadonlyMap<string, string>;
  readonly pitches: ReadonlyMap<string, string>;
  readonly charsets: ReadonlyMap<string, string>;
  readonly alternates: ReadonlyMap<string, string>;
}

export type FontTableSource = Pick<
  DocModel,
  "fontFamilyClasses" | "fontFamilyPitches" | "fontFamilyCharsets" | "fontFamilyAlternates"
>;

export function readFontTable(source: FontTableSource): FontTable {
  return {
    classes: byFamilyKey(source.fontFamilyClasses),
    pitches: byFamilyKey(source.fontFamilyPitches),
    charsets: byFamilyKey(source.fontFamilyCharsets),
    alternates: byFamilyKey(source.fontFamilyAlternates),
  };
}

/** Names that are told apart only by their spelling, but say different things, say nothing. */
function byFamilyKey(values: Readonly<Record<string, string>> = {}): Map<string, string> {
  const entries = Object.entries(values).map(
    ([family, value]) => [normalizeFamilyKey(family), value] as const,
  );
  const byKey = new Map(entries);
  // The map holds the last value for a key, so an earlier entry that differs from it deletes the
  // key. With Twice as roman and twice as swiss, swiss is held, roman does not match, and nothing
  // is left. Repeats with equal values stay.
  for (const [key, value] of entries) if (byKey.get(key) !== value) byKey.delete(key);
  return byKey;
}

/**
 * Evidence is taken in order: the class that the document states, the Arabic name lists, the
 * family's own name, and last its first alternate. The result also steers standInsFor, so a change
 * of order here changes which fonts are listed.
 */
export function genericFamilyOf(family: string, table: FontTable): GenericFamily {
  const key = normalizeFamilyKey(family);
  const familyClass = table.classes.get(key);
  if (familyClass === "roman") return "serif";
  if (familyClass === "swiss") return "sans-serif";
  if (familyClass === "modern" && table.pitches.get(key) === "fixed") return "monospace";
  if (arabicFamilyNames.has(key)) return arabicSerifFamilyNames.has(key) ? "serif" : "sans-serif";
  const own = genericFamilyByName(family);
  // So count the names that tell nothing, too.
  if (own !== "sans-serif") return own;
  // Later alternates are not asked. For "Not here, Times New Roman" the name that counts is Not
  // here, so the result stays sans-serif, while Garamond as the first one gives serif.
  const [alternate] = alternatesOf(family, table);
  return alternate === undefined ? own : genericFamilyByName(alternate);
}

/** What the document says to draw in place of the family, where that is missing. */
export function alternatesOf(family: string, { alternates }: FontTable): readonly string[] {
  // A family without alternates gives one empty name here, which the filter below drops, so
  // callers get an empty list.
  const names = (alternates.get(normalizeFamilyKey(family)) ?? "").split(",");
  return names.map((name) => name.trim()).filter((name) => name !== "");
}

const arabicPair = ["Noto Naskh Arabic", "Noto Sans Arabic"];
const japanese: Readonly<Record<"serif" | "sans-serif", readonly string[]>> = {
  "sans-serif": [
    "Noto Sans JP",
    "Hiragino Sans",
    "Meiryo",
    ...regionFallbackFamilies("jp", "sans").slice(1),
  ],
  serif: [
    "Yu Mincho",
    "YuMincho",
    "Hiragino Mincho ProN",
    "MS Mincho",
    "Noto Serif JP",
    ...regionFallbackFamilies("jp", "serif").slice(1),
  ],
};
const japaneseFixedPitch = ["Yu Gothic", "YuGothic", "Hiragino Sans", "Meiryo", "Noto Sans JP"];

/** `own`: the country that the missing family was made for. */
function standIns(
  generic: GenericFamily,
  own: CjkLanguage | undefined,
  region: CjkLanguage | undefined,
): readonly string[] {
  // The family's country plays no part in this branch. Fixed-pitch families with a stated class
  // and a known country are dealt with in standInsFor before they get here.
  if (generic === "monospace")
    return fallbackFamilies(generic, eastAsianFamilies(region, generic), false);
  const language = own ?? region ?? "jp";
  const eastAsian = language === "jp" ? japanese[generic] : eastAsianFamilies(language, generic);
  const others = [...eastAsian, ...arabicPair];
  if (!own && generic === "serif") others.unshift("Cambria");
  return fallbackFamilies(generic, others, own !== undefined);
}

export function fallbackFamilyList(family: string, table: FontTable, region?: CjkLanguage): string {
  // These words are CSS keywords, not families, so they are not put at the head of the list as a
  // name.
  if (family === "sans-serif" || family === "serif" || family === "monospace")
    return familyList(standIns(family, undefined, region), family);
  const generic = genericFamilyOf(family, table);
  const others = standInsFor(family, generic, table, region);
  const alternates = alternatesOf(family, table).flatMap((name) => [
    name,
    ...standInFamilies(name),
  ]);
  return familyList([family, ...standInFamilies(family), ...alternates, ...others], generic);
}

function standInsFor(
  family: string,
  generic: GenericFamily,
  { classes }: FontTable,
  region: CjkLanguage | undefined,
): readonly string[] {
  const own = cjkLanguageOfFamily(family);
  const key = normalizeFamilyKey(family);
  const familyClass = classes.get(key);
  // A modern class counts as stated only where the generic family came out as monospace. Otherwise
  // the name still chooses Arabic fonts or relatives below.
  const isStated =
    familyClass === "roman" ||
    familyClass === "swiss" ||
    (familyClass === "modern" && generic === "monospace");
  if (isStated && own && generic === "monospace")
    return [
      ...(own === "jp" ? japaneseFixedPitch : eastAsianFamilies(own, generic)),
      "Courier New",
    ];
  if (isStated) return standIns(generic, own, region);
  if (arabicFamilyNames.has(key)) return arabicStandIns(key, region);
  const isJapanese = own === undefined || own === "jp";
  const relatives = generic === "sans-serif" && isJapanese ? relativesOf(key) : [];
  return [...relatives, ...standIns(generic, own, region)];
}

function arabicStandIns(key: string, region: CjkLanguage | undefined): readonly string[] {
  const isSerif = arabicSerifFamilyNames.has(key);
  // The pair is copied before it is turned round, because reverse works in place and standIns uses
  // the same array.
  const first = isSerif ? [...arabicPair, "Noto Serif"] : [...arabicPair].reverse();
  const others = region
    ? standIns("sans-serif", undefined, region)
    : ["Noto Sans JP", "Hiragino Sans"];
  return [...first, ...others];
}

/** Other names and versions of the same design. */
function relativesOf(key: string): readonly string[] {
  // The asked family can be among its own relatives, as Meiryo UI is, and then reaches familyList
  // twice.
  if (/meiryo|メイリオ/.test(key)) return ["Meiryo UI", "Meiryo"];
  if (/游ゴシック|\byu\s*gothic\b|yugothic/.test(key)) return ["Yu Gothic", "YuGothic"];
  if (key.includes("ipa")) return ["IPAexGothic"];
  return key.includes("segoe") ? ["Segoe UI"] : [];
}
