import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { useApiQuery } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";

/** Where the agent works; null once that is known to be gone. */
export function useAgentComputer(
  /** Null for an agent that needs nobody's computer. */
  computerId: string | null | undefined,
): ComputerRecord | null | undefined {
  const { data } = useApiQuery(
    "GET /api/app/computers",
    { workspaceId: useWorkspaceId() },
    { enabled: Boolean(computerId) },
  );
  if (!computerId || !data) return undefined;
  return data.computers.find(({ id }) => id === computerId) ?? null;
}
