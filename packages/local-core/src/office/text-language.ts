// What the language of a text decides in a file: its direction, its paper and its letters.

export interface TextLanguage {
  /** The language, as in "de-AT". */
  readonly tag: string;
  readonly isRightToLeft: boolean;
  readonly paper: "a4" | "letter";
  /** The font for signs that the usual one lacks. */
  readonly eastAsianFont: string | undefined;
}

/** Of a file that is to be written. */
export interface Writing {
  readonly title: string;
  readonly author: string;
  /** The language, as in "de". "" leaves it to the text. */
  readonly language: string;
  readonly personLanguages: readonly string[];
}

/** Where letters are written on paper of inches. */
const letterRegions = /^(?:US|CA|MX|PH|CL|CO|CR|DO|GT|HN|NI|PA|PR|SV|VE)$/;

const scripts: readonly (readonly [RegExp, string])[] = [
  [/[\u3040-\u30ff]/, "ja"],
  [/[\uac00-\ud7af]/, "ko"],
  [/[\u4e00-\u9fff]/, "zh"],
  [/[\u0590-\u05ff]/, "he"],
  [/[\u0600-\u06ff]/, "ar"],
  [/[\u0e00-\u0e7f]/, "th"],
  [/[\u0900-\u097f]/, "hi"],
  [/[\u0370-\u03ff]/, "el"],
  [/[\u0400-\u04ff]/, "ru"],
];

const eastAsianFonts: Readonly<Record<string, string>> = {
  "ja-Jpan": "Yu Gothic",
  "ko-Kore": "Malgun Gothic",
  "zh-Hans": "Microsoft YaHei",
  "zh-Hant": "Microsoft JhengHei",
};

/**
 * A language that is given without its region is that of the person, where they speak it.
 * What isn't given is told by the letters.
 */
export function textLanguage(
  given: string,
  text: string,
  personLanguages: readonly string[],
): TextLanguage {
  const personal = personLanguages.map(localeOf).filter((locale) => locale !== undefined);
  const written = scripts.find(([script]) => script.test(text.slice(0, 2000)))?.[1];
  const named = localeOf(given) ?? localeOf(written ?? "") ?? personal[0] ?? new Intl.Locale("en");
  const own = personal.find(({ language }) => language === named.language);
  const locale = named.region || !own ? named : own;
  const { language, script, region } = locale.maximize();
  return {
    tag: locale.region ? locale.baseName : `${locale.language}-${region}`,
    isRightToLeft: /^(?:Arab|Hebr|Syrc|Thaa|Nkoo)$/.test(script ?? ""),
    paper: letterRegions.test(region ?? "") ? "letter" : "a4",
    eastAsianFont: eastAsianFonts[`${language}-${script}`],
  };
}

function localeOf(tag: string): Intl.Locale | undefined {
  // Models write names of languages, too.
  if (!/^[a-z]{2,3}(?![a-z])/i.test(tag)) return undefined;
  try {
    return new Intl.Locale(tag.replaceAll("_", "-"));
  } catch {
    return undefined;
  }
}

const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;

/** The first letter decides where a paragraph begins. What holds none runs as the text around it. */
export function runsRightToLeft(text: string, { isRightToLeft }: TextLanguage): boolean {
  const [letter] = /\p{L}/u.exec(text) ?? [];
  return letter === undefined ? isRightToLeft : rightToLeft.test(letter);
}

export const holdsRightToLeft = (text: string): boolean => rightToLeft.test(text);

/** All points of a list keep to one side, with foreign names among them. */
export const listRunsRightToLeft = (text: string, language: TextLanguage): boolean =>
  language.isRightToLeft ? rightToLeft.test(text) : runsRightToLeft(text, language);

/** An unseen sign, which keeps the last point of "Acme Inc." behind it in such a list. */
export const endMark = (text: string, isRightToLeft: boolean): string =>
  isRightToLeft && !rightToLeft.test(text) && /\p{L}[^\p{L}\p{N}\s]+$/u.test(text) ? "\u200e" : "";
