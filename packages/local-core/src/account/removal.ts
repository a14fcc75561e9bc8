// An account that is deleted takes along what was its alone. What it wrote to others or
// shared with them stays theirs, under an author without a name.

import { renameAuthor } from "../conversation/messages.ts";
import type { Store } from "../store/store.ts";
import { leaveGroups } from "../workspace/groups.ts";

const privateTables = [
  "drafts",
  "staged_files",
  "outbox",
  "reactions",
  "read_marks",
  "row_preferences",
  "grants",
  "person_notes",
  "computers",
  "invite_joins",
  "members",
];

/** Gives the workspaces that it belonged to. */
export function removeAccount(store: Store, id: string): string[] {
  const workspaces = store.values<string>(
    "SELECT workspace_id FROM members WHERE account_id = ?",
    id,
  );
  for (const workspaceId of workspaces) leaveGroups(store, workspaceId, id);
  for (const table of privateTables) store.run(`DELETE FROM ${table} WHERE account_id = ?`, id);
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
  const isShared = store.value(
    `SELECT 1 FROM conversations WHERE @id IN (owner_id, peer_id)
     UNION ALL SELECT 1 FROM files WHERE account_id = @id`,
    { id },
  );
  if (isShared === undefined) store.run("DELETE FROM accounts WHERE id = ?", id);
  else
    store.run(
      `UPDATE accounts SET name = '', email = 'gone:' || id, avatar_url = NULL,
         time_zone = NULL, locale = NULL, has_chosen_locale = 0,
         locale_chosen_at = 0, gone_at = ?
       WHERE id = ?`,
      Date.now(),
      id,
    );
  return workspaces;
}
