// Bodies on their way to the browser. The debugging pipe takes messages of a limited
// size, and all else waits behind them: what is large comes over a port that only
// this machine reaches, under a name that nobody can guess and that works once.

import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import type { HostResponse } from "../host.ts";

/**
 * A page that drops its request in this moment never comes for the body. A browser with much
 * to do comes late.
 */
const WAIT_MS = 2 * 60_000;

const HOST = "body.localhost";

/**
 * These say how the bytes travel, or would belong to the port's own address: its cookies, and a
 * password that the browser would ask for in the name of this machine.
 */
const ownHeaders = /^(?:connection|keep-alive|transfer-encoding|set-cookie|www-authenticate)$/i;

interface Offer {
  readonly response: HostResponse;
  readonly late: NodeJS.Timeout;
}

export class BodyServer {
  readonly #offers = new Map<string, Offer>();
  readonly #server = createServer((request, answer) => this.#answer(request, answer));

  /** Serves every browser of this run. Its names lead to this machine. */
  async start(): Promise<void> {
    if (this.#server.listening) return;
    this.#server.unref();
    await once(this.#server.listen(0, "127.0.0.1"), "listening");
  }

  /** Where all bodies are. */
  get origins(): string {
    return this.#originOf("*");
  }

  #originOf(name: string): string {
    return `http://${name}.${HOST}:${(this.#server.address() as AddressInfo).port}`;
  }

  /**
   * The address under which the browser gets this response. Each has an origin of its own:
   * to one alone, browsers open six connections, and a film that rests keeps its own.
   */
  offer(response: HostResponse): string {
    const name = randomUUID();
    const late = setTimeout(() => {
      this.#offers.delete(name);
      void cancel(response);
    }, WAIT_MS).unref();
    this.#offers.set(name, { response, late });
    return `${this.#originOf(name)}/`;
  }

  isOffered(url: string): boolean {
    const { origin, hostname } = new URL(url);
    const name = nameIn(hostname);
    return this.#offers.has(name) && origin === this.#originOf(name);
  }

  #answer(request: IncomingMessage, answer: ServerResponse): void {
    const name = nameIn(request.headers.host);
    const offer = this.#offers.get(name);
    this.#offers.delete(name);
    clearTimeout(offer?.late);
    request.resume();
    if (!offer) {
      request.socket.destroy();
      return;
    }
    const { status, headers, body } = offer.response;
    answer.sendDate = false;
    // Nobody comes to this address again.
    answer.shouldKeepAlive = false;
    try {
      answer.writeHead(status, headers.filter(([header]) => !ownHeaders.test(header)).flat());
    } catch (error) {
      console.warn("[Windows] an answer can't be sent:", error);
      request.socket.destroy();
      void cancel(offer.response);
      return;
    }
    if (!(body instanceof ReadableStream)) {
      answer.end(body);
      return;
    }
    const stream = Readable.fromWeb(body as Parameters<typeof Readable.fromWeb>[0]);
    // A page that wants no more closes the connection, and so the stream.
    answer.on("close", () => stream.destroy());
    stream.on("error", () => answer.destroy());
    stream.pipe(answer);
  }
}

const nameIn = (host = "") => host.split(".", 1)[0] ?? "";

export async function cancel({ body }: HostResponse): Promise<void> {
  if (body instanceof ReadableStream && !body.locked) await body.cancel().catch(() => undefined);
}
