// Who belongs to a group. Everybody of the workspace belongs to a public one; a private one
// has memberships, and so have agents on somebody's own computer, wherever they are.

import type { GroupMeta } from "@orvane/protocol/records/conversation";
import { type GroupRow, parseStored } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { leadsGroup } from "../workspace/groups.ts";
import { avatarFrom } from "./messages.ts";

/**
 * The members come from the caller and are passed on as they are. One answer from leadsGroup
 * decides about editing, deleting, members and visibility alike, while mentioning everyone is open
 * to all. The seats name muted agents only, so an agent without a seat here isn't muted.
 */
export function groupMeta(
  store: Store,
  group: GroupRow,
  accountId: string,
  members: GroupMeta["members"],
): GroupMeta {
  const canLead = leadsGroup(store, group, accountId);
  return {
    group: {
      id: group.id,
      name: group.name,
      avatar: parseStored(group.avatar),
      visibility: group.visibility,
      reply_mode: group.reply_mode,
      standing_instructions: group.standing_instructions,
      can: {
        mention_everyone: true,
        edit: canLead,
        delete: canLead,
        manage_members: canLead,
        set_visibility: canLead,
      },
    },
    members,
    seats: mutedAgents(store, group.id).map((agent_id) => ({ agent_id, muted: true })),
  };
}

/**
 * In a public group everybody is 1, which lets in all but distant agents; those have a program but
 * no folder, and need a membership. In a private group it is 0, and only a membership counts.
 * Archived agents and people without a place in the workspace are left out even if a membership
 * remains. Sorting the kind downwards puts "user" before "agent", and then the oldest come first.
 */
export function groupPeople(store: Store, group: GroupRow): GroupMeta["members"] {
  const people = store.all<{
    kind: "agent" | "user";
    id: string;
    name: string;
    avatar: string | null;
    member_id: string | null;
  }>(
    `SELECT p.kind, p.id, p.name, p.avatar, s.member_id FROM (
       SELECT 'user' AS kind, a.id, a.name, a.avatar_url AS avatar, m.created_at, 0 AS is_distant
       FROM members m JOIN accounts a ON a.id = m.account_id WHERE m.workspace_id = @workspace
       UNION ALL
       SELECT 'agent', id, callsign, avatar, created_at, program IS NOT NULL AND folder IS NULL
       FROM agents
       WHERE workspace_id = @workspace AND archived_at IS NULL
     ) p LEFT JOIN group_members s ON s.group_id = @group AND s.kind = p.kind AND s.person_id = p.id
     WHERE @everybody AND NOT p.is_distant OR s.member_id IS NOT NULL ORDER BY p.kind DESC, p.created_at`,
    {
      workspace: group.workspace_id,
      group: group.id,
      everybody: Number(group.visibility === "public"),
    },
  );
  // Somebody in a public group may have no membership of their own; then member_id is left out
  // rather than given as null.
  return people.map(({ kind, id, name, avatar, member_id }) => ({
    kind,
    id,
    name,
    avatar: avatarFrom(avatar, kind === "user"),
    ...(member_id !== null && { member_id }),
  }));
}

export function mutedAgents(store: Store, groupId: string): string[] {
  return store.values<string>("SELECT agent_id FROM muted_seats WHERE group_id = ?", groupId);
}
