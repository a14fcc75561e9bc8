// Which East Asian language a text or a font name speaks for when the document
// does not say. Han ideographs alone leave it open, so the caller's preference
// decides there.

export type CjkLanguage = "kr" | "sc" | "tc" | "hk" | "jp";

const languageOrder: readonly CjkLanguage[] = ["kr", "sc", "tc", "hk", "jp"];

type Script = CjkLanguage | "han" | "other" | "arabic" | "thai" | "hebrew" | "devanagari";

const familiesOfScripts: readonly (readonly [Script, readonly string[]])[] = [
  ...languageOrder.map((language) => {
    const name = language.toUpperCase();
    const serif = language === "hk" ? [] : [`Noto Serif ${name}`];
    return [language, [`Noto Sans ${name}`, ...serif]] as const;
  }),
  ["other", ["Noto Sans", "Noto Serif"]],
  ["arabic", ["Noto Naskh Arabic", "Noto Sans Arabic"]],
  ["thai", ["Noto Sans Thai"]],
  ["hebrew", ["Noto Sans Hebrew", "Noto Serif Hebrew"]],
  ["devanagari", ["Noto Sans Devanagari"]],
];

/**
 * Families that cover the scripts of a text. Ideographs beside Hangul or kana are of their language,
 * unless the text itself says that it is in the preferred one.
 */
export function scriptFamilies(
  text: string,
  preferred: CjkLanguage = "jp",
  saysItself = false,
): string[] {
  const scripts = new Set<Script | undefined>();
  for (const character of text) scripts.add(scriptOf(character));
  const isSettled = scripts.has("kr") || scripts.has("jp");
  if (scripts.has("han") && (saysItself || !isSettled)) scripts.add(preferred);
  return familiesOfScripts.flatMap(([script, families]) => (scripts.has(script) ? families : []));
}

function scriptOf(character: string): Script | undefined {
  const code = character.codePointAt(0)!;
  if (code <= 0x24f) return undefined;
  if (isHangul(code)) return "kr";
  if (isKana(code)) return "jp";
  if (/\p{Script=Han}/u.test(character)) return "han";
  if (
    isWithin(code, 0x600, 0x6ff) ||
    isWithin(code, 0x750, 0x77f) ||
    isWithin(code, 0x8a0, 0x8ff) ||
    isWithin(code, 0xfb50, 0xfdff) ||
    isWithin(code, 0xfe70, 0xfeff)
  ) {
    return "arabic";
  }
  if (isWithin(code, 0xe00, 0xe7f)) return "thai";
  if (isWithin(code, 0x590, 0x5ff) || isWithin(code, 0xfb1d, 0xfb4f)) return "hebrew";
  if (isWithin(code, 0x900, 0x97f)) return "devanagari";
  if (isWithin(code, 0x370, 0x4ff)) return "other";
  return undefined;
}

function isWithin(code: number, first: number, last: number): boolean {
  return code >= first && code <= last;
}

function isHangul(code: number): boolean {
  return (
    isWithin(code, 0x1100, 0x11ff) ||
    isWithin(code, 0x3130, 0x318f) ||
    isWithin(code, 0xac00, 0xd7af)
  );
}

function isKana(code: number): boolean {
  return isWithin(code, 0x3040, 0x30ff);
}

// The order of the rules matters: "kaiti tc" is traditional, any other kaiti
// simplified.
const familyRules: readonly (readonly [CjkLanguage, RegExp])[] = [
  ["kr", /[\u1100-\u11ff\u3130-\u318f\uac00-\ud7af]/],
  ["jp", /[\u3040-\u30ff]/],
  ["tc", /jhenghei|微軟正黑|新細明|細明|pmingliu|ming\s*liu|dfkai|標楷|華康|cns11643|kaiti tc/],
  [
    "sc",
    /simsun|simhei|simkai|simfang|yahei|dengxian|fangsong|kaiti|youyuan|lisu|stsong|stheiti|stxihei|stzhongsong|songti sc|heiti sc|微软雅黑|宋体|黑体|楷体|仿宋|等线|隶书|幼圆/,
  ],
  ["kr", /malgun|batang|gulim|dotum|gungsuh|nanum|hancom/],
  [
    "jp",
    /\bmeiryo\b|\byu\s*(?:gothic|mincho)\b|yugothic|yumincho|hiragino|\bms\s*(?:p?gothic|p?mincho|ui\s*gothic)\b|\bms[pg]?(?:gothic|mincho)\b|ipa(?:ex)?(?:gothic|mincho)|noto\s+(?:sans|serif)\s+jp|游明朝|ｍｓ/,
  ],
];

/** The language that a family name implies. */
export function cjkLanguageOfFamily(family: string | null | undefined): CjkLanguage | undefined {
  const name = (family ?? "").trim().toLowerCase();
  if (name === "") return undefined;
  const noto = /^noto\s+(?:sans|serif)\s+(?:cjk\s+)?(sc|tc|hk|jp|kr)$/.exec(name);
  if (noto) return noto[1] as CjkLanguage;
  const known = familyRules.find(([, names]) => names.test(name))?.[0];
  // The faces of a Korean foundry begin with its capitals; other names just hold the letters.
  return known ?? (/^\s*HY/.test(family ?? "") ? "kr" : undefined);
}

/** Languages by the number that Windows gives to their character sets. */
const languageOfCharsets = new Map<number, CjkLanguage>([
  [128, "jp"],
  [129, "kr"],
  [130, "kr"],
  [134, "sc"],
  [136, "tc"],
]);

export function cjkLanguageOfCharset(charset: number | undefined): CjkLanguage | undefined {
  return charset === undefined ? undefined : languageOfCharsets.get(charset);
}

/** The region whose font lists apply to a BCP 47 language tag. */
export function regionOfLanguage(tag: string | null | undefined): CjkLanguage | undefined {
  const [language, ...subtags] = (tag ?? "").trim().toLowerCase().split(/[-_]/);
  if (language === "ja") return "jp";
  if (language === "ko") return "kr";
  if (language !== "zh" && language !== "yue") return undefined;
  if (subtags.includes("hk") || subtags.includes("mo")) return "hk";
  if (subtags.includes("hans")) return "sc";
  if (subtags.includes("hant") || subtags.includes("tw")) return "tc";
  return language === "yue" ? "hk" : "sc";
}
