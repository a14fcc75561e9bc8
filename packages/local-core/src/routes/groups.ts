// What people ask of groups: to make, change and leave one, to add members, and to mute agents.
// Those who see a group are told of each change.

import { containingConversation } from "@orvane/protocol/conv-stream-id";
import { type GroupRecord, LONGEST_GROUP_NAME } from "@orvane/protocol/records/groups";
import { accountById } from "../account/accounts.ts";
import type { Call } from "../call.ts";
import { takesPart } from "../conversation/access.ts";
import { groupPeople } from "../conversation/group-people.ts";
import { markRead } from "../conversation/read-marks.ts";
import { fail, notFound } from "../failure.ts";
import { noteDeparture, requireRoomFor } from "../house-rules.ts";
import { flag, type Given, optionalName, optionalText, requiredName, texts } from "../input.ts";
import { type GroupRow, parseStored } from "../store/rows.ts";
import { takeBackGrantsIn } from "../teammates/grants.ts";
import { type StopNeeds, stopUnwanted } from "../teammates/stop-unwanted.ts";
import { requireRole, roleIn } from "../workspace/access.ts";
import { agentIn, mayTalkTo } from "../workspace/agents.ts";
import {
  addGroup,
  addGroupMember,
  groupById,
  groupSeenBy,
  groupsOf,
  isLastPersonOf,
  leadsGroup,
} from "../workspace/groups.ts";
import { revokeInvites } from "../workspace/invites.ts";
import { joinGroup, type Newcomer } from "../workspace/joining.ts";
import { storedPicture } from "../workspace/pictures.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

const groupOf = ({ call, params }: WebRequest<"id">): GroupRow =>
  groupSeenBy(call.store, params.id, call.account.id);

/**
 * Works in two steps: `groupOf` looks the group up as the caller sees it, and only then is leading
 * it required. The row returned shows the group before any change, which the PATCH route depends
 * on for its comparison.
 */
function groupToChange(request: WebRequest<"id">): GroupRow {
  const group = groupOf(request);
  if (!leadsGroup(request.call.store, group, request.call.account.id))
    fail("permission", "forbidden", "Only those who lead this group can change it");
  return group;
}

/** Whose agent works on a computer of theirs decides in which of their groups it answers. */
const isOnOwnComputer = ({ store, account }: Call, agentId: string): boolean =>
  store.has(
    "SELECT 1 FROM agents WHERE id = ? AND created_by = ? AND program IS NOT NULL",
    agentId,
    account.id,
  );

/** All who see the group, and whoever no longer does. */
function tell(
  { call, changes }: WebRequest,
  { id, workspace_id }: GroupRow,
  gone?: string,
): ReadonlySet<string> {
  const convStreamId = `group:${id}`;
  // Read at the moment of the call, so the order in the routes matters: `tell` must run before a
  // group is deleted, while its participants can still be found, and after members are added.
  const people = call.store.values<string>(
    "SELECT account_id FROM participants WHERE conversation_id = ?",
    convStreamId,
  );
  // Somebody just removed may no longer be among the participants, yet their lists must change
  // too. The set keeps them from being told twice if they still take part.
  const hearers = new Set(gone === undefined ? people : [...people, gone]);
  changes.conversation(convStreamId);
  // Threads of it may show elsewhere, by themselves.
  for (const id of call.core.openIds())
    if (containingConversation(id) === convStreamId) changes.conversation(id);
  changes.tellAlso(hearers, `inbox:${workspace_id}`, "inbox_changed");
  // For group "7" these are the lists of activity, of groups, and "groups/7".
  for (const path of ["activity", "groups", `groups/${id}`])
    changes.tellAlso(hearers, `list:/api/app/${path}`, "list_changed");
  return hearers;
}

type NamedPeople = Given<{ readonly agent_ids: unknown; readonly user_ids: unknown }>;

/** Adds the people that the request names, and says in the group that they came. */
function addPeople(
  { call, body, changes }: WebRequest & { readonly body: NamedPeople },
  group: GroupRow,
): void {
  const { store, account } = call;
  const add = (member: Newcomer) =>
    joinGroup(store, group.id, member, { id: account.id, name: account.name });
  const foreign = () =>
    fail("validation", "foreign_member", "Somebody chosen is no longer in this workspace");
  // The set lets an id that was sent twice join only once, and so be announced once.
  for (const id of new Set(texts(body, "agent_ids"))) {
    // Asked before `agentIn`, so that an agent of another workspace is reported as
    // `foreign_member`.
    const isKnown = store.has(
      "SELECT 1 FROM agents WHERE id = ? AND workspace_id = ?",
      id,
      group.workspace_id,
    );
    if (!isKnown) foreign();
    const agent = agentIn(store, group.workspace_id, id);
    if (!mayTalkTo(agent, account.id))
      fail(
        "permission",
        "computer_not_yours",
        `${agent.callsign} works on somebody else's computer`,
      );
    const { callsign: name, tagline } = agent;
    // An empty tagline is left out altogether, so the newcomer has no `tagline` key instead of an
    // empty one.
    add({ kind: "agent", id, name, ...(tagline && { tagline }) });
  }
  for (const id of new Set(texts(body, "user_ids"))) {
    if (!roleIn(store, group.workspace_id, id)) foreign();
    add({ kind: "user", id, name: accountById(store, id)?.name ?? "" });
  }
  // Comes after the joins, so that the arrivals just announced don't count as unread for the
  // person who caused them.
  markRead(store, account.id, `group:${group.id}`, changes);
}

export const groupRoutes = {
  "GET /api/app/groups": ({ call, workspaceId }) => {
    requireRole(call.store, workspaceId, call.account.id);
    return {
      groups: groupsOf(call.store, workspaceId, call.account.id).map(
        ({ id, name, avatar, visibility }): GroupRecord => ({
          id,
          name,
          avatar: parseStored(avatar),
          visibility,
          is_direct: false,
        }),
      ),
    };
  },
  "POST /api/app/groups": (request) => {
    const { call, workspaceId, body } = request;
    requireRole(call.store, workspaceId, call.account.id);
    // Checked before the first write, so a refusal leaves no group behind.
    requireRoomFor(call.core, "groups", call.account.id);
    // Only the exact word "private" makes a private group; a missing or unknown value makes a
    // public one.
    const group = addGroup(call.store, {
      workspace_id: workspaceId,
      name: requiredName(body, "name", LONGEST_GROUP_NAME),
      visibility: body.visibility === "private" ? "private" : "public",
      created_by: call.account.id,
      created_at: Date.now(),
    });
    // The creator is entered before the others, and before `tell` looks up who takes part.
    addGroupMember(call.store, group.id, "user", call.account.id);
    addPeople(request, group);
    tell(request, group);
    return { group: { id: group.id, name: group.name, visibility: group.visibility } };
  },
  "PATCH /api/app/groups/{id}": (request) => {
    const group = groupToChange(request);
    const { body, call } = request;
    // Fields that weren't sent keep their stored value. An empty name does too, because of `||`.
    // The avatar is compared with undefined, so an explicit null still reaches `storedPicture`.
    call.store.run(
      `UPDATE groups SET name = ?, standing_instructions = ?, visibility = ?, reply_mode = ?, avatar = ?
       WHERE id = ?`,
      optionalName(body, "name", LONGEST_GROUP_NAME) || group.name,
      optionalText(body, "standing_instructions") ?? group.standing_instructions,
      body.visibility ?? group.visibility,
      body.reply_mode ?? group.reply_mode,
      body.avatar === undefined ? group.avatar : storedPicture(body.avatar),
      group.id,
    );
    // Read again because the body may not have named a visibility. `group` still holds the old
    // row, so comparing the two shows a real switch: private before and private after takes
    // neither branch. The old row is also what `groupPeople` receives below.
    const { visibility } = groupById(call.store, group.id);
    // What people allowed among a few, they didn't allow among all.
    if (group.visibility === "private" && visibility === "public")
      takeBackGrantsIn(call.store, group.id, null, request.changes);
    // Whoever belonged to it while it was everybody's still does.
    if (group.visibility === "public" && visibility === "private")
      for (const { kind, id } of groupPeople(call.store, group))
        addGroupMember(call.store, group.id, kind, id);
    tell(request, group);
  },
  "DELETE /api/app/groups/{id}": (request) => {
    const { core, store } = request.call;
    const group = groupToChange(request);
    // Must come before the delete: the people found here are also the ones whose notices about the
    // group are ended.
    const people = tell(request, group);
    request.changes.noticesOver(people, group.workspace_id, `group:${group.id}`);
    store.run("DELETE FROM groups WHERE id = ?", group.id);
    request.changes.deletesForGood = true;
    // Work that nobody wants any more is stopped afterwards, since before the delete the group
    // would still seem to want it.
    request.changes.afterwards(() => stopUnwanted(core));
  },
  "POST /api/app/groups/{id}/members": (request) => {
    const { call, body } = request;
    // Bringing only agents from one's own computer takes no more than seeing the group. One
    // person, or one agent from elsewhere, makes it a change for those who lead. With both lists
    // empty this is true as well, and nobody is added.
    const isOwnToBring =
      texts(body, "user_ids").length === 0 &&
      texts(body, "agent_ids").every((id) => isOnOwnComputer(call, id));
    const group = isOwnToBring ? groupOf(request) : groupToChange(request);
    addPeople(request, group);
    tell(request, group);
  },
  "DELETE /api/app/groups/{id}/members/{memberId}": (request) => {
    const { core, store, account } = request.call;
    const group = groupOf(request);
    const { memberId } = request.params;
    // `memberId` names a membership, not a person. Looking it up together with the group's id
    // turns away a membership of another group, which is why the delete below can go by
    // `member_id` alone.
    const personId =
      store.value<string>(
        "SELECT person_id FROM group_members WHERE group_id = ? AND member_id = ?",
        group.id,
        memberId,
      ) ?? notFound("The member");
    // Leaving, and taking out an agent on one's own computer, need no lead. In other cases
    // `groupToChange` is called just for its refusal; its result isn't used.
    if (personId !== account.id && !isOnOwnComputer(request.call, personId)) groupToChange(request);
    // Must be asked while the membership still exists, since it is about whether this person is
    // the last one.
    if (isLastPersonOf(store, group, personId))
      fail("conflict", "last_member", "Without its last person, nobody could enter the group");
    store.run("DELETE FROM group_members WHERE member_id = ?", memberId);
    takeBackGrantsIn(store, group.id, personId, request.changes);
    if (roleIn(store, group.workspace_id, personId)) noteDeparture(store, personId, group.id);
    request.changes.afterwards(() => stopUnwanted(core));
    // The removal is already written, so the participants may no longer include this person.
    // Passing the id makes sure that they hear of it too.
    tell(request, group, personId);
    // Asked after the delete on purpose: somebody may still take part without a membership, and
    // then their notices stay as they are.
    const isShutOut = !takesPart(store, `group:${group.id}`, personId);
    if (isShutOut) request.changes.noticesOver([personId], group.workspace_id, `group:${group.id}`);
    // Somebody put out by another could come back through an open invite, so the group's invites
    // are revoked. Those who leave by themselves don't cause this.
    if (isShutOut && personId !== account.id && roleIn(store, group.workspace_id, personId)) {
      revokeInvites(store, "group_id", group.id);
      request.changes.lists(`/api/app/workspaces/${group.workspace_id}/invites`);
    }
  },
  "PUT /api/app/groups/{id}/seats/{agentId}": (request) => {
    const group = groupToChange(request);
    const { store } = request.call;
    const agent = agentIn(store, group.workspace_id, request.params.agentId);
    // Both statements take the group and then the agent, so one call below serves either. Unmuting
    // an agent that isn't muted deletes nothing and still succeeds.
    const sql = flag(request.body, "muted")
      ? "INSERT OR IGNORE INTO muted_seats (group_id, agent_id) VALUES (?, ?)"
      : "DELETE FROM muted_seats WHERE group_id = ? AND agent_id = ?";
    store.run(sql, group.id, agent.id);
    tell(request, group);
  },
} satisfies Partial<WebHandlers<StopNeeds>>;
