// Tells a viewer's caller about the failed parts of whatever document the viewer
// shows at the moment: once for each key and log, in order, and never about a
// document that has been replaced. The callback may cause further failures or
// loads; what it causes waits in the queue.

import { getOrMake } from "../get-or-make.ts";
import type { PartFailure, PartFailures } from "./part-failure-log.ts";

interface Delivery<Failure extends PartFailure> {
  readonly generation: number;
  readonly log: PartFailures<Failure>;
  readonly key: unknown;
  readonly failure: Failure;
}

export class PartFailureDispatcher<Failure extends PartFailure> {
  readonly #viewerName: string;
  readonly #callback: ((failure: Failure) => unknown) | undefined;
  readonly #keyOf: (failure: Failure) => unknown;
  readonly #delivered = new WeakMap<PartFailures<Failure>, Set<unknown>>();
  readonly #queue: Delivery<Failure>[] = [];
  /** Raised whenever another log, or none, takes over. */
  #failureGeneration = 0;
  #unsubscribe: (() => void) | undefined;
  #draining = false;
  #closed = false;

  constructor(
    viewerName: string,
    callback: ((failure: Failure) => unknown) | undefined,
    keyOf: (failure: Failure) => unknown,
  ) {
    this.#viewerName = viewerName;
    this.#callback = callback;
    this.#keyOf = keyOf;
  }

  attach(log: PartFailures<Failure> | undefined): void {
    if (this.#closed) return;
    const generation = ++this.#failureGeneration;
    this.#unsubscribe?.();
    this.#unsubscribe = undefined;
    if (!log || !this.#callback) return;
    this.#unsubscribe = log.subscribe((failure) => this.#offer(generation, log, failure));
    for (const failure of log.list) this.#offer(generation, log, failure);
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#failureGeneration++;
    this.#unsubscribe?.();
    this.#unsubscribe = undefined;
    this.#queue.length = 0;
  }

  #offer(generation: number, log: PartFailures<Failure>, failure: Failure): void {
    if (this.#closed || generation !== this.#failureGeneration) return;
    this.#queue.push({ generation, log, key: this.#keyOf(failure), failure });
    if (!this.#draining) this.#drain();
  }

  #drain(): void {
    this.#draining = true;
    try {
      for (let next = this.#queue.shift(); next; next = this.#queue.shift()) {
        if (next.generation === this.#failureGeneration && this.#isFirst(next)) {
          this.#deliver(next.failure);
        }
      }
    } finally {
      this.#draining = false;
    }
  }

  #isFirst({ log, key }: Delivery<Failure>): boolean {
    const delivered = getOrMake(this.#delivered, log, () => new Set());
    if (delivered.has(key)) return false;
    delivered.add(key);
    return true;
  }

  #deliver(failure: Failure): void {
    const report = (error: unknown) =>
      console.error(`[ooxml] ${this.#viewerName} onPartFailure callback failed:`, error);
    try {
      Promise.resolve(this.#callback?.(failure)).catch(report);
    } catch (error) {
      report(error);
    }
  }
}
