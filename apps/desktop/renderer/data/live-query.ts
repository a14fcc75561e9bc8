// One query of the core, kept current by the events of its topics. Revisions
// decide: an event or answer older than what is shown never replaces it. Events
// that arrive while an answer is outstanding wait and are replayed onto it.

import type {
  CoreEventKind,
  CoreEvents,
  CoreTopic,
  DomainEvent,
} from "@orvane/protocol/core-events";
import type { PageQueries } from "@orvane/protocol/core-operations";
import type { CoreError, CoreResult } from "@orvane/protocol/core-protocol";
import { withNews } from "@orvane/protocol/news";
import type { HostStatus } from "@orvane/protocol/records/computers";
import { Signal } from "@orvane/protocol/signal";
import { mergePreservingIdentity } from "./merge.ts";
import type { CoreTransport } from "./transport.ts";

/**
 * What subscribers see. A failed refetch keeps status "success" and the data and sets error beside
 * them; status "error" means there is no data to show.
 */
export interface LiveQueryState<T = unknown> {
  readonly status: "idle" | "loading" | "success" | "error";
  readonly data: T | undefined;
  readonly rev: number;
  readonly error: CoreError | null;
  readonly isRefetching: boolean;
}

export const IDLE_QUERY_STATE: LiveQueryState<never> = {
  status: "idle",
  data: undefined,
  rev: 0,
  error: null,
  isRefetching: false,
};

/**
 * A patch carries the complete new data, not a difference. Ignoring an event still moves the
 * revision past it, while a refetch leaves the revision until an answer arrives.
 */
export type LiveQueryDecision<T = unknown> =
  | { readonly kind: "patch"; readonly data: T }
  | { readonly kind: "ignore" }
  | { readonly kind: "refetch" };

export type EventReducer<T = unknown> = (data: T, event: DomainEvent) => LiveQueryDecision<T>;

export type QueryName = keyof PageQueries;

export interface LiveQueryOptions {
  readonly transport: CoreTransport;
  readonly topics: readonly CoreTopic[];
  readonly name: QueryName;
  readonly params: unknown;
  readonly applyEvent?: EventReducer | undefined;
}

/** Events that bring a query's whole answer. */
type AnswerTo<Name extends QueryName> = {
  /**
   * Keeps the event kinds whose payload fits the query's answer type, so an entry in patchedBy
   * whose payload could not stand in for the answer fails to compile.
   */
  [Kind in CoreEventKind]: CoreEvents[Kind] extends PageQueries[Name]["answer"] ? Kind : never;
}[CoreEventKind];

const patchedBy: { readonly [Name in QueryName]?: AnswerTo<Name> } = {
  "workspace.getShell": "shell_updated",
  "host.getStatus": "host_status_changed",
  "computer.getStatus": "computer_status_changed",
  "system.getUpdateState": "update_state_changed",
};

export function defaultEventDecision(
  name: QueryName,
  data: unknown,
  event: DomainEvent,
): LiveQueryDecision {
  const { kind, payload } = event;
  // This has to come before the patchedBy lookup, which would replace the shown status with that
  // of another workspace.
  if (kind === "host_status_changed" && !isAboutSameWorkspace(data as HostStatus, payload))
    return { kind: "ignore" };
  if (patchedBy[name] === kind) return { kind: "patch", data: payload };
  if (name === "conv.open") {
    const snapshot = data as PageQueries["conv.open"]["answer"];
    const isOf = ({ convStreamId }: CoreEvents["draft_changed"]) =>
      convStreamId === snapshot.conv_stream_id;
    // Only this conversation's own draft is ignored here; an event about another one falls through
    // to withNews.
    if (kind === "draft_changed" && isOf(payload)) return { kind: "ignore" };
    if (kind === "preview_snapshot" && isOf(payload))
      return { kind: "patch", data: { ...snapshot, streaming_preview: payload.preview } };
  }
  if (name === "auth.getBootstrap" && /^(?:language|appearance)_changed$/.test(kind))
    return { kind: "patch", data: { ...(data as object), ...payload } };
  if (name === "drafts.get" && kind === "drafts_changed" && payload.kept) {
    const { kept } = payload;
    const drafts = data as PageQueries["drafts.get"]["answer"];
    // A conversation without a draft so far gives -1 and is appended. Both branches build a new
    // array, because the old one is still the shown state that the merge compares against.
    const at = drafts.findIndex(({ convStreamId }) => convStreamId === kept.convStreamId);
    return { kind: "patch", data: at < 0 ? [...drafts, kept] : drafts.with(at, kept) };
  }
  // An undefined result means the event alone is not enough to update the data, so the core is
  // asked.
  const next = withNews(name, data, event);
  return next === undefined ? { kind: "refetch" } : { kind: "patch", data: next };
}

/** The host tells every page of its link to every workspace. */
function isAboutSameWorkspace(known: HostStatus, told: HostStatus): boolean {
  return known.workspace_link.workspace_id === told.workspace_link.workspace_id;
}

/**
 * Runs from start() to dispose() and can be started again afterwards. Events go through
 * #handleEvent and answers through #applyResult; both end in #emit, the one place that changes the
 * state and tells subscribers.
 */
export class LiveQuery {
  #state: LiveQueryState = IDLE_QUERY_STATE;
  readonly #news = new Signal();
  readonly subscribe = this.#news.on;
  #unsubscribe: (() => void) | undefined;
  #started = false;
  #disposed = false;
  /** Work begun under an older value is dropped. */
  #generation = 0;
  /**
   * Until this is set, events are held, since there is no answer yet to apply them to.
   */
  #hasFirstResult = false;
  #held: DomainEvent[] = [];
  #refetching: Promise<void> | undefined;
  /**
   * The highest revision asked for since the latest request was sent; 0 means nothing further is
   * wanted.
   */
  #wantedRev = 0;

  readonly #options: LiveQueryOptions;

  constructor(options: LiveQueryOptions) {
    this.#options = options;
  }

  getSnapshot = (): LiveQueryState => this.#state;

  start(): void {
    // A second call does nothing while the query runs. After dispose() it subscribes anew, and
    // data from before stays visible as "success" until the new answer comes.
    if (this.#started) return;
    this.#started = true;
    this.#disposed = false;
    this.#hasFirstResult = false;
    this.#generation += 1;
    const generation = this.#generation;
    const { transport, topics, name, params } = this.#options;
    this.#emit({
      ...this.#state,
      status: this.#state.status === "success" ? "success" : "loading",
      error: null,
    });
    const listener = (event: DomainEvent) => {
      if (this.#generation === generation) this.#handleEvent(event);
    };
    void transport
      .subscribeAndQuery(topics, name, params, listener)
      .then(({ result, unsubscribe }) => {
        // Disposed before the first answer came: dispose() had no unsubscribe function to call
        // then, so the subscription is released here.
        if (this.#generation !== generation) {
          unsubscribe();
          return;
        }
        this.#unsubscribe = unsubscribe;
        this.#hasFirstResult = true;
        this.#applyResult(result);
      });
  }

  /** Joins a fetch that runs already, and makes it reach the revision. */
  refetch = (targetRev = 0): Promise<void> => {
    if (this.#disposed) return Promise.resolve();
    this.#wantedRev = Math.max(this.#wantedRev, targetRev);
    // The promise is shared: calls for revisions 5 and 7 during one fetch start no second loop,
    // but leave 7 as the revision to reach.
    this.#refetching ??= this.#fetchUntilCurrent(this.#generation);
    return this.#refetching;
  };

  dispose(): void {
    if (this.#disposed) return;
    this.#disposed = true;
    this.#started = false;
    // Makes the listener, the first answer and any fetch of this run stale, so none of them can
    // touch a later run.
    this.#generation += 1;
    this.#held = [];
    this.#refetching = undefined;
    this.#wantedRev = 0;
    this.#unsubscribe?.();
    this.#unsubscribe = undefined;
  }

  #emit(next: LiveQueryState): void {
    if (this.#disposed) return;
    // Unchanged parts keep their old references, so a subscriber comparing by identity sees only
    // real changes.
    this.#state = { ...next, data: mergePreservingIdentity(this.#state.data, next.data) };
    this.#news.fire();
  }

  #decide(data: unknown, event: DomainEvent): LiveQueryDecision {
    const { applyEvent, name } = this.#options;
    return applyEvent ? applyEvent(data, event) : defaultEventDecision(name, data, event);
  }

  #handleEvent(event: DomainEvent): void {
    // Applying an event during a fetch could be undone by the answer, so it waits and is replayed
    // on top.
    if (!this.#hasFirstResult || this.#refetching) {
      this.#held.push(event);
      return;
    }
    const { status, data, rev } = this.#state;
    if (event.rev <= rev) return;
    // There is nothing to patch after a failed first answer, so the event leads to a new try.
    if (status !== "success" || data === undefined) {
      void this.refetch(event.rev);
      return;
    }
    const decision = this.#decide(data, event);
    if (decision.kind === "refetch") void this.refetch(event.rev);
    else if (decision.kind === "ignore") this.#emit({ ...this.#state, rev: event.rev });
    else this.#emit({ ...this.#state, data: decision.data, rev: event.rev, error: null });
  }

  #applyResult(result: CoreResult): void {
    // Replay skips events at or below the revision reached so far, so they must run in ascending
    // order or a late one would hide an earlier one.
    const events = this.#held.sort((left, right) => left.rev - right.rev);
    this.#held = [];
    const state = this.#state;
    const hasData = state.status === "success" && state.data !== undefined;
    if (!result.ok) {
      const { error } = result;
      this.#emit(
        hasData
          ? { ...state, error, isRefetching: false }
          : { status: "error", data: undefined, rev: state.rev, error, isRefetching: false },
      );
      // What was announced meanwhile may be just what makes the next try succeed.
      const missed = events.at(-1)?.rev ?? 0;
      if (missed > state.rev) void this.refetch(missed);
      return;
    }

    // An answer older than the shown data is passed over, but the held events are still replayed:
    // with 9 shown and an answer at 3, the replay starts from 9.
    let { data, rev } = hasData && result.rev < state.rev ? state : result;
    let refetchAt = 0;
    for (const event of events) {
      if (event.rev <= rev) continue;
      const decision = this.#decide(data, event);
      if (decision.kind === "refetch") {
        refetchAt = Math.max(refetchAt, event.rev);
        continue;
      }
      if (decision.kind === "patch") data = decision.data;
      // Later news don't make up for what has to be asked for.
      if (refetchAt === 0) rev = event.rev;
    }
    // With an answer at 4, an event at 5 that needs a fetch and an ignored one at 6, the revision
    // stays at 4 and refetchAt is 5, so the data counts as stale.
    const isStale = refetchAt > rev;
    this.#emit({ status: "success", data, rev, error: null, isRefetching: isStale });
    // When a fetch is already running, this only raises #wantedRev, and the loop in
    // #fetchUntilCurrent goes round again.
    if (isStale) void this.refetch(refetchAt);
  }

  async #fetchUntilCurrent(generation: number): Promise<void> {
    const { transport, name, params } = this.#options;
    const isCurrent = () => !this.#disposed && this.#generation === generation;
    // Whoever asked must first see this promise, so that the next one joins it.
    await undefined;
    while (isCurrent()) {
      const target = this.#wantedRev;
      // Cleared before the request, so that a value above 0 afterwards can only come from a wish
      // made while it ran.
      this.#wantedRev = 0;
      if (this.#state.status === "success") this.#emit({ ...this.#state, isRefetching: true });
      const result = await transport.query(name, params as object);
      if (!isCurrent()) return;
      this.#applyResult(result);
      const reached = this.#state.rev >= Math.max(target, this.#wantedRev);
      // A failure ends the loop unless something new was asked for meanwhile, so a core that stays
      // down is not queried without end.
      if (this.#wantedRev === 0 || (result.ok && reached)) break;
    }
    if (!isCurrent()) return;
    // This must be cleared before the replay, or #handleEvent would put each event straight back
    // into #held. Should one of them start a new fetch, those after it are held again for its
    // answer.
    this.#refetching = undefined;
    if (this.#state.isRefetching) this.#emit({ ...this.#state, isRefetching: false });
    // Events that came after the last answer are applied to it.
    for (const event of this.#held.splice(0)) this.#handleEvent(event);
  }
}
