// A few pieces of work at a time. Those who wait are served in turns, so that whoever has much
// to do keeps nobody else waiting for more than one piece of it.

export class FairTurns {
  readonly #most: number;
  #running = 0;
  /** What waits for each person. Whoever was served last comes last. */
  readonly #waiting = new Map<string, (() => void)[]>();

  constructor(most: number) {
    this.#most = most;
  }

  async run<Result>(owner: string, work: () => Promise<Result>): Promise<Result> {
    if (this.#running >= this.#most)
      await new Promise<void>((begin) => {
        const own = this.#waiting.get(owner);
        if (own) own.push(begin);
        else this.#waiting.set(owner, [begin]);
      });
    else this.#running += 1;
    try {
      return await work();
    } finally {
      const next = this.#next();
      if (next) next();
      else this.#running -= 1;
    }
  }

  #next(): (() => void) | undefined {
    for (const [owner, own] of this.#waiting) {
      const begin = own.shift();
      this.#waiting.delete(owner);
      if (own.length > 0) this.#waiting.set(owner, own);
      return begin;
    }
    return undefined;
  }
}
