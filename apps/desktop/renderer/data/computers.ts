import type { ComputersAnswer } from "@orvane/protocol/records/computers";
import { type QueryResult, useApiQuery } from "./hooks.ts";
import { useWorkspaceId } from "./store/workbench-store.tsx";

/** The workspace's computers as the service keeps them. No call changes this list by itself. */
export function useComputersList(enabled = true): QueryResult<ComputersAnswer> {
  return useApiQuery("GET /api/app/computers", { workspaceId: useWorkspaceId() }, { enabled });
}
