// Workers that make small pictures of files, one after the other, so that the conversation
// never waits for a large one.

/** A file can be made to keep its reader busy for ever. */
const TIME_LIMIT_MS = 60_000;

export class PictureMaker {
  readonly #start: () => Worker;
  #worker: Worker | undefined;
  #last: Promise<Blob | undefined> = Promise.resolve(undefined);

  constructor(start: () => Worker) {
    this.#start = start;
  }

  /** Undefined for whatever can't be drawn. */
  make(order: unknown): Promise<Blob | undefined> {
    this.#last = this.#last.then(() => this.#draw(order));
    return this.#last;
  }

  #draw(order: unknown): Promise<Blob | undefined> {
    this.#worker ??= this.#start();
    const current = this.#worker;
    return new Promise((resolve) => {
      const giveUp = () => {
        clearTimeout(timer);
        current.terminate();
        this.#worker = undefined;
        resolve(undefined);
      };
      const timer = setTimeout(giveUp, TIME_LIMIT_MS);
      current.onerror = giveUp;
      current.onmessage = ({ data }: MessageEvent<Blob | undefined>) => {
        clearTimeout(timer);
        resolve(data);
      };
      current.postMessage(order);
    });
  }
}
