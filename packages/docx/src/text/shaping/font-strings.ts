// The CSS family list for a family that documents name: first the family itself, then
// what comes closest to it on machines that lack it. Text without an East Asian
// language falls back to Japanese fonts there.

import { type CjkLanguage, cjkLanguageOfFamily } from "@orvane/core/fonts/cjk-language";
import { cssFamilyList } from "@orvane/core/fonts/css-family";
import {
  arabicFamilyNames,
  arabicSerifFamilyNames,
  type FallbackKind,
  latinSansFallbacks,
  latinSerifFallbacks,
  regionFallbackFamilies,
} from "@orvane/core/fonts/fallback-families";
import { classifyFamily } from "@orvane/core/fonts/family-class";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import { standInFamilies, symbolFamily } from "@orvane/core/fonts/stand-in-fonts";
import type { DocModel } from "@orvane/core/models/word-document";

/** What a document says of the fonts it names, by family key. */
export interface FontTable {
  readonly classes: ReadonlyMap<string, string>;
  readonly pitches: ReadonlyMap<string, string>;
  readonly charsets: ReadonlyMap<string, string>;
}

export type FontTableSource = Pick<
  DocModel,
  "fontFamilyClasses" | "fontFamilyPitches" | "fontFamilyCharsets"
>;

export function readFontTable(source: FontTableSource): FontTable {
  return {
    classes: byFamilyKey(source.fontFamilyClasses),
    pitches: byFamilyKey(source.fontFamilyPitches),
    charsets: byFamilyKey(source.fontFamilyCharsets),
  };
}

/** Names that are told apart only by their spelling, but say different things, say nothing. */
function byFamilyKey(values: Readonly<Record<string, string>> = {}): Map<string, string> {
  const entries = Object.entries(values).map(
    ([family, value]) => [normalizeFamilyKey(family), value] as const,
  );
  const byKey = new Map(entries);
  for (const [key, value] of entries) if (byKey.get(key) !== value) byKey.delete(key);
  return byKey;
}

export function genericFamilyOf(family: string, table: FontTable): string {
  const key = normalizeFamilyKey(family);
  const familyClass = table.classes.get(key);
  if (familyClass === "roman") return "serif";
  if (familyClass === "swiss") return "sans-serif";
  if (familyClass === "modern" && table.pitches.get(key) === "fixed") return "monospace";
  return { mono: "monospace", serif: "serif", sans: "sans-serif" }[classifyFamily(family)];
}

const arabicPair = ["Noto Naskh Arabic", "Noto Sans Arabic"];
const latin: Readonly<Record<FallbackKind, readonly string[]>> = {
  sans: latinSansFallbacks,
  serif: latinSerifFallbacks,
};
const latinAdditions: Readonly<Record<FallbackKind, readonly string[]>> = {
  sans: ["Arial", "Helvetica", "Liberation Sans"],
  serif: ["Times New Roman", "Cambria", "Liberation Serif"],
};
const japanese: Readonly<Record<FallbackKind, readonly string[]>> = {
  sans: [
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

/** The region of the family itself puts East Asian fonts first. */
function fallbackStack(kind: FallbackKind, own?: CjkLanguage, region?: CjkLanguage): string {
  const language = own ?? region;
  const eastAsian =
    language && language !== "jp" ? regionFallbackFamilies(language, kind) : japanese[kind];
  const families = own
    ? [...eastAsian, ...arabicPair, ...latin[kind]]
    : [...latin[kind], ...latinAdditions[kind], ...eastAsian, ...arabicPair];
  const generic = kind === "sans" ? "sans-serif" : "serif";
  return `${cssFamilyList([...families, symbolFamily])}, ${generic}`;
}

function monospacedStack(region?: CjkLanguage): string {
  const eastAsian = region ? regionFallbackFamilies(region, "sans") : [];
  return `${cssFamilyList(["Courier New", ...eastAsian])}, monospace`;
}

export function fallbackFamilyList(family: string, table: FontTable, region?: CjkLanguage): string {
  if (family === "sans-serif") return fallbackStack("sans", undefined, region);
  if (family === "serif") return fallbackStack("serif", undefined, region);
  if (family === "monospace") return monospacedStack(region);
  const own = cssFamilyList([family, ...standInFamilies(family)]);
  return `${own}, ${standInsFor(family, table, region)}`;
}

function standInsFor(family: string, table: FontTable, region?: CjkLanguage): string {
  const own = cjkLanguageOfFamily(family);
  const key = normalizeFamilyKey(family);
  const familyClass = table.classes.get(key);
  if (familyClass === "roman") return fallbackStack("serif", own, region);
  if (familyClass === "swiss") return fallbackStack("sans", own, region);
  if (familyClass === "modern" && table.pitches.get(key) === "fixed") {
    if (!own) return monospacedStack(region);
    const eastAsian = own === "jp" ? japaneseFixedPitch : regionFallbackFamilies(own, "sans");
    return `${cssFamilyList([...eastAsian, "Courier New"])}, monospace`;
  }
  if (arabicFamilyNames.has(key)) return arabicStandIns(key, region);
  switch (classifyFamily(family)) {
    case "serif":
      return fallbackStack("serif", own, region);
    case "mono":
      return monospacedStack(region);
    case "sans": {
      const relatives = own === undefined || own === "jp" ? relativesOf(key) : [];
      const others = fallbackStack("sans", own, region);
      return relatives.length > 0 ? `${cssFamilyList(relatives)}, ${others}` : others;
    }
  }
}

function arabicStandIns(key: string, region?: CjkLanguage): string {
  const isSerif = arabicSerifFamilyNames.has(key);
  const first = isSerif ? [...arabicPair, "Noto Serif"] : [...arabicPair].reverse();
  const generic = isSerif ? "serif" : "sans-serif";
  if (!region) return `${cssFamilyList([...first, "Noto Sans JP", "Hiragino Sans"])}, ${generic}`;
  const others = fallbackStack("sans", undefined, region).replace(/sans-serif$/, generic);
  return `${cssFamilyList(first)}, ${others}`;
}

/** Other names and versions of the same design. */
function relativesOf(key: string): readonly string[] {
  if (/meiryo|メイリオ/.test(key)) return ["Meiryo UI", "Meiryo"];
  if (/游ゴシック|\byu\s*gothic\b|yugothic/.test(key)) return ["Yu Gothic", "YuGothic"];
  if (key.includes("ipa")) return ["IPAexGothic"];
  return key.includes("segoe") ? ["Segoe UI"] : [];
}
