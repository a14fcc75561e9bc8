// The record behind a card: shown at once when the card comes back, read again when
// the window does, and asked for while it still moves.

import type { CoreResult } from "@orvane/protocol/core-protocol";
import { useCallback, useEffect, useState } from "react";
import { useCoreTransport, useScopeKey } from "../../data/core-provider.tsx";
import { CoreCallError } from "../../data/errors.ts";
import { type Params, type QueryResult, useApiQuery } from "../../data/hooks.ts";

const RESOURCE_CACHE_LIMIT = 200;
const RESOURCE_POLL_INTERVAL_MS = 5000;

/** By account, workspace and path; the oldest first. */
const lastSeen = new Map<string, unknown>();

function remember(key: string, data: unknown): void {
  if (lastSeen.get(key) === data) return;
  lastSeen.delete(key);
  lastSeen.set(key, data);
  const oldest = lastSeen.keys().next();
  if (lastSeen.size > RESOURCE_CACHE_LIMIT && !oldest.done) lastSeen.delete(oldest.value);
}

interface ResourceOptions<T> {
  /** Whether the record may still change by itself. */
  readonly poll?: (data: T | undefined) => boolean;
  readonly intervalMs?: number;
  readonly topics?: readonly string[];
}

export interface ApiResource<T> extends QueryResult<T> {
  /** Shows the answer to an action, until the core tells of something newer. */
  readonly mutate: (data: T) => void;
}

export function useApiResource<T>(
  workspaceId: string,
  path: string,
  { poll, intervalMs = RESOURCE_POLL_INTERVAL_MS, topics = [] }: ResourceOptions<T> = {},
): ApiResource<T> {
  const enabled = workspaceId !== "";
  const query = useApiQuery<T>({ path, workspaceId }, { topics, enabled });
  const key = [useScopeKey(), workspaceId, path].join(" ");
  const [override, setOverride] = useState<{ readonly data: T; readonly rev: number }>();

  const { rev, refetch, isError } = query;
  const current = override?.rev === rev ? override.data : query.data;
  useEffect(() => {
    if (current !== undefined) remember(key, current);
  }, [key, current]);
  const data = current ?? (lastSeen.get(key) as T | undefined);

  useEffect(() => {
    const update = () => void refetch();
    addEventListener("focus", update);
    return () => removeEventListener("focus", update);
  }, [refetch]);
  const isPolling = !isError && poll?.(data) === true;
  useEffect(() => {
    if (!isPolling) return undefined;
    const timer = setInterval(() => !document.hidden && void refetch(), intervalMs);
    return () => clearInterval(timer);
  }, [isPolling, intervalMs, refetch]);

  const mutate = useCallback((next: T) => setOverride({ data: next, rev }), [rev]);
  return { ...query, data, mutate };
}

/** Sends an action of a card; what the core refuses is thrown. */
export function useApiPost(workspaceId: string) {
  const transport = useCoreTransport();
  return useCallback(
    async <T>(path: string, body?: Params): Promise<T> => {
      const params = { method: "POST", path, workspaceId, ...(body && { body }) };
      const result: CoreResult = await transport.command("api.request", params);
      if (!result.ok) throw new CoreCallError(result.error);
      return result.data as T;
    },
    [transport, workspaceId],
  );
}
