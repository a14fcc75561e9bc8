// A core over a folder of its own, signed in the way people do it: through the
// page that the browser gets.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Surroundings } from "@orvane/agent-host";
import type { TestToolServer } from "@orvane/connectors/test-tool-server";
import type { DomainEvent } from "@orvane/protocol/core-events";
import type { CoreCommands, CoreQueries } from "@orvane/protocol/core-operations";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import type { RouteAnswer, WebRouteName } from "@orvane/protocol/web-routes";
import { LocalCore } from "./core.ts";
import { remind } from "./test-reminders.ts";
import { ownerKey } from "./workspace/owner-key.ts";

/** Of a path that holds an identifier, only the caller knows. */
type AnswerTo<Route extends string> = Route extends WebRouteName
  ? RouteAnswer<Route>
  : Record<string, unknown>;

export class TestCore {
  core: LocalCore;
  readonly events: DomainEvent[] = [];
  readonly folder: string;

  readonly #surroundings: Surroundings;
  readonly #modelPorts: readonly number[];

  constructor(
    folder = mkdtempSync(join(tmpdir(), "orvane-core-")),
    surroundings: Surroundings = { PATH: "" },
    modelPorts: readonly number[] = [],
  ) {
    this.#surroundings = surroundings;
    this.#modelPorts = modelPorts;
    this.folder = folder;
    this.core = this.#open();
  }

  #open(): LocalCore {
    const core = new LocalCore({
      v2DataDir: this.folder,
      downloadsDir: join(this.folder, "Downloads"),
      stage: "dev",
      version: "1.0.0",
      build: 100,
      systemLanguages: ["en-US"],
      surroundings: async () => this.#surroundings,
      modelPorts: this.#modelPorts,
    });
    core.onEvent((text) => this.events.push(JSON.parse(text)));
    return core;
  }

  async restart(): Promise<void> {
    await this.core.shutdown();
    this.core = this.#open();
  }

  async discard(): Promise<void> {
    await this.core.shutdown();
    rmSync(this.folder, { recursive: true, force: true });
  }

  async ask(
    kind: "query" | "command",
    name: string,
    args: object = {},
    windowId = "main",
  ): Promise<CoreResult> {
    return JSON.parse(
      await this.core[kind](JSON.stringify({ windowId, traceId: "t" }), name, JSON.stringify(args)),
    );
  }

  /** A command from a page that was drawn for this account, whichever is in use by now. */
  async askFor(forAccount: string, name: string, args: object = {}): Promise<CoreResult> {
    const context = JSON.stringify({ windowId: "main", traceId: "t", forAccount });
    return JSON.parse(await this.core.command(context, name, JSON.stringify(args)));
  }

  /** The data, or a thrown code. */
  get<Name extends keyof CoreQueries>(
    name: Name,
    args?: object,
    windowId?: string,
  ): Promise<CoreQueries[Name]["answer"]>;
  get<T>(name: string, args?: object, windowId?: string): Promise<T>;
  async get(name: string, args?: object, windowId?: string): Promise<unknown> {
    return dataOf(await this.ask("query", name, args, windowId));
  }

  run<Name extends keyof CoreCommands>(
    name: Name,
    args?: object,
    windowId?: string,
  ): Promise<CoreCommands[Name]["answer"]>;
  run<T>(name: string, args?: object, windowId?: string): Promise<T>;
  async run(name: string, args?: object, windowId?: string): Promise<unknown> {
    return dataOf(await this.ask("command", name, args, windowId));
  }

  /** A request to the web interface, in the workspace in use. */
  call<Method extends string, Path extends string>(
    method: Method,
    path: Path,
    body?: object,
    query?: object,
  ): Promise<AnswerTo<`${Method} ${Path}`>>;
  call<T>(method: string, path: string, body?: object, query?: object): Promise<T>;
  async call(method: string, path: string, body?: object, query?: object): Promise<unknown> {
    const { active_workspace_id: workspaceId } = await this.get("workspace.getShell");
    return this.run("api.request", { method, path, workspaceId, body, query });
  }

  /** Signs in, and gives the workspace that opens. */
  async signIn(
    email = "mo@example.com",
    name = "Mo Berg",
    inviteCode: string | null = null,
  ): Promise<string> {
    const address = await this.signInAddress(inviteCode);
    const body = new URLSearchParams({ name, email });
    await withoutPrograms(() => fetch(address, { method: "POST", body }));
    return (await this.get("workspace.getShell")).active_workspace_id;
  }

  /** The invitation is for one person, unless the terms say otherwise. */
  async invite(workspaceId: string, terms: object = {}) {
    const path = `/api/app/workspaces/${workspaceId}/invites`;
    const body = { max_uses: 1, expires_in_hours: 24, ...terms };
    return (await this.call<{ invite: { id: string; code: string } }>("POST", path, body)).invite;
  }

  /** Private, unless the terms say otherwise. */
  async group(name: string, terms: object = {}) {
    const body = { name, visibility: "private", ...terms };
    return (await this.call("POST", "/api/app/groups", body)).group;
  }

  signInAddress(inviteCode: string | null = null): Promise<string> {
    return this.addressFor(() => this.run("auth.startBrowserSignIn", { inviteCode }));
  }

  /** Where the browser is sent: without one, the core tells the terminal, and no log. */
  async addressFor(step: () => Promise<unknown>): Promise<string> {
    const { stderr } = process;
    const write = stderr.write;
    let address = "";
    stderr.write = (text) => {
      address = /http:\S+/.exec(String(text))?.[0] ?? address;
      return true;
    };
    try {
      await withoutPrograms(async () => {
        await step();
        while (address === "") await new Promise((resolve) => setImmediate(resolve));
      });
    } finally {
      stderr.write = write;
    }
    return address;
  }

  /** Connects an account at this server for whoever is signed in. */
  async connectTools(workspaceId: string, tools: TestToolServer, title = "Test"): Promise<void> {
    tools.needsSignIn = false;
    const owner = ownerKey(workspaceId, this.core.activeAccount?.id ?? "");
    const server = { connector: "mcp_test", title, name: "", address: new URL(tools.address) };
    await this.core.connectors.begin({ owner, signIn: null, ...server }, "");
  }

  /** A new conversation with one of the teammates. */
  async session(workspaceId: string, agentName = "Wren"): Promise<string> {
    const { agents } = await this.get("agents.get", { workspaceId });
    const { convStreamId } = await this.run<{ convStreamId: string }>("conv.prepareSession", {
      workspaceId,
      sessionId: crypto.randomUUID(),
      agent: agents.find(({ callsign }) => callsign === agentName),
    });
    return convStreamId;
  }

  send(workspaceId: string, convStreamId: string, content: string, more: object = {}) {
    return this.run("conv.sendMessage", {
      workspaceId,
      convStreamId,
      content,
      entities: [],
      attachmentIds: [],
      ...more,
    });
  }

  /** Puts a file beside the draft, and gives what a message needs to take it along. */
  async attach(place: object, file: object): Promise<string> {
    await this.run("conv.stageAttachment", { ...place, files: [file] });
    const staged = async () => (await this.get("conv.getDraft", place)).staged.at(-1);
    await this.until(async () => (await staged())?.status === "ready");
    return (await staged())?.attachment_id ?? "";
  }

  /** Asks for a reminder, and presses the button of its card. The workspace may be another core's. */
  remind(
    workspaceId: string,
    convStreamId: string,
    text: string,
    { store } = this.core,
  ): Promise<void> {
    return remind(store, (said) => this.send(workspaceId, convStreamId, said), text);
  }

  async until(condition: () => boolean | Promise<boolean>, timeoutMs = 50_000): Promise<void> {
    const end = Date.now() + timeoutMs;
    while (!(await condition())) {
      if (Date.now() > end) throw new Error("It never came true");
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
  }
}

function dataOf<T>(result: CoreResult): T {
  if (result.ok) return result.data as T;
  throw new Error(result.error.code);
}

/** Neither a browser nor a script of this machine starts meanwhile. */
export async function withoutPrograms<T>(step: () => Promise<T>): Promise<T> {
  const saved = { ...process.env };
  process.env.PATH = "";
  delete process.env.ORVANE_CHROMIUM;
  delete process.env.BROWSER;
  try {
    return await step();
  } finally {
    Object.assign(process.env, saved);
  }
}
