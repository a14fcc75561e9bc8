// The page's end of a document's worker. What fails there arrives as the same error. A
// worker that crashes, or is silent for too long while an answer is due and nothing keeps it
// waiting, is stopped for good; its owner may start another.

import { WasmTrapError } from "../errors/coded-errors.ts";
import { CallPort, type PortCalls } from "./call-port.ts";

export interface DocumentWorkerOptions {
  /** The longest silence while an answer is due. */
  readonly timeoutMs?: number | undefined;
  /** What the worker may ask the page for. */
  readonly pageCalls?: PortCalls | undefined;
}

/** Ample for the largest step of a large document on a slow machine. */
const DEFAULT_TIMEOUT_MS = 60_000;

export class DocumentWorker<Calls extends PortCalls> {
  readonly #worker: Worker;
  readonly #port: CallPort<Calls>;
  readonly #timeoutMs: number;
  readonly #leaving = new AbortController();
  #alarm: ReturnType<typeof setTimeout> | undefined;
  #failure: Error | undefined;

  constructor(worker: Worker, options: DocumentWorkerOptions = {}) {
    const { timeoutMs = DEFAULT_TIMEOUT_MS, pageCalls = {} } = options;
    this.#worker = worker;
    this.#timeoutMs = timeoutMs;
    this.#port = new CallPort(worker, pageCalls, () => this.#setAlarm());
    const { signal } = this.#leaving;
    worker.addEventListener("message", () => this.#setAlarm(), { signal });
    const onError = ({ message }: ErrorEvent) =>
      this.#end(new WasmTrapError(message || "The document's worker does not start"));
    worker.addEventListener("error", onError, { signal });
  }

  get isStopped(): boolean {
    return this.#failure !== undefined;
  }

  async call<Name extends keyof Calls & string>(
    name: Name,
    input: Parameters<Calls[Name]>[0],
  ): Promise<Awaited<ReturnType<Calls[Name]>>> {
    if (this.#failure) throw this.#failure;
    const answer = this.#port.call(name, input);
    if (this.#port.due === 1) this.#setAlarm();
    return answer;
  }

  /** Nobody hears of an answer, or that the worker has stopped. */
  tell<Name extends keyof Calls & string>(name: Name, input: Parameters<Calls[Name]>[0]): void {
    this.call(name, input).catch(() => {});
  }

  /** All that is still due fails with the reason. */
  stop(reason: Error): void {
    if (!this.#failure) this.#end(reason);
  }

  /**
   * Stops it for its owner. The worker itself is given back once it has answered the call, with
   * which it forgets its document; one that has something else to do is ended.
   */
  async release<Name extends keyof Calls & string>(
    forget: Name,
    reason: Error,
  ): Promise<Worker | undefined> {
    if (this.#failure) return undefined;
    if (this.#port.due > 0 || this.#port.owed > 0) {
      this.stop(reason);
      return undefined;
    }
    const hasForgotten = this.call(forget, undefined as never).then(
      () => true,
      () => false,
    );
    this.#failure = reason;
    if (!(await hasForgotten)) {
      this.#end(reason);
      return undefined;
    }
    this.#leave(reason);
    return this.#worker;
  }

  #end(reason: Error): void {
    this.#failure ??= reason;
    this.#worker.terminate();
    this.#leave(reason);
  }

  #leave(reason: Error): void {
    clearTimeout(this.#alarm);
    this.#leaving.abort();
    this.#port.close(reason);
  }

  #setAlarm(): void {
    clearTimeout(this.#alarm);
    if (this.#port.due === 0 || this.#port.owed > 0) return;
    const timeoutMs = this.#timeoutMs;
    this.#alarm = setTimeout(() => {
      this.#end(new WasmTrapError(`The document's worker has not answered for ${timeoutMs} ms`));
    }, timeoutMs);
  }
}
