// How far somebody has read each conversation, and what is left.

import type { Changes } from "../changes.ts";
import type { ConversationRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { conversationById } from "./access.ts";

/** Only those who take part in a conversation can have read it. */
export function markRead(
  store: Store,
  accountId: string,
  conversationId: string,
  changes: Changes,
  upToSeq = Number.MAX_SAFE_INTEGER,
): void {
  const marked = store.run(
    `INSERT INTO read_marks (account_id, conversation_id, seq)
     SELECT p.account_id, c.id, min(c.last_seq, ?)
     FROM participants p JOIN conversations c ON c.id = p.conversation_id
     WHERE p.conversation_id = ? AND p.account_id = ? AND c.last_seq > 0
     ON CONFLICT DO UPDATE SET seq = excluded.seq WHERE excluded.seq > seq`,
    upToSeq,
    conversationId,
    accountId,
  );
  if (marked === 0) return;
  const { workspace_id, kind, last_seq } = conversationById(store, conversationId);
  changes.ownInbox(accountId, workspace_id, kind);
  if (last_seq <= upToSeq) changes.noticesOver([accountId], workspace_id, conversationId);
}

/** What came after that was before nobody's eyes. */
export function takeBackRead(
  store: Store,
  accountId: string,
  conversationId: string,
  seq: number,
  changes: Changes,
): void {
  const taken = store.run(
    "UPDATE read_marks SET seq = @seq WHERE account_id = @accountId AND conversation_id = @conversationId AND seq > @seq",
    { seq, accountId, conversationId },
  );
  if (taken === 0) return;
  const { workspace_id, kind } = conversationById(store, conversationId);
  changes.ownInbox(accountId, workspace_id, kind);
}

/** What was said in public groups before somebody came is no news to them. */
export function markFormerRead(store: Store, accountId: string, workspaceId: string): void {
  store.run(
    `INSERT OR IGNORE INTO read_marks (account_id, conversation_id, seq)
     SELECT p.account_id, c.id, c.last_seq
     FROM participants p JOIN conversations c ON c.id = p.conversation_id
     WHERE p.account_id = ? AND p.kind = 'group' AND c.workspace_id = ?`,
    accountId,
    workspaceId,
  );
}

/** Those before whose eyes a message arrives. Whoever tells of it tells them that, too. */
export function markReadBy(
  store: Store,
  readers: ReadonlySet<string>,
  conversationId: string,
): void {
  if (readers.size === 0) return;
  store.run(
    `INSERT INTO read_marks (account_id, conversation_id, seq)
     SELECT r.value, c.id, c.last_seq FROM json_each(?) r, conversations c WHERE c.id = ?
     ON CONFLICT DO UPDATE SET seq = excluded.seq WHERE excluded.seq > seq`,
    JSON.stringify([...readers]),
    conversationId,
  );
}

export function hasReadAll(
  store: Store,
  accountId: string,
  { id, last_seq }: Pick<ConversationRow, "id" | "last_seq">,
): boolean {
  const read = store.value<number>(
    "SELECT seq FROM read_marks WHERE account_id = ? AND conversation_id = ?",
    accountId,
    id,
  );
  return (read ?? 0) >= last_seq;
}

/** Those in which something is new, muted ones among them. */
export function unreadConversations(
  store: Store,
  accountId: string,
  workspaceId: string,
): readonly string[] {
  return store.values<string>(
    `SELECT c.id FROM participants p CROSS JOIN conversations c ON c.id = p.conversation_id
     LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = p.account_id
     WHERE p.account_id = ? AND c.workspace_id = ? AND c.last_seq > coalesce(r.seq, 0)`,
    accountId,
    workspaceId,
  );
}

/**
 * How many conversations hold something new, those left out that lists don't mark: muted ones,
 * and those with archived agents.
 */
export function unreadByWorkspace(store: Store, accountId: string): Map<string, number> {
  const counts = store.all<{ id: string; count: number }>(
    `SELECT c.workspace_id AS id, count(*) AS count FROM (
       SELECT workspace_id, 'agent:' || agent_id AS row_key FROM conversations
       WHERE kind = 'session' AND owner_id = @me AND last_seq > owner_read_seq
         AND workspace_id IN (SELECT workspace_id FROM members WHERE account_id = @me)
         AND (SELECT archived_at FROM agents a WHERE a.id = agent_id) IS NULL
       UNION ALL
       SELECT s.workspace_id, s.id FROM participants p
       CROSS JOIN conversations s ON s.id = p.conversation_id
       WHERE p.account_id = @me AND p.kind <> 'session' AND s.last_seq > coalesce(
         (SELECT seq FROM read_marks WHERE account_id = @me AND conversation_id = s.id), 0)
     ) c WHERE NOT EXISTS (
       SELECT 1 FROM row_preferences m WHERE m.account_id = @me AND m.muted = 1
         AND m.workspace_id = c.workspace_id AND m.row_key = c.row_key
     ) GROUP BY c.workspace_id`,
    { me: accountId },
  );
  return new Map(counts.map(({ id, count }) => [id, count]));
}
