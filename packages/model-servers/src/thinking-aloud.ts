// Many models that run on somebody's own computer think aloud: their answer begins with their
// thoughts, between two marks. A mark may come in pieces.

import type { SpokenPart } from "./talk.ts";

const opening = "<think>";
const closing = "</think>";
/** So many letters before the mark are looked at. */
const MOST_BEFORE = 100;

export class ThinkingAloud {
  #stage: "beginning" | "thinking" | "answering" = "beginning";
  /** What may be the beginning of a mark. */
  #held = "";

  add(text: string): readonly SpokenPart[] {
    this.#held += text;
    if (this.#stage === "beginning") {
      const begun = this.#held.trimStart();
      if (opening.startsWith(begun) && this.#held.length < MOST_BEFORE) return [];
      const isThinking = begun.startsWith(opening);
      this.#stage = isThinking ? "thinking" : "answering";
      if (isThinking) this.#held = begun.slice(opening.length);
    }
    if (this.#stage === "answering") return this.end();
    const end = this.#held.indexOf(closing);
    if (end < 0) return this.#take("thought", this.#held.length - begunAtEnd(this.#held));
    const thought = this.#take("thought", end);
    this.#held = this.#held.slice(closing.length);
    this.#stage = "answering";
    return [...thought, ...this.end()];
  }

  /** Nothing more comes that could make a mark of what is held. */
  end(): readonly SpokenPart[] {
    return this.#take(this.#stage === "thinking" ? "thought" : "text", this.#held.length);
  }

  #take(kind: SpokenPart["kind"], length: number): readonly SpokenPart[] {
    const text = this.#held.slice(0, length);
    this.#held = this.#held.slice(length);
    return text === "" ? [] : [{ kind, text }];
  }
}

/** How many letters at the end may begin the mark that closes. */
function begunAtEnd(text: string): number {
  const at = text.lastIndexOf("<");
  return at >= 0 && closing.startsWith(text.slice(at)) ? text.length - at : 0;
}
