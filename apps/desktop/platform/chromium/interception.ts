// Requests of the browser, stopped before they leave it. Whoever watches a session
// decides about every request of its documents, their frames and workers.

import type { HostRequest, HostResponse } from "../host.ts";
import type { DevToolsSession, ProtocolRecord } from "./devtools.ts";

export interface PausedRequest extends HostRequest {
  readonly frameId: string | undefined;
  readonly isDocument: boolean;
}

export type Verdict =
  | { readonly kind: "answer"; readonly response: HostResponse }
  | { readonly kind: "refuse" }
  /** A navigation that doesn't happen: the present document stays. */
  | { readonly kind: "stay" }
  /** The browser may go there by itself. */
  | { readonly kind: "pass" };

/**
 * The protocol takes a body only whole. A player that asks for all the rest of a
 * film gets this much, and asks again where that ended.
 */
const RANGE_PIECE = 2 * 1024 * 1024;
const LOST_CHECK_MS = 500;

/** All else never leaves the browser: data, blobs, and the files of its own viewers. */
const networkPatterns = [{ urlPattern: "http://*" }, { urlPattern: "https://*" }];

export async function interceptRequests(
  session: DevToolsSession,
  decide: (request: PausedRequest) => Promise<Verdict>,
): Promise<void> {
  session.on("Fetch.requestPaused", (paused) => void answer(session, paused, decide));
  await session.call("Fetch.enable", { patterns: networkPatterns }).catch(() => undefined);
}

async function answer(
  session: DevToolsSession,
  paused: ProtocolRecord,
  decide: (request: PausedRequest) => Promise<Verdict>,
): Promise<void> {
  const { requestId } = paused;
  try {
    const verdict = await decide(readRequest(paused));
    switch (verdict.kind) {
      case "answer": {
        const isWanted = () => isStillPaused(session, requestId);
        const whole = await wholeResponse(verdict.response, isWanted);
        if (whole) await session.call("Fetch.fulfillRequest", { requestId, ...whole });
        break;
      }
      case "refuse":
        session.tell("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
        break;
      case "stay":
        session.tell("Fetch.fulfillRequest", { requestId, responseCode: 204 });
        break;
      case "pass":
        session.tell("Fetch.continueRequest", { requestId });
    }
  } catch (error) {
    session.tell("Fetch.failRequest", { requestId, errorReason: "Failed" });
    const isGone =
      error instanceof Error && /Invalid InterceptionId|has ended|not found/.test(error.message);
    if (!isGone) console.warn("[Windows] a page's request was not answered:", error);
  }
}

function readRequest({ request, frameId, resourceType }: ProtocolRecord): PausedRequest {
  const entries: { bytes?: string }[] = request.postDataEntries ?? [];
  const parts = entries.map(({ bytes = "" }) => Buffer.from(bytes, "base64"));
  return {
    url: request.url,
    method: request.method,
    headers: new Headers(request.headers),
    body: parts.length > 0 ? Buffer.concat(parts) : undefined,
    frameId,
    isDocument: resourceType === "Document",
  };
}

/** The protocol is silent about requests that a page drops, but knows them no more. */
async function isStillPaused(session: DevToolsSession, requestId: string): Promise<boolean> {
  try {
    await session.call("Fetch.getResponseBody", { requestId });
    return true;
  } catch (error) {
    return !isForgotten(error);
  }
}

function isForgotten(error: unknown): boolean {
  return /Invalid InterceptionId|has ended|Session with given id not found/.test(String(error));
}

interface WholeResponse {
  readonly responseCode: number;
  readonly responseHeaders: readonly { readonly name: string; readonly value: string }[];
  readonly body: string;
}

/** Undefined when the page has lost interest; the stream is cancelled then. */
async function wholeResponse(
  { status, headers, body }: HostResponse,
  isWanted: () => Promise<boolean>,
): Promise<WholeResponse | undefined> {
  const responseHeaders = headers.map(([name, value]) => ({ name, value }));
  const responseCode = status;
  if (body === null || body instanceof Uint8Array) {
    return { responseCode, responseHeaders, body: toBase64(body ?? new Uint8Array()) };
  }
  const limit = status === 206 ? RANGE_PIECE : Number.POSITIVE_INFINITY;
  const read = await readStream(body, limit, isWanted);
  return (
    read && {
      responseCode,
      responseHeaders: read.isComplete
        ? responseHeaders
        : shortened(responseHeaders, read.bytes.length),
      body: toBase64(read.bytes),
    }
  );
}

async function readStream(
  stream: ReadableStream<Uint8Array>,
  limit: number,
  isWanted: () => Promise<boolean>,
): Promise<{ readonly bytes: Buffer; readonly isComplete: boolean } | undefined> {
  const reader = stream.getReader();
  const watch = setInterval(async () => {
    if (await isWanted()) return;
    isLost = true;
    await reader.cancel();
  }, LOST_CHECK_MS);
  let isLost = false;
  try {
    const chunks: Uint8Array[] = [];
    let length = 0;
    while (length < limit) {
      const { done, value } = await reader.read();
      if (isLost) return undefined;
      if (done) return { bytes: Buffer.concat(chunks), isComplete: true };
      chunks.push(value);
      length += value.length;
    }
    await reader.cancel();
    return { bytes: Buffer.concat(chunks), isComplete: false };
  } finally {
    clearInterval(watch);
  }
}

/** The headers of a range that ends where our piece does. */
function shortened(headers: WholeResponse["responseHeaders"], length: number) {
  return headers.map(({ name, value }) => {
    if (/^content-length$/i.test(name)) return { name, value: String(length) };
    const range = /^content-range$/i.test(name) ? /^bytes (\d+)-\d+(\/.*)$/.exec(value) : null;
    return range
      ? { name, value: `bytes ${range[1]}-${Number(range[1]) + length - 1}${range[2]}` }
      : { name, value };
  });
}

function toBase64(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString("base64");
}
