// The only way to a server. Each answer has a size and a silence after which it ends;
// redirects are left to the caller, so that no token wanders to another host.

import { type IncomingMessage, request as plainRequest, type RequestOptions } from "node:http";
import { request as secureRequest } from "node:https";
import { Readable } from "node:stream";
import type { FetchLike } from "@modelcontextprotocol/sdk/shared/transport.js";
import { valueLimit } from "@orvane/protocol/limited-json";
import { ConnectorFailure } from "./failure.ts";
import type { FindAddresses, ResolvedAddress } from "./server-address.ts";

const MOST_ANSWER_BYTES = 8 * 1024 * 1024;
/** Most requests are made while somebody looks at a page. */
const SILENCE_MS = 20_000;
const bodiless = new Set([204, 205, 304]);

export interface AnswerLimits {
  readonly mostBytes?: number;
  readonly silenceMs?: number;
  /** Hears of an answer that had to be cut off, also where its reader stays silent. */
  readonly onFlood?: (failure: ConnectorFailure) => void;
}

/** `home` is the server that the person named; whatever else is asked, it led to. */
export function guardedFetch(home: URL, find: FindAddresses, limits: AnswerLimits): FetchLike {
  return async (address, init) => {
    const request = new Request(address, init);
    const url = new URL(request.url);
    const addresses = await find(url, home);
    const body = Buffer.from(await request.arrayBuffer());
    return send(url, addresses, { request, body, ...limits });
  };
}

interface Outgoing extends AnswerLimits {
  readonly request: Request;
  readonly body: Buffer;
}

function send(
  url: URL,
  addresses: readonly ResolvedAddress[],
  { request, body, mostBytes = MOST_ANSWER_BYTES, silenceMs = SILENCE_MS, onFlood }: Outgoing,
): Promise<Response> {
  const { method, headers, signal } = request;
  const options: RequestOptions = {
    method,
    signal,
    timeout: silenceMs,
    agent: false,
    headers: { ...Object.fromEntries(headers), "content-length": body.length },
    lookup: (_name, { all }, answer) => {
      const [first] = addresses;
      if (all) answer(null, [...addresses]);
      else answer(null, first?.address ?? "", first?.family);
    },
  };
  return new Promise((resolve, reject) => {
    const start = url.protocol === "https:" ? secureRequest : plainRequest;
    const sent = start(url, options, (answer) => {
      const { statusCode: status = 0 } = answer;
      // No answer can be made of others, and some websites send them to programs.
      if (status < 200 || status > 599) {
        sent.destroy(unreachable(`${url.host} answered with ${status}`));
        return;
      }
      const hasBody = method !== "HEAD" && !bodiless.has(status);
      if (!hasBody) answer.resume();
      const content = hasBody ? Readable.toWeb(limited(answer, mostBytes, onFlood)) : null;
      const lines = Object.entries(answer.headersDistinct).flatMap(([name, values = []]) =>
        values.map((value): [string, string] => [name, value]),
      );
      resolve(new Response(content as ReadableStream<Uint8Array>, { status, headers: lines }));
    });
    sent.on("timeout", () => sent.destroy(unreachable(`${url.host} went silent`)));
    sent.on("error", (error) =>
      reject(
        error instanceof ConnectorFailure || signal.aborted ? error : unreachable(error.message),
      ),
    );
    // Whoever changes to another protocol has ended the connection without an answer.
    sent.on("close", () => reject(unreachable(`${url.host} hung up`)));
    sent.end(body);
  });
}

function unreachable(why: string): ConnectorFailure {
  return new ConnectorFailure("connector_server_unreachable", why);
}

function limited(
  answer: IncomingMessage,
  mostBytes: number,
  onFlood: AnswerLimits["onFlood"],
): Readable {
  let size = 0;
  const isFew = valueLimit();
  const count = async function* () {
    for await (const chunk of answer as AsyncIterable<Buffer>) {
      size += chunk.length;
      if (size > mostBytes || !isFew(chunk)) {
        const failure = new ConnectorFailure(
          "connector_answer_too_large",
          `The server sent more than an answer of ${mostBytes} bytes can hold`,
        );
        onFlood?.(failure);
        throw failure;
      }
      yield chunk;
    }
  };
  return Readable.from(count(), { objectMode: false });
}
