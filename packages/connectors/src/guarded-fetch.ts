// The only way to a server. All answers of one conversation have a size together, and each has a
// time after which it ends; redirects are left to the caller, so that no token wanders to another
// host.

import { type IncomingMessage, request as plainRequest, type RequestOptions } from "node:http";
import { request as secureRequest } from "node:https";
import { Readable } from "node:stream";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { FetchLike } from "@modelcontextprotocol/sdk/shared/transport.js";
import { valueLimit } from "@orvane/protocol/limited-json";
import { ConnectorFailure } from "./failure.ts";
import type { FindAddresses, ResolvedAddress } from "./server-address.ts";

const MOST_BYTES = 9 * 1024 * 1024;
/** A table of 25,000 rows. Nobody else is served while it is read. */
const MOST_VALUES = 250_000;
/** Most requests are made while somebody looks at a page. */
const LONGEST_MS = 20_000;
const PIECE_BYTES = 4096;
const bodiless = new Set([204, 205, 304]);

export interface AnswerLimits {
  readonly mostBytes?: number;
  readonly longestMs?: number;
  /** Hears of an answer that had to be cut off, also where its reader stays silent. */
  readonly onFlood?: (failure: ConnectorFailure) => void;
}

/** `home` is the server that the person named; whatever else is asked, it led to. */
export function guardedFetch(home: URL, find: FindAddresses, limits: AnswerLimits): FetchLike {
  const all = { bytes: 0, values: 0 };
  return async (address, init) => {
    const request = new Request(address, init);
    const url = new URL(request.url);
    const addresses = await find(url, home);
    const body = Buffer.from(await request.arrayBuffer());
    return send(url, addresses, { request, body, all, ...limits });
  };
}

interface Outgoing extends AnswerLimits {
  readonly request: Request;
  readonly body: Buffer;
  /** What has come in all answers. */
  readonly all: { bytes: number; values: number };
}

function send(
  url: URL,
  addresses: readonly ResolvedAddress[],
  outgoing: Outgoing,
): Promise<Response> {
  const { request, body, longestMs = LONGEST_MS } = outgoing;
  const { method, headers, signal } = request;
  const options: RequestOptions = {
    method,
    signal,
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
      const content = hasBody ? Readable.toWeb(limited(answer, outgoing)) : null;
      const lines = Object.entries(answer.headersDistinct).flatMap(([name, values = []]) =>
        values.map((value): [string, string] => [name, value]),
      );
      resolve(new Response(content as ReadableStream<Uint8Array>, { status, headers: lines }));
    });
    sent.on("error", (error) =>
      reject(
        error instanceof ConnectorFailure || signal.aborted ? error : unreachable(error.message),
      ),
    );
    const end = setTimeout(() => sent.destroy(), longestMs).unref();
    // Whoever changes to another protocol has ended the connection without an answer.
    sent.on("close", () => {
      clearTimeout(end);
      reject(unreachable(`${url.host} hung up`));
    });
    sent.end(body);
  });
}

function unreachable(why: string): ConnectorFailure {
  return new ConnectorFailure("connector_server_unreachable", why);
}

function limited(
  answer: IncomingMessage,
  { all, mostBytes = MOST_BYTES, onFlood }: Outgoing,
): Readable {
  const isFew = valueLimit(MOST_VALUES, all);
  const count = async function* () {
    for await (const chunk of answer as AsyncIterable<Buffer>) {
      all.bytes += chunk.length;
      if (all.bytes > mostBytes || !isFew(chunk)) {
        const failure = new ConnectorFailure(
          "connector_answer_too_large",
          `The server sent more than ${mostBytes} bytes, or ${MOST_VALUES} values`,
        );
        onFlood?.(failure);
        throw failure;
      }
      // Thousands of notes fit into one chunk, and others are served in between.
      for (let at = 0; at < chunk.length; at += PIECE_BYTES) {
        yield chunk.subarray(at, at + PIECE_BYTES);
        await nextTurn();
      }
    }
  };
  return Readable.from(count(), { objectMode: false });
}
