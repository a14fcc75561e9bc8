// Unread marks: how far somebody has read each conversation.

import type { Changes } from "./changes.ts";
import type { LocalCore } from "./core.ts";
import type { ConversationRow } from "./rows.ts";

export function markRead(
  core: LocalCore,
  accountId: string,
  conversationId: string,
  changes: Changes,
): void {
  const marked = core.store
    .prepare<unknown[], Pick<ConversationRow, "workspace_id">>(
      `INSERT INTO read_marks (account_id, conversation_id, seq)
       SELECT ?, id, last_seq FROM conversations WHERE id = ? AND last_seq > 0
       ON CONFLICT DO UPDATE SET seq = excluded.seq WHERE excluded.seq > seq
       RETURNING (SELECT workspace_id FROM conversations WHERE id = conversation_id) AS workspace_id`,
    )
    .get(accountId, conversationId);
  if (!marked) return;
  changes.inbox(marked.workspace_id);
  changes.lists("/api/app/activity");
  tellUnread(core, accountId, changes);
}

/** The badge and the marks of the workspaces. */
export function tellUnread(core: LocalCore, accountId: string, changes: Changes): void {
  changes.tell("badge", "badge_changed", { count: unreadCount(core, accountId) });
  core.tellShell(changes);
}

function unreadCount(core: LocalCore, accountId: string): number {
  const { count } = core.store
    .prepare<[string, string, string, string], { count: number }>(
      `SELECT count(*) AS count FROM conversations c
       JOIN members m ON m.workspace_id = c.workspace_id AND m.account_id = ?
       LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = ?
       WHERE c.last_seq > coalesce(r.seq, 0)
         AND (c.kind = 'group' OR c.owner_id = ? OR c.peer_id = ?)
         AND NOT EXISTS (
           SELECT 1 FROM row_preferences p WHERE p.account_id = m.account_id AND p.muted = 1
             AND p.workspace_id = c.workspace_id AND p.row_key IN (c.id, 'agent:' || c.agent_id)
         )`,
    )
    .get(accountId, accountId, accountId, accountId) ?? { count: 0 };
  return count;
}
