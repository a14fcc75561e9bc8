// The parts of one loaded document that failed while the rest could be shown. The
// first failure of a part wins; messages are bounded one by one and in total, so
// that a document full of failures cannot fill the memory.

import { clampPartFailureMessage, utf8ByteLength } from "../text/text-measures.ts";

export interface PartFailure {
  readonly message: string;
}

/** What is known of the failed parts of a document. */
export interface PartFailures<Failure extends PartFailure> {
  readonly list: readonly Failure[];
  subscribe(listener: (failure: Failure) => void): () => void;
}

/** Message bytes that one log keeps; later failures are kept without their message. */
const RETAINED_MESSAGE_BYTES = 1024 * 1024;

export class PartFailureLog<Failure extends PartFailure, Key = unknown>
  implements PartFailures<Failure>
{
  readonly #keyOf: (failure: Failure) => Key;
  readonly #compare: (a: Failure, b: Failure) => number;
  readonly #records = new Map<Key, Failure>();
  readonly #listeners = new Set<(failure: Failure) => void>();
  #messageBytes = 0;
  #sorted: readonly Failure[] | undefined;
  #closed = false;

  constructor(keyOf: (failure: Failure) => Key, compare: (a: Failure, b: Failure) => number) {
    this.#keyOf = keyOf;
    this.#compare = compare;
  }

  get size(): number {
    return this.#records.size;
  }

  /** Sorted; the same list until a failure is added. */
  get list(): readonly Failure[] {
    this.#sorted ??= Object.freeze([...this.#records.values()].sort(this.#compare));
    return this.#sorted;
  }

  has(key: Key): boolean {
    return this.#records.has(key);
  }

  get(key: Key): Failure | undefined {
    return this.#records.get(key);
  }

  /** The stored record; nothing when the part has failed before or the log is closed. */
  add(failure: Failure): Failure | undefined {
    if (this.#closed) return undefined;
    const key = this.#keyOf(failure);
    if (this.#records.has(key)) return undefined;
    const message = clampPartFailureMessage(String(failure.message));
    const bytes = utf8ByteLength(message);
    const fits = this.#messageBytes + bytes <= RETAINED_MESSAGE_BYTES;
    if (fits) this.#messageBytes += bytes;
    const stored = Object.freeze({ ...failure, message: fits ? message : "" });
    this.#records.set(key, stored);
    this.#sorted = undefined;
    for (const listener of [...this.#listeners]) {
      try {
        listener(stored);
      } catch (error) {
        console.error("[ooxml] part failure listener failed:", error);
      }
    }
    return stored;
  }

  subscribe(listener: (failure: Failure) => void): () => void {
    if (this.#closed) return () => {};
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  close(): void {
    this.#closed = true;
    this.#listeners.clear();
    this.#records.clear();
    this.#sorted = undefined;
    this.#messageBytes = 0;
  }
}
