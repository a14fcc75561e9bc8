// A core for tests of pages: it answers from a script, and tells what was asked.

import type { DesktopBridge, DomainEventListener } from "@orvane/protocol/bridge";
import type {
  CoreEventKind,
  CoreEvents,
  CoreTopic,
  DomainEvent,
} from "@orvane/protocol/core-events";
import { type CoreResult, coreFailure, TOPIC_LIMIT } from "@orvane/protocol/core-protocol";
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

  readonly answers: Record<string, Answer>;

  /** Answers by operation: data, or what makes it from the parameters. */
  constructor(answers: Record<string, Answer>) {
    this.answers = { ...typedTexts(), ...answers };
  }

  called(name: string): readonly Call["params"][] {
    return this.calls.filter((call) => call.name === name).map(({ params }) => params);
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

  #goOn(): void {
    this.rev += 1;
    latestRev = Math.max(latestRev, this.rev);
  }

  async #command(...asked: Parameters<DesktopBridge["command"]>): Promise<CoreResult> {
    // What was read before is older.
    this.#goOn();
    const result = await this.#answer(...asked);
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
