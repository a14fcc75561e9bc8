// The page's end of a document's worker. What fails there arrives as the same error. A
// worker that crashes, or is silent for too long while an answer is due, is stopped for
// good; its owner may start another.

import { WasmTrapError } from "../errors/coded-errors.ts";
import { decodeWorkerError } from "../errors/worker-error-decoder.ts";
import type { CallAnswer, CallRequest, DocumentCalls } from "./serve-document.ts";

export interface DocumentWorkerOptions {
  /** The longest silence while an answer is due. */
  readonly timeoutMs?: number | undefined;
}

/** Ample for the largest step of a large document on a slow machine. */
const defaultTimeoutMs = 60_000;

export class DocumentWorker<Calls extends DocumentCalls> {
  readonly #worker: Worker;
  readonly #options: DocumentWorkerOptions;
  readonly #waiting = new Map<number, PromiseWithResolvers<unknown>>();
  #lastRequest = 0;
  #alarm: ReturnType<typeof setTimeout> | undefined;
  #failure: Error | undefined;

  constructor(worker: Worker, options: DocumentWorkerOptions = {}) {
    this.#worker = worker;
    this.#options = options;
    worker.onmessage = ({ data }: MessageEvent<CallAnswer>) => this.#receive(data);
    worker.onerror = ({ message }) =>
      this.stop(new WasmTrapError(message || "The document's worker does not start"));
  }

  get isStopped(): boolean {
    return this.#failure !== undefined;
  }

  async call<Name extends keyof Calls & string>(
    kind: Name,
    input: Parameters<Calls[Name]>[0],
  ): Promise<Awaited<ReturnType<Calls[Name]>>> {
    if (this.#failure) throw this.#failure;
    const requestId = ++this.#lastRequest;
    const request: CallRequest = { kind, requestId, input };
    this.#worker.postMessage(request);
    const answer = Promise.withResolvers<Awaited<ReturnType<Calls[Name]>>>();
    // The worker answers each request with what its kind promises.
    this.#waiting.set(requestId, answer as PromiseWithResolvers<unknown>);
    if (this.#waiting.size === 1) this.#setAlarm();
    return answer.promise;
  }

  /** All that is still due fails with the reason. */
  stop(reason: Error): void {
    if (this.#failure) return;
    this.#failure = reason;
    this.#worker.terminate();
    clearTimeout(this.#alarm);
    for (const answer of this.#waiting.values()) answer.reject(reason);
    this.#waiting.clear();
  }

  #receive(answer: CallAnswer): void {
    const waiting = this.#waiting.get(answer.requestId);
    this.#waiting.delete(answer.requestId);
    this.#setAlarm();
    if (answer.kind === "error") waiting?.reject(decodeWorkerError(answer.error));
    else waiting?.resolve(answer.output);
  }

  #setAlarm(): void {
    clearTimeout(this.#alarm);
    if (this.#waiting.size === 0) return;
    const { timeoutMs = defaultTimeoutMs } = this.#options;
    this.#alarm = setTimeout(() => {
      this.stop(new WasmTrapError(`The document's worker has not answered for ${timeoutMs} ms`));
    }, timeoutMs);
  }
}
