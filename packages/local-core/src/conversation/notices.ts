// Those who are connected read a message at once, when it is before their eyes, or are
// told of it.

import type { Changes } from "../changes.ts";
import type { CoreBase } from "../core-base.ts";
import type { ConversationRow, MessageRow } from "../store/rows.ts";
import { markReadBy } from "./read-marks.ts";

export function tellReaders(
  { store, callers }: CoreBase,
  conversation: ConversationRow,
  message: MessageRow,
  changes: Changes,
): void {
  const { id, workspace_id: workspaceId, kind, agent_id } = conversation;
  const people = store.all<{ id: string; isMuted: number; isMentioned: number }>(
    `SELECT p.account_id AS id, coalesce(r.muted, 0) AS isMuted, n.seq IS NOT NULL AS isMentioned
     FROM participants p
     LEFT JOIN row_preferences r ON r.account_id = p.account_id AND r.workspace_id = @workspaceId
       AND r.row_key = @rowKey
     LEFT JOIN mentions n ON n.seq = @seq AND n.account_id = p.account_id
     WHERE p.conversation_id = @id AND p.account_id <> coalesce(@author, '')`,
    {
      id,
      workspaceId,
      rowKey: kind === "session" ? `agent:${agent_id}` : id,
      seq: message.seq,
      author: message.author_id,
    },
  );
  const present = new Map<string, boolean>();
  const others = new Set(people.map((person) => person.id));
  for (const { accountId, open } of callers)
    if (accountId !== undefined && others.has(accountId))
      present.set(accountId, present.get(accountId) || open.isBeingRead(id));
  const readers = people.filter((person) => present.get(person.id));
  markReadBy(store, new Set(readers.map((person) => person.id)), message);

  const told = people.filter((person) => present.get(person.id) === false && !person.isMuted);
  for (const isMentioned of [0, 1]) {
    const hearers = told.filter((person) => person.isMentioned === isMentioned);
    changes.tellPeople(new Set(hearers.map((person) => person.id)), "notices", "notification_due", {
      kind: isMentioned ? "mention" : "message",
      count: 1,
      name: message.author_name,
      preview: message.plain_text.slice(0, 300),
      workspaceId,
      convStreamId: id,
    });
  }
}

/** Of a question to one person in a group, which no message tells. */
export function tellAsked(
  { callers }: Pick<CoreBase, "callers">,
  { id, workspace_id: workspaceId }: ConversationRow,
  personId: string,
  name: string,
  changes: Changes,
): void {
  const isReading = [...callers].some(
    ({ accountId, open }) => accountId === personId && open.isBeingRead(id),
  );
  if (isReading) return;
  const notice = { kind: "question", name, workspaceId, convStreamId: id };
  changes.tellPerson(personId, "notices", "notification_due", notice);
}
