// What the workbench's pages may reach: our own origins, answered by the shell, and
// what the shell fetches for them from elsewhere.

import type { HostRequest, HostResponse, PagePermission, Profile } from "../host.ts";
import type { DevToolsSession } from "./devtools.ts";
import type { Interception, PausedRequest, Verdict } from "./interception.ts";
import type { ChromiumView } from "./view.ts";

/**
 * A rejection is not caught here: it passes through `#own` or `#fetch` to the interception that
 * asked.
 */
type Handler = (request: HostRequest) => Promise<HostResponse>;

const refusal: Verdict = { kind: "refuse" };

export class ServedProfile implements Profile {
  /**
   * Keyed by origin as `URL` spells it, without path or closing slash. Serving an origin again
   * replaces its handler.
   */
  readonly #handlers = new Map<string, Handler>();
  /**
   * Searched in the order of registration, and the first prefix that matches wins: a short one
   * added early hides a longer one added later.
   */
  readonly #rewrites: { prefix: string; rewrite: (headers: Headers) => Headers }[] = [];
  /**
   * Kept, as grants may come before there is a browser to tell; `start` then hands them over.
   */
  readonly #grants = new Map<string, readonly PagePermission[]>();
  #browser: DevToolsSession | undefined;
  /**
   * Until `serveElsewhere` is called, whatever would be fetched from elsewhere gets an empty 403.
   */
  #elsewhere: Handler = async () => ({ status: 403, headers: [], body: null });

  readonly #interception: Interception;
  /** Answers for views, whose frames are in our windows but none of ours. */
  readonly #openView: (request: PausedRequest) => Promise<Verdict> | undefined;
  readonly #learn: (word: string) => Promise<void>;
  /** A development page server, which the browser may reach by itself. */
  readonly #pageServer: string | undefined;

  constructor(
    interception: Interception,
    openView: (request: PausedRequest) => Promise<Verdict> | undefined,
    learn: (word: string) => Promise<void>,
    pageServer: string | undefined,
  ) {
    this.#interception = interception;
    this.#openView = openView;
    this.#learn = learn;
    this.#pageServer = pageServer;
  }

  serve(origin: string, handler: Handler): void {
    this.#handlers.set(origin, handler);
  }

  serveElsewhere(handler: Handler): void {
    this.#elsewhere = handler;
  }

  addToDictionary(word: string): void {
    this.#learn(word).catch((error) => console.warn("[Windows] the word was not learnt:", error));
  }

  rewriteHeaders(prefix: string, rewrite: (headers: Headers) => Headers): void {
    this.#rewrites.push({ prefix, rewrite });
  }

  grant(origin: string, permissions: readonly PagePermission[]): void {
    this.#grants.set(origin, permissions);
    this.#applyGrants();
  }

  /** What no page's session has caught: workers that several pages share, and the like. */
  async start(browser: DevToolsSession): Promise<void> {
    // Must be set before the grants are applied, as without a browser `#applyGrants` tells nobody.
    this.#browser = browser;
    this.#applyGrants();
    await this.#interception.watch(
      browser,
      async (request) => (await this.#own(request)) ?? refusal,
    );
  }

  /** `mayShow` decides about new documents in the page's frames. */
  async watchPage(
    session: DevToolsSession,
    mayShow: (frameId: string, url: string) => boolean,
  ): Promise<void> {
    await this.#interception.watch(session, async (request) => {
      const { url, frameId, isDocument } = request;
      // Asked before `#own`, so that even a document from an origin with a handler stays out of a
      // frame that may not show it. A request without a frame skips the question.
      if (isDocument && frameId && !mayShow(frameId, url)) return { kind: "stay" };
      // Unlike the browser's session, a page may go on to `#fetch` when nobody here claims the
      // request.
      return (await this.#own(request)) ?? this.#fetch(request);
    });
  }

  async watchView(session: DevToolsSession, view: ChromiumView): Promise<void> {
    await this.#interception.watch(session, (request) => view.decide(request));
  }

  /**
   * Undefined means that no one here claims the request, and the caller decides what follows.
   * Handlers come first, so one registered for the page server's origin would answer in its place.
   */
  async #own(request: PausedRequest): Promise<Verdict | undefined> {
    const { origin } = new URL(request.url);
    const handler = this.#handlers.get(origin);
    if (handler) return { kind: "answer", response: await handler(request) };
    if (this.#pageServer && origin === this.#pageServer) return { kind: "pass" };
    return this.#openView(request);
  }

  async #fetch(request: PausedRequest): Promise<Verdict> {
    const { url } = request;
    // Plain http is refused as well, before any handler sees it.
    if (!/^https:/i.test(url)) return refusal;
    const rewrite = this.#rewrites.find(({ prefix }) => url.startsWith(prefix))?.rewrite;
    // The rewritten headers go into a copy of the request below. With no matching prefix they pass
    // on as they came.
    const headers = rewrite ? rewrite(request.headers) : request.headers;
    return { kind: "answer", response: await this.#elsewhere({ ...request, headers }) };
  }

  #applyGrants(): void {
    const names = {
      microphone: "audioCapture",
      clipboardWrite: "clipboardSanitizedWrite",
    } as const;
    // Every origin is told again each time, also those granted before.
    for (const [origin, permissions] of this.#grants) {
      this.#browser?.tell("Browser.grantPermissions", {
        origin,
        permissions: permissions.map((permission) => names[permission]),
      });
    }
  }
}
