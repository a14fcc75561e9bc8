// An account at a service. Questions and commands go there, and its events come from
// there. What was last answered serves while there is no connection; messages and drafts
// wait until there is one.

import { randomUUID } from "node:crypto";
import { buffer } from "node:stream/consumers";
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
import type { CoreError, CoreFailure, CoreResult } from "@orvane/protocol/core-protocol";
import { cutText } from "@orvane/protocol/cut-text";
import { parseLimited } from "@orvane/protocol/limited-json";
import { conversationIdOfRow } from "@orvane/protocol/list-news";
import { hasNews, type QueryWithNews, withNews } from "@orvane/protocol/news";
import { PREVIEW_LENGTH } from "@orvane/protocol/preview-text";
import { readEvent } from "@orvane/protocol/reading";
import type { ConversationSnapshot, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { DraftData } from "@orvane/protocol/records/drafts";
import type { InboxRow, InboxSnapshot } from "@orvane/protocol/records/inbox";
import type { BootstrapData, WorkspaceShell } from "@orvane/protocol/records/workspace";
import type { ToldLanguage } from "../account/person-language.ts";
import { dropTypedFor } from "../account/typed-texts.ts";
import type { StagedFile, StagedFiles } from "../conversation/staged-files.ts";
import { requireSendable } from "../conversation/written.ts";
import { CoreFailureError, notFound } from "../failure.ts";
import type { FileStore } from "../files/file-store.ts";
import { type Arguments, optionalText, record, text, texts } from "../input.ts";
import type { Store } from "../store/store.ts";
import { KeptDrafts } from "./kept-drafts.ts";
import { withKeptPreviews } from "./kept-previews.ts";
import { KeptWords } from "./kept-words.ts";
import { SUCCESS, withKnown, withKnownAnswer } from "./known-answers.ts";
import { dropLeftDraft, keepLeftWords, leftDraft } from "./left-words.ts";
import { isPrivate, OwnQuestions } from "./lent-circles.ts";
import { noAnswer } from "./out-of-reach.ts";
import { OwnWords } from "./own-words.ts";
import { readSaid } from "./said.ts";
import { LARGEST_PICTURE, type SeenAnswers } from "./seen-answers.ts";
import { SentFiles } from "./sent-files.ts";
import { ConnectionLost, type LinkState, ServiceLink } from "./service-link.ts";
import { idsIn, ServiceOutbox } from "./service-outbox.ts";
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
}

type Context = string;

/** Longer than that, people aren't left without a word about what is missing. */
const PATIENCE_MS = 10_000;
/** So many answers may be on a screen, and one of them be what can't be drawn. */
const MOST_FORGOTTEN = 20;
/** The language that the service was told to be chosen here. */
const TOLD_CHOICE = "told choice";
const AGENT = /^\/api\/app\/agents\/([^/?]+)(\/resources\/)?/;
const DELETED_CONVERSATION = /^\/api\/app\/(?:sessions|groups)\/([^/]+)$/;
/** What a service has to say about. All else is about this computer, and its own core's. */
const isSharedNews: Readonly<Record<CoreEventKind, boolean>> = {
  auth_state_changed: false,
  window_wanted: false,
  invite_code_changed: false,
  language_changed: false,
  appearance_changed: false,
  network_changed: false,
  shell_updated: true,
  host_status_changed: false,
  computer_status_changed: false,
  update_state_changed: false,
  navigate_to: false,
  badge_changed: true,
  notification_due: true,
  notification_over: true,
  conversation_changed: true,
  preview_snapshot: true,
  draft_changed: true,
  outbox_changed: true,
  typed_changed: false,
  inbox_changed: true,
  topics_changed: true,
  members_changed: true,
  agents_changed: true,
  billing_changed: true,
  speech_changed: true,
  connectors_changed: true,
  list_changed: true,
  work_changed: false,
  core_restarted: false,
  connected: false,
};
/** Where these answers' news are told. They are put into what was seen, for the time without a connection. */
const newsTopics: { readonly [Name in QueryWithNews]: (args: Arguments) => CoreTopic } = {
  "conv.open": ({ convStreamId }) => `conv:${convStreamId}`,
  "inbox.open": ({ workspaceId }) => `inbox:${workspaceId}`,
  "members.get": ({ workspaceId }) => `members:${workspaceId}`,
};

export class ServiceAccount {
  readonly link: ServiceLink;
  readonly ownQuestions = new OwnQuestions();
  readonly ownWords: OwnWords;
  readonly keptWords: KeptWords;
  readonly #outbox: ServiceOutbox;
  readonly #drafts: KeptDrafts;
  #shell: WorkspaceShell | null;
  /** The questions that were answered last, the latest at the end. */
  readonly #lastAnswered = new Set<string>();
  #badge = 0;
  #untoldZone: string | undefined;
  /** Names of what has closed, for words that come late. */
  readonly #leftNames = new Map<ConvStreamId, string>();
  /** Conversations that this person deleted from here. */
  readonly #deletedHere = new Set<string>();
  readonly #files: SentFiles;
  /** Conversations of whose drafts the service was asked on this connection, and their workspaces. */
  readonly #followedDrafts = new Map<ConvStreamId, string>();
  /** Questions that have waited too long for their answer. */
  readonly #overdue = new Set<NodeJS.Timeout>();
  /** What has been asked, by the topic whose events say how the answer goes on. */
  readonly #asked = new Map<string, Set<string>>();

  readonly row: ServiceAccountRow;
  readonly #watch: ServiceAccountWatch;

  constructor(row: ServiceAccountRow, watch: ServiceAccountWatch) {
    this.row = row;
    this.#watch = watch;
    this.#drafts = new KeptDrafts(watch.store, row.key);
    this.keptWords = new KeptWords(watch.seen, row.key);
    this.ownWords = new OwnWords(watch.store, row.key);
    this.#files = new SentFiles(row, this.ownWords, () => this.link.state === "connected");
    this.#shell = row.shell === null ? null : readShell(JSON.parse(row.shell), row.origin);
    this.link = new ServiceLink(row.origin, row.token, {
      onEvent: (text) => this.#hear(record(parseLimited(this.keptWords.tell(text)))),
      onState: (state) => this.#enter(state),
    });
    this.#outbox = new ServiceOutbox(watch.store, watch.staged, row.key, {
      send: (message) => this.#send(message),
      changed: (streamId, workspaceId) => {
        this.#tell(`conv:${streamId}`, "outbox_changed");
        this.#tell(`inbox:${workspaceId}`, "inbox_changed");
      },
      // Its conversation may be closed to this person, or just one of its files gone.
      refused: (message, { category }) => {
        if (category === "not_found") void this.#lookAtDraft(message);
      },
    });
  }

  get record(): BootstrapData["accounts"][number] {
    const { key, origin, user_id } = this.row;
    const { name, email } = this.#shell?.identity ?? { name: "", email: "" };
    const workspace_ids = this.#shell?.workspaces.map(({ id }) => id) ?? [];
    return { account_key: key, origin, user_id, name, email, workspace_ids };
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
      ...((state === "older" || state === "newer" || state === "unclear") && {
        service_version: state,
      }),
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
        this.#leave(id);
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
    let told: CoreNews = news;
    if (news.kind === "shell_updated") {
      this.#keepShell(news.payload);
      told = { ...news, payload: this.#withState(news.payload) };
    }
    if (news.kind === "notification_due" || news.kind === "notification_over")
      told = { ...news, payload: { ...news.payload, accountKey: this.row.key } } as CoreNews;
    if (news.kind === "draft_changed") {
      // Pages hear of it when it is other than what was written here.
      const { convStreamId } = news.payload;
      const workspaceId = this.#followedDrafts.get(convStreamId);
      if (workspaceId !== undefined) void this.#lookAtDraft({ workspaceId, convStreamId });
      return;
    }
    if (news.kind === "inbox_changed" && "draft" in news.payload) {
      const { convStreamId } = news.payload.draft;
      const { text: own } = this.#drafts.of(convStreamId) ?? {};
      if (own) told = { ...news, payload: { draft: draftPreview(convStreamId, own) } };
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
      if (this.#untoldZone) void this.moveTo(this.#untoldZone);
      void this.tellLanguage();
      this.#watch.follow(this);
      this.#outbox.deliver();
      this.#followedDrafts.clear();
      void this.#tellDrafts().then(() => {
        // They may have been replaced elsewhere, and the inbox shows them.
        for (const place of this.#drafts.places) void this.#lookAtDraft(place);
      });
      this.askAgain();
    }
    if (state === "signed_out") this.#watch.follow(this);
    this.#tellState();
  }

  /** Pages ask for all that they show: it may have changed, or was closed to them until now. */
  askAgain(): void {
    this.#tell("resync", "connected");
  }

  #tellState(): void {
    if (this.#shell) this.#tell("shell", "shell_updated", this.#withState(this.#shell));
  }

  /** A connection may hold while nothing comes through it: to people, that is none. */
  async #watched(answer: Promise<string>): Promise<string> {
    const timer = setTimeout(() => {
      this.#overdue.add(timer);
      this.#tellState();
    }, PATIENCE_MS).unref();
    try {
      return await answer;
    } finally {
      clearTimeout(timer);
      if (this.#overdue.delete(timer)) this.#tellState();
    }
  }

  async query(context: Context, name: string, argsText: string): Promise<string> {
    if (name === "conv.getDraft") return this.#draftFor(record(JSON.parse(argsText)));
    const question = `${name} ${argsText}`;
    const { key } = this.row;
    const { seen } = this.#watch;
    if (this.link.state === "connecting" && this.#seenAnswer(name, argsText) === undefined)
      await this.link.tried;
    // An answer is as new as its question: pages put in what they hear meanwhile.
    const rev = this.#watch.revision();
    let answer: string | undefined;
    try {
      const known = seen.get(key, question);
      this.#follow(name, argsText, question);
      const asked = withKnown(context, known);
      const said = await this.#watched(this.link.call("query", asked, name, argsText));
      const whole = withKnownAnswer(String(said), known);
      const told = this.#read(name, argsText, whole);
      if (SUCCESS.test(told)) {
        if (!showsOlder(name, told)) seen.keep(key, question, told);
        if (name === "conv.open") this.#noteAgent(argsText, told);
        if (name === "inbox.open" && known) this.#askForUnlisted(argsText, known, told);
        if (name === "agents.get" && known) this.#forgetUnlistedAgents(known, whole);
      } else {
        if (isGone((JSON.parse(told) as CoreFailure).error))
          this.#forgetConversation(record(JSON.parse(argsText)));
      }
      answer = told;
    } catch (error) {
      if (!(error instanceof ConnectionLost)) throw error;
      answer = this.#seenAnswer(name, argsText);
      if (name === "conv.open") answer ??= this.#threadBegunHere(record(JSON.parse(argsText)));
    }
    if (answer !== undefined) this.#noteAnswered(question);
    return answer === undefined
      ? noAnswer(this.link.state)
      : this.#complete(name, argsText, this.keptWords.tell(atRevision(rev, answer)));
  }

  /** Whatever else it says in the place of an answer costs it its connection. */
  #read(name: string, argsText: string, said: unknown): string {
    try {
      return withServiceTrouble(readSaid(name, argsText, String(said)));
    } catch (error) {
      this.link.doubt(error);
      throw new ConnectionLost();
    }
  }

  /** An earlier release may have kept what this one can't read. */
  #seenAnswer(name: string, argsText: string): string | undefined {
    // Events renew it, while an answer stays as old as its question.
    if (name === "workspace.getShell" && this.#shell) return this.#success(this.#shell);
    const seen = this.#watch.seen.get(this.row.key, `${name} ${argsText}`);
    try {
      return seen && readSaid(name, argsText, seen);
    } catch {
      return undefined;
    }
  }

  /** What was sent to a thread that was never seen before is on its way. */
  #threadBegunHere({ convStreamId }: Arguments): string | undefined {
    const streamId = String(convStreamId);
    if (!streamId.startsWith("thread:") || this.#outbox.of(streamId, new Set()).length === 0)
      return undefined;
    const thread: GroupSnapshot = {
      conv_stream_id: streamId,
      meta: null,
      messages: [],
      outbox: [],
      has_older: false,
      loading: false,
      pending: [],
      writing: [],
    };
    return this.#success(thread);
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
  #askForUnlisted(argsText: string, before: string, now: string): void {
    const [known, listed] = [before, now].map((answer) => {
      const { rows } = record(record(JSON.parse(answer)).data);
      // Services may answer anything, and what one said last time is kept.
      if (!Array.isArray(rows)) return new Set<string>();
      return new Set(rows.map((row) => conversationIdOfRow(record(row) as unknown as InboxRow)));
    });
    const { workspaceId } = record(JSON.parse(argsText));
    for (const convStreamId of known ?? []) {
      if (listed?.has(convStreamId)) continue;
      void this.#lookAtDraft({ workspaceId, convStreamId });
    }
  }

  /** People write on this computer, whatever the line is like. Other words come when they do. */
  #draftFor(args: Arguments): string {
    const streamId = text(args, "convStreamId");
    if (!this.#followedDrafts.has(streamId)) void this.#lookAtDraft(args);
    const { staged } = this.#watch;
    const data: DraftData = {
      draft: this.#drafts.of(streamId),
      staged: staged.beside(this.row.key, streamId),
    };
    return this.#success(data);
  }

  /** Asks what was written on other computers. Also tells whether the conversation is there. */
  async #lookAtDraft({ workspaceId, convStreamId }: Arguments): Promise<void> {
    const place = { workspaceId, convStreamId };
    this.#followedDrafts.set(String(convStreamId), String(workspaceId));
    try {
      const question = placeOf(place);
      const said = await this.link.call("query", ownContext(), "conv.getDraft", question);
      const told = this.#read("conv.getDraft", question, said);
      const result = JSON.parse(told) as CoreResult<DraftData>;
      if (result.ok) {
        const isHeard = this.#drafts.hear(place, result.data);
        if (this.#takeBackLeft(place) || isHeard) this.#tellDraft(place);
      } else if (isGone(result.error)) this.#forgetConversation(place);
    } catch (error) {
      if (error instanceof ConnectionLost) this.#followedDrafts.delete(String(convStreamId));
      else console.warn("[Core] a service was not asked for a draft:", error);
    }
  }

  /** The conversation is open to this person again, and what they had begun is in its box. */
  #takeBackLeft(place: Arguments): boolean {
    const streamId = String(place.convStreamId);
    const { store } = this.#watch;
    const words = leftDraft(store, this.row.key, streamId);
    const begun = this.#drafts.of(streamId)?.text ?? "";
    if (words === undefined || (begun !== "" && begun !== words)) return false;
    store.transaction(() => {
      if (begun === "") this.#drafts.keep({ ...place, text: words });
      this.#tell("typed", "typed_changed", dropLeftDraft(store, this.row.key, streamId));
    });
    void this.#tellDrafts();
    return begun === "";
  }

  /** A question is for the agent whose name stands above it. */
  #noteAgent(argsText: string, told: string): void {
    const { convStreamId } = record(JSON.parse(argsText));
    if (!isPrivate(String(convStreamId))) return;
    const { meta } = record(record(JSON.parse(told)).data);
    const { id } = record(record(meta).agent);
    if (typeof id === "string") this.ownQuestions.showAgent(String(convStreamId), id);
  }

  #forgetConversation({ workspaceId, convStreamId }: Arguments): void {
    const place = typeof convStreamId === "string" ? parseConvStreamId(convStreamId) : undefined;
    // A link may name a thread that never was in a group that is there.
    if (!place || place.kind === "thread") return;
    this.#noticesOver(String(workspaceId), String(convStreamId));
    this.#leave(place.id);
    this.#dropConversation(place.id);
  }

  /** It closed while there was no connection by which the service could have said so. */
  #noticesOver(workspaceId: string, convStreamId?: string): void {
    const over = { workspaceId, ...(convStreamId !== undefined && { convStreamId }) };
    this.#tell("notices", "notification_over", { accountKey: this.row.key, ...over });
  }

  /** The place has closed to this person. What they wrote there, and nobody got, stays theirs. */
  #leave(placeId: string): void {
    for (const one of [...this.#outbox.about(placeId), ...this.#drafts.about(placeId)])
      this.#leftNames.set(String(one.convStreamId), this.#nameOf(one));
    const unsent = [
      ...this.#outbox.takeRefused(placeId).map((message) => ({
        ...message,
        words: message.content,
        id: String(message.messageId),
      })),
      ...this.#drafts.about(placeId).map((draft) => ({ ...draft, words: draft.text })),
    ];
    for (const one of unsent) this.#keepUnsent(one);
  }

  #keepUnsent({ words, id, ...place }: Arguments & { readonly id?: string }): void {
    const streamId = String(place.convStreamId);
    // Whoever deletes a conversation deletes the words as well.
    if ([...this.#deletedHere].some((deleted) => streamId.includes(deleted))) return;
    const unsent = { streamId, words: String(words ?? ""), ...(id !== undefined && { id }) };
    const kept = keepLeftWords(this.#watch.store, this.row.key, unsent, this.#nameOf(place));
    if (kept) this.#tell("typed", "typed_changed", kept);
  }

  /** As its reader last saw it. */
  #nameOf({ workspaceId, convStreamId }: Arguments): string {
    const place = { workspaceId, convStreamId: containingConversation(String(convStreamId)) };
    const seen = this.#watch.seen.get(this.row.key, `conv.open ${placeOf(place)}`);
    const { group, peer, agent } = record(record(record(JSON.parse(seen ?? "{}")).data).meta);
    const name =
      optionalText({ ...record(group), ...record(peer), ...record(agent) }, "name") ??
      this.#leftNames.get(String(convStreamId));
    return name ?? this.#shell?.workspaces.find(({ id }) => id === workspaceId)?.name ?? "";
  }

  #dropConversation(id: string): void {
    this.#watch.seen.dropConversation(this.row.key, id);
    this.#dropFor(id);
  }

  #forgetUnlistedAgents(before: string, now: string): void {
    const listed = agentsIn(now);
    if (listed) for (const id of agentsIn(before) ?? []) if (!listed.has(id)) this.#forgetAbout(id);
  }

  /** An agent, or a whole workspace. */
  #forgetAbout(id: string): void {
    this.#watch.seen.dropAbout(this.row.key, id);
    this.#dropFor(id);
  }

  /** What this person wrote there, and the files that they opened from it. */
  #dropFor(id: string): void {
    const { store, seen, files, staged } = this.#watch;
    const { key: account } = this.row;
    this.#drafts.dropAbout(id);
    staged.dropAbout(account, id);
    dropTypedFor(store, account, id);
    // It may open again, with what was written elsewhere meanwhile.
    for (const [streamId, workspaceId] of [...this.#followedDrafts])
      if (workspaceId === id || streamId.includes(id)) this.#followedDrafts.delete(streamId);
    files.forgetCopiesOf(account, (file) => seen.names(account, file));
    // Messages that waited for a file are refused now, and their words are kept.
    this.#outbox.deliver();
  }

  /** Pages ask but once for what events tell, and it is to be there without a connection. */
  #follow(name: string, argsText: string, question: string): void {
    if (!hasNews(name)) return;
    const topic = newsTopics[name](record(JSON.parse(argsText)));
    const questions = this.#asked.get(topic) ?? new Set();
    this.#asked.set(topic, questions.add(question));
  }

  /** The answer is completed with what only this computer knows. */
  #complete(name: string, argsText: string, answer: string): string {
    if (!SUCCESS.test(answer)) return answer;
    const change = <Data>(step: (data: Data) => Data) => {
      const result = JSON.parse(answer) as { readonly data: Data };
      return JSON.stringify({ ...result, data: step(result.data) });
    };
    switch (name) {
      case "workspace.getShell":
        return change<WorkspaceShell>((said) => {
          const shell = this.#readShell(said);
          this.#keepShell(shell);
          return this.#withState(shell);
        });
      case "conv.open": {
        const streamId = text(record(JSON.parse(argsText)), "convStreamId");
        if (this.#outbox.of(streamId, new Set()).length === 0) return answer;
        return change<{ readonly messages: unknown; readonly outbox: readonly unknown[] }>(
          (data) => ({
            ...data,
            outbox: [...data.outbox, ...this.#outbox.of(streamId, idsIn(data.messages))],
          }),
        );
      }
      case "inbox.open": {
        const workspaceId = text(record(JSON.parse(argsText)), "workspaceId");
        const refused = this.#outbox.refused(workspaceId);
        const drafts = this.#drafts.textsIn(workspaceId);
        if (refused.size + drafts.size === 0) return answer;
        return change<InboxSnapshot>((inbox) => withKeptPreviews(inbox, refused, drafts));
      }
      default:
        return answer;
    }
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
      this.#deletedHere.add(conversation);
      this.#outbox.takeRefused(conversation);
      this.#dropConversation(conversation);
    }
    const [, agent, file] = AGENT.exec(path) ?? [];
    // Several answers tell what stood in a file of its memory.
    if (agent && file && method !== "GET") this.#watch.seen.dropAbout(this.row.key, agent);
    else if (agent && isDeleted) this.#forgetAbout(agent);
  }

  async #carryOut(context: Context, name: string, args: Arguments): Promise<string> {
    switch (name) {
      case "conv.sendMessage":
        this.#post(args);
        return this.#success();
      case "conv.retryOutbox":
        if (this.#outbox.retry(text(args, "localId"))) return this.#success();
        break;
      case "conv.deleteOutbox":
        if (this.#outbox.remove(text(args, "localId"))) return this.#success();
        break;
      case "conv.saveDraft":
        this.#drafts.keep(args);
        this.#tellDraft(args);
        void this.#tellDrafts();
        return this.#success();
      case "api.request":
        this.ownWords.noteRequest(args);
        break;
      case "conv.prepareSession":
        this.ownQuestions.showAgent(
          `session:${text(args, "sessionId")}`,
          text(record(args.agent), "id"),
        );
        break;
      case "conv.answerAgain":
        this.ownQuestions.note(text(args, "convStreamId"), randomUUID(), "");
        break;
      case "conv.stageAttachment": {
        const [workspaceId, streamId] = [text(args, "workspaceId"), text(args, "convStreamId")];
        const place = { accountKey: this.row.key, workspaceId, streamId };
        const staged = this.#watch.staged.add(place, args.files);
        this.#tellDraft(args);
        return this.#success(staged);
      }
      case "conv.retryStagedAttachment":
        this.#watch.staged.retry(this.row.key, text(args, "localId"));
        this.#tellDraft(args);
        return this.#success();
      case "conv.cancelStagedAttachment":
        if (!this.#watch.staged.takeOut(this.row.key, text(args, "localId"))) notFound("The file");
        this.#tellDraft(args);
        return this.#success();
      case "transfer.upload":
      case "speech.transcribeFile":
        return this.#forward(context, name, JSON.stringify(this.#files.sendFrom(args)));
    }
    return this.#forward(context, name, JSON.stringify(args));
  }

  #success(data: unknown = {}): string {
    return JSON.stringify({ ok: true, rev: this.#watch.revision(), data });
  }

  /** Every window may show the same message box, and the inbox the beginning of its text. */
  #tellDraft({ workspaceId, convStreamId }: Arguments): void {
    const streamId = String(convStreamId);
    this.#tell(`conv:${streamId}`, "draft_changed", { convStreamId: streamId });
    const draft = draftPreview(streamId, this.#drafts.of(streamId)?.text);
    this.#tell(`inbox:${workspaceId}`, "inbox_changed", { draft });
  }

  /** The file is on this disk, or can't be read. */
  fileCame({ workspace_id: workspaceId, stream_id: convStreamId }: StagedFile): void {
    this.#tellDraft({ workspaceId, convStreamId });
    this.#outbox.deliver();
  }

  /** Whatever ends the application, the words are in their draft or on their way. */
  #post(args: Arguments): void {
    requireSendable(args);
    const { clearDraft, replaces, messageId, attachmentIds: _files, ...message } = args;
    this.#watch.store.transaction(() => {
      const id = typeof messageId === "string" ? messageId : randomUUID();
      this.#outbox.post(message, id, texts(args, "attachmentIds"));
      const { workspaceId, convStreamId } = args;
      if (clearDraft === true) this.#drafts.keep({ workspaceId, convStreamId, text: "", replaces });
    });
    this.#tell(`conv:${text(args, "convStreamId")}`, "outbox_changed");
    this.#tellDraft(args);
    void this.#tellDrafts();
    this.#outbox.deliver();
  }

  async #send(message: Arguments): Promise<CoreResult> {
    const { convStreamId, messageId, content } = message;
    this.ownQuestions.note(String(convStreamId), String(messageId), String(content));
    if (isPrivate(String(convStreamId))) this.ownWords.note(String(content));
    const staged = this.#watch.staged.of(String(messageId));
    const files = staged.map(({ name, mime_type: mimeType }) => ({
      name,
      mimeType,
      fileHandle: randomUUID(),
    }));
    const request = JSON.stringify({ ...message, files });
    let isWanted = true;
    try {
      const answer = this.link.call("command", ownContext(), "conv.sendMessage", request);
      // The service waits for them, one after the other.
      void this.#files.sendAll(
        staged.map(({ key }, index) => ({
          open: () => this.#watch.files.read({ key }),
          handle: files[index]?.fileHandle ?? "",
        })),
        convStreamId,
        () => isWanted,
      );
      const said = this.#read("conv.sendMessage", request, await answer);
      const result = JSON.parse(said) as CoreResult;
      if (result.ok) await this.#keepPictures(staged, result.data);
      return result;
    } catch (error) {
      if (error instanceof CoreFailureError) return { ok: false, error: error.failure };
      throw error;
    } finally {
      isWanted = false;
    }
  }

  /** They stand in the conversation under other names, also without a connection. */
  async #keepPictures(staged: readonly StagedFile[], answer: unknown): Promise<void> {
    const keys = texts({ files: record(answer).files }, "files");
    for (const [index, { key, mime_type, size }] of staged.entries()) {
      const name = keys[index];
      if (!name || !mime_type.startsWith("image/") || size > LARGEST_PICTURE) continue;
      const bytes = await buffer(this.#watch.files.read({ key })).catch(() => undefined);
      if (bytes) this.#watch.seen.keepPicture(this.row.key, name, mime_type, [bytes]);
    }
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

  /** The person's other computers are to know what was written here. */
  async #tellDrafts(): Promise<void> {
    try {
      for (const draft of this.#drafts.untold) await this.#tellServiceOf(draft);
    } catch (error) {
      // The application may have ended meanwhile, and its store with it.
      console.warn("[Core] a service was not told of a draft:", error);
    }
  }

  async #tellServiceOf(draft: Arguments): Promise<void> {
    const answer = await this.#forward(ownContext(), "conv.saveDraft", JSON.stringify(draft));
    if (answer === offline) return;
    const result = JSON.parse(answer) as CoreResult;
    if (result.ok) this.#drafts.noteTold(draft);
    else if (isGone(result.error)) {
      this.#keepUnsent({ ...draft, words: draft.text });
      this.#drafts.dropAbout(String(draft.convStreamId));
    }
  }

  async endSignIn(): Promise<void> {
    const context = ownContext();
    const list = { method: "GET", path: "/api/auth/list-sessions" };
    const answer = await this.query(context, "api.request", JSON.stringify(list));
    const { data = [] } = JSON.parse(answer) as {
      readonly data?: readonly { readonly token: string; readonly current: boolean }[];
    };
    const body = { token: data.find(({ current }) => current)?.token };
    const request = { method: "POST", path: "/api/auth/revoke-session", body };
    await this.#forward(context, "api.request", JSON.stringify(request));
  }

  /** Reminders of the service go by the clocks where this computer is. */
  async moveTo(timeZone: string): Promise<void> {
    this.#untoldZone = timeZone;
    const isTold = await this.#tellOfPerson("settings.setTimeZone", { timeZone });
    if (isTold && this.#untoldZone === timeZone) this.#untoldZone = undefined;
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

  /** False without a connection. Older services refuse what they don't know, and go on. */
  async #tellOfPerson(name: string, facts: object): Promise<boolean> {
    try {
      return (await this.#forward(ownContext(), name, JSON.stringify(facts))) !== offline;
    } catch (error) {
      console.warn("[Core] a service would not hear of its person:", error);
      return true;
    }
  }

  close(): void {
    this.#outbox.close();
    this.link.close();
  }
}

const offline = noAnswer("connecting");

/** A service counts its revisions, and this core its own. Pages know these alone. */
const atRevision = (rev: number, answer: string) =>
  answer.replace(SUCCESS, `{"ok":true,"rev":${rev}`);

const placeOf = ({ workspaceId, convStreamId }: Arguments) =>
  JSON.stringify({ workspaceId, convStreamId });

const draftPreview = (convStreamId: ConvStreamId, words = "") => ({
  convStreamId,
  preview: cutText(words, PREVIEW_LENGTH),
});

/** An older service lacks the question, and not the conversation that it is about. */
const isGone = ({ category, code }: CoreError) =>
  category === "not_found" && code !== "unknown_operation";

/** Undefined where the service names none that make sense: nobody is gone because of that. */
function agentsIn(answer: string): ReadonlySet<string> | undefined {
  const { agents } = record(record(JSON.parse(answer)).data);
  if (!Array.isArray(agents)) return undefined;
  const ids = agents.map((agent) => record(agent).id);
  const isNamed = (id: unknown): id is string => typeof id === "string" && id !== "";
  return ids.every(isNamed) ? new Set(ids) : undefined;
}

/** It isn't this computer's disk that is full, and only whoever runs the service can help. */
function withServiceTrouble(answer: string): string {
  if (!answer.startsWith('{"ok":false') || !answer.includes('"disk_full"')) return answer;
  const { error } = JSON.parse(answer) as CoreFailure;
  return error.code === "disk_full"
    ? JSON.stringify({ ok: false, error: { ...error, code: "service_full" } })
    : answer;
}

/** Without a connection, people are to find the latest messages. */
function showsOlder(name: string, answer: string): boolean {
  return (
    name === "conv.open" &&
    answer.includes('"newer":{') &&
    (JSON.parse(answer) as { readonly data: ConversationSnapshot }).data.newer !== undefined
  );
}

const ownContext = () => JSON.stringify({ windowId: "core", traceId: randomUUID() });
