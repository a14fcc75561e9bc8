// A presentation's file, open in a worker. When the worker crashes or hangs, another one
// takes over with the next thing that is asked for. The file is kept for that, as a blob,
// which takes no memory of the page.

import type { DeckBootstrap, Slide } from "@orvane/core/models/slide";
import { DocumentWorker, type DocumentWorkerOptions } from "@orvane/core/worker/document-worker";
import { largestByteCredit } from "@orvane/core/worker/pull-protocol";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { readRecord } from "@orvane/core/worker/serve-document";
import type { PresentationCalls } from "./serve-presentation.ts";

export interface PresentationSource extends DocumentWorkerOptions {
  readonly file: Blob;
  readonly resourcePolicy: ResourcePolicy;
  startWorker(): Worker;
}

interface OpenFile {
  readonly worker: DocumentWorker<PresentationCalls>;
  readonly bootstrap: Promise<DeckBootstrap>;
}

export class PresentationReader {
  readonly #source: PresentationSource;
  #open: OpenFile;
  #isClosed = false;

  constructor(source: PresentationSource) {
    this.#source = source;
    this.#open = openFile(source);
  }

  get bootstrap(): Promise<DeckBootstrap> {
    return this.#open.bootstrap;
  }

  async *slidesFrom(firstSlide: number): AsyncGenerator<Slide> {
    const worker = await this.#ready();
    const session = await worker.call("openSlides", firstSlide);
    const credit = largestByteCredit(this.#source.resourcePolicy.internalLimitScale);
    for await (const slide of worker.pull(session, credit)) yield readRecord<Slide>(slide);
  }

  async extractImage(path: string): Promise<ArrayBuffer> {
    return (await this.#ready()).call("extractImage", path);
  }

  async extractMedia(path: string): Promise<ArrayBuffer> {
    return (await this.#ready()).call("extractMedia", path);
  }

  close(): void {
    this.#isClosed = true;
    this.#open.worker.stop(new Error("The presentation is closed"));
  }

  async #ready(): Promise<DocumentWorker<PresentationCalls>> {
    if (this.#open.worker.isStopped && !this.#isClosed) this.#open = openFile(this.#source);
    const { worker, bootstrap } = this.#open;
    await bootstrap;
    return worker;
  }
}

function openFile(source: PresentationSource): OpenFile {
  const { file, resourcePolicy } = source;
  const worker = new DocumentWorker<PresentationCalls>(source.startWorker(), source);
  return { worker, bootstrap: worker.call("parse", { file, resourcePolicy }) };
}
