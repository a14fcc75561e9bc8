// The facts of the active workspace that many screens need, one subscription each.

import type { CoreTopic } from "@orvane/protocol/core-events";
import type { PageQueries } from "@orvane/protocol/core-operations";
import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { InboxRow, InboxSnapshot, TopicSession } from "@orvane/protocol/records/inbox";
import type {
  BillingStatus,
  MemberRecord,
  WorkspaceIdentity,
  WorkspaceRecord,
  WorkspaceShell,
} from "@orvane/protocol/records/workspace";
import { oncePer } from "@orvane/protocol/remembered";
import { useEffect, useMemo, useRef } from "react";
import { isUnpaid } from "./billing.ts";
import { type QueryResult, useCoreCommand, useCoreQuery, useCoreSelection } from "./hooks.ts";
import { useLatest } from "./latest.ts";
import { useWorkspaceId } from "./store/workbench-store.tsx";

export interface WorkspaceAgent {
  readonly id: string;
  readonly name: string;
  readonly summary: string;
  readonly avatar: AgentRecord["avatar"];
  readonly runtime_kind: AgentRecord["runtime_kind"];
  readonly model_id: string | null;
  /** The computer of an agent that works on somebody's computer. */
  readonly computer_id: string | null;
  readonly archived: boolean;
  /**
   * The person may open a conversation with the agent. Groups may hold agents for which
   * that isn't so.
   */
  readonly can_talk: boolean;
}

/**
 * Gives the data alone, so that a view isn't drawn again for the fetching, which it doesn't
 * show.
 */
function useCoreData<Name extends keyof PageQueries>(
  topic: CoreTopic,
  name: Name,
  params: PageQueries[Name]["params"],
  enabled = true,
): PageQueries[Name]["answer"] | undefined {
  return useCoreSelection([topic], name, params, ({ data }) => data, { enabled });
}

export function useWorkspaceShell(workspaceId: string): WorkspaceShell | undefined {
  return useCoreData("shell", "workspace.getShell", { workspaceId });
}

/** For what failed without a connection: called when there is one again. */
export function useOnReconnect(act: () => void): void {
  const params = { workspaceId: useWorkspaceId() };
  const online = useCoreSelection(
    ["shell"],
    "workspace.getShell",
    params,
    ({ data }) => data?.online,
  );
  const wasAway = useRef(false);
  const latest = useLatest(act);
  useEffect(() => {
    if (online && wasAway.current) latest();
    wasAway.current = online === false;
  }, [online, latest]);
}

export function useWorkspaceIdentity(): WorkspaceIdentity | null {
  return useWorkspaceShell(useWorkspaceId())?.identity ?? null;
}

export function useWorkspaceRecord(): WorkspaceRecord | null {
  const activeWorkspaceId = useWorkspaceId();
  return (
    useWorkspaceShell(activeWorkspaceId)?.workspaces.find(({ id }) => id === activeWorkspaceId) ??
    null
  );
}

const none: readonly never[] = [];

export function useAgentsQuery(
  workspaceId: string,
): QueryResult<{ readonly agents: readonly AgentRecord[] }> {
  return useCoreQuery([`agents:${workspaceId}`], "agents.get", { workspaceId });
}

function useAgentRecords(workspaceId: string): readonly AgentRecord[] {
  return useCoreData(`agents:${workspaceId}`, "agents.get", { workspaceId })?.agents ?? none;
}

/** Made once, and not by every row that asks: there may be a thousand. */
const workspaceAgents = oncePer((agents: readonly AgentRecord[]): readonly WorkspaceAgent[] =>
  agents.map((agent) => {
    const archived = agent.archived === true || agent.archived_at !== null;
    return {
      id: agent.id,
      name: agent.callsign,
      summary: agent.summary,
      avatar: agent.avatar,
      runtime_kind: agent.runtime_kind,
      model_id: agent.model,
      computer_id: agent.local_runtime_id,
      archived,
      can_talk: !archived && agent.can.talk,
    };
  }),
);

const agentsById = oncePer(
  (agents: readonly WorkspaceAgent[]): ReadonlyMap<string, WorkspaceAgent> =>
    new Map(agents.map((agent) => [agent.id, agent])),
);

export function useWorkspaceAgents(): readonly WorkspaceAgent[] {
  return workspaceAgents(useAgentRecords(useWorkspaceId()));
}

export function useAgentsById(): ReadonlyMap<string, WorkspaceAgent> {
  return agentsById(useWorkspaceAgents());
}

export function useAgentMap(workspaceId: string): ReadonlyMap<string, AgentRecord> {
  const agents = useAgentRecords(workspaceId);
  return useMemo(() => new Map(agents.map((agent) => [agent.id, agent])), [agents]);
}

export function useMembersQuery(
  workspaceId: string,
): QueryResult<{ readonly members: readonly MemberRecord[] }> {
  return useCoreQuery([`members:${workspaceId}`], "members.get", { workspaceId });
}

export function useWorkspaceMembers(): readonly MemberRecord[] {
  return useMembersQuery(useWorkspaceId()).data?.members ?? none;
}

export function useInbox(workspaceId: string): QueryResult<InboxSnapshot> {
  return useCoreQuery([`inbox:${workspaceId}`], "inbox.open", { workspaceId });
}

/** The list begins with the latest conversations. Whoever looks for a name may mean any. */
export function useInboxRows(isSearched: boolean): readonly InboxRow[] {
  const workspaceId = useWorkspaceId();
  const { data } = useInbox(workspaceId);
  const { execute: loadMore } = useCoreCommand("inbox.loadMore");
  const rows = data?.rows ?? none;
  const isMoreWanted = isSearched && data?.has_more === true;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time the list has grown
  useEffect(() => {
    if (isMoreWanted) void loadMore({ workspaceId });
  }, [isMoreWanted, rows.length, workspaceId, loadMore]);
  return rows;
}

/** Gives one row alone, so that news of other conversations draw nothing. */
export function useInboxRow(
  workspaceId: string,
  isWanted: (row: InboxRow) => boolean,
): InboxRow | undefined {
  return useCoreSelection([`inbox:${workspaceId}`], "inbox.open", { workspaceId }, ({ data }) =>
    data?.rows.find(isWanted),
  );
}

export function useTopicsQuery(
  workspaceId: string,
  agentId?: string,
  enabled = true,
): QueryResult<{
  readonly sessions: readonly TopicSession[];
  readonly next_cursor: string | null;
}> {
  const params = agentId === undefined ? { workspaceId } : { workspaceId, agentId };
  return useCoreQuery([`topics:${workspaceId}`], "conv.topics", params, { enabled });
}

/** The latest sessions of one agent: the first page of a list that may be longer. */
export function useLatestTopics(workspaceId: string, agentId: string) {
  return useCoreData(`topics:${workspaceId}`, "conv.topics", { workspaceId, agentId });
}

export function useBillingStatus(workspaceId: string, enabled: boolean): BillingStatus | undefined {
  return useCoreData(`billing:${workspaceId}`, "billing.get", { workspaceId }, enabled);
}

/** Whether nothing is bought in the space on screen, and nothing said there is about plans. */
export function useIsUnpaid(): boolean {
  return isUnpaid(useBillingStatus(useWorkspaceId(), true));
}
