// Paints of a document's units wait their turn on the page: a few run at once in the worker, of
// each unit only one, and what was overtaken meanwhile never begins. A unit that brings the
// worker down twice is not tried again; the others get another worker.

import { WasmTrapError } from "../errors/coded-errors.ts";

/** One is painted while the pictures of the next ones are fetched. */
const MOST_AT_ONCE = 3;
/** A unit that brings its worker down this often is given up. */
const MOST_DOWNFALLS = 2;

interface Painter {
  /** The worker has gone down, and won't come back. */
  readonly isStopped: boolean;
}

export interface PaintHooks<Unit, Request, Painted, Worker extends Painter> {
  /** The message for a unit that brings workers down. */
  readonly refusal: string;
  /** One that runs; nothing where none can be had. */
  worker(): Worker | undefined;
  paint(worker: Worker, order: PaintTurn<Unit, Request>): Promise<Painted>;
  giveUp(id: number): void;
}

export interface PaintTurn<Unit, Request> {
  readonly id: number;
  readonly unit: Unit;
  readonly request: Request;
}

interface Job<Unit, Request, Painted> extends PaintTurn<Unit, Request> {
  readonly isCurrent: () => boolean;
  readonly outcome: PromiseWithResolvers<Painted | undefined>;
  isGivenUp: boolean;
}

export class PaintQueue<Unit, Request, Painted, Worker extends Painter> {
  readonly #hooks: PaintHooks<Unit, Request, Painted, Worker>;
  readonly #running = new Set<Job<Unit, Request, Painted>>();
  /** How often the worker went down while a unit was being painted. */
  readonly #downfalls = new Map<Unit, number>();
  #waiting: Job<Unit, Request, Painted>[] = [];
  #isClosed = false;
  #lastId = 0;

  constructor(hooks: PaintHooks<Unit, Request, Painted, Worker>) {
    this.#hooks = hooks;
  }

  /** Nothing when the paint was overtaken. Fails when the unit cannot be painted. */
  async paint(
    unit: Unit,
    request: Request,
    isCurrent: () => boolean,
  ): Promise<Painted | undefined> {
    if (this.#isClosed) return undefined;
    const outcome = Promise.withResolvers<Painted | undefined>();
    const id = ++this.#lastId;
    this.#waiting.push({ id, unit, request, isCurrent, outcome, isGivenUp: false });
    this.#advance();
    return outcome.promise;
  }

  /** All that is due ends without a picture. */
  close(): void {
    this.#isClosed = true;
    for (const { outcome } of [...this.#running, ...this.#waiting]) outcome.resolve(undefined);
    this.#waiting = [];
  }

  #advance(): void {
    if (this.#isClosed) return;
    for (const job of this.#running) {
      if (job.isGivenUp || job.isCurrent()) continue;
      job.isGivenUp = true;
      this.#hooks.giveUp(job.id);
    }
    const waiting = this.#waiting;
    this.#waiting = [];
    // After a downfall paints run one by one, which tells who causes it.
    const isUnclear = [...this.#running, ...waiting].some(
      ({ unit, isCurrent }) => this.#downfalls.has(unit) && isCurrent(),
    );
    const room = isUnclear ? 1 : MOST_AT_ONCE;
    for (const job of waiting) {
      const { unit, isCurrent, outcome } = job;
      if (!isCurrent()) outcome.resolve(undefined);
      else if (this.#downfalls.get(unit) === MOST_DOWNFALLS)
        outcome.reject(new WasmTrapError(this.#hooks.refusal));
      else if (this.#running.size < room && !this.#isPainting(unit)) void this.#run(job);
      else this.#waiting.push(job);
    }
  }

  #isPainting(unit: Unit): boolean {
    return [...this.#running].some((job) => job.unit === unit);
  }

  async #run(job: Job<Unit, Request, Painted>): Promise<void> {
    const { unit, isCurrent, outcome } = job;
    const worker = this.#hooks.worker();
    if (!worker) {
      outcome.reject(new WasmTrapError("There is no worker"));
      return;
    }
    this.#running.add(job);
    try {
      outcome.resolve(await this.#hooks.paint(worker, job));
      this.#downfalls.delete(unit);
    } catch (error) {
      const canRetry = worker.isStopped && this.#canRetry(unit);
      // Whoever hears of a failure shows it, and may have the canvas no more.
      if (canRetry || !isCurrent()) this.#waiting.unshift(job);
      else outcome.reject(error);
    }
    this.#running.delete(job);
    this.#advance();
  }

  /** Called after the worker went down. */
  #canRetry(unit: Unit): boolean {
    const downfalls = (this.#downfalls.get(unit) ?? 0) + 1;
    this.#downfalls.set(unit, downfalls);
    return downfalls < MOST_DOWNFALLS;
  }
}
