// The servers that people connected: their accounts, their tools, and calling one. It
// knows nothing of who asks for a call, nor whether somebody agreed to it.

import { randomBytes, randomUUID } from "node:crypto";
import type { Authorization } from "./authorization.ts";
import { ConnectorFailure } from "./failure.ts";
import type { Challenge, ServerFacts } from "./remote-session.ts";
import type { ToolAnswer } from "./tool-answer.ts";
import type { RemoteTool } from "./tool-list.ts";
import { type SavedAccount, Vault } from "./vault.ts";

const ATTEMPT_MS = 10 * 60_000;
const MOST_ACCOUNTS = 50;

export type Account = Omit<SavedAccount, "credentials">;

export interface ServerChoice {
  readonly owner: string;
  readonly connector: string;
  readonly title: string;
  readonly address: URL;
  readonly name: string;
  /** The account that is authorised anew, instead of a further one. */
  readonly accountId?: string | undefined;
}

/** The account, or where the person has to agree first. */
export type Beginning =
  | { readonly kind: "connected"; readonly account: Account }
  | { readonly kind: "authorize"; readonly address: URL; readonly state: string };

interface Attempt {
  readonly choice: ServerChoice;
  readonly authorization: Authorization;
  readonly endsAt: number;
}

/** Most people connect nothing, and shall not wait for the protocol's library to load. */
const protocol = async () => ({
  ...(await import("./remote-session.ts")),
  ...(await import("./authorization.ts")),
  ...(await import("./tool-answer.ts")),
});

export class Connectors {
  readonly #vault: Vault;
  readonly #attempts = new Map<string, Attempt>();
  /** What the last call of an account lacked, until its person gives it. */
  readonly #lacking = new Map<string, Challenge>();
  /** One at a time: a refresh token often works once. */
  readonly #renewals = new Map<string, Promise<boolean>>();

  /** Hears of accounts that came, went or need their person. */
  readonly #onChange: (owner: string) => void;

  constructor(folder: string, onChange: (owner: string) => void = () => undefined) {
    this.#onChange = onChange;
    this.#vault = new Vault(folder);
  }

  accounts(owner: string): readonly Account[] {
    return this.#vault.all().filter((account) => account.owner === owner);
  }

  owners(): readonly string[] {
    return [...new Set(this.#vault.all().map(({ owner }) => owner))];
  }

  find(id: string): Account | undefined {
    return this.#vault.find(id);
  }

  async begin(choice: ServerChoice, redirectUrl: string): Promise<Beginning> {
    if (!choice.accountId && this.accounts(choice.owner).length >= MOST_ACCOUNTS)
      throw new ConnectorFailure("connector_server_limit", `There are ${MOST_ACCOUNTS} accounts`);
    const { withServer, lookAround, NotAuthorized, Authorization } = await protocol();
    let challenge = this.#moreFor(choice.accountId);
    try {
      if (!challenge) {
        const facts = await withServer(choice.address, undefined, lookAround);
        return { kind: "connected", account: this.#keep(choice, facts, {}) };
      }
    } catch (error) {
      if (!(error instanceof NotAuthorized)) throw error;
      challenge = error.challenge;
    }
    const state = randomBytes(24).toString("base64url");
    const authorization = new Authorization(choice.address, redirectUrl, state, challenge);
    const address = await authorization.begin();
    this.#forgetOldAttempts();
    this.#attempts.set(state, { choice, authorization, endsAt: Date.now() + ATTEMPT_MS });
    return { kind: "authorize", address, state };
  }

  /** All that the account was given, and what it lacks. */
  #moreFor(accountId = ""): Challenge | undefined {
    const challenge = this.#lacking.get(accountId);
    if (!challenge?.scope) return undefined;
    const given = this.#vault.find(accountId)?.credentials.tokens?.scope ?? "";
    const scopes = new Set(`${given} ${challenge.scope}`.split(" ").filter(Boolean));
    return { ...challenge, scope: [...scopes].join(" ") };
  }

  /** The browser has brought this back. A state works once. */
  async finish(state: string, code: string, issuers: readonly string[] = []): Promise<Account> {
    this.#forgetOldAttempts();
    const attempt = this.#attempts.get(state);
    this.#attempts.delete(state);
    if (!attempt)
      throw new ConnectorFailure("connector_link_expired", "Nobody waits for this code");
    const { withServer, lookAround, NotAuthorized } = await protocol();
    const { choice, authorization } = attempt;
    const credentials = await authorization.finish(code, issuers);
    try {
      const token = credentials.tokens?.access_token;
      const facts = await withServer(choice.address, token, lookAround);
      return this.#keep(choice, facts, credentials);
    } catch (error) {
      if (!(error instanceof NotAuthorized)) throw error;
      throw new ConnectorFailure("connector_access_missing", "The server refuses its own token");
    }
  }

  #forgetOldAttempts(): void {
    for (const [state, { endsAt }] of this.#attempts)
      if (Date.now() > endsAt) this.#attempts.delete(state);
  }

  #keep(
    choice: ServerChoice,
    facts: ServerFacts,
    credentials: SavedAccount["credentials"],
  ): Account {
    const { owner, connector, title, name, address } = choice;
    // Two accounts of a server can't be told apart if there are no tokens.
    const same = this.#vault
      .all()
      .find((one) =>
        choice.accountId
          ? one.id === choice.accountId && one.owner === owner
          : !credentials.tokens && one.owner === owner && one.address === address.href,
      );
    const account: SavedAccount = {
      id: same?.id ?? randomUUID(),
      owner,
      connector,
      title,
      address: address.href,
      name: name || (same?.name ?? ""),
      createdAt: same?.createdAt ?? Date.now(),
      isExpired: false,
      ...facts,
      credentials,
    };
    this.#change(account);
    this.#lacking.delete(account.id);
    return account;
  }

  #change(account: SavedAccount): void {
    this.#vault.save(account);
    this.#onChange(account.owner);
  }

  /** Runs exactly the tool that somebody agreed to, or none. */
  async call(
    id: string,
    tool: Pick<RemoteTool, "name" | "print">,
    input: Readonly<Record<string, unknown>>,
  ): Promise<ToolAnswer> {
    const { listTools, callOptions, readAnswer, AccessMissing } = await protocol();
    let isSent = false;
    const called = this.#withAccount(id, async (client) => {
      const tools = await listTools(client);
      this.#noteTools(id, tools);
      if (tools.find(({ name }) => name === tool.name)?.print !== tool.print)
        throw new ConnectorFailure(
          "connector_tool_changed",
          `The server changed what ${tool.name} is`,
        );
      isSent = true;
      const answer = await client.callTool(
        { name: tool.name, arguments: { ...input } },
        undefined,
        callOptions,
      );
      return readAnswer(answer as Parameters<typeof readAnswer>[0]);
    });
    return called.catch((error) => {
      if (error instanceof AccessMissing) this.#lacking.set(id, error.challenge);
      const isLost =
        error instanceof ConnectorFailure && error.code === "connector_server_unreachable";
      throw isSent && isLost
        ? new ConnectorFailure("connector_call_interrupted", error.message)
        : error;
    });
  }

  #noteTools(id: string, tools: readonly RemoteTool[]): void {
    const account = this.#require(id);
    // It may just be starting. Without any tool, nothing would ever ask it for its list again.
    if (tools.length === 0) return;
    const printed = (list: readonly RemoteTool[]) => list.map(({ print }) => print).join();
    if (printed(tools) !== printed(account.tools)) this.#change({ ...account, tools });
  }

  async #withAccount<T>(
    id: string,
    step: Parameters<typeof import("./remote-session.ts").withServer<T>>[2],
  ): Promise<T> {
    const { withServer, NotAuthorized } = await protocol();
    const tryOnce = () => {
      const { address, credentials } = this.#require(id);
      return withServer(new URL(address), credentials.tokens?.access_token, step);
    };
    try {
      return await tryOnce();
    } catch (error) {
      if (!(error instanceof NotAuthorized)) throw error;
    }
    try {
      if (await this.#renew(id)) return await tryOnce();
    } catch (error) {
      if (!(error instanceof NotAuthorized)) throw error;
    }
    this.#change({ ...this.#require(id), isExpired: true });
    throw new ConnectorFailure("connector_reauth_required", "The authorisation has ended");
  }

  #renew(id: string): Promise<boolean> {
    const running = this.#renewals.get(id);
    if (running) return running;
    const renewal = this.#renewNow(id).finally(() => this.#renewals.delete(id));
    this.#renewals.set(id, renewal);
    return renewal;
  }

  async #renewNow(id: string): Promise<boolean> {
    const { renewTokens } = await protocol();
    const { address, credentials } = this.#require(id);
    const tokens = await renewTokens(new URL(address), credentials);
    if (tokens) this.#vault.save({ ...this.#require(id), credentials: { ...credentials, tokens } });
    return tokens !== undefined;
  }

  #require(id: string): SavedAccount {
    const account = this.#vault.find(id);
    if (!account) throw new ConnectorFailure("connector_not_found", "The account was disconnected");
    return account;
  }

  /** Gone from here at once. Answers whether the server was told as well. */
  async disconnect(id: string): Promise<boolean> {
    const { address, credentials, owner } = this.#require(id);
    this.#vault.remove(id);
    this.#onChange(owner);
    const { revokeTokens } = await protocol();
    return revokeTokens(new URL(address), credentials);
  }
}
