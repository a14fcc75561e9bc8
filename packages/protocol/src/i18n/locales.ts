// The eight languages of the interface, and the way from any language tag to one
// of them. `code` is what the core, the settings and the catalogs use.

export interface Locale {
  readonly code: string;
  /** The language's own name, for language menus. */
  readonly nativeLabel: string;
  /** The platform's formatters know the language by this. */
  readonly bcp47: string;
}

export const supportedLocales: readonly Locale[] = [
  { code: "zh-CN", nativeLabel: "简体中文", bcp47: "zh-CN" },
  { code: "zh-HK", nativeLabel: "繁體中文", bcp47: "zh-HK" },
  { code: "en", nativeLabel: "English", bcp47: "en-US" },
  { code: "ja", nativeLabel: "日本語", bcp47: "ja-JP" },
  { code: "ko", nativeLabel: "한국어", bcp47: "ko-KR" },
  { code: "th", nativeLabel: "ไทย", bcp47: "th-TH" },
  { code: "es", nativeLabel: "Español", bcp47: "es" },
  { code: "pt", nativeLabel: "Português", bcp47: "pt" },
];

export const defaultLocale = "en";

export function bcp47For(code: string): string {
  return supportedLocales.find((locale) => locale.code === code)?.bcp47 ?? "en-US";
}

export function normalizeLocale(tag: string | null | undefined): string {
  const [language, ...subtags] = (tag ?? "").trim().replaceAll("_", "-").toLowerCase().split("-");
  if (language === "zh") {
    const traditional = ["hant", "hk", "tw", "mo"].some((mark) => subtags.includes(mark));
    return traditional && !subtags.includes("hans") ? "zh-HK" : "zh-CN";
  }
  return supportedLocales.find(({ code }) => code === language)?.code ?? defaultLocale;
}

/** People whose first language we lack also read the next ones that their system names. */
export function systemLocale(preferred: readonly string[]): string {
  const known = preferred.find(
    (tag) => normalizeLocale(tag) !== defaultLocale || /^en\b/i.test(tag),
  );
  return normalizeLocale(known);
}
