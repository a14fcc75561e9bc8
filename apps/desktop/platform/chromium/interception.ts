// Requests of the browser, stopped before they leave it. Whoever watches a session
// decides about every request of its documents, their frames and workers.

import type { Protocol } from "devtools-protocol/types/protocol.js";
import { allBytes } from "../all-bytes.ts";
import type { HostRequest, HostResponse } from "../host.ts";
import { type BodyServer, cancel } from "./body-server.ts";
import type { DevToolsSession } from "./devtools.ts";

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

type Paused = Protocol.Fetch.RequestPausedEvent;

export type Decide = (request: PausedRequest) => Promise<Verdict>;

/** While so much passes the pipe, nobody notices a wait. */
const PIPE_BYTES = 256 * 1024;
/** What can't come any other way is sent as a whole, up to this size. */
const WHOLE_BYTES = 16 * 1024 * 1024;

/** All else never leaves the browser: data, blobs, and the files of its own viewers. */
const networkPatterns = [{ urlPattern: "http://*" }, { urlPattern: "https://*" }];

export class Interception {
  readonly #bodies: BodyServer;

  constructor(bodies: BodyServer) {
    this.#bodies = bodies;
  }

  async watch(session: DevToolsSession, decide: Decide): Promise<void> {
    session.on("Fetch.requestPaused", (paused) => void this.#answer(session, paused, decide));
    await session.call("Fetch.enable", { patterns: networkPatterns }).catch(() => undefined);
  }

  async #answer(session: DevToolsSession, paused: Paused, decide: Decide): Promise<void> {
    const { requestId } = paused;
    try {
      // A page's request on its way to its body comes by the browser's own session once
      // more, and a file to save comes by its page's first.
      const isOnItsWay = this.#bodies.isOffered(paused.request.url);
      const verdict = isOnItsWay ? { kind: "pass" as const } : await decide(readRequest(paused));
      switch (verdict.kind) {
        case "answer":
          await this.#send(session, paused, verdict.response);
          break;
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

  async #send(
    session: DevToolsSession,
    { requestId, resourceType }: Paused,
    response: HostResponse,
  ): Promise<void> {
    const limit = needsOwnAddress(response, resourceType) ? WHOLE_BYTES : PIPE_BYTES;
    const body = await wholeBody(response, limit);
    try {
      await (body
        ? session.call("Fetch.fulfillRequest", {
            requestId,
            responseCode: response.status,
            responseHeaders: response.headers.map(([name, value]) => ({ name, value })),
            body: toBase64(body),
          })
        : session.call("Fetch.continueRequest", { requestId, url: this.#bodies.offer(response) }));
    } catch (error) {
      await cancel(response);
      throw error;
    }
  }
}

/**
 * Over the port a redirect would lead on from there, a cookie would be the port's, and
 * a document's policy would call the port its own.
 */
function needsOwnAddress({ status, headers }: HostResponse, resourceType: string): boolean {
  const isData = /^(?:Image|Media|XHR|Fetch|Font|Script|Stylesheet)$/.test(resourceType);
  const isBound = ([name, value]: readonly [string, string]) =>
    /^set-cookie$/i.test(name) ||
    (!isData && /^content-security-policy/i.test(name) && value.includes("'self'"));
  return (status >= 300 && status < 400) || headers.some(isBound);
}

/** Undefined when the body has to go over the port. */
async function wholeBody(
  { headers, body }: HostResponse,
  limit: number,
): Promise<Uint8Array | undefined> {
  if (body === null) return new Uint8Array();
  if (body instanceof Uint8Array) return body.length <= limit ? body : undefined;
  const length = headers.find(([name]) => /^content-length$/i.test(name))?.[1];
  if (length === undefined ? limit === PIPE_BYTES : Number(length) > limit) return undefined;
  return allBytes(body, limit);
}

function readRequest({ request, frameId, resourceType }: Paused): PausedRequest {
  const parts = (request.postDataEntries ?? []).map(({ bytes = "" }) =>
    Buffer.from(bytes, "base64"),
  );
  return {
    url: request.url,
    method: request.method,
    headers: new Headers(request.headers),
    body: parts.length > 0 ? Buffer.concat(parts) : undefined,
    frameId,
    isDocument: resourceType === "Document",
  };
}

function toBase64(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString("base64");
}
