// The way of a page's request into the network. The browser has none of its own:
// whatever a page may reach, the shell fetches, over the address of its choice.

import type { IncomingMessage } from "node:http";
import { request as httpsRequest } from "node:https";
import { isIP } from "node:net";
import { Readable } from "node:stream";
import { withoutBrackets } from "@orvane/protocol/private-address";
import type { HostRequest, HostResponse } from "./host.ts";

/** These belong to one connection, or would ask for what a page can't unpack. */
const ownHeaders = new Set([
  "host",
  "connection",
  "keep-alive",
  "proxy-connection",
  "proxy-authorization",
  "transfer-encoding",
  "te",
  "trailer",
  "upgrade",
  "accept-encoding",
]);

const IDLE_MS = 15_000;
const bodiless = new Set([204, 205, 304]);
/** What comes from elsewhere ends here at the latest. */
const MOST_BYTES = 256 * 1024 * 1024;

export interface PinnedAddress {
  readonly address: string;
  readonly family: 4 | 6;
}

/**
 * Only https. The connection goes to the pinned address, whatever the name resolves to by
 * then; the certificate must be the name's all the same.
 */
export function forwardRequest(
  { url, method, headers, body }: HostRequest,
  pinned: PinnedAddress,
  /** Certificates to trust in place of the usual ones. */
  ca?: string,
): Promise<HostResponse> {
  const target = new URL(url);
  const hostname = withoutBrackets(target.hostname);
  const sent = [...headers].filter(([name]) => !ownHeaders.has(name.toLowerCase()));
  return new Promise((resolve) => {
    const failed = () => resolve({ status: 502, headers: [], body: null });
    const request = httpsRequest({
      host: pinned.address,
      family: pinned.family,
      port: target.port || 443,
      ...(isIP(hostname) ? {} : { servername: hostname }),
      // Node checks the certificate for this name.
      headers: { host: target.host, ...Object.fromEntries(sent) },
      path: target.pathname + target.search,
      method,
      timeout: IDLE_MS,
      agent: false,
      ...(ca && { ca }),
    });
    request.on("timeout", () => request.destroy(new Error(`${target.host} went silent`)));
    request.on("error", failed);
    request.on("response", (response) => {
      const status = response.statusCode ?? 502;
      const hasBody = method !== "HEAD" && !bodiless.has(status);
      if (!hasBody) response.resume();
      resolve({
        status,
        headers: pairs(response.rawHeaders),
        body: hasBody ? (Readable.toWeb(limited(response)) as ReadableStream<Uint8Array>) : null,
      });
    });
    request.end(body);
  });
}

function limited(response: IncomingMessage): Readable {
  let size = 0;
  const count = async function* () {
    for await (const chunk of response as AsyncIterable<Buffer>) {
      size += chunk.length;
      if (size > MOST_BYTES) throw new Error(`An answer of more than ${MOST_BYTES} bytes`);
      yield chunk;
    }
  };
  return Readable.from(count(), { objectMode: false });
}

function pairs(raw: readonly string[]): [string, string][] {
  const made: [string, string][] = [];
  for (let at = 0; at < raw.length; at += 2) made.push([raw[at] ?? "", raw[at + 1] ?? ""]);
  return made;
}
