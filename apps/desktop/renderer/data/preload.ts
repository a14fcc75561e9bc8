// The queries that a place needs, exactly as its views ask them, so that a switch
// can have them ready.

import { type ConvStreamId, containingConversation } from "@orvane/protocol/conv-stream-id";
import type { ConversationSnapshot } from "@orvane/protocol/records/conversation";
import { apiQuerySpec, type QueryPreloadSpec } from "./hooks.ts";

export const INBOX_SPEC = 1;

export function workspacePreloadSpecs(workspaceId: string): QueryPreloadSpec[] {
  return [
    { name: "workspace.getShell", params: { workspaceId }, topics: ["shell"] },
    { name: "inbox.open", params: { workspaceId }, topics: [`inbox:${workspaceId}`] },
    apiQuerySpec("GET /api/app/groups", { workspaceId }),
    { name: "speech.getCapabilities", params: { workspaceId }, topics: ["network"] },
  ];
}

function isShowable(data: unknown): boolean {
  const { loading, messages } = data as ConversationSnapshot;
  return !loading || messages.length > 0;
}

/** A thread is shown beside its group. */
export function conversationPreloadSpecs(
  workspaceId: string,
  asked: ConvStreamId,
): QueryPreloadSpec[] {
  return [...new Set([containingConversation(asked), asked])].map((convStreamId) => {
    const params = { workspaceId, convStreamId };
    const topics = [`conv:${convStreamId}`] as const;
    return { name: "conv.open", params, topics, ready: isShowable };
  });
}
