// Language and theme, in a small file that the shell reads before any core runs.

import { join } from "node:path";
import type { LanguageState } from "@orvane/protocol/core-protocol";
import { supportedLocales, systemLocale } from "@orvane/protocol/i18n/locales";
import type { ToldLanguage } from "./account/person-language.ts";
import { readSettingsFile, writeSettingsFile } from "./settings-file.ts";

interface Saved {
  /** "system" or a locale code. */
  readonly locale: string;
  /** When somebody chose the language here, be it "system". Absent when nobody did. */
  readonly localeChosenAt?: number | undefined;
  readonly theme: string;
}

export class Preferences {
  readonly #path: string;
  #saved: Saved;
  readonly #launchLocale: string;

  #systemLanguages: readonly string[];

  constructor(folder: string, systemLanguages: readonly string[]) {
    this.#systemLanguages = systemLanguages;
    this.#path = join(folder, "preferences.json");
    this.#saved = this.#read();
    this.#launchLocale = this.locale;
  }

  get theme(): string {
    return this.#saved.theme;
  }

  get locale(): string {
    return this.#saved.locale === "system"
      ? systemLocale(this.#systemLanguages)
      : this.#saved.locale;
  }

  /** What services are told. Without a choice, nobody has made one here. */
  get toldLanguage(): ToldLanguage {
    const { locale: choice, localeChosenAt } = this.#saved;
    if (localeChosenAt === undefined) return { locale: this.locale };
    return { locale: this.locale, choice, choiceAgeMs: Math.max(0, Date.now() - localeChosenAt) };
  }

  get language(): LanguageState {
    return {
      preference: this.#saved.locale,
      locale: this.locale,
      launch_locale: this.#launchLocale,
    };
  }

  /** True when the interface now speaks another language. */
  setSystemLanguages(tags: readonly string[]): boolean {
    const before = this.locale;
    this.#systemLanguages = tags;
    return this.locale !== before;
  }

  change(
    wanted: { locale?: string | null; theme?: string | null },
    /** When the language was chosen, or 0 where only the choice is known. */
    chosenAt = Date.now(),
  ): void {
    const known =
      wanted.locale === "system" || supportedLocales.some(({ code }) => code === wanted.locale);
    const locale = wanted.locale && known ? wanted.locale : this.#saved.locale;
    const localeChosenAt = known ? chosenAt : this.#saved.localeChosenAt;
    const theme = /^(?:light|dark|system)$/.test(wanted.theme ?? "")
      ? wanted.theme
      : this.#saved.theme;
    const saved = { locale, localeChosenAt, theme: theme ?? "system" };
    writeSettingsFile(this.#path, saved);
    this.#saved = saved;
  }

  #read(): Saved {
    const saved = readSettingsFile(this.#path);
    const { theme, localeChosenAt } = saved;
    const locale = typeof saved.locale === "string" ? saved.locale : "system";
    const wasChosen = saved.hasChosenLocale === true || locale !== "system";
    return {
      locale,
      // Files from before don't say when: any choice made since is a later one.
      localeChosenAt:
        typeof localeChosenAt === "number" ? localeChosenAt : wasChosen ? 0 : undefined,
      theme: typeof theme === "string" ? theme : "system",
    };
  }
}
