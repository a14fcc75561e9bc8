// A worker takes a while to start. A page that knows that a document is coming has one
// started before the document is there, and one that has closed a document keeps its worker for
// the next.

/** Whoever opens many documents opens the next one sooner. */
const KEPT_MS = 10_000;

export class WorkerAhead {
  readonly #start: () => Worker;
  #ready: Worker | undefined;
  #ending: ReturnType<typeof setTimeout> | undefined;

  constructor(start: () => Worker) {
    this.#start = start;
  }

  prepare(): void {
    if (this.#ready) return;
    this.#keep(this.#start());
  }

  take(): Worker {
    const worker = this.#ready ?? this.#start();
    this.#ready = undefined;
    clearTimeout(this.#ending);
    return worker;
  }

  /** It has run its code before, and so reads, lays out and paints in much less time. */
  giveBack(worker: Worker): void {
    this.end();
    this.#keep(worker);
    this.#ending = setTimeout(() => this.end(), KEPT_MS);
  }

  /** Nobody will take the one that waits. */
  end(): void {
    this.#ready?.terminate();
    this.#ready = undefined;
    clearTimeout(this.#ending);
  }

  #keep(worker: Worker): void {
    this.#ready = worker;
    // Nobody listens yet: the next one may start, or tells its owner.
    worker.onerror = () => {
      if (this.#ready === worker) this.#ready = undefined;
    };
  }
}
