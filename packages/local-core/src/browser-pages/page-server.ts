// Pages of ours that the person's own browser shows, on this machine alone. Only that
// person gets them: others can neither point a name of theirs here nor read along.

import { randomBytes, timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { openOutside } from "../../../../scripts/open-outside.mjs";
import { isOwnConnection } from "./own-connection.ts";

const FORM_LIMIT = 16 * 1024;

export interface PageRequest {
  readonly address: URL;
  /** What was sent; absent when the page is only looked at. */
  readonly form: URLSearchParams | undefined;
  /** A script that bears it may run. */
  readonly nonce: string;
}

export interface PageAnswer {
  readonly status: number;
  readonly html: string;
  /** Where the browser goes instead. */
  readonly location?: string | undefined;
}

/** What was sent can't be answered. */
export class BadRequest extends Error {}

/** `allowed` is what the page may do besides looking as it does. */
export function sendPage(
  response: ServerResponse,
  { status, html, location }: PageAnswer,
  allowed: string,
): void {
  response.writeHead(status, {
    ...(location && { Location: location }),
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy": `default-src 'none'; style-src 'unsafe-inline'; ${allowed}; frame-ancestors 'none'; base-uri 'none'`,
    "Cache-Control": "no-store",
    "Referrer-Policy": "no-referrer",
    "X-Content-Type-Options": "nosniff",
  });
  response.end(html);
}

export class PageServer {
  #server: Server | undefined;
  #origin: Promise<string> | undefined;

  readonly #answer: (request: PageRequest) => Promise<PageAnswer>;
  /** The page for whoever has no business here. */
  readonly #refusal: () => string;

  constructor(answer: (request: PageRequest) => Promise<PageAnswer>, refusal: () => string) {
    this.#answer = answer;
    this.#refusal = refusal;
  }

  /** Where the pages are: at this port, while nobody else has it. */
  start(port = 0): Promise<string> {
    this.#origin ??= this.#listen(port).catch(() => this.#listen(0));
    return this.#origin;
  }

  #listen(port: number): Promise<string> {
    const server = createServer((request, response) => {
      this.#serve(request, response).catch((error) => {
        console.error("[Core] a page for the browser failed:", error);
        response.destroy();
      });
    });
    this.#server = server;
    server.unref();
    return new Promise((resolve, reject) => {
      server.once("error", reject);
      server.listen(port, "127.0.0.1", () =>
        resolve(originOf((server.address() as AddressInfo).port)),
      );
    });
  }

  stop(): void {
    this.#server?.close();
    this.#server?.closeAllConnections();
    this.#server = undefined;
    this.#origin = undefined;
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const origin = originOf(request.socket.localPort ?? 0);
    const nonce = oneTimeSecret();
    const send = (answer: PageAnswer) =>
      sendPage(response, answer, `script-src 'nonce-${nonce}'; form-action 'self'`);
    // The name under which we were called must be ours: others can point theirs here.
    const isCalledByName = `http://${request.headers.host}` === origin;
    const isForeignForm = request.method === "POST" && isLedHere(request);
    if (!isCalledByName || isForeignForm || !isOwnConnection(request.socket)) {
      send({ status: 403, html: this.#refusal() });
      return;
    }
    const form = request.method === "POST" ? await readForm(request) : undefined;
    send(await this.#answer({ address: new URL(request.url ?? "/", origin), form, nonce }));
  }
}

/** `whole`: what a person opens who has to do it by hand. */
export function showInBrowser(address: string, whole = address): void {
  // Only the terminal may show the address: what the console says is also logged.
  openOutside(address).catch(() =>
    process.stderr.write(`[Core] no browser was found. Open this address yourself: ${whole}\n`),
  );
}

/** Whoever reads our address in the list of processes can write a page that sends people here. */
export const isLedHere = ({ headers }: IncomingMessage): boolean =>
  String(headers["sec-fetch-site"]).endsWith("-site");

const originOf = (port: number) => `http://127.0.0.1:${port}`;

export function oneTimeSecret(): string {
  return randomBytes(24).toString("base64url");
}

export function isSameSecret(given: string | null, expected: string): boolean {
  const [left, right] = [Buffer.from(given ?? ""), Buffer.from(expected)];
  return left.length === right.length && timingSafeEqual(left, right);
}

export async function readForm(request: IncomingMessage): Promise<URLSearchParams> {
  let text = "";
  for await (const chunk of request) {
    text += chunk;
    if (text.length > FORM_LIMIT) throw new BadRequest("The form is too large");
  }
  return new URLSearchParams(text);
}
