// Agents as the service keeps them. No change is read back here: the core tells every
// screen what it changed.

import type { AgentChanges, AgentRecord, NewAgent } from "@orvane/protocol/records/agents";
import { useMemo } from "react";
import { type Params, type QueryResult, useApiQuery } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useServiceCall } from "../service-request.ts";

const AGENTS = "/api/app/agents";

export const MEMORY_INDEX = "memory/MEMORY.md";

/** The files that make an agent who it is, with the text that explains each. */
export const identityFiles = [
  { path: "SOUL.md", help: "settings_files_help_soul", asset: "soul" },
  { path: "USER.md", help: "settings_files_help_user", asset: "user" },
  { path: "AGENTS.md", help: "settings_files_help_agents", asset: "agents" },
  { path: "TOOLS.md", help: "settings_files_help_tools", asset: "tools" },
  { path: MEMORY_INDEX, help: "settings_files_help_memory", asset: "memory" },
] as const;

export type IdentityPath = (typeof identityFiles)[number]["path"];

export function isMemoryEntry(path: string): boolean {
  return path.startsWith("memory/") && path !== MEMORY_INDEX;
}

export function agentPath(agentId: string, part = ""): string {
  return `${AGENTS}/${encodeURIComponent(agentId)}${part}`;
}

/** Folders of the file stay folders of the address. */
export function agentResourcePath(agentId: string, relPath: string): string {
  return agentPath(agentId, `/resources/${relPath.split("/").map(encodeURIComponent).join("/")}`);
}

/** Refusals are thrown as `CoreCallError`. */
export function useAgentsApi() {
  const call = useServiceCall();
  return useMemo(() => {
    return {
      async createAgent(agent: NewAgent): Promise<AgentRecord> {
        const answer = await call<{ readonly agent: AgentRecord }>("POST", AGENTS, { ...agent });
        return answer.agent;
      },
      updateAgent: (agentId: string, changes: AgentChanges) =>
        call("PATCH", agentPath(agentId), { ...changes }),
      deleteAgent: (agentId: string) => call("DELETE", agentPath(agentId)),
      putAgentResource: (agentId: string, relPath: string, content: string) =>
        call("PUT", agentResourcePath(agentId, relPath), { content }),
      deleteAgentResource: (agentId: string, relPath: string) =>
        call("DELETE", agentResourcePath(agentId, relPath)),
    };
  }, [call]);
}

/** Reads a path of the service, and again whenever the core says that it changed. */
export function useServiceQuery<T>(path: string, enabled = true, query?: Params): QueryResult<T> {
  const workspaceId = useWorkspaceId();
  return useApiQuery<T>(
    { path, workspaceId, ...(query && { query }) },
    { enabled: enabled && workspaceId !== "" },
  );
}

export function useAgentQuery(agentId: string): QueryResult<{ readonly agent: AgentRecord }> {
  return useServiceQuery(agentPath(agentId));
}

export function useAgentResourceList(
  agentId: string,
): QueryResult<{ readonly entries: readonly string[] }> {
  return useServiceQuery(agentPath(agentId, "/resources"));
}

export function useAgentResource(
  agentId: string,
  relPath: string,
  enabled = true,
): QueryResult<{ readonly content: string }> {
  return useServiceQuery(agentResourcePath(agentId, relPath), enabled);
}
