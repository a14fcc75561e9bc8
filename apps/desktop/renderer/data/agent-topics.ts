import type { TopicSession } from "@orvane/protocol/records/inbox";
import { useMemo, useState } from "react";
import { useCoreCalls } from "./hooks.ts";
import { useWorkspaceId } from "./store/workbench-store.tsx";
import { useLatestTopics } from "./workspace.ts";

interface TopicPage {
  readonly sessions: readonly TopicSession[];
  readonly next_cursor: string | null;
}

/** The agent's conversations: the first page follows the core, further ones are read once. */
export function useAgentTopics(agentId: string) {
  const core = useCoreCalls();
  const workspaceId = useWorkspaceId();
  const first = useLatestTopics(workspaceId, agentId);
  const [pages, setPages] = useState<readonly TopicPage[]>([]);
  const [loading, setLoading] = useState(false);
  const last = pages.at(-1) ?? first;
  const cursor = last?.next_cursor ?? null;
  const sessions = useMemo(() => {
    if (!first) return undefined;
    const byId = new Map<string, TopicSession>();
    for (const session of [first, ...pages].flatMap((page) => page.sessions))
      if (!byId.has(session.id)) byId.set(session.id, session);
    return [...byId.values()];
  }, [first, pages]);
  const loadMore = async () => {
    if (loading || cursor === null) return;
    setLoading(true);
    const result = await core.query("conv.topics", { workspaceId, agentId, cursor });
    if (result.ok) setPages((known) => [...known, result.data]);
    setLoading(false);
  };
  return { sessions, hasMore: cursor !== null, loadMore, loading };
}
