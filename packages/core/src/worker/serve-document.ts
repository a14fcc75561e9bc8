// The worker's end of a document: it answers the page's calls, by their names. Bytes are
// handed over, and failures go back as records.

import { normalizeWorkerError, type WorkerErrorPayload } from "../errors/worker-error-record.ts";

/** What a worker can be asked for by name: a plain record in, a record or bytes out. */
export type DocumentCalls = Readonly<Record<string, (input: never) => unknown>>;

export interface CallRequest {
  readonly kind: string;
  readonly requestId: number;
  readonly input: unknown;
}

export type CallAnswer = { readonly requestId: number } & (
  | { readonly kind: "answered"; readonly output: unknown }
  | { readonly kind: "error"; readonly error: WorkerErrorPayload }
);

export function serveDocument<Calls extends DocumentCalls>(calls: Calls): void {
  // Pages are built with the same calls, and give each its input.
  const call = ({ kind, input }: CallRequest) => calls[kind]?.(input as never);
  addEventListener("message", async ({ data }: MessageEvent<CallRequest>) => {
    const { requestId } = data;
    let answer: CallAnswer;
    try {
      answer = { kind: "answered", requestId, output: await call(data) };
    } catch (failure) {
      answer = { kind: "error", requestId, error: normalizeWorkerError(failure) };
    }
    postMessage(answer, { transfer: buffersOf(answer) });
  });
}

/** The output itself, or what its record holds. */
function buffersOf(answer: CallAnswer): ArrayBuffer[] {
  if (answer.kind === "error") return [];
  const { output } = answer;
  return [output, ...Object.values(output ?? {})].filter((value) => value instanceof ArrayBuffer);
}

/** The bytes as a buffer that can be handed over: their own, or a copy when they share it. */
export function ownBuffer(bytes: Uint8Array): ArrayBuffer {
  const { buffer, byteLength } = bytes;
  return buffer instanceof ArrayBuffer && buffer.byteLength === byteLength
    ? buffer
    : bytes.slice().buffer;
}

/** A record that a parser has written as UTF-8 JSON. */
export function readRecord<Model>(bytes: AllowSharedBufferSource): Model {
  return JSON.parse(new TextDecoder().decode(bytes));
}
