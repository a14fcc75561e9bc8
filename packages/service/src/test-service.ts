// A service over a folder of its own, and people who come to it as their browsers and
// applications do.

import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { hashOf } from "@orvane/local-core/sign-in/entry-codes";
import type { DomainEvent } from "@orvane/protocol/core-events";
import type { CoreNews, ServiceFunctions } from "@orvane/protocol/core-messages";
import {
  PROTOCOL_HEADER,
  SERVICE_LINK_PATH,
  SERVICE_PROTOCOL,
} from "@orvane/protocol/core-messages";
import type { CoreCommands, CoreQueries } from "@orvane/protocol/core-operations";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import { WebSocket } from "ws";
import { Service } from "./service.ts";

export class TestService {
  /**
   * Taken once, from the first service. That one was opened with port 0, so the system chose a
   * free port, and reopen asks for the same number again.
   */
  readonly #port: number;

  readonly folder: string;
  /** Tool servers at this computer that members may connect. */
  readonly #toolHosts: readonly string[];
  /**
   * Replaced by reopen. Whoever keeps the core, the store or the entrance in a variable of their
   * own still holds those of the closed service, and has to read them from here again.
   */
  service: Service;

  private constructor(folder: string, service: Service, toolHosts: readonly string[]) {
    this.folder = folder;
    this.service = service;
    this.#toolHosts = toolHosts;
    this.#port = service.port;
  }

  /**
   * The default folder is made anew for each call, so two services share nothing unless a test
   * passes the same folder.
   */
  static async open(
    folder = mkdtempSync(join(tmpdir(), "orvane-service-")),
    toolHosts: readonly string[] = [],
  ): Promise<TestService> {
    return new TestService(folder, await openIn(folder, 0, toolHosts), toolHosts);
  }

  get origin(): string {
    return this.service.origin;
  }

  /** The service has the address that the applications know. */
  async reopen(): Promise<void> {
    // The earlier service must have been closed before, since this one takes over its port, its
    // folder and its key. Nothing here closes it.
    this.service = await openIn(this.folder, this.#port, this.#toolHosts);
  }

  /**
   * The service is closed before its folder goes, so that nothing is written there any more. The
   * key lies beside the folder and needs a removal of its own.
   */
  async discard(): Promise<void> {
    await this.service.close();
    rmSync(this.folder, { recursive: true, force: true });
    rmSync(keyOf(this.folder), { force: true });
  }

  /** The person comes through the browser's page, and goes back with a token. */
  async enter(name: string, code = this.service.entrance.makeLink(null)): Promise<string> {
    // The page gets only the hash of this verifier. The verifier itself goes along with the code
    // in exchange, and so ties the two requests together.
    const verifier = randomBytes(20).toString("hex");
    const query = new URLSearchParams({
      state: "s",
      challenge: hashOf(verifier),
      port: "9",
      invite: code,
    });
    const body = new URLSearchParams({ name, email: `${name.toLowerCase()}@x.y` });
    // The redirect is not followed: it leads to a port where no application listens here, and all
    // that is wanted from it is the code in its address.
    const page = await fetch(`${this.origin}/app/sign-in?${query}`, {
      method: "POST",
      body,
      redirect: "manual",
    });
    const back = page.headers.get("location");
    // A page without a redirect is a refusal or a question, and its status is all that the error
    // tells.
    if (!back) throw new Error(`No way in: ${page.status}`);
    const granted = new URL(back).searchParams.get("code") ?? "";
    const answer = await this.exchange(granted, verifier);
    return ((await answer.json()) as { token: string }).token;
  }

  /**
   * Gives the bare response and does not look at its status, so a caller can examine a refusal.
   * The page's code and the verifier must belong to the same entry.
   */
  exchange(code: string, verifier: string): Promise<Response> {
    const body = new URLSearchParams({ code, verifier, device: "test" });
    return fetch(`${this.origin}/api/token`, { method: "POST", body });
  }

  fetch(token: string, path: string, init: RequestInit = {}): Promise<Response> {
    // The token's header comes last and wins over an Authorization in init. The headers in init
    // have to be a plain object, as a spread takes nothing from a Headers instance.
    const headers = { ...init.headers, Authorization: `Bearer ${token}` };
    return fetch(this.origin + path, { ...init, headers });
  }

  /**
   * The protocol is a parameter so that a visitor can name another version than the service's own.
   */
  async connect(token: string, protocol = SERVICE_PROTOCOL): Promise<TestVisitor> {
    // Only the beginning is replaced, so http becomes ws and https becomes wss.
    const address = this.origin.replace(/^http/, "ws") + SERVICE_LINK_PATH;
    const headers = { Authorization: `Bearer ${token}`, [PROTOCOL_HEADER]: String(protocol) };
    const socket = new WebSocket(address, { headers });
    // A refused connection shows itself as an error before any opening, and then rejects connect
    // instead of leaving it waiting.
    await new Promise<void>((resolve, reject) => {
      socket.once("open", resolve);
      socket.once("error", reject);
    });
    return new TestVisitor(socket);
  }
}

/**
 * Puts the key beside the data folder: for /tmp/a it is /tmp/a.key. It is a function of the folder
 * alone, so a reopened service finds the same key.
 */
const keyOf = (dataDir: string) => `${dataDir}.key`;

function openIn(dataDir: string, port: number, toolHosts: readonly string[]): Promise<Service> {
  const origin = `http://127.0.0.1:${port}`;
  return Service.open({
    dataDir,
    host: "127.0.0.1",
    port,
    origin,
    version: "1.0.0",
    stage: "dev",
    toolHosts,
    accountKey: keyOf(dataDir),
  });
}

type Operations = CoreQueries & CoreCommands;

/**
 * Speaks over one socket, where answers and events arrive mixed. Answers find their call by its
 * id, and events are collected in the order of their arrival.
 */
export class TestVisitor {
  readonly events: DomainEvent[] = [];
  /**
   * May be replaced by a test. It runs after the event was added to events, so it finds the event
   * there too.
   */
  onEvent = (_event: DomainEvent): void => undefined;
  /**
   * Holds one entry for each call that is still unanswered. Ids only count upwards, so no later
   * call can receive the answer to an earlier one.
   */
  readonly #waiting = new Map<number, (news: CoreNews) => void>();
  #lastId = 0;

  readonly socket: WebSocket;

  constructor(socket: WebSocket) {
    this.socket = socket;
    socket.on("message", (data) => {
      const news = JSON.parse(String(data)) as CoreNews;
      // An event's text is JSON within JSON and is parsed a second time. It has no caller, so it
      // never gets to the waiting calls.
      if (news.kind === "event") {
        const event = JSON.parse(news.text) as DomainEvent;
        this.events.push(event);
        this.onEvent(event);
        return;
      }
      this.#waiting.get(news.id)?.(news);
      this.#waiting.delete(news.id);
    });
  }

  call<Name extends keyof ServiceFunctions>(
    name: Name,
    ...args: Parameters<ServiceFunctions[Name]>
  ): Promise<unknown> {
    this.#lastId += 1;
    const id = this.#lastId;
    return new Promise((resolve, reject) => {
      // Registered before the sending, so an answer cannot come too early. Any kind of news other
      // than an answer rejects the call with that kind as its message.
      this.#waiting.set(id, (news) =>
        news.kind === "answer" ? resolve(news.value) : reject(new Error(news.kind)),
      );
      this.socket.send(JSON.stringify({ id, name, args }));
    });
  }

  ask<Name extends keyof Operations>(
    kind: "query" | "command",
    name: Name,
    args?: object,
  ): Promise<Operations[Name]["answer"]>;
  ask<T>(kind: "query" | "command", name: string, args?: object): Promise<T>;
  /**
   * The context and the arguments travel as JSON texts of their own, inside the JSON of the call.
   * A result that is not ok is thrown with its code as the message, which is what a test can
   * match.
   */
  async ask(kind: "query" | "command", name: string, args: object = {}): Promise<unknown> {
    const context = JSON.stringify({ windowId: "main", traceId: "t" });
    const text = await this.call(kind, context, name, JSON.stringify(args));
    const result = JSON.parse(String(text)) as CoreResult;
    if (result.ok) return result.data;
    throw new Error(result.error.code);
  }

  async workspace(): Promise<string> {
    return (await this.ask("query", "workspace.getShell")).active_workspace_id;
  }

  request<T>(method: string, path: string, workspaceId: string, body?: object): Promise<T> {
    // GET alone counts as a query. Everything else is sent as a command.
    const kind = method === "GET" ? "query" : "command";
    return this.ask<T>(kind, "api.request", { method, path, workspaceId, body });
  }

  /** Private, unless the terms say otherwise. */
  async group(name: string, terms: object = {}) {
    // The terms are spread last, so they can replace the name as well as the visibility.
    const body = { name, visibility: "private", ...terms };
    const workspaceId = await this.workspace();
    type Made = { group: { id: string } };
    return (await this.request<Made>("POST", "/api/app/groups", workspaceId, body)).group;
  }

  /** For one person, unless the terms say otherwise. */
  async invite(terms: object = {}) {
    const workspaceId = await this.workspace();
    const path = `/api/app/workspaces/${workspaceId}/invites`;
    const body = { max_uses: 1, expires_in_hours: 24, ...terms };
    type Made = { invite: { id: string; code: string } };
    return (await this.request<Made>("POST", path, workspaceId, body)).invite;
  }

  /**
   * What is in more goes over the empty lists, so a test can name entities or attachments.
   */
  send(workspaceId: string, convStreamId: string, content: string, more: object = {}) {
    return this.ask("command", "conv.sendMessage", {
      workspaceId,
      convStreamId,
      content,
      entities: [],
      attachmentIds: [],
      ...more,
    });
  }
}
