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

/** In the window where it was opened. */
export class WordsForWindow {
  readonly #channel = new BroadcastChannel(CHANNEL);
  readonly #convStreamId: ConvStreamId;
  #isAwaited = false;

  constructor(convStreamId: ConvStreamId) {
    this.#convStreamId = convStreamId;
    this.#channel.onmessage = ({ data: { kind, convStreamId: from } }: MessageEvent<News>) => {
      if (from !== convStreamId) return;
      if (kind === "begun") this.#tell({ kind: "opening" });
      if (kind === "waits") this.#isAwaited = true;
    };
    // It may have been open before.
    this.#tell({ kind: "opening" });
  }

  /** Answers whether that window has them. */
  give(words: string): boolean {
    if (this.#isAwaited) this.#tell({ kind: "words", words });
    return this.#isAwaited;
  }

  end(): void {
    this.#tell({ kind: "over" });
    this.#channel.close();
  }

  #tell(news: { kind: "opening" | "over" } | { kind: "words"; words: string }): void {
    this.#channel.postMessage({ ...news, convStreamId: this.#convStreamId } satisfies News);
  }
}

interface WordsFromWindowOptions {
  readonly shown: () => ConvStreamId | null;
  /** Words are on their way, to stand before all that is typed here by now. */
  readonly onOpening: () => void;
  readonly onWords: (words: string) => void;
}

/** In the window that opens. */
export class WordsFromWindow {
  readonly #channel = new BroadcastChannel(CHANNEL);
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
  }

  /** Until then, nothing that is typed here goes into the message box. */
  get isAwaited(): boolean {
    return performance.now() < this.#latest;
  }

  end(): void {
    this.#channel.close();
  }
}
