// The page's end of the worker that paints a deck. Paints wait their turn here: a few run at
// once, of each slide only one, and what was overtaken meanwhile never begins. A slide that
// brings the worker down twice is not tried again; the others get another worker.

import { WasmTrapError } from "@orvane/core/errors/coded-errors";
import { followFaces } from "@orvane/core/fonts/face-registry";
import { declareStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { Slide } from "@orvane/core/models/slide";
import { CallPort } from "@orvane/core/worker/call-port";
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
  readonly worker: Worker;
  readonly port: CallPort<PaintingCalls>;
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
  #alarm: ReturnType<typeof setTimeout> | undefined;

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
    if (this.#downfalls.get(slide) === mostDownfalls) {
      throw new WasmTrapError("The slide cannot be painted");
    }
    const id = ++this.#lastId;
    this.#waiting.push({ id, slide, request, isCurrent, outcome, isGivenUp: false });
    this.#advance();
    return outcome.promise;
  }

  destroy(): void {
    this.#isUsable = false;
    this.#stop();
    for (const { outcome } of [...this.#running, ...this.#waiting]) outcome.resolve(undefined);
    this.#running.clear();
    this.#waiting = [];
  }

  #start(): RunningWorker {
    const { deck, page, startWorker = () => paintingWorker.take() } = this.#setup;
    const worker = startWorker();
    worker.onerror = ({ message }) => this.#onDownfall(message || "The painting worker has failed");
    const port = new CallPort<PaintingCalls>(worker, page);
    port.call("open", deck).then(
      () => {
        this.#hasAnswered = true;
      },
      () => {},
    );
    const stopFollowing = followFaces(document.fonts, {
      add: (face) => void port.call("addFace", face),
      remove: (id) => void port.call("removeFace", id),
    });
    this.#worker = { worker, port, stopFollowing, known: new Set() };
    return this.#worker;
  }

  #stop(): void {
    clearTimeout(this.#alarm);
    this.#worker?.stopFollowing();
    this.#worker?.worker.terminate();
    this.#worker = undefined;
  }

  #advance(): void {
    for (const job of this.#running) {
      if (job.isGivenUp || job.isCurrent()) continue;
      job.isGivenUp = true;
      void this.#worker?.port.call("giveUp", job.id);
    }
    const waiting = this.#waiting;
    this.#waiting = [];
    for (const job of waiting) {
      if (!job.isCurrent()) job.outcome.resolve(undefined);
      else if (this.#hasRoomFor(job)) this.#run(job);
      else this.#waiting.push(job);
    }
  }

  #setAlarm(): void {
    clearTimeout(this.#alarm);
    if (this.#running.size === 0) return;
    const { timeoutMs = defaultTimeoutMs } = this.#setup;
    const onSilence = () => this.#onDownfall(`Nothing was painted for ${timeoutMs} ms`);
    this.#alarm = setTimeout(onSilence, timeoutMs);
  }

  #hasRoomFor({ slide }: Job): boolean {
    // After a downfall paints run one by one, which tells who causes it.
    const isUnclear = [...this.#downfalls.values()].some((times) => times < mostDownfalls);
    const room = isUnclear ? 1 : mostAtOnce;
    return this.#running.size < room && ![...this.#running].some((other) => other.slide === slide);
  }

  #run(job: Job): void {
    const { id, slide, request, outcome } = job;
    const { port, known } = this.#worker ?? this.#start();
    this.#running.add(job);
    const order = {
      ...request,
      id,
      index: slide.index,
      slide: known.has(slide) ? undefined : slide,
    };
    known.add(slide);
    if (this.#running.size === 1) this.#setAlarm();
    const end = () => {
      this.#running.delete(job);
      this.#downfalls.delete(slide);
      this.#setAlarm();
      this.#advance();
    };
    port.call("paint", order).then(outcome.resolve, outcome.reject).finally(end);
  }

  #onDownfall(message: string): void {
    const failure = new WasmTrapError(message);
    this.#stop();
    this.#isUsable &&= this.#hasAnswered;
    const running = [...this.#running];
    this.#running.clear();
    for (const job of running) {
      const downfalls = (this.#downfalls.get(job.slide) ?? 0) + 1;
      this.#downfalls.set(job.slide, downfalls);
      if (this.#isUsable && downfalls < mostDownfalls) this.#waiting.unshift(job);
      else job.outcome.reject(failure);
    }
    if (!this.#isUsable) {
      for (const { outcome } of this.#waiting.splice(0)) outcome.reject(failure);
    }
    this.#advance();
  }
}
