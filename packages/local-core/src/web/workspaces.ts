/*
 * Makes, changes and deletes workspaces, and manages their invitations and members. Most paths
 * carry the workspace in their first identifier, and the caller's role is checked against that
 * one, not against the workspace the request was sent from. After the check come the rules about
 * ownership, then the write, then word to whoever shows the data. A workspace changes owner by a
 * hand-over within a role change, and its owner can be neither demoted nor removed.
 */
import { randomBytes, randomUUID } from "node:crypto";
import type { Role } from "../../../../apps/desktop/shared/records/workspace.ts";
import { fail, notFound } from "../failure.ts";
import { optionalText, text, trimmedText, wholeNumber } from "../input.ts";
import {
  addWorkspace,
  agentRecord,
  agentRowsOf,
  membersOf,
  requireRole,
  roleIn,
  workspacesOf,
} from "../people.ts";
import { furnishWorkspace } from "../teammates/first-workspace.ts";
import type { WebRequest, WebRoutes } from "./routes.ts";

/**
 * A stored invitation, with the column names that are also sent to the interface.
 */
interface InviteRow {
  readonly id: string;
  readonly code: string;
  readonly max_uses: number | null;
  readonly uses: number;
  /**
   * Milliseconds since 1970, or null when no number of hours was given.
   */
  readonly expires_at: number | null;
  readonly group_id: string | null;
  readonly created_by: string;
  readonly created_at: number;
}

/**
 * Checks the workspace in the path and returns its id. The check in routes.ts covers
 * request.workspaceId, which may be another one, so handlers can't rely on it. Without roles,
 * belonging to the workspace is enough.
 */
function requireHere({ call, ids }: WebRequest, ...roles: Role[]): string {
  const id = ids[0] ?? "";
  requireRole(call.store, id, call.account.id, ...roles);
  return id;
}

/**
 * For changes to a membership: tells the members' topic, the views of that person and of the
 * workspace, and the shell.
 */
function tellMembers({ changes, call }: WebRequest, workspaceId: string, userId: string): void {
  changes.tell(`members:${workspaceId}`, "members_changed");
  changes.lists(`/api/app/views/member/${userId}`, `/api/app/workspaces/${workspaceId}`);
  call.core.tellShell(changes);
}

export const workspaceRoutes: WebRoutes = {
  "POST api/app/workspaces": ({ call, body, changes }) => {
    const now = Date.now();
    const name = trimmedText(body, "name").slice(0, 100);
    // The workspace must exist first, since furnishing it needs the new id. Both get the same
    // moment.
    const id = addWorkspace(call.store, name, call.account.id, now);
    furnishWorkspace(call.store, id, call.account, now);
    call.core.tellShell(changes);
    return { workspace: { id, name } };
  },
  "PATCH api/app/workspaces/{id}": (request) => {
    const { call, body, changes } = request;
    const id = requireHere(request, "owner", "admin");
    const name = optionalText(body, "name")?.trim().slice(0, 100);
    // A name that is missing or blank after trimming leaves the old one, and no error is raised.
    if (name) call.store.prepare("UPDATE workspaces SET name = ? WHERE id = ?").run(name, id);
    // Only a missing avatar is left alone: null is written as it is and clears the picture, an
    // object becomes JSON.
    if (body.avatar !== undefined) {
      call.store
        .prepare("UPDATE workspaces SET avatar = ? WHERE id = ?")
        .run(body.avatar && JSON.stringify(body.avatar), id);
    }
    call.core.tellShell(changes);
    return {};
  },
  "DELETE api/app/workspaces/{id}": (request) => {
    const { call, changes } = request;
    const id = requireHere(request, "owner");
    // The caller was just found to own this workspace, so a count of one means that this is the
    // last. It has to be counted before the DELETE.
    if (workspacesOf(call.store, call.account.id).length === 1) {
      fail("conflict", "last_workspace", "Your last workspace can't be deleted");
    }
    call.store.prepare("DELETE FROM workspaces WHERE id = ?").run(id);
    call.core.tellShell(changes);
    return {};
  },
  "GET api/app/workspaces/{id}/invites": (request) => {
    const id = requireHere(request, "owner", "admin");
    return {
      invites: request.call.store
        .prepare<[string], InviteRow>(
          "SELECT * FROM invites WHERE workspace_id = ? ORDER BY created_at DESC",
        )
        .all(id),
    };
  },
  "POST api/app/workspaces/{id}/invites": (request) => {
    const { call, body, changes } = request;
    const workspaceId = requireHere(request, "owner", "admin");
    // Null when the body sets no time, which is kept apart from 0: zero hours would expire at
    // once.
    const hours = wholeNumber(body, "expires_in_hours");
    const now = Date.now();
    // 24 hours become 24 * 3,600,000 = 86,400,000 milliseconds after now. The code is 15 random
    // bytes, which base64url writes as 20 characters that fit in a link. RETURNING hands back the
    // stored row, including uses, which isn't set here.
    const invite = call.store
      .prepare<unknown[], InviteRow>(
        `INSERT INTO invites (id, workspace_id, code, max_uses, expires_at, group_id, created_by, created_at)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?) RETURNING *`,
      )
      .get(
        randomUUID(),
        workspaceId,
        randomBytes(15).toString("base64url"),
        wholeNumber(body, "max_uses"),
        hours === null ? null : now + hours * 3_600_000,
        optionalText(body, "group_id"),
        call.account.id,
        now,
      );
    changes.lists(`/api/app/workspaces/${workspaceId}/invites`);
    return { invite };
  },
  "DELETE api/app/workspaces/{id}/invites/{inviteId}": (request) => {
    const { call, ids, changes } = request;
    const workspaceId = requireHere(request, "owner", "admin");
    // The workspace is part of the condition because the role was checked for that one alone; by
    // id only, an admin could delete another workspace's invitation.
    const gone = call.store
      .prepare("DELETE FROM invites WHERE id = ? AND workspace_id = ?")
      .run(ids[1], workspaceId);
    if (gone.changes === 0) notFound("The invitation");
    changes.lists(`/api/app/workspaces/${workspaceId}/invites`);
    return {};
  },
  "GET api/app/workspaces/{id}/invite-joins": (request) => {
    // The joins are tied to a workspace through their invitation, so those whose invitation has
    // been deleted no longer appear.
    const id = requireHere(request, "owner", "admin");
    return {
      joins: request.call.store
        .prepare(
          `SELECT j.account_id AS user_id, j.invite_id, j.joined_at FROM invite_joins j
           JOIN invites i ON i.id = j.invite_id WHERE i.workspace_id = ? ORDER BY j.joined_at DESC`,
        )
        .all(id),
    };
  },
  "PATCH api/app/workspaces/{id}/members/{userId}": (request) => {
    const { call, ids, body } = request;
    const { store, account } = call;
    const [workspaceId = "", userId = ""] = ids;
    // requireHere returns the id, which is truthy, so the expression goes on to the caller's own
    // role. It is needed below to tell an owner from an admin.
    const ownRole =
      requireHere(request, "owner", "admin") && roleIn(store, workspaceId, account.id);
    const current = roleIn(store, workspaceId, userId) ?? notFound("The member");
    const wanted = text(body, "role");
    if (!/^(?:owner|admin|member)$/.test(wanted))
      fail("validation", "invalid_argument", "There is no such role");
    // Prepared once because a hand-over runs it twice. Nothing is written until every check below
    // has passed.
    const setRole = store.prepare(
      "UPDATE members SET role = ? WHERE workspace_id = ? AND account_id = ?",
    );
    // Holds for the owner's own request too, so owners can't step down and leave the workspace
    // without one.
    if (current === "owner")
      fail("conflict", "owner_role_locked", "The owner's role changes only by a hand-over");
    // In a hand-over the old owner first becomes an admin, then the other person becomes owner, so
    // there are never two at once. An admin who asks for "owner" is refused before either write.
    if (wanted === "owner") {
      if (ownRole !== "owner")
        fail("permission", "forbidden", "Only the owner can hand the workspace over");
      setRole.run("admin", workspaceId, account.id);
    }
    setRole.run(wanted, workspaceId, userId);
    tellMembers(request, workspaceId, userId);
    return {};
  },
  "DELETE api/app/workspaces/{id}/members/{userId}": (request) => {
    const { call, ids } = request;
    const [workspaceId = "", userId = ""] = ids;
    // Anyone may leave, so for one's own id membership is enough; removing somebody else takes an
    // owner or admin.
    requireHere(request, ...(userId === call.account.id ? [] : (["owner", "admin"] as const)));
    const role = roleIn(call.store, workspaceId, userId) ?? notFound("The member");
    // Applies to leaving as well as to being removed.
    if (role === "owner")
      fail("conflict", "owner_must_transfer", "The owner has to hand the workspace over first");
    call.store
      .prepare("DELETE FROM members WHERE workspace_id = ? AND account_id = ?")
      .run(workspaceId, userId);
    tellMembers(request, workspaceId, userId);
    return {};
  },
  "GET api/app/views/member/{userId}": ({ call, workspaceId, ids }) => {
    // This path names no workspace, so the one the request was sent from is used. The role is kept
    // because agentRecord takes it along with the caller's id.
    const role = requireRole(call.store, workspaceId, call.account.id);
    const member =
      membersOf(call.store, workspaceId).find(({ user_id }) => user_id === ids[0]) ??
      notFound("The member");
    // Shows the agents this member made in this workspace, not all that the member can use.
    const agents = agentRowsOf(call.store, workspaceId).filter(
      ({ created_by }) => created_by === member.user_id,
    );
    return {
      member,
      agents: agents.map((agent) => agentRecord(agent, call.account.id, role)),
      computers: [],
    };
  },
};
