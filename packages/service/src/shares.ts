// What one account may take of the service, however many applications it has open. The core
// works in one thread for everybody: whoever has had it for long waits a little, before
// the others have to.

import { mostOfAll, mostOfOne } from "@orvane/local-core/house-rules";
import { FairTurns } from "@orvane/protocol/fair-turns";
import type { WebSocket } from "ws";
import { Branch, Seat } from "./fair-line.ts";

interface Call {
  readonly link: WebSocket;
  readonly bytes: number;
  /** Settles with its answer. Without room, it may begin nothing that waits for others. */
  run(hasRoom: boolean): Promise<void>;
}

/** What it takes until it is answered, however little it says. */
const sizeOf = ({ bytes }: Call) => bytes + 10_000;
/** Everybody has room for so much, whatever the others take: that is a few messages. */
const SURE_BYTES = 100_000;

export class Share extends Seat {
  readonly #links = new Set<WebSocket>();
  #requests = 0;
  #begunBytes = 0;
  readonly #turns = new FairTurns(mostOfOne.requestsAtOnce);
  readonly #calls: Call[] = [];
  #waitingBytes = 0;
  #isPausing = false;
  #freeMs: number = mostOfOne.freeMs;
  #countedAt = performance.now();

  readonly #shares: Shares;

  constructor(branch: Branch, shares: Shares) {
    super(branch);
    this.#shares = shares;
  }

  get hasRoom(): boolean {
    return this.#links.size < mostOfOne.applications;
  }

  addLink(link: WebSocket): void {
    this.#links.add(link);
    link.once("close", () => this.#links.delete(link));
  }

  /** What its applications haven't read yet. */
  get unreadBytes(): number {
    return [...this.#links].reduce((sum, { bufferedAmount }) => sum + bufferedAmount, 0);
  }

  /** Begins once its turn has come; false when there is no room for it. */
  async request(answer: () => Promise<void>): Promise<boolean> {
    const { free } = this.#shares;
    if (this.#requests >= Math.max(1, free.requests)) return false;
    this.#requests += 1;
    free.requests -= 1;
    await this.#turns.run([""], answer).finally(() => {
      this.#requests -= 1;
      free.requests += 1;
    });
    return true;
  }

  /** Calls begin in their order. What one of them waits for holds up none of the others. */
  call(call: Call): void {
    this.#calls.push(call);
    this.#waitingBytes += sizeOf(call);
    if (this.#waitingBytes > mostOfOne.waitingCallBytes) call.link.pause();
    if (this.#isPausing) return;
    this.wait();
    this.#shares.callCame();
  }

  /** Runs the call that waits the longest. `done` comes once it waits for nothing but others. */
  runNext(done: () => void): void {
    const call = this.#calls.shift();
    if (this.#calls.length === 0) this.rest();
    if (!call) {
      done();
      return;
    }
    const size = sizeOf(call);
    this.#waitingBytes -= size;
    if (this.#waitingBytes < mostOfOne.waitingCallBytes / 2)
      for (const link of this.#links) if (link.isPaused) link.resume();
    const begun = performance.now();
    let ended = begun;
    const note = () => {
      ended = performance.now();
    };
    const { free } = this.#shares;
    this.#begunBytes += size;
    free.callBytes -= size;
    // Large ones leave room for small ones: their person still writes, and answers questions.
    const room = Math.max(SURE_BYTES, free.callBytes);
    void call.run(this.#begunBytes + call.bytes <= room).finally(() => {
      this.#begunBytes -= size;
      free.callBytes += size;
      note();
    });
    note();
    // All that waits for nothing is done by then.
    setImmediate(() => {
      const worked = Math.min(ended - begun, mostOfOne.longestCallMs);
      this.charge(worked);
      const pause = this.#pauseAfter(worked);
      if (pause > 0) this.#pause(pause);
      done();
    });
  }

  #pause(ms: number): void {
    this.#isPausing = true;
    this.rest();
    setTimeout(() => {
      this.#isPausing = false;
      if (this.#calls.length === 0) return;
      this.wait();
      this.#shares.callCame();
    }, ms);
  }

  #pauseAfter(workedMs: number): number {
    const { processorShare, freeMs } = mostOfOne;
    const now = performance.now();
    const earned = (now - this.#countedAt) * processorShare;
    this.#freeMs = Math.min(freeMs, this.#freeMs + earned) - workedMs;
    this.#countedAt = now;
    return -this.#freeMs / processorShare;
  }
}

export class Shares {
  /** Nobody has more of it than is left for the others. */
  readonly free = { requests: mostOfAll.requests, callBytes: mostOfAll.callBytes };
  readonly #shares = new Map<string, Share>();
  readonly #branches = new Map<string, Branch>();
  readonly #everybody = new Branch(undefined);
  #isWorking = false;

  readonly #inviterOf: (accountId: string) => string | undefined;

  constructor(inviterOf: (accountId: string) => string | undefined) {
    this.#inviterOf = inviterOf;
  }

  of(accountId: string): Share {
    const known = this.#shares.get(accountId);
    if (known) return known;
    const share = new Share(this.#branchOf(accountId), this);
    this.#shares.set(accountId, share);
    return share;
  }

  callCame(): void {
    if (!this.#isWorking) this.#work();
  }

  #branchOf(accountId: string): Branch {
    const known = this.#branches.get(accountId);
    if (known) return known;
    const inviterId = this.#inviterOf(accountId);
    const branch = new Branch(inviterId ? this.#branchOf(inviterId) : this.#everybody);
    this.#branches.set(accountId, branch);
    return branch;
  }

  #work(): void {
    const next = this.#everybody.next;
    this.#isWorking = next instanceof Share;
    if (next instanceof Share) next.runNext(() => this.#work());
  }
}
