// What a program of this computer says about its own failure may hold anything: places, accounts,
// keys. A service gets a mark in place of it, and the person reads the words from here.

import { randomBytes } from "node:crypto";
import { hostname } from "node:os";
import { say } from "../teammates/spoken/spoken.ts";
import type { SeenAnswers } from "./seen-answers.ts";

const MARK = /\[kept-[\da-f]{12}\]$/;

export class KeptWords {
  readonly #seen: SeenAnswers;
  readonly #accountKey: string;

  constructor(seen: SeenAnswers, accountKey: string) {
    this.#seen = seen;
    this.#accountKey = accountKey;
  }

  /** Gives what is said at the service instead. */
  keep(words: string, locale: string, computer = hostname()): string {
    if (words === "") return "";
    const mark = `[kept-${randomBytes(6).toString("hex")}]`;
    this.#seen.keep(this.#accountKey, mark, words);
    return `${say(locale, "trouble.kept", { computer })} ${mark}`;
  }

  /** Puts them back into what the service tells, as JSON. */
  tell(text: string): string {
    if (!text.includes("[kept-")) return text;
    const withWords = (_name: string, value: unknown) => {
      const mark = typeof value === "string" ? MARK.exec(value)?.[0] : undefined;
      return mark === undefined ? value : (this.#seen.get(this.#accountKey, mark) ?? value);
    };
    return JSON.stringify(JSON.parse(text, withWords));
  }
}
