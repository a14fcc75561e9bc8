// Faces for characters whose run names none for their script, chosen as an office
// application would: by the design of the run's own face, and by what each of the
// substitutes can draw.

import { type CjkLanguage, cjkLanguageOfFamily } from "@orvane/core/fonts/cjk-language";
import { classifyFamily, familyScripts } from "@orvane/core/fonts/family-class";
import { fontFamilyKey } from "@orvane/core/fonts/family-key";
import type { FontMetricProfile } from "@orvane/core/fonts/font-metric-profile";
import { findFontMetricProfiles } from "@orvane/core/fonts/metric-profiles";
import { substitutionApplies } from "@orvane/core/fonts/substitution-scripts";
import type { FontSubstitution } from "../slide-paint-context.ts";
import { coversEastAsianText } from "./east-asian-coverage.ts";

type ThreeFaces = readonly [string, string, string];

const serifFaces: ThreeFaces = ["MS Mincho", "PMingLiU", "Batang"];
const sansFaces: ThreeFaces = ["MS Gothic", "Microsoft JhengHei", "Malgun Gothic"];

/** Three faces, best first. The text holds the run's East Asian characters only. */
export function eastAsianFallbackFaces(latinFamily: string | undefined, text: string): ThreeFaces {
  const profiles = latinFamily ? officeProfiles(latinFamily) : [];
  if (latinFamily && isEastAsianFace(latinFamily, profiles)) {
    const isJapanese = cjkLanguageOfFamily(latinFamily) === "jp";
    const [, second, third] = isJapanese ? sansFaces : serifFaces;
    return [latinFamily, second, third];
  }
  const hasSerifs = latinFamily !== undefined && isSerifFace(latinFamily, profiles);
  const [first, second, third] = hasSerifs ? serifFaces : sansFaces;
  if (coversEastAsianText(first, text)) return [first, second, third];
  return coversEastAsianText(second, text) ? [second, first, third] : [third, first, second];
}

const facesOfLanguages: Readonly<Record<CjkLanguage, readonly [serif: string, sans: string]>> = {
  jp: ["MS Mincho", "MS Gothic"],
  kr: ["Batang", "Malgun Gothic"],
  sc: ["SimSun", "Microsoft YaHei"],
  tc: ["PMingLiU", "Microsoft JhengHei"],
  hk: ["MingLiU_HKSCS", "Microsoft JhengHei"],
};

/**
 * The author names the language of the text. There is no such face where the Latin one has
 * these letters itself.
 */
export function eastAsianFaceIn(
  language: CjkLanguage,
  latinFamily: string | undefined,
): string | undefined {
  const profiles = latinFamily ? officeProfiles(latinFamily) : [];
  if (latinFamily && isEastAsianFace(latinFamily, profiles)) return undefined;
  const [serif, sans] = facesOfLanguages[language];
  return latinFamily && isSerifFace(latinFamily, profiles) ? serif : sans;
}

type Profiles = readonly FontMetricProfile[];

function officeProfiles(family: string): Profiles {
  const all = findFontMetricProfiles(family);
  const ofOffice = all.filter(({ source }) => source === "office-mac");
  return ofOffice.length > 0 ? ofOffice : all;
}

/** A face that no table tells of is judged by its name, here and below. */
function isEastAsianFace(family: string, profiles: Profiles): boolean {
  if (profiles.length === 0) return cjkLanguageOfFamily(family) !== undefined;
  return profiles.some(({ farEastCodePage }) => farEastCodePage);
}

function isSerifFace(family: string, profiles: Profiles): boolean {
  const designs = profiles.flatMap(({ panose }) => (panose ? [panose] : []));
  if (designs.length === 0) return classifyFamily(family) === "serif";
  return designs.some(([kind, serifStyle]) => kind === 2 && serifStyle >= 2 && serifStyle <= 10);
}

/** Added to the fonts of every text in a complex script. */
export const complexScriptFaces = ["Arial", "Angsana New", "Mangal", "Latha"] as const;

export function complexScriptFace(character: string): string {
  if (/\p{Script=Thai}/u.test(character)) return "Angsana New";
  if (/\p{Script=Devanagari}/u.test(character)) return "Mangal";
  return /\p{Script=Tamil}/u.test(character) ? "Latha" : "Arial";
}

/**
 * Whether a character that both Latin and East Asian faces have belongs to the latter.
 * Only asked where a run names such a face.
 */
export function prefersEastAsianFace(codePoint: number, language: string | undefined): boolean {
  if (codePoint < 0xa7) return false;
  const isOneOf = (languages: RegExp) => languages.test(language ?? "");
  if (codePoint === 0xd7 || codePoint === 0xf7 || codePoint === 0x2047 || codePoint === 0x2048) {
    return !isOneOf(/^(?:ar|he|hi|th)(?:[-_]|$)/i);
  }
  if (codePoint >= 0x2018 && codePoint <= 0x201e) return isOneOf(/^(?:ja|ko|zh)(?:[-_]|$)/i);
  return (
    [0xa7, 0xa8, 0xb0, 0xb1, 0xb4].includes(codePoint) ||
    (codePoint >= 0x2460 && codePoint <= 0x24ff) ||
    (codePoint >= 0x25a0 && codePoint <= 0x27bf) ||
    (codePoint >= 0xfe30 && codePoint <= 0xfe4f)
  );
}

const arabicName =
  /arabic|naskh|kufi|nastaliq|amiri|scheherazade|lateef|aldhabi|urdu|farsi|[\u0600-\u06ff]/;

export function isArabicFamily(family: string): boolean {
  return familyScripts(family)?.includes("Arabic") || arabicName.test(family.toLowerCase());
}

export function substituteFamilyFor(
  family: string,
  text: string,
  substitutions: ReadonlyMap<string, FontSubstitution> | undefined,
): string | undefined {
  const rule = substitutions?.get(fontFamilyKey(family));
  return rule && substitutionApplies(rule, text, "any") ? rule.family : undefined;
}
