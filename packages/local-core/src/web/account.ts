/*
 * Serves what people do with their own account: change name and picture, see what deleting it
 * would take along, delete it, and list or end their sign-ins. The preview of a deletion and the
 * deletion itself work out the fate of workspaces with the same function, so the second doesn't
 * rely on what the first said. Sign-ins are rows found by handle, and the newest one counts as the
 * current one wherever that matters. Handlers write to the store and tell `changes` what is out of
 * date.
 */
import { fail } from "../failure.ts";
import { optionalText, text } from "../input.ts";
import { signOut } from "../operations/account.ts";
import type { WebRequest, WebRoutes } from "./routes.ts";

interface SignInRow {
  readonly handle: string;
  readonly device: string;
  readonly started_at: number;
  readonly seen_at: number;
}

/** Workspaces that would be left without their owner, and those that go along. */
function fateOfWorkspaces({ call }: WebRequest) {
  // The join keeps workspaces that this account owns, while the inner count takes in all members,
  // the owner too. So 1 means that nobody else is in it: a workspace with 3 members blocks the
  // deletion, one with 1 goes along.
  const owned = call.store
    .prepare<[string], { id: string; name: string; members: number }>(
      `SELECT w.id, w.name, (SELECT count(*) FROM members WHERE workspace_id = w.id) AS members
       FROM workspaces w JOIN members m ON m.workspace_id = w.id WHERE m.account_id = ? AND m.role = 'owner'`,
    )
    .all(call.account.id);
  return {
    blocking_workspaces: owned.filter(({ members }) => members > 1),
    workspaces_to_delete: owned.filter(({ members }) => members === 1),
  };
}

export const accountRoutes: WebRoutes = {
  "PATCH api/app/me": ({ call, body, changes }) => {
    // A name that is missing or blank keeps the old one, as `||` also passes over the empty string
    // that `trim` leaves.
    const name = optionalText(body, "name")?.trim().slice(0, 100) || call.account.name;
    // The key decides, not its value: a body without `image` leaves the picture as it is.
    const image = Object.hasOwn(body, "image")
      ? optionalText(body, "image")
      : call.account.avatar_url;
    call.store
      .prepare("UPDATE accounts SET name = ?, avatar_url = ? WHERE id = ?")
      .run(name, image, call.account.id);
    call.core.tellShell(changes);
    return {};
  },
  "GET api/app/me/deletion": fateOfWorkspaces,
  "DELETE api/app/me": (request) => {
    const { call, changes } = request;
    const { blocking_workspaces, workspaces_to_delete } = fateOfWorkspaces(request);
    if (blocking_workspaces.length > 0) {
      fail("conflict", "owner_must_transfer", "Some workspaces have to be handed over first");
    }
    const { id } = call.account;
    // Read while the rows are still there. The contents go last, so a delete that throws before
    // then leaves them in place.
    const keys = call.store
      .prepare("SELECT key FROM files WHERE account_id = ?")
      .pluck()
      .all(id) as string[];
    signOut(call, {}, changes);
    for (const workspace of workspaces_to_delete) {
      call.store.prepare("DELETE FROM workspaces WHERE id = ?").run(workspace.id);
    }
    call.store.prepare("DELETE FROM conversations WHERE owner_id = ? AND kind = 'session'").run(id);
    call.store.prepare("DELETE FROM accounts WHERE id = ?").run(id);
    call.core.files.remove(keys);
    return {};
  },
  "GET api/auth/list-sessions": ({ call }) => {
    // `current` below rests on this order. Ending all other sign-ins picks its survivor by the
    // same order, so the two have to change together.
    const signIns = call.store
      .prepare<[string], SignInRow>(
        "SELECT * FROM sign_ins WHERE account_id = ? ORDER BY started_at DESC",
      )
      .all(call.account.id);
    // The token only names the row to end; it opens nothing.
    return signIns.map(({ handle, device, started_at, seen_at }, index) => ({
      token: handle,
      userAgent: device,
      createdAt: started_at,
      updatedAt: seen_at,
      current: index === 0,
    }));
  },
  "POST api/auth/revoke-session": ({ call, body, changes }) => {
    // With the account in the condition, a handle of somebody else's sign-in matches no row.
    call.store
      .prepare("DELETE FROM sign_ins WHERE handle = ? AND account_id = ?")
      .run(text(body, "token"), call.account.id);
    const left = call.store
      .prepare("SELECT 1 FROM sign_ins WHERE account_id = ?")
      .get(call.account.id);
    // Ending the last sign-in amounts to signing out.
    if (!left) signOut(call, {}, changes);
    changes.lists("/api/auth/list-sessions");
    return {};
  },
  "POST api/auth/revoke-other-sessions": ({ call, changes }) => {
    // Of sign-ins started at 10, 20 and 30, the one from 30 stays.
    call.store
      .prepare(
        `DELETE FROM sign_ins WHERE account_id = @id AND handle <>
           (SELECT handle FROM sign_ins WHERE account_id = @id ORDER BY started_at DESC LIMIT 1)`,
      )
      .run({ id: call.account.id });
    changes.lists("/api/auth/list-sessions");
    return {};
  },
};
