// Signing in through the browser. The core sends the browser a one-time state to
// a page of its own on this machine; the page comes back with a code that only
// fits that state. Each works once, for ten minutes.

import { randomBytes, randomUUID, timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { hostname } from "node:os";
import type { Changes } from "../changes.ts";
import type { LocalCore } from "../core.ts";
import { addWorkspace } from "../people.ts";
import type { AccountRow } from "../rows.ts";
import { furnishWorkspace } from "../teammates/first-workspace.ts";
import { tellUnread } from "../unread.ts";
import { openBrowser } from "./browser.ts";
import { donePage, expiredPage, signInPage } from "./page.ts";

const LIFE_MS = 10 * 60_000;
const FORM_LIMIT = 16 * 1024;

interface Attempt {
  readonly state: string;
  readonly endsAt: number;
  readonly inviteCode: string | null;
  code?: string;
  person?: { readonly name: string; readonly email: string };
}

export class SignIn {
  private server: Server | undefined;
  private attempt: Attempt | undefined;

  constructor(private readonly core: LocalCore) {}

  async start(inviteCode: string | null): Promise<void> {
    this.attempt = {
      state: randomBytes(24).toString("base64url"),
      endsAt: Date.now() + LIFE_MS,
      inviteCode,
    };
    const port = await this.listen();
    openBrowser(`http://127.0.0.1:${port}/sign-in?state=${this.attempt.state}`);
  }

  stop(): void {
    this.server?.close();
    this.server?.closeAllConnections();
    this.server = undefined;
  }

  /** The link with which the browser returns. One that doesn't fit changes nothing. */
  async complete(rawUrl: string): Promise<void> {
    const { attempt } = this;
    if (!attempt?.code || !attempt.person || Date.now() > attempt.endsAt || !URL.canParse(rawUrl))
      return;
    const { searchParams } = new URL(rawUrl);
    const fits =
      same(searchParams.get("state"), attempt.state) &&
      same(searchParams.get("code"), attempt.code);
    if (!fits) return;
    this.attempt = undefined;
    const { person, inviteCode } = attempt;
    this.core.change((changes) => this.signInAs(person, inviteCode, changes));
    setTimeout(() => this.stop(), 2000).unref();
  }

  private signInAs(
    { name, email }: NonNullable<Attempt["person"]>,
    inviteCode: string | null,
    changes: Changes,
  ): void {
    const { store } = this.core;
    const now = Date.now();
    const known = store
      .prepare<[string], AccountRow>("SELECT * FROM accounts WHERE email = ?")
      .get(email);
    const account = known ?? { id: randomUUID(), email, name, avatar_url: null, created_at: now };
    if (!known) {
      store
        .prepare("INSERT INTO accounts (id, email, name, created_at) VALUES (?, ?, ?, ?)")
        .run(account.id, email, name, now);
    }
    store
      .prepare(
        "INSERT INTO sign_ins (handle, account_id, device, started_at, seen_at) VALUES (?, ?, ?, ?, ?)",
      )
      .run(randomUUID(), account.id, hostname(), now, now);
    const joined =
      inviteCode === null ? undefined : this.join(account.id, inviteCode, now, changes);
    const belongs = store.prepare("SELECT 1 FROM members WHERE account_id = ?").get(account.id);
    if (!belongs)
      furnishWorkspace(
        store,
        addWorkspace(store, `${firstName(account.name)}'s space`, account.id, now),
        account,
        now,
      );
    this.core.setState("active_account", account.id);
    if (joined) this.core.setState(`active_workspace:${account.id}`, joined);
    this.core.setState("pending_invite_code", null);
    changes.tell("auth", "auth_state_changed", { state: "signed_in" });
    tellUnread(this.core, account.id, changes);
  }

  private join(accountId: string, code: string, now: number, changes: Changes): string | undefined {
    const { store } = this.core;
    const invite = store
      .prepare<unknown[], { id: string; workspace_id: string }>(
        `UPDATE invites SET uses = uses + 1 WHERE code = ? AND (expires_at IS NULL OR expires_at > ?)
           AND (max_uses IS NULL OR uses < max_uses) RETURNING id, workspace_id`,
      )
      .get(code, now);
    if (!invite) return undefined;
    store
      .prepare(
        "INSERT OR IGNORE INTO members (workspace_id, account_id, role, created_at) VALUES (?, ?, 'member', ?)",
      )
      .run(invite.workspace_id, accountId, now);
    store
      .prepare(
        "INSERT OR IGNORE INTO invite_joins (invite_id, account_id, joined_at) VALUES (?, ?, ?)",
      )
      .run(invite.id, accountId, now);
    changes.tell(`members:${invite.workspace_id}`, "members_changed");
    return invite.workspace_id;
  }

  private listen(): Promise<number> {
    const running = this.server?.address() as AddressInfo | null | undefined;
    if (running) return Promise.resolve(running.port);
    const server = createServer((request, response) => {
      this.serve(request, response).catch((error) => {
        console.error("[Core] the sign-in page failed:", error);
        response.destroy();
      });
    });
    this.server = server;
    server.unref();
    return new Promise((resolve, reject) => {
      server.once("error", reject);
      server.listen(0, "127.0.0.1", () => resolve((server.address() as AddressInfo).port));
    });
  }

  private async serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const locale = this.core.preferences.locale;
    const port = request.socket.localPort;
    const send = (status: number, html: string) => {
      response.writeHead(status, {
        "Content-Type": "text/html; charset=utf-8",
        "Content-Security-Policy":
          "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'; base-uri 'none'",
        "Cache-Control": "no-store",
        "Referrer-Policy": "no-referrer",
        "X-Content-Type-Options": "nosniff",
      });
      response.end(html);
    };
    const address = new URL(request.url ?? "/", `http://127.0.0.1:${port}`);
    const { attempt } = this;
    // The name under which we were called must be ours: others can point theirs here.
    const isOurs = request.headers.host === `127.0.0.1:${port}` && address.pathname === "/sign-in";
    const isOpen =
      attempt &&
      Date.now() <= attempt.endsAt &&
      same(address.searchParams.get("state"), attempt.state);
    if (!isOurs || !isOpen) {
      send(410, expiredPage(locale));
      return;
    }
    const known = this.core.store
      .prepare<[], AccountRow>("SELECT * FROM accounts ORDER BY created_at")
      .all();
    if (request.method !== "POST") {
      send(200, signInPage(locale, known));
      return;
    }
    const form = new URLSearchParams(await readForm(request));
    const email = (form.get("email") ?? "").trim().toLowerCase();
    const name =
      (form.get("name") ?? "").trim() ||
      known.find((account) => account.email === email)?.name ||
      "";
    if (
      !/^[^\s@]+@[^\s@]+$/.test(email) ||
      email.length > 200 ||
      name === "" ||
      name.length > 100
    ) {
      send(422, signInPage(locale, known, { name, email }));
      return;
    }
    attempt.code = randomBytes(24).toString("base64url");
    attempt.person = { name, email };
    const scheme = this.core.config.stage === "dev" ? "orvane-desktop-dev" : "orvane-desktop";
    const link = `${scheme}://auth/callback?code=${attempt.code}&state=${attempt.state}`;
    send(200, donePage(locale, name));
    // The system may not know our links; this way nobody is left waiting.
    await this.complete(link);
  }
}

function same(given: string | null, expected: string): boolean {
  const [left, right] = [Buffer.from(given ?? ""), Buffer.from(expected)];
  return left.length === right.length && timingSafeEqual(left, right);
}

function firstName(name: string): string {
  return name.split(/\s+/, 1)[0] ?? name;
}

async function readForm(request: IncomingMessage): Promise<string> {
  let text = "";
  for await (const chunk of request) {
    text += chunk;
    if (text.length > FORM_LIMIT) throw new Error("The form is too large");
  }
  return text;
}
