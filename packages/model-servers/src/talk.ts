// What is said between a model and whoever uses it.

import type { ModelTroubleKind } from "@orvane/protocol/answer-troubles";

export interface Model {
  /** Vendor or server, "/", model name. */
  readonly id: string;
  readonly name: string;
  /** Accepts a thinking level. Undefined where its server doesn't say. */
  readonly thinks: boolean | undefined;
  /** The price in credits for a million tokens. Models on this computer have none. */
  readonly price: Price | null;
  /** How many tokens it can be told, where its server says so. */
  readonly memory: number | null;
  /** Its server is out of reach, or refuses its key. */
  readonly isOut: boolean;
}

export interface Price {
  readonly input: number;
  readonly output: number;
}

export type Said =
  | { readonly role: "system" | "user"; readonly content: string | readonly ContentPart[] }
  | { readonly role: "assistant"; readonly content: string }
  /** What it did before it said the next thing. */
  | { readonly role: "tools"; readonly uses: readonly ToolUse[] };

export interface ToolUse {
  readonly name: string;
  readonly input: Readonly<Record<string, unknown>>;
  readonly answer: string;
}

export type ContentPart =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "image_url"; readonly image_url: { readonly url: string } };

/** What a tool has to show beside its words. */
export interface ToolAnswer {
  readonly text: string;
  readonly pictures?: readonly Picture[];
}

export interface Picture {
  readonly mimeType: string;
  readonly bytes: Uint8Array;
}

export interface Tool {
  readonly name: string;
  readonly description: string;
  /** A JSON schema of the input, which is an object. */
  readonly parameters: Readonly<Record<string, unknown>>;
  /** What the model is told of it; what it throws is told as a failure. */
  run(input: Readonly<Record<string, unknown>>): Promise<string | ToolAnswer>;
  /** It was to run, but its input was cut off, or can't be read. */
  notRun?(): void;
}

/** Amounts are tokens. */
export interface Usage {
  readonly input: number;
  readonly output: number;
}

export interface SpokenPart {
  /** "taken_back": the text that was said last was a thought after all. */
  readonly kind: "text" | "thought" | "taken_back";
  readonly text: string;
}

export interface Talk {
  readonly modelId: string;
  readonly thinkingLevel: string | null;
  readonly messages: readonly Said[];
  readonly tools: readonly Tool[];
  readonly stopped: AbortSignal;
  /** What it is told in place of the messages if it can't use tools. */
  withoutTools?(): Promise<readonly Said[]>;
  hear(part: SpokenPart): void;
  /**
   * Told for each answer of the server. Where it doesn't say it, this is as good as can be
   * judged.
   */
  used(usage: Usage): void;
  /**
   * Called before the server is asked, with the most that its answer may come to. What it throws
   * ends the talk. What it gives is called when the server has answered, or failed.
   */
  begin?(usage: Usage): Promise<() => void>;
  /** Called when tools were used, and the model goes on. Gives what it is told before that. */
  goOn?(): readonly Said[];
  /** The server is busy, and is asked once more after a pause. */
  retrying?(): void;
}

export class ModelTrouble extends Error {
  readonly kind: ModelTroubleKind;
  /** The server's own words, where it has any. */
  readonly quoted: string | null;

  constructor(kind: ModelTroubleKind, message: string, quoted: string | null = null) {
    super(message);
    this.kind = kind;
    this.quoted = quoted;
  }
}
