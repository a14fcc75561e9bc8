// How components read from the core and act on it.

import type { CoreTopic, DomainEvent } from "@orvane/protocol/core-events";
import type { PageCommands, PageQueries } from "@orvane/protocol/core-operations";
import type { CoreFailure, CoreResult, CoreSuccess } from "@orvane/protocol/core-protocol";
import {
  apiRequest,
  type ReadRouteName,
  type RouteAnswer,
  type RouteArguments,
  type RouteErrors,
  type WebRouteName,
} from "@orvane/protocol/web-routes";
import { useCallback, useEffect, useMemo, useRef, useState, useSyncExternalStore } from "react";
import { useCoreTransport, useScopeKey, useWriterTransport } from "./core-provider.tsx";
import { isGone } from "./errors.ts";
import { type FailureTexts, useTellFailure } from "./failures.ts";
import { useLatest } from "./latest.ts";
import {
  defaultEventDecision,
  type EventReducer,
  IDLE_QUERY_STATE,
  LiveQuery,
  type LiveQueryState,
  type QueryName,
} from "./live-query.ts";
import { mergePreservingIdentity } from "./merge.ts";
import { onScreenOf } from "./on-screen.ts";
import {
  apiQuerySpec,
  firstAnswersOf,
  preloadQueries,
  type QueryPreloadHandle,
  type QueryPreloadSpec,
} from "./preload.ts";
import { acquireSharedQuery, type SharedQueryEntry, sharedQueryEntry } from "./shared-queries.ts";
import { type CoreTransport, listen } from "./transport.ts";

type QueryParams<Name extends QueryName> = PageQueries[Name]["params"];
type QueryAnswer<Name extends QueryName> = PageQueries[Name]["answer"];

export interface QueryResult<T> extends LiveQueryState<T> {
  readonly isLoading: boolean;
  readonly isSuccess: boolean;
  readonly isError: boolean;
  readonly refetch: () => Promise<void>;
}

export interface QueryOptions<T> {
  readonly enabled?: boolean;
  /** A view with a reducer of its own has a query of its own, which it shares with nobody. */
  readonly applyEvent?: EventReducer<T>;
}

const idle = { subscribe: () => () => undefined, getSnapshot: () => IDLE_QUERY_STATE };
const noRefetch = () => Promise.resolve();

type Controller = Pick<LiveQuery, "subscribe" | "getSnapshot">;

/** The query behind a question, held for as long as the component asks. */
export function useLiveQuery<T>(
  topics: readonly CoreTopic[],
  name: QueryName,
  params: object,
  { enabled = true, applyEvent }: QueryOptions<T>,
): LiveQuery | undefined {
  const { workspaceId } = params as { readonly workspaceId?: string };
  // Whoever belongs to no workspace has a shell, and no records that could be asked for.
  const isAsked = enabled && (workspaceId !== "" || name === "workspace.getShell");
  const transport = useCoreTransport();
  const scopeKey = useScopeKey();
  const latestReducer = useRef(applyEvent);
  latestReducer.current = applyEvent;
  const isPrivate = applyEvent !== undefined;
  const topicText = topics.join("\0");
  const paramText = JSON.stringify(params);

  // The texts stand for the lists and records, which callers write anew each time.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const entry = useMemo((): SharedQueryEntry | undefined => {
    if (!isAsked) return undefined;
    if (!isPrivate) return sharedQueryEntry(transport, scopeKey, name, params, topics);
    const reduce: EventReducer = (data, event) =>
      latestReducer.current?.(data as T, event) ?? defaultEventDecision(name, data, event);
    const controller = new LiveQuery({ transport, topics, name, params, applyEvent: reduce });
    return { key: crypto.randomUUID(), scopeKey, controller, refs: 0 };
  }, [transport, scopeKey, isAsked, isPrivate, name, topicText, paramText]);

  useEffect(() => entry && acquireSharedQuery(transport, entry), [transport, entry]);
  return entry?.controller;
}

/** `T` may say which of several kinds of answer this question has. */
export function useCoreQuery<
  Name extends QueryName,
  T extends QueryAnswer<Name> = QueryAnswer<Name>,
>(
  topics: readonly CoreTopic[],
  name: Name,
  params: QueryParams<Name>,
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
  // `refetch` stays the same function in all states, since effects depend on it.
  const refetch = useMemo(
    () => (controller ? () => controller.refetch() : noRefetch),
    [controller],
  );
  return useMemo(
    () => ({
      ...state,
      isLoading:
        state.status === "loading" || (controller !== undefined && state.status === "idle"),
      isSuccess: state.status === "success",
      isError: state.status === "error",
      refetch,
    }),
    [state, controller, refetch],
  );
}

/**
 * One part of what a shared query knows. The component is drawn again only when that
 * part has other content.
 */
export function useCoreSelection<
  Name extends QueryName,
  Selected,
  T extends QueryAnswer<Name> = QueryAnswer<Name>,
>(
  topics: readonly CoreTopic[],
  name: Name,
  params: QueryParams<Name>,
  select: (state: LiveQueryState<T>) => Selected,
  options: { readonly enabled?: boolean } = {},
): Selected {
  const controller = useLiveQuery(topics, name, params, options);
  const { subscribe, getSnapshot }: Controller = controller ?? idle;
  const latest = useRef<{ readonly selected: Selected }>(null);
  return useSyncExternalStore(subscribe, () => {
    const selected = select(getSnapshot() as LiveQueryState<T>);
    latest.current = mergePreservingIdentity(latest.current, { selected });
    return latest.current.selected;
  });
}

/** Asks for what a view is about to show. */
export type PreloadQueries = (
  specs: readonly QueryPreloadSpec[],
  timeoutMs: number,
) => QueryPreloadHandle;

export function usePreloadQueries(): PreloadQueries {
  const transport = useCoreTransport();
  const scopeKey = useScopeKey();
  return useCallback(
    (specs, timeoutMs) => preloadQueries(transport, scopeKey, specs, timeoutMs),
    [transport, scopeKey],
  );
}

/** From then on the views hold what they show: whoever leaves a conversation doesn't read it any more. */
export function useAllDrawn(isDrawn: boolean): void {
  const transport = useCoreTransport();
  useEffect(() => {
    if (!isDrawn) return;
    firstAnswersOf(transport).release();
    // Where no conversation is drawn, nobody else says that none is in sight.
    onScreenOf(transport).tell();
  }, [transport, isDrawn]);
}

export function useCoreEvents(
  topics: readonly CoreTopic[],
  onEvent: (event: DomainEvent) => void,
): void {
  const transport = useCoreTransport();
  const latest = useLatest(onEvent);
  const topicText = topics.join("\0");
  useEffect(
    () => (topicText === "" ? undefined : listen(transport, topicText.split("\0"), latest)),
    [transport, topicText, latest],
  );
}

/** What nobody tells the page may have changed while people were elsewhere. */
export function useRefetchOnFocus(
  queries: readonly Pick<QueryResult<unknown>, "refetch">[],
  enabled = true,
): void {
  const update = useLatest(() => {
    for (const { refetch } of queries) void refetch();
  });
  useEffect(() => {
    if (!enabled) return undefined;
    addEventListener("focus", update);
    return () => removeEventListener("focus", update);
  }, [enabled, update]);
}

/** Nothing is left of what is gone: other failures keep the last answer. */
export function unlessGone<T>(query: QueryResult<T>): QueryResult<T> {
  return isGone(query.error)
    ? { ...query, status: "error", data: undefined, isSuccess: false, isError: true }
    : query;
}

/** Reads a route of the service, and again whenever the core says that it changed. */
export function useApiQuery<Name extends ReadRouteName>(
  name: Name,
  args: RouteArguments<Name>,
  options: { readonly topics?: readonly CoreTopic[]; readonly enabled?: boolean } = {},
): QueryResult<RouteAnswer<Name>> {
  const { topics, params } = apiQuerySpec(name, args, options.topics);
  const { enabled = true } = options;
  return useCoreQuery(topics, "api.request", params, { enabled }) as QueryResult<RouteAnswer<Name>>;
}

/** A command of the core, or a route of the service. */
export type ActionName = Exclude<keyof PageCommands, "api.request"> | WebRouteName;
type Action<Name extends ActionName> = Name extends WebRouteName
  ? {
      readonly params: RouteArguments<Name>;
      readonly answer: RouteAnswer<Name>;
      readonly errors: RouteErrors<Name>;
    }
  : PageCommands[Name & keyof PageCommands];
type ActionErrors<Name extends ActionName> =
  Action<Name> extends { readonly errors: infer Code extends string } ? Code : never;

interface ActionFailure extends CoreFailure {
  /** What a person should read of it; null when there is nothing to say. */
  readonly problem: string | null;
}

type ActionResult<Name extends ActionName> = CoreSuccess<Action<Name>["answer"]> | ActionFailure;

export interface CoreCommand<Name extends ActionName> {
  /** A failure has been told by the time this resolves: callers only decide what comes next. */
  readonly execute: (params: Action<Name>["params"]) => Promise<ActionResult<Name>>;
  readonly pending: boolean;
  /** The last failure, until the next try. Some have asked to show it themselves. */
  readonly problem: string | null;
  readonly reset: () => void;
}

const isRoute = (name: ActionName): name is WebRouteName => name.includes(" ");

/**
 * The one way to change something. Failures are told in a toast, with the reason;
 * `failure` is what to say, or more exactly what each refusal means.
 */
export function useCoreCommand<Name extends ActionName>(
  name: Name,
  failure: string | FailureTexts<ActionErrors<Name>> = {},
): CoreCommand<Name> {
  const transport = useWriterTransport();
  const tell = useTellFailure();
  const [running, setRunning] = useState(0);
  const [problem, setProblem] = useState<string | null>(null);
  const explain = useLatest((failed: CoreFailure): ActionFailure => {
    const told = tell(failed.error, typeof failure === "string" ? { failed: failure } : failure);
    setProblem(told);
    return { ...failed, problem: told };
  });
  const execute = useCallback(
    async (params: Action<Name>["params"]) => {
      setRunning((count) => count + 1);
      setProblem(null);
      try {
        const result = await (isRoute(name)
          ? transport.command(
              "api.request",
              apiRequest(name, params as RouteArguments<typeof name>),
            )
          : transport.command(name, params as never));
        return result.ok ? (result as CoreSuccess<Action<Name>["answer"]>) : explain(result);
      } finally {
        setRunning((count) => count - 1);
      }
    },
    [transport, name, explain],
  );
  const reset = useCallback(() => setProblem(null), []);
  return { execute, pending: running > 0, problem, reset };
}

export type CoreCalls = Pick<CoreTransport, "query" | "command">;

/** Flows of several steps call the core through this. People are told of failures. */
export function useCoreCalls(): CoreCalls {
  const transport = useWriterTransport();
  const tell = useTellFailure();
  return useMemo(() => {
    const heard = async <T>(answer: Promise<CoreResult<T>>) => {
      const result = await answer;
      if (!result.ok) tell(result.error, {});
      return result;
    };
    return {
      query: (name, params) => heard(transport.query(name, params)),
      command: (name, params) => heard(transport.command(name, params)),
    };
  }, [transport, tell]);
}
