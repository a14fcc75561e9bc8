// Which East Asian language a text or a font name speaks for when the document
// does not say. Han ideographs alone leave it open, so the caller's preference
// decides there.

export type CjkLanguage = "kr" | "sc" | "tc" | "hk" | "jp";

const languageOrder: readonly CjkLanguage[] = ["kr", "sc", "tc", "hk", "jp"];

/** Notes the scripts of a body of text and names the families that cover them. */
export class CjkLanguageGuesser {
  hasHan = false;
  hasHangul = false;
  hasKana = false;
  hasArabic = false;
  hasThai = false;
  hasHebrew = false;
  hasDevanagari = false;
  hasCyrGreek = false;

  constructor(readonly cjkLang?: CjkLanguage | null) {}

  clone(): CjkLanguageGuesser {
    return Object.assign(new CjkLanguageGuesser(this.cjkLang), this);
  }

  addText(texts: Iterable<string | null | undefined>): void {
    for (const text of texts) {
      if (this.#hasAll()) return;
      for (const character of text ?? "") {
        const code = character.codePointAt(0)!;
        if (code <= 0x24f) continue;
        if (this.#note(code, character) && this.#hasAll()) return;
      }
    }
  }

  scriptCjkLanguage(): CjkLanguage | undefined {
    if (this.hasHangul) return "kr";
    return this.hasKana ? "jp" : undefined;
  }

  preferredCjkLanguage(): CjkLanguage {
    return this.scriptCjkLanguage() ?? this.cjkLang ?? "jp";
  }

  /** With `includeHan`, ideographs ask for the preferred language beside Hangul or kana. */
  names(includeHan = false): string[] {
    const wanted = new Set<CjkLanguage>();
    if (this.hasHangul) wanted.add("kr");
    if (this.hasKana) wanted.add("jp");
    if (this.hasHan && (wanted.size === 0 || includeHan)) wanted.add(this.cjkLang ?? "jp");

    const names: string[] = [];
    for (const language of languageOrder) {
      if (!wanted.has(language)) continue;
      names.push(`Noto Sans ${language.toUpperCase()}`);
      if (language !== "hk") names.push(`Noto Serif ${language.toUpperCase()}`);
    }
    if (this.hasCyrGreek) names.push("Noto Sans", "Noto Serif");
    if (this.hasArabic) names.push("Noto Naskh Arabic", "Noto Sans Arabic");
    if (this.hasThai) names.push("Noto Sans Thai");
    if (this.hasHebrew) names.push("Noto Sans Hebrew", "Noto Serif Hebrew");
    if (this.hasDevanagari) names.push("Noto Sans Devanagari");
    return names;
  }

  /** True when the character showed a script for the first time. */
  #note(code: number, character: string): boolean {
    const flag = scriptFlagOf(code, character);
    if (!flag || this[flag]) return false;
    this[flag] = true;
    return true;
  }

  #hasAll(): boolean {
    return scriptFlags.every((flag) => this[flag]);
  }
}

const scriptFlags = [
  "hasHan",
  "hasHangul",
  "hasKana",
  "hasArabic",
  "hasThai",
  "hasHebrew",
  "hasDevanagari",
  "hasCyrGreek",
] as const;
type ScriptFlag = (typeof scriptFlags)[number];

function scriptFlagOf(code: number, character: string): ScriptFlag | undefined {
  if (isHangul(code)) return "hasHangul";
  if (isKana(code)) return "hasKana";
  if (/\p{Script=Han}/u.test(character)) return "hasHan";
  if (
    isWithin(code, 0x600, 0x6ff) ||
    isWithin(code, 0x750, 0x77f) ||
    isWithin(code, 0x8a0, 0x8ff) ||
    isWithin(code, 0xfb50, 0xfdff) ||
    isWithin(code, 0xfe70, 0xfeff)
  ) {
    return "hasArabic";
  }
  if (isWithin(code, 0xe00, 0xe7f)) return "hasThai";
  if (isWithin(code, 0x590, 0x5ff) || isWithin(code, 0xfb1d, 0xfb4f)) return "hasHebrew";
  if (isWithin(code, 0x900, 0x97f)) return "hasDevanagari";
  if (isWithin(code, 0x370, 0x4ff)) return "hasCyrGreek";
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

export function guessCjkLanguage(
  texts: Iterable<string | null | undefined>,
  preferred?: CjkLanguage | null,
): CjkLanguage {
  return guesserOf(texts, preferred).preferredCjkLanguage();
}

export function cjkLanguageNames(
  texts: Iterable<string | null | undefined>,
  preferred?: CjkLanguage | null,
  includeHan = false,
): string[] {
  return guesserOf(texts, preferred).names(includeHan);
}

function guesserOf(
  texts: Iterable<string | null | undefined>,
  preferred?: CjkLanguage | null,
): CjkLanguageGuesser {
  const guesser = new CjkLanguageGuesser(preferred);
  guesser.addText(texts);
  return guesser;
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
