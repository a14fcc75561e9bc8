// Those at other computers are told of their workspaces, rights and unread marks a moment
// after something has changed them. To see whether it has costs a little for each of them,
// so only those are looked at whom it may concern, and a few at a time: others wait for their
// answers meanwhile.

import type { Caller } from "../caller.ts";
import type { CoreBase } from "../core-base.ts";

const PAUSE_MS = 500;
/** How many others belong to a workspace can wait. On its first day, newcomers come in numbers. */
const LONG_PAUSE_MS = 5000;
const MOST_AT_ONCE = 50;

export class NewsForOthers {
  readonly #waiting = new Set<Caller>();
  #timer: NodeJS.Timeout | undefined;
  #laterTimer: NodeJS.Timeout | undefined;

  readonly #core: CoreBase;

  constructor(core: CoreBase) {
    this.#core = core;
  }

  soon(mayConcern: (caller: Caller) => boolean): void {
    if (this.#core.isClosed) return;
    for (const caller of this.#core.callers)
      if (!caller.isHere && mayConcern(caller)) this.#waiting.add(caller);
    if (this.#waiting.size > 0) this.#timer ??= setTimeout(() => this.#tell(), PAUSE_MS);
  }

  /** Everybody, of what is in no hurry. */
  later(): void {
    this.#laterTimer ??= setTimeout(() => {
      this.#laterTimer = undefined;
      this.soon(() => true);
    }, LONG_PAUSE_MS);
  }

  #tell(): void {
    const next = [...this.#waiting].slice(0, MOST_AT_ONCE);
    for (const caller of next) this.#waiting.delete(caller);
    // Should one of these fail, those behind them are told all the same.
    this.#timer = this.#waiting.size > 0 ? setTimeout(() => this.#tell()) : undefined;
    this.#core.announce((changes) => {
      for (const caller of next)
        if (this.#core.callers.has(caller)) caller.news.add(caller.account, changes);
    });
  }

  stop(): void {
    clearTimeout(this.#timer);
    clearTimeout(this.#laterTimer);
  }
}
