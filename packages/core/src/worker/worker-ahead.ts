// A worker takes a while to start. A page that knows that a document is coming has one
// started before the document is there.

export class WorkerAhead {
  readonly #start: () => Worker;
  #ready: Worker | undefined;

  constructor(start: () => Worker) {
    this.#start = start;
  }

  prepare(): void {
    if (this.#ready) return;
    const worker = this.#start();
    this.#ready = worker;
    // Nobody listens yet: the next one may start, or tells its owner.
    worker.onerror = () => {
      if (this.#ready === worker) this.#ready = undefined;
    };
  }

  take(): Worker {
    const worker = this.#ready ?? this.#start();
    this.#ready = undefined;
    return worker;
  }

  /** Nobody will take the one that waits. */
  end(): void {
    this.#ready?.terminate();
    this.#ready = undefined;
  }
}
