// The servers that people connected: their accounts, their tools, and calling one. It
// knows nothing of who asks for a call, nor whether somebody agreed to it.

import { randomBytes, randomUUID } from "node:crypto";
import { FairTurns } from "@orvane/protocol/fair-turns";
import type { Authorization } from "./authorization.ts";
import { ConnectorFailure } from "./failure.ts";
import type { Challenge, ServerFacts } from "./remote-session.ts";
import type { Seal } from "./seal.ts";
import { addressesFor, type FindAddresses } from "./server-address.ts";
import type { ToolAnswer } from "./tool-answer.ts";
import type { RemoteTool } from "./tool-list.ts";
import { type SavedAccount, Vault } from "./vault.ts";

const ATTEMPT_MS = 10 * 60_000;
const MOST_ACCOUNTS = 50;
/** Of one owner's accounts together, with all that their servers told of them. */
const MOST_CHARACTERS = 2 * 1024 * 1024;
/** Of one owner. Some servers keep silent for minutes, and others answer with megabytes. */
const MOST_AT_ONCE = 5;
/** Those of one owner that wait for the browser to come back. The oldest give way. */
const MOST_ATTEMPTS = 10;

export type Account = Omit<SavedAccount, "credentials">;

/** Whoever begins to connect an account, and alone can finish that. */
export interface Beginner {
  readonly owner: string;
  /** Null at this computer. */
  readonly signIn: string | null;
}

export interface ServerChoice extends Beginner {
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

type ServerStep<T> = Parameters<typeof import("./remote-session.ts").withServer<T>>[3];

interface Attempt {
  readonly choice: ServerChoice;
  readonly authorization: Authorization;
  readonly endsAt: number;
}

/** What differs where the accounts are many people's. */
export interface Surroundings {
  readonly find?: FindAddresses;
  readonly seal?: Seal;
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
  /** By owner. */
  readonly #turns = new Map<string, FairTurns>();
  readonly #find: FindAddresses;
  readonly #seal: Seal | undefined;

  /** Hears of accounts that came, went or need their person. */
  readonly #onChange: (owner: string) => void;

  constructor(
    folder: string,
    onChange: (owner: string) => void = () => undefined,
    { find = addressesFor, seal }: Surroundings = {},
  ) {
    this.#onChange = onChange;
    this.#find = find;
    this.#seal = seal;
    this.#vault = new Vault(folder, seal);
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

  begin(choice: ServerChoice, redirectUrl: string): Promise<Beginning> {
    return this.#inTurn(choice.owner, () => this.#begin(choice, redirectUrl));
  }

  #inTurn<T>(owner: string, step: () => Promise<T>): Promise<T> {
    const turns = this.#turns.get(owner) ?? new FairTurns(MOST_AT_ONCE);
    this.#turns.set(owner, turns);
    return turns.run([owner], step);
  }

  async #begin(choice: ServerChoice, redirectUrl: string): Promise<Beginning> {
    // Nobody shall agree to what can't be kept.
    this.#seal?.requireKey();
    if (!choice.accountId) requireRoom([...this.accounts(choice.owner), choice]);
    const { withServer, lookAround, NotAuthorized, Authorization } = await protocol();
    let challenge = this.#moreFor(choice.accountId);
    try {
      if (!challenge) {
        const facts = await withServer(choice.address, this.#find, undefined, lookAround);
        return { kind: "connected", account: this.#keep(choice, facts, {}) };
      }
    } catch (error) {
      if (!(error instanceof NotAuthorized)) throw error;
      challenge = error.challenge;
    }
    const state = randomBytes(24).toString("base64url");
    const authorization = new Authorization(
      choice.address,
      this.#find,
      redirectUrl,
      state,
      challenge,
    );
    const address = await authorization.begin();
    this.#forgetOldAttempts(choice.owner);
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
  async finish(
    { owner, signIn }: Beginner,
    state: string,
    code: string,
    issuers: readonly string[] = [],
  ): Promise<Account> {
    this.#forgetOldAttempts(owner);
    const attempt = this.#attempts.get(state);
    const isTheirs = attempt?.choice.owner === owner && attempt.choice.signIn === signIn;
    if (!attempt || !isTheirs)
      throw new ConnectorFailure("connector_link_expired", "Nobody waits for this code");
    this.#attempts.delete(state);
    return this.#inTurn(owner, () => this.#finish(attempt, code, issuers));
  }

  async #finish(
    { choice, authorization }: Attempt,
    code: string,
    issuers: readonly string[],
  ): Promise<Account> {
    const { withServer, lookAround, revokeTokens, NotAuthorized } = await protocol();
    const credentials = await authorization.finish(code, issuers);
    try {
      const token = credentials.tokens?.access_token;
      const facts = await withServer(choice.address, this.#find, token, lookAround);
      return this.#keep(choice, facts, credentials);
    } catch (error) {
      // Nobody could do so later.
      if (!this.#vault.all().some((one) => one.credentials === credentials))
        void revokeTokens(choice.address, this.#find, credentials);
      if (!(error instanceof NotAuthorized)) throw error;
      throw new ConnectorFailure("connector_access_missing", "The server refuses its own token");
    }
  }

  /** Leaves room for one more of this owner's. */
  #forgetOldAttempts(owner: string): void {
    const all = [...this.#attempts];
    const kept = all.filter(([, { endsAt }]) => Date.now() <= endsAt);
    const own = kept.filter(([, { choice }]) => choice.owner === owner);
    const spare = own.slice(0, Math.max(0, own.length - MOST_ATTEMPTS + 1));
    for (const one of all)
      if (!kept.includes(one) || spare.includes(one)) this.#attempts.delete(one[0]);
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
    requireRoom([...this.accounts(owner).filter(({ id }) => id !== account.id), account]);
    this.#change(account);
    this.#lacking.delete(account.id);
    return account;
  }

  #change(account: SavedAccount): void {
    this.#vault.save(account);
    this.#onChange(account.owner);
  }

  /** Runs exactly the tool that somebody agreed to, or none: also once it was stopped. */
  async call(
    id: string,
    tool: Pick<RemoteTool, "name" | "print">,
    input: Readonly<Record<string, unknown>>,
    stopped?: AbortSignal,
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
      stopped?.throwIfAborted();
      isSent = true;
      const answer = await client.callTool(
        { name: tool.name, arguments: { ...input } },
        undefined,
        callOptions,
      );
      return readAnswer(answer as Parameters<typeof readAnswer>[0]);
    });
    return called.catch((error) => {
      if (!isSent) stopped?.throwIfAborted();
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
    if (JSON.stringify(tools) === JSON.stringify(account.tools)) return;
    const others = this.accounts(account.owner).filter((one) => one.id !== id);
    const changed = { ...account, tools };
    if (hasRoom([...others, changed])) this.#change(changed);
  }

  #withAccount<T>(id: string, step: ServerStep<T>): Promise<T> {
    return this.#inTurn(this.#require(id).owner, () => this.#ask(id, step));
  }

  async #ask<T>(id: string, step: ServerStep<T>): Promise<T> {
    const { withServer, NotAuthorized } = await protocol();
    const tryOnce = () => {
      const { address, credentials } = this.#require(id);
      return withServer(new URL(address), this.#find, credentials.tokens?.access_token, step);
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
    const { renewTokens, revokeTokens } = await protocol();
    const account = this.#require(id);
    // On a full disk this fails, and not what would keep the new tokens: the old ones work once.
    this.#vault.save(account);
    const home = new URL(account.address);
    const tokens = await renewTokens(home, this.#find, account.credentials);
    if (!tokens) return false;
    const credentials = { ...account.credentials, tokens };
    // Whoever disconnected it meanwhile withdrew only the old ones.
    if (!this.#vault.find(id)) await revokeTokens(home, this.#find, credentials);
    this.#vault.save({ ...this.#require(id), credentials });
    return true;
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
    this.#lacking.delete(id);
    this.#onChange(owner);
    const { revokeTokens } = await protocol();
    return revokeTokens(new URL(address), this.#find, credentials);
  }
}

/** Servers write much of what is kept of an account, and not only its tools. */
const hasRoom = (accounts: readonly object[]) =>
  accounts.length <= MOST_ACCOUNTS && JSON.stringify(accounts).length < MOST_CHARACTERS;

function requireRoom(accounts: readonly object[]): void {
  if (!hasRoom(accounts))
    throw new ConnectorFailure("connector_server_limit", "There is no room for more accounts");
}
