// An account at a service. Questions and commands go there, and its events come from there.
// What was last answered serves while there is no connection. What the person writes has an
// owner of its own beside this.

import { randomUUID } from "node:crypto";
import {
  type ConvStreamId,
  containingConversation,
  parseConvStreamId,
} from "@orvane/protocol/conv-stream-id";
import {
  type CoreEventKind,
  type CoreNews,
  type CoreTopic,
  coreNews,
  type PayloadOf,
} from "@orvane/protocol/core-events";
import type { CoreFailure, CoreResult } from "@orvane/protocol/core-protocol";
import { parseLimited } from "@orvane/protocol/limited-json";
import { conversationIdOfRow } from "@orvane/protocol/list-news";
import { missedNotice, readMeanwhile } from "@orvane/protocol/missed-notices";
import { type QueryWithNews, withNews } from "@orvane/protocol/news";
import { readEvent } from "@orvane/protocol/reading";
import type { ConversationSnapshot } from "@orvane/protocol/records/conversation";
import type { InboxRow, InboxSnapshot } from "@orvane/protocol/records/inbox";
import type { KnownAccount, WorkspaceShell } from "@orvane/protocol/records/workspace";
import {
  apiRequest,
  type RouteAnswer,
  type RouteArguments,
  type WebRouteName,
} from "@orvane/protocol/web-routes";
import type { ToldLanguage } from "../account/person-language.ts";
import type { StagedFile, StagedFiles } from "../conversation/staged-files.ts";
import { deferred } from "../deferred.ts";
import type { FileStore } from "../files/file-store.ts";
import { type Arguments, record, text } from "../input.ts";
import type { Store } from "../store/store.ts";
import { KeptWords } from "./kept-words.ts";
import { SUCCESS, withKnown, withKnownAnswer } from "./known-answers.ts";
import { isPrivate, OwnQuestions } from "./lent-circles.ts";
import { noAnswer } from "./out-of-reach.ts";
import { OwnWords } from "./own-words.ts";
import { isGone, readSaid } from "./said.ts";
import type { SeenAnswers } from "./seen-answers.ts";
import { SentFiles } from "./sent-files.ts";
import { ConnectionLost, type LinkState, ServiceLink } from "./service-link.ts";
import { ServiceWriting } from "./service-writing.ts";
import { isSharedNews } from "./shared-work.ts";
import { ToldConversations } from "./told-conversations.ts";
import { readShell } from "./told-shell.ts";

export interface ServiceAccountRow {
  readonly key: string;
  readonly origin: string;
  readonly user_id: string;
  readonly token: string;
  readonly shell: string | null;
}

export interface ServiceAccountWatch {
  readonly store: Store;
  readonly seen: SeenAnswers;
  readonly files: FileStore;
  readonly staged: StagedFiles;
  /** Tells the pages while they show this account. */
  tell(account: ServiceAccount, event: CoreNews): void;
  revision(): number;
  /** The language of this application. */
  language(): ToldLanguage;
  /** The service may want something of this computer, or has just been reached. */
  follow(account: ServiceAccount): void;
  /** The person ended the sign-in of this computer, or deleted the account. */
  ended(account: ServiceAccount, isDeleted: boolean): void;
  /** A window that people look at shows this conversation. */
  isInSight(convStreamId: ConvStreamId): boolean;
}

type Context = string;

/** Longer than that, people aren't left without a word about what is missing. */
const PATIENCE_MS = 10_000;
/** While nothing has come since an answer was overdue, nobody waits as long for the next. */
const SHORT_PATIENCE_MS = 500;
/** So many answers may be on a screen, and one of them be what can't be drawn. */
const MOST_FORGOTTEN = 20;
/** The language that the service was told to be chosen here. */
const TOLD_CHOICE = "told choice";
const AGENT = /^\/api\/app\/agents\/([^/?]+)(\/resources\/)?/;
const DELETED_CONVERSATION = /^\/api\/app\/(?:sessions|groups)\/([^/]+)$/;

/** Where news of these answers are told: they are put into the kept ones. */
const newsTopics: Readonly<
  Record<QueryWithNews, (args: Arguments) => CoreTopic> &
    Record<string, ((args: Arguments) => CoreTopic) | undefined>
> = {
  "conv.open": ({ convStreamId }) => `conv:${convStreamId}`,
  "inbox.open": ({ workspaceId }) => `inbox:${workspaceId}`,
  "members.get": ({ workspaceId }) => `members:${workspaceId}`,
};

export class ServiceAccount {
  readonly link: ServiceLink;
  readonly ownQuestions = new OwnQuestions();
  readonly ownWords: OwnWords;
  readonly keptWords: KeptWords;
  readonly #writing: ServiceWriting;
  #shell: WorkspaceShell | null;
  /** The questions that were answered last, the latest at the end. */
  readonly #lastAnswered = new Set<string>();
  #badge = 0;
  /** The latest revision that this connection has told the messages of. */
  heardRev = 0;
  /** Where the person is, by the commands that say it, until the service was told. */
  readonly #untold = new Map<string, object>();
  readonly #sentFiles: SentFiles;
  /** Questions that have waited too long for their answer. */
  readonly #overdue = new Set<object>();
  #patienceMs = PATIENCE_MS;
  /**
   * Older parts of conversations that came so late that their page has to ask for them anew. Undefined
   * until they come: whoever went elsewhere wants them no more.
   */
  readonly #late = new Map<string, string | undefined>();
  readonly #toldOf = new ToldConversations(async (place) => {
    const context = JSON.stringify({ windowId: "notices", traceId: randomUUID() });
    await this.#checkedAnswer(context, "conv.open", place).catch((error) =>
      console.warn("[Core] what a notice told of was not kept:", error),
    );
    return this.link.state === "connected";
  });
  /** Where the service itself has told of something on this connection. */
  readonly #toldSince = new Set<ConvStreamId | undefined>();
  /** What has been asked, by the topic whose events say how the answer goes on. */
  readonly #asked = new Map<string, Set<string>>();

  readonly row: ServiceAccountRow;
  readonly #watch: ServiceAccountWatch;

  constructor(row: ServiceAccountRow, watch: ServiceAccountWatch) {
    this.row = row;
    this.#watch = watch;
    this.keptWords = new KeptWords(watch.seen, row.key);
    this.ownWords = new OwnWords(watch.store, row.key);
    this.#sentFiles = new SentFiles(row, this.ownWords, () => this.link.state === "connected");
    this.#shell = knownShell(row);
    this.link = new ServiceLink(row.origin, row.token, {
      onEvent: (text) => this.#hear(record(parseLimited(this.keptWords.tell(text)))),
      onState: (state) => this.#enter(state),
      onSignInEnded: (isDeleted) => watch.ended(this, isDeleted),
    });
    this.#writing = new ServiceWriting(row.key, {
      ...watch,
      sentFiles: this.#sentFiles,
      ownQuestions: this.ownQuestions,
      ownWords: this.ownWords,
      ask: (kind, name, args) => this.#ask(kind, name, args),
      tell: (topic, kind, ...payload) => this.#tell(topic, kind, ...payload),
      closed: (place) => this.#forgetConversation(place),
      workspaceName: (id) => this.#shell?.workspaces.find((one) => one.id === id)?.name ?? "",
    });
  }

  get record(): KnownAccount {
    return recordOf(this.row, this.#shell);
  }

  /** What nearly every screen knows, as of now. */
  get currentShell(): WorkspaceShell | null {
    return this.#shell && this.#withState(this.#shell);
  }

  #withState(shell: WorkspaceShell): WorkspaceShell {
    const { origin, key } = this.row;
    const { state } = this.link;
    return {
      ...shell,
      identity: { ...shell.identity, origin, account_key: key, at_service: true },
      online: state === "connected" && this.#overdue.size === 0,
      auth_state: state === "signed_out" ? "reauth_required" : "signed_in",
      ...(state !== "connecting" &&
        state !== "connected" &&
        state !== "signed_out" && { service_version: state }),
    };
  }

  #readShell(said: unknown): WorkspaceShell {
    return readShell(said, this.row.origin, this.#shell ?? undefined);
  }

  #keepShell(shell: WorkspaceShell): void {
    const { store } = this.#watch;
    const shellText = JSON.stringify(shell);
    if (shellText === JSON.stringify(this.#shell)) return;
    for (const { id } of this.#shell?.workspaces ?? [])
      if (!shell.workspaces.some((one) => one.id === id)) {
        this.#noticesOver(id);
        this.#forgetAbout(id);
      }
    this.#shell = shell;
    store.run("UPDATE service_accounts SET shell = ? WHERE key = ?", shellText, this.row.key);
  }

  /** Asks the service for what the account shows, and waits a while for the connection. */
  async begin(): Promise<void> {
    this.link.connect();
    await this.link.tried;
    await this.query(ownContext(), "workspace.getShell", "{}");
  }

  /** What the pages and the badge show is this account's from here on. */
  show(): void {
    this.#tell("badge", "badge_changed", { count: this.#badge });
  }

  #tell<Kind extends CoreEventKind>(
    topic: CoreTopic,
    kind: Kind,
    ...payload: PayloadOf<Kind>
  ): void {
    this.#watch.tell(this, coreNews(topic, kind, payload));
  }

  #hear(said: Arguments): void {
    const kind = text(said, "kind") as CoreEventKind;
    if (kind === "work_changed") this.#watch.follow(this);
    // A newer service may tell of more.
    if (!Object.hasOwn(isSharedNews, kind) || !isSharedNews[kind]) return;
    const payload = kind === "shell_updated" ? this.#readShell(said.payload) : said.payload;
    const event = readEvent({ ...said, payload });
    if (!event) throw new TypeError(`These are no news: ${kind}`);
    const { rev, ...news } = event;
    // Without the messages, pages have yet to ask for them.
    if (news.kind === "conversation_changed" && "messages" in news.payload)
      this.heardRev = Math.max(rev, this.heardRev);
    let told: CoreNews = news;
    if (news.kind === "shell_updated") {
      this.#keepShell(news.payload);
      told = { ...news, payload: this.#withState(news.payload) };
    }
    if (news.kind === "notification_due") {
      this.#toldOf.keep(news.payload);
      this.#toldSince.add(news.payload.convStreamId);
    }
    if (news.kind === "notification_due" || news.kind === "notification_over")
      told = { ...news, payload: { ...news.payload, accountKey: this.row.key } } as CoreNews;
    if (news.kind === "draft_changed") {
      // Pages hear of it when it is other than what was written here.
      this.#writing.draftChanged(news.payload.convStreamId);
      return;
    }
    if (news.kind === "inbox_changed" && "draft" in news.payload) {
      const draft = this.#writing.previewIn(news.payload.draft.convStreamId);
      if (draft) told = { ...news, payload: { draft } };
    }
    if (news.kind === "badge_changed") this.#badge = news.payload.count;
    for (const question of this.#asked.get(news.topic) ?? [])
      this.#watch.seen.change(this.row.key, question, (answer) => {
        const [name = ""] = question.split(" ", 1);
        const data = rev > answer.rev ? withNews(name, answer.data, event) : undefined;
        return data === undefined ? answer : { ok: true, rev, data };
      });
    this.#watch.tell(this, told);
  }

  #enter(state: LinkState): void {
    if (state === "connected") {
      this.#toldSince.clear();
      this.heardRev = 0;
      for (const [name, facts] of this.#untold) void this.#tellWhere(name, facts);
      void this.tellLanguage();
      this.#watch.follow(this);
      // It asks before the person's own messages go, which would be the latest words.
      this.#tellMissed().catch((error) =>
        console.warn("[Core] nobody was told what came without a connection:", error),
      );
      this.#writing.connected();
      this.#toldOf.connected();
      this.askAgain();
    }
    if (state === "signed_out") this.#watch.follow(this);
    this.#tellState();
  }

  /** Nobody told of what was said or read while there was no connection. */
  async #tellMissed(): Promise<void> {
    const places = (this.#shell?.workspaces ?? []).flatMap(({ id: workspaceId }) => {
      const place = JSON.stringify({ workspaceId });
      // Pages ask for it, too, and then it is known.
      const known = this.#keptAnswer("inbox.open", place);
      return known === undefined ? [] : [{ workspaceId, place, known: inboxIn(known) }];
    });
    const inboxes = await Promise.all(
      places.map(async ({ place, ...before }) => {
        const answer = await this.#checkedAnswer(ownContext(), "inbox.open", place);
        return { ...before, now: answer === undefined ? [] : inboxIn(this.keptWords.tell(answer)) };
      }),
    );
    for (const inbox of inboxes)
      for (const id of readMeanwhile(inbox)) this.#noticesOver(inbox.workspaceId, id);
    const notice = missedNotice(
      inboxes,
      (id) => this.#toldSince.has(containingConversation(id)) || this.#watch.isInSight(id),
      this.row.user_id,
    );
    const { key: accountKey } = this.row;
    if (!notice) return;
    this.#toldOf.keep(notice);
    this.#tell("notices", "notification_due", { ...notice, accountKey });
  }

  /** Pages ask for all that they show: it may have changed, or was closed to them until now. */
  askAgain(): void {
    this.#tell("resync", "connected");
  }

  #tellState(): void {
    if (this.#shell) this.#tell("shell", "shell_updated", this.#withState(this.#shell));
  }

  /**
   * A connection may hold while nothing comes through it: to people, that is none. They see what is
   * kept, and what is new once it comes. Undefined until then.
   */
  async #patiently(
    asked: string,
    asking: Promise<string | undefined>,
  ): Promise<string | undefined> {
    const overdue = deferred<undefined>();
    let timer: NodeJS.Timeout;
    const wait = (patience: number) => {
      timer = setTimeout(() => {
        // An answer has come meanwhile: the line holds, and may just be slow.
        if (patience < this.#patienceMs) return wait(this.#patienceMs);
        this.#patienceMs = SHORT_PATIENCE_MS;
        this.#overdue.add(overdue);
        this.#late.set(asked, undefined);
        if (this.#overdue.size === 1) this.#tellState();
        overdue.resolve(undefined);
      }, patience).unref();
    };
    wait(this.#patienceMs);
    const answer = asking
      .then((said) => {
        const isLate = this.#overdue.has(overdue) && this.#late.has(asked);
        // Nothing else keeps it, and the next try would take as long.
        if (isLate && said !== undefined && showsOlder(said)) this.#late.set(asked, said);
        else this.#late.delete(asked);
        return said;
      })
      .finally(() => {
        clearTimeout(timer);
        this.#patienceMs = PATIENCE_MS;
        const isLast = this.#overdue.delete(overdue) && this.#overdue.size === 0;
        if (!isLast || this.link.state !== "connected") return;
        this.#tellState();
        this.askAgain();
      });
    return Promise.race([answer, overdue.promise]);
  }

  async query(context: Context, name: string, argsText: string): Promise<string> {
    const args = record(JSON.parse(argsText));
    // Only this computer can say.
    if (name === "conv.getDraft") return this.#success(this.#writing.draftFor(args));
    if (name === "drafts.get") return this.#success(this.#writing.allDrafts(args));
    if (this.link.state === "connecting" && this.#keptAnswer(name, argsText) === undefined)
      await this.link.tried;
    // An answer is as new as its question: pages put in what they hear meanwhile.
    const rev = this.#watch.revision();
    const asked = `${name} ${argsText}`;
    const late = this.#late.get(asked);
    if (late !== undefined) this.#late.delete(asked);
    const answer =
      late ??
      (await this.#patiently(asked, this.#checkedAnswer(context, name, argsText, true))) ??
      this.#keptAnswer(name, argsText);
    if (answer === undefined) return noAnswer(this.link.state);
    this.#noteAnswered(asked);
    return this.#complete(name, args, this.keptWords.tell(atRevision(rev, answer)));
  }

  /** Undefined without a connection. */
  async #checkedAnswer(
    context: Context,
    name: string,
    argsText: string,
    isShown = false,
  ): Promise<string | undefined> {
    const args = record(JSON.parse(argsText));
    const asked = `${name} ${argsText}`;
    const { key } = this.row;
    const { seen } = this.#watch;
    const keptAnswer = seen.get(key, asked);
    // Pages ask but once for what events tell, and it is to be there without a connection.
    const topic = newsTopics[name]?.(args);
    if (topic) this.#asked.set(topic, (this.#asked.get(topic) ?? new Set()).add(asked));
    try {
      const said = await this.link.call("query", withKnown(context, keptAnswer), name, argsText);
      const saidAnswer = withKnownAnswer(String(said), keptAnswer);
      const checkedAnswer = this.#read(name, argsText, saidAnswer);
      if (SUCCESS.test(checkedAnswer)) {
        // The shell has a place of its own. Without a connection, people are to find the latest messages.
        const isToKeep =
          name !== "workspace.getShell" && !(name === "conv.open" && showsOlder(checkedAnswer));
        if (isToKeep) seen.keep(key, asked, checkedAnswer);
        if (name === "conv.open" && isShown) {
          this.heardRev = Math.max(Number(SUCCESS.exec(checkedAnswer)?.[1]), this.heardRev);
          this.#noteAgent(args, checkedAnswer);
          this.#writing.follow(args);
        }
        if (keptAnswer !== undefined && name === "inbox.open")
          this.#askForUnlisted(args, keptAnswer, checkedAnswer);
        if (keptAnswer !== undefined && name === "agents.get")
          this.#forgetUnlistedAgents(keptAnswer, saidAnswer);
      } else if (isGone((JSON.parse(checkedAnswer) as CoreFailure).error))
        this.#forgetConversation(args);
      return checkedAnswer;
    } catch (error) {
      if (error instanceof ConnectionLost) return undefined;
      throw error;
    }
  }

  /** Whatever else it says in the place of an answer costs it its connection. */
  #read(name: string, argsText: string, said: unknown): string {
    try {
      return readSaid(name, argsText, String(said));
    } catch (error) {
      this.link.doubt(error);
      throw new ConnectionLost();
    }
  }

  /** An earlier release may have kept what this one can't read. */
  #keptAnswer(name: string, argsText: string): string | undefined {
    const kept = this.#watch.seen.get(this.row.key, `${name} ${argsText}`);
    try {
      if (kept) return readSaid(name, argsText, kept);
    } catch {}
    const standIn =
      name === "workspace.getShell"
        ? this.#shell
        : name === "conv.open" && this.#writing.threadBegunHere(record(JSON.parse(argsText)));
    return standIn ? this.#success(standIn) : undefined;
  }

  #noteAnswered(question: string): void {
    this.#lastAnswered.delete(question);
    this.#lastAnswered.add(question);
    const [oldest = ""] = this.#lastAnswered;
    if (this.#lastAnswered.size > MOST_FORGOTTEN) this.#lastAnswered.delete(oldest);
  }

  /** What no page could draw would be told again without a connection, at each start. */
  forgetLastAnswers(): void {
    this.#watch.seen.drop(this.row.key, [...this.#lastAnswered]);
    this.#lastAnswered.clear();
  }

  /** A conversation that nobody has open may have been deleted, also while this computer was off. */
  #askForUnlisted({ workspaceId }: Arguments, keptAnswer: string, checkedAnswer: string): void {
    const [known, listed] = [keptAnswer, checkedAnswer].map((answer) => {
      const { rows } = record(record(JSON.parse(answer)).data);
      // Services may answer anything, and what one said last time is kept.
      if (!Array.isArray(rows)) return new Set<string>();
      return new Set(rows.map((row) => conversationIdOfRow(record(row) as unknown as InboxRow)));
    });
    for (const convStreamId of known ?? [])
      if (!listed?.has(convStreamId)) void this.#writing.lookAt({ workspaceId, convStreamId });
  }

  /** A question is for the agent whose name stands above it. */
  #noteAgent({ convStreamId }: Arguments, answer: string): void {
    if (!isPrivate(String(convStreamId))) return;
    const { meta } = record(record(JSON.parse(answer)).data);
    const { id } = record(record(meta).agent);
    if (typeof id === "string") this.ownQuestions.showAgent(String(convStreamId), id);
  }

  #forgetConversation({ workspaceId, convStreamId }: Arguments): void {
    const place = typeof convStreamId === "string" ? parseConvStreamId(convStreamId) : undefined;
    // A link may name a thread that never was in a group that is there.
    if (!place || place.kind === "thread") return;
    this.#noticesOver(String(workspaceId), String(convStreamId));
    this.#dropConversation(place.id);
  }

  /** It closed while there was no connection by which the service could have said so. */
  #noticesOver(workspaceId: string, convStreamId?: string): void {
    const over = { workspaceId, ...(convStreamId !== undefined && { convStreamId }) };
    this.#tell("notices", "notification_over", { accountKey: this.row.key, ...over });
  }

  #dropConversation(id: string): void {
    // Its name is among the answers.
    this.#writing.close(id);
    this.#watch.seen.dropConversation(this.row.key, id);
    this.#forgetCopies();
  }

  #forgetUnlistedAgents(keptAnswer: string, saidAnswer: string): void {
    const listed = agentsIn(saidAnswer);
    if (listed)
      for (const id of agentsIn(keptAnswer) ?? []) if (!listed.has(id)) this.#forgetAbout(id);
  }

  /** An agent, or a whole workspace. */
  #forgetAbout(id: string): void {
    this.#writing.close(id);
    this.#watch.seen.dropAbout(this.row.key, id);
    this.#forgetCopies();
  }

  /** Files that this person opened, and that no answer names any more. */
  #forgetCopies(): void {
    const { files, seen } = this.#watch;
    files.copies.forgetOf(this.row.key, (file) => seen.names(this.row.key, file));
  }

  /** The answer is completed with what only this computer knows. */
  #complete(name: string, args: Arguments, answer: string): string {
    if (!SUCCESS.test(answer)) return answer;
    const addition =
      name === "workspace.getShell"
        ? (said: unknown) => {
            const shell = this.#readShell(said);
            this.#keepShell(shell);
            return this.#withState(shell);
          }
        : name === "conv.open"
          ? this.#writing.additionToConversation(args)
          : name === "inbox.open" && this.#writing.additionToInbox(args);
    if (!addition) return answer;
    const result = JSON.parse(answer) as { readonly data: unknown };
    return JSON.stringify({ ...result, data: addition(result.data) });
  }

  async command(context: Context, name: string, args: Arguments): Promise<string> {
    const answer = await this.#carryOut(context, name, args);
    if (SUCCESS.test(answer)) this.#forgetDeleted(String(args.method), String(args.path));
    return answer === offline ? noAnswer(this.link.state) : answer;
  }

  #forgetDeleted(method: string, path: string): void {
    const isDeleted = method === "DELETE";
    const [, conversation] = DELETED_CONVERSATION.exec(path) ?? [];
    if (conversation && isDeleted) {
      this.#writing.deletedHere(conversation);
      this.#dropConversation(conversation);
    }
    const [, agent, file] = AGENT.exec(path) ?? [];
    // Several answers tell what stood in a file of its memory.
    if (agent && file && method !== "GET") this.#watch.seen.dropAbout(this.row.key, agent);
    else if (agent && isDeleted) this.#forgetAbout(agent);
  }

  async #carryOut(context: Context, name: string, args: Arguments): Promise<string> {
    const done = this.#writing.carryOut(name, args);
    if (done) {
      // The service may be back, and the next try still far away.
      if (this.link.state === "connecting") this.link.connect();
      return this.#success(await done);
    }
    switch (name) {
      case "api.request":
        this.ownWords.noteRequest(args);
        break;
      case "conv.prepareSession":
        this.ownQuestions.showAgent(
          `session:${text(args, "sessionId")}`,
          text(record(args.agent), "id"),
        );
        break;
      case "workspace.activate":
        return this.#openWorkspace(context, text(args, "workspaceId"));
      // Another part is wanted from here on.
      case "conv.loadOlder":
      case "conv.close": {
        const place = JSON.stringify(text(args, "convStreamId"));
        for (const asked of this.#late.keys()) if (asked.includes(place)) this.#late.delete(asked);
        break;
      }
      case "conv.answerAgain":
        this.ownQuestions.note(text(args, "convStreamId"), randomUUID(), "");
        break;
      case "transfer.upload":
      case "speech.transcribeFile":
        return this.#forward(context, name, JSON.stringify(this.#sentFiles.sendFrom(args)));
    }
    return this.#forward(context, name, JSON.stringify(args));
  }

  #success(data: unknown): string {
    return JSON.stringify({ ok: true, rev: this.#watch.revision(), data });
  }

  async #forward(context: Context, name: string, argsText: string): Promise<string> {
    const rev = this.#watch.revision();
    try {
      const said = await this.link.call("command", context, name, argsText);
      return atRevision(rev, this.#read(name, argsText, said));
    } catch (error) {
      if (error instanceof ConnectionLost) return offline;
      throw error;
    }
  }

  async #ask<Data>(
    kind: "query" | "command",
    name: string,
    args: object,
  ): Promise<CoreResult<Data>> {
    const request = JSON.stringify(args);
    const said = await this.link.call(kind, ownContext(), name, request);
    return JSON.parse(this.#read(name, request, said)) as CoreResult<Data>;
  }

  fileCame(file: StagedFile): void {
    this.#writing.fileCame(file);
  }

  /** What this computer asks by itself, and no page of it. */
  async request<Name extends WebRouteName>(
    name: Name,
    args: RouteArguments<Name>,
  ): Promise<CoreResult<RouteAnswer<Name>>> {
    const request = apiRequest(name, args);
    const said = await (request.method === "GET"
      ? this.query(ownContext(), "api.request", JSON.stringify(request))
      : this.command(ownContext(), "api.request", { ...request }));
    return JSON.parse(said) as CoreResult<RouteAnswer<Name>>;
  }

  async endSignIn(): Promise<void> {
    const signIns = await this.request("GET /api/auth/list-sessions", {});
    const { token } = (signIns.ok && signIns.data.find(({ current }) => current)) || {};
    if (token !== undefined)
      await this.request("POST /api/auth/revoke-session", { body: { token } });
  }

  /** Reminders of the service go by the clocks where this computer is. */
  moveTo(timeZone: string): Promise<void> {
    return this.#tellWhere("settings.setTimeZone", { timeZone });
  }

  async #tellWhere(name: string, facts: object): Promise<void> {
    this.#untold.set(name, facts);
    const isTold = await this.#tellOfPerson(name, facts);
    if (isTold && this.#untold.get(name) === facts) this.#untold.delete(name);
  }

  /** People go from one workspace to another, whatever the line is like. */
  async #openWorkspace(context: Context, workspaceId: string): Promise<string> {
    const answer = await this.#forward(
      context,
      "workspace.activate",
      JSON.stringify({ workspaceId }),
    );
    if (answer !== offline || !this.#shell) return answer;
    this.#untold.set("workspace.activate", { workspaceId });
    this.#keepShell({ ...this.#shell, active_workspace_id: workspaceId });
    this.#tellState();
    return this.#success({});
  }

  /**
   * Each new connection begins with it, so nothing is lost without one. A choice is told once:
   * the person may have made another elsewhere since.
   */
  async tellLanguage(isNewChoice = false): Promise<void> {
    const { seen, language } = this.#watch;
    const { key } = this.row;
    const { choice, ...spoken } = language();
    if (isNewChoice) seen.keep(key, TOLD_CHOICE, "");
    const isTold = !choice || seen.get(key, TOLD_CHOICE) === choice;
    const news = isTold ? { locale: spoken.locale } : { choice, ...spoken };
    if ((await this.#tellOfPerson("settings.setAppearance", news)) && !isTold)
      seen.keep(key, TOLD_CHOICE, choice);
  }

  /** False where it is to be told again. Older services refuse what they don't know, and go on. */
  async #tellOfPerson(name: string, facts: object): Promise<boolean> {
    try {
      const said = await this.#forward(ownContext(), name, JSON.stringify(facts));
      const answer = JSON.parse(said) as CoreResult;
      return answer.ok || !answer.error.retryable;
    } catch (error) {
      console.warn("[Core] a service would not hear of its person:", error);
      return true;
    }
  }

  close(): void {
    this.#writing.stop();
    this.link.close();
  }
}

/** What was last known there. */
export const knownShell = ({ shell, origin }: ServiceAccountRow): WorkspaceShell | null =>
  shell === null ? null : readShell(JSON.parse(shell), origin);

export function recordOf(
  { key, origin, user_id }: ServiceAccountRow,
  shell: WorkspaceShell | null,
): KnownAccount {
  const { name, email } = shell?.identity ?? { name: "", email: "" };
  const workspace_ids = shell?.workspaces.map(({ id }) => id) ?? [];
  return { account_key: key, origin, user_id, name, email, workspace_ids };
}

const offline = noAnswer("connecting");

/** A service counts its revisions, and this core its own. Pages know these alone. */
const atRevision = (rev: number, answer: string) =>
  answer.replace(SUCCESS, `{"ok":true,"rev":${rev}`);

/** Empty for a workspace that has closed. */
const inboxIn = (answer: string) =>
  (JSON.parse(answer) as { readonly data?: InboxSnapshot }).data?.rows ?? [];

/** Undefined where the service names none that make sense: nobody is gone because of that. */
function agentsIn(answer: string): ReadonlySet<string> | undefined {
  const { agents } = record(record(JSON.parse(answer)).data);
  if (!Array.isArray(agents)) return undefined;
  const ids = agents.map((agent) => record(agent).id);
  const isNamed = (id: unknown): id is string => typeof id === "string" && id !== "";
  return ids.every(isNamed) ? new Set(ids) : undefined;
}

const showsOlder = (answer: string) =>
  answer.includes('"newer":{') &&
  (JSON.parse(answer) as { readonly data: ConversationSnapshot }).data.newer !== undefined;

const ownContext = () => JSON.stringify({ windowId: "core", traceId: randomUUID() });
