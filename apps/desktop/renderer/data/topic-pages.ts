/*
 * Joins a first page that the caller already has with later ones queried from the core by cursor,
 * both brought into one shape for the list.
 */
import type { PageQueries } from "@orvane/protocol/core-operations";
import { useCoreCalls } from "./hooks.ts";
import { useListPages } from "./list-pages.ts";
import { useWorkspaceId } from "./store/workbench-store.tsx";

type TopicPage = PageQueries["conv.topics"]["answer"];

const asItems = ({ sessions: items, next_cursor }: TopicPage) => ({ items, next_cursor });

/** All conversations with one agent, or with every agent, beginning with the latest of them. */
export function useTopicPages(agentId: string | null, first: TopicPage | undefined) {
  const core = useCoreCalls();
  const workspaceId = useWorkspaceId();
  // For null the field is left out, so key and query name the workspace alone:
  // {"workspaceId":"w1"}.
  const wanted = { workspaceId, ...(agentId !== null && { agentId }) };
  return useListPages(JSON.stringify(wanted), first && asItems(first), async (cursor) => {
    const result = await core.query("conv.topics", { ...wanted, cursor });
    // A failed query gives undefined, which stays distinct from an empty page.
    return result.ok ? asItems(result.data) : undefined;
  });
}
