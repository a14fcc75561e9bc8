// A core over a folder of its own, signed in the way people do it: through the
// page that the browser gets.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { CoreResult, DomainEvent } from "../../../apps/desktop/shared/core-protocol.ts";
import { LocalCore } from "./core.ts";

export class TestCore {
  core: LocalCore;
  readonly events: DomainEvent[] = [];
  readonly folder: string;

  constructor(folder = mkdtempSync(join(tmpdir(), "orvane-core-"))) {
    this.folder = folder;
    this.core = this.open();
  }

  private open(): LocalCore {
    const core = new LocalCore({
      v2DataDir: this.folder,
      stage: "dev",
      version: "1.0.0",
      build: 100,
      systemLanguages: ["en-US"],
    });
    core.onEvent((text) => this.events.push(JSON.parse(text)));
    return core;
  }

  async restart(): Promise<void> {
    await this.core.shutdown();
    this.core = this.open();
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

  /** The data, or a thrown code. */
  async get<T = Record<string, unknown>>(
    name: string,
    args: object = {},
    windowId?: string,
  ): Promise<T> {
    return this.data(await this.ask("query", name, args, windowId));
  }

  async run<T = Record<string, unknown>>(
    name: string,
    args: object = {},
    windowId?: string,
  ): Promise<T> {
    return this.data(await this.ask("command", name, args, windowId));
  }

  private data<T>(result: CoreResult): T {
    if (result.ok) return result.data as T;
    throw new Error(result.error.code);
  }

  async signIn(
    email = "mo@example.com",
    name = "Mo Berg",
    inviteCode: string | null = null,
  ): Promise<string> {
    const address = await this.signInAddress(inviteCode);
    await fetch(address, { method: "POST", body: new URLSearchParams({ name, email }) });
    const { active_workspace_id } = await this.get<{ active_workspace_id: string }>(
      "workspace.getShell",
    );
    return active_workspace_id;
  }

  /** Where the browser is sent. */
  async signInAddress(inviteCode: string | null = null): Promise<string> {
    const log = console.warn;
    const saved = { ...process.env };
    let address = "";
    console.warn = (text: string) => {
      address = /http:\S+/.exec(text)?.[0] ?? address;
    };
    process.env.PATH = "";
    delete process.env.ORVANE_CHROMIUM;
    delete process.env.BROWSER;
    try {
      await this.run("auth.startBrowserSignIn", { inviteCode });
    } finally {
      console.warn = log;
      process.env = saved;
    }
    return address;
  }

  async until(condition: () => boolean | Promise<boolean>, timeoutMs = 8000): Promise<void> {
    const end = Date.now() + timeoutMs;
    while (!(await condition())) {
      if (Date.now() > end) throw new Error("It never came true");
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
  }
}
