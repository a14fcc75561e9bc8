// The shell's side of the core's thread. A thread that dies is started again: whoever
// waited for it hears of the failure, and nothing is done twice.

import type { CoreNews, ThrownError } from "@orvane/protocol/core-messages";
import { type CoreCall, type CoreFunctions, type CorePort, START_ID } from "./core-calls.ts";

/** A core that dies again so soon would only go on dying. */
const RECOVERY_MS = 60_000;

export interface CoreWatch {
  onEvent(text: string): void;
  /** Unless it is over, another core starts. */
  onDeath(error: Error, isOver: boolean): void;
  /** The new core knows nothing of what the one before was asked. */
  onRestart(): void;
}

interface Waiting {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

type Arguments<Name extends keyof CoreFunctions> = Parameters<CoreFunctions[Name]>;
type Answer<Name extends keyof CoreFunctions> = Promise<Awaited<ReturnType<CoreFunctions[Name]>>>;

export class CoreThreadLink {
  readonly #waiting = new Map<number, Waiting>();
  readonly #established = new Map<string, CoreCall>();
  #port: CorePort | undefined;
  #lastId = START_ID;
  #running = false;
  #restartedAt = Number.NEGATIVE_INFINITY;

  readonly #startThread: (onDeath: (error: Error) => void) => CorePort;
  readonly #watch: CoreWatch;

  constructor(startThread: (onDeath: (error: Error) => void) => CorePort, watch: CoreWatch) {
    this.#startThread = startThread;
    this.#watch = watch;
  }

  get isRunning(): boolean {
    return this.#running;
  }

  /** Resolves once the core is there. What it is told before waits for it. */
  async start(): Promise<void> {
    const started = this.#wait(START_ID);
    this.#port = this.#startThread((error) => this.#died(error));
    this.#port.on("message", (news: CoreNews) => this.#receive(news));
    for (const call of this.#established.values()) this.#port.postMessage(call);
    await started;
    this.#running = true;
  }

  call<Name extends keyof CoreFunctions>(name: Name, ...args: Arguments<Name>): Answer<Name> {
    this.#lastId += 1;
    const answer = this.#wait(this.#lastId);
    this.#port?.postMessage({ id: this.#lastId, name, args });
    return answer as Answer<Name>;
  }

  tell<Name extends keyof CoreFunctions>(name: Name, ...args: Arguments<Name>): void {
    this.#port?.postMessage({ id: null, name, args });
  }

  /** Tells this core, and whichever takes its place. */
  establish<Name extends keyof CoreFunctions>(name: Name, ...args: Arguments<Name>): void {
    this.#established.set(name, { id: null, name, args });
    this.tell(name, ...args);
  }

  #wait(id: number): Promise<unknown> {
    return new Promise((resolve, reject) => this.#waiting.set(id, { resolve, reject }));
  }

  #receive(news: CoreNews): void {
    if (news.kind === "event") {
      this.#watch.onEvent(news.text);
      return;
    }
    const waiting = this.#waiting.get(news.id);
    this.#waiting.delete(news.id);
    if (news.kind === "answer") waiting?.resolve(news.value);
    else waiting?.reject(errorFrom(news.error));
  }

  #died(error: Error): void {
    const wasRunning = this.#running;
    this.#running = false;
    const unanswered = [...this.#waiting.values()];
    this.#waiting.clear();
    for (const { reject } of unanswered) reject(error);
    // Whoever waits for the start has heard of it.
    if (!wasRunning) return;
    const now = performance.now();
    const isOver = now - this.#restartedAt < RECOVERY_MS;
    this.#watch.onDeath(error, isOver);
    if (isOver) return;
    this.#restartedAt = now;
    this.start().then(
      () => this.#watch.onRestart(),
      (reason) => this.#watch.onDeath(reason, true),
    );
  }
}

function errorFrom({ message, ...facts }: ThrownError): Error {
  return Object.assign(new Error(message), facts);
}
