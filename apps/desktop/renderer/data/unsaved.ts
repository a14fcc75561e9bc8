// What people have typed and nothing has saved yet, by the place where they typed it. It
// outlives its view. Each place says where its text is kept; until that has succeeded it is
// tried again, longer and longer apart, and once more when the page closes. Whoever types without
// a pause has all but the last moment of it saved.

import { useCoreTransport, useWriterTransport } from "./core-provider.tsx";
import { onePerTransport } from "./transport.ts";

const SAVE_AFTER_MS = 200;
const FIRST_RETRY_MS = 1000;
const LONGEST_RETRY_MS = 30_000;

interface Entry {
  readonly value: unknown;
  /** False when it has to be tried again. */
  readonly save: () => Promise<boolean>;
  timer: ReturnType<typeof setTimeout> | undefined;
  /** Nothing of it has been tried yet, and the timer will. */
  isNew: boolean;
  retryMs: number;
  saving: Promise<void> | undefined;
}

export class Unsaved {
  readonly #entries = new Map<string, Entry>();
  readonly #givers = new Set<() => void>();

  constructor() {
    addEventListener("pagehide", () => void this.leave());
  }

  /**
   * Some hold words that are to be kept here when the page or the account is left. They
   * give them when they are asked.
   */
  beforeLeaving(give: () => void): () => void {
    this.#givers.add(give);
    return () => void this.#givers.delete(give);
  }

  /** Under another account, what isn't saved would be lost, or that one's. */
  async leave(): Promise<void> {
    for (const give of this.#givers) give();
    await this.save();
  }

  /** Whatever can be saved is saved, and all goes on. */
  async save(): Promise<void> {
    await Promise.all([...this.#entries.keys()].map((place) => this.flush(place)));
  }

  places(): readonly string[] {
    return [...this.#entries.keys()];
  }

  has(place: string): boolean {
    return this.#entries.has(place);
  }

  read(place: string): unknown {
    return this.#entries.get(place)?.value;
  }

  keep<Value>(place: string, value: Value, save: (value: Value) => Promise<boolean>): void {
    const before = this.#entries.get(place);
    if (!before?.isNew) clearTimeout(before?.timer);
    this.#entries.set(place, {
      value,
      save: () => save(value),
      timer: before?.isNew ? before.timer : setTimeout(() => void this.flush(place), SAVE_AFTER_MS),
      isNew: true,
      retryMs: FIRST_RETRY_MS,
      saving: undefined,
    });
  }

  /** Resolves when the text was saved, or could not be. */
  flush(place: string): Promise<void> {
    const entry = this.#entries.get(place);
    if (!entry) return Promise.resolve();
    clearTimeout(entry.timer);
    entry.isNew = false;
    entry.saving ??= this.#save(place, entry).finally(() => {
      entry.saving = undefined;
    });
    return entry.saving;
  }

  async #save(place: string, entry: Entry): Promise<void> {
    const isSaved = await entry.save();
    // What was typed meanwhile has a timer of its own.
    if (this.#entries.get(place) !== entry) return;
    if (isSaved) {
      this.#entries.delete(place);
      return;
    }
    entry.timer = setTimeout(() => void this.flush(place), entry.retryMs);
    entry.retryMs = Math.min(entry.retryMs * 2, LONGEST_RETRY_MS);
  }
}

export const unsavedOf = onePerTransport(() => new Unsaved());

export function useUnsaved() {
  const forms = unsavedOf(useCoreTransport());
  const messages = unsavedOf(useWriterTransport());
  return {
    save: () => Promise.all([forms.save(), messages.save()]),
    /** This has to be awaited before another account takes the place of this one. */
    leave: () => Promise.all([forms.leave(), messages.leave()]),
  };
}
