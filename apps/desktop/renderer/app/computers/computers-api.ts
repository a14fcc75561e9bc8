// The workspace's computers as the service keeps them. One shared list tells every
// screen what changed; no call changes it by itself.

import type { ComputersAnswer } from "@orvane/protocol/records/computers";
import { useEffect, useRef } from "react";
import { type QueryResult, useApiQuery } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";

export function useComputersList(enabled = true): QueryResult<ComputersAnswer> {
  return useApiQuery("GET /api/app/computers", { workspaceId: useWorkspaceId() }, { enabled });
}

export function usePolling(
  refetch: () => unknown,
  everyMs: number,
  { whileHidden = false }: { readonly whileHidden?: boolean } = {},
): void {
  const latest = useRef(refetch);
  latest.current = refetch;
  useEffect(() => {
    const timer = setInterval(() => {
      if (whileHidden || !document.hidden) void latest.current();
    }, everyMs);
    return () => clearInterval(timer);
  }, [everyMs, whileHidden]);
}
