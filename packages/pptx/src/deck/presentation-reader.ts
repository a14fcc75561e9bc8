// A presentation's file, open in a worker. When the worker crashes or hangs, another one
// reads on, be it slides or their pictures; so the page keeps the file until it is closed.

import type { DeckBootstrap, Slide } from "@orvane/core/models/slide";
import { DocumentWorker, type DocumentWorkerOptions } from "@orvane/core/worker/document-worker";
import { largestByteCredit } from "@orvane/core/worker/pull-protocol";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { readRecord } from "@orvane/core/worker/serve-document";
import type { PresentationCalls } from "./serve-presentation.ts";

export interface ReaderOptions extends DocumentWorkerOptions {
  readonly resourcePolicy: ResourcePolicy;
  startWorker(): Worker;
}

/**
 * A worker and the parse it was given. They are replaced together, since an answer from one worker
 * says nothing about whether another has its file.
 */
interface OpenFile {
  readonly worker: DocumentWorker<PresentationCalls>;
  readonly bootstrap: Promise<DeckBootstrap>;
}

export class PresentationReader {
  readonly #options: ReaderOptions;
  /**
   * Kept for starting another worker; undefined once closed, which rules out a restart.
   */
  #file: ArrayBuffer | Blob | undefined;
  #open: OpenFile;

  constructor(file: ArrayBuffer, options: ReaderOptions) {
    this.#options = options;
    this.#file = file;
    this.#open = openFile(file, options);
  }

  get bootstrap(): Promise<DeckBootstrap> {
    return this.#open.bootstrap;
  }

  /**
   * Opens a session at the given index and yields slides as they are pulled, each decoded from its
   * record. When the worker fails midway the error reaches the consumer, who can call again with
   * the index of the next slide wanted. The file becomes a Blob after a complete run, not when the
   * consumer stops early.
   */
  async *slidesFrom(firstSlide: number): AsyncGenerator<Slide> {
    const worker = await this.#ready();
    const session = await worker.call("openSlides", firstSlide);
    const credit = largestByteCredit(this.#options.resourcePolicy.internalLimitScale);
    for await (const slide of worker.pull(session, credit)) yield readRecord<Slide>(slide);
    // From here on it is rarely needed, and the browser can keep it outside of the page's memory.
    if (this.#file instanceof ArrayBuffer) this.#file = new Blob([this.#file]);
  }

  async extractImage(path: string): Promise<ArrayBuffer> {
    return (await this.#ready()).call("extractImage", path);
  }

  async extractMedia(path: string): Promise<ArrayBuffer> {
    return (await this.#ready()).call("extractMedia", path);
  }

  async extractFont(id: string): Promise<ArrayBuffer> {
    return (await this.#ready()).call("extractFont", id);
  }

  /**
   * The file is dropped before the worker is stopped, so that #ready finds nothing to reopen.
   */
  close(): void {
    this.#file = undefined;
    this.#open.worker.stop(new Error("The presentation is closed"));
  }

  /**
   * Replaces a stopped worker when the next call needs one, not at the moment it stops.
   */
  async #ready(): Promise<DocumentWorker<PresentationCalls>> {
    if (this.#open.worker.isStopped && this.#file) {
      this.#open = openFile(this.#file, this.#options);
    }
    const { worker, bootstrap } = this.#open;
    // Calls other than parse fail in a worker that has no presentation yet. A failed parse is
    // thrown here to whoever asked.
    await bootstrap;
    return worker;
  }
}

function openFile(source: ArrayBuffer | Blob, options: ReaderOptions): OpenFile {
  const worker = new DocumentWorker<PresentationCalls>(options.startWorker(), options);
  const { resourcePolicy } = options;
  const parse = (file: ArrayBuffer) => worker.call("parse", { file, resourcePolicy });
  // A Blob has to be read back into a buffer first, so after a restart parsing begins a little
  // later.
  const bootstrap = source instanceof Blob ? source.arrayBuffer().then(parse) : parse(source);
  return { worker, bootstrap };
}
