// A core for tests of pages: it answers from a script, and tells what was asked.

import type { DesktopBridge, DomainEventListener } from "@orvane/protocol/bridge";
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type {
  CoreEventKind,
  CoreEvents,
  CoreTopic,
  DomainEvent,
} from "@orvane/protocol/core-events";
import type { PageCommands } from "@orvane/protocol/core-operations";
import { type CoreResult, coreFailure, TOPIC_LIMIT } from "@orvane/protocol/core-protocol";
import { emptyDraft, joinedDraft } from "@orvane/protocol/joined-draft";
import type { KeptDraft, StoredDraft } from "@orvane/protocol/records/drafts";
import type { TypedText } from "@orvane/protocol/records/typed-texts";
import type { ReadRouteName, RouteAnswer } from "@orvane/protocol/web-routes";

type Answer = unknown | ((params: Readonly<Record<string, never>>) => unknown);

interface Call {
  readonly name: string;
  readonly params: Readonly<Record<string, unknown>>;
  readonly forAccount: string | undefined;
}

interface Subscription {
  readonly topics: readonly string[];
  readonly listener: DomainEventListener;
}

/** Lists that a test has nothing to say about are empty: no route answers a bare `{}` for them. */
const emptyLists: Partial<{ readonly [Name in ReadRouteName]: RouteAnswer<Name> }> = {
  "GET /api/app/groups": { groups: [] },
  "GET /api/app/computers": { computers: [] },
  "GET /api/app/models": { default_model_id: "", models: [] },
  "GET /api/app/me/computers": { computers: [] },
  "GET /api/app/me/browsers": { browsers: [] },
  "GET /api/app/scheduled-tasks": { tasks: [] },
  "GET /api/app/scheduled-tasks?orphaned=true": { tasks: [] },
  "GET /api/app/connectors": { configured: false },
};

function orEmptyList(name: string, { path }: Call["params"], data: unknown): unknown {
  const isBare = name === "api.request" && JSON.stringify(data) === "{}";
  return (isBare && emptyLists[`GET ${path}` as ReadRouteName]) || data;
}

/** What was typed outlives the page, as with a real core, and goes with this one. */
function typedTexts(): Record<string, Answer> {
  let kept: readonly TypedText[] = [];
  return {
    "typed.get": () => kept,
    "typed.keep": (typed: TypedText) => {
      const others = kept.filter(
        ({ account_key, place }) => account_key !== typed.account_key || place !== typed.place,
      );
      kept = typed.texts ? [...others, typed] : others;
      return {};
    },
  };
}

/** A failure, or a success that needs no copy since it was made for this call. */
function isResult(value: unknown): value is CoreResult {
  const isRecord = typeof value === "object" && value !== null;
  return isRecord && "ok" in value && ("error" in value || "rev" in value);
}

/** A page outlives the test that has shown it, and remembers what it was told last. */
let latestRev = 0;

export class CoreDouble {
  rev = latestRev + 1;
  readonly calls: Call[] = [];
  readonly subscriptions = new Set<Subscription>();
  readonly #held = new Map<string, Promise<void>>();
  /** As they were told last. */
  readonly #drafts = new Map<ConvStreamId, KeptDraft>();
  /** What each page has made of the words that it went on from. */
  readonly #said = new Map<string, StoredDraft>();

  readonly answers: Record<string, Answer>;

  /** Answers by operation: data, or what makes it from the parameters. */
  constructor(answers: Record<string, Answer>) {
    this.answers = { ...typedTexts(), "drafts.get": () => [...this.#drafts.values()], ...answers };
  }

  called(name: string): readonly Call["params"][] {
    return this.calls.filter((call) => call.name === name).map(({ params }) => params);
  }

  /** Requests that are to change something at the service. */
  changes(): readonly Call["params"][] {
    return this.called("api.request").filter(({ method = "GET" }) => method !== "GET");
  }

  /** The operation waits until the returned function is called. */
  hold(name: string): () => void {
    let release = () => undefined as undefined;
    const gate = new Promise<void>((resolve) => {
      release = () => void resolve() as undefined;
    });
    this.#held.set(name, gate);
    return () => {
      this.#held.delete(name);
      release();
    };
  }

  /** The payload holds only what the test is about. */
  emit<Kind extends CoreEventKind>(
    topic: CoreTopic,
    kind: Kind,
    payload: Partial<CoreEvents[Kind]> = {},
  ): void {
    this.#goOn();
    const event = { rev: this.rev, topic, kind, payload } as object as DomainEvent;
    for (const { topics, listener } of this.subscriptions)
      if (topics.includes(topic)) listener(event);
  }

  /** A draft or the files beside it have changed: another window may have written. */
  tellDraft(convStreamId: ConvStreamId, change: Partial<Omit<KeptDraft, "convStreamId">>): void {
    const known = this.#drafts.get(convStreamId);
    const kept = { convStreamId, draft: null, staged: [], ...known, ...change };
    this.#drafts.set(convStreamId, kept);
    this.emit("drafts", "drafts_changed", { kept });
  }

  /** As a core does, it tells all windows before it answers the one that has written. */
  #tellWritten(name: string, params: Call["params"]): void {
    if (name !== "conv.saveDraft" && !params.clearDraft) return;
    const saved = params as object as PageCommands["conv.saveDraft"]["params"];
    const { convStreamId, text, entities, quote = null, replyTo: reply_to = null } = saved;
    const { version = "" } = saved;
    const page = `${convStreamId} ${version.split(" ", 2)}`;
    const from = this.#said.get(page) ?? saved.from;
    const said = params.clearDraft ? emptyDraft : { text, entities, quote, reply_to };
    const there = this.#drafts.get(convStreamId)?.draft;
    const draft = there && !there.isElsewhere && from ? joinedDraft(there, from, said) : said;
    this.#said.set(page, said);
    const isEmpty = draft.text === "" && draft.quote === null && draft.reply_to === null;
    this.tellDraft(convStreamId, { draft: isEmpty ? null : { ...draft, version } });
  }

  #goOn(): void {
    this.rev += 1;
    latestRev = Math.max(latestRev, this.rev);
  }

  async #command(...asked: Parameters<DesktopBridge["command"]>): Promise<CoreResult> {
    // What was read before is older.
    this.#goOn();
    const result = await this.#answer(...asked);
    const [name, params] = asked;
    if (result.ok) this.#tellWritten(name, params as Call["params"]);
    // What it has changed is told by then.
    return result.ok ? { ...result, rev: this.rev } : result;
  }

  async #answer(name: string, params: unknown, forAccount?: string): Promise<CoreResult> {
    const call = { name, params: structuredClone(params ?? {}) as Call["params"], forAccount };
    this.calls.push(call);
    await this.#held.get(name);
    const { rev } = this;
    const answer = this.answers[name];
    const data = typeof answer === "function" ? await answer(call.params) : answer;
    if (isResult(data)) return data;
    if (!(name in this.answers))
      return coreFailure("not_found", "not_found", `No answer for ${name}`);
    return { ok: true, rev, data: structuredClone(orEmptyList(name, call.params, data)) };
  }

  /** As the shell does, it hears of no topic that is too long. */
  #listen(topics: readonly string[], listener: DomainEventListener): () => void {
    const heard = topics.filter(({ length }) => length <= TOPIC_LIMIT);
    const subscription = { topics: heard, listener };
    this.subscriptions.add(subscription);
    return () => this.subscriptions.delete(subscription);
  }

  readonly bridge = {
    platform: "linux",
    query: (name, params) => this.#answer(name, params),
    command: (...asked) => this.#command(...asked),
    subscribe: async (topics, listener) => this.#listen(topics, listener),
    subscribeAndQuery: async (topics, name, params, listener) => {
      const unsubscribe = this.#listen(topics, listener);
      return { result: await this.#answer(name, params), unsubscribe };
    },
    pushAudio: () => undefined,
    registerFile: async () => null,
    popupMenu: async () => null,
    artifactView: {
      open: async () => undefined,
      place: () => undefined,
      snapshot: async () => null,
      close: () => undefined,
      onStopped: () => () => undefined,
      onEscape: () => () => undefined,
      onPointerDown: () => () => undefined,
      onOutside: () => () => undefined,
    },
    windowControls: {
      onCloseRequest: () => () => undefined,
    },
  } as Partial<DesktopBridge> as DesktopBridge;

  install(): this {
    window.orvane = this.bridge;
    return this;
  }
}
