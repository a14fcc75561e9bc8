// The page's end of the worker that paints a deck.

import { followFaces } from "@orvane/core/fonts/face-registry";
import { declareStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import type { Slide } from "@orvane/core/models/slide";
import { DocumentWorker } from "@orvane/core/worker/document-worker";
import { PaintQueue } from "@orvane/core/worker/paint-queue";
import { paintingWorker } from "../deck/workers-ahead.ts";
import type {
  PageCalls,
  PaintedDeck,
  PaintedSlide,
  PaintingCalls,
  PaintOrder,
} from "./painting-calls.ts";

/**
 * The rest of an order is filled in by the painter: the identifier by its queue, the index and the
 * JSON from the slide.
 */
export type PaintRequest = Omit<PaintOrder, "id" | "index" | "slide">;

export interface SlidePainterSetup {
  readonly deck: PaintedDeck;
  readonly page: PageCalls;
  readonly startWorker?: (() => Worker) | undefined;
  /** The longest silence while a paint is due. */
  readonly timeoutMs?: number | undefined;
}

/** Ample for the richest slide on a busy machine. */
const DEFAULT_TIMEOUT_MS = 30_000;

/**
 * The set belongs to the worker and not to the painter, so a replacement begins with an empty one
 * and is sent each slide again.
 */
class PaintingWorker extends DocumentWorker<PaintingCalls> {
  /** The slides that it has. */
  readonly known = new Set<Slide>();
}

/**
 * Keeps at most one worker running, started when the queue first asks for one and replaced when it
 * has stopped. The queue decides what is painted when; this class supplies the worker, its faces
 * and the slides that it lacks.
 */
export class SlidePainter {
  readonly #setup: SlidePainterSetup;
  readonly #queue: PaintQueue<Slide, PaintRequest, PaintedSlide | undefined, PaintingWorker>;
  #worker: PaintingWorker | undefined;
  #stopFollowing = () => {};
  /**
   * Stays true from the first answered `open`, also when later workers come down.
   */
  #hasAnswered = false;
  #isClosed = false;

  constructor(setup: SlidePainterSetup) {
    this.#setup = setup;
    this.#queue = new PaintQueue({
      refusal: "The slide cannot be painted",
      worker: () => this.#runningWorker(),
      paint: (worker, { id, unit: slide, request }) => {
        // Serialised before the slide is marked as known: if this throws, the slide does not pass
        // for one that the worker has.
        const record = worker.known.has(slide) ? undefined : JSON.stringify(slide);
        worker.known.add(slide);
        return worker.call("paint", { ...request, id, index: slide.index, slide: record });
      },
      giveUp: (id) => this.#worker?.tell("giveUp", id),
    });
    // The text over the slides is laid out by the page.
    declareStandInFonts();
  }

  get deck(): PaintedDeck {
    return this.#setup.deck;
  }

  /** False where no worker starts. */
  get isUsable(): boolean {
    // A worker that stopped before any had answered means that none can run here. After one
    // answer, a stop counts as a mishap, and another may be started.
    return !this.#isClosed && (this.#hasAnswered || this.#worker?.isStopped !== true);
  }

  /** Nothing when the paint was overtaken. Fails when the slide cannot be painted. */
  paint(
    slide: Slide,
    request: PaintRequest,
    isCurrent: () => boolean,
  ): Promise<PaintedSlide | undefined> {
    return this.#queue.paint(slide, request, isCurrent);
  }

  destroy(): void {
    // Set first, so that nothing set off by closing the queue can start another worker.
    this.#isClosed = true;
    this.#queue.close();
    this.#stopFollowing();
    this.#worker?.stop(new Error("The presentation is closed"));
  }

  /**
   * Gives the queue the running worker, or a new one where the last has stopped, or nothing once
   * the painter is closed or no worker has ever answered.
   */
  #runningWorker(): PaintingWorker | undefined {
    if (this.#worker?.isStopped === false) return this.#worker;
    if (!this.isUsable) return undefined;
    // The faces were still being told to the stopped worker.
    this.#stopFollowing();
    const { deck, page, startWorker = () => paintingWorker.take(), timeoutMs } = this.#setup;
    const worker = new PaintingWorker(startWorker(), {
      timeoutMs: timeoutMs ?? DEFAULT_TIMEOUT_MS,
      pageCalls: page,
    });
    // Posted ahead of faces and paints, which count on the deck being open. The empty handler only
    // keeps a failure from surfacing as an unhandled rejection.
    worker.call("open", deck).then(
      () => {
        this.#hasAnswered = true;
      },
      () => {},
    );
    // The callbacks hold this very `worker` and not the field, so they cannot reach a successor.
    this.#stopFollowing = followFaces(document.fonts, {
      add: (face) => worker.tell("addFace", face),
      remove: (id) => worker.tell("removeFace", id),
    });
    this.#worker = worker;
    return worker;
  }
}
