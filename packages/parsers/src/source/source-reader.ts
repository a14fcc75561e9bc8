// The page's end of a source. When its worker crashes or hangs, another one reads on, be it
// the document or its pictures; so the file is kept until the document is closed.

import type { ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { DocumentWorker } from "@orvane/core/worker/document-worker";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import type { SourceCalls, StoredFont } from "./serve-source.ts";

export interface SourceReaderOptions<Limits> {
  readonly limits: Limits;
  startWorker(): Worker;
  /** The longest silence while an answer is due. */
  readonly timeoutMs?: number | undefined;
  onUsage?(usage: ResourceUsage): void;
}

interface OpenFile<Frame, Place, Limits> {
  readonly worker: DocumentWorker<SourceCalls<Place, Limits>>;
  readonly frame: Promise<Frame>;
}

export class SourceReader<Frame, Place, Piece, Limits extends ResourcePolicy = ResourcePolicy> {
  readonly #options: SourceReaderOptions<Limits>;
  /** The browser keeps it outside of the page's memory. */
  #file: Blob | undefined;
  #open: OpenFile<Frame, Place, Limits>;
  #readings = 0;
  #partsDue = 0;

  constructor(file: ArrayBuffer | Blob, options: SourceReaderOptions<Limits>) {
    this.#options = options;
    this.#open = this.#openFile(file);
    this.#file = new Blob([file]);
  }

  get frame(): Promise<Frame> {
    return this.#open.frame;
  }

  /**
   * While the caller is busy with a piece, the worker reads the next ones. It is asked for two, so
   * that it has something to do while one is on its way.
   */
  async *readPieces(from: Place): AsyncGenerator<Piece> {
    const worker = await this.#ready();
    await worker.call("prepareReading", from);
    const reading = ++this.#readings;
    const readOn = () => {
      const piece = worker.call("readOn", { reading, from });
      // A failure counts when its turn comes.
      piece.catch(() => {});
      return piece;
    };
    let [next, second] = [readOn(), readOn()];
    for (;;) {
      const piece = await next;
      if (!piece) return;
      [next, second] = [second, readOn()];
      this.#options.onUsage?.(piece.usage);
      yield JSON.parse(piece.record);
    }
  }

  readPart(path: string, type: string): Promise<Blob> {
    return this.#takePart((worker) => worker.call("readPart", { path, type }));
  }

  readFont(font: StoredFont): Promise<ArrayBuffer> {
    return this.#takePart((worker) => worker.call("readFont", font));
  }

  /**
   * Gives back the memory of the worker, unless somebody waits for a part. Another one starts when
   * it is needed.
   */
  rest(): void {
    if (this.#partsDue === 0) this.#open.worker.stop(new Error("The document's worker rests"));
  }

  close(): void {
    this.#file = undefined;
    this.#open.worker.stop(new Error("The document is closed"));
  }

  async #takePart<Part>(
    ask: (worker: DocumentWorker<SourceCalls<Place, Limits>>) => Promise<Part>,
  ): Promise<Part> {
    this.#partsDue += 1;
    try {
      return await ask(await this.#ready());
    } finally {
      this.#partsDue -= 1;
    }
  }

  async #ready(): Promise<DocumentWorker<SourceCalls<Place, Limits>>> {
    if (this.#open.worker.isStopped && this.#file) this.#open = this.#openFile(this.#file);
    const { worker, frame } = this.#open;
    await frame;
    return worker;
  }

  #openFile(source: ArrayBuffer | Blob): OpenFile<Frame, Place, Limits> {
    const { limits, startWorker, timeoutMs, onUsage } = this.#options;
    const worker = new DocumentWorker<SourceCalls<Place, Limits>>(startWorker(), { timeoutMs });
    const read = async (): Promise<Frame> => {
      const file = source instanceof Blob ? await source.arrayBuffer() : source;
      const { record, usage } = await worker.call("open", { file, limits });
      onUsage?.(usage);
      return JSON.parse(record);
    };
    const frame = read();
    // Whoever asks next hears of a failure.
    frame.catch(() => {});
    return { worker, frame };
  }
}
