// Accounts with their tokens, one file each, which only the owner of the folder can read. They are
// in no store, copy or log of the core. A service seals them, as they are many people's.

import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { OAuthDiscoveryState } from "@modelcontextprotocol/sdk/client/auth.js";
import type {
  OAuthClientInformationMixed,
  OAuthTokens,
} from "@modelcontextprotocol/sdk/shared/auth.js";
import { isRecord } from "@orvane/protocol/raw-record";
import type { Seal } from "./seal.ts";
import type { RemoteTool } from "./tool-list.ts";

export interface Credentials {
  readonly client?: OAuthClientInformationMixed | undefined;
  readonly tokens?: OAuthTokens | undefined;
  readonly discovery?: OAuthDiscoveryState | undefined;
}

export interface SavedAccount {
  readonly id: string;
  /** The caller's own key for whoever the account belongs to. */
  readonly owner: string;
  readonly connector: string;
  readonly title: string;
  /** What the server calls itself; accounts of earlier versions don't know it. */
  readonly toldName?: string;
  readonly address: string;
  /** Tells accounts of one server apart. */
  readonly name: string;
  readonly createdAt: number;
  /** Its authorisation was refused, and has to be given anew. */
  readonly isExpired: boolean;
  readonly tools: readonly RemoteTool[];
  readonly credentials: Credentials;
}

export class Vault {
  readonly #accounts: Map<string, SavedAccount>;

  readonly #folder: string;
  readonly #seal: Seal | undefined;

  constructor(folder: string, seal?: Seal) {
    this.#folder = folder;
    this.#seal = seal;
    this.#accounts = new Map(readAll(folder, seal).map((account) => [account.id, account]));
  }

  all(): readonly SavedAccount[] {
    return [...this.#accounts.values()].sort((left, right) => left.createdAt - right.createdAt);
  }

  find(id: string): SavedAccount | undefined {
    return this.#accounts.get(id);
  }

  save(account: SavedAccount): void {
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    const path = this.#pathOf(account.id);
    const text = JSON.stringify(account);
    const kept = this.#seal ? this.#seal.close(account.id, text) : text;
    // What a server gave is used on, even where it can't be written. The old file stays until the
    // new one is whole.
    this.#accounts.set(account.id, account);
    writeFileSync(`${path}.new`, kept, { mode: 0o600, flush: true });
    renameSync(`${path}.new`, path);
  }

  remove(id: string): void {
    for (const ending of ["", ".new"]) rmSync(this.#pathOf(id) + ending, { force: true });
    this.#accounts.delete(id);
  }

  #pathOf(id: string): string {
    return join(this.#folder, `${id}.json`);
  }
}

function readAll(folder: string, seal: Seal | undefined): SavedAccount[] {
  let names: string[];
  try {
    names = readdirSync(folder).filter((name) => name.endsWith(".json"));
  } catch {
    return [];
  }
  return names.flatMap((name) => {
    let reason = "It is no account";
    try {
      const kept = readFileSync(join(folder, name), "utf8");
      const found: unknown = JSON.parse(
        seal ? seal.open(name.slice(0, -".json".length), kept) : kept,
      );
      if (isRecord(found) && name === `${found.id}.json`) return [found as unknown as SavedAccount];
    } catch (error) {
      // One unreadable account must not take the others along. What is wrong with an open one may
      // be told with some of its words.
      if (seal) reason = (error as Error).message;
    }
    console.error(`[Connectors] the account in ${name} can't be used: ${reason}`);
    return [];
  });
}
