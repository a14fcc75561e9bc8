// A tool server on the loopback address, with the sign-in that the protocol describes.
// Tests make it slow, lying or greedy by changing what it answers.

import { createHash, randomUUID } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

type Json = Readonly<Record<string, unknown>>;
/**
 * The result is unknown, so a test may return a malformed answer, or a promise that settles late
 * or never.
 */
type CallHandler = (name: string, input: Json) => unknown;

const noteTool = {
  name: "create_page",
  description: "Writes a page",
  inputSchema: {
    type: "object",
    properties: { title: { type: "string" }, body: { type: "string" } },
    required: ["title"],
  },
};

/**
 * Its public fields are read anew at each request, so a test can change one between two calls and
 * the next answer follows it. A sign-in passes from #codes to accessTokens: /authorize stores a
 * code, /token trades it for tokens, and #speak lets in whoever brings one of them.
 */
export class TestToolServer {
  tools: unknown[] = [noteTool];
  /** Whoever is told of one asks for the rest of the list. */
  nextPage: string | undefined;
  /** Whether it wants somebody's authorisation. */
  needsSignIn = true;
  /**
   * When true, the way back from /authorize also carries the issuer as "iss".
   */
  saysWhoItIs = false;
  /** What its records say beyond, or instead of, the usual. */
  metadata: Json = {};
  /**
   * By default it echoes the call: create_page with {"title":"A"} gives the text create_page:
   * {"title":"A"}.
   */
  answer: CallHandler = (name, input) => ({
    content: [{ type: "text", text: `${name}: ${JSON.stringify(input)}` }],
  });
  /** Takes a request over, when it says so. */
  intercept: (request: IncomingMessage, response: ServerResponse) => boolean = () => false;
  /** What reached it: the tools that ran, and the steps of its sign-in. */
  readonly calls: { readonly name: string; readonly input: Json }[] = [];
  /**
   * In order of arrival, with the grant type standing for a visit to /token: a sign-in and a later
   * refresh leave register, authorize, authorization_code, refresh_token.
   */
  readonly steps: string[] = [];
  readonly accessTokens = new Set<string>();
  readonly refreshTokens = new Set<string>();
  /**
   * From each code given out to the challenge it was asked with, which /token compares with the
   * hashed verifier.
   */
  readonly #codes = new Map<string, string>();

  readonly #server: Server;

  private constructor(server: Server) {
    this.#server = server;
  }

  static async start(): Promise<TestToolServer> {
    // The handler names `made` before it exists; that works because no request can arrive until
    // listen() below.
    const server = createServer((request, response) => void made.#serve(request, response));
    const made = new TestToolServer(server);
    // Port 0 lets the system pick a free one, so `origin` can be read only once this has resolved.
    await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
    return made;
  }

  get origin(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  get address(): string {
    return `${this.origin}/mcp`;
  }

  /**
   * Connections kept alive would hold back the callback of close(), so they are cut first.
   */
  stop(): Promise<void> {
    this.#server.closeAllConnections();
    return new Promise((resolve) => this.#server.close(() => resolve()));
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Comes before the body is read: an interceptor that returns true finds the request untouched
    // and has to answer it itself, or leave it hanging.
    if (this.intercept(request, response)) return;
    const { pathname, searchParams } = new URL(request.url ?? "/", this.origin);
    const body = await textOf(request);
    // Without a value the body stays empty, as for 202, 302 and 405.
    const send = (status: number, value?: unknown, headers: Record<string, string> = {}) => {
      response.writeHead(status, { "Content-Type": "application/json", ...headers });
      response.end(value === undefined ? undefined : JSON.stringify(value));
    };
    switch (pathname) {
      case "/mcp":
        return this.#speak(request, body, send);
      case "/.well-known/oauth-protected-resource/mcp":
        return send(200, { resource: this.address, authorization_servers: [this.origin] });
      case "/.well-known/oauth-authorization-server":
        // `metadata` is spread last, so a test can replace any of these values as well as add to
        // them.
        return send(200, {
          issuer: this.origin,
          authorization_endpoint: `${this.origin}/authorize`,
          token_endpoint: `${this.origin}/token`,
          registration_endpoint: `${this.origin}/register`,
          revocation_endpoint: `${this.origin}/revoke`,
          response_types_supported: ["code"],
          code_challenge_methods_supported: ["S256"],
          token_endpoint_auth_methods_supported: ["none"],
          ...this.metadata,
        });
      case "/register":
        this.steps.push("register");
        // Echoes what the client registered; client_id comes last and wins over one that was sent.
        return send(201, { ...JSON.parse(body), client_id: "client" });
      case "/authorize": {
        // The person says yes at once.
        this.steps.push("authorize");
        const back = new URL(searchParams.get("redirect_uri") ?? "");
        const code = randomUUID();
        this.#codes.set(code, searchParams.get("code_challenge") ?? "");
        back.searchParams.set("code", code);
        back.searchParams.set("state", searchParams.get("state") ?? "");
        if (this.saysWhoItIs) back.searchParams.append("iss", this.origin);
        return send(302, undefined, { Location: back.href });
      }
      case "/token":
        return this.#giveTokens(new URLSearchParams(body), send);
      case "/revoke":
        this.steps.push("revoke");
        // Only the access token goes, so the next request to /mcp with it gets a 401.
        this.accessTokens.delete(new URLSearchParams(body).get("token") ?? "");
        return send(200, {});
      default:
        return send(404, {});
    }
  }

  #giveTokens(form: URLSearchParams, send: (status: number, value: unknown) => void) {
    const kind = form.get("grant_type") ?? "";
    this.steps.push(kind);
    const proof = createHash("sha256")
      .update(form.get("code_verifier") ?? "")
      .digest("base64url");
    // A refresh token works once, since delete() is true only while it is still in the set. An
    // unknown code yields undefined, which never equals a proof.
    const isGood =
      kind === "refresh_token"
        ? this.refreshTokens.delete(form.get("refresh_token") ?? "")
        : this.#codes.get(form.get("code") ?? "") === proof;
    if (!isGood) return send(400, { error: "invalid_grant" });
    const [access, refresh] = [randomUUID(), randomUUID()];
    this.accessTokens.add(access);
    this.refreshTokens.add(refresh);
    return send(200, {
      access_token: access,
      refresh_token: refresh,
      token_type: "bearer",
      expires_in: 3600,
    });
  }

  async #speak(
    request: IncomingMessage,
    body: string,
    send: (status: number, value?: unknown, headers?: Record<string, string>) => void,
  ) {
    const token = request.headers.authorization?.replace("Bearer ", "") ?? "";
    if (this.needsSignIn && !this.accessTokens.has(token))
      return send(401, {}, { "WWW-Authenticate": 'Bearer error="invalid_token"' });
    // Only POST is spoken here: the GET for a stream of events and the DELETE that ends a session
    // both get a 405.
    if (request.method !== "POST") return send(405);
    const { id, method, params } = JSON.parse(body);
    // A message without an id is a notification, which is accepted and gets no result.
    if (id === undefined) return send(202);
    const result = await this.#resultOf(method, params);
    return send(200, { jsonrpc: "2.0", id, result });
  }

  #resultOf(method: string, params: { name: string; arguments: Json }): unknown {
    if (method === "initialize")
      return {
        protocolVersion: "2025-06-18",
        capabilities: { tools: {} },
        serverInfo: { name: "test", version: "1" },
      };
    // The cursor of the request isn't read: while nextPage is set, every page repeats the same
    // tools and promises another. When undefined, it is left out of the JSON.
    if (method === "tools/list") return { tools: this.tools, nextCursor: this.nextPage };
    if (method !== "tools/call") return {};
    // Noted before the answer is made, so a call whose answer fails or never comes is still seen.
    this.calls.push({ name: params.name, input: params.arguments });
    return this.answer(params.name, params.arguments);
  }
}

async function textOf(request: IncomingMessage): Promise<string> {
  let text = "";
  for await (const chunk of request) text += chunk;
  return text;
}
