// The worker's end of a document: it answers the page's calls, by their names, and its
// pull commands. Bytes are handed over, and failures go back as records.

import { normalizeWorkerError, type WorkerErrorPayload } from "../errors/worker-error-record.ts";
import type { PullAnswer, PullCommand } from "./pull-protocol.ts";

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

export function serveDocument<Calls extends DocumentCalls>(
  calls: Calls,
  pull: (command: PullCommand) => PullAnswer,
): void {
  // Pages are built with the same calls, and give each its input.
  const call = ({ kind, input }: CallRequest) => calls[kind]?.(input as never);
  const answer = async (request: CallRequest | PullCommand): Promise<CallAnswer | PullAnswer> => {
    const { requestId } = request;
    try {
      if ("protocol" in request) return pull(request);
      return { kind: "answered", requestId, output: await call(request) };
    } catch (failure) {
      return { kind: "error", requestId, error: normalizeWorkerError(failure) };
    }
  };
  addEventListener("message", async ({ data }: MessageEvent<CallRequest | PullCommand>) => {
    const message = await answer(data);
    postMessage(message, { transfer: buffersOf(message) });
  });
}

function buffersOf(answer: CallAnswer | PullAnswer): ArrayBuffer[] {
  return Object.values(answer).filter((value) => value instanceof ArrayBuffer);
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
