// A conversation that opens in its own window gets what was typed for it until that one has the
// focus. The windows pass the words on without a draft between them: that would come after the
// letters that are typed there already, or in their place.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";

type News = { readonly convStreamId: ConvStreamId } & (
  | { readonly kind: "begun" | "opening" | "waits" | "over" }
  | { readonly kind: "words"; readonly words: string }
);

const CHANNEL = "typed for a window";
/** The window behind may have ended. */
const LONGEST_MS = 10_000;
/** A window has the focus with its first frame, and hears of words later. */
const BEGINS_WITHIN_MS = 10_000;

/** In the window where it was opened. */
export class WordsForWindow {
  readonly #channel = new BroadcastChannel(CHANNEL);
  readonly #convStreamId: ConvStreamId;
  readonly #keep: (words: string) => void;
  #words = "";
  #isAwaited = false;
  #isOver = false;
  #latest: ReturnType<typeof setTimeout> | undefined;

  /** `keep` gets the words for a window that doesn't come. */
  constructor(convStreamId: ConvStreamId, keep: (words: string) => void) {
    this.#convStreamId = convStreamId;
    this.#keep = keep;
    this.#channel.onmessage = ({ data: { kind, convStreamId: from } }: MessageEvent<News>) => {
      if (from !== convStreamId) return;
      if (kind === "begun") this.#tell({ kind: "opening" });
      if (kind !== "waits") return;
      this.#isAwaited = true;
      this.#pass();
    };
    // It may have been open before.
    this.#tell({ kind: "opening" });
  }

  give(words: string): void {
    this.#words += words;
    this.#pass();
  }

  /** Nothing more is typed for it. */
  end(): void {
    this.#isOver = true;
    this.#latest = setTimeout(() => this.giveUp(), BEGINS_WITHIN_MS);
    this.#pass();
  }

  giveUp(): void {
    const words = this.#words;
    this.#words = "";
    this.#close();
    if (words) this.#keep(words);
  }

  #pass(): void {
    if (!this.#isAwaited) return;
    if (this.#words) this.#tell({ kind: "words", words: this.#words });
    this.#words = "";
    if (this.#isOver) this.#close();
  }

  #close(): void {
    clearTimeout(this.#latest);
    this.#tell({ kind: "over" });
    this.#channel.close();
    this.#tell = () => undefined;
  }

  #tell = (news: { kind: "opening" | "over" } | { kind: "words"; words: string }): void =>
    this.#channel.postMessage({ ...news, convStreamId: this.#convStreamId } satisfies News);
}

interface WordsFromWindowOptions {
  readonly shown: () => ConvStreamId | null;
  /** Words are on their way, to stand before all that is typed here by now. */
  readonly onOpening: () => void;
  readonly onWords: (words: string) => void;
}

const ANSWER_MS = 50;

/** In the window that opens. */
export class WordsFromWindow {
  readonly #channel = new BroadcastChannel(CHANNEL);
  /** A page that has just begun hears of keys before it hears from another one. */
  #isAsking = true;
  #latest = 0;

  constructor({ shown, onOpening, onWords }: WordsFromWindowOptions) {
    const tell = (kind: "begun" | "waits") => {
      const convStreamId = shown();
      if (convStreamId) this.#channel.postMessage({ kind, convStreamId } satisfies News);
    };
    this.#channel.onmessage = ({ data }: MessageEvent<News>) => {
      if (data.convStreamId !== shown()) return;
      if (data.kind === "opening") {
        this.#latest = performance.now() + LONGEST_MS;
        onOpening();
        tell("waits");
      }
      if (data.kind === "words") onWords(data.words);
      if (data.kind === "over") this.#latest = 0;
    };
    tell("begun");
    const rest = () => scheduler.postTask(() => undefined, { priority: "background" });
    setTimeout(async () => {
      await rest();
      this.#isAsking = false;
    }, ANSWER_MS);
  }

  /** Until then, nothing that is typed here goes into the message box. */
  get isAwaited(): boolean {
    return this.#isAsking || performance.now() < this.#latest;
  }

  end(): void {
    this.#channel.close();
  }
}
