// The core as the shell sees it: JSON texts in and out, one store, one writer.

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Surroundings } from "@orvane/agent-host";
import { Connectors } from "@orvane/connectors";
import { ModelServers } from "@orvane/model-servers";
import type { CoreNews } from "@orvane/protocol/core-events";
import { type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import { accountById } from "./account/accounts.ts";
import { isTrustedPort } from "./browser-pages/own-connection.ts";
import type { Call } from "./call.ts";
import { Caller } from "./caller.ts";
import { Changes } from "./changes.ts";
import { KeepAwake } from "./computer/keep-awake.ts";
import { MemberComputers } from "./computer/member-computers.ts";
import { LocalPrograms } from "./computer/programs.ts";
import { ConnectPages } from "./connections/connect-pages.ts";
import { withdrawOrphans } from "./connections/orphans.ts";
import { cardHtml } from "./conversation/card-html.ts";
import { markRead } from "./conversation/read-marks.ts";
import { ShownPages } from "./conversation/shown-pages.ts";
import type { Recordings } from "./conversation/speech.ts";
import { failInterruptedStaging } from "./conversation/staging.ts";
import { exportDiagnostics } from "./diagnostics.ts";
import { EventStream } from "./event-stream.ts";
import { CoreFailureError, diskTrouble, fail } from "./failure.ts";
import { Arrivals } from "./files/arrivals.ts";
import { FileStore } from "./files/file-store.ts";
import { type MediaAnswer, MediaStreams } from "./files/media.ts";
import { type Arguments, record } from "./input.ts";
import { commands, lastingCommands, queries } from "./operations.ts";
import { Preferences } from "./preferences.ts";
import { requireReach, sharedCommands, sharedQueries } from "./reach.ts";
import type { ServiceAccount } from "./services/service-account.ts";
import { Services } from "./services/services.ts";
import { isSharedCommand, isSharedQuery } from "./services/shared-work.ts";
import { SignIn } from "./sign-in/sign-in.ts";
import { checkLater } from "./store/check-later.ts";
import type { AccountRow, ConversationRow } from "./store/rows.ts";
import { Store } from "./store/store.ts";
import { dropStaleGrants } from "./teammates/grants.ts";
import { OpenQuestions } from "./teammates/open-questions.ts";
import { ScheduledTasks } from "./teammates/scheduled-tasks.ts";
import { Teammates } from "./teammates/teammates.ts";
import { TeammateTools } from "./teammates/tools.ts";
import { Turns } from "./teammates/turns.ts";
import { readOwnerKey } from "./workspace/owner-key.ts";

export interface CoreConfig {
  readonly v2DataDir: string;
  readonly stage: string;
  readonly version: string;
  readonly build: number;
  readonly systemLanguages: readonly string[];
  /** In which programs of the person run, unless the login shell is to tell. */
  readonly surroundings?: () => Promise<Surroundings>;
  /** Where model programs of this computer are looked for; by default where they usually are. */
  readonly modelPorts?: readonly number[];
  /** Others reach it from their computers, and nobody sits at this one. */
  readonly isShared?: boolean;
}

/** How often those at other computers are told of what changes with nearly everything. */
const NEWS_MS = 500;
const READ_MS = 100;

export class LocalCore {
  readonly store: Store;
  readonly files: FileStore;
  readonly arrivals: Arrivals;
  readonly preferences: Preferences;
  /** The person at this computer. */
  readonly here: Caller;
  readonly callers = new Set<Caller>();
  readonly turns = new Turns();
  readonly questions = new OpenQuestions();
  readonly teammates: Teammates;
  readonly tasks: ScheduledTasks;
  readonly signIn: SignIn;
  readonly programs: LocalPrograms;
  readonly models: ModelServers;
  readonly recordings: Recordings = new Map();
  readonly awake: KeepAwake;
  readonly connectors: Connectors;
  readonly connectPages: ConnectPages;
  readonly tools: TeammateTools;
  /** Whose agents answer here, too; only a shared core has members elsewhere. */
  readonly memberComputers: MemberComputers | undefined;
  /** Those of other computers; a shared core knows none. */
  readonly services: Services | undefined;
  readonly shownPages: ShownPages;
  private readonly media: MediaStreams;
  private readonly events: EventStream;
  private readonly stopCheck: () => void;
  private readonly readers = new Set<Caller>();
  private newsTimer: NodeJS.Timeout | undefined;
  private isOnline = true;
  isClosed = false;

  constructor(readonly config: CoreConfig) {
    this.store = Store.open(config.v2DataDir);
    this.events = new EventStream(this.store);
    try {
      this.files = new FileStore(join(config.v2DataDir, "files"), this.store);
      this.arrivals = new Arrivals(join(config.v2DataDir, "files"));
      this.media = new MediaStreams(this.files);
      this.shownPages = new ShownPages(this.store);
      this.preferences = new Preferences(config.v2DataDir, config.systemLanguages);
      this.here = new Caller(this.store, null, () => this.activeAccount);
      this.callers.add(this.here);
      this.memberComputers = config.isShared ? new MemberComputers(this) : undefined;
      this.teammates = new Teammates(this);
      this.tasks = new ScheduledTasks(this);
      this.signIn = new SignIn(this);
      this.programs = new LocalPrograms(this, () => this.services?.computerChanged());
      this.models = new ModelServers({
        folder: config.v2DataDir,
        localPorts: config.modelPorts,
        isTrustedPort,
        changed: () => this.modelsChanged(),
      });
      this.connectors = new Connectors(join(config.v2DataDir, "connectors"), (owner) =>
        this.connectorsChanged(owner),
      );
      this.connectPages = new ConnectPages(this);
      this.tools = new TeammateTools(this);
      failInterruptedStaging(this);
      this.teammates.resume();
      this.tools.resume();
      withdrawOrphans(this);
      this.tasks.start();
      this.awake = new KeepAwake(this);
      this.awake.start();
      this.programs.start();
      void this.models.refresh();
      this.services = config.isShared ? undefined : new Services(this);
      if (!config.isShared)
        this.signIn
          .listen()
          .catch((error) => console.error("[Core] no page for signing in:", error));
    } catch (error) {
      this.store.noteFailure(error);
      this.store.close();
      throw error;
    }
    this.stopCheck = this.store.wasCutOff ? checkLater(this.store) : () => undefined;
  }

  get revision(): number {
    return this.events.rev;
  }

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
    else this.store.run("INSERT OR REPLACE INTO state (key, value) VALUES (?, ?)", key, value);
  }

  /** Runs the step in one transaction, and tells what it changed after the commit. */
  change<T>(step: (changes: Changes) => T): T {
    const changes = new Changes();
    const result = this.store.transaction(() => step(changes));
    this.files.clearDiscarded();
    if (changes.concernsPeople) {
      this.store.keepSpare();
      this.shownPages.forget();
      for (const id of this.openIds()) changes.conversation(id);
    }
    if (this.services?.active) this.here.news.forget();
    else this.here.news.add(this.activeAccount, changes);
    for (const { topic, kind } of changes.events)
      if (kind === "conversation_changed") this.shownPages.forget(topic.slice("conv:".length));
    this.events.tell(changes);
    this.newsSoon();
    changes.runSteps();
    return result;
  }

  newsSoon(): void {
    if (this.callers.size > 1) this.newsTimer ??= setTimeout(() => this.tellOthers(), NEWS_MS);
  }

  /** Their workspaces, rights and unread marks. */
  private tellOthers(): void {
    this.newsTimer = undefined;
    this.announce((changes) => {
      for (const caller of this.callers)
        if (!caller.isHere) caller.news.add(caller.account, changes);
    });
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
    this.callers.add(caller);
    return caller;
  }

  leave(caller: Caller): void {
    this.callers.delete(caller);
    this.memberComputers?.left(caller);
  }

  /** Nobody stays whose sign-in has ended. */
  leaveEnded(): void {
    for (const caller of this.callers) if (!caller.isHere && !caller.account) caller.onEnd();
  }

  /** Conversations that anybody shows. */
  openIds(): ReadonlySet<string> {
    return new Set([...this.callers].flatMap(({ open }) => [...open.ids()]));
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

  /** Tells of something that no table holds. */
  announce(step: (changes: Changes) => void): void {
    // A teammate that is cut off may say a last word.
    if (this.isClosed) return;
    const changes = new Changes();
    step(changes);
    this.events.tell(changes);
  }

  /** What was allowed for an account ends with it, and with what its tools were. */
  private connectorsChanged(owner: string): void {
    if (this.isClosed) return;
    const { workspaceId, personId } = readOwnerKey(owner);
    const accounts = this.connectors.accounts(owner);
    this.attempt(() =>
      this.change((changes) => {
        dropStaleGrants(this.store, workspaceId, personId, accounts);
        changes.tell("connectors", "connectors_changed");
      }),
    );
  }

  private modelsChanged(): void {
    if (this.isClosed) return;
    this.announce((changes) => {
      changes.lists("/api/app/models");
      for (const id of this.store.values<string>("SELECT id FROM workspaces"))
        changes.tell(`speech:${id}`, "speech_changed");
    });
  }

  onEvent(callback: (eventText: string) => void, caller = this.here): unknown {
    this.events.add(callback, (event, audience) => caller.mayHear(event, audience));
    return callback;
  }

  removeEventListener(handle: unknown): void {
    this.events.remove(handle as (eventText: string) => void);
  }

  retell(event: CoreNews): number {
    return this.events.retell(event);
  }

  /** The account in use, when it is one at a service. */
  private elsewhere(caller: Caller): ServiceAccount | undefined {
    return caller.isHere ? this.services?.active : undefined;
  }

  query(context: string, name: string, args: string, caller = this.here): Promise<string> {
    return this.answer(caller, context, args, (call, parsed) => {
      const elsewhere = this.elsewhere(caller);
      const here = elsewhere && this.services?.answerHere(elsewhere, context, name, parsed);
      if (here) return here;
      if (elsewhere && isSharedQuery(name, parsed)) return elsewhere.query(context, name, args);
      const run =
        queries.get(name) ?? fail("not_found", "unknown_operation", `There is no query ${name}`);
      requireReach(caller, sharedQueries, name);
      return { ok: true, rev: this.revision, data: run(call, parsed) };
    });
  }

  command(context: string, name: string, args: string, caller = this.here): Promise<string> {
    return this.answer(caller, context, args, async (call, parsed) => {
      const elsewhere = this.elsewhere(caller);
      const here = elsewhere && this.services?.answerHere(elsewhere, context, name, parsed);
      if (here) return here;
      if (elsewhere && isSharedCommand(name, parsed))
        return elsewhere.command(context, name, parsed);
      const lasting = lastingCommands.get(name);
      const run = commands.get(name);
      if (!lasting && !run) fail("not_found", "unknown_operation", `There is no command ${name}`);
      requireReach(caller, sharedCommands, name);
      const data = lasting
        ? await lasting(call, parsed)
        : this.change((changes) => run?.(call, parsed, changes));
      return { ok: true, rev: this.revision, data: data ?? {} };
    });
  }

  private async answer(
    caller: Caller,
    contextText: string,
    argsText: string,
    /** A service's answer is a text already. */
    run: (call: Call, args: Arguments) => CoreResult | Promise<CoreResult | string>,
  ): Promise<string> {
    const { windowId } = JSON.parse(contextText) as { windowId: string };
    try {
      const answer = await run(this.callFrom(caller, windowId), record(JSON.parse(argsText)));
      return typeof answer === "string" ? answer : JSON.stringify(answer);
    } catch (error) {
      if (error instanceof CoreFailureError)
        return JSON.stringify({ ok: false, error: error.failure });
      this.store.noteFailure(error);
      console.error("[Core] an operation failed:", error);
      const trouble = diskTrouble(error);
      if (trouble) return JSON.stringify({ ok: false, error: trouble });
      const message = error instanceof Error ? error.message : String(error);
      return JSON.stringify(coreFailure("internal", "internal", message, true));
    }
  }

  private callFrom(caller: Caller, windowId: string): Call {
    let account: AccountRow | undefined;
    return {
      core: this,
      store: this.store,
      caller,
      windowId,
      get account() {
        account ??= caller.account ?? fail("auth", "signed_out", "Nobody is signed in");
        return account;
      },
    };
  }

  fetchMedia = async (
    _account: null,
    mediaPath: string,
    range: string | null,
    _origin = "",
    caller = this.here,
  ): Promise<MediaAnswer> => {
    const elsewhere = this.elsewhere(caller);
    if (!elsewhere) return this.media.fetch(mediaPath, range, caller.account?.id);
    const found = await this.services?.fetchMedia(elsewhere, mediaPath, range);
    if (!found) return { status: 503, contentType: "text/plain" };
    const { chunks, ...answer } = found;
    return { ...answer, streamId: this.media.add(chunks) };
  };
  readMedia = (streamId: string) => this.media.read(streamId);
  closeMedia = (streamId: string) => this.media.close(streamId);

  async readCardHtml(
    _account: null,
    convStreamId: string,
    messageId: string,
    blockIdx: number,
    caller = this.here,
  ): Promise<string | null> {
    const elsewhere = this.elsewhere(caller);
    if (elsewhere) return elsewhere.link.call("readCardHtml", convStreamId, messageId, blockIdx);
    const reader = caller.account;
    return reader ? cardHtml(this.store, reader.id, convStreamId, messageId, blockIdx) : null;
  }

  handleAuthCallback(rawUrl: string): Promise<void> {
    return this.signIn.complete(rawUrl);
  }

  windowFocused(windowId: string | null, caller = this.here): void {
    // Whoever comes back may have started a model program meanwhile.
    if (caller.isHere) void this.models.refresh();
    caller.open.focus(windowId);
    if (caller.isHere) this.services?.windowFocused(windowId);
    this.markOpenRead(caller);
  }

  windowClosed(windowId: string, caller = this.here): void {
    caller.open.closeWindow(windowId);
    this.elsewhere(caller)?.link.tell("windowClosed", windowId);
  }

  foregrounded(caller = this.here): void {
    this.elsewhere(caller)?.link.tell("foregrounded");
    this.markOpenRead(caller);
  }

  notificationOpened(convStreamId: string | null, caller = this.here): void {
    this.elsewhere(caller)?.link.tell("notificationOpened", convStreamId);
    const reader = caller.account;
    if (!reader || convStreamId === null) return;
    this.attempt(() =>
      this.change((changes) => markRead(this.store, reader.id, convStreamId, changes)),
    );
  }

  /** Once the answer that shows the conversation is out. */
  readSoon(caller: Caller, { id, last_seq }: ConversationRow): void {
    if (last_seq === 0 || !caller.open.beingRead().has(id)) return;
    if (caller.isHere) {
      queueMicrotask(() => this.markOpenRead(caller));
      return;
    }
    // Many look at the same moment: one step for all of them.
    this.readers.add(caller);
    if (this.readers.size > 1) return;
    setTimeout(() => {
      const readers = [...this.readers];
      this.readers.clear();
      this.markOpenRead(...readers);
    }, READ_MS);
  }

  private markOpenRead(...callers: readonly Caller[]): void {
    const readers = this.isClosed ? [] : callers.filter(({ open }) => open.beingRead().size > 0);
    if (readers.length === 0) return;
    this.attempt(() =>
      this.change((changes) => {
        for (const { account, open } of readers)
          for (const id of account ? open.beingRead() : [])
            markRead(this.store, account?.id ?? "", id, changes);
      }),
    );
  }

  networkChanged(online: boolean): void {
    if (online === this.isOnline) return;
    this.isOnline = online;
    this.announce((changes) => changes.tell("network", "network_changed", { online }));
    if (online) this.services?.renew();
  }

  setSystemLanguages(tags: readonly string[]): void {
    if (!this.preferences.setSystemLanguages(tags)) return;
    this.announce((changes) =>
      changes.tell("settings", "language_changed", { ...this.preferences.language }),
    );
  }

  /** Clocks and connections have stood still meanwhile. */
  powerChanged(isAwake: boolean): void {
    if (!isAwake) return;
    this.services?.renew();
    this.tasks.lookNow();
  }

  /** A Mac may tell of its sleep later than people are back. */
  appActive(isActive: boolean): void {
    if (isActive) this.tasks.lookNow();
  }

  pushAudio(streamId: string, bytes: ArrayBuffer): void {
    this.recordings.get(streamId)?.dictation?.hear(Buffer.from(bytes));
  }

  /** What only a service would have a use for. */
  flushAnalytics(): void {}

  /**
   * This core reads nothing of what older releases kept: there is nothing to wait for. The
   * shell looks for those releases until this mark stands.
   */
  async runStartupMigration(): Promise<void> {
    const mark = join(this.config.v2DataDir, "migration_v2.json");
    writeFileSync(mark, JSON.stringify({ completed: true }));
  }

  exportDiagnostics(path: string): Promise<void> {
    return exportDiagnostics(this, path);
  }

  debugPanic(): never {
    throw new Error("The core was asked to fail");
  }

  async shutdown(): Promise<void> {
    if (this.isClosed) return;
    this.isClosed = true;
    clearTimeout(this.newsTimer);
    this.stopCheck();
    this.teammates.stop();
    this.memberComputers?.stop();
    this.tasks.stop();
    this.signIn.stop();
    this.programs.stop();
    this.awake.stop();
    this.connectPages.stop();
    this.tools.stop();
    this.services?.stop();
    this.media.closeAll();
    this.store.close();
  }
}
