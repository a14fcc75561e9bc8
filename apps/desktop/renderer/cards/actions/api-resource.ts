// The record behind a card: shown at once when the card comes back, read again when
// the window does, and asked for while it still moves.

import type { CoreTopic } from "@orvane/protocol/core-events";
import { putLast } from "@orvane/protocol/put-last";
import {
  type ReadRouteName,
  type RouteAnswer,
  type RouteArguments,
  routePath,
} from "@orvane/protocol/web-routes";
import { useEffect, useState } from "react";
import { useScopeKey } from "../../data/core-provider.tsx";
import { type QueryResult, useApiQuery, useRefetchOnFocus } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";

const RESOURCE_CACHE_LIMIT = 200;
const RESOURCE_POLL_INTERVAL_MS = 5000;

/** Answers by account, workspace and path. */
const lastSeen = new Map<string, unknown>();

interface ResourceOptions<T> {
  /** Whether the record may still change by itself. */
  readonly poll?: (data: T | undefined) => boolean;
  readonly intervalMs?: number;
  readonly topics?: readonly CoreTopic[];
}

export interface ApiResource<T> extends QueryResult<T> {
  /** Shows the answer to an action, until the core tells of something newer. */
  readonly mutate: (data: T) => void;
}

export function useApiResource<Name extends ReadRouteName>(
  name: Name,
  args: RouteArguments<Name> & { readonly workspaceId: string },
  {
    poll,
    intervalMs = RESOURCE_POLL_INTERVAL_MS,
    topics = [],
  }: ResourceOptions<RouteAnswer<Name>> = {},
): ApiResource<RouteAnswer<Name>> {
  type Answer = RouteAnswer<Name>;
  const query = useApiQuery(name, args, { topics });
  const key = [useScopeKey(), args.workspaceId, routePath(name, args)].join(" ");
  const [override, setOverride] = useState<{ readonly data: Answer; readonly rev: number }>();

  const { rev, refetch, isError } = query;
  const current = override?.rev === rev ? override.data : query.data;
  useEffect(() => {
    if (current !== undefined) putLast(lastSeen, key, current, RESOURCE_CACHE_LIMIT);
  }, [key, current]);
  const data = current ?? (lastSeen.get(key) as Answer | undefined);

  useRefetchOnFocus([query]);
  const isPolling = !isError && poll?.(data) === true;
  useEffect(() => {
    if (!isPolling) return undefined;
    const timer = setInterval(() => !document.hidden && void refetch(), intervalMs);
    return () => clearInterval(timer);
  }, [isPolling, intervalMs, refetch]);

  // An action may take longer than the next reading, which its answer is newer than.
  const mutate = useLatest((next: Answer) => setOverride({ data: next, rev }));
  return { ...query, data, mutate };
}
