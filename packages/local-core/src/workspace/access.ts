// Who may do what in a workspace. To a stranger, a workspace of others looks like
// one that doesn't exist.

import type { Role, WorkspaceRights } from "@orvane/protocol/records/workspace";
import { fail, notFound } from "../failure.ts";
import type { Store } from "../store/store.ts";

export function roleIn(store: Store, workspaceId: string, accountId: string): Role | undefined {
  return store.value<Role>(
    "SELECT role FROM members WHERE workspace_id = ? AND account_id = ?",
    workspaceId,
    accountId,
  );
}

/**
 * Gives an empty list for an account that belongs nowhere.
 */
export const workspaceIdsOf = (store: Store, accountId: string): readonly string[] =>
  store.values<string>("SELECT workspace_id FROM members WHERE account_id = ?", accountId);

/**
 * Without `wanted`, any role passes, so the call proves membership alone. Somebody without a row
 * in `members` fails as not found before roles are compared; only a member can be told that the
 * role is wrong.
 */
export function requireRole(
  store: Store,
  workspaceId: string,
  accountId: string,
  ...wanted: readonly Role[]
): Role {
  const role = roleIn(store, workspaceId, accountId) ?? notFound("The workspace");
  if (wanted.length > 0 && !wanted.includes(role)) {
    fail("permission", "forbidden", "Your role in this workspace does not allow that");
  }
  return role;
}

/**
 * Takes undefined, so that what `roleIn` gives for a stranger can be passed on unchecked.
 */
export function leads(role: Role | undefined): boolean {
  return role === "owner" || role === "admin";
}

/**
 * An admin gets everything but `delete`; a plain member gets `create_agent` alone.
 */
export function rightsOf(role: Role): WorkspaceRights {
  return {
    invite: leads(role),
    create_agent: true,
    edit: leads(role),
    delete: role === "owner",
    manage_spending: leads(role),
    manage_limits: leads(role),
    view_workspace_usage: leads(role),
  };
}
