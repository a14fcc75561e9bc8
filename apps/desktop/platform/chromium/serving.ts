// Our own origins. The browser stops every request to them, from any frame or
// worker, and waits for our answer; nothing of it reaches a network.

import type { HostRequest, HostResponse, PagePermission, Profile } from "../host.ts";
import type { DevToolsSession, ProtocolRecord } from "./devtools.ts";

type Handler = (request: HostRequest) => Promise<HostResponse>;

/**
 * The protocol takes a body only whole. A player that asks for all the rest of a
 * film gets this much, and asks again where that ended.
 */
const RANGE_PIECE = 2 * 1024 * 1024;

export class ServedProfile implements Profile {
  private readonly handlers = new Map<string, Handler>();
  private readonly rewrites: { prefix: string; rewrite: (headers: Headers) => Headers }[] = [];
  private readonly grants = new Map<string, readonly PagePermission[]>();
  private browser: DevToolsSession | undefined;

  /** `mayNavigate` decides about documents of other origins in our windows. */
  constructor(private readonly mayNavigate: (frameId: string, url: string) => boolean) {}

  serve(origin: string, handler: Handler): void {
    this.handlers.set(origin, handler);
  }

  rewriteHeaders(prefix: string, rewrite: (headers: Headers) => Headers): void {
    this.rewrites.push({ prefix, rewrite });
    this.intercept();
  }

  grant(origin: string, permissions: readonly PagePermission[]): void {
    this.grants.set(origin, permissions);
    this.applyGrants();
  }

  async start(browser: DevToolsSession): Promise<void> {
    this.browser = browser;
    browser.on("Fetch.requestPaused", (paused) => void this.answer(browser, paused));
    this.applyGrants();
    await this.intercept();
  }

  private async intercept(): Promise<void> {
    const patterns = [
      { urlPattern: "https://*.localhost/*" },
      { urlPattern: "*", resourceType: "Document" },
      ...this.rewrites.map(({ prefix }) => ({ urlPattern: `${prefix}*` })),
    ];
    await this.browser?.call("Fetch.enable", { patterns }).catch(() => undefined);
  }

  private applyGrants(): void {
    const names = {
      microphone: "audioCapture",
      clipboardWrite: "clipboardSanitizedWrite",
    } as const;
    for (const [origin, permissions] of this.grants) {
      this.browser?.tell("Browser.grantPermissions", {
        origin,
        permissions: permissions.map((permission) => names[permission]),
      });
    }
  }

  private async answer(browser: DevToolsSession, paused: ProtocolRecord): Promise<void> {
    const { requestId, request } = paused;
    const origin = new URL(request.url).origin;
    const handler = this.handlers.get(origin);
    if (!handler) {
      this.passOrRefuse(browser, paused);
      return;
    }
    try {
      const headers = new Headers(request.headers);
      const response = await handler({ url: request.url, method: request.method, headers });
      const { status, body, responseHeaders } = await wholeResponse(response);
      await browser.call("Fetch.fulfillRequest", {
        requestId,
        responseCode: status,
        responseHeaders,
        body: Buffer.from(body.buffer, body.byteOffset, body.byteLength).toString("base64"),
      });
    } catch (error) {
      console.warn("[Windows] a page's request was not answered:", origin, error);
      browser.tell("Fetch.failRequest", { requestId, errorReason: "Failed" });
    }
  }

  private passOrRefuse(
    browser: DevToolsSession,
    { requestId, request, resourceType, frameId }: ProtocolRecord,
  ): void {
    const { url } = request;
    if (/^https:\/\/[^/]*\.localhost(:|\/)/.test(url)) {
      browser.tell("Fetch.failRequest", { requestId, errorReason: "AddressUnreachable" });
      return;
    }
    if (resourceType === "Document" && !this.mayNavigate(frameId, url)) {
      // "No content" leaves the present document where it is.
      browser.tell("Fetch.fulfillRequest", { requestId, responseCode: 204 });
      return;
    }
    const rewrite = this.rewrites.find(({ prefix }) => url.startsWith(prefix))?.rewrite;
    const headers =
      rewrite &&
      [...rewrite(new Headers(request.headers))].map(([name, value]) => ({ name, value }));
    browser.tell("Fetch.continueRequest", { requestId, ...(headers && { headers }) });
  }
}

interface WholeResponse {
  readonly status: number;
  readonly responseHeaders: { name: string; value: string }[];
  readonly body: Uint8Array;
}

async function wholeResponse({ status, headers, body }: HostResponse): Promise<WholeResponse> {
  const responseHeaders = headers.map(([name, value]) => ({ name, value }));
  if (body === null || body instanceof Uint8Array) {
    return { status, responseHeaders, body: body ?? new Uint8Array() };
  }
  const limit = status === 206 ? RANGE_PIECE : Number.POSITIVE_INFINITY;
  const { bytes, complete } = await read(body, limit);
  return {
    status,
    responseHeaders: complete ? responseHeaders : shortened(responseHeaders, bytes.length),
    body: bytes,
  };
}

async function read(stream: ReadableStream<Uint8Array>, limit: number) {
  const reader = stream.getReader();
  const chunks: Uint8Array[] = [];
  let length = 0;
  while (length < limit) {
    const { done, value } = await reader.read();
    if (done) return { bytes: Buffer.concat(chunks), complete: true };
    chunks.push(value);
    length += value.length;
  }
  await reader.cancel();
  return { bytes: Buffer.concat(chunks), complete: false };
}

/** The headers of a range that ends where our piece does. */
function shortened(headers: { name: string; value: string }[], length: number) {
  return headers.map(({ name, value }) => {
    if (/^content-length$/i.test(name)) return { name, value: String(length) };
    const range = /^content-range$/i.test(name) ? /^bytes (\d+)-\d+(\/.*)$/.exec(value) : null;
    return range
      ? { name, value: `bytes ${range[1]}-${Number(range[1]) + length - 1}${range[2]}` }
      : { name, value };
  });
}
