// Accounts, the workspaces they belong to, and who may do what there.

import { randomUUID } from "node:crypto";
import type { AgentRecord } from "../../../apps/desktop/shared/records/agents.ts";
import type { AvatarValue } from "../../../apps/desktop/shared/records/avatar.ts";
import type {
  MemberRecord,
  Role,
  WorkspaceIdentity,
  WorkspaceRecord,
  WorkspaceRights,
  WorkspaceShell,
} from "../../../apps/desktop/shared/records/workspace.ts";
import { fail, notFound } from "./failure.ts";
import { type AccountRow, type AgentRow, parseStored, type WorkspaceRow } from "./rows.ts";
import type { Store } from "./store/database.ts";

/** Everything here lives on this machine; the origin only tells accounts of services apart. */
export const LOCAL_ORIGIN = "https://orvane.app";

export function accountById(store: Store, id: string): AccountRow | undefined {
  return store.prepare<[string], AccountRow>("SELECT * FROM accounts WHERE id = ?").get(id);
}

/**
 * Undefined stands both for a workspace that doesn't exist and for one that the account isn't a
 * member of; requireRole relies on the two looking alike.
 */
export function roleIn(store: Store, workspaceId: string, accountId: string): Role | undefined {
  return store
    .prepare<[string, string], { role: Role }>(
      "SELECT role FROM members WHERE workspace_id = ? AND account_id = ?",
    )
    .get(workspaceId, accountId)?.role;
}

/** Fails for a workspace of others just as for one that doesn't exist. */
export function requireRole(
  store: Store,
  workspaceId: string,
  accountId: string,
  ...wanted: Role[]
): Role {
  const role = roleIn(store, workspaceId, accountId) ?? notFound("The workspace");
  // Without wanted roles, any membership will do. With "owner" wanted, a plain member gets
  // "forbidden" rather than "not found", which gives nothing away, since the line above has
  // already found them to be a member.
  if (wanted.length > 0 && !wanted.includes(role)) {
    fail("permission", "forbidden", "Your role in this workspace does not allow that");
  }
  return role;
}

function rightsOf(role: Role): WorkspaceRights {
  // Every role except "member" leads, so a role added later would get these rights unless it is
  // handled here. Deleting and spending ask for "owner" by name instead. agentRecord makes the
  // same distinction for editing.
  const leads = role !== "member";
  return {
    invite: leads,
    create_agent: true,
    edit: leads,
    delete: role === "owner",
    manage_spending: role === "owner",
    manage_limits: leads,
    view_workspace_usage: leads,
  };
}

/**
 * SQLite has no booleans: unread arrives as the 0 or 1 of EXISTS, and is compared with 1 below.
 */
type WorkspaceOfMember = WorkspaceRow & { role: Role; member_count: number; unread: number };

export function workspacesOf(store: Store, accountId: string): WorkspaceRecord[] {
  // A conversation without a read mark counts as read up to 0, so last_seq 3 makes it unread and
  // last_seq 0 doesn't. Groups count for every member, other kinds only for their owner or peer.
  // Muting either the conversation itself or its agent's row leaves it out. The members are
  // counted in a subquery because the outer WHERE narrows m to this one account.
  const rows = store
    .prepare<[string], WorkspaceOfMember>(
      `SELECT w.*, m.role,
         (SELECT count(*) FROM members WHERE workspace_id = w.id) AS member_count,
         EXISTS (
           SELECT 1 FROM conversations c
           LEFT JOIN read_marks r ON r.conversation_id = c.id AND r.account_id = m.account_id
           WHERE c.workspace_id = w.id AND c.last_seq > coalesce(r.seq, 0)
             AND (c.kind = 'group' OR c.owner_id = m.account_id OR c.peer_id = m.account_id)
             AND NOT EXISTS (
               SELECT 1 FROM row_preferences p
               WHERE p.account_id = m.account_id AND p.workspace_id = w.id AND p.muted = 1
                 AND p.row_key IN (c.id, 'agent:' || c.agent_id)
             )
         ) AS unread
       FROM workspaces w JOIN members m ON m.workspace_id = w.id
       WHERE m.account_id = ? ORDER BY w.created_at`,
    )
    .all(accountId);
  return rows.map(({ id, name, avatar, role, member_count, unread }) => ({
    id,
    name,
    avatar: parseStored<AvatarValue>(avatar),
    unread: unread === 1,
    role,
    member_count,
    can: rightsOf(role),
  }));
}

export function identityOf(account: AccountRow): WorkspaceIdentity {
  return {
    origin: LOCAL_ORIGIN,
    account_key: account.id,
    user_id: account.id,
    name: account.name,
    email: account.email,
    avatar_url: account.avatar_url,
    guest: false,
  };
}

/**
 * The wanted id may be of a workspace that the account has left. It is only kept if it is in the
 * list; otherwise the first one is taken, which is the oldest, as workspacesOf orders by creation.
 * Without any workspace the id is empty.
 */
export function shellOf(
  store: Store,
  account: AccountRow,
  activeWorkspaceId: string,
): WorkspaceShell {
  const workspaces = workspacesOf(store, account.id);
  const active = workspaces.some(({ id }) => id === activeWorkspaceId);
  return {
    workspaces,
    identity: identityOf(account),
    active_workspace_id: active ? activeWorkspaceId : (workspaces[0]?.id ?? ""),
    online: true,
    auth_state: "signed_in",
  };
}

/**
 * Checks nobody's role: the caller has to do so first, as getMembers does with requireRole.
 */
export function membersOf(store: Store, workspaceId: string): MemberRecord[] {
  return store
    .prepare<[string], MemberRecord>(
      `SELECT a.id AS user_id, a.name, a.email, a.avatar_url AS image, m.role, m.created_at
       FROM members m JOIN accounts a ON a.id = m.account_id
       WHERE m.workspace_id = ? ORDER BY m.created_at`,
    )
    .all(workspaceId);
}

/**
 * The id settles the order of agents created at the same moment, so that the list doesn't shift
 * between two reads.
 */
export function agentRowsOf(store: Store, workspaceId: string): AgentRow[] {
  return store
    .prepare<[string], AgentRow>(
      "SELECT * FROM agents WHERE workspace_id = ? ORDER BY created_at, id",
    )
    .all(workspaceId);
}

/**
 * Asks for both ids, so an agent of another workspace fails just as an unknown one does.
 */
export function agentIn(store: Store, workspaceId: string, agentId: string): AgentRow {
  return (
    store
      .prepare<[string, string], AgentRow>("SELECT * FROM agents WHERE id = ? AND workspace_id = ?")
      .get(agentId, workspaceId) ?? notFound("The agent")
  );
}

/**
 * accountId and role are those of whoever asks, not of the agent, so the same row gives different
 * records. A plain member may edit an agent with their own id in created_by, but not one that
 * somebody else made.
 */
export function agentRecord(agent: AgentRow, accountId: string, role: Role): AgentRecord {
  return {
    id: agent.id,
    callsign: agent.callsign,
    tagline: agent.tagline,
    summary: agent.tagline,
    description: agent.description,
    avatar: parseStored<AvatarValue>(agent.avatar),
    runtime_kind: "cloud",
    model: agent.model,
    thinking_level: agent.thinking_level,
    local_runtime_id: null,
    local_agent_driver: null,
    monthly_budget_credits: agent.monthly_budget_credits,
    archived_at: agent.archived_at,
    system_owned: agent.system_owned === 1,
    created_by: agent.created_by,
    created_at: agent.created_at,
    can: { edit: role !== "member" || agent.created_by === accountId, talk: true },
  };
}

/**
 * The owner's row belongs to the workspace from the start: workspacesOf and requireRole both go
 * through members, so without it nobody could see or open the new workspace.
 */
export function addWorkspace(store: Store, name: string, ownerId: string, now: number): string {
  const id = randomUUID();
  store
    .prepare("INSERT INTO workspaces (id, name, created_at) VALUES (?, ?, ?)")
    .run(id, name, now);
  store
    .prepare(
      "INSERT INTO members (workspace_id, account_id, role, created_at) VALUES (?, ?, 'owner', ?)",
    )
    .run(id, ownerId, now);
  return id;
}
