// The core as the shell sees it: JSON texts in and out. It makes the services, each of which
// names by its type what else it touches, and ends them.

import { join } from "node:path";
import { Connectors, publicAddresses, Seal } from "@orvane/connectors";
import { ModelServers } from "@orvane/model-servers";
import { type CallerContext, type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import { parseLimited } from "@orvane/protocol/limited-json";
import { accountById } from "./account/accounts.ts";
import { isTrustedPort } from "./browser-pages/own-connection.ts";
import type { Call } from "./call.ts";
import type { Caller } from "./caller.ts";
import { followHome } from "./computer/agents-home.ts";
import { KeepAwake } from "./computer/keep-awake.ts";
import { MemberComputers } from "./computer/member-computers.ts";
import { LocalPrograms } from "./computer/programs.ts";
import { ConnectPages } from "./connect-pages/connect-pages.ts";
import { cardHtml } from "./conversation/card-html.ts";
import { renewOlderMessages } from "./conversation/older-messages.ts";
import { fileCame } from "./conversation/outbox.ts";
import { markRead } from "./conversation/read-marks.ts";
import { ReadWhenSeen } from "./conversation/read-when-seen.ts";
import { giveUp, type Recordings } from "./conversation/speech.ts";
import { StagedFiles } from "./conversation/staged-files.ts";
import { CoreBase, type CoreConfig } from "./core-base.ts";
import { exportDiagnostics } from "./diagnostics.ts";
import { CoreFailureError, diskTrouble, fail } from "./failure.ts";
import { type CopyPlace, type MediaAnswer, MediaStreams } from "./files/media.ts";
import { type Arguments, readInput } from "./input.ts";
import { ModelPages } from "./model-pages/model-pages.ts";
import { commands, lastingCommands, type OperationNeeds, queries } from "./operations.ts";
import { withLooseEnds } from "./outlive-errors.ts";
import { requireReach, sharedCommands, sharedQueries } from "./reach.ts";
import { SignIn } from "./sign-in/sign-in.ts";
import { checkLater } from "./store/check-later.ts";
import type { AccountRow } from "./store/rows.ts";
import { dropStaleGrants } from "./teammates/grants.ts";
import { OpenQuestions } from "./teammates/open-questions.ts";
import { ScheduledTasks } from "./teammates/scheduled-tasks.ts";
import { Teammates } from "./teammates/teammates.ts";
import { TeammateTools } from "./teammates/tools.ts";
import { Turns } from "./teammates/turns.ts";
import { endGoneQuestions } from "./teammates/unanswered.ts";
import { answerHere } from "./visited-services/answer-here.ts";
import type { ServiceAccount } from "./visited-services/service-account.ts";
import { Services } from "./visited-services/services.ts";
import { isSharedCommand, isSharedQuery } from "./visited-services/shared-work.ts";
import { withdrawOrphans } from "./workspace/orphans.ts";
import { readOwnerKey } from "./workspace/owner-key.ts";
import { Reservations } from "./workspace/spending.ts";

/**
 * A call whose window name is longer is refused in #callFrom, while windowFocused cuts the name to
 * this length. A name of 100 characters passes both untouched; one of 101 fails as a call and
 * loses its last character as a focus.
 */
const LONGEST_WINDOW_ID = 100;
/** Model servers are hung up on, which takes no time. */
const CHARGING_MS = 500;

/** What a service said, or everybody is given alike, is a text already. */
type Answer = CoreResult | string;

/**
 * Field initializers run right after super() returns and before the constructor's own body, so
 * they may use what CoreBase sets up, such as the store and the files, but not the services that
 * the constructor builds below. Those reach each other through the core they are given, which
 * makes the order of building part of the contract.
 */
export class LocalCore extends CoreBase {
  readonly turns = new Turns();
  readonly questions = new OpenQuestions();
  readonly teammates: Teammates;
  readonly tasks: ScheduledTasks;
  readonly signIn: SignIn;
  readonly programs: LocalPrograms;
  readonly models: ModelServers;
  /**
   * Keyed by the stream id that pushAudio is called with. Shutdown gives up whatever is still in
   * here.
   */
  readonly recordings: Recordings = new Map();
  readonly reservations = new Reservations(this.store);
  readonly awake: KeepAwake;
  readonly connectors: Connectors;
  readonly connectPages: ConnectPages;
  readonly modelPages: ModelPages;
  readonly tools: TeammateTools;
  /** Computers of members, whose agents answer here. Only a shared core knows any. */
  readonly memberComputers: MemberComputers | undefined;
  /** Services at which this person has accounts. A shared core is one itself, and knows none. */
  readonly services: Services | undefined;
  readonly readWhenSeen = new ReadWhenSeen(this);
  /** Files that no message has taken along yet, or whose message waits for them. */
  readonly staged = new StagedFiles(this.store, this.files, (file) => {
    // A file can finish arriving after shutdown has begun, when there is no more work to be done
    // with it.
    if (this.isClosed) return;
    // The account key on the file decides who goes on with it: the service account of that key if
    // there is one, otherwise this core, inside attempt because nobody waits for the result of
    // this callback.
    const elsewhere = this.services?.find(file.account_key);
    if (elsewhere) elsewhere.fileCame(file);
    else this.attempt(() => fileCame(this, file));
  });
  readonly #media: MediaStreams;
  readonly #stopCheck: () => void;
  readonly #stopRenewing: () => void;
  /**
   * Starts as true, so a first report of being online announces nothing, while a first report of
   * being offline does.
   */
  #isOnline = true;

  constructor(config: CoreConfig) {
    super(config);
    try {
      // Only a person's own core follows the home of the agents; a shared one skips it before any
      // service is built.
      if (!config.isShared) followHome(this.store);
      this.#media = new MediaStreams(this.files);
      this.memberComputers = config.isShared ? new MemberComputers(this) : undefined;
      this.teammates = new Teammates(this);
      this.tasks = new ScheduledTasks(this);
      // The services are made further down, so this callback and the next look them up when they
      // are called. Before that, and in a shared core for good, the optional call does nothing.
      this.signIn = new SignIn(this, (answer) => this.services?.comeBack(answer));
      this.programs = new LocalPrograms(this, () => this.services?.computerChanged());
      this.models = new ModelServers({
        folder: config.v2DataDir,
        localPorts: config.modelPorts,
        isTrustedPort,
        // Passed as a function, so the model servers read the present value each time and not the
        // one from when they were built.
        isOnline: () => this.#isOnline,
        changed: () => this.#modelsChanged(),
      });
      // The second argument is called with the owner's key whenever that owner's connectors
      // change. Only a shared core passes its own way to find addresses and a seal for the account
      // key; otherwise the defaults of Connectors hold.
      this.connectors = new Connectors(
        join(config.v2DataDir, "connectors"),
        (owner) => this.#connectorsChanged(owner),
        config.isShared
          ? {
              find: publicAddresses(config.toolHosts ?? []),
              seal: new Seal(config.accountKey ?? ""),
            }
          : {},
      );
      this.connectPages = new ConnectPages(this);
      this.modelPages = new ModelPages(this);
      this.tools = new TeammateTools(this);
      // Resuming picks up work that reaches other services through the core, so it comes after
      // turns, questions, connectors and tools have all been built. A service that resumed work
      // needs must be made above this line.
      this.teammates.resume();
      this.tools.resume();
      // Whoever runs a service can shut people out while it is closed.
      withdrawOrphans(this);
      this.tasks.start();
      this.awake = new KeepAwake(this);
      this.awake.start();
      this.programs.start();
      // A constructor cannot wait, so the refresh runs on by itself, and what it finds is told
      // through the changed callback above.
      void this.models.refresh();
      this.staged.resume();
      this.services = config.isShared ? undefined : new Services(this);
      // Failing to listen is only logged, since the rest of the core works without that page.
      if (!config.isShared)
        this.signIn
          .listen()
          .catch((error) => console.error("[Core] no page for signing in:", error));
    } catch (error) {
      // This is the method inherited from CoreBase, not the imported giveUp, which ends a
      // recording. Rethrowing afterwards keeps the caller from getting a half-built core.
      this.giveUp(error);
      throw error;
    }
    // The check is put off to later and made only if the store was cut off last time. Otherwise an
    // empty function stands in, so shutdown can call it without asking.
    this.#stopCheck = this.store.wasCutOff ? checkLater(this.store) : () => undefined;
    this.#stopRenewing = renewOlderMessages(this);
  }

  leave(caller: Caller): void {
    this.callers.delete(caller);
    this.memberComputers?.left(caller);
  }

  /** What was allowed for an account ends with it, and with what its tools were. */
  #connectorsChanged(owner: string): void {
    // Connectors may still report while the core is ending, and the store must not be written to
    // then.
    if (this.isClosed) return;
    const { workspaceId, personId } = readOwnerKey(owner);
    const accounts = this.connectors.accounts(owner);
    this.attempt(() =>
      this.change((changes) => {
        // All three steps share one change. Grants go first, so that the questions are looked at
        // against a store that no longer holds them, and the news is told last.
        dropStaleGrants(this.store, workspaceId, personId, accounts);
        endGoneQuestions(this, personId, changes);
        changes.tell("connectors", "connectors_changed");
      }),
    );
  }

  /**
   * Speech is told per workspace because each has a topic of its own: workspaces a and b get
   * speech:a and speech:b, besides the one list of models.
   */
  #modelsChanged(): void {
    if (this.isClosed) return;
    this.announce((changes) => {
      changes.lists("/api/app/models");
      for (const id of this.store.values<string>("SELECT id FROM workspaces"))
        changes.tell(`speech:${id}`, "speech_changed");
    });
  }

  onEvent(callback: (eventText: string) => void, caller = this.here): unknown {
    // The callback itself serves as the handle. Removing a listener therefore needs the very same
    // function that was added, not an equal one.
    this.events.add(callback, caller);
    return callback;
  }

  removeEventListener(handle: unknown): void {
    this.events.remove(handle as (eventText: string) => void);
  }

  /** The account in use, when it is one at a service. */
  #elsewhere(caller: Caller): ServiceAccount | undefined {
    // A caller from elsewhere is never passed on to a service, whatever account is active on this
    // computer.
    return caller.isHere ? this.services?.active : undefined;
  }

  /** What is about this very computer is answered here, also in a service's workspace. */
  #answerHere(account: ServiceAccount, ...asked: [string, string, Arguments]) {
    // Without a computer for that account the result is undefined, and query and command go on to
    // their next choice.
    const computer = this.services?.computerFor(account);
    return computer && answerHere(this, computer, ...asked);
  }

  query(context: string, name: string, args: string, caller = this.here): Promise<string> {
    return this.#answer(caller, context, [name, args], (call, parsed) => {
      // Three places are tried in order: this computer on behalf of the service's workspace, the
      // service itself for shared queries, and last the core's own table. A query that isn't
      // shared is answered from that table even while a service's account is in use.
      const elsewhere = this.services?.find(call.accountKey);
      const here = elsewhere && this.#answerHere(elsewhere, context, name, parsed);
      if (here) return here;
      if (elsewhere && isSharedQuery(name, parsed)) {
        // Whoever sees a conversation here needs no notice of what was said in it meanwhile.
        if (name === "conv.open") caller.open.open(call.windowId, String(parsed.convStreamId));
        return elsewhere.query(context, name, args);
      }
      const run =
        queries.get(name) ?? fail("not_found", "unknown_operation", `There is no query ${name}`);
      requireReach(caller, sharedQueries, name);
      const data = run(call, parsed);
      // Queries run without waiting, so nothing can change between the reading of the data and
      // that of the revision, and the two belong together.
      const { rev } = this.events;
      const text = this.shownToAll.textOf(data);
      // A text that is already there is set into the answer as it is, which spares writing it out
      // again. With revision 7 and the text [1] it becomes {"ok":true,"rev":7,"data":[1]}.
      // Otherwise an object goes back and #answer turns it into text.
      return text ? `{"ok":true,"rev":${rev},"data":${text}}` : { ok: true, rev, data };
    });
  }

  command(context: string, name: string, args: string, caller = this.here): Promise<string> {
    return this.#answer(caller, context, [name, args], async (call, parsed) => {
      const elsewhere = this.services?.find(call.accountKey);
      const here = elsewhere && this.#answerHere(elsewhere, context, name, parsed);
      if (here) return here;
      if (elsewhere && isSharedCommand(name, parsed)) {
        if (name === "conv.close") caller.open.close(call.windowId, String(parsed.convStreamId));
        return elsewhere.command(context, name, parsed);
      }
      // A name found in both tables runs as a lasting command. Those are awaited and get no
      // changes object, since a change cannot stay open across waiting; the others run as a whole
      // inside one change.
      const lasting = lastingCommands.get(name);
      const run = commands.get(name);
      if (!lasting && !run) fail("not_found", "unknown_operation", `There is no command ${name}`);
      requireReach(caller, sharedCommands, name);
      const data = lasting
        ? await lasting(call, parsed)
        : this.change((changes) => run?.(call, parsed, changes));
      // Reached only by commands carried out in this core, and meant for callers of the same
      // account. A command passed on to a service has returned before.
      this.newsForOthers.soon(({ accountId }) => accountId === caller.accountId);
      return { ok: true, rev: this.events.rev, data: data ?? {} };
    });
  }

  async #answer(
    caller: Caller,
    contextText: string,
    [name, argsText]: readonly [name: string, args: string],
    run: (call: Call<OperationNeeds>, args: Arguments) => Answer | Promise<Answer>,
  ): Promise<string> {
    const context = parseLimited(contextText) as Partial<CallerContext>;
    try {
      // Parsed inside the try, so that bad arguments come back as a failed answer instead of a
      // rejected promise.
      const asked = readInput(name, "params", parseLimited(argsText));
      const call = this.#callFrom(caller, context);
      // The async wrapper turns an error thrown straight away into a rejection, so withLooseEnds
      // meets both kinds in the same form.
      const answer = await withLooseEnds(async () => run(call, asked));
      return typeof answer === "string" ? answer : JSON.stringify(answer);
    } catch (error) {
      // A CoreFailureError is an expected outcome and goes back without being logged. Anything
      // else is noted in the store and logged, then told as trouble with the disk if it is that,
      // and as internal if not.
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

  #callFrom(
    caller: Caller,
    { windowId = "", forAccount }: Partial<CallerContext>,
  ): Call<OperationNeeds> {
    // The context is parsed JSON, so the window name may be of another type; String gives it a
    // length in any case.
    if (String(windowId).length > LONGEST_WINDOW_ID)
      fail("validation", "invalid_argument", "No window has such a name");
    // A page may still show an account that another one has taken the place of. What is done there
    // is that account's doing. Whoever asks from elsewhere is known by their sign-in alone.
    const named = caller.isHere ? forAccount : undefined;
    let account: AccountRow | undefined;
    const inUse = () => (caller.isHere ? this.state("active_account") : caller.accountId);
    const find = () => (named === undefined ? caller.account : this.#signedIn(named));
    return {
      core: this,
      store: this.store,
      caller,
      windowId,
      // The account named by the page comes first, then the one in use. This never fails, so it
      // can be asked before anyone has signed in.
      get accountKey() {
        return named ?? inUse() ?? "";
      },
      get account() {
        // Looked up on first use and then kept for the rest of the call. Operations that never
        // read it work while nobody is signed in. For an account at a service the lookup finds
        // nothing, so reading it fails as signed_out.
        account ??= find() ?? fail("auth", "signed_out", "Nobody is signed in");
        return account;
      },
    };
  }

  /** Undefined for one at a service. */
  #signedIn(key: string): AccountRow | undefined {
    if (this.services?.find(key)) return undefined;
    // Both a sign-in and the account's row are needed; if either is gone, the page hears that the
    // account has left.
    const isKnown = this.store.has("SELECT 1 FROM sign_ins WHERE account_id = ?", key);
    const account = isKnown ? accountById(this.store, key) : undefined;
    return account ?? fail("auth", "account_changed", "That account has left");
  }

  fetchMedia = async (
    _account: null,
    mediaPath: string,
    range: string | null,
    _origin = "",
    caller = this.here,
  ): Promise<MediaAnswer> => {
    const elsewhere = this.#elsewhere(caller);
    // This core's own files are tried first, under the service account's key when one is active.
    // Only a 404 leads on to the service; any other status is final.
    const file = this.#media.fetch(mediaPath, range, elsewhere?.row.key ?? caller.account?.id);
    // What waits to be sent to a service is on this disk.
    if (!elsewhere || file.status !== 404) return file;
    const found = await this.services?.fetchMedia(elsewhere, mediaPath, range);
    if (!found) return { status: 503, contentType: "text/plain" };
    const { chunks, ...answer } = found;
    // The chunks from the service are registered with the same media streams as local files, so
    // readMedia and closeMedia need not know where a stream came from.
    return { ...answer, streamId: this.#media.add(chunks) };
  };
  /** Made by the application from a picture that it was given with this place. */
  async keepCopy({ account, name }: CopyPlace, bytes: Uint8Array): Promise<void> {
    if (account === undefined) await this.files.keepSmaller(name, bytes);
    else this.services?.keepCopy(account, name, bytes);
  }
  readMedia = (streamId: string) => this.#media.read(streamId);
  closeMedia = (streamId: string) => this.#media.close(streamId);

  async readCardHtml(
    _account: null,
    convStreamId: string,
    messageId: string,
    blockIdx: number,
    caller = this.here,
  ): Promise<string | null> {
    const elsewhere = this.#elsewhere(caller);
    if (elsewhere) return elsewhere.link.call("readCardHtml", convStreamId, messageId, blockIdx);
    const reader = caller.account;
    // The reader's id goes along, and with nobody signed in there is no card.
    return reader ? cardHtml(this.store, reader.id, convStreamId, messageId, blockIdx) : null;
  }

  handleAuthCallback(rawUrl: string): Promise<void> {
    return this.signIn.complete(rawUrl);
  }

  windowFocused(windowId: string | null, caller = this.here): void {
    // Whoever comes back may have started a model program meanwhile.
    if (caller.isHere) void this.models.refresh();
    // Set before the services are told and the read marks are looked at, since both go by the
    // focused window. Null means that no window has the focus.
    caller.open.focusedWindow = windowId?.slice(0, LONGEST_WINDOW_ID) ?? null;
    if (caller.isHere) this.services?.tellFocus();
    // Whoever unlocks the screen finds the window as they left it.
    if (caller.isHere && windowId !== null) this.services?.moveTo();
    this.readWhenSeen.now(caller);
  }

  windowClosed(windowId: string, caller = this.here): void {
    caller.open.closeWindow(windowId);
    this.services?.tellFocus();
    this.#elsewhere(caller)?.link.tell("windowClosed", windowId);
  }

  foregrounded(caller = this.here): void {
    this.#elsewhere(caller)?.link.tell("foregrounded");
    this.readWhenSeen.now(caller);
  }

  /** Without an account, it is the caller's own. */
  notificationOpened(convStreamId: string | null, accountKey?: string, caller = this.here): void {
    const elsewhere =
      accountKey === undefined ? this.#elsewhere(caller) : this.services?.find(accountKey);
    elsewhere?.link.tell("notificationOpened", convStreamId);
    // With a key that no service account has, the key is taken as an account of this core. A null
    // conversation is still told to a service, but marks nothing as read here.
    const readerId = accountKey ?? caller.accountId;
    if (elsewhere || readerId === undefined || convStreamId === null) return;
    this.attempt(() =>
      this.change((changes) => markRead(this.store, readerId, convStreamId, changes)),
    );
  }

  networkChanged(online: boolean): void {
    // Another network may reach what the last one didn't.
    if (online) void this.models.search().then(() => this.models.tellNews());
    // Comes before the comparison below, because moving from one network to another can leave the
    // core online throughout and still break connections.
    this.services?.networkChanged();
    if (online === this.#isOnline) return;
    this.#isOnline = online;
    this.announce((changes) => changes.tell("network", "network_changed", { online }));
  }

  setSystemLanguages(tags: readonly string[]): void {
    // Nothing is told when the tags leave the language as it was.
    if (!this.preferences.setSystemLanguages(tags)) return;
    this.services?.tellLanguage();
    this.announce((changes) => changes.language(this.preferences.language));
  }

  /** Clocks and connections have stood still meanwhile. */
  powerChanged(isAwake: boolean): void {
    if (!isAwake) {
      this.services?.fallAsleep();
      return;
    }
    this.services?.renew();
    this.tasks.lookNow();
  }

  /** A Mac may tell of its sleep later than people are back. */
  appActive(isActive: boolean): void {
    if (isActive) this.tasks.lookNow();
  }

  receiveFile(name: string, bytes: Uint8Array | null): void {
    this.staged.receive(name, bytes);
  }

  pushAudio(streamId: string, bytes: ArrayBuffer): void {
    // Sound for a stream that is unknown or has no dictation is dropped. Buffer.from lays a view
    // over an ArrayBuffer without copying it, so the bytes are still the sender's memory.
    this.recordings.get(streamId)?.dictation?.hear(Buffer.from(bytes));
  }

  /** What only a service would have a use for. */
  flushAnalytics(): void {}

  /** Nothing of what older releases kept is brought over. */
  async runStartupMigration(): Promise<void> {}

  exportDiagnostics(path: string): Promise<void> {
    return exportDiagnostics(this, path);
  }

  /** Whoever asked catches it, and what is logged as an error here is reported. */
  debugPanic(): never {
    const error = new Error("The core was asked to fail");
    console.error("[Core] panicked:", error);
    throw error;
  }

  async shutdown(): Promise<void> {
    if (this.isClosed) return;
    // Closing comes first, so that callbacks arriving while the services stop find isClosed set
    // and leave the store alone.
    this.close();
    this.#stopCheck();
    this.#stopRenewing();
    this.teammates.stop();
    this.memberComputers?.stop();
    this.tasks.stop();
    this.signIn.stop();
    this.programs.stop();
    this.awake.stop();
    this.connectPages.stop();
    this.modelPages.stop();
    this.tools.stop();
    this.services?.stop();
    this.#media.closeAll();
    // Here it is the imported giveUp, once for each recording that is still running.
    for (const recording of this.recordings.values()) giveUp(recording);
    // What is broken off here was used all the same.
    await this.reservations.settled(CHARGING_MS);
    // The store closes only after the reservations have had their time to settle, as they are kept
    // in it.
    this.store.close();
    await this.finished();
  }
}
