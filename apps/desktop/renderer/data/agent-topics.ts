import type { PageQueries } from "@orvane/protocol/core-operations";
import type { TopicSession } from "@orvane/protocol/records/inbox";
import { useMemo, useState } from "react";
import { useCoreCalls } from "./hooks.ts";
import { useWorkspaceId } from "./store/workbench-store.tsx";
import { useLatestTopics } from "./workspace.ts";

type TopicPage = PageQueries["conv.topics"]["answer"];

/**
 * What is held, with the first page as it is by now. Sessions that later ones pushed off that page
 * are on none of the pages after it, and stay.
 */
function renewTopics(held: TopicPage, first: TopicPage): TopicPage {
  const lastId = first.sessions.at(-1)?.id;
  const end = held.sessions.findIndex(({ id }) => id === lastId) + 1;
  const byId = new Map<string, TopicSession>();
  for (const session of [...first.sessions, ...held.sessions.slice(end)])
    if (!byId.has(session.id)) byId.set(session.id, session);
  return { sessions: [...byId.values()], next_cursor: held.next_cursor };
}

/** The agent's conversations: the first page follows the core, further ones are read once. */
export function useAgentTopics(agentId: string) {
  const core = useCoreCalls();
  const workspaceId = useWorkspaceId();
  const first = useLatestTopics(workspaceId, agentId);
  /** All that was read, once that is more than the first page. */
  const [held, setHeld] = useState<TopicPage>();
  const [loading, setLoading] = useState(false);
  const topics = useMemo(() => (first && held ? renewTopics(held, first) : first), [first, held]);
  const cursor = topics?.next_cursor ?? null;
  const loadMore = async () => {
    if (loading || !topics || cursor === null) return;
    setLoading(true);
    const result = await core.query("conv.topics", { workspaceId, agentId, cursor });
    if (result.ok)
      setHeld({ ...result.data, sessions: [...topics.sessions, ...result.data.sessions] });
    setLoading(false);
  };
  return { sessions: topics?.sessions, hasMore: cursor !== null, loadMore, loading };
}
