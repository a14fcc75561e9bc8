// What people ask of workspaces: to make and change one, to invite to it, and what its members
// may do.

import type { Connectors } from "@orvane/connectors";
import type { ModelServers } from "@orvane/model-servers";
import type { MemberView } from "@orvane/protocol/records/members";
import { LONGEST_WORKSPACE_NAME, type Role } from "@orvane/protocol/records/workspace";
import { accountById } from "../account/accounts.ts";
import { findPlace } from "../conversation/access.ts";
import { fail, notFound } from "../failure.ts";
import { isOfHouse, mayMakeWorkspaces, noteDeparture } from "../house-rules.ts";
import { optionalName, optionalText, requiredName, text, wholeNumber } from "../input.ts";
import { furnishWorkspace, requireWorkspaceOf } from "../teammates/first-workspace.ts";
import type { ScheduledTasks } from "../teammates/scheduled-tasks.ts";
import { type StopNeeds, stopUnwanted } from "../teammates/stop-unwanted.ts";
import { requireRole, roleIn } from "../workspace/access.ts";
import { agentRecord, agentsOf } from "../workspace/agents.ts";
import { addInvite, invitesOf, joinsOf, revokeInvites } from "../workspace/invites.ts";
import { leaveGroups } from "../workspace/joining.ts";
import { memberOf, membersOf } from "../workspace/members.ts";
import { withdrawOrphans } from "../workspace/orphans.ts";
import { storedPicture } from "../workspace/pictures.ts";
import { addWorkspace } from "../workspace/workspaces.ts";
import { type ComputerRouteNeeds, computersIn } from "./computers.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

/**
 * Invitations are asked for in hours but stored as a moment in milliseconds: 24 hours add
 * 86,400,000 to the present time.
 */
const HOUR_MS = 60 * 60_000;

/** The workspace that the path names, when the account's role there is one of these. */
function workspaceIn({ call, params }: WebRequest<"id">, ...roles: Role[]): string {
  const id = params.id;
  // The role is looked up for the workspace in the path, not for the request's own workspaceId,
  // which may name another one.
  requireRole(call.store, id, call.account.id, ...roles);
  return id;
}

/**
 * The list of joins is named along with the invitations, so pages that show either one learn of
 * the change together.
 */
function tellInvites({ changes }: WebRequest, workspaceId: string): void {
  const path = `/api/app/workspaces/${workspaceId}`;
  changes.lists(`${path}/invites`, `${path}/invite-joins`);
}

/**
 * One person's change shows in the workspace's members and inbox, and also in lists outside it,
 * such as that person's own view and the billing of members.
 */
function tellMembers({ changes }: WebRequest, workspaceId: string, userId: string): void {
  changes.members(workspaceId);
  changes.inbox(workspaceId);
  changes.lists(`/api/app/views/member/${userId}`, "/api/app/billing/members", "/api/app/groups");
}

/** Those that somebody lent to a workspace are theirs alone again once they have left it. */
function tellComputers({ changes }: WebRequest, userId: string): void {
  changes.tellPerson(userId, "work", "work_changed");
}

export interface WorkspaceRouteNeeds
  extends StopNeeds,
    Pick<ComputerRouteNeeds, "memberComputers" | "programs"> {
  readonly connectors: Connectors;
  readonly models: ModelServers;
  readonly tasks: ScheduledTasks;
}

/**
 * Every handler settles whether the caller may do this before it writes anything. The refusals
 * have to throw, since the code after them goes on without a return. The check against WebHandlers
 * is partial, so other route tables can hold the remaining names.
 */
export const workspaceRoutes = {
  "POST /api/app/workspaces": ({ call, body }) => {
    if (!mayMakeWorkspaces(call.core, call.account.id))
      fail("permission", "forbidden", "Only owners of a workspace of this service can make more");
    const now = Date.now();
    const name = requiredName(body, "name", LONGEST_WORKSPACE_NAME);
    const id = addWorkspace(call.store, name, call.account.id, now);
    furnishWorkspace(call.core, id, call.account, now, { withExamples: false });
    return { workspace: { id, name } };
  },
  "PATCH /api/app/workspaces/{id}": (request) => {
    const { call, body } = request;
    const id = workspaceIn(request, "owner", "admin");
    const name = optionalName(body, "name", LONGEST_WORKSPACE_NAME);
    request.changes.concernsWorkspaces = true;
    // An absent or empty name leaves the old one in place, so a request can change the picture
    // alone.
    if (name) call.store.run("UPDATE workspaces SET name = ? WHERE id = ?", name, id);
    // Compared with undefined and not tested for truth, so that an empty value or null still
    // reaches storedPicture, while a request without the field changes nothing.
    if (body.avatar !== undefined)
      call.store.run(
        "UPDATE workspaces SET avatar = ? WHERE id = ?",
        storedPicture(body.avatar),
        id,
      );
  },
  "DELETE /api/app/workspaces/{id}": (request) => {
    const { core, store } = request.call;
    const workspaceId = workspaceIn(request, "owner");
    // Read before the deletion, because the notices and the loop below still need to know who was
    // here.
    const people = membersOf(store, workspaceId);
    // Also worked out beforehand: the right to make workspaces can depend on owning one, and this
    // may be the only one that somebody owns. Asked after the deletion, the answer could be
    // different.
    const entitled = new Set(
      people.map(({ user_id }) => user_id).filter((id) => mayMakeWorkspaces(core, id)),
    );
    store.run("DELETE FROM workspaces WHERE id = ?", workspaceId);
    request.changes.deletesForGood = true;
    request.changes.members(workspaceId);
    request.changes.noticesOver(
      people.map(({ user_id }) => user_id),
      workspaceId,
    );
    // Both look for what no longer has a place, so they are queued until after the deletion
    // instead of running in the middle of this handler.
    request.changes.afterwards(() => {
      withdrawOrphans(core);
      stopUnwanted(core);
    });
    // Everybody hears about their computers, but only those who were entitled are given a
    // workspace. That step follows the deletion, so it sees the store without the workspace that
    // just went. An account that can't be found is passed over.
    for (const { user_id } of people) {
      tellComputers(request, user_id);
      const person = entitled.has(user_id) ? accountById(store, user_id) : undefined;
      if (person) requireWorkspaceOf(core, person, Date.now());
    }
  },

  "GET /api/app/workspaces/{id}/invites": (request) => ({
    invites: invitesOf(
      request.call.store,
      workspaceIn(request, "owner", "admin"),
      request.call.account.id,
    ),
  }),
  "POST /api/app/workspaces/{id}/invites": (request) => {
    const { call, body } = request;
    const workspaceId = workspaceIn(request, "owner", "admin");
    if (!isOfHouse(call.store, workspaceId))
      fail("permission", "forbidden", "This service takes no invitations to this workspace");
    // An empty group_id counts as none, so the invitation is then to the workspace alone.
    const groupId = optionalText(body, "group_id") || null;
    // Called for its check and not for its result, which is dropped. It looks with the inviter's
    // own account, and does so before the invitation is stored.
    if (groupId !== null) findPlace(call.store, workspaceId, `group:${groupId}`, call.account.id);
    // Null means that the invitation doesn't expire by time. With 48 hours, expires_at lies
    // 172,800,000 ms from now.
    const hours = wholeNumber(body, "expires_in_hours");
    const invite = addInvite(call.store, {
      workspace_id: workspaceId,
      created_by: call.account.id,
      max_uses: wholeNumber(body, "max_uses"),
      expires_at: hours === null ? null : Date.now() + hours * HOUR_MS,
      group_id: groupId,
    });
    tellInvites(request, workspaceId);
    return { invite };
  },
  "DELETE /api/app/workspaces/{id}/invites/{inviteId}": (request) => {
    const workspaceId = workspaceIn(request, "owner", "admin");
    // The workspace is part of the condition, so an admin of one can't revoke an invitation of
    // another by its id. One that was revoked before keeps its first time, and counts as not
    // found.
    const revoked = request.call.store.run(
      "UPDATE invites SET revoked_at = ? WHERE id = ? AND workspace_id = ? AND revoked_at IS NULL",
      Date.now(),
      request.params.inviteId,
      workspaceId,
    );
    if (revoked === 0) notFound("The invitation");
    tellInvites(request, workspaceId);
  },
  "GET /api/app/workspaces/{id}/invite-joins": (request) => ({
    joins: joinsOf(request.call.store, workspaceIn(request, "owner", "admin")),
  }),

  "PATCH /api/app/workspaces/{id}/members/{userId}": (request) => {
    const { store, account } = request.call;
    const { userId } = request.params;
    const workspaceId = workspaceIn(request, "owner", "admin");
    const current = roleIn(store, workspaceId, userId) ?? notFound("The member");
    const wanted = text(request.body, "role");
    // An owner's role is never changed directly, not even by the owner. It changes only when the
    // owner names somebody else as the next one, which the branch below handles.
    if (current === "owner")
      fail("conflict", "owner_role_locked", "The owner's role changes only by a hand-over");
    // Writes the role and also tells the person concerned. A hand-over calls it twice, so both
    // people hear of it.
    const setRole = (id: string, role: string) => {
      store.run(
        "UPDATE members SET role = ? WHERE workspace_id = ? AND account_id = ?",
        role,
        workspaceId,
        id,
      );
      // These say what the reader may change.
      request.changes.tellPerson(id, `agents:${workspaceId}`, "agents_changed");
      request.changes.tellPerson(id, `billing:${workspaceId}`, "billing_changed");
    };
    // Admins get past the first check, so a hand-over asks again for the owner. If Ann owns the
    // workspace and names Ben, Ann becomes an admin first and Ben the owner second, so there are
    // never two owners at once. The two can't be the same person, because a current owner was
    // refused above.
    if (wanted === "owner") {
      if (roleIn(store, workspaceId, account.id) !== "owner")
        fail("permission", "forbidden", "Only the owner can hand the workspace over");
      setRole(account.id, "admin");
    }
    setRole(userId, wanted);
    // Their links hold only for as long as they may invite.
    tellInvites(request, workspaceId);
    tellMembers(request, workspaceId, userId);
  },
  "DELETE /api/app/workspaces/{id}/members/{userId}": (request) => {
    const { core, store, account } = request.call;
    const { userId } = request.params;
    const isLeaving = userId === account.id;
    // Somebody who leaves names no particular role, since any member may go. To remove another
    // person takes an owner or an admin.
    const workspaceId = workspaceIn(request, ...(isLeaving ? [] : (["owner", "admin"] as const)));
    const role = roleIn(store, workspaceId, userId) ?? notFound("The member");
    // This holds for leaving as well as for removal, so neither way can take the owner out of a
    // workspace.
    if (role === "owner")
      fail("conflict", "owner_must_transfer", "The owner has to hand the workspace over first");
    // Runs while the membership is still there. The two steps after it take away the membership
    // and then the places in groups.
    noteDeparture(store, userId, workspaceId);
    store.run("DELETE FROM members WHERE workspace_id = ? AND account_id = ?", workspaceId, userId);
    leaveGroups(store, workspaceId, userId);
    // Whoever was removed may know a link, and could come straight back with it. So all
    // invitations of the workspace end, not just those that this person made. When somebody leaves
    // by themselves, the links stay.
    if (!isLeaving) revokeInvites(store, "workspace_id", workspaceId);
    tellInvites(request, workspaceId);
    // Comes after the membership is gone, since a task can only count as orphaned once its person
    // has left. Unlike the two steps below, it runs at once.
    core.tasks.pauseOrphans();
    request.changes.afterwards(() => {
      withdrawOrphans(core);
      stopUnwanted(core);
    });
    // Can be asked after the removal, unlike when a workspace is deleted: this person wasn't the
    // owner here, so no ownership was lost.
    const person = mayMakeWorkspaces(core, userId) ? accountById(store, userId) : undefined;
    if (person) requireWorkspaceOf(core, person, Date.now());
    tellMembers(request, workspaceId, userId);
    tellComputers(request, userId);
    request.changes.noticesOver([userId], workspaceId);
    request.changes.lists("/api/app/scheduled-tasks");
  },
  "GET /api/app/views/member/{userId}": ({ call, workspaceId, params }): MemberView => {
    // Without named roles, being a member is enough. The role that comes back is the reader's, not
    // that of the member who is shown.
    const role = requireRole(call.store, workspaceId, call.account.id);
    const member = memberOf(call.store, workspaceId, params.userId);
    // The agents are those that the shown member made and that aren't archived. Each record is
    // still made for the reader, from the reader's id and role.
    return {
      member,
      agents: agentsOf(call.store, workspaceId)
        .filter(({ created_by, archived_at }) => created_by === member.user_id && !archived_at)
        .map((agent) => agentRecord(agent, call.account.id, role)),
      computers: computersIn(call, workspaceId, member.user_id),
    };
  },
} satisfies Partial<WebHandlers<WorkspaceRouteNeeds>>;
