// Those who are connected read a message at once, when it is before their eyes, or are
// told of it.

import type { Changes } from "../changes.ts";
import type { CoreBase } from "../core-base.ts";
import type { ConversationRow, MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { takesPart } from "./access.ts";
import { markRead } from "./read-marks.ts";

export function tellReaders(
  { store, callers }: CoreBase,
  conversation: ConversationRow,
  message: MessageRow,
  changes: Changes,
): void {
  const { id } = conversation;
  const readers = new Map<string, boolean>();
  for (const { account, open } of callers) {
    if (!account || account.id === message.author_id) continue;
    readers.set(account.id, readers.get(account.id) || open.beingRead().has(id));
  }
  for (const [readerId, isReading] of readers) {
    if (!takesPart(store, id, readerId)) continue;
    if (isReading) markRead(store, readerId, id, changes);
    else tellOne(store, readerId, conversation, message, changes);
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
    ({ account, open }) => account?.id === personId && open.beingRead().has(id),
  );
  if (isReading) return;
  const notice = { kind: "question", name, workspaceId, convStreamId: id };
  changes.tellPerson(personId, "notices", "notification_due", notice);
}

function tellOne(
  store: Store,
  readerId: string,
  { id, workspace_id, kind, agent_id }: ConversationRow,
  message: MessageRow,
  changes: Changes,
): void {
  const isMuted = store.value<number>(
    "SELECT muted FROM row_preferences WHERE account_id = ? AND workspace_id = ? AND row_key = ?",
    readerId,
    workspace_id,
    kind === "session" ? `agent:${agent_id}` : id,
  );
  if (isMuted === 1) return;
  const isMentioned = store.value(
    "SELECT 1 FROM mentions WHERE seq = ? AND account_id = ?",
    message.seq,
    readerId,
  );
  changes.tellPerson(readerId, "notices", "notification_due", {
    kind: isMentioned ? "mention" : "message",
    count: 1,
    name: message.author_name,
    preview: message.plain_text.slice(0, 300),
    workspaceId: workspace_id,
    convStreamId: id,
  });
}
