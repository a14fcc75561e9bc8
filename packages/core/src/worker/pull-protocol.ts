// A parsed model leaves its worker in chunks, and only as the page asks for them: with
// each request it offers a credit of bytes, and it acknowledges a chunk before it asks
// for the next. So a large document never piles up between the two.

import type { WorkerErrorPayload } from "../errors/error-details.ts";
import type { ResourceUsage } from "../errors/resource-limit-record.ts";
import { largestSigned32, scaleInternalLimit } from "./resource-policy.ts";

export const pullProtocol = "ooxml-pull-v1";

export interface PullIdentity {
  readonly sessionId: number;
  readonly operationId: number;
  /** Larger than that of any session which the worker opened before. */
  readonly generation: number;
}

export type PullStep =
  | { readonly kind: "pull"; readonly sequence: number; readonly byteCredit: number }
  | { readonly kind: "ack"; readonly sequence: number }
  /** To stop early, and to end the session in the parser. */
  | { readonly kind: "cancel" | "close" };

export type PullCommand = PullStep &
  PullIdentity & { readonly protocol: typeof pullProtocol; readonly requestId: number };

export interface PullChunk {
  readonly payload: ArrayBuffer;
  /** No other chunk follows. */
  readonly done: boolean;
}

export type PullOutcome =
  | ({ readonly kind: "chunk" } & PullChunk)
  | { readonly kind: "accepted" }
  | { readonly kind: "error"; readonly error: WorkerErrorPayload };

export type PullAnswer = PullOutcome & {
  readonly protocol: typeof pullProtocol;
  readonly requestId: number;
  readonly usage?: ResourceUsage | undefined;
};

/** The most that a page may offer for one chunk. */
export function largestByteCredit(internalLimitScale: number): number {
  return scaleInternalLimit(64 * 1024 * 1024, internalLimitScale, largestSigned32);
}
