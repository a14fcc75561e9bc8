// What a program of this computer says about its own failure may hold anything: places, accounts,
// keys. A service gets a name in place of it, and the person reads the words from here. They stand
// in a block that is only read: wherever a page might send them on, such as in a draft, a service
// could have its name for them answered.

import { randomBytes } from "node:crypto";
import { parseLimited } from "@orvane/protocol/limited-json";
import { record } from "../input.ts";
import type { SeenAnswers } from "./seen-answers.ts";

export class KeptWords {
  readonly #seen: SeenAnswers;
  readonly #accountKey: string;

  constructor(seen: SeenAnswers, accountKey: string) {
    this.#seen = seen;
    this.#accountKey = accountKey;
  }

  /** Gives the name that the service has for them. They go with their conversation. */
  keep(words: string, conversationId: string): string {
    const name = `${conversationId} ${randomBytes(6).toString("hex")}`;
    this.#seen.keep(this.#accountKey, keyOf(name), words);
    return name;
  }

  /** Puts them into what the service tells, as JSON. */
  tell(text: string): string {
    if (!text.includes('"kept":"')) return text;
    const withWords = (_name: string, value: unknown) => {
      const { type, kept } = record(value);
      const isKept = type === "code" && typeof kept === "string";
      const words = isKept && this.#seen.get(this.#accountKey, keyOf(kept));
      return words ? { ...record(value), code: words } : value;
    };
    return JSON.stringify(parseLimited(text, withWords));
  }
}

const keyOf = (name: string) => `kept ${name}`;
