// Calls by name between a page and its worker, both ways over one port. Bytes and bitmaps in
// an answer are handed over, and what fails there arrives here as the same error.

import { decodeWorkerError } from "../errors/worker-error-decoder.ts";
import { normalizeWorkerError, type WorkerErrorPayload } from "../errors/worker-error-record.ts";

/** What one side can be asked for by name: a plain record in, a record or bytes out. */
export type PortCalls = Readonly<Record<string, (input: never) => unknown>>;

type PortMessage =
  | { readonly kind: "call"; readonly id: number; readonly name: string; readonly input: unknown }
  | { readonly kind: "answer"; readonly id: number; readonly output: unknown }
  | { readonly kind: "failure"; readonly id: number; readonly error: WorkerErrorPayload };

/** A worker, or the surroundings of one. */
export interface CallEndpoint {
  postMessage(message: unknown, options?: StructuredSerializeOptions): void;
  addEventListener(
    type: "message",
    listener: (event: MessageEvent) => void,
    options?: { readonly signal: AbortSignal },
  ): void;
}

export class CallPort<Theirs extends PortCalls> {
  readonly #endpoint: CallEndpoint;
  readonly #own: PortCalls;
  readonly #onAnswered: (() => void) | undefined;
  readonly #closing = new AbortController();
  readonly #waiting = new Map<number, PromiseWithResolvers<unknown>>();
  #owed = 0;
  #lastId = 0;

  /** `own` is what the other side may ask for; `onAnswered` hears when it has been told. */
  constructor(endpoint: CallEndpoint, own: PortCalls, onAnswered?: () => void) {
    this.#endpoint = endpoint;
    this.#own = own;
    this.#onAnswered = onAnswered;
    const { signal } = this.#closing;
    endpoint.addEventListener("message", ({ data }) => void this.#receive(data), { signal });
  }

  /** How many answers are due. */
  get due(): number {
    return this.#waiting.size;
  }

  /** How many answers the other side waits for. */
  get owed(): number {
    return this.#owed;
  }

  call<Name extends keyof Theirs & string>(
    name: Name,
    input: Parameters<Theirs[Name]>[0],
  ): Promise<Awaited<ReturnType<Theirs[Name]>>> {
    const id = ++this.#lastId;
    this.#post({ kind: "call", id, name, input });
    // The other side answers each call with what its name promises.
    const answer = Promise.withResolvers<Awaited<ReturnType<Theirs[Name]>>>();
    this.#waiting.set(id, answer as PromiseWithResolvers<unknown>);
    return answer.promise;
  }

  /** All that is still due fails with the reason, and whatever comes later is nobody's. */
  close(reason: Error): void {
    this.#closing.abort();
    for (const answer of this.#waiting.values()) answer.reject(reason);
    this.#waiting.clear();
  }

  async #receive(message: PortMessage): Promise<void> {
    const { id } = message;
    if (message.kind === "call") {
      this.#owed++;
      try {
        // Both sides are built with the same calls, and give each its input.
        const output = await this.#own[message.name]?.(message.input as never);
        this.#post({ kind: "answer", id, output }, transferablesOf(output));
      } catch (failure) {
        this.#post({ kind: "failure", id, error: normalizeWorkerError(failure) });
      }
      this.#owed--;
      this.#onAnswered?.();
      return;
    }
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (message.kind === "answer") waiting?.resolve(message.output);
    else waiting?.reject(decodeWorkerError(message.error));
  }

  #post(message: PortMessage, transfer: Transferable[] = []): void {
    this.#endpoint.postMessage(message, { transfer });
  }
}

/** The output itself, or what its record holds. */
function transferablesOf(output: unknown): Transferable[] {
  return [output, ...Object.values(output ?? {})].filter(
    (value) => value instanceof ArrayBuffer || value instanceof ImageBitmap,
  );
}
