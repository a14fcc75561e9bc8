// What the frame around every screen shows of an account: who it is, its workspaces, and the
// one that is open.

import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type {
  Role,
  StoreLoss,
  WorkspaceRecord,
  WorkspaceShell,
} from "@orvane/protocol/records/workspace";
import { identityOf } from "../account/accounts.ts";
import { unreadByWorkspace } from "../conversation/read-marks.ts";
import { ownsWorkspace } from "../house-rules.ts";
import { type AccountRow, parseStored, type WorkspaceRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { rightsOf } from "./access.ts";

/**
 * `shellOf` passes its own `unread`, so the default is worked out only for callers that have none.
 */
export function workspacesOf(
  store: Store,
  accountId: string,
  unread = unreadByWorkspace(store, accountId),
): WorkspaceRecord[] {
  // The join keeps the workspaces that the account belongs to, while the subquery counts all
  // members of each. `w.id` settles the order of those joined at the same moment.
  return store
    .all<WorkspaceRow & { role: Role; member_count: number }>(
      `SELECT w.*, m.role, (SELECT count(*) FROM members WHERE workspace_id = w.id) AS member_count
       FROM workspaces w JOIN members m ON m.workspace_id = w.id
       WHERE m.account_id = ? ORDER BY m.created_at, w.id`,
      accountId,
    )
    .map(({ id, name, avatar, role, member_count }) => ({
      id,
      name,
      avatar: parseStored<AvatarValue>(avatar),
      unread: unread.has(id),
      role,
      member_count,
      can: rightsOf(role),
    }));
}

/** The one that was chosen last, while the account belongs to it. */
export function activeWorkspaceOf(store: Store, accountId: string): string {
  // The stored choice joins only if it names a workspace where the account is still a member.
  // `s.key IS NULL` is 0 for that row and 1 for the others, so it sorts first; without one, the
  // workspace joined earliest wins. An account with no workspace gets an empty string.
  return (
    store.value<string>(
      `SELECT m.workspace_id FROM members m
       LEFT JOIN state s ON s.key = 'active_workspace:' || m.account_id AND s.value = m.workspace_id
       WHERE m.account_id = ? ORDER BY s.key IS NULL, m.created_at, m.workspace_id LIMIT 1`,
      accountId,
    ) ?? ""
  );
}

export function shellOf(
  store: Store,
  account: AccountRow,
  isHere: boolean,
  unread = unreadByWorkspace(store, account.id),
): WorkspaceShell {
  // For an account that isn't here, both lookups give undefined, so neither the local port nor a
  // loss of the store is told to it.
  const stateHere = (key: string) =>
    isHere ? store.value<string>("SELECT value FROM state WHERE key = ?", key) : undefined;
  const port = stateHere("web_port");
  const loss = stateHere("store_loss");
  // The optional fields are left out rather than set to undefined, since spreading false or
  // undefined adds nothing. `can_create_workspaces` therefore appears only as false.
  return {
    workspaces: workspacesOf(store, account.id, unread),
    identity: { ...identityOf(account), ...(port && { join_origin: `http://127.0.0.1:${port}` }) },
    active_workspace_id: activeWorkspaceOf(store, account.id),
    online: true,
    auth_state: "signed_in",
    ...(!isHere && !ownsWorkspace(store, account.id) && { can_create_workspaces: false }),
    ...(loss !== undefined && { store_loss: JSON.parse(loss) as StoreLoss }),
  };
}
