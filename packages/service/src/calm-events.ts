// Lists change with every message, and are asked for whole each time. Those that change
// many times a second are told of it a few times a second; conversations at once.

const PAUSE_MS = 250;
const LISTS = /^\{"rev":\d+,"topic":"((?:inbox|topics|list):[^"]*)"/;

export class CalmEvents {
  readonly #held = new Map<string, string>();
  #timer: NodeJS.Timeout | undefined;

  readonly #tell: (text: string) => void;

  constructor(tell: (text: string) => void) {
    this.#tell = tell;
  }

  hear(text: string): void {
    const [, topic] = LISTS.exec(text) ?? [];
    if (topic === undefined || !this.#timer) this.#tell(text);
    else this.#held.set(topic, text);
    if (topic !== undefined) this.#timer ??= setTimeout(() => this.#tellHeld(), PAUSE_MS);
  }

  #tellHeld(): void {
    this.#timer = undefined;
    const texts = [...this.#held.values()];
    this.#held.clear();
    for (const text of texts) this.#tell(text);
    if (texts.length > 0) this.#timer = setTimeout(() => this.#tellHeld(), PAUSE_MS);
  }

  stop(): void {
    clearTimeout(this.#timer);
  }
}
