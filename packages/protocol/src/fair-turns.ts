// A few pieces of work at a time. Those who wait are served in turns, so that whoever has much
// to do keeps nobody else waiting for more than one piece of it. So are the conversations of one
// person.

/** A person, and the conversation that it is for. */
export type Owner = readonly [personId: string, conversationId?: string | null];

/** Whoever was served last comes last. */
type Line<Waiting> = Map<string, Waiting>;

export class FairTurns {
  readonly #most: number;
  #running = 0;
  readonly #waiting: Line<Line<(() => void)[]>> = new Map();

  constructor(most: number) {
    this.#most = most;
  }

  async run<Result>(owner: Owner, work: () => Promise<Result>): Promise<Result> {
    if (this.#running >= this.#most)
      await new Promise<void>((begin) => this.#waitingFor(owner).push(begin));
    else this.#running += 1;
    try {
      return await work();
    } finally {
      const next = this.#next();
      if (next) next();
      else this.#running -= 1;
    }
  }

  #waitingFor([person, conversation]: Owner): (() => void)[] {
    const own = this.#waiting.get(person) ?? new Map<string, (() => void)[]>();
    const waiting = own.get(conversation ?? "") ?? [];
    this.#waiting.set(person, own.set(conversation ?? "", waiting));
    return waiting;
  }

  #next(): (() => void) | undefined {
    for (const [person, own] of this.#waiting)
      for (const [conversation, waiting] of own) {
        const begin = waiting.shift();
        own.delete(conversation);
        if (waiting.length > 0) own.set(conversation, waiting);
        this.#waiting.delete(person);
        if (own.size > 0) this.#waiting.set(person, own);
        return begin;
      }
    return undefined;
  }
}
