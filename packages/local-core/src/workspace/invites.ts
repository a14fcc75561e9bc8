// Links by which other accounts of this store join a workspace.

import { randomBytes, randomUUID } from "node:crypto";
import type {
  InviteJoin,
  InviteRefusal,
  JoinedPlace,
  WorkspaceInvite,
} from "@orvane/protocol/records/members";
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import type { Changes } from "../changes.ts";
import { conversationById, takesPart } from "../conversation/access.ts";
import { avatarFrom } from "../conversation/messages.ts";
import { tellReaders } from "../conversation/notices.ts";
import { markFormerRead, markRead } from "../conversation/read-marks.ts";
import type { CoreBase } from "../core-base.ts";
import { mayJoin } from "../house-rules.ts";
import type { Store } from "../store/store.ts";
import { joinGroup } from "./joining.ts";
import { memberOf } from "./members.ts";

export interface OpenInvite {
  readonly id: string;
  readonly workspace_id: string;
  readonly group_id: string | null;
  readonly created_by: string;
  readonly created_at: number;
}

/**
 * A link lets people in for as long as whoever made it may invite, and into its group while they
 * belong there: not once they have left, were removed, or lead the workspace no more.
 */
const STANDS = `i.revoked_at IS NULL AND EXISTS (
  SELECT 1 FROM members m WHERE m.workspace_id = i.workspace_id AND m.account_id = i.created_by
    AND m.role IN ('owner', 'admin'))`;
const INVITES = `invites i LEFT JOIN groups g ON g.id = i.group_id AND EXISTS (
  SELECT 1 FROM participants p
  WHERE p.conversation_id = 'group:' || g.id AND p.account_id = i.created_by)`;

/** The invite of a code that still lets somebody in. */
export function openInvite(store: Store, code: string): OpenInvite | undefined {
  return store.get<OpenInvite>(
    `SELECT i.id, i.workspace_id, g.id AS group_id, i.created_by, i.created_at FROM ${INVITES}
     WHERE i.code = ? AND ${STANDS} AND (i.expires_at IS NULL OR i.expires_at > ?)
       AND (i.max_uses IS NULL OR i.used_count < i.max_uses)`,
    code,
    Date.now(),
  );
}

/** Why the code lets nobody in. */
export function inviteRefusal(store: Store, code: string): InviteRefusal | undefined {
  if (openInvite(store, code)) return undefined;
  const invite = store.get<{ stands: number; expires_at: number | null }>(
    `SELECT ${STANDS} AS stands, expires_at FROM invites i WHERE code = ?`,
    code,
  );
  if (!invite) return "unknown";
  if (invite.stands === 0) return "revoked";
  return (invite.expires_at ?? Number.POSITIVE_INFINITY) <= Date.now() ? "expired" : "used_up";
}

/** Whoever has joined finds the workspace by its old invitations as well. */
export function workspaceKnownBy(
  store: Store,
  accountId: string,
  code: string,
): string | undefined {
  return store.value<string>(
    `SELECT m.workspace_id FROM invites i JOIN members m ON m.workspace_id = i.workspace_id
     WHERE i.code = ? AND m.account_id = ?`,
    code,
    accountId,
  );
}

/** Where the code leads the account, which belongs there now. */
export function joinByCode(
  core: CoreBase,
  accountId: string,
  code: string,
  changes: Changes,
): JoinedPlace | undefined {
  const { store } = core;
  const invite = openInvite(store, code);
  const mayEnter = (placeId: string) =>
    invite !== undefined && mayJoin(store, accountId, placeId, invite.created_at);
  if (!invite || !mayEnter(invite.workspace_id)) {
    const known = workspaceKnownBy(store, accountId, code);
    return known === undefined ? undefined : { workspaceId: known };
  }
  const { id, workspace_id: workspaceId } = invite;
  const convStreamId =
    invite.group_id !== null && mayEnter(invite.group_id) ? `group:${invite.group_id}` : undefined;
  const now = Date.now();
  const isNewInGroup = convStreamId !== undefined && !takesPart(store, convStreamId, accountId);
  const joined = store.run(
    `INSERT OR IGNORE INTO members (workspace_id, account_id, role, created_at, credit_limit)
     VALUES (@workspaceId, @accountId, 'member', @now, (
       SELECT credit_limit FROM departures
       WHERE place_id = @workspaceId AND account_id = @accountId))`,
    { workspaceId, accountId, now },
  );
  const member = memberOf(store, workspaceId, accountId);
  if (joined > 0) {
    changes.newcomer(workspaceId, member);
    markFormerRead(store, accountId, workspaceId);
  }
  if (isNewInGroup) enterGroup(core, convStreamId, member, changes);
  // Those who belong to both already don't use it up.
  if (joined > 0 || isNewInGroup)
    store.run("UPDATE invites SET used_count = used_count + 1 WHERE id = ?", id);
  if (joined > 0)
    store.insert(
      "invite_joins",
      { invite_id: id, account_id: accountId, joined_at: now },
      "IGNORE",
    );
  changes.lists(
    `/api/app/workspaces/${workspaceId}/invites`,
    `/api/app/workspaces/${workspaceId}/invite-joins`,
    "/api/app/billing/members",
  );
  return { workspaceId, ...(convStreamId && { convStreamId }) };
}

function enterGroup(
  core: CoreBase,
  convStreamId: string,
  { user_id: id, name, image }: MemberRecord,
  changes: Changes,
): void {
  const { store } = core;
  const conversation = conversationById(store, convStreamId);
  const joined = joinGroup(store, conversation.group_id ?? "", { kind: "user", id, name });
  if (!joined) return;
  const person = { id, name, avatar: avatarFrom(image, true), member_id: joined.memberId };
  changes.conversationNews(convStreamId, { person: { ...person, former_name: null } });
  tellReaders(core, conversation, joined.message, changes);
  // That they came is no news to them.
  markRead(store, id, convStreamId, changes);
}

/**
 * Whoever is removed from a workspace or a private group may know any link into it, and use that
 * under another address or name.
 */
export function revokeInvites(store: Store, into: "workspace_id" | "group_id", id: string): void {
  const sql = `UPDATE invites SET revoked_at = ? WHERE ${into} = ? AND revoked_at IS NULL`;
  store.run(sql, Date.now(), id);
}

const inviteFields = `i.id, i.code, 'member' AS role, coalesce(a.name, '') AS created_by_name,
  g.name AS group_name, i.max_uses, i.used_count, i.expires_at`;
const inviteTables = `${INVITES} LEFT JOIN accounts a ON a.id = i.created_by`;

/** The code of a link into a group would let its reader in, who may not even know of the group. */
export function invitesOf(store: Store, workspaceId: string, readerId: string): WorkspaceInvite[] {
  return store
    .all<WorkspaceInvite & { readonly group: string | null }>(
      `SELECT ${inviteFields}, ? AS now, 'group:' || i.group_id AS 'group' FROM ${inviteTables}
       WHERE i.workspace_id = ? AND ${STANDS} ORDER BY i.created_at DESC`,
      Date.now(),
      workspaceId,
    )
    .map(({ group, ...invite }) =>
      group === null || takesPart(store, group, readerId)
        ? invite
        : { ...invite, code: "", group_name: null },
    );
}

type InviteTerms = Pick<OpenInvite, "workspace_id" | "group_id" | "created_by"> &
  Pick<WorkspaceInvite, "max_uses" | "expires_at">;

export function addInvite(store: Store, terms: InviteTerms): WorkspaceInvite {
  const id = randomUUID();
  // 120 random bits, and short enough to be typed.
  const code = randomBytes(15).toString("base64url");
  store.insert("invites", { id, code, created_at: Date.now(), ...terms });
  return store.get<WorkspaceInvite>(
    `SELECT ${inviteFields} FROM ${inviteTables} WHERE i.id = ?`,
    id,
  ) as WorkspaceInvite;
}

export function joinsOf(store: Store, workspaceId: string): InviteJoin[] {
  return store
    .all<Omit<InviteJoin, "revoked"> & { revoked: number }>(
      `SELECT j.account_id AS user_id, j.invite_id, coalesce(a.name, '') AS inviter_name,
         NOT (${STANDS}) AS revoked
       FROM invite_joins j JOIN invites i ON i.id = j.invite_id
       LEFT JOIN accounts a ON a.id = i.created_by
       WHERE i.workspace_id = ? ORDER BY j.joined_at DESC`,
      workspaceId,
    )
    .map((join) => ({ ...join, revoked: join.revoked === 1 }));
}
