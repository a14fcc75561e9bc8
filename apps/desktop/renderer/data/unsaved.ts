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

  constructor() {
    addEventListener("pagehide", () => void this.save());
  }

  /** Before the page or the account is left: under another one, the rest would be lost, or that one's. */
  async save(): Promise<void> {
    await Promise.all([...this.#entries.keys()].map((place) => this.flush(place)));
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

/** Gives what has to be awaited before another account takes the place of this one. */
export function useSaveAll(): () => Promise<unknown> {
  const forms = unsavedOf(useCoreTransport());
  const messages = unsavedOf(useWriterTransport());
  return () => Promise.all([forms.save(), messages.save()]);
}
