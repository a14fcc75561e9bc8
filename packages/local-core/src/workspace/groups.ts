// Groups and their members in the store. What people may change there, `routes/groups.ts` decides.

import { randomUUID } from "node:crypto";
import { takesPart } from "../conversation/access.ts";
import { notFound } from "../failure.ts";
import type { GroupRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { leads, roleIn } from "./access.ts";

export function groupById(store: Store, id: string): GroupRow {
  return store.get<GroupRow>("SELECT * FROM groups WHERE id = ?", id) ?? notFound("The group");
}

/** To those who don't take part in it, a group looks like one that doesn't exist. */
export function groupSeenBy(store: Store, id: string, accountId: string): GroupRow {
  return takesPart(store, `group:${id}`, accountId) ? groupById(store, id) : notFound("The group");
}

/** Those that somebody takes part in. */
export const groupsOf = (
  store: Store,
  workspaceId: string,
  accountId: string,
): readonly GroupRow[] =>
  store.all<GroupRow>(
    `SELECT g.* FROM participants p
     CROSS JOIN conversations c ON c.id = p.conversation_id
     CROSS JOIN groups g ON g.id = c.group_id
     WHERE p.account_id = ? AND p.kind = 'group' AND g.workspace_id = ? ORDER BY g.created_at`,
    accountId,
    workspaceId,
  );

/** For people who take part in it. Once nobody who led it does, it is in everybody's hands. */
export function leadsGroup(store: Store, group: GroupRow, accountId: string): boolean {
  if (group.created_by === accountId || leads(roleIn(store, group.workspace_id, accountId)))
    return true;
  return !store.has(
    `SELECT 1 FROM participants p JOIN members m ON m.account_id = p.account_id
     WHERE p.conversation_id = ? AND m.workspace_id = ? AND (m.account_id = ? OR m.role <> 'member')`,
    `group:${group.id}`,
    group.workspace_id,
    group.created_by,
  );
}

/** Whether nobody would be left to enter the group without this person. */
export function isLastPersonOf(store: Store, group: GroupRow, accountId: string): boolean {
  const people = store.values<string>(
    "SELECT person_id FROM group_members WHERE group_id = ? AND kind = 'user' LIMIT 2",
    group.id,
  );
  return group.visibility === "private" && people.length === 1 && people[0] === accountId;
}

type NeededOfGroup = "workspace_id" | "name" | "visibility" | "created_by" | "created_at";

export function addGroup(
  store: Store,
  group: Pick<GroupRow, NeededOfGroup> & Partial<GroupRow>,
): GroupRow {
  const row = store.insert<GroupRow>("groups", { id: randomUUID(), ...group }) as GroupRow;
  const { id, workspace_id, created_at: last_activity_at } = row;
  const conversation = { kind: "group", group_id: id, workspace_id, last_activity_at };
  store.insert("conversations", { id: `group:${id}`, ...conversation });
  return row;
}

/** Gives what names the membership, unless there was one. */
export function addGroupMember(
  store: Store,
  groupId: string,
  kind: "agent" | "user",
  personId: string,
): string | undefined {
  return store.value<string>(
    `INSERT OR IGNORE INTO group_members (member_id, group_id, kind, person_id)
     VALUES (?, ?, ?, ?) RETURNING member_id`,
    randomUUID(),
    groupId,
    kind,
    personId,
  );
}
