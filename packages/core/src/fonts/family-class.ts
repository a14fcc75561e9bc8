// What a family's name says about its letters, for machines that do not have the
// face. Names that tell nothing count as sans-serif.

import { arabicFamilyNames } from "./fallback-families.ts";
import { normalizeFamilyKey, unquoteFamily } from "./family-key.ts";

export type FamilyClass = "mono" | "serif" | "sans";

const monospaced =
  /\bmono(?:space(?:d)?)?\b|mono$|monospac|courier|consol|(?<!american ?)typewriter|terminal|menlo|monaco|lucida console|\bcode\b|fixedsys|ocr[- ]?[ab]\b|ms gothic|ｍｓ ゴシック|bizudgothic|biz udgothic|biz udゴシック|simsun-extb|nsimsun/;

/** Looked at first: some of these names hold a word that elsewhere means serifs. */
const sansSerif = /sans|gothic|grotes[kq]|helvetic|arial|ゴシック|黑体|黑體|고딕/;

const serifed =
  /serif|roman|american ?typewriter|\btimes\b|mincho|明朝|songti|simsun|mingliu|宋体|宋體|明體|細明|新細明|fangsong|仿宋|kaiti|楷|batang|바탕|gungsuh|궁서|myeongjo|명조|song\b|georgia|garamond|cambria|constantia|palatino|book antiqua|bookman|baskerville|bodoni|caslon|century|didot|elephant|goudy|perpetua|rockwell|sylfaen|calisto|bell mt|caladea|charter|minion|lucida bright|lucida fax|high tower|californian|footlight|modern no|cooper|david|narkisim|frank|angsana|browallia new serif|naskh|traditional arabic|simplified arabic|amiri|scheherazade/;

export function classifyFamily(family: string): FamilyClass {
  const name = normalizeFamilyKey(unquoteFamily(family)).normalize("NFKC");
  if (monospaced.test(name)) return "mono";
  if (sansSerif.test(name)) return "sans";
  return serifed.test(name) ? "serif" : "sans";
}

/** Families made for one script, by their normalised names. */
const scriptFamilies: readonly (readonly [script: string, families: ReadonlySet<string>])[] = [
  ["Arabic", arabicFamilyNames],
  [
    "Hebrew",
    new Set([
      "arial hebrew",
      "david",
      "frankruehl",
      "gisha",
      "miriam",
      "narkisim",
      "noto sans hebrew",
    ]),
  ],
  [
    "Thai",
    new Set(["angsana new", "browallia new", "cordia new", "cordiaupc", "leelawadee", "thonburi"]),
  ],
  [
    "Devanagari",
    new Set(["kohinoor devanagari", "kokila", "mangal", "nirmala ui", "noto sans devanagari"]),
  ],
];

/** The scripts that the family was made for; nothing for families of no one script. */
export function familyScripts(family: string): readonly string[] | undefined {
  const name = normalizeFamilyKey(unquoteFamily(family));
  const scripts = scriptFamilies.filter(([, names]) => names.has(name)).map(([script]) => script);
  return scripts.length > 0 ? scripts : undefined;
}
