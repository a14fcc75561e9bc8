// The way to a conversation for whoever asks for one. To those who don't take part in it, it
// looks like one that doesn't exist.

import { containingConversation, parseConvStreamId } from "@orvane/protocol/conv-stream-id";
import { notFound } from "../failure.ts";
import type { ConversationRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";

/** A conversation, or one thread of it. */
export interface ConversationPlace {
  readonly streamId: string;
  readonly conversation: ConversationRow;
  readonly threadRootId: string | null;
}

export function conversationById(store: Store, id: string): ConversationRow {
  return (
    store.get<ConversationRow>("SELECT * FROM conversations WHERE id = ?", id) ??
    notFound("The conversation")
  );
}

/** The place, when it is in this workspace and the account takes part in it. */
export function findPlace(
  store: Store,
  workspaceId: string,
  streamId: string,
  accountId: string,
): ConversationPlace {
  const conversation =
    store.get<ConversationRow>(
      `SELECT c.* FROM conversations c JOIN participants p ON p.conversation_id = c.id
       WHERE c.id = ? AND c.workspace_id = ? AND p.account_id = ?`,
      containingConversation(streamId),
      workspaceId,
      accountId,
    ) ?? notFound("The conversation");
  const place = placeIn(conversation, streamId);
  // Replies have no thread of their own: nobody would see what is said there.
  const root =
    "SELECT 1 FROM messages WHERE id = ? AND conversation_id = ? AND thread_root_id IS NULL";
  if (place.threadRootId !== null && !store.has(root, place.threadRootId, conversation.id))
    notFound("The thread");
  return place;
}

export function holdsMessage(
  store: Store,
  { id }: Pick<ConversationRow, "id">,
  messageId: string,
): boolean {
  return store.has("SELECT 1 FROM messages WHERE id = ? AND conversation_id = ?", messageId, id);
}

export function placeIn(
  conversation: ConversationRow,
  streamId = conversation.id,
): ConversationPlace {
  const ref = parseConvStreamId(streamId);
  const threadRootId = ref?.kind === "thread" ? ref.rootMessageId : null;
  return { streamId, conversation, threadRootId };
}

export function threadOf(
  { group_id }: Pick<ConversationRow, "group_id">,
  rootMessageId: string,
): string {
  return `thread:${group_id}:${rootMessageId}`;
}

export function takesPart(store: Store, conversationId: string, accountId: string): boolean {
  return store.has(
    "SELECT 1 FROM participants WHERE conversation_id = ? AND account_id = ?",
    conversationId,
    accountId,
  );
}
