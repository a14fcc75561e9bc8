// The ground on which all services of the core stand: what is stored, who is connected, and
// the one way to change something and tell of it. It knows none of the services.

import { join } from "node:path";
import type { Surroundings } from "@orvane/agent-host";
import { containingConversation } from "@orvane/protocol/conv-stream-id";
import { accountById } from "./account/accounts.ts";
import { NewsForOthers } from "./account/news-for-others.ts";
import { Caller } from "./caller.ts";
import { Changes } from "./changes.ts";
import { takesPart } from "./conversation/access.ts";
import { ShownToAll } from "./conversation/shown-to-all.ts";
import { EventStream } from "./event-stream.ts";
import { Arrivals } from "./files/arrivals.ts";
import { FileStore } from "./files/file-store.ts";
import { Preferences } from "./preferences.ts";
import type { FailedTry } from "./store/former-store.ts";
import type { AccountRow } from "./store/rows.ts";
import { Store } from "./store/store.ts";

export interface CoreConfig {
  readonly v2DataDir: string;
  readonly stage: string;
  readonly version: string;
  readonly build: number;
  readonly systemLanguages: readonly string[];
  /** Usage would be counted under this name. Nothing here counts any. */
  readonly analytics?: "production" | "development" | null;
  /** The environment that the person's programs run in. Without this, the login shell is asked. */
  readonly surroundings?: () => Promise<Surroundings>;
  /** Model programs of this computer are looked for at these ports, or else at the usual ones. */
  readonly modelPorts?: readonly number[];
  /** Where people find their files. */
  readonly downloadsDir?: string;
  /** The core serves people at other computers, and nobody sits at this one. */
  readonly isShared?: boolean;
  /** What members of a shared core may connect though it is not on the public internet. */
  readonly toolHosts?: readonly string[];
  /** Where a shared core has the key to its members' accounts. */
  readonly accountKey?: string;
  /** A newer release was tried and left again. What it made of the store is taken back. */
  readonly failedTry?: FailedTry | undefined;
}

/** The core with some of its services. A function's type names those that it touches. */
export type CoreWith<Needs> = CoreBase & Readonly<Needs>;

const SPARE_MS = 1000;

export class CoreBase {
  readonly config: CoreConfig;
  readonly store: Store;
  readonly events: EventStream;
  readonly files: FileStore;
  readonly arrivals: Arrivals;
  readonly preferences: Preferences;
  readonly shownToAll: ShownToAll;
  /** The person at this computer. */
  readonly here: Caller;
  readonly callers = new Set<Caller>();
  readonly newsForOthers = new NewsForOthers(this);
  #spareTimer: NodeJS.Timeout | undefined;
  #isSpareOld = false;
  #isClosed = false;
  readonly #unfinished = new Set<Promise<void>>();

  constructor(config: CoreConfig) {
    this.config = config;
    this.store = Store.open(config.v2DataDir, undefined, config.failedTry);
    this.events = new EventStream(this.store);
    try {
      this.files = new FileStore(join(config.v2DataDir, "files"), this.store, {
        folder: config.downloadsDir,
        // Nobody listens yet while the core opens.
        moved: (paths) =>
          setImmediate(() =>
            this.announce((changes) => changes.tell("notices", "files_moved", { paths })),
          ),
      });
      this.arrivals = new Arrivals(join(config.v2DataDir, "files"));
      this.shownToAll = new ShownToAll(this.store);
      this.preferences = new Preferences(config.v2DataDir, config.systemLanguages);
      this.here = new Caller(this.store, null, () => this.activeAccount);
      this.callers.add(this.here);
    } catch (error) {
      this.giveUp(error);
      throw error;
    }
  }

  /** The core can't be opened. Should its store be damaged, the next try repairs it. */
  protected giveUp(error: unknown): void {
    this.store.noteFailure(error);
    this.store.close();
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  /** Nothing more is told. The store stays open for what the services still have to write. */
  protected close(): void {
    this.#isClosed = true;
    this.newsForOthers.stop();
    clearTimeout(this.#spareTimer);
  }

  /** Nobody is signed in, or the account in use is one at a service. */
  get activeAccount(): AccountRow | undefined {
    const id = this.state("active_account");
    return id === undefined ? undefined : accountById(this.store, id);
  }

  /** Small facts of this installation. */
  state(key: string): string | undefined {
    return this.store.value<string>("SELECT value FROM state WHERE key = ?", key);
  }

  setState(key: string, value: string | null): void {
    if (value === null) this.store.run("DELETE FROM state WHERE key = ?", key);
    else this.store.insert("state", { key, value }, "REPLACE");
  }

  /** Whoever takes the place of another one has read nothing of what windows still show. */
  useAccount(key: string | null): void {
    if (key !== this.state("active_account")) this.here.open.letGo();
    this.setState("active_account", key);
  }

  /** Runs the step in one transaction, and tells what it changed after the commit. */
  change<T>(step: (changes: Changes) => T): T {
    const changes = new Changes();
    const result = this.store.transaction(() => step(changes));
    this.files.clearDiscarded();
    if (changes.concernsPeople) {
      this.#keepSpare();
      this.shownToAll.forgetAll();
      this.#tellOfPeople(changes);
    }
    if (changes.deletesForGood) {
      this.#forgetInCopies();
      // What was begun there went along.
      changes.tell("drafts", "drafts_changed");
    }
    const account = this.activeAccount;
    if (!account && this.#isAtService()) this.here.news.forget();
    else this.here.news.add(account, changes);
    for (const { news } of changes.events)
      if (news.kind === "conversation_changed")
        this.shownToAll.forget(news.payload.convStreamId, news.payload);
    const reached = this.events.tell(changes);
    this.newsForOthers.soon(
      (caller) =>
        changes.concernsWorkspaces ||
        reached.has(caller) ||
        changes.people.has(caller.accountId ?? ""),
    );
    if (changes.hasNewcomer) this.newsForOthers.later();
    changes.runSteps();
    return result;
  }

  #forgetInCopies(): void {
    this.#keepSpare();
    // At a service, older ones hold what is others' as well, and lapse by their age.
    if (this.config.isShared) return;
    // As long as people are told of a loss, they may want the damaged store for it.
    const exceptDamaged = this.state("store_loss") !== undefined;
    this.attempt(() => this.store.dropOlderCopies({ exceptDamaged }));
  }

  /** The copy is made at once, unless it has just been done: newcomers may come in numbers. */
  #keepSpare(): void {
    if (this.#spareTimer) {
      this.#isSpareOld = true;
      return;
    }
    this.#isSpareOld = false;
    this.store.keepSpare();
    this.#spareTimer = setTimeout(() => {
      this.#spareTimer = undefined;
      if (this.#isSpareOld) this.#keepSpare();
    }, SPARE_MS).unref();
  }

  #tellOfPeople(changes: Changes): void {
    for (const id of this.openIds()) {
      if (changes.concernsConversations) changes.conversation(id);
      for (const person of changes.people.values())
        if (takesPart(this.store, containingConversation(id), person.id))
          changes.conversationNews(id, { person });
    }
  }

  /** The pages show an account of a service, and hear its news from there. */
  #isAtService(): boolean {
    const key = this.state("active_account") ?? "";
    return this.store.has("SELECT 1 FROM service_accounts WHERE key = ?", key);
  }

  /** A step that nobody waits for: what fails is logged, and never ends the application. */
  attempt(step: () => void): boolean {
    try {
      step();
      return true;
    } catch (error) {
      this.store.noteFailure(error);
      console.error("[Core] a step of its own failed:", error);
      return false;
    }
  }

  /** Nobody waits for this work. Once the core is closed, what comes of it is dropped. */
  finishLater<Result>(work: Promise<Result>, step: (result: Result) => void): void {
    const end = work
      .then((result) => {
        if (!this.isClosed) step(result);
      })
      .catch((error) => console.error("[Core] something was left unfinished:", error))
      .finally(() => this.#unfinished.delete(end));
    this.#unfinished.add(end);
  }

  protected async finished(): Promise<void> {
    await Promise.all(this.#unfinished);
  }

  /** Tells of something that no table holds. */
  announce(step: (changes: Changes) => void): void {
    // A teammate that is cut off may say a last word.
    if (this.isClosed) return;
    const changes = new Changes();
    step(changes);
    this.events.tell(changes);
  }

  /** Somebody at another computer, by the sign-in that the connection showed. */
  join(signIn: string, onEnd: () => void): Caller {
    const caller = new Caller(this.store, signIn, () =>
      this.store.get<AccountRow>(
        `SELECT a.* FROM accounts a JOIN sign_ins s ON s.account_id = a.id
         WHERE s.handle = ? AND a.gone_at IS NULL`,
        signIn,
      ),
    );
    caller.onEnd = onEnd;
    caller.open.isLeft = (caller.account?.last_sign_in ?? signIn) !== signIn;
    this.callers.add(caller);
    return caller;
  }

  /** Nobody stays whose sign-in has ended. */
  leaveEnded(): void {
    for (const caller of this.callers) if (!caller.isHere && !caller.account) caller.onEnd();
  }

  isShown(convStreamId: string): boolean {
    for (const { open } of this.callers) if (open.holds(convStreamId)) return true;
    return false;
  }

  /** Conversations that anybody shows. */
  openIds(): ReadonlySet<string> {
    return new Set([...this.callers].flatMap(({ open }) => [...open.ids()]));
  }
}
