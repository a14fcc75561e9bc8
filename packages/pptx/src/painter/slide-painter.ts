// The page's end of the worker that paints a deck. Paints wait their turn here: a few run at
// once, of each slide only one, and what was overtaken meanwhile never begins. A slide that
// brings the worker down twice is not tried again; the others get another worker.

import { WasmTrapError } from "@orvane/core/errors/coded-errors";
import { followFaces } from "@orvane/core/fonts/face-registry";
import { declareStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { Slide } from "@orvane/core/models/slide";
import { DocumentWorker } from "@orvane/core/worker/document-worker";
import { WorkerAhead } from "@orvane/core/worker/worker-ahead";
import type {
  PageCalls,
  PaintedDeck,
  PaintedSlide,
  PaintingCalls,
  PaintOrder,
} from "./painting-calls.ts";

export type PaintRequest = Omit<PaintOrder, "id" | "index" | "slide">;

export interface SlidePainterSetup {
  readonly deck: PaintedDeck;
  readonly page: PageCalls;
  readonly startWorker?: (() => Worker) | undefined;
  /** The longest silence while a paint is due. */
  readonly timeoutMs?: number | undefined;
}

/** One is painted while the pictures of the next ones are fetched. */
const mostAtOnce = 3;
/** Ample for the richest slide on a busy machine. */
const defaultTimeoutMs = 30_000;
/** Of the worker, while one slide is painted. */
const mostDownfalls = 2;

export const paintingWorker = new WorkerAhead(
  () => new Worker(new URL("./painting.worker.ts", import.meta.url), { type: "module" }),
);

interface Job {
  readonly id: number;
  readonly slide: Slide;
  readonly request: PaintRequest;
  readonly isCurrent: () => boolean;
  readonly outcome: PromiseWithResolvers<PaintedSlide | undefined>;
  isGivenUp: boolean;
}

interface RunningWorker {
  readonly worker: DocumentWorker<PaintingCalls>;
  readonly stopFollowing: () => void;
  /** The slides that it has. */
  readonly known: Set<Slide>;
}

export class SlidePainter {
  readonly #setup: SlidePainterSetup;
  readonly #running = new Set<Job>();
  /** How often the worker went down while a slide was being painted. */
  readonly #downfalls = new Map<Slide, number>();
  #waiting: Job[] = [];
  #worker: RunningWorker | undefined;
  #hasAnswered = false;
  #isUsable = true;
  #lastId = 0;

  constructor(setup: SlidePainterSetup) {
    this.#setup = setup;
    // The text over the slides is laid out by the page.
    void declareStandInFonts();
  }

  get deck(): PaintedDeck {
    return this.#setup.deck;
  }

  /** False where no worker starts. */
  get isUsable(): boolean {
    return this.#isUsable;
  }

  /** Nothing when the paint was overtaken. Fails when the slide cannot be painted. */
  async paint(
    slide: Slide,
    request: PaintRequest,
    isCurrent: () => boolean,
  ): Promise<PaintedSlide | undefined> {
    const outcome = Promise.withResolvers<PaintedSlide | undefined>();
    const id = ++this.#lastId;
    this.#waiting.push({ id, slide, request, isCurrent, outcome, isGivenUp: false });
    this.#advance();
    return outcome.promise;
  }

  destroy(): void {
    this.#isUsable = false;
    for (const { outcome } of [...this.#running, ...this.#waiting]) outcome.resolve(undefined);
    this.#waiting = [];
    this.#worker?.stopFollowing();
    this.#worker?.worker.stop(new Error("The presentation is closed"));
  }

  #start(): RunningWorker {
    this.#worker?.stopFollowing();
    const { deck, page, startWorker = () => paintingWorker.take(), timeoutMs } = this.#setup;
    const worker = new DocumentWorker<PaintingCalls>(startWorker(), {
      timeoutMs: timeoutMs ?? defaultTimeoutMs,
      pageCalls: page,
    });
    worker.call("open", deck).then(
      () => {
        this.#hasAnswered = true;
      },
      () => {},
    );
    const stopFollowing = followFaces(document.fonts, {
      add: (face) => tell(worker, "addFace", face),
      remove: (id) => tell(worker, "removeFace", id),
    });
    this.#worker = { worker, stopFollowing, known: new Set() };
    return this.#worker;
  }

  #advance(): void {
    for (const job of this.#running) {
      if (job.isGivenUp || job.isCurrent()) continue;
      job.isGivenUp = true;
      if (this.#worker) tell(this.#worker.worker, "giveUp", job.id);
    }
    const waiting = this.#waiting;
    this.#waiting = [];
    // After a downfall paints run one by one, which tells who causes it.
    const isUnclear = [...this.#running, ...waiting].some(
      ({ slide, isCurrent }) => this.#downfalls.has(slide) && isCurrent(),
    );
    const room = isUnclear ? 1 : mostAtOnce;
    for (const job of waiting) {
      const { slide, isCurrent, outcome } = job;
      if (!isCurrent()) outcome.resolve(undefined);
      else if (!this.#isUsable) outcome.reject(new WasmTrapError("There is no worker"));
      else if (this.#downfalls.get(slide) === mostDownfalls)
        outcome.reject(new WasmTrapError("The slide cannot be painted"));
      else if (this.#running.size < room && !this.#isPainting(slide)) void this.#run(job);
      else this.#waiting.push(job);
    }
  }

  #isPainting(slide: Slide): boolean {
    return [...this.#running].some((job) => job.slide === slide);
  }

  async #run(job: Job): Promise<void> {
    const { id, slide, request, isCurrent, outcome } = job;
    const isRunning = this.#worker?.worker.isStopped === false;
    const { worker, known } = (isRunning && this.#worker) || this.#start();
    this.#running.add(job);
    const record = known.has(slide) ? undefined : JSON.stringify(slide);
    const order = { ...request, id, index: slide.index, slide: record };
    known.add(slide);
    try {
      outcome.resolve(await worker.call("paint", order));
      this.#downfalls.delete(slide);
    } catch (error) {
      const canRetry = worker.isStopped && this.#canRetry(slide);
      // Whoever hears of a failure shows it, and may have the canvas no more.
      if (canRetry || !isCurrent()) this.#waiting.unshift(job);
      else outcome.reject(error);
    }
    this.#running.delete(job);
    this.#advance();
  }

  /** After the worker went down. */
  #canRetry(slide: Slide): boolean {
    this.#isUsable &&= this.#hasAnswered;
    const downfalls = (this.#downfalls.get(slide) ?? 0) + 1;
    this.#downfalls.set(slide, downfalls);
    return this.#isUsable && downfalls < mostDownfalls;
  }
}

/** What a worker is told that has stopped concerns nobody. */
function tell<Name extends keyof PaintingCalls>(
  worker: DocumentWorker<PaintingCalls>,
  name: Name,
  input: Parameters<PaintingCalls[Name]>[0],
): void {
  worker.call(name, input).catch(() => {});
}
