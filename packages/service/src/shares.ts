// What one account may take of the service, however many applications it has open. The core
// works in one thread for everybody: whoever has had it for long waits a little, before
// the others have to.

import type { WebSocket } from "ws";

/** One account gets this share of the core's time, while somebody keeps asking. */
const SHARE = 0.2;
/** So much is free of it: an application that starts asks for a lot at once. */
const FREE_MS = 500;
const MOST_LINKS = 20;
/** Each holds a piece of its file. The others stand in line: a page may show many pictures. */
const MOST_REQUESTS = 100;
const LONGEST_LINE = 2000;
/** None of its applications is read from while so much of what they said still waits. */
const MOST_WAITING_CALLS = 100;
const MOST_WAITING_BYTES = 4 * 1024 * 1024;

interface Call {
  readonly link: WebSocket;
  readonly bytes: number;
  run(): Promise<void>;
}

export class Share {
  readonly #links = new Set<WebSocket>();
  #requests = 0;
  readonly #line: (() => void)[] = [];
  readonly #calls: Call[] = [];
  #waitingBytes = 0;
  #isWorking = false;
  #freeMs = FREE_MS;
  #countedAt = performance.now();

  get hasRoom(): boolean {
    return this.#links.size < MOST_LINKS;
  }

  addLink(link: WebSocket): void {
    this.#links.add(link);
    link.once("close", () => this.#links.delete(link));
  }

  /** What its applications haven't read yet. */
  get unreadBytes(): number {
    return [...this.#links].reduce((sum, { bufferedAmount }) => sum + bufferedAmount, 0);
  }

  /** Settles when its turn has come; false when even the line is full. */
  async beginRequest(): Promise<boolean> {
    if (this.#requests < MOST_REQUESTS) this.#requests += 1;
    else if (this.#line.length >= LONGEST_LINE) return false;
    else await new Promise<void>((resolve) => this.#line.push(resolve));
    return true;
  }

  endRequest(): void {
    const next = this.#line.shift();
    if (next) next();
    else this.#requests -= 1;
  }

  /** Calls begin in their order. What one of them waits for holds up none of the others. */
  call(call: Call): void {
    this.#calls.push(call);
    this.#waitingBytes += call.bytes;
    if (this.#isFull(1)) call.link.pause();
    if (!this.#isWorking) this.#next();
  }

  #isFull(part: number): boolean {
    return (
      this.#calls.length > MOST_WAITING_CALLS * part ||
      this.#waitingBytes > MOST_WAITING_BYTES * part
    );
  }

  #next(): void {
    const call = this.#calls.shift();
    this.#isWorking = call !== undefined;
    if (!call) return;
    this.#waitingBytes -= call.bytes;
    if (!this.#isFull(0.5)) for (const link of this.#links) if (link.isPaused) link.resume();
    const begun = performance.now();
    let ended = begun;
    const note = () => {
      ended = performance.now();
    };
    void call.run().finally(note);
    note();
    // All that waits for nothing is done by then.
    setImmediate(() => {
      const pause = this.#pauseAfter(ended - begun);
      if (pause > 0) setTimeout(() => this.#next(), pause);
      else this.#next();
    });
  }

  #pauseAfter(workedMs: number): number {
    const now = performance.now();
    const earned = (now - this.#countedAt) * SHARE;
    this.#freeMs = Math.min(FREE_MS, this.#freeMs + earned) - workedMs;
    this.#countedAt = now;
    return -this.#freeMs / SHARE;
  }
}

export class Shares {
  readonly #shares = new Map<string, Share>();

  of(accountId: string): Share {
    const known = this.#shares.get(accountId);
    if (known) return known;
    const share = new Share();
    this.#shares.set(accountId, share);
    return share;
  }
}
