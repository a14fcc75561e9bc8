// Many models that run on somebody's own computer think aloud: their answer begins with their
// thoughts, between two marks. A mark may come in pieces. Some servers have written the first
// one themselves, so that only the second one tells that all before it was a thought.

import type { SpokenPart } from "./talk.ts";

const opening = "<think>";
const closing = "</think>";
/** So many letters before the mark are looked at. */
const MOST_BEFORE = 100;

export class ThinkingAloud {
  #stage: "beginning" | "thinking" | "talking" | "answering" = "beginning";
  /** What may be the beginning of a mark. */
  #held = "";
  /** What was said while it may still turn out to be a thought. */
  #said = "";

  add(text: string): readonly SpokenPart[] {
    this.#held += text;
    if (this.#stage === "beginning") {
      const begun = this.#held.trimStart();
      if (opening.startsWith(begun) && this.#held.length < MOST_BEFORE) return [];
      const isThinking = begun.startsWith(opening);
      this.#stage = isThinking ? "thinking" : "talking";
      if (isThinking) this.#held = begun.slice(opening.length);
    }
    if (this.#stage === "answering") return this.end();
    const end = this.#closingAt();
    if (end < 0) return this.#take(this.#held.length - begunAtEnd(this.#held));
    const before = this.#take(end);
    // Whoever wrote both marks behind other words meant them to be read.
    const isText = this.#said.includes(opening);
    if (!isText) this.#held = this.#held.slice(closing.length);
    const isThought = !isText && this.#said !== "";
    const taken: SpokenPart[] = isThought ? [{ kind: "taken_back", text: this.#said }] : [];
    this.#stage = "answering";
    return [...before, ...taken, ...this.end()];
  }

  /** Those who think about the marks write them as code. */
  #closingAt(): number {
    let at = this.#held.indexOf(closing);
    if (this.#stage === "thinking") return at;
    while (at >= 0 && (this.#held[at - 1] ?? this.#said.at(-1)) === "`")
      at = this.#held.indexOf(closing, at + 1);
    return at;
  }

  /** Nothing more comes that could make a mark of what is held. */
  end(): readonly SpokenPart[] {
    return this.#take(this.#held.length);
  }

  #take(length: number): readonly SpokenPart[] {
    const text = this.#held.slice(0, length);
    this.#held = this.#held.slice(length);
    if (this.#stage === "talking") this.#said += text;
    const kind = this.#stage === "thinking" ? "thought" : "text";
    return text === "" ? [] : [{ kind, text }];
  }
}

/** How many letters at the end may begin the mark that closes. */
function begunAtEnd(text: string): number {
  const at = text.lastIndexOf("<");
  return at >= 0 && closing.startsWith(text.slice(at)) ? text.length - at : 0;
}
