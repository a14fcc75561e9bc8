// The small pages inside a message's cards, numbered as the pages number them.

import { collectRawUiHtml } from "@orvane/protocol/cards/spec/contents";
import { containingConversation } from "@orvane/protocol/conv-stream-id";
import type { MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { takesPart } from "./access.ts";
import type { ChatBody, GroupBody } from "./message-bodies.ts";
import { readBody } from "./messages.ts";

/**
 * Somebody who takes no part, an unknown message and a number past the last page all get null.
 */
export function cardHtml(
  store: Store,
  readerId: string,
  streamId: string,
  messageId: string,
  index: number,
): string | null {
  const conversationId = containingConversation(streamId);
  if (!takesPart(store, conversationId, readerId)) return null;
  const row = store.get<Pick<MessageRow, "body">>(
    "SELECT body FROM messages WHERE id = ? AND conversation_id = ?",
    messageId,
    conversationId,
  );
  if (!row) return null;
  const body = readBody<ChatBody | GroupBody>(row);
  // A body with blocks can hold several cards, any other holds one at most.
  const specs =
    "blocks" in body
      ? body.blocks.flatMap((block) => (block.type === "ui" ? [block.spec] : []))
      : [body.ui];
  // The number runs on through all cards: after a first card with two pages, number 2 is the first
  // page of the second card.
  return specs.flatMap(collectRawUiHtml)[index] ?? null;
}
