// The core for people at other computers: its pages for their browsers, its files, and
// one connection for each application. Nobody is let in by where they come from.

import { chmodSync, mkdirSync, statSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { createCore } from "@orvane/local-core";
import {
  BadRequest,
  isLedHere,
  readForm,
  sendPage,
} from "@orvane/local-core/browser-pages/page-server";
import type { Caller } from "@orvane/local-core/caller";
import type { LocalCore } from "@orvane/local-core/core";
import { CoreFailureError } from "@orvane/local-core/failure";
import { belongsHere, inviterOf } from "@orvane/local-core/house-rules";
import { endOf } from "@orvane/local-core/sign-in/ended-sign-ins";
import { personFrom } from "@orvane/local-core/sign-in/enter";
import { hashOf } from "@orvane/local-core/sign-in/entry-codes";
import { expiredPage } from "@orvane/local-core/sign-in/page";
import { linkScheme } from "@orvane/protocol/app-links";
import {
  MOST_CALL_BYTES,
  PROTOCOL_HEADER,
  SERVICE_LINK_PATH,
  SERVICE_PROTOCOL,
  SIGN_IN_HEADER,
} from "@orvane/protocol/core-messages";
import { normalizeLocale } from "@orvane/protocol/i18n/locales";
import { invitationLink } from "@orvane/protocol/invitation";
import { type WebSocket, WebSocketServer } from "ws";
import { serveClient } from "./client.ts";
import { closeWished } from "./closing.ts";
import { Entrance, type SignIn } from "./entrance.ts";
import { codeFrom, keepLink } from "./kept-links.ts";
import type { ServiceOptions } from "./options.ts";
import { closedPage, codePage, entryPage, invitationPage, placePage } from "./pages.ts";
import { createSecureServer } from "./secure-server.ts";
import { Shares } from "./shares.ts";
import { Strangers } from "./strangers.ts";

/** Who is silent for some beats has gone, and others are to see it soon. */
const BEAT_MS = 5000;
/**
 * Counted on the beat: silence raises the count to 1, 2 and 3 with a ping each time, and the
 * fourth beat ends the connection. That is 15 to 20 seconds after the last sign.
 */
const SILENT_BEATS = 3;
/**
 * For HTTP sockets on which nothing moves in either direction.
 */
const SILENCE_MS = 60_000;
/**
 * Whoever has said nothing whole by then, not even what they want, is kept no longer. When
 * a thousand people come back at once, the last of them need some of it.
 */
const HEAD_MS = 20_000;
/**
 * How long a refused sender has to take in the answer before the socket is destroyed.
 */
const LAST_WORD_MS = 5000;
/**
 * Read, write and enter for the owner, nothing for group and others.
 */
const OWNER_ONLY = 0o700;

export interface ServiceStart extends ServiceOptions {
  readonly version: string;
  readonly stage: string;
}

/**
 * `open` makes one and `close` ends it. Plain requests go through #answer and upgrades through
 * #connect. Both find the account by the bearer token in #signInOf, and connections, media and
 * uploads are also held to the account's share.
 */
export class Service {
  readonly entrance: Entrance;
  /**
   * With `noServer`, upgrades come to #connect first, so nothing becomes a WebSocket before its
   * sign-in has been checked.
   */
  readonly sockets = new WebSocketServer({
    noServer: true,
    maxPayload: MOST_CALL_BYTES,
    perMessageDeflate: false,
  });
  readonly #server: HttpServer;
  /**
   * Bounds what one account uses at once: `hasRoom` for connections, `request` for media and
   * uploads.
   */
  readonly #shares: Shares;
  /**
   * Told of each new socket and request, and of the sockets on which somebody turned out to be
   * signed in.
   */
  readonly #strangers = new Strangers();
  /** For how many beats each application has been silent, and since when. */
  readonly #silence = new Map<WebSocket, { readonly beats: number; readonly since: number }>();
  readonly #beat: NodeJS.Timeout;

  readonly core: LocalCore;
  readonly #options: ServiceStart;

  private constructor(core: LocalCore, server: HttpServer, options: ServiceStart) {
    this.core = core;
    this.#server = server;
    this.#options = options;
    this.entrance = new Entrance(core);
    this.#shares = new Shares((accountId) => inviterOf(core.store, accountId));
    const answer = (request: IncomingMessage, response: ServerResponse) => {
      this.#strangers.ask(request);
      this.#answer(request, response).catch((error) => {
        console.warn("[Service] a request failed:", (error as Error).message);
        // Once the head is out, the status can't change any more. Cutting the line shows the
        // client that the body is incomplete.
        if (response.headersSent) response.destroy();
        else response.writeHead(error instanceof BadRequest ? 400 : 500).end();
      });
    };
    this.#server.on("request", answer);
    // With TLS, a request's socket is the one that "secureConnection" hands out. "connection"
    // would give the raw one below it, which #signInOf never reports as known.
    this.#server.on(options.tls ? "secureConnection" : "connection", (socket: Socket) =>
      this.#strangers.come(socket),
    );
    this.#server.timeout = SILENCE_MS;
    this.#server.on("upgrade", (request, socket: Socket, head) =>
      this.#connect(request, socket, head),
    );
    this.#beat = setInterval(() => {
      this.#dropSilent();
      core.attempt(() => closeWished(core));
    }, BEAT_MS);
    // Done once at the start as well, so that it needn't wait for the first beat.
    core.attempt(() => closeWished(core));
  }

  static async open(options: ServiceStart): Promise<Service> {
    const { dataDir, version, stage, toolHosts, accountKey } = options;
    // Comes before anything else, so that the core finds a folder that is already closed to others
    // where that is possible.
    closeFolder(dataDir);
    const config = { v2DataDir: dataDir, stage, version, build: 100, systemLanguages: ["en"] };
    // An address that is taken is found out before the core touches any data.
    const server = await listen(options);
    try {
      const core = await createCore({ ...config, isShared: true, toolHosts, accountKey });
      return new Service(core, server, options);
    } catch (error) {
      // Otherwise the port would stay taken by a server without a core.
      server.close();
      throw error;
    }
  }

  get port(): number {
    return (this.#server.address() as AddressInfo).port;
  }

  get origin(): string {
    const { origin, port } = this.#options;
    // With port 0 the system picks a free one. An origin ending in ":0" then gets the real number,
    // such as ":40123", so that links lead back here. This needs a listening server.
    return port === 0 ? origin.replace(/:0$/, `:${this.port}`) : origin;
  }

  async close(): Promise<void> {
    clearInterval(this.#beat);
    // Upgraded sockets have left the HTTP server's care: closeAllConnections doesn't end them, so
    // they are terminated here.
    for (const client of this.sockets.clients) client.terminate();
    this.#server.close();
    this.#server.closeAllConnections();
    // Has to come before the shutdown, as the entrance works on the core.
    this.entrance.writeUses();
    await this.core.shutdown();
  }

  #dropSilent(): void {
    for (const client of this.sockets.clients) {
      // Nobody is heard while we don't listen.
      const { beats, since } = (!client.isPaused && this.#silence.get(client)) || {
        beats: 0,
        since: Date.now(),
      };
      // The count goes up on each beat and back to 0 with whatever arrives. `since` stays at the
      // time of the last sign, which the close handler in #connect needs. For a paused client both
      // start afresh on each beat.
      this.#silence.set(client, { beats: beats + 1, since });
      if (beats >= SILENT_BEATS) client.terminate();
      else client.ping();
    }
  }

  #isAllowed({ remoteAddress = "" }: Socket): boolean {
    const { proxy } = this.#options;
    return proxy === undefined || remoteAddress.replace(/^::ffff:/, "") === proxy;
  }

  /** The address as the proxy in front saw it: what others wrote before that is anybody's word. */
  #addressOf({ headers, socket }: IncomingMessage): string {
    // With TLS of our own, people connect directly, and the header would be their own claim.
    const seen = this.#options.tls ? undefined : headers["x-forwarded-for"];
    const last = String(seen ?? "")
      .split(",")
      .at(-1)
      ?.trim();
    // A missing header has become an empty string here, so `||` is needed to fall back to the
    // socket's address.
    return (last || socket.remoteAddress) ?? "";
  }

  /**
   * Besides finding the sign-in, this marks the socket as known, so it is more than a lookup. A
   * missing or malformed token gives undefined, like an unknown one.
   */
  #signInOf(request: IncomingMessage): SignIn | undefined {
    const token = tokenIn(request);
    const signIn = token && this.entrance.signInOf(token, this.#addressOf(request));
    if (!signIn) return undefined;
    this.#strangers.know(request.socket);
    return signIn;
  }

  #connect(request: IncomingMessage, socket: Socket, head: Buffer): void {
    // A reset line emits "error", which without a listener would bring the whole process down.
    socket.on("error", () => socket.destroy());
    const speaksOurs = request.headers[PROTOCOL_HEADER] === String(SERVICE_PROTOCOL);
    const isLink = speaksOurs && request.url === SERVICE_LINK_PATH && this.#isAllowed(socket);
    const signIn = isLink ? this.#signInOf(request) : undefined;
    const share = signIn && this.#shares.of(signIn.accountId);
    // No share means that nobody is signed in, and a share without room that the account has too
    // many connections. Both end here, before the upgrade.
    if (!signIn || !share?.hasRoom) {
      const end = isLink ? endOf(this.core.store, hashOf(tokenIn(request))) : undefined;
      // The order matters. A wrong protocol comes first, whatever the token. A share exists only
      // after a sign-in, so having one here means there is no room. What remains is 410 for a
      // deleted account and 401 for the rest, a wrong path or address included.
      const status = !speaksOurs
        ? "426 Upgrade Required"
        : share
          ? "429 Too many applications of this account are connected"
          : end === "deleted"
            ? "410 Gone"
            : "401 Unauthorized";
      // The service's own protocol number goes along with each refusal, and the second header
      // tells a sign-in that has ended from one that is simply unknown.
      const own = `${PROTOCOL_HEADER}: ${SERVICE_PROTOCOL}${end ? `\r\n${SIGN_IN_HEADER}: ended` : ""}`;
      // An upgrade comes without a response object, so the answer is written by hand.
      socket.end(`HTTP/1.1 ${status}\r\n${own}\r\nConnection: close\r\n\r\n`);
      // The other side may never close its own.
      setTimeout(() => socket.destroy(), LAST_WORD_MS).unref();
      return;
    }
    this.sockets.handleUpgrade(request, socket, head, (client) => {
      const hear = () => this.#silence.set(client, { beats: 0, since: Date.now() });
      hear();
      // A part of something long is a sign as well.
      socket.on("data", hear);
      const caller = serveClient(this.core, signIn.handle, client, socket, share);
      client.on("close", () => {
        socket.off("data", hear);
        // Read before the entry is deleted. A beat soon after the last sign already makes the
        // count 1, so only 2 shows that a ping went unanswered until the next beat.
        const { beats = 0, since = 0 } = this.#silence.get(client) ?? {};
        this.#silence.delete(client);
        // A whole beat has passed without an answer.
        if (beats > 1) this.core.readWhenSeen.notSince(caller, since);
      });
    });
  }

  /**
   * Tries the paths in turn, and what matches none of them goes to #showPage, which ends in a 404.
   * A known path with the wrong method, such as a GET on an upload, ends there too.
   */
  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = readAddress(request.url, this.origin);
    const { pathname } = address;
    if (!this.#isAllowed(request.socket)) return void response.writeHead(403).end();
    if (pathname.startsWith("/_media/")) return this.#sendMedia(request, response);
    // A handle has the length and characters of a UUID. Anything else doesn't count as an upload.
    const [, handle] = /^\/api\/uploads\/([\da-f-]{36})$/.exec(pathname) ?? [];
    if (handle && request.method === "PUT") return this.#receive(request, response, handle);
    if (pathname === "/api/token" && request.method === "POST")
      return this.#giveToken(request, response);
    const [, checked] = /^\/api\/invites\/([\w-]{3,64})$/.exec(pathname) ?? [];
    if (checked) {
      // The token is optional here. With it, a used-up invitation still counts as valid for
      // somebody who joined by it.
      const admission = this.entrance.look(checked, this.#signInOf(request)?.accountId);
      // A refusal is a full answer to the question, hence 200 and not an error status.
      if (admission.kind === "refused")
        return sendJson(response, 200, { valid: false, refusal: admission.refusal });
      // Spreading `false` adds nothing, so `signs_in` appears only where the code belongs to a
      // known person.
      const signsIn = admission.kind === "known" && { signs_in: admission.person.email };
      return sendJson(response, 200, { valid: true, ...signsIn });
    }
    return this.#showPage(request, response, address);
  }

  async #showPage(
    request: IncomingMessage,
    response: ServerResponse,
    { pathname, search, searchParams }: URL,
  ): Promise<void> {
    // From "de-AT,de;q=0.9" this takes "de-AT", the first language named.
    const locale = normalizeLocale(request.headers["accept-language"]?.split(/[,;]/, 1)[0]);
    // Digits only, because the port goes into a response header and an address.
    const returnPort = /^\d{1,5}$/.exec(searchParams.get("port") ?? "")?.[0];
    // Browsers may apply form-action to the redirect after a form as well, so the application's
    // port has to be listed or the way back would be blocked.
    const back = returnPort ? ` http://127.0.0.1:${returnPort}` : "";
    const show = (status: number, html: string, location?: string) =>
      sendPage(response, { status, html, location }, `form-action 'self'${back}`);
    const appScheme = linkScheme(this.#options.stage);
    const [, invited] = /^\/app\/join\/([\w-]{3,64})$/.exec(pathname) ?? [];
    if (invited) {
      const admission = this.entrance.look(invited);
      const link = invitationLink(this.origin, invited);
      // Any page may lead here. With too many cookies, the browser's next visit would fail.
      const isKnown = admission.kind !== "refused" || admission.refusal !== "unknown";
      const kept = isKnown ? keepLink(response, invited, this.origin) : "";
      const appLink = `${appScheme}://app/join/${kept}?service=${encodeURIComponent(this.origin)}`;
      const status = admission.kind === "refused" ? 410 : 200;
      return show(status, invitationPage({ locale, admission, link, appLink }));
    }
    // Links that people pass on, to a conversation or a page of the workspace, or to the service itself.
    const place =
      pathname === "/" ? pathname : /^\/app(\/(?:w|chat|members)\/.+)$/.exec(pathname)?.[1];
    // The rest of the path and the query are kept: "/app/chat/7?a=1" becomes "app/chat/7?a=1"
    // behind the application's scheme.
    if (place) return show(200, placePage(locale, `${appScheme}://app${place}${search}`));
    const [state, challenge] = [searchParams.get("state"), searchParams.get("challenge")];
    // Without state, challenge and port there is no application to return to, so sign-in can't
    // begin.
    if (pathname !== "/app/sign-in" || !state || !challenge || !returnPort)
      return show(404, expiredPage(locale));

    // Takes the code off the end of whatever was pasted: "/app/join/abc-123" gives "abc-123".
    const given = /[\w-]*$/.exec(searchParams.get("invite")?.trim() ?? "")?.[0] ?? "";
    const entry = codeFrom(request, given);
    // What is pasted goes on to a port that whoever led them here may have chosen.
    const mayAsk = !isLedHere(request);
    if (entry === "")
      return mayAsk ? show(200, codePage(locale, searchParams)) : show(404, expiredPage(locale));
    const admission = this.entrance.look(entry);
    const returnTo = (answer: Record<string, string>) =>
      `http://127.0.0.1:${returnPort}/signed-in?${new URLSearchParams({ ...answer, state })}`;
    // The addresses that the application has accounts under: one of those may follow the invitation.
    const accounts = searchParams.getAll("account");
    const isInvitation = admission.kind === "invited" || admission.kind === "refused";
    // Refused invitations go back as well, since an account that joined by one may still use it. A
    // POST passes by, as it carries the filled-in form.
    if (request.method === "GET" && isInvitation && accounts.length > 0)
      return show(303, "", returnTo({ invite: entry }));
    if (admission.kind === "refused") {
      const { refusal } = admission;
      const page = mayAsk ? codePage(locale, searchParams, refusal) : closedPage(locale, refusal);
      return show(410, page);
    }
    // Looking at the page changes nothing. Only a POST goes on to grant a code.
    if (request.method !== "POST") return show(200, entryPage({ locale, admission, accounts }));
    const typed = personFrom(await readForm(request));
    const problem = this.entrance.refusalOf(entry, typed);
    // The form comes back with what was typed and the reason.
    if (problem) return show(422, entryPage({ locale, admission, accounts, typed, problem }));
    // The code is bound to the application's challenge, and #giveToken gives a token for it only
    // with the verifier. The 303 makes the browser go on with a GET.
    return show(303, "", returnTo({ code: this.entrance.grant(entry, typed, challenge) }));
  }

  async #giveToken(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const asked = await readForm(request);
    // Missing fields become empty strings, so the exchange decides on them as on wrong ones.
    const [code = "", verifier = "", device = ""] = ["code", "verifier", "device"].map(
      (name) => asked.get(name) ?? "",
    );
    const locale = asked.get("locale");
    const token = this.entrance.exchange(code, verifier, {
      device: device.slice(0, 300),
      address: this.#addressOf(request),
      // Older applications don't tell theirs.
      ...(locale !== null && {
        language: {
          locale: normalizeLocale(locale),
          choice: asked.get("choice"),
          choiceAgeMs: Number(asked.get("choice_age_ms")) || 0,
        },
      }),
    });
    // A failed exchange gets 403 and an empty object, without a reason.
    sendJson(response, token ? 200 : 403, token ?? {});
  }

  /** What comes beside the connections, under an account as well. */
  async #serve(
    request: IncomingMessage,
    response: ServerResponse,
    answer: (caller: Caller) => Promise<void>,
  ): Promise<void> {
    const signIn = this.#signInOf(request);
    // Closing the connection spares reading an upload that nobody will take.
    if (!signIn) return void response.writeHead(401, { Connection: "close" }).end();
    const share = this.#shares.of(signIn.accountId);
    // The work runs inside the share's request, so it counts until `answer` has settled. The
    // caller leaves in `finally`, also when the answer fails. False means that it didn't run at
    // all.
    const isTaken = await share.request(async () => {
      const caller = this.core.join(signIn.handle, () => request.destroy());
      await answer(caller).finally(() => this.core.leave(caller));
    });
    if (!isTaken) refuse(response, 429, "too_many_requests", "Too many requests at once");
  }

  #sendMedia(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { core } = this;
    return this.#serve(request, response, async (caller) => {
      const range = request.headers.range ?? null;
      const media = await core.fetchMedia(null, request.url ?? "", range, "", caller);
      const { streamId } = media;
      // Files come from other people. As attachments of a fixed type they are downloaded, not run
      // as pages under this origin.
      response.writeHead(media.status, {
        "Content-Type": media.contentType,
        "Cache-Control": "private, no-store",
        "X-Content-Type-Options": "nosniff",
        "Content-Disposition": "attachment",
        ...(media.contentRange && { "Content-Range": media.contentRange }),
        ...(media.acceptRanges && { "Accept-Ranges": media.acceptRanges }),
        ...(media.contentLength !== undefined && { "Content-Length": media.contentLength }),
      });
      if (!streamId) return void response.end();
      if (request.method === "HEAD") {
        // fetchMedia has already opened the stream, so it has to be closed even though no body is
        // sent.
        core.closeMedia(streamId);
        return void response.end();
      }
      // The pipeline waits for slow readers and fails when the client goes away. In both cases the
      // stream is closed at the end.
      await pipeline(Readable.from(chunksOf(core, streamId)), response).finally(() =>
        core.closeMedia(streamId),
      );
    });
  }

  #receive(request: IncomingMessage, response: ServerResponse, handle: string): Promise<void> {
    return this.#serve(request, response, async ({ accountId = "" }) => {
      // Asked before the body is read, so that a refused file takes up no space.
      if (!belongsHere(this.core.store, accountId))
        return refuse(response, 403, "forbidden", "Only members of a workspace can send files");
      try {
        await this.core.arrivals.receive(accountId, handle, request);
        response.writeHead(204).end();
      } catch (error) {
        // Other errors go on to the handler in the constructor, which answers 500.
        if (!(error instanceof CoreFailureError)) throw error;
        const { code, message, retryable } = error.failure;
        // 503 invites another try, while 413 tells that the same file won't get in later either.
        refuse(response, retryable ? 503 : 413, code, message);
      }
    });
  }
}

/** Other users of this computer read nothing in it, whoever made it. */
function closeFolder(path: string): void {
  // The mode counts only for folders made here. One that exists keeps its own, which is why it is
  // checked next.
  mkdirSync(path, { recursive: true, mode: OWNER_ONLY });
  // The mask drops the bits for the file type: 0o40755 becomes 0o755, which isn't 0o700, so the
  // folder gets closed.
  if ((statSync(path).mode & 0o777) === OWNER_ONLY) return;
  try {
    // Fails where the folder belongs to somebody else. The service then starts all the same, with
    // a warning.
    chmodSync(path, OWNER_ONLY);
  } catch (error) {
    console.warn(`[Service] others may read ${path}:`, (error as Error).message);
  }
}

type HttpServer = ReturnType<typeof createServer | typeof createSecureServer>;

function listen({ tls, port, host }: ServiceStart): Promise<HttpServer> {
  // The limit on heads is checked every ten seconds, so a slow one may last up to about 30 instead
  // of 20.
  const patience = {
    // A large file on a slow line takes its time, as long as it moves.
    requestTimeout: 0,
    headersTimeout: HEAD_MS,
    connectionsCheckingInterval: HEAD_MS / 2,
  };
  const server = tls
    ? createSecureServer(tls, { ...patience, handshakeTimeout: HEAD_MS })
    : createServer(patience);
  return new Promise((resolve, reject) => {
    // A port that is taken is reported as an event, not thrown. This turns it into the failure of
    // `open`.
    server.once("error", reject);
    server.listen(port, host, () => resolve(server));
  });
}

/**
 * Accepts 20 to 100 letters, digits, "_" or "-" after "Bearer ". Anything else gives an empty
 * string, which counts as no token.
 */
const tokenIn = ({ headers }: IncomingMessage): string =>
  /^Bearer ([\w-]{20,100})$/.exec(headers.authorization ?? "")?.[1] ?? "";

/** Whatever else was to come isn't read. Closed at once, the line would take the answer along. */
function refuse(response: ServerResponse, status: number, code: string, message: string): void {
  const body = JSON.stringify({ code, message });
  // The length tells the client where the answer ends, since `end` isn't called.
  response.writeHead(status, {
    "Content-Type": "application/json",
    "Content-Length": Buffer.byteLength(body),
    Connection: "close",
  });
  response.write(body);
  // The timer doesn't keep the process alive on its own.
  setTimeout(() => response.destroy(), LAST_WORD_MS).unref();
}

/**
 * The next chunk is read when the response asks for it, so a large file isn't gathered in memory.
 */
async function* chunksOf(core: LocalCore, streamId: string): AsyncGenerator<Uint8Array> {
  for (;;) {
    const chunk = await core.readMedia(streamId);
    if (!chunk) return;
    yield chunk;
  }
}

function readAddress(path: string | undefined, origin: string): URL {
  // Joined as text on purpose: resolved against the origin, a path such as "//other/x" would name
  // another host. The error thrown becomes a 400.
  if (!path?.startsWith("/") || !URL.canParse(origin + path)) throw new BadRequest("no address");
  return new URL(origin + path);
}

function sendJson(response: ServerResponse, status: number, value: object): void {
  // Answers may hold a token, so no cache is to keep them.
  response.writeHead(status, { "Content-Type": "application/json", "Cache-Control": "no-store" });
  response.end(JSON.stringify(value));
}
