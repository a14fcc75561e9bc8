// An account that is deleted takes along what was its alone. What it wrote to others or
// shared with them stays theirs, under an author without a name.

import { renameAuthor } from "../conversation/messages.ts";
import type { Store } from "../store/store.ts";
import { workspaceIdsOf } from "../workspace/access.ts";
import { leaveGroups } from "../workspace/joining.ts";

/** Gives the workspaces that it belonged to. */
export function removeAccount(store: Store, id: string): readonly string[] {
  const workspaces = workspaceIdsOf(store, id);
  removeOwnGroups(store, id);
  for (const workspaceId of workspaces) leaveGroups(store, workspaceId, id);
  removeBelongings(store, id);
  // What it said to agents alone, and to people who are gone as well.
  store.run(
    `DELETE FROM conversations WHERE owner_id = @id AND kind = 'session'
       OR kind = 'direct' AND @id IN (owner_id, peer_id) AND (
         SELECT gone_at FROM accounts
         WHERE id = CASE owner_id WHEN @id THEN peer_id ELSE owner_id END) IS NOT NULL`,
    { id },
  );
  store.run("DELETE FROM files WHERE account_id = ? AND workspace_id IS NULL", id);
  renameAuthor(store, id, "");
  const isShared = store.has(
    `SELECT 1 FROM conversations WHERE @id IN (owner_id, peer_id)
     UNION ALL SELECT 1 FROM files WHERE account_id = @id`,
    { id },
  );
  if (isShared) forgetPerson(store, id);
  else store.run("DELETE FROM accounts WHERE id = ?", id);
  return workspaces;
}

/**
 * Whoever only leaves hands on the groups in which nobody else is. These go with their person, but for
 * those in which others have written who are still here.
 */
const removeOwnGroups = (store: Store, id: string) =>
  store.run(
    `DELETE FROM groups WHERE 'group:' || id IN (
       SELECT conversation_id FROM participants own WHERE account_id = @id AND kind = 'group'
         AND NOT EXISTS (SELECT 1 FROM participants other
           WHERE other.conversation_id = own.conversation_id AND other.account_id <> @id)
         AND NOT EXISTS (SELECT 1 FROM messages m WHERE m.conversation_id = own.conversation_id
           AND m.author_id IN (SELECT id FROM accounts WHERE id <> @id AND gone_at IS NULL)))`,
    { id },
  );

/** Each table says which of its columns names the owner. Conversations and files may be shared. */
function removeBelongings(store: Store, id: string): void {
  const tables = store.all<{ readonly name: string; readonly owner: string }>(
    `SELECT t.name, k."from" AS owner
     FROM sqlite_schema t JOIN pragma_foreign_key_list(t.name) k ON k."table" = 'accounts'
     WHERE t.type = 'table' AND t.name NOT IN ('conversations', 'files')`,
  );
  for (const { name, owner } of tables) store.run(`DELETE FROM ${name} WHERE ${owner} = ?`, id);
}

/** When the account came, and by whose invitation, counts on. All else that it says goes. */
function forgetPerson(store: Store, id: string): void {
  const facts = store.values<string>(
    `SELECT name || ' = ' || coalesce(dflt_value, 'NULL') FROM pragma_table_info('accounts')
     WHERE name NOT IN ('id', 'name', 'email', 'created_at', 'invited_by', 'gone_at')`,
  );
  store.run(
    `UPDATE accounts SET name = '', email = 'gone:' || id, gone_at = ?, ${facts.join(", ")}
     WHERE id = ?`,
    Date.now(),
    id,
  );
}
