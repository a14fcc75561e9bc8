// One owner's requests to servers: a few at once, and the others wait for their turn.

interface Queue {
  running: number;
  readonly waiting: (() => void)[];
}

export class Line {
  readonly #queues = new Map<string, Queue>();
  readonly #most: number;

  constructor(most: number) {
    this.#most = most;
  }

  async wait<T>(owner: string, step: () => Promise<T>): Promise<T> {
    const queue = this.#queues.get(owner) ?? { running: 0, waiting: [] };
    this.#queues.set(owner, queue);
    if (queue.running < this.#most) queue.running += 1;
    else await new Promise<void>((begin) => queue.waiting.push(begin));
    try {
      return await step();
    } finally {
      // The next one takes over the place.
      const next = queue.waiting.shift();
      if (next) next();
      else queue.running -= 1;
      if (queue.running === 0) this.#queues.delete(owner);
    }
  }
}
