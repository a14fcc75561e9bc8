// How components read from the core and act on it.

import type { CoreError, CoreResult, DomainEvent } from "@orvane/protocol/core-protocol";
import { useCallback, useEffect, useMemo, useRef, useState, useSyncExternalStore } from "react";
import { useCoreTransport, useScopeKey } from "./core-provider.tsx";
import {
  defaultEventDecision,
  type EventReducer,
  IDLE_QUERY_STATE,
  LiveQuery,
  type LiveQueryState,
} from "./live-query.ts";
import { mergePreservingIdentity } from "./merge.ts";
import {
  acquireSharedQuery,
  liveQueriesOf,
  type SharedQueryEntry,
  sharedQueryEntry,
} from "./shared-queries.ts";

export type Params = Readonly<Record<string, unknown>>;

export interface QueryResult<T> extends LiveQueryState<T> {
  readonly isLoading: boolean;
  readonly isSuccess: boolean;
  readonly isError: boolean;
  readonly refetch: () => Promise<void>;
}

export interface QueryOptions<T> {
  readonly enabled?: boolean;
  /** With a reducer of its own a view has a query of its own. */
  readonly applyEvent?: EventReducer<T>;
}

const idle = { subscribe: () => () => undefined, getSnapshot: () => IDLE_QUERY_STATE };
const noRefetch = () => Promise.resolve();

interface Controller {
  readonly subscribe: (listener: () => void) => () => void;
  readonly getSnapshot: () => LiveQueryState;
}

/** The query behind a question, held for as long as the component asks. */
function useLiveQuery<T>(
  topics: readonly string[],
  name: string,
  params: Params,
  { enabled = true, applyEvent }: QueryOptions<T>,
): LiveQuery | undefined {
  const transport = useCoreTransport();
  const scopeKey = useScopeKey();
  const latestReducer = useRef(applyEvent);
  latestReducer.current = applyEvent;
  const isPrivate = applyEvent !== undefined;
  const topicText = topics.join("\0");
  const paramText = JSON.stringify(params);

  // The texts stand for the lists and records, which callers write anew each time.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const source = useMemo((): SharedQueryEntry | LiveQuery | undefined => {
    if (!enabled) return undefined;
    if (!isPrivate) return sharedQueryEntry(transport, scopeKey, name, params, topics);
    const reduce: EventReducer = (data, event) =>
      latestReducer.current?.(data as T, event) ?? defaultEventDecision(name, data, event);
    return new LiveQuery({ transport, topics, name, params, applyEvent: reduce });
  }, [transport, scopeKey, enabled, isPrivate, name, topicText, paramText]);

  useEffect(() => {
    if (!source) return undefined;
    if (!(source instanceof LiveQuery)) return acquireSharedQuery(transport, source);
    const live = liveQueriesOf(transport);
    live.add(source);
    source.start();
    return () => {
      live.delete(source);
      source.dispose();
    };
  }, [transport, source]);
  return source instanceof LiveQuery ? source : source?.controller;
}

export function useCoreQuery<T = unknown>(
  topics: readonly string[],
  name: string,
  params: Params,
  options: QueryOptions<T> = {},
): QueryResult<T> {
  const controller = useLiveQuery(topics, name, params, options);
  const { subscribe, getSnapshot }: Controller = controller ?? idle;
  const latest = useRef(IDLE_QUERY_STATE as LiveQueryState);
  // An event that leaves the data alone still raises the revision: nothing to draw.
  const state = useSyncExternalStore(subscribe, () => {
    const next = getSnapshot();
    const { rev } = latest.current;
    if (mergePreservingIdentity(latest.current, { ...next, rev }) !== latest.current)
      latest.current = next;
    return latest.current;
  }) as LiveQueryState<T>;
  return useMemo(
    () => ({
      ...state,
      isLoading:
        state.status === "loading" || (controller !== undefined && state.status === "idle"),
      isSuccess: state.status === "success",
      isError: state.status === "error",
      refetch: controller ? () => controller.refetch() : noRefetch,
    }),
    [state, controller],
  );
}

/**
 * One part of what a shared query knows. The component is drawn again only when that
 * part has other content.
 */
export function useCoreSelection<T, Selected>(
  topics: readonly string[],
  name: string,
  params: Params,
  select: (state: LiveQueryState<T>) => Selected,
  options: { readonly enabled?: boolean } = {},
): Selected {
  const controller = useLiveQuery<T>(topics, name, params, options);
  const { subscribe, getSnapshot }: Controller = controller ?? idle;
  const latest = useRef<{ readonly selected: Selected }>(null);
  return useSyncExternalStore(subscribe, () => {
    const selected = select(getSnapshot() as LiveQueryState<T>);
    latest.current = mergePreservingIdentity(latest.current, { selected });
    return latest.current.selected;
  });
}

export interface QueryPreloadSpec {
  readonly name: string;
  readonly params: Params;
  readonly topics: readonly string[];
  /** Whether the data is good enough to show; any data is when absent. */
  readonly ready?: (data: unknown) => boolean;
}

export interface QueryPreloadHandle {
  /** Settles when all are ready, or when the time is up. */
  readonly ready: Promise<void>;
  data(index: number): unknown;
  release(): void;
}

export type PreloadQueries = (
  specs: readonly QueryPreloadSpec[],
  timeoutMs: number,
) => QueryPreloadHandle;

export function usePreloadQueries(): PreloadQueries {
  const transport = useCoreTransport();
  const scopeKey = useScopeKey();
  return useCallback(
    (specs, timeoutMs) => {
      const entries = specs.map(({ name, params, topics }) =>
        sharedQueryEntry(transport, scopeKey, name, params, topics),
      );
      let holds = entries.map((entry) => acquireSharedQuery(transport, entry));
      const isReady = () =>
        entries.every(({ controller }, index) => {
          const { status, data } = controller.getSnapshot();
          return (
            status === "error" || (status === "success" && (specs[index]?.ready?.(data) ?? true))
          );
        });
      const ready = new Promise<void>((resolve) => {
        if (isReady()) return resolve();
        const stop: (() => void)[] = [];
        const settle = () => {
          clearTimeout(timer);
          for (const off of stop) off();
          resolve();
        };
        const timer = setTimeout(settle, timeoutMs);
        stop.push(
          ...entries.map(({ controller }) => controller.subscribe(() => isReady() && settle())),
        );
      });
      return {
        ready,
        data: (index) => entries[index]?.controller.getSnapshot().data,
        release() {
          for (const release of holds) release();
          holds = [];
        },
      };
    },
    [transport, scopeKey],
  );
}

export function useCoreEvents(
  topics: readonly string[],
  onEvent: (event: DomainEvent) => void,
): void {
  const transport = useCoreTransport();
  const latest = useRef(onEvent);
  latest.current = onEvent;
  const topicText = topics.join("\0");
  useEffect(() => {
    if (topicText === "") return undefined;
    let current = true;
    let release: (() => void) | undefined;
    transport
      .subscribe(topicText.split("\0"), (event) => current && latest.current(event))
      .then(
        (unsubscribe) => {
          if (current) release = unsubscribe;
          else unsubscribe();
        },
        (error: unknown) => console.warn("[Core] events could not be subscribed to:", error),
      );
    return () => {
      current = false;
      release?.();
    };
  }, [transport, topicText]);
}

export interface CoreCommand<P> {
  readonly execute: (params: P) => Promise<CoreResult>;
  readonly pending: boolean;
  readonly error: CoreError | null;
  readonly reset: () => void;
}

export function useCoreCommand<P = Params>(name: string): CoreCommand<P> {
  const transport = useCoreTransport();
  const [running, setRunning] = useState(0);
  const [error, setError] = useState<CoreError | null>(null);
  const execute = useCallback(
    async (params: P) => {
      setRunning((count) => count + 1);
      setError(null);
      try {
        const result = await transport.command(name, params);
        if (!result.ok) setError(result.error);
        return result;
      } finally {
        setRunning((count) => count - 1);
      }
    },
    [transport, name],
  );
  const reset = useCallback(() => setError(null), []);
  return useMemo(
    () => ({ execute, pending: running > 0, error, reset }),
    [execute, running, error, reset],
  );
}

export interface ApiQueryRequest {
  readonly path: string;
  readonly workspaceId?: string;
  readonly query?: Params;
}

export interface ApiRequest extends ApiQueryRequest {
  readonly method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
  readonly body?: Params;
}

export function apiQuerySpec(
  request: ApiQueryRequest,
  topics: readonly string[] = [],
): QueryPreloadSpec {
  const list = `list:${request.path.split("?", 1)[0]}`;
  return {
    name: "api.request",
    params: { ...request, method: "GET" },
    topics: [...topics, list, "shell", "network"],
  };
}

export function useApiQuery<T = unknown>(
  request: ApiQueryRequest,
  { topics, enabled }: { readonly topics?: readonly string[]; readonly enabled?: boolean } = {},
): QueryResult<T> {
  const spec = apiQuerySpec(request, topics);
  return useCoreQuery<T>(
    spec.topics,
    spec.name,
    spec.params,
    enabled === undefined ? {} : { enabled },
  );
}

export function useApiRequest(): CoreCommand<ApiRequest> {
  return useCoreCommand<ApiRequest>("api.request");
}
