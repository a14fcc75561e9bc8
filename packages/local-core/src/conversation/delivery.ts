// A message enters its conversation, and the teammates hear it. The first that somebody writes in
// a session is its title.

import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { fail } from "../failure.ts";
import type { FileRow } from "../store/rows.ts";
import type { Answering } from "../teammates/answering.ts";
import { agentById } from "../workspace/agents.ts";
import { groupById } from "../workspace/groups.ts";
import { type ConversationPlace, holdsMessage } from "./access.ts";
import { mentionsIn } from "./mentions.ts";
import { chatBody, groupBody, titleFrom } from "./message-bodies.ts";
import { addMessage } from "./messages.ts";
import { tellReaders } from "./notices.ts";

/**
 * Turns a written message into a stored one and announces it. The sender's mentions and reply
 * target are first checked against the conversation, and that adjusted copy, not the original,
 * feeds both the stored body and what the teammates hear. Storing comes before both announcements
 * because they need the stored result.
 */
export interface Outgoing {
  /** The sender chose this name for the message. */
  readonly id: string;
  readonly content: string;
  readonly entities: readonly unknown[];
  readonly replyTo: ReplyTarget | null;
}

export function deliver(
  { core, store, account }: Pick<Call<{ teammates: Answering }>, "core" | "store" | "account">,
  place: ConversationPlace,
  written: Outgoing,
  files: readonly FileRow[],
  changes: Changes,
): void {
  const { conversation } = place;
  const { kind, agent_id: agentId } = conversation;
  // Checked before anything is written, so a refused message leaves neither a row nor a title
  // behind.
  if (kind === "session" && agentById(store, agentId ?? "").archived_at !== null)
    fail("conflict", "agent_archived", "This agent is archived");
  const group = conversation.kind === "group" && groupById(store, conversation.group_id ?? "");
  // Outside a group the sender's entities are dropped.
  const entities = group ? mentionsIn(core, group, written) : [];
  const answeredId = written.replyTo?.message_id ?? "";
  // A reply to a message this conversation doesn't hold loses its target, but the message still
  // goes out.
  const replyTo = holdsMessage(store, conversation, answeredId) ? written.replyTo : null;
  const message = { ...written, entities, replyTo };
  const author = { kind: "user", id: account.id, name: account.name } as const;
  const body = group ? groupBody(message, files) : chatBody(message, files);
  const sent = addMessage(store, place, {
    id: message.id,
    author,
    body,
    now: Date.now(),
  });
  // An example session is retitled even if it has a title; clearing is_example then keeps later
  // messages from renaming it.
  if (kind === "session" && (conversation.title === null || conversation.is_example === 1)) {
    // With no usable text, a first file named plan.pdf gives the title "plan.pdf"; with neither,
    // the row stays untouched and the next message tries again.
    const title = titleFrom(message.content) || files[0]?.name;
    const sql = "UPDATE conversations SET title = ?, is_example = 0 WHERE id = ?";
    if (title) store.run(sql, title, conversation.id);
  }
  tellReaders(core, conversation, sent, changes);
  const heard = { ...message, messageId: sent.id, files, personId: account.id };
  core.teammates.hear(place, heard, changes);
}
