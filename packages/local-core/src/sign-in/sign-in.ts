// Signing in through the browser. The core sends the browser a one-time state to a
// page of its own on this machine; the page comes back with a code that only fits
// that state. Both work once, for ten minutes, and are never logged.

import { randomBytes, randomUUID, timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { arch, platform } from "node:os";
import { openOutside } from "../../../../scripts/open-outside.mjs";
import { firstNameOf } from "../account/accounts.ts";
import type { Changes } from "../changes.ts";
import type { LocalCore } from "../core.ts";
import type { AccountRow } from "../store/rows.ts";
import { requireWorkspaceOf } from "../teammates/first-workspace.ts";
import { joinByCode } from "../workspace/invites.ts";
import { isLinkSchemeKnown } from "./link-scheme.ts";
import { isOwnConnection } from "./own-connection.ts";
import { donePage, expiredPage, returningPage, signInPage } from "./page.ts";

const LIFE_MS = 10 * 60_000;
/** Long enough for the browser to fetch the last page. */
const FAREWELL_MS = 5000;
const FORM_LIMIT = 16 * 1024;

interface Person {
  readonly name: string;
  readonly email: string;
}

interface Attempt {
  readonly state: string;
  readonly endsAt: number;
  readonly inviteCode: string | null;
  code?: string;
  person?: Person;
}

export class SignIn {
  private server: Server | undefined;
  private attempt: Attempt | undefined;
  /** The link that worked last, for a page that asks after the system was faster. */
  private done: { readonly link: string; readonly name: string } | undefined;

  constructor(private readonly core: LocalCore) {}

  async start(inviteCode: string | null): Promise<void> {
    const state = secret();
    this.attempt = { state, endsAt: Date.now() + LIFE_MS, inviteCode };
    const port = await this.listen();
    const address = `http://127.0.0.1:${port}/sign-in?state=${state}`;
    // For the terminal alone: what the console says is also logged.
    openOutside(address).catch(() =>
      process.stderr.write(`[Core] no browser was found. Open this address yourself: ${address}\n`),
    );
  }

  stop(): void {
    this.server?.close();
    this.server?.closeAllConnections();
    this.server = undefined;
    this.attempt = undefined;
  }

  /** The link with which the browser returns. One that doesn't fit changes nothing. */
  async complete(link: string): Promise<void> {
    const { attempt } = this;
    if (!attempt?.code || !attempt.person || Date.now() > attempt.endsAt || !URL.canParse(link))
      return;
    const { searchParams } = new URL(link);
    const fits =
      same(searchParams.get("state"), attempt.state) &&
      same(searchParams.get("code"), attempt.code);
    if (!fits) return;
    this.attempt = undefined;
    const { person, inviteCode } = attempt;
    this.core.change((changes) => this.signInAs(person, inviteCode, changes));
    this.done = { link, name: firstNameOf(person) };
    setTimeout(() => {
      if (!this.attempt) this.stop();
    }, FAREWELL_MS).unref();
  }

  private signInAs({ name, email }: Person, inviteCode: string | null, changes: Changes): void {
    const { core } = this;
    const now = Date.now();
    const account = core.store.get<AccountRow>(
      `INSERT INTO accounts (id, email, name, created_at) VALUES (?, ?, ?, ?)
       ON CONFLICT (email) DO UPDATE SET email = email RETURNING *`,
      randomUUID(),
      email,
      name,
      now,
    ) as AccountRow;
    core.store.run(
      "INSERT INTO sign_ins (handle, account_id, device, started_at, seen_at) VALUES (?, ?, ?, ?, ?)",
      randomUUID(),
      account.id,
      deviceName(core.config.version),
      now,
      now,
    );
    core.setState("active_account", account.id);
    const joined = inviteCode && joinByCode(core.store, account.id, inviteCode, changes);
    if (joined) core.setState(`active_workspace:${account.id}`, joined);
    requireWorkspaceOf(core, account, now);
    core.setState("pending_invite_code", null);
    changes.concernsPeople = true;
    changes.tell("auth", "auth_state_changed", { state: "signed_in" });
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
    const { locale } = this.core.preferences;
    const host = `127.0.0.1:${request.socket.localPort}`;
    const nonce = secret();
    const send = (status: number, html: string) => {
      response.writeHead(status, {
        "Content-Type": "text/html; charset=utf-8",
        "Content-Security-Policy": `default-src 'none'; style-src 'unsafe-inline'; script-src 'nonce-${nonce}'; form-action 'self'; frame-ancestors 'none'; base-uri 'none'`,
        "Cache-Control": "no-store",
        "Referrer-Policy": "no-referrer",
        "X-Content-Type-Options": "nosniff",
      });
      response.end(html);
    };
    const address = new URL(request.url ?? "/", `http://${host}`);
    // The name under which we were called must be ours: others can point theirs here.
    if (request.headers.host !== host || !isOwnConnection(request.socket)) {
      send(403, expiredPage(locale));
      return;
    }
    const form = request.method === "POST" ? await readForm(request) : undefined;
    if (address.pathname === "/return" && form) {
      const link = form.get("link") ?? "";
      await this.complete(link);
      const { done } = this;
      if (done && same(link, done.link)) send(200, donePage(locale, done.name));
      else send(410, expiredPage(locale));
      return;
    }
    const { attempt } = this;
    const isOpen =
      address.pathname === "/sign-in" &&
      attempt &&
      Date.now() <= attempt.endsAt &&
      same(address.searchParams.get("state"), attempt.state);
    if (!isOpen) {
      send(410, expiredPage(locale));
      return;
    }
    const facts = { locale, known: this.knownAccounts() };
    if (!form) {
      send(200, signInPage(facts));
      return;
    }
    const person = this.personFrom(form);
    if (!isComplete(person)) {
      send(422, signInPage({ ...facts, refused: person }));
      return;
    }
    attempt.code = secret();
    attempt.person = person;
    const scheme = this.core.config.stage === "dev" ? "orvane-desktop-dev" : "orvane-desktop";
    const link = `${scheme}://auth/callback?code=${attempt.code}&state=${attempt.state}`;
    if (await isLinkSchemeKnown(scheme)) {
      send(200, returningPage(locale, link, nonce));
      return;
    }
    // The system would not know where the link leads; this way nobody is left waiting.
    await this.complete(link);
    send(200, donePage(locale, firstNameOf(person)));
  }

  private knownAccounts(): AccountRow[] {
    return this.core.store.all<AccountRow>("SELECT * FROM accounts ORDER BY created_at");
  }

  private personFrom(form: URLSearchParams): Person {
    const email = (form.get("email") ?? "").trim().toLowerCase();
    const known = this.knownAccounts().find((account) => account.email === email);
    return { email, name: known?.name ?? (form.get("name") ?? "").trim() };
  }
}

function isComplete({ name, email }: Person): boolean {
  return (
    name !== "" && name.length <= 100 && email.length <= 200 && /^[^\s@]+@[^\s@]+$/.test(email)
  );
}

function secret(): string {
  return randomBytes(24).toString("base64url");
}

function same(given: string | null, expected: string): boolean {
  const [left, right] = [Buffer.from(given ?? ""), Buffer.from(expected)];
  return left.length === right.length && timingSafeEqual(left, right);
}

/** In the form that browsers name themselves, which pages know how to read. */
function deviceName(version: string): string {
  const system =
    { darwin: "Macintosh; Intel Mac OS X", win32: "Windows NT 10.0" }[platform() as string] ??
    `X11; Linux ${arch()}`;
  return `Mozilla/5.0 (${system}) Orvane/${version}`;
}

async function readForm(request: IncomingMessage): Promise<URLSearchParams> {
  let text = "";
  for await (const chunk of request) {
    text += chunk;
    if (text.length > FORM_LIMIT) throw new Error("The form is too large");
  }
  return new URLSearchParams(text);
}
