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
  #alarm: ReturnType<typeof setTimeout> | undefined;
  #failure: Error | undefined;

  constructor(worker: Worker, options: DocumentWorkerOptions = {}) {
    const { timeoutMs = DEFAULT_TIMEOUT_MS, pageCalls = {} } = options;
    this.#worker = worker;
    this.#timeoutMs = timeoutMs;
    this.#port = new CallPort(worker, pageCalls, () => this.#setAlarm());
    worker.addEventListener("message", () => this.#setAlarm());
    worker.addEventListener("error", ({ message }) =>
      this.stop(new WasmTrapError(message || "The document's worker does not start")),
    );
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
    if (this.#failure) return;
    this.#failure = reason;
    this.#worker.terminate();
    clearTimeout(this.#alarm);
    this.#port.close(reason);
  }

  #setAlarm(): void {
    clearTimeout(this.#alarm);
    if (this.#port.due === 0 || this.#port.owed > 0 || this.#failure) return;
    const timeoutMs = this.#timeoutMs;
    this.#alarm = setTimeout(() => {
      this.stop(new WasmTrapError(`The document's worker has not answered for ${timeoutMs} ms`));
    }, timeoutMs);
  }
}
