// What people ask of their own account: a name, the sign-ins it has, and to delete it.

import type { AccountDeletionCheck, AuthSessionRecord } from "@orvane/protocol/records/account";
import { type ClosingNeeds, closeAccount } from "../account/closing.ts";
import { type AccountNeeds, endSignIns } from "../account/operations.ts";
import { renameAuthor } from "../conversation/messages.ts";
import { fail, notFound } from "../failure.ts";
import { fileKeyIn } from "../files/file-store.ts";
import { optionalName, optionalText, text } from "../input.ts";
import { endByPerson } from "../sign-in/ended-sign-ins.ts";
import { addEntryCode, endEntryCodes } from "../sign-in/entry-codes.ts";
import { workspaceIdsOf } from "../workspace/access.ts";
import { memberOf } from "../workspace/members.ts";
import { pictureAddress } from "../workspace/pictures.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

interface SignInRow {
  readonly handle: string;
  readonly device: string;
  readonly address: string | null;
  readonly seen_at: number;
}

/** The one in use first: at this computer, that is the latest. */
function signInsOf({ call }: WebRequest): SignInRow[] {
  // "handle IS ?" is 1 for the caller's own sign-in and 0 for the others, so it sorts first. Where
  // signIn is null no handle matches, and the latest start decides. The routes below take the
  // first row for the current one, so they depend on this order.
  return call.store.all<SignInRow>(
    `SELECT * FROM sign_ins WHERE account_id = ?
     ORDER BY handle IS ? DESC, started_at DESC, rowid DESC`,
    call.account.id,
    call.caller.signIn,
  );
}

function fateOfWorkspaces({ call }: WebRequest): AccountDeletionCheck {
  // One is taken off the count for the owner, so 0 means that nobody else is in the workspace.
  const owned = call.store.all<{ id: string; name: string; others: number }>(
    `SELECT w.id, w.name, (SELECT count(*) - 1 FROM members WHERE workspace_id = w.id) AS others
     FROM workspaces w JOIN members m ON m.workspace_id = w.id
     WHERE m.account_id = ? AND m.role = 'owner'`,
    call.account.id,
  );
  // The comparison with 0 is made first, and its result is compared with hasOthers. A workspace of
  // three has 2 others and blocks the deletion; one with only its owner has 0 and is deleted along
  // with the account.
  const named = (hasOthers: boolean) =>
    owned.filter(({ others }) => others > 0 === hasOthers).map(({ id, name }) => ({ id, name }));
  return { blocking_workspaces: named(true), workspaces_to_delete: named(false) };
}

export type AccountRouteNeeds = AccountNeeds & ClosingNeeds;

export const accountRoutes = {
  "PATCH /api/app/me": ({ call, body, changes }) => {
    const { store, account } = call;
    // A missing or empty name keeps the present one.
    const name = optionalName(body, "name", 100) || account.name;
    // A body without "image" leaves the picture as it is, while an empty one removes it. That is
    // why the key itself is asked for and not just its value.
    const image = Object.hasOwn(body, "image")
      ? pictureAddress(optionalText(body, "image") || null)
      : account.avatar_url;
    store.run("UPDATE accounts SET name = ?, avatar_url = ? WHERE id = ?", name, image, account.id);
    // It goes with its person, whichever workspace was open when they chose it.
    store.run(
      "UPDATE files SET workspace_id = NULL WHERE key = ? AND account_id = ? AND conversation_id IS NULL",
      fileKeyIn(image ?? "") ?? null,
      account.id,
    );
    // The account was read before the update and still has the old name, which is what makes this
    // comparison work. The old name is also passed on below, next to the member as the store has
    // it now.
    if (name !== account.name) renameAuthor(store, account.id, name);
    for (const id of workspaceIdsOf(store, account.id))
      changes.renamed(id, memberOf(store, id, account.id), account.name);
    changes.lists(`/api/app/views/member/${account.id}`);
  },
  "GET /api/app/me/deletion": fateOfWorkspaces,
  "DELETE /api/app/me": (request) => {
    const { call, changes } = request;
    // Asked anew, whatever the check before showed: somebody may have joined one of the workspaces
    // since. It has to come first, as nothing may have ended yet when the deletion is refused.
    const { blocking_workspaces } = fateOfWorkspaces(request);
    if (blocking_workspaces.length > 0)
      fail("conflict", "owner_must_transfer", "Some workspaces have to be handed over first");
    const { id } = call.account;
    endSignIns(call, id, changes);
    closeAccount(call.core, id, changes);
  },
  "GET /api/auth/list-sessions": (request): AuthSessionRecord[] =>
    signInsOf(request).map(({ handle, device, address, seen_at }, index) => ({
      token: handle,
      userAgent: device,
      updatedAt: new Date(seen_at).toISOString(),
      current: index === 0,
      ipAddress: address,
    })),
  "POST /api/auth/revoke-session": (request) => {
    const { call, body, changes } = request;
    const token = text(body, "token");
    const signIns = signInsOf(request);
    // Only the account's own sign-ins are looked through, so a token of somebody else's fails just
    // like one that doesn't exist.
    if (!signIns.some(({ handle }) => handle === token)) notFound("The sign-in");
    // Ending the only sign-in leaves the account with none, so it takes the same way as the
    // deletion of an account.
    if (signIns.length === 1) endSignIns(call, call.account.id, changes);
    else {
      endByPerson(call.store, [token]);
      // Whoever has that device may have made a way back in. Whoever leaves by themselves may need it.
      if (token !== signIns[0]?.handle) endEntryCodes(call.store, call.account.email);
      changes.afterwards(() => call.core.leaveEnded());
    }
    changes.lists("/api/auth/list-sessions");
  },
  "POST /api/auth/revoke-other-sessions": (request) => {
    // Leaves out the first, which is the one in use: of a, b and c, only b and c end. With a
    // single sign-in the list is empty.
    const [, ...others] = signInsOf(request).map(({ handle }) => handle);
    endByPerson(request.call.store, others);
    // No condition is needed here, unlike for a single sign-in: whoever asks stays signed in and
    // doesn't need a code to return.
    endEntryCodes(request.call.store, request.call.account.email);
    request.changes.afterwards(() => request.call.core.leaveEnded());
    request.changes.lists("/api/auth/list-sessions");
  },
  "POST /api/auth/sign-in-link": ({ call: { core, store, account } }) => {
    // A core that isn't shared answers as if there were no such service, before any earlier code
    // is ended.
    if (!core.config.isShared) notFound("A service");
    // One at a time: a link that went astray ends with the next one.
    endEntryCodes(store, account.email);
    return { code: addEntryCode(store, account.email) };
  },
} satisfies Partial<WebHandlers<AccountRouteNeeds>>;
