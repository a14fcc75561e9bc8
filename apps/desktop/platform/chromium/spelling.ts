// Spelling in the languages of the person. The browser finds and marks the words once
// it has its dictionaries, which it would otherwise fetch from afar. What a word may
// have been meant to be it tells nobody, so the same dictionaries answer that here.

import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import { gunzipSync } from "node:zlib";
import { askBrowserPage } from "./browser-page.ts";
import type { DevToolsConnection } from "./devtools.ts";
import { changePreferences } from "./preferences.ts";
import type { SpellingAnswer, SpellingStart } from "./spelling-thread.ts";

/** The browser's name for each language's dictionary, and for its file. */
const dictionaries: Readonly<Record<string, { readonly code: string; readonly file: string }>> = {
  en: { code: "en-US", file: "en-US" },
  es: { code: "es", file: "es-ES" },
  pt: { code: "pt-BR", file: "pt-BR" },
};
/** Each generation of browsers asks for another one. */
const editions = ["3-0", "10-1", "10-2", "11-0"];

export class Spelling {
  #thread: Worker | undefined;
  #lastId = 0;

  /** Where the dictionaries lie. */
  readonly #folder: string;
  /** Path of the script that knows them. */
  readonly #threadScript: string;
  readonly #profileDir: () => string;
  readonly #languages: () => readonly string[];

  constructor(
    folder: string,
    threadScript: string,
    profileDir: () => string,
    languages: () => readonly string[],
  ) {
    this.#folder = folder;
    this.#threadScript = threadScript;
    this.#profileDir = profileDir;
    this.#languages = languages;
  }

  /** English words are at home in every text. */
  get #chosen(): (typeof dictionaries)[string][] {
    const names = [...this.#languages().map((tag) => tag.split("-", 1)[0] ?? ""), "en"];
    return [...new Set(names)].flatMap((name) =>
      Object.hasOwn(dictionaries, name) ? [dictionaries[name]!] : [],
    );
  }

  /** Called before the browser starts, as it reads its settings then alone. */
  equip(): void {
    const profile = this.#profileDir();
    const codes = this.#chosen.map(({ code }) => code);
    changePreferences(profile, ({ browser, spellcheck, ...others }) => ({
      ...others,
      browser: { ...browser, enable_spellchecking: true },
      spellcheck: { ...spellcheck, dictionaries: codes, dictionary: "" },
    }));
    // A Mac's browser asks the system.
    if (process.platform === "darwin") return;
    mkdirSync(join(profile, "Dictionaries"), { recursive: true });
    for (const { code, file } of this.#chosen) {
      const paths = editions.map((edition) =>
        join(profile, "Dictionaries", `${file}-${edition}.bdic`),
      );
      if (paths.every((path) => existsSync(path))) continue;
      const dictionary = this.#read(`${code}.bdic`);
      for (const path of paths) writeFileSync(path, dictionary);
    }
  }

  /** What this word may have been meant to be, or undefined when it is right. */
  async corrections(word: string): Promise<readonly string[] | undefined> {
    if (this.#ownWords().includes(word)) return undefined;
    this.#thread ??= this.#startThread();
    const thread = this.#thread;
    this.#lastId += 1;
    const id = this.#lastId;
    return new Promise((resolve, reject) => {
      const hear = (answer: SpellingAnswer) => {
        if (answer.id === id) settle(() => resolve(answer.corrections));
      };
      const fail = (error: Error) => settle(() => reject(error));
      const settle = (tell: () => void) => {
        thread.off("message", hear).off("error", fail);
        tell();
      };
      thread.on("message", hear).on("error", fail);
      thread.postMessage({ id, word });
    });
  }

  /** Only the browser's own settings page can teach it a word while it runs. */
  async learn(word: string, connection: DevToolsConnection): Promise<void> {
    const expression = `chrome.languageSettingsPrivate.addSpellcheckWord(${JSON.stringify(word)})`;
    await askBrowserPage(connection, "chrome://settings/languages", expression);
  }

  #ownWords(): string[] {
    const path = join(this.#profileDir(), "Default", "Custom Dictionary.txt");
    return existsSync(path) ? readFileSync(path, "utf8").split("\n") : [];
  }

  #startThread(): Worker {
    const start: SpellingStart = {
      folder: this.#folder,
      codes: this.#chosen.map(({ code }) => code),
    };
    const thread = new Worker(this.#threadScript, { workerData: start });
    thread.unref();
    thread.on("exit", () => {
      this.#thread = undefined;
    });
    return thread;
  }

  #read(name: string): Buffer {
    return gunzipSync(readFileSync(join(this.#folder, `${name}.gz`)));
  }
}
