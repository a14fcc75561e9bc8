// The models that a person can lend to their teammates: which there are, and talking with
// them. It knows servers, keys and prices, and nothing of conversations.

import { rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { ModelTroubleKind } from "@orvane/protocol/answer-troubles";
import { isLoopbackHost } from "@orvane/protocol/private-address";
import { strikeServer, strikeServersOf, writeServer } from "./change-settings.ts";
import type { Refusals } from "./converse.ts";
import { listModels, localServers, type ServerModels, tryServer } from "./find-servers.ts";
import {
  type ModelSettings,
  readSettings,
  type ServerSettings,
  type ServerTrouble,
  serverIn,
} from "./settings.ts";
import { type Model, ModelTrouble, type Price, type Talk, type Usage } from "./talk.ts";
import type { Recording } from "./write-down.ts";

interface KnownModel extends Model {
  readonly server: ServerSettings;
  /** The name that the server has for the model. */
  readonly ownName: string;
}

interface Listener {
  readonly server: ServerSettings;
  readonly model: string;
  readonly price: Price | null;
}

export interface Written {
  readonly text: string;
  readonly usage: Usage;
  readonly price: Price | null;
}

/** A server as whoever lent it sees it: without its key. */
export interface LentServer extends Pick<ServerSettings, "name" | "url"> {
  /** Those that the file names can be taken back; others are found, or the environment names them. */
  readonly from: "file" | "environment" | "here";
  readonly trouble: ServerTrouble["kind"] | undefined;
  /** What it has by its own names, also what writes down speech. */
  readonly models: readonly string[];
}

export interface ModelServersOptions {
  /** Holds `models.json`. */
  readonly folder: string;
  readonly environment?: Readonly<Record<string, string | undefined>>;
  /** Where model programs of this computer are looked for. */
  readonly localPorts?: readonly number[] | undefined;
  /** Whether those who answer there may hear what is said. */
  readonly isTrustedPort?: (port: number) => boolean;
  /** Without a network, only models of this computer are in reach. */
  readonly isOnline?: () => boolean;
  /** There are others than before. */
  readonly changed?: () => void;
}

/** A server may be started anew with more abilities. */
const REFUSED_MS = 15 * 60_000;
const FRESH_MS = 30_000;
/** While there is none, somebody may be starting one. */
const FRESH_EMPTY_MS = 3000;
/** Nobody tells when a server has less to do, or a program of this computer has started. */
const NO_NEWS_MS = 60_000;

export class ModelServers {
  readonly #options: ModelServersOptions;
  #models: readonly KnownModel[] = [];
  #listener: Listener | undefined;
  /** What each server last listed, by its address. */
  readonly #listed = new Map<string, ServerModels>();
  #asked: readonly LentServer[] = [];
  /** A program of this computer has answered since the start. */
  #hasLocal = false;
  #settings: ModelSettings | undefined;
  /** Tells one state of the file from the next. */
  #settingsMark = "";
  #searched: ModelSettings | undefined;
  /** What the file said when the present models were found. */
  #foundBy: ModelSettings | undefined;
  #search: Promise<void> | undefined;
  #searchedAt = 0;
  readonly #refused = new Map<string, Refusals & { readonly until: number }>();
  /** Keys that a question was refused with. Many servers list their models all the same. */
  readonly #refusedKeys = new Set<string>();
  /** Aborted with the next news. */
  #news = new AbortController();

  constructor(options: ModelServersOptions) {
    this.#options = options;
  }

  /** The models as they were when they were last looked for. */
  get models(): readonly Model[] {
    return this.#models.map(({ server: _server, ownName: _ownName, ...model }) => model);
  }

  /**
   * Whether the person means teammates to think: they named a server, or one of this
   * computer has answered since the start. It may be out of reach for a while.
   */
  get isLent(): boolean {
    return this.#hasLocal || this.#readSettings().servers.length > 0;
  }

  /** What keeps servers that the person named from lending their models. */
  get troubles(): readonly ServerTrouble[] {
    const asked = this.#asked.flatMap(({ from, name: server, trouble: kind }) =>
      from === "here" || kind === undefined ? [] : [{ kind, server }],
    );
    return [...this.#readSettings().troubles, ...asked];
  }

  /** Where the person names servers. */
  get path(): string {
    return join(this.#options.folder, "models.json");
  }

  /** All servers, as they were when they were last asked. */
  get lent(): readonly LentServer[] {
    const named = this.#readSettings().inFile.map(({ name, url, trouble }): LentServer => {
      const asked = this.#asked.find((one) => one.url === url && one.name === name);
      return { models: [], ...asked, name, url, from: "file", trouble: trouble ?? asked?.trouble };
    });
    const isNamed = (url: string) => named.some((one) => one.url === url);
    return [...named, ...this.#asked.filter(({ from, url }) => from !== "file" && !isNamed(url))];
  }

  /** The hosts beyond this computer that get what models are told. */
  get placesBeyond(): readonly string[] {
    const hosts = this.#readSettings().servers.map(({ url }) => new URL(url));
    return [
      ...new Set(hosts.filter((url) => !isLoopbackHost(url.hostname)).map(({ host }) => host)),
    ];
  }

  /**
   * Writes a server into the file once it has answered, and says what is wrong with it otherwise.
   * Throws `UnreadableSettings`, or why the file can't be written.
   */
  async lend(given: ServerSettings, lentBy?: string): Promise<ServerTrouble["kind"] | undefined> {
    const server = serverIn(given);
    if (!server || server.trouble) return server?.trouble ?? "no_address";
    if (!this.#isTrusted(server)) return "unreachable";
    const found = await tryServer(server);
    if (typeof found === "string") return found;
    writeServer(this.path, found, lentBy);
    await this.refresh();
    return undefined;
  }

  /** Nothing more is sent to the server. Throws as `lend` does. */
  async takeBack(server: Pick<ServerSettings, "name" | "url">): Promise<void> {
    strikeServer(this.path, server);
    await this.refresh();
  }

  /** Who lent them is gone, and pays for nobody any more. */
  forgetThoseOf(lentBy: string): void {
    if (this.#readSettings().inFile.length > 0) strikeServersOf(this.path, lentBy);
    void this.refresh();
  }

  /** Nobody is left who would know of them, or of their keys. */
  forgetAll(): void {
    rmSync(this.path, { force: true });
    void this.refresh();
  }

  #readSettings(): ModelSettings {
    const { environment = process.env } = this.#options;
    const found = statSync(this.path, { throwIfNoEntry: false });
    const mark = found ? `${found.mtimeMs} ${found.size} ${found.ino}` : "";
    if (!this.#settings || mark !== this.#settingsMark) {
      this.#settings = readSettings(this.path, environment);
      this.#settingsMark = mark;
    }
    return this.#settings;
  }

  /** Null stands for the first model. */
  find(id: string | null): Model | undefined {
    const model = this.#find(id);
    return model && { ...model, memory: model.memory ?? this.#refusedBy(model).memory };
  }

  /** Looks for servers, unless that was done a moment ago and nobody named others since. */
  refresh(): Promise<void> {
    const freshMs = this.#models.length > 0 ? FRESH_MS : FRESH_EMPTY_MS;
    const isSame = this.#searched === this.#readSettings();
    if (!isSame) return this.search();
    if (this.#search) return this.#search;
    if (Date.now() - this.#searchedAt < freshMs) return Promise.resolve();
    return this.#begin();
  }

  /**
   * Waits until the models are those of the file as it is: somebody may have struck a server
   * from it since, and that one is to hear nothing more.
   */
  async catchUp(): Promise<void> {
    if (this.#foundBy !== this.#readSettings()) await this.refresh();
  }

  /** Looks for servers, whenever that was done before. */
  async search(): Promise<void> {
    await this.#search;
    await this.#begin();
  }

  #begin(): Promise<void> {
    this.#search ??= this.#look().finally(() => {
      this.#search = undefined;
      this.#searchedAt = Date.now();
    });
    return this.#search;
  }

  /** There is a reason to ask again what no model has answered. */
  tellNews(): void {
    const news = this.#news;
    this.#news = new AbortController();
    news.abort();
  }

  /** Waits for a reason to ask again. False where there was none for a minute. */
  nextNews(stopped: AbortSignal): Promise<boolean> {
    const signal = AbortSignal.any([stopped, this.#news.signal]);
    return pause(NO_NEWS_MS, false, { signal, ref: false }).catch(() => true);
  }

  /** Why there is no such model: its server may be out of reach, or refuse its key. */
  whyMissing(id: string | null): ModelTrouble {
    const named = this.#asked.filter(({ from }) => from !== "here");
    const own = named.find(({ name }) => id?.startsWith(`${name}/`));
    const server = own ?? named.find(({ trouble }) => trouble !== undefined);
    if (server?.trouble === "refused_key")
      return new ModelTrouble("model_key_refused", `${server.name} does not accept its key`);
    if (server?.trouble === "unreachable") return this.#outOfReach(server);
    // Its program may only have to be started.
    const isHere = id === null || (id.startsWith("local/") && this.#asked.length === named.length);
    return isHere
      ? new ModelTrouble("model_unreachable", "No model program answers")
      : new ModelTrouble("model_missing", `${id} is not there any more`);
  }

  #outOfReach({ name, url }: Pick<ServerSettings, "name" | "url">): ModelTrouble {
    const isHere = isLoopbackHost(new URL(url).hostname);
    return isHere || this.#options.isOnline?.() !== false
      ? new ModelTrouble("model_unreachable", `${name} does not answer`)
      : new ModelTrouble("model_offline", `There is no network to reach ${name}`);
  }

  /** Ends when the answer is whole, or was stopped; throws a `ModelTrouble`. */
  async converse(talk: Talk): Promise<void> {
    const model =
      this.#find(talk.modelId) ?? fail(`There is no model ${talk.modelId} at the moment`);
    // What speaks with servers is large, and many never need it.
    const { converse } = await import("./converse.ts");
    const wasNamed = this.#namedAs(model.server) !== undefined;
    const currentServer = () => {
      const named = this.#namedAs(model.server);
      if (wasNamed && !named) fail(`${model.server.name} lends its models no more`);
      const server = named ?? model.server;
      this.#requireTrust(server);
      return server;
    };
    try {
      await converse(currentServer, model.ownName, talk, this.#refusedBy(model));
    } catch (error) {
      const kind = error instanceof ModelTrouble ? error.kind : undefined;
      if (kind) this.#noteAnswer(model.server, kind);
      throw kind === "model_unreachable" ? this.#outOfReach(model.server) : error;
    }
    if (!talk.stopped.aborted) this.#noteAnswer(model.server);
  }

  /** Questions show more of a server than its list does. */
  #noteAnswer(asked: ServerSettings, trouble?: ModelTroubleKind): void {
    const key = keyOf(this.#namedAs(asked) ?? asked);
    const isRefused = trouble === "model_key_refused";
    if (isRefused) this.#refusedKeys.add(key);
    else if (!trouble) this.#refusedKeys.delete(key);
    const isOut = isRefused || trouble === "model_unreachable";
    const known = this.#asked.find(({ url }) => url === asked.url);
    if (isOut !== (known?.trouble !== undefined)) void this.search();
  }

  /** What the person says of it by now; undefined for one that they don't name. */
  #namedAs({ url, name }: ServerSettings): ServerSettings | undefined {
    return this.#readSettings().servers.find((one) => one.url === url && one.name === name);
  }

  #refusedBy({ server: { url }, ownName }: KnownModel): Refusals {
    const key = `${url} ${ownName}`;
    const known = this.#refused.get(key);
    if (known && known.until > Date.now()) return known;
    const none = { until: Date.now() + REFUSED_MS, extras: new Set<never>(), memory: null };
    this.#refused.set(key, none);
    return none;
  }

  /** Whether there is somebody to turn speech into text. */
  get hears(): boolean {
    return this.#listener !== undefined;
  }

  /** What it takes to write down speech. */
  get speechPrice(): Price | null {
    return this.#listener?.price ?? null;
  }

  /** What is said in a recording; "auto" leaves the language to the model. */
  async writeDown(recording: Recording): Promise<Written> {
    await this.catchUp();
    const { server, model, price } = this.#listener ?? fail("No model turns speech into text");
    const { writeDown } = await import("./write-down.ts");
    this.#requireTrust(server);
    return { ...(await writeDown(server, model, recording)), price };
  }

  /** A program may have ended since it was found, and somebody else have taken its port. */
  #requireTrust(server: ServerSettings): void {
    if (!this.#isTrusted(server))
      throw new ModelTrouble(
        "model_unreachable",
        `Somebody else answers in place of ${server.name}`,
      );
  }

  #isTrusted({ url }: ServerSettings): boolean {
    const { hostname, port } = new URL(url);
    return !isLoopbackHost(hostname) || this.#options.isTrustedPort?.(Number(port)) !== false;
  }

  #find(id: string | null): KnownModel | undefined {
    return id === null ? this.#models[0] : this.#models.find((model) => model.id === id);
  }

  async #look(): Promise<void> {
    const { localPorts, changed } = this.#options;
    const settings = this.#readSettings();
    this.#searched = settings;
    const { servers, prices } = settings;
    const local = localServers(localPorts && [...localPorts]);
    const named = new Set(servers.map(({ url }) => url));
    const asked = [
      ...servers.map((server) => ({ server, isLocal: false })),
      ...local.filter(({ url }) => !named.has(url)).map((server) => ({ server, isLocal: true })),
    ].filter(({ server }) => this.#isTrusted(server));
    const found = await Promise.all(
      asked.map(async ({ server, isLocal }) => {
        const answer = await listModels(server, isLocal);
        const listed = typeof answer === "string" ? undefined : answer;
        if (listed) this.#listed.set(server.url, listed);
        // A server that was named is still meant while it doesn't answer.
        const known = listed ?? (isLocal ? undefined : this.#listed.get(server.url));
        const isEmpty = listed?.models.length === 0 && listed.listener === undefined;
        const isRefused = this.#refusedKeys.has(keyOf(server));
        const shown = isRefused ? "refused_key" : isEmpty ? "empty" : undefined;
        const trouble = typeof answer === "string" ? answer : shown;
        return { server, isLocal, trouble, ...(known ?? { models: [], listener: undefined }) };
      }),
    );
    const priceOf = (name: string, isLocal: boolean) => (isLocal ? null : (prices[name] ?? null));
    const models = new Map<string, KnownModel>();
    for (const { server, isLocal, trouble, models: listed } of found) {
      for (const { name: ownName, thinks, memory } of listed) {
        const listedAs = ownName.replace(/^models\//, "");
        const id = listedAs.includes("/") ? listedAs : `${server.name}/${listedAs}`;
        if (models.has(id)) continue;
        const name = ownName.split("/").at(-1) ?? ownName;
        const price = priceOf(ownName, isLocal);
        const isOut = trouble !== undefined;
        models.set(id, { id, name, thinks, price, memory, isOut, server, ownName });
      }
    }
    const state = () => JSON.stringify([this.#models, this.#listener, this.#asked]);
    const before = state();
    this.#asked = found.flatMap(({ server, isLocal, trouble, models: listed, listener }) => {
      const names = [...listed.map(({ name }) => name), ...(listener ? [listener] : [])];
      if (isLocal && names.length === 0) return [];
      const from = isLocal ? "here" : settings.inFile.includes(server) ? "file" : "environment";
      return [{ name: server.name, url: server.url, from, trouble, models: names }];
    });
    this.#models = [...models.values()];
    this.#foundBy = settings;
    this.#listener = found.flatMap(({ server, isLocal, listener: model }) =>
      model === undefined ? [] : [{ server, model, price: priceOf(model, isLocal) }],
    )[0];
    this.#hasLocal ||= found.some(({ isLocal, models: listed }) => isLocal && listed.length > 0);
    if (state() === before) return;
    // Whoever runs a service reads its log, and no page.
    for (const { kind, server } of this.troubles)
      if (kind === "refused_key")
        console.warn(
          `[Models] ${server} does not accept its key. A new one belongs into ${this.path}`,
        );
    this.tellNews();
    changed?.();
  }
}

const keyOf = ({ url, key }: ServerSettings) => `${url} ${key}`;

function fail(message: string): never {
  throw new ModelTrouble("model_missing", message);
}
