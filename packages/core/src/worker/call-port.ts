// Calls by name between a page and its worker, both ways over one port. Buffers and bitmaps
// in an answer are handed over, and what fails there arrives here as the same error.

import { decodeWorkerError } from "../errors/worker-error-decoder.ts";
import { normalizeWorkerError, type WorkerErrorPayload } from "../errors/worker-error-record.ts";
import type { DocumentCalls } from "./serve-document.ts";

type PortMessage =
  | { readonly kind: "call"; readonly id: number; readonly name: string; readonly input: unknown }
  | { readonly kind: "answer"; readonly id: number; readonly output: unknown }
  | { readonly kind: "failure"; readonly id: number; readonly error: WorkerErrorPayload };

/** A worker, or the surroundings of one. */
export interface CallEndpoint {
  postMessage(message: unknown, options?: StructuredSerializeOptions): void;
  addEventListener(type: "message", listener: (event: MessageEvent) => void): void;
}

export class CallPort<Theirs extends DocumentCalls> {
  readonly #endpoint: CallEndpoint;
  readonly #waiting = new Map<number, PromiseWithResolvers<unknown>>();
  #lastId = 0;

  /** `own` is what the other side may ask for. */
  constructor(endpoint: CallEndpoint, own: DocumentCalls) {
    this.#endpoint = endpoint;
    endpoint.addEventListener("message", ({ data }: MessageEvent<PortMessage>) => {
      if (data.kind === "call") {
        // Both sides are built with the same calls, and give each its input.
        void this.#answer(data.id, async () => own[data.name]?.(data.input as never));
        return;
      }
      const waiting = this.#waiting.get(data.id);
      this.#waiting.delete(data.id);
      if (data.kind === "answer") waiting?.resolve(data.output);
      else waiting?.reject(decodeWorkerError(data.error));
    });
  }

  call<Name extends keyof Theirs & string>(
    name: Name,
    input: Parameters<Theirs[Name]>[0],
  ): Promise<Awaited<ReturnType<Theirs[Name]>>> {
    const answer = Promise.withResolvers<Awaited<ReturnType<Theirs[Name]>>>();
    const id = ++this.#lastId;
    this.#waiting.set(id, answer as PromiseWithResolvers<unknown>);
    this.#post({ kind: "call", id, name, input });
    return answer.promise;
  }

  async #answer(id: number, run: () => Promise<unknown>): Promise<void> {
    try {
      const output = await run();
      this.#post({ kind: "answer", id, output }, transferablesOf(output));
    } catch (failure) {
      this.#post({ kind: "failure", id, error: normalizeWorkerError(failure) });
    }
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
