// Lists change with every message, and often have to be asked for whole. Those that change
// many times a second are told of it a few times a second; conversations at once.

const PAUSE_MS = 250;
const LIST = /^\{"rev":\d+,"topic":"((?:inbox|topics|list):[^"]*)","kind":"\w+","payload":\{(.*)/;
/** What an event says is new, as far as a later one about the same makes it old. */
const MATTER =
  /^"convStreamId":"[^"]*"(?:,"mentioned":true)?|^"draft":\{"convStreamId":"[^"]*"|^"person":\{"user_id":"[^"]*"/;

export class CalmEvents {
  /** Events by topic and matter, the oldest first. */
  readonly #held = new Map<string, Map<string, string>>();
  #timer: NodeJS.Timeout | undefined;

  readonly #tell: (text: string) => void;

  constructor(tell: (text: string) => void) {
    this.#tell = tell;
  }

  hear(text: string): void {
    const [, topic, payload = ""] = LIST.exec(text) ?? [];
    if (topic === undefined || !this.#timer) this.#tell(text);
    else this.#hold(topic, MATTER.exec(payload)?.[0] ?? "", text);
    if (topic !== undefined) this.#timer ??= setTimeout(() => this.#tellHeld(), PAUSE_MS);
  }

  #hold(topic: string, matter: string, text: string): void {
    const held = this.#held.get(topic) ?? new Map<string, string>();
    this.#held.set(topic, held);
    // Whoever is to ask for all of the list needs no earlier news of it.
    if (matter === "") held.clear();
    held.delete(matter);
    held.set(matter, text);
  }

  #tellHeld(): void {
    this.#timer = undefined;
    const texts = [...this.#held.values()].flatMap((held) => [...held.values()]);
    this.#held.clear();
    for (const text of texts) this.#tell(text);
    if (texts.length > 0) this.#timer = setTimeout(() => this.#tellHeld(), PAUSE_MS);
  }

  stop(): void {
    clearTimeout(this.#timer);
  }
}
