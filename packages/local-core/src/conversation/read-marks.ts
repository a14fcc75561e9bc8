// How far somebody has read each conversation, and what is left.

import type { Changes } from "../changes.ts";
import type { Store } from "../store/store.ts";

export function markRead(
  store: Store,
  accountId: string,
  conversationId: string,
  changes: Changes,
  upToSeq = Number.MAX_SAFE_INTEGER,
): void {
  const workspaceId = store.value<string>(
    `INSERT INTO read_marks (account_id, conversation_id, seq)
     SELECT ?, id, min(last_seq, ?) FROM conversations WHERE id = ? AND last_seq > 0
     ON CONFLICT DO UPDATE SET seq = excluded.seq WHERE excluded.seq > seq
     RETURNING (SELECT workspace_id FROM conversations WHERE id = conversation_id)`,
    accountId,
    upToSeq,
    conversationId,
  );
  if (workspaceId) changes.inbox(workspaceId);
}

/** How many conversations hold something new, muted ones left out. */
export function unreadByWorkspace(store: Store, accountId: string): Map<string, number> {
  const counts = store.all<{ id: string; count: number }>(
    `SELECT c.workspace_id AS id, count(*) AS count FROM conversations c
     JOIN participants p ON p.conversation_id = c.id AND p.account_id = @me
     LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = @me
     WHERE c.last_seq > coalesce(r.seq, 0) AND NOT EXISTS (
       SELECT 1 FROM row_preferences m WHERE m.account_id = @me AND m.muted = 1
         AND m.workspace_id = c.workspace_id AND m.row_key IN (c.id, 'agent:' || c.agent_id)
     ) GROUP BY c.workspace_id`,
    { me: accountId },
  );
  return new Map(counts.map(({ id, count }) => [id, count]));
}
