// The page's end of a document's worker. What fails there arrives as the same error. A
// worker that crashes, or is silent for too long while an answer is due, is stopped for
// good; its owner may start another.

import { WasmTrapError } from "../errors/coded-errors.ts";
import type { ResourceUsage } from "../errors/resource-limit-record.ts";
import { decodeWorkerError } from "../errors/worker-error-decoder.ts";
import {
  type PullAnswer,
  type PullChunk,
  type PullCommand,
  type PullIdentity,
  type PullStep,
  pullProtocol,
} from "./pull-protocol.ts";
import type { CallAnswer, CallRequest, DocumentCalls } from "./serve-document.ts";

export interface DocumentWorkerOptions {
  /** The longest silence while an answer is due. */
  readonly timeoutMs?: number | undefined;
  readonly onUsage?: ((usage: ResourceUsage | undefined) => void) | undefined;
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
    worker.onmessage = ({ data }: MessageEvent<CallAnswer | PullAnswer>) => this.#receive(data);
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
    type Answer = { readonly output: Awaited<ReturnType<Calls[Name]>> };
    return (await this.#ask<Answer>({ kind, requestId: ++this.#lastRequest, input })).output;
  }

  /** A session's chunks. While the caller is busy with one, the worker reads the next. */
  async *pull(identity: PullIdentity, byteCredit: number): AsyncGenerator<ArrayBuffer> {
    const command = (step: PullStep): PullCommand => {
      const requestId = ++this.#lastRequest;
      return { protocol: pullProtocol, requestId, ...identity, ...step };
    };
    const askFor = (sequence: number) => {
      const chunk = this.#ask<PullChunk>(command({ kind: "pull", sequence, byteCredit }));
      // A failure counts when its chunk's turn comes.
      chunk.catch(() => {});
      return chunk;
    };
    let next = askFor(0);
    let isDone = false;
    try {
      for (let sequence = 0; !isDone; sequence++) {
        const { payload, done } = await next;
        isDone = done;
        this.#worker.postMessage(command({ kind: "ack", sequence }));
        if (!isDone) next = askFor(sequence + 1);
        yield payload;
      }
    } finally {
      if (!isDone) this.#worker.postMessage(command({ kind: "cancel" }));
    }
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

  #ask<Answer>(request: CallRequest | PullCommand): Promise<Answer> {
    if (this.#failure) return Promise.reject(this.#failure);
    this.#worker.postMessage(request);
    const answer = Promise.withResolvers<Answer>();
    // The worker answers each request with what its kind promises.
    this.#waiting.set(request.requestId, answer as PromiseWithResolvers<unknown>);
    if (this.#waiting.size === 1) this.#setAlarm();
    return answer.promise;
  }

  #receive(answer: CallAnswer | PullAnswer): void {
    if ("usage" in answer) this.#options.onUsage?.(answer.usage);
    const waiting = this.#waiting.get(answer.requestId);
    this.#waiting.delete(answer.requestId);
    this.#setAlarm();
    if (answer.kind === "error") waiting?.reject(decodeWorkerError(answer.error));
    else waiting?.resolve(answer);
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
