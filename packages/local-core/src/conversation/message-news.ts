// What others hear of a message, so that they needn't ask for the whole conversation.
// A session has one reader, who sees its agent at work, too, and asks.

import type { ConversationNews } from "@orvane/protocol/conversation-news";
import type { Changes } from "../changes.ts";
import type { ConversationRow, MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { threadOf } from "./access.ts";
import { avatarsOf, messageById, reactionsOf, toChatMessage, toGroupMessages } from "./messages.ts";

export function tellNewMessage(
  store: Store,
  conversation: ConversationRow,
  message: MessageRow,
  changes: Changes,
): void {
  const before = store.value<string>(
    `SELECT id FROM messages WHERE conversation_id = ? AND thread_root_id IS ? AND seq < ?
     ORDER BY seq DESC LIMIT 1`,
    message.conversation_id,
    message.thread_root_id,
    message.seq,
  );
  tell(store, conversation, message, changes, { after: before ?? null });
}

/** It stands where it stood, and reads otherwise. */
export function tellChangedMessage(
  store: Store,
  conversation: ConversationRow,
  messageId: string,
  changes: Changes,
): void {
  const message = messageById(store, messageId);
  if (message) tell(store, conversation, message, changes, {});
}

function tell(
  store: Store,
  conversation: ConversationRow,
  message: MessageRow,
  changes: Changes,
  place: Pick<ConversationNews, "after">,
): void {
  const { id, kind, owner_id, peer_id } = conversation;
  if (kind === "session") {
    changes.conversation(id);
    return;
  }
  if (kind === "direct") {
    const reactions = reactionsOf(store, [message]);
    const images = avatarsOf(store, [message]);
    for (const readerId of [owner_id ?? "", peer_id ?? ""]) {
      const messages = [toChatMessage(message, readerId, reactions, images)];
      changes.conversationNews(id, { messages, ...place }, new Set([readerId]));
    }
    return;
  }
  const rootId = message.thread_root_id;
  if (rootId === null) {
    const messages = toGroupMessages(store, [message]);
    changes.conversationNews(id, { messages, ...place });
    if (messages[0]?.reply_count)
      changes.conversationNews(threadOf(conversation, message.id), { messages });
    return;
  }
  const root = store.all<MessageRow>("SELECT * FROM messages WHERE id = ?", rootId);
  const messages = toGroupMessages(store, [...root, message]);
  changes.conversationNews(threadOf(conversation, rootId), { messages, ...place });
  changes.conversationNews(id, { messages: messages.slice(0, -1) });
}
